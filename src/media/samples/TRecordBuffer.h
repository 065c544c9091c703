#pragma once

#include <memory>

#include "gp/FileName.h"
#include "media/samples/TAudioBuf.h"
#include "model/Forward.h"

// The tape of a tape deck: in memory, read from and written to a sound file on request, or on the disk, where the deck
// plays from and records into the file itself. Every change of the tape stops the deck first.
class TRecordBuffer {
public:
    TRecordBuffer(TSModul* owner, int32_t channelCount);

    ZA::GP::FileName fileName;
    TAudioBuf buffer;
    int32_t recordedLength = 0;  // frames on the tape
    bool isOnDisk = false;
    bool isUnsaved = false;  // set by the deck when it has recorded into memory

    bool HasFileName() const { return !fileName.GetFileName().empty(); }
    bool HasData() const { return recordedLength != 0; }

    void LoadFile(const ZA::GP::FileName& name);  // throws std::logic_error
    void SaveFile(const ZA::GP::FileName& name);  // tells the user when that fails
    void Reload();
    void SetLengthMs(int32_t ms);  // at most an hour; the tape is empty then
    // False when the user would rather keep what isn't saved.
    bool SetOnDisk(bool on);
    void SetBufferRate(int32_t rate) { buffer.sampleRate = rate; }
    void FollowSampleRate(int32_t rate);  // of the ensemble: an empty tape keeps its time, a recording its own rate

    void NewFile();     // "untitled"
    void ChooseFile();  // by the user
    void SetFile(const ZA::GP::FileName& name);

private:
    void LoadAudio(const ZA::GP::FileName& name);
    void SetLength(int32_t frames);
    void SetDefaultFileName();
    void SetupRecordingFile(const ZA::GP::FileName& name);
    void MoveToExistingFolder(ZA::GP::FileName& name) const;
    void SwitchToMemory();
    bool SwitchToDisk();
    void TapeChanged();

    TSModul* mOwner;
};
