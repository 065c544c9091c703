/*
 * Reads, checks, writes and first builds whole documents. ReadRecords takes the header and the
 * tree from the stream; ReadIntoEmpty then derives from the tree what the file doesn't hold, such
 * as wires, lists and voice counts, and ReadEnsemble puts the load state, the core read and the
 * clearing after a failure around both. CheckEnsembleFile runs ReadRecords alone on an ensemble of
 * its own. A save writes into a TSaveFile and marks the document as saved once that is committed.
 */
#include "model/files/EnsembleFile.h"

#include <optional>

#include "core/model/Studio.h"
#include "engine/AudioEngine.h"
#include "media/samples/TAudioFileBuf.h"
#include "model/EmptyDocumentHost.h"
#include "model/files/LoadFixups.h"
#include "model/files/ModuleStream.h"
#include "model/graph/ModulCommands.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/records/BoxLayout.h"
#include "model/records/PanelLayout.h"
#include "model/records/UserPictures.h"
#include "tools/Scopes.h"
#include "tools/TFile.h"
#include "tools/TMessageText.h"
#include "tools/TSaveFile.h"

namespace {

// Tells the host what is going on for as long as the object lives, also when an exception ends the
// block. The destructor sets kNoFileOperation and not what was there before, so an inner scope
// would end the mark of an outer one.
class FileOperationScope {
public:
    FileOperationScope(DocumentHost* app, FileOperation operation) : mApp(app) { mApp->SetFileOperation(operation); }
    ~FileOperationScope() { mApp->SetFileOperation(kNoFileOperation); }
    // A copy would end the operation when it is destroyed, while the first object still stands for
    // it.
    FileOperationScope(const FileOperationScope&) = delete;
    FileOperationScope& operator=(const FileOperationScope&) = delete;

private:
    DocumentHost* mApp;
};

// Of a document that is read only to see whether it can be.
class TrialHost : public EmptyDocumentHost {
public:
    // Suspending and resuming do nothing here, so a trial doesn't stop what the open document is
    // playing.
    void SuspendAudio() override {}
    bool ResumeAudio() override { return false; }
    bool IsAudioRunning() const override { return false; }
    bool IsBusy() const override { return true; }
    bool IsQuiet() const override { return true; }
    // A fixed answer, since the trial calls ReadRecords directly and so never passes the
    // FileOperationScope in ReadIntoEmpty.
    int32_t GetFileOperation() const override { return kReadingEnsemble; }
};

// A load passes the level that the audio engine has now, so the volume stays as it was; a new
// document passes 0 decibels. The tuning goes to 0 in both cases.
void ApplyTuningAndLevel(TInstr* root, float decibels) {
    root->SetTuning(0, true, kGuiContext);
    root->SetMasterLevel(decibels, kGuiContext);
}

// Lists and links that follow from the tree.
void RebuildLists(TEnsemble& ensemble) {
    TSModul* root = ensemble.mRoot;
    // Emptied first, so that no pointer to a module that the fixups deleted stays in the list.
    ensemble.mSinkModules.Clear();
    root->AddToOrderedArrayTree(ensemble.mSinkModules, root, false);
    TSModul::RebuildChildInstrumentLists(root);
    root->CollectSnapshotModules();
    RebuildSnapModArray(root);
}

}  // namespace

static void ReadRecords(TEnsemble& ensemble, TInOut& stream) {
    ensemble.mEnsCom->ClearConnectionLists();
    ensemble.ResetModuleStream();
    ensemble.ResetParameterIdCounters();
    ReadFileHeaderOrThrow(stream);
    // This table is reached without the ensemble, so a trial read resets the same one as a real
    // read.
    GetUserPictures().ResetStreamTable();
    ensemble.ReadEnsembleRecord(stream);
    // ReadStructure goes on in the module stream that the ensemble's record has to begin. A record
    // that ends without it can't be followed by a tree.
    if (!ensemble.IsModuleStreamBegun()) ThrowNotValid();
    ensemble.mRoot->ReadStructure(stream);
}

// The order of these steps matters. Fixups move and connect real wires, so the wires are restored
// first; fixups also add and delete modules, so the lists and connections that follow from the
// tree are built after them.
static void ReadIntoEmpty(TEnsemble& ensemble, TInOut& stream) {
    const FileOperationScope operation(ensemble.mApp, kReadingEnsemble);
    TSModul* root = ensemble.mRoot;
    ReadRecords(ensemble, stream);
    root->RestoreWiresTree(true);
    ApplyLoadFixups(ensemble, root);
    root->BuildFeedingConnectionsTree(false);
    ResolveVoiceMasters(root, false);
    RebuildLists(ensemble);
    // Not before the fixups, which name their sources by child index: a removal could shift those
    // numbers.
    root->RemoveSpreadersAndDecosTree();
    ConnectInstrumentSends(&ensemble);
    ApplyTuningAndLevel(root->mpInstr, ensemble.mAudioEngine->mMasterLevel);
    root->ApplyVoiceCountsRecursive();
    ensemble.mEnsCom->RebuildConnections(false);
    root->ConvertOldModules(false);
    KeepBoxesInside(*root);
    LayOutHiddenPanels(*root);
    ensemble.mPanelsetStore->RemapAfterLoad();
    NumberInternalConnections(root);
    // Looked up after the fixups, the removals and the conversion have changed the tree, so that
    // the engine gets modules that are still in it.
    ensemble.mAudioEngine->SetAudioInModule(root->FindByType(ModuleType::kAudioIn));
    ensemble.mAudioEngine->SetAudioOutModule(root->FindByType(ModuleType::kAudioOut));
    ensemble.mHasMovedSamples = ReportSampleLoadProblems(ensemble);
    ensemble.mAudioEngine->UpdateRateConstants();
    root->ApplySampleRate();
}

void ReadEnsemble(TEnsemble& ensemble, TInOut& stream) {
    const ChangeScope loading(ensemble.mLoadState, TEnsemble::kLoading);
    try {
        // Inside the try block, so that the catch below ends the core read whichever step throws.
        ensemble.mApp->BeginCoreRead(true);
        ReadIntoEmpty(ensemble, stream);
        // Comes after the whole of ReadIntoEmpty: if that throws, no instrument of the half-read
        // tree has begun to hear MIDI.
        JoinChannelLists(ensemble.mRoot);
        ensemble.mApp->EndCoreRead();
        ensemble.mCoreStudio->WaitUntilCompilerIdle();  // so that its cells sound from the first update on
        ensemble.mCoreStudio->DeliverCompiledUnits();
    } catch (...) {
        ensemble.mApp->EndCoreRead();
        ensemble.Clear();  // no half of a document stays
        throw;
    }
}

void CheckEnsembleFile(const ZA::GP::FileName& file, bool always) {
    TFile stream;
    stream.OpenRead(file);
    ReadFileHeaderOrThrow(stream);
    // The version sits above the lowest eight bits of the word. A file of version 426 holds 426 <<
    // 8 = 109056, and shifting that back and keeping twelve bits gives 426 again.
    const int32_t version = TEnsemble::ReadVersionWord(stream) >> 8 & 0xFFF;
    if (version == kCurrentFileVersion && !always) return;
    // Whether a file holds something that can't be read shows only far inside it.
    TrialHost host;
    // Declared after the host, so it is destroyed first and never points to a host that is gone.
    TEnsemble trial(&host);
    trial.Clear();
    trial.mLoadState = TEnsemble::kLoading;
    host.BeginCoreRead(true);
    // Back to the first byte, because ReadRecords reads the header itself.
    stream.Seek(0);
    // Stops at the records: no wires, fixups or audio modules follow. A record that can't be read
    // throws from here to the caller.
    ReadRecords(trial, stream);
}

void ReadEnsembleFile(TEnsemble& ensemble, const ZA::GP::FileName& file) {
    TFile stream;
    stream.OpenRead(file);
    ReadEnsemble(ensemble, stream);
    // Set after the read, so a failed one doesn't leave its name on the emptied ensemble.
    ensemble.mRoot->mFileName = file;
}

void WriteEnsemble(TEnsemble& ensemble, TInOut& stream) {
    const FileOperationScope operation(ensemble.mApp, kWritingEnsemble);
    ensemble.mRoot->WriteToStream(stream, 0, nullptr);
}

void CommitWithBackup(TSaveFile& stream, const ZA::GP::FileName& file, const DocumentHost& app) {
    // Commit stands to the left of the ||, so that a quiet host's file is committed too and just
    // the message is left out. False means that the backup failed, not the save, and the caller
    // goes on as after any save.
    if (stream.Commit(TSModul::GetCreateBackups()) || app.IsQuiet()) return;
    const ZA::GP::FileName backup = TSaveFile::GetBackupName(file);
    ShowTextMessageOk("Couldn't create backup-file \"" + backup.GetShownPath() + "\"" +
                      (backup.Exists() ? " because it already exists and cannot be deleted!\n" : "!\n"));
}

void WriteEnsembleFile(TEnsemble& ensemble, const ZA::GP::FileName& file) {
    // Before the first byte: what MIDI, OSC or the sound itself moves from now on may miss the file.
    bool wasModified = ensemble.mModifiedOutsideHistory.exchange(false);
    ensemble.mIsPlayed = ensemble.mIsRecorded = false;
    try {
        std::optional<TSaveFile> stream(std::in_place, file);
        WriteEnsemble(ensemble, *stream);
        if (ensemble.mModifiedOutsideHistory.exchange(false)) {  // half of a sound that was recalled meanwhile
            wasModified = true;
            // emplace destroys the first stream before it makes the second, so the first attempt
            // goes without ever being committed. The flag isn't looked at again after this pass,
            // which keeps the writing to two passes at most.
            stream.emplace(file);
            WriteEnsemble(ensemble, *stream);
        }
        CommitWithBackup(*stream, file, *ensemble.mApp);
    } catch (...) {
        if (wasModified) ensemble.SetModifiedOutsideHistory(true, true);
        throw;
    }
    // Reached only after the commit. A save that throws leaves the history, the modified state and
    // the file name as they were.
    ensemble.mCommandManager->MarkSaved();
    ensemble.SetModified(false);
    ensemble.mRoot->mFileName = file;
}

void BuildDefaultEnsemble(TEnsemble& ensemble) {
    TSModul* root = ensemble.mRoot;
    root->InitEnsembleRoot();
    ApplyTuningAndLevel(root->mpInstr, 0);
    for (int32_t type : {ModuleType::kAudioIn, ModuleType::kAudioOut}) {
        TSModul* module = root->InsertNewChild(type, type == ModuleType::kAudioIn ? 4 : 3);
        RunCommand(std::make_unique<ModulCreateCommand>(module), nullptr);
        module->ShowInParentViews();
        // RebuildLists isn't run for a new document, so each module is put into the sink list by
        // hand.
        root->AddToOrderedArray(ensemble.mSinkModules, module, false);
    }
}
