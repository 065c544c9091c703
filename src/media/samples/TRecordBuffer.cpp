/*
 * Holds the tape of a recording module: a whole take in memory, or on disk a small window while
 * recordedLength counts the frames of the file. Loading, a new length and the switch to disk ask
 * before an unsaved take is lost, build the new tape beside the old one and give it to Install,
 * which swaps it in under the EnsembleLock. TapeChanged follows once the tape is in place. File
 * names are settled across all decks through gTapes, and before a recording IsOwnFile decides
 * whether the present file may be overwritten.
 */
#include "media/samples/TRecordBuffer.h"

#include <algorithm>
#include <set>
#include <string_view>
#include <utility>
#include <vector>

#include "gp/FileKind.h"
#include "media/files/MediaErrors.h"
#include "media/files/TAudioFile.h"
#include "media/files/THDStreaming.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "platform/Files.h"
#include "resources/MessageIds.h"
#include "tools/TInOut.h"
#include "tools/TMessageText.h"

namespace {

constexpr int32_t kLongestMs = 3'600'000;
constexpr int32_t kTapeMargin = 19200;

// Two decks must not take the same name for a file that neither has written yet.
std::vector<const TRecordBuffer*> gTapes;

}  // namespace

void AssumeWavWithoutKind(ZA::GP::FileName& name) {
    name.SetKindFromExtension();
    // A kind that the extension already gave stays.
    if (name.GetKind() && name.GetKind() != GetStandardFileKind(ZA::GP::kUnknownKind)) return;
    name.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
    // A bare "take" becomes "take.wav", unless a file named just "take" exists; that one must
    // remain reachable.
    if (name.GetExtension().empty() && !name.Exists()) name.ApplyKindExtension();
}

// The user's folder for sound files comes with its first file.
static void MakeAudioFolderFor(const ZA::GP::FileName& name, DocumentHost& app) {
    if (name.GetFolder() == app.GetAudioFilesFolder()) app.MakeAudioFilesFolder();
}

// Tries the name's own folder, then the audio files folder, and at last the documents folder. Only
// the folder of the name changes. The result is empty unless the last step was needed; otherwise
// it is the text for the user.
std::string MoveToUsableFolder(ZA::GP::FileName& name, DocumentHost& app) {
    const auto isUsable = [&] {
        MakeAudioFolderFor(name, app);
        return name.IsFolder() && !platform::IsProtected(name.GetFolder());
    };
    if (isUsable()) return {};
    name.SetFolder(app.GetAudioFilesFolder());
    if (isUsable()) return {};
    const std::string wanted = ZA::GP::FileName(name.GetFolder()).GetShownPath();
    ZA::GP::FileName documents;
    documents.SetDocumentsFolder("");
    name.SetFolder(documents.GetFolder());
    return wanted + " can't be written now. The recording goes to " + documents.GetShownPath() + ".";
}

TRecordBuffer::TRecordBuffer(TSModul* owner, int32_t channelCount)
    : buffer(false, true, 16, channelCount, owner->mpEnsemble->mSampleRate, 0, kTapeMargin), mOwner(owner) {
    SetDefaultFileName();
    gTapes.push_back(this);
}

// gTapes holds plain pointers, so a deck must leave before it is gone, or the next search for a
// free name would read it.
TRecordBuffer::~TRecordBuffer() { std::erase(gTapes, this); }

// Repeats the format and margin of the present tape, because Install exchanges only the channel
// data and keeps the rest of the buffer's description.
TAudioBuf TRecordBuffer::NewTape(int32_t frames, int32_t rate) const {
    return {buffer.isFloat, buffer.interleaved, buffer.bitsPerSample, buffer.channelCount, rate, frames, buffer.margin};
}

// For a take, which has the ensemble's rate.
int32_t TRecordBuffer::CountRoom(int32_t ms) const {
    // The product needs 64 bits: an hour at 48000 Hz is 3,600,000 * 48000 = 172,800,000,000 before
    // the division leaves 172,800,000 frames.
    const int64_t frames = int64_t{ms} * mOwner->mpEnsemble->mSampleRate / 1000;
    return static_cast<int32_t>(std::min<int64_t>(frames, INT32_MAX / 2));
}

// An event may have started the deck again since it was stopped.
void TRecordBuffer::Install(TAudioBuf& tape, int32_t recorded, bool onDisk) {
    const EnsembleLock lock(*mOwner->mpEnsemble, kGuiContext);
    mOwner->ResetTapeDeck();
    // The old memory moves into the caller's tape and is freed there, after the lock has been
    // released.
    std::swap(buffer.channelData, tape.channelData);
    // A take in memory ends the buffer at its last frame, while mRoom keeps the full size. 5 s on
    // a 10 s tape at 48000 Hz give a length of 240000 and a room of 480000. Empty tapes and disk
    // windows count in full.
    buffer.length = recorded && !onDisk ? std::min(recorded, tape.length) : tape.length;
    mRoom = tape.length;
    buffer.sampleRate = tape.sampleRate;
    recordedLength = recorded;
    isOnDisk = onDisk;
    isUnsaved = false;
    mOwner->NotifySampleChanged(false, kGuiContext);
}

void TRecordBuffer::TapeChanged() {
    if (mOwner->mpStreaming) mOwner->mpStreaming->RunCommands();
    mOwner->RefreshProperties();
}

// ---- Files

bool TRecordBuffer::MayErase() const {
    return !HasUnsavedTake() || ConfirmLoss(LoadResourceString(MessageId::kLoseBufferQuestion), kButtonsYesNo);
}

bool TRecordBuffer::LoadFile(const ZA::GP::FileName& name) { return LoadFile(name, isOnDisk); }

bool TRecordBuffer::LoadFile(const ZA::GP::FileName& name, bool onDisk) {
    constexpr int32_t kWindowOnDisk = 96;
    mOwner->StopTapeDeck();
    // Opened before the question, so a file that can't be read throws while the old take is still
    // there.
    const auto file = TAudioFile::OpenForRead(name);
    if (!MayErase()) return false;
    // In memory the tape is at least as long as the deck's set length, so a short file doesn't
    // limit the next take.
    TAudioBuf tape =
        NewTape(onDisk ? kWindowOnDisk : std::max(file->frameCount, CountRoom(mLengthMs)), file->sampleRate);
    if (!onDisk) file->LoadInto(tape);
    // Comes after the loading, which may throw; the names then still belong to the old tape.
    KeepFile(name);
    Install(tape, file->frameCount, onDisk);
    TapeChanged();
    return true;
}

void TRecordBuffer::KeepFile(const ZA::GP::FileName& name) {
    fileName = name;
    // The exchange stores the new name and compares the previous one, so loading the same file
    // again doesn't mark the ensemble as changed.
    if (!(std::exchange(keptFile, name) == name)) mOwner->mpEnsemble->MarkChanged();
}

// Returns true only when a file was written. A deck on disk or an empty one writes nothing and
// shows no message.
bool TRecordBuffer::SaveFile(const ZA::GP::FileName& name) {
    const int32_t frames = recordedLength;
    bool isWritten = false;
    if (!isOnDisk && frames) {
        try {
            MakeAudioFolderFor(name, *mOwner->mpEnsemble->mApp);
            TAudioFile::Save(name, buffer, {.loopEnd = frames - 1}, nullptr, frames);
            KeepFile(name);
            // Remembers the state of the file just written, by which IsOwnFile recognizes it
            // later.
            mOwnFile = platform::GetFileInfo(name.GetPath());
            isUnsaved = false;
            isWritten = true;
            mOwner->NotifySampleChanged(true, kGuiContext);
        } catch (const std::exception& error) {
            ShowTextMessageOk("Couldn't save audio data to file " + name.GetFileName() + "!\n" + error.what());
        }
    }
    mOwner->RefreshProperties();
    return isWritten;
}

void TRecordBuffer::Reload() {
    if (!isOnDisk && HasFileName()) LoadFile(fileName);
}

bool TRecordBuffer::SetFile(const ZA::GP::FileName& name, bool isNew) {
    if (name.GetType() == ZA::GP::FileName::kNone) return false;
    ZA::GP::FileName file = name;
    AssumeWavWithoutKind(file);
    try {
        if (isNew && !file.Exists()) {
            SetupRecordingFile(file);
            // The setup may have moved the file to another folder, so the name to load is taken
            // from there.
            file = fileName;
        }
        return LoadFile(file);
    } catch (const std::exception&) {
        mOwner->mpEnsemble->Tell("Couldn't load " + file.GetShownPath() + "!\n");
        return false;
    }
}

void TRecordBuffer::ChooseFile() {
    DocumentHost& app = *mOwner->mpEnsemble->mApp;
    ZA::GP::FileName name;
    name.SetFolder(app.GetAudioFilesFolder());
    if (isOnDisk) MakeAudioFolderFor(name, app);
    ZA::GP::FileKindGroup* const filter = GetStandardFileKindGroup(ZA::GP::kAudioGroup);
    if (isOnDisk ? app.RunSaveFileDialog("Create a new Audio File...", name, filter)
                 : app.RunOpenFileDialog("Open Audio File...", name, filter)) {
        // A file picked for recording becomes the deck's own even if it existed before, so that
        // the next take goes there instead of to a new name.
        if (SetFile(name, isOnDisk) && isOnDisk) mOwnFile = platform::GetFileInfo(fileName.GetPath());
    }
    mOwner->RefreshProperties();
}

void TRecordBuffer::NewFile() {
    if (isOnDisk) mOwner->StopTapeDeck();
    SetDefaultFileName();
    if (isOnDisk) SetupRecordingFile(fileName);
    mOwner->NotifySampleChanged(false, kGuiContext);
    TapeChanged();
}

void TRecordBuffer::SetDefaultFileName() {
    // A folder that still exists is kept, so new files stay where the deck last worked.
    if (fileName.GetType() != ZA::GP::FileName::kFile || !fileName.IsFolder()) {
        fileName.SetFolder(mOwner->mpEnsemble->mApp->GetAudioFilesFolder());
    }
    fileName.SetFileName("untitled.wav");
    fileName.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
    std::set<std::string_view> taken;  // asked first: looking for a file that isn't there reads its whole folder
    for (const TRecordBuffer* tape : gTapes)
        if (tape != this && tape->mOwner->mpEnsemble == mOwner->mpEnsemble) taken.insert(tape->fileName.GetPath());
    // With "untitled.wav" named by another deck and "untitled1.wav" on disk, this ends at
    // "untitled2.wav".
    for (int32_t n = 1; taken.contains(fileName.GetPath()) || fileName.Exists(); ++n)
        fileName.SetBaseName("untitled" + std::to_string(n));
}

void TRecordBuffer::SetupRecordingFile(const ZA::GP::FileName& name) {
    fileName = name;
    const std::string news = MoveToUsableFolder(fileName, *mOwner->mpEnsemble->mApp);
    if (!news.empty()) ShowTextMessageOk(news);
    // An existing file is neither emptied nor made the deck's own; only one created here is.
    if (fileName.Exists()) return;
    TAudioFile::CreateSilentFile(fileName, buffer.channelCount);
    mOwnFile = platform::GetFileInfo(fileName.GetPath());
}

void TRecordBuffer::PrepareRecording() {
    if (IsOwnFile()) return;
    // The folder has to be settled first, since SetDefaultFileName keeps it and looks for a free
    // name in it. The message is stored for the streaming instead of being shown here.
    mOwner->mpStreaming->mTellAfterTake = MoveToUsableFolder(fileName, *mOwner->mpEnsemble->mApp);
    SetDefaultFileName();
    mOwner->mpEnsemble->SetModifiedOutsideHistory(true, true);  // it holds the name
    mOwner->RefreshPanelViews(kRefreshTape);
    mOwner->RefreshProperties();
}

bool TRecordBuffer::IsOwnFile() const {
    const platform::FileInfo file = platform::GetFileInfo(fileName.GetPath());
    const auto isNamedBy = [this](const TRecordBuffer* tape) {
        return tape != this && (tape->fileName == fileName || tape->keptFile == fileName);
    };
    // The file must exist, be in the state this deck left it in, and not be named by another deck,
    // be it as its present or its kept file. Otherwise PrepareRecording picks a new name.
    return file.exists && (file == mOwnFile || file == mOwner->mpStreaming->GetRecordedFile()) &&
           std::ranges::none_of(gTapes, isNamedBy);
}

// ---- Copies

void TRecordBuffer::WriteTake(TInOut& out) const {
    const int32_t frames = recordedLength;
    // Channel count and sample width aren't stored. ReadTake takes them from its own buffer, so
    // both decks must have the same format.
    out.WriteInt32(buffer.sampleRate).WriteInt32(frames);
    out.WriteBytes(buffer.SampleAddress(0, 0), int64_t{frames} * buffer.channelCount * buffer.BytesPerSample());
}

void TRecordBuffer::ReadTake(TInOut& in) {
    int32_t rate, frames;
    in.ReadInt32(rate).ReadInt32(frames);
    const int64_t bytes = int64_t{frames} * buffer.channelCount * buffer.BytesPerSample();
    // Checked before the tape is allocated, so a damaged count can't ask for huge memory. 48000
    // stereo frames of 16 bits need 192000 bytes in the stream.
    if (rate < 1 || rate > TAudioBuf::kHighestRate || frames < 1 || bytes > in.GetStorage()->GetRemaining())
        ThrowCorruptFile(in);
    TAudioBuf tape = NewTape(std::max(frames, CountRoom(mLengthMs)), rate);
    in.ReadBytes(tape.SampleAddress(0, 0), bytes);
    Install(tape, frames, false);
    // Must follow Install, which clears the flag.
    isUnsaved = true;
}

// ---- Length and medium

void TRecordBuffer::FollowSampleRate() {
    const int32_t rate = mOwner->mpEnsemble->mSampleRate, room = CountRoom(mLengthMs);
    // A take keeps its own rate and only gets a larger tape when the new rate needs one: 10 s grow
    // from 441000 frames at 44100 Hz to 960000 at 96000. An empty tape is renewed whenever the
    // rate differs.
    if (isOnDisk || (HasData() ? room <= mRoom : rate == buffer.sampleRate)) return;
    try {
        TAudioBuf tape = NewTape(room, rate);
        const EnsembleLock lock(*mOwner->mpEnsemble, kGuiContext);
        // The channels are interleaved, so one copy from the start up to the frame behind the take
        // moves them all.
        if (HasData()) std::copy(buffer.channelData[0], buffer.SampleAddress(recordedLength, 0), tape.channelData[0]);
        std::swap(buffer.channelData, tape.channelData);
        mRoom = room;
        if (!HasData()) BeginTake(rate);
    } catch (const std::bad_alloc&) {  // later takes are shorter
    }
}

bool TRecordBuffer::SetLengthMs(int32_t ms) {
    if (!MayErase()) return false;
    mOwner->StopTapeDeck();
    ms = std::clamp(ms, 0, kLongestMs);
    try {
        // Allocation is the step that may fail, and it comes before anything changes. The set
        // length and the kept name follow only when the new, empty tape is in.
        TAudioBuf tape = NewTape(CountRoom(ms), mOwner->mpEnsemble->mSampleRate);
        Install(tape, 0, isOnDisk);
        mLengthMs = ms;
        keptFile.Clear();
    } catch (const std::bad_alloc&) {  // the old tape stays
    }
    TapeChanged();
    return true;
}

bool TRecordBuffer::SetOnDisk(bool on) {
    if (on == isOnDisk) return true;
    if (on) {
        if (!SwitchToDisk()) return false;
    } else {
        SwitchToMemory();
    }
    TapeChanged();
    return true;
}

void TRecordBuffer::SwitchToMemory() {
    // Set before loading so that KeepFile finds the same name and doesn't mark the ensemble as
    // changed. The name also stays when the file can't be loaded.
    keptFile = fileName;
    try {
        LoadFile(fileName, false);
    } catch (const std::exception&) {
        try {
            TAudioBuf tape = NewTape(CountRoom(mLengthMs), mOwner->mpEnsemble->mSampleRate);
            Install(tape, 24, false);
        } catch (const std::bad_alloc&) {
            ThrowError("Memory is getting low! Please save your work.");
        }
    }
}

bool TRecordBuffer::SwitchToDisk() {
    if (!MayErase()) return false;
    mOwner->StopTapeDeck();
    // Must come before SetupRecordingFile, which claims the file again if it has to create it.
    mOwnFile = {};                                                   // what was saved there stays
    const bool isAway = fileName == keptFile && !fileName.Exists();  // it stays named
    if (!isAway && !fileName.Exists()) SetupRecordingFile(fileName);
    // A kept file that can't be found isn't replaced by a silent one. The deck then gets a length
    // of 0 and the ensemble's rate.
    const auto file = isAway ? nullptr : TAudioFile::OpenForRead(fileName, 1);
    const int32_t rate = file ? file->sampleRate : mOwner->mpEnsemble->mSampleRate;
    // The window holds a fiftieth of a second, 960 frames at 48000 Hz; the length of the take
    // comes from the file.
    TAudioBuf window = NewTape(rate / 50, rate);
    Install(window, file ? file->frameCount : 0, true);
    return true;
}
