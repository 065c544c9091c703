#pragma once

#include <atomic>

#include "gp/FileName.h"
#include "media/samples/TAudioBuf.h"
#include "model/Forward.h"
#include "platform/Files.h"

// The tape of a tape deck: in memory, read from and written to a sound file on request, or on the disk, where the deck
// plays from and records into the file itself. Every change of the tape stops the deck first.
class TRecordBuffer {
public:
    TRecordBuffer(TSModul* owner, int32_t channelCount);
    ~TRecordBuffer();

    ZA::GP::FileName fileName;
    TAudioBuf buffer;
    std::atomic<int32_t> recordedLength = 0;  // frames on the tape
    bool isOnDisk = false;
    std::atomic<bool> isUnsaved = false;  // set by the deck when it has recorded into memory

    bool HasFileName() const { return !fileName.GetFileName().empty(); }
    bool HasData() const { return recordedLength != 0; }
    bool HasUnsavedTake() const { return !isOnDisk && isUnsaved && HasData(); }

    // The first three ask before a take that isn't saved goes; false: the user keeps it.
    bool LoadFile(const ZA::GP::FileName& name);  // throws std::logic_error, and the old tape stays
    bool SetLengthMs(int32_t ms);                 // at most an hour; the tape is empty then
    bool SetOnDisk(bool on);
    bool SaveFile(const ZA::GP::FileName& name);  // true: a file was written. Tells the user when that fails
    void Reload();
    void SetBufferRate(int32_t rate) { buffer.sampleRate = rate; }
    void FollowSampleRate(int32_t rate);  // of the ensemble: an empty tape keeps its time, a recording its own rate

    void NewFile();                              // "untitled"
    void ChooseFile();                           // by the user
    bool SetFile(const ZA::GP::FileName& name);  // false: the old tape stays, and the user knows why

    // Before a recording on the disk, on the GUI thread: a file that was made elsewhere is kept, and the tape takes a
    // new one.
    void PrepareRecording();

private:
    bool MayErase() const;
    bool LoadFile(const ZA::GP::FileName& name, bool onDisk);
    int32_t GetRate() const;  // a deck that starts to record sets it
    TAudioBuf NewTape(int32_t frames, int32_t rate) const;
    void Install(TAudioBuf& tape, int32_t recorded, bool onDisk);
    void SetDefaultFileName();
    void SetupRecordingFile(const ZA::GP::FileName& name);
    void MakeAudioFolderFor(const ZA::GP::FileName& name) const;
    void MoveToUsableFolder(ZA::GP::FileName& name) const;
    void SwitchToMemory();
    bool SwitchToDisk();
    void TapeChanged();

    TSModul* mOwner;
    platform::FileInfo mOwnFile;  // as it was made or chosen to record into
};

// A name whose extension tells nothing stands for a WAV file.
void AssumeWavWithoutKind(ZA::GP::FileName& name);
