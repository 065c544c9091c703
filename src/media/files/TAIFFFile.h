/*
 * Adds the AIFF header to TAudioFile, which opens the stream, moves the samples and calls these
 * overrides when a header is due.
 */
#pragma once

#include "media/files/SoundChunks.h"
#include "media/files/TAudioFile.h"

class TAIFFFile : public TAudioFile {
public:
    explicit TAIFFFile(const ZA::GP::FileName& name) : TAudioFile(name) {}

protected:
    void ReadHeader() override;
    void WriteHeader() override;
    /* Keeps FromFile from flipping 8-bit samples, which AIFF stores signed. The order of wider
       samples depends on the stream instead. */
    bool IsBigEndian() const override { return true; }

private:
    bool ReadCommon(const SoundChunks::Chunk& chunk, bool hasCompressionType);
    void ReadInstrument(const SoundChunks::Chunk& chunk, const SoundChunks::Chunk* markers);
    int32_t FindMarker(const SoundChunks::Chunk& markers, int16_t id);
};
