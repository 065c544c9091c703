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
    ZA::GP::FileName keptFile;  // it was loaded from or saved to: documents go on naming it, whatever is recorded since
    TAudioBuf buffer;
    std::atomic<int32_t> recordedLength = 0;  // frames on the tape
    bool isOnDisk = false;
    std::atomic<bool> isUnsaved = false;  // set by the deck when it has recorded into memory

    bool HasFileName() const { return !fileName.GetFileName().empty(); }
    bool HasData() const { return recordedLength != 0; }
    int32_t GetLengthMs() const { return mLengthMs; }  // that the user chose, whatever was loaded since
    bool HasUnsavedTake() const { return !isOnDisk && isUnsaved && HasData(); }

    // The first three ask before a take that isn't saved goes; false: the user keeps it.
    bool LoadFile(const ZA::GP::FileName& name);  // throws std::logic_error, and the old tape stays
    bool SetLengthMs(int32_t ms);                 // at most an hour; the tape is empty then
    bool SetOnDisk(bool on);
    bool SaveFile(const ZA::GP::FileName& name);  // true: a file was written. Tells the user when that fails
    void Reload();
    void FollowSampleRate();        // of the ensemble: later takes are as long, a recording keeps its own rate
    void BeginTake(int32_t rate) {  // by the deck
        buffer.sampleRate = rate;
        buffer.length = mRoom;
    }

    void NewFile();     // "untitled"
    void ChooseFile();  // by the user
    // False: the old tape stays, and the user knows why.
    bool SetFile(const ZA::GP::FileName& name, bool isNew = false);

    // Before a recording on the disk, on the GUI thread: a file that was made elsewhere is kept, and the tape takes a
    // new one.
    void PrepareRecording();
    bool IsOwnFile() const;  // made, saved or recorded by this tape, the same since, and no copy's

    // A take that isn't saved goes with a copy of its module.
    void WriteTake(TInOut& out) const;
    void ReadTake(TInOut& in);

private:
    bool MayErase() const;
    bool LoadFile(const ZA::GP::FileName& name, bool onDisk);
    TAudioBuf NewTape(int32_t frames, int32_t rate) const;
    int32_t CountRoom(int32_t ms) const;
    void Install(TAudioBuf& tape, int32_t recorded, bool onDisk);
    void KeepFile(const ZA::GP::FileName& name);
    void SetDefaultFileName();
    void SetupRecordingFile(const ZA::GP::FileName& name);
    void SwitchToMemory();
    bool SwitchToDisk();
    void TapeChanged();

    TSModul* mOwner;
    int32_t mLengthMs = 0;
    int32_t mRoom = 0;            // of a take, in frames: the buffer is only as long as what was loaded
    platform::FileInfo mOwnFile;  // as it was made, saved or chosen to record into
};

// A name whose extension tells nothing stands for a WAV file.
void AssumeWavWithoutKind(ZA::GP::FileName& name);

// Where its own folder can't be written, a recording goes to that of the preferences, or else to the user's documents.
// Returns what the user should know of that.
std::string MoveToUsableFolder(ZA::GP::FileName& name, DocumentHost& app);
