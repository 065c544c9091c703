/*
 * Reads and writes little-endian RIFF wave headers for the audio file base class, whose format,
 * loop and base note fields both directions share.
 */
#pragma once

#include "media/files/SoundChunks.h"
#include "media/files/TAudioFile.h"

class TWAVFile : public TAudioFile {
public:
    explicit TWAVFile(const ZA::GP::FileName& name) : TAudioFile(name) {}

protected:
    void ReadHeader() override;
    void WriteHeader() override;
    bool IsBigEndian() const override { return false; }

private:
    void ReadFormat(const SoundChunks::Chunk& chunk);
    void ReadLoop(const SoundChunks::Chunk& chunk);
};
