/*
 * Drives the engine's recorder stream for the user: it settles which file is the target, arms a
 * recording into it, plays the result back and reports time and length. The same stream serves
 * recording and playback, so most steps depend on whether it is idle, armed or active. mTarget is
 * the file in use, mStored the path meant for the document, and mIsChosen tells whether the target
 * still follows the default folder. UpdateStatus has to be called regularly, as it unloads a
 * finished playback, ends a recording that can't go on and measures a length that Stop left open.
 */
#include "engine/decks/TRecordDeck.h"

#include <algorithm>

#include "engine/AudioEngine.h"
#include "engine/decks/EngineDecks.h"
#include "gp/FileStream.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TRecordBuffer.h"
#include "model/DocumentHost.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "platform/Files.h"
#include "tools/TMessageText.h"

TRecordDeck::TRecordDeck(TEnsemble* ensemble) : mEnsemble(ensemble) { SetUntitledTarget(); }

// The stream belongs to the engine, so a recording under way is completed here. The audio engine
// must therefore outlive this deck.
TRecordDeck::~TRecordDeck() { Decks().Finish(); }

EngineDecks& TRecordDeck::Decks() const { return *mEnsemble->mAudioEngine->mpDecks; }
bool TRecordDeck::IsIdle() const { return Decks().recorder.stream.GetMode() == THDStreaming::kIdle; }
bool TRecordDeck::GetLoop() const { return mEnsemble->mAudioEngine->mRecorderLoop; }
void TRecordDeck::SetLoop(bool on) {
    // The old state lives in the engine, so it is compared before SetRecorderLoop overwrites it.
    if (on != GetLoop()) mEnsemble->MarkChanged();
    mEnsemble->mAudioEngine->SetRecorderLoop(on);
}

bool TRecordDeck::IsInPlayer(const ZA::GP::FileName& file) const {
    const TAudioFile* played = Decks().player.stream.GetFile();
    return played && played->GetFileName().Equals(file);
}

void TRecordDeck::Tell(Change what) {
    if (mListener) mListener->Update(*this, what);
}

// ---- Transport

void TRecordDeck::Record() {
    THDStreaming& stream = Decks().recorder.stream;
    if (Decks().recorder.IsActive()) return;
    // A stuck stream isn't idle either. Without this line the call would end at the idle check
    // below without a word to the user.
    if (stream.GetMode() == THDStreaming::kStuck) return stream.TellOfDisk();
    if (!mIsChosen && IsIdle()) {
        std::string& news = stream.mTellAfterTake;
        // The reference makes the text land in the stream itself. An empty text leaves mIsChosen
        // false, and the target goes on following the default folder.
        news = MoveToUsableFolder(mTarget, *mEnsemble->mApp);
        mIsChosen = !news.empty();  // it stays there until the next document
    }
    if (mTarget.GetType() != ZA::GP::FileName::kFile || !mTarget.IsFolder()) {
        ShowTextMessageOk("Please select a Folder and a File where to record to.");
        return;
    }
    if (!IsIdle()) return;
    if (mTarget.Exists()) {
        // Asked before the question below, so that nobody agrees to overwrite a file that is then
        // refused.
        if (IsInPlayer(mTarget)) {
            ShowTextMessageOk("The file cannot be recorded to because it is used in the Player.");
            return;
        }
        const std::string question = "Overwrite " + mTarget.GetShownPath() + " (will delete its contents)?";
        if (!ConfirmLoss(question, kButtonsOkCancel)) return;
    }
    Decks().Arm(mTarget);
    mEnsemble->mAudioEngine->UpdateAudioPorts();
}

void TRecordDeck::Pause() {
    const EnsembleLock lock(*mEnsemble, kGuiContext);  // it starts at the song position
    EngineDecks& decks = Decks();
    // During playback only the playback is paused. Otherwise the decks as a whole run or pause,
    // which GetStatus shows as the state of an armed recording.
    if (decks.recorder.IsActive()) {
        decks.recorder.SetPaused(!decks.recorder.IsPaused());
    } else if (decks.IsRunning()) {
        decks.Pause(false);
    } else {
        decks.Run(false);
    }
}

void TRecordDeck::Stop() {
    if (Decks().IsArmed()) {
        Decks().Finish();
        mEnsemble->mAudioEngine->UpdateAudioPorts();
    } else {
        Decks().recorder.Unload();
    }
    // Negative means not yet known. If the stream is still busy after the stop, UpdateStatus
    // measures once it is idle.
    mLength = -1;
    if (IsIdle()) MeasureLength();
    Tell(kFile);
}

void TRecordDeck::FollowSampleRate() {
    THDStreaming& stream = Decks().recorder.stream;
    if (!Decks().IsArmed() || static_cast<int32_t>(stream.GetSampleRate()) == mEnsemble->mSampleRate) return;
    // Nothing is lost yet, so the file is armed afresh at the new rate. Going through Arm and not
    // Record avoids the question about overwriting.
    if (stream.GetFramesWritten() == 0) {  // it still waits for its start
        stream.StopRecording(true);
        return Decks().Arm(mTarget);
    }
    // Stop comes first, so the recording has already ended when the user is told.
    Stop();
    ShowTextMessageOk("The sample rate has changed. The recording into " + mTarget.GetShownPath() + " has ended.");
}

void TRecordDeck::PlayRecording() {
    DeckStream& recorder = Decks().recorder;
    // A paused playback just goes on. A new one needs a silent player, an idle stream and an
    // existing file; if one of these is missing, nothing happens.
    if (recorder.IsPaused()) {
        recorder.SetPaused(false);
    } else if (!Decks().player.IsPlaying() && IsIdle() && mTarget.Exists()) {
        if (IsInPlayer(mTarget)) {
            ShowTextMessageOk("The file cannot be played back because it is used in the Player.");
        } else if (recorder.Load(mTarget, GetLoop())) {
            recorder.Start();
        }
    }
}

// ---- Target

void TRecordDeck::SetUntitledTarget() {
    // Only the name is set here. mIsChosen, mStored and mLength keep their values, so callers that
    // need them changed do it themselves.
    mTarget.SetFolder(mEnsemble->mApp->GetAudioFilesFolder());
    mTarget.SetFileName(std::string(kUntitled).append(".wav"));
    mTarget.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
}

void TRecordDeck::StoreTarget() {
    if (mStored != mTarget.GetPath()) mEnsemble->MarkChanged();
    mStored = mTarget.GetPath();
}

void TRecordDeck::MeasureLength(bool complain) {
    // Stays 0 for a file that is missing or can't be opened. As 0 isn't negative, UpdateStatus
    // doesn't try again at each call. Otherwise 88200 frames at 44100 per second give 2 seconds.
    mLength = 0;
    if (!mTarget.Exists()) return;
    try {
        const auto file = TAudioFile::OpenForRead(mTarget, 1);
        mLength = static_cast<float>(file->frameCount) / static_cast<float>(file->sampleRate);
    } catch (const std::exception& error) {
        if (complain) ShowTextMessageOk("The file " + mTarget.GetShownPath() + " cannot be opened.\n" + error.what());
    }
}

void TRecordDeck::FollowDefaultFolder() {
    const std::string folder = mEnsemble->mApp->GetAudioFilesFolder();
    // A chosen target stays where it was put, and a busy stream must keep the file it works on.
    if (mIsChosen || !IsIdle()) return;
    if (folder != mTarget.GetFolder()) mTarget.SetFolder(folder);
    MeasureLength(false);
    Tell(kFile);
}

void TRecordDeck::SetTargetFile(const ZA::GP::FileName& file, bool complain) {
    // The stream isn't looked at here: the callers in this class first make sure that no recording
    // is going into the old target.
    mIsChosen = true;
    mTarget = file;
    StoreTarget();
    MeasureLength(complain);
    Tell(kFile);
}

void TRecordDeck::RestoreFile(const std::string& path) {
    // Set before SetTargetFile, so that StoreTarget finds the same path and opening a document
    // doesn't mark it as changed. It also keeps a path that can't be used at present.
    mStored = path;
    if (Decks().IsArmed()) return;  // a recording goes on while another document is opened
    ZA::GP::FileName file(path);
    // The file itself may be missing; its folder and a known extension are enough. The kind is set
    // last, once the path has passed the other tests.
    const bool isFound = file.GetType() == ZA::GP::FileName::kFile && file.IsFolder() && file.SetKindFromExtension();
    if (isFound) return SetTargetFile(file);
    if (!std::exchange(mIsChosen, false)) return;  // else it was that of another document
    SetUntitledTarget();
    MeasureLength(false);
    Tell(kFile);
}

void TRecordDeck::NewUntitledFile() {
    if (!IsIdle()) return;
    if (mTarget.GetType() == ZA::GP::FileName::kNone || !mTarget.IsFolder()) {
        ShowTextMessageOk("Error: Please choose a valid Directory!");
    } else {
        mTarget.SetFileName(std::string(kUntitled).append(".wav"));
        mTarget.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
        // The plain name is tried first. If it and the one ending in 1 are taken, the target gets
        // the 2.
        for (int32_t n = 1; mTarget.Exists(); ++n) mTarget.SetBaseName(kUntitled + std::to_string(n));
        // A target that nobody has chosen stays out of the document.
        if (mIsChosen) StoreTarget();
        MeasureLength();
    }
    Tell(kFile);
}

void TRecordDeck::Rename(const std::string& name) {
    // A lambda, so that each refusal can return early and the listener is still told afterwards,
    // which lets it show the real name again.
    const auto rename = [&] {
        ZA::GP::FileName renamed = mTarget;
        renamed.SetFileName(name);
        renamed.SetKind(mTarget.GetKind());
        // The old kind is kept and its extension applied, so a new name doesn't change the format.
        renamed.ApplyKindExtension();
        const auto refuse = [](const char* why) { ShowTextMessageOk(why); };
        constexpr const char* kInUse = "The File cannot be renamed because it is in use.";
        if (!IsIdle()) return refuse(kInUse);
        // Without a file on disk, or with an unchanged path, there is nothing to move and only the
        // target is set.
        if (mTarget.Exists() && renamed.ComparePath(mTarget.GetPath()) != 0) {
            if (IsInPlayer(mTarget)) return refuse("The file cannot be renamed because it is used by the Player.");
            if (IsInPlayer(renamed)) {
                return refuse("The file cannot be renamed because a file with the new name is used by the Player.");
            }
            if (renamed.Exists()) {
                const std::string question =
                    "Overwrite already existing " + renamed.GetShownPath() + " (will delete its contents)?";
                if (!ConfirmLoss(question, kButtonsOkCancel)) return;
                if (!platform::ReplaceFile(mTarget.GetPath(), renamed.GetPath()))
                    return refuse(("Couldn't delete already existing file " + renamed.GetShownPath()).c_str());
            } else if (!mTarget.MoveTo(renamed)) {
                return refuse(kInUse);
            }
        }
        SetTargetFile(renamed, false);
    };
    rename();
    Tell(kFile);
}

void TRecordDeck::ChooseTargetFile() {
    if (Decks().IsArmed() || Decks().recorder.IsActive()) return;
    // The dialog works on a copy, so cancelling leaves the target as it was.
    ZA::GP::FileName file = mTarget;
    if (!file.IsFolder()) file.SetFolder(mEnsemble->mApp->GetAudioFilesFolder());
    ZA::GP::FileKindGroup* filter = GetStandardFileKind(ZA::GP::kWavKind)->GetGroup();
    if (!mEnsemble->mApp->RunSaveFileDialog("Create Audio File to record to...", file, filter)) return;
    // Opening for writing is only a test. The temporary stream is gone when the condition ends and
    // doesn't hold the file.
    if (file.Exists() && !ZA::GP::FileStream().Open(file, ZA::GP::IStorage::kReadWrite)) {
        ShowTextMessageOk(
            "The file " + file.GetShownPath() +
            " cannot be set up for recording: a File with the same name already exists and cannot be deleted.\n");
        return;
    }
    SetTargetFile(file);
}

// ---- Status

TRecordDeck::Status TRecordDeck::GetStatus() const {
    const EngineDecks& decks = Decks();
    Status status;
    // Hides the negative mark of an unmeasured length.
    status.length = std::max(mLength, 0.0f);
    if (decks.recorder.IsActive()) {
        const DeckStatus played = decks.recorder.GetStatus();
        status.isPlayingBack = true;
        status.isPaused = played.isPaused;
        status.time = played.position;
        status.length = played.length;
    } else if (decks.IsArmed()) {
        status.isRecording = true;
        // Armed but not running covers both a recording that waits for its start and one that was
        // paused.
        status.isPaused = !decks.IsRunning();
        status.time =
            static_cast<float>(decks.recorder.stream.GetFramesWritten()) / decks.recorder.stream.GetSampleRate();
    }
    return status;
}

void TRecordDeck::UpdateStatus() {
    DeckStream& recorder = Decks().recorder;
    // Unloading comes before the other steps, as a stream that stays loaded would block the next
    // recording or renaming.
    if (recorder.IsLoaded() && !recorder.IsActive()) recorder.Unload();  // played to its end
    if (Decks().IsArmed() && !recorder.stream.CanRecord()) Stop();       // the disk is full
    if (mLength < 0 && IsIdle()) MeasureLength();
    Tell(kStatus);
}
