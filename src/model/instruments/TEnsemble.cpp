/*
 * Builds the engine, history, links and module tree of a document, empties them for the next
 * document and takes them down at the end. Clear does the emptying and also runs early in the
 * destructor, while the helpers it calls still exist. Modules and ports about to go pass through
 * ForgetModule and ForgetPort, which drop the raw pointers kept here. Changes are tracked in two
 * places, the command history and a flag for what happens outside it, and the document is
 * unmodified when both agree. A timer on the GUI side drives OnIdle until that returns false.
 */
#include "model/instruments/TEnsemble.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "akai/AkaiAccess.h"
#include "core/model/Instrument.h"
#include "core/model/Studio.h"
#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "engine/decks/TMFPlayer.h"
#include "engine/decks/TPlayDeck.h"
#include "engine/decks/TPreviewPlayDeck.h"
#include "engine/decks/TRecordDeck.h"
#include "gp/Init_GP.h"
#include "gp/Settings.h"
#include "media/tables/TRealArray.h"
#include "model/AudioPause.h"
#include "model/graph/K5XData.h"
#include "model/graph/MidiSources.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/CtrlViewData.h"
#include "resources/MessageIds.h"
#include "tools/MemoryFile.h"
#include "tools/Scopes.h"
#include "tools/THeap.h"
#include "tools/TMessageText.h"
#include "uia/Application.h"
#include "uia/Events.h"

namespace {

constexpr int32_t kIdlePeriod = 40;  // milliseconds
constexpr int32_t kIdleOrderKey = 5;

void RemoveAll(OrderedModArray& array, const TSModul* module) {
    // Remove is repeated until it finds nothing more, so a module that was entered several times
    // leaves no stale pointer.
    while (array.Remove(module)) {
    }
}

}  // namespace

TEnsemble::TEnsemble(DocumentHost* app) : mApp(app) {
    mLock.Create();
    std::fill(std::begin(mStoredValues), std::end(mStoredValues), -1.0f);
    std::fill(std::begin(mMidiOutPorts), std::end(mMidiOutPorts), -1);
    std::fill(std::begin(mQwertyNotes), std::end(mQwertyNotes), int16_t(-1));
    CreateAkaiAccess();
    mCommandManager = new CommandManager(this);
    mClipboardFile = new MemoryFile;
    mEnsCom = new TEnsCom(this);
    mPanelsetStore = new PanelsetStore(this);
    mHeap = new THeap;
    for (std::vector<TInstr*>& list : mChannelInstr) list.reserve(kMostPerChannel);  // events may change them
    mPressed.reserve(2 * TInstr::ListenerList::kMax);
    mAudioEngine = new AudioEngine(this);
    mAudioEngine->SetAudioInModule(nullptr);
    mAudioEngine->SetAudioOutModule(nullptr);
    mRecordDeck = new TRecordDeck(this);
    mPlayDeck = new TPlayDeck(this);
    mPreviewDeck = new TPreviewPlayDeck(this);
    mMidiFilePlayer = new TMFPlayer(this);
    mCoreStudio = new ZA::SD::Studio(K5XData::ConfigureCodeTarget());
    mRoot = new TSModul(this, nullptr);
    mRoot->InitEnsembleRoot();
    // Whatever the set-up above has marked is dropped here, so a new document starts out
    // unmodified.
    mModifiedOutsideHistory = mModifiedUnannounced = false;

    GlobalSettings().ReadInt("QWERTYMidi", 1, mQwertyMidi);
    // A stored number out of range goes to the nearest end: 40 becomes 17, which means all
    // channels.
    mQwertyMidi = std::clamp(mQwertyMidi, 0, 17);
    bool oldSpacebar = false;
    GlobalSettings().ReadBool("OldSpacebarBehaviour", false, oldSpacebar);
    mOldSpacebarBehaviour = oldSpacebar;
    // Programs that kept 20 steps by themselves have left that number under the old name.
    int32_t formerSteps = 20, steps = 100;
    GlobalSettings().ReadInt("UndoMax", 20, formerSteps);
    // The old number serves as the default for the new name. With UndoMax at 50 and no UndoSteps
    // the limit is 50; with UndoMax at 20 or absent it is 100. A stored UndoSteps wins over both.
    GlobalSettings().ReadInt("UndoSteps", formerSteps == 20 ? 100 : formerSteps, steps);
    mCommandManager->SetHistoryLimit(std::max(steps, 1));
    StartIdleTimer(kIdlePeriod);
}

TEnsemble::~TEnsemble() {
    StopIdleTimer();
    Clear();
    ShutDownOsc();
    // The limit is read from the command manager, so this has to come before that is deleted.
    GlobalSettings().WriteInt("UndoSteps", mCommandManager->GetHistoryLimit());
    GlobalSettings().WriteInt("QWERTYMidi", mQwertyMidi);
    GlobalSettings().WriteBool("OldSpacebarBehaviour", mOldSpacebarBehaviour);
    delete mRoot;  // its parameters still use the two below
    mRoot = nullptr;
    delete mCommandManager;
    delete mEnsCom;
    delete mPanelsetStore;
    while (!tables.empty()) delete tables.front();  // what the clipboard kept
    delete mMidiFilePlayer;
    delete mPreviewDeck;
    delete mPlayDeck;
    delete mRecordDeck;
    // The member is null before the engine's destructor begins, so the tests in ForgetModule and
    // ForgetPort skip the engine from then on.
    delete std::exchange(mAudioEngine, nullptr);
    delete mCoreStudio;
    DestroyAkaiAccess();
    delete mClipboardFile;
    delete mHeap;
}

// Whoever has heard a key, a gate or a button go down outside hears it come up: nobody else will tell.
void TEnsemble::Release(const TSModul& module) {
    if (!module.mpInstr) return;  // its file was refused half-way
    if (module.mType == ModuleType::kInstrument) module.mpInstr->EndAllNotes(kGuiContext);
    if (module.mType == ModuleType::kButton && module.mpParamX && module.mpParamX->IsHeldDown())
        ReleaseControl(*module.mpParamX, kGuiContext);
    for (int32_t i = 0; i < module.mNumChildren; ++i) Release(*module.mppChild[i]);
}

void TEnsemble::ReleaseAll() {
    Release(*mRoot);
    mSentNotes.EndAll(kGuiContext);
}

void TEnsemble::Clear() {
    DropLoadFixups();
    mReadErrors.clear();
    {
        AudioPause pause(mApp);
        // Has to come before the tree is taken apart: it walks the modules and needs their
        // instruments and parameters.
        ReleaseAll();
        // From here to the end of Clear, MarkChanged still counts but does not set the modified
        // flag.
        mClearing = 1;
        mEnsCom->ClearConnectionLists();
        mEnsCom->ClearOscConnections();
        mEnsCom->ClearMorphInstruments();
        mEnsCom->ResetLearning(false);
        mApp->RefreshPanelsets();
        mApp->CloseAllStructureWindows();
        mApp->ClosePanelWindow();
        mApp->OnEnsembleClearing();
        mCurrentStructure.Reset();
        mSecondStructure.Reset();
        mCommandManager->ClearHistory();
        mAudioEngine->SetAudioInModule(nullptr);
        mAudioEngine->SetAudioOutModule(nullptr);
        // Each module leaves every list that names it: emptied before, they cost nothing.
        mAudioEngine->RemoveAllModules();
        for (OrderedModArray* array : {&mReachedModules, &mReachedDisplays, &mReachedTellers, &mReachedTriggers})
            array->Clear();
        mSinkModules.Clear();
        mAutomationList.clear();
        mAutomationIdCount = 0;
        // All children leave the audio tree before the first one is deleted, so none is deleted
        // while a sibling is still in it.
        for (int32_t i = 0; i < mRoot->mNumChildren; ++i) mRoot->mppChild[i]->RemoveFromAudioTree();
        while (mRoot->mNumChildren > 0) mRoot->DeleteWithViews(mRoot->mppChild[0]);
        while (mRoot->mNumInPorts > 0) delete mRoot->mppInPort[--mRoot->mNumInPorts];  // only damaged files give it any
        while (mRoot->mNumOutPorts > 0) delete mRoot->mppOutPort[--mRoot->mNumOutPorts];
        for (RetiredRuntimeRecord& record : mRetiredRecords) record.mReleased = true;
        PurgeRetiredRecords();
        // The root has no instrument after an earlier Clear, as when the destructor empties a
        // document that was empty already; the update is left out then.
        if (mRoot->mpInstr) UpdateModulesFull();
        mRoot->ReleaseRuntime();
        delete mRoot->mpInstr;
        mRoot->mpInstr = nullptr;
        ResetSettings();
        mApp->RefreshPanelsets();
    }
    mRoot->mId = 0;
    // The root keeps 0, and TakeNextModuleId hands out the present number before it counts on, so
    // the first new module gets 1.
    mNextModuleId = 1;
    mEventLoopModule = nullptr;
    mVoiceReductionCursor = nullptr;
    ResetParameterIdCounters();
    // The clipboard file outlives Clear while the ids start again, so an id in it could now match
    // an unrelated module.
    mIsClipboardForeign = true;
    mClearing = 0;
}

void TEnsemble::DropLoadFixups() {
    mMergeFixups.clear();
    mMasterFixups.clear();
    mStepFilterFixups.clear();
    mValueFixups.clear();
}

bool TEnsemble::HandleEvent(int event, void* data) {
    if (event != ZA::UIA::kTimer) return EventTarget::HandleEvent(event, data);
    if (!OnIdle()) StopIdleTimer();
    return true;
}

void TEnsemble::StartIdleTimer(int32_t ms) {
    ZA::UIA::Application* application = ZA::UIA::GetApplication();
    // A timer that is already running keeps its period; the new one is ignored. mTimerId is merely
    // a flag, since timers are removed by their target.
    if (!application || mTimerId) return;
    application->AddTimer(this, ms, kIdleOrderKey);
    mTimerId = 1;
}

void TEnsemble::StopIdleTimer() {
    if (!mTimerId) return;
    if (ZA::UIA::Application* application = ZA::UIA::GetApplication()) application->RemoveTimersOf(this);
    mTimerId = 0;
}

void TEnsemble::ForgetModule(TSModul* module) {
    if (mAudioEngine) {
        // The list lock covers just this removal and is given up before the other lists are
        // touched.
        const std::lock_guard lists(mAudioEngine->mListLock);
        mRetiredRecords.remove_if([=](const RetiredRuntimeRecord& entry) { return entry.mpModule == module; });
    }
    for (OrderedModArray* array : {&mReachedModules, &mReachedDisplays, &mReachedTellers, &mReachedTriggers})
        RemoveAll(*array, module);
    RemoveAll(mSinkModules, module);
    if (mEnsCom) mEnsCom->ForgetModule(module);
    mSentNotes.Forget(module);
    {
        const std::lock_guard noKeys(mLock);
        // The test reads through each entry's parameter, so a module must be forgotten while its
        // parameters still exist.
        std::erase_if(mPressed, [=](const PressedControl& pressed) { return pressed.parameter->module == module; });
    }
    if (mEventLoopModule == module) mEventLoopModule = nullptr;
    if (mVoiceReductionCursor == module) mVoiceReductionCursor = nullptr;
    if (mPasteTarget == module) mPasteTarget = nullptr;
    for (StructureProxy* structure : {&mCurrentStructure, &mSecondStructure})
        if (structure->mpModule == module) structure->Reset();
    if (mAudioInModule == module) mAudioInModule = nullptr;
    if (mAudioOutModule == module) mAudioOutModule = nullptr;
}

void TEnsemble::ForgetPort(TInPort* port) {
    mPendingPorts.erase(std::remove(mPendingPorts.begin(), mPendingPorts.end(), port), mPendingPorts.end());
    if (mAudioEngine) mAudioEngine->mOrder.ForgetInput(port);
}

// ---- Core cells

ZA::SDI::Structure TEnsemble::FindCoreInstrument(int32_t id) const { return mCoreStudio->FindInstrument(id); }

void TEnsemble::NotifyCoreCellState(TSModul* cell, ZA::SEC::CellState* state) {
    cell->mpK5XData->mInstrument.Get()->SetRuntimeState(state);
}

// ---- Settings and state

void TEnsemble::SetSampleRate(int32_t rate, bool apply) {
    {
        // The hold spans the new rate and what is derived from it. It ends before the record deck
        // and the application are told.
        const EngineHold hold(*this);
        mSampleRate = rate;
        if (apply) ApplySampleRate();
    }
    if (apply && mRecordDeck) mRecordDeck->FollowSampleRate();
    if (!apply) mApp->SetDeviceSampleRate(rate);  // comes back with apply when the device runs at that rate
    if (mRoot && mRoot->mpInstr) mApp->RefreshProperties(mRoot);
}

void TEnsemble::ApplySampleRate() {
    mAudioEngine->UpdateRateConstants();
    // The constructor makes the engine before the root; a rate applied in between reaches the
    // engine alone.
    if (!mRoot) return;
    mRoot->UpdateRateConstantsRecursive();
    mRoot->ApplySampleRate();
    // While the values are replayed, IsEdit answers true in any context, so that the replay does
    // not start things by itself.
    const ChangeScope<bool> edit(mIsEdit, true);
    ReplayValues(*this, kGuiContext);
}

void TEnsemble::SetProtected(bool on) {
    // Setting the same state again marks nothing, but the tree and the windows below are still
    // brought in line.
    if (on != IsProtected()) MarkChanged();
    mProtected = on;
    mRoot->SetProtectedTree(on);
    mApp->MarkSnapshotWindowDirty(nullptr, kBanksPart);
    mApp->UpdateToolbar();
}

void TEnsemble::MarkChanged() {
    ++mNumMarks;
    // A running command needs no flag, because IsUnmodified sees its step through the history.
    // Other threads, clearing and loading do not set the flag here either.
    if (!IsGuiThread() || mClearing || mLoadState == kLoading || mCommandManager->IsInStep()) return;
    SetModifiedOutsideHistory(true, true);
}

void TEnsemble::MarkMoved(EventContext ctx) {
    // Moves from other contexts set the flag silently and skip the tests in MarkChanged;
    // mModifiedUnannounced keeps note that the title has not been told.
    if (ctx == kGuiContext)
        MarkChanged();
    else
        SetModifiedOutsideHistory(true, false);
}

// What is let go may have been down when the song was saved, and have recorded on.
void TEnsemble::MarkPlayed() {
    mIsPlayed = true;
    // Covers recording that came before the playing. MarkRecorded then finds both flags set and
    // marks the document, so the order of the two does not matter.
    if (mIsRecorded) MarkRecorded();
}

void TEnsemble::MarkRecorded() {
    if (!mIsRecorded) mIsRecorded = true;
    // A table recorded without anybody having played leaves the document unmodified.
    if (mIsPlayed) SetModifiedOutsideHistory(true, false);
}

void TEnsemble::SetModifiedOutsideHistory(bool changed, bool announce) {
    // Stands before the early return, so both flags are reset even when the document was not
    // marked as modified.
    if (!changed) mIsPlayed = mIsRecorded = false;
    if (mModifiedOutsideHistory == changed) return;
    mModifiedOutsideHistory = changed;
    mModifiedUnannounced = !announce;
    if (announce) SetModified(true);
}

bool TEnsemble::IsUnmodified() const { return mCommandManager->IsAtSavedState() && !mModifiedOutsideHistory; }

void TEnsemble::SetModified(bool onlyMark) { mApp->UpdateMainWindowTitle(onlyMark); }

void TEnsemble::RaiseNextModuleId(int32_t n) {
    // With 5 as the next id, reading 7 raises it to 8 and reading 3 leaves it. INT32_MAX is passed
    // over because adding 1 would overflow.
    if (n >= mNextModuleId && n < INT32_MAX) mNextModuleId = n + 1;
}

void TEnsemble::ResetParameterIdCounters() { mParamIdCounter[0] = mParamIdCounter[1] = 1; }

// ---- Undo

void TEnsemble::Undo() {
    if (!CanUndo()) {
        SystemBeep();
        return;
    }
    // While this count is above zero, IsEdit answers true for the GUI context.
    CountScope active(mUndoRedoActive);
    mCommandManager->Undo();
}

void TEnsemble::Redo() {
    if (!CanRedo()) {
        SystemBeep();
        return;
    }
    CountScope active(mUndoRedoActive);
    mCommandManager->Redo();
}

bool TEnsemble::CanUndo() const { return mCommandManager->CanUndo(); }
bool TEnsemble::CanRedo() const { return mCommandManager->CanRedo(); }
int32_t TEnsemble::GetHistoryLimit() const { return mCommandManager->GetHistoryLimit(); }
void TEnsemble::SetHistoryLimit(int32_t n) { mCommandManager->SetHistoryLimit(n); }

void TEnsemble::SetSelectedToDefault() {
    if (mRoot->AnySnapshotFlagsInTree()) UpdateModulesFull();
}

// ---- Module updates

void TEnsemble::RequestModuleUpdate() { mModuleUpdateRequested = 1; }

// ---- Clipboard

void TEnsemble::ClearClipboard() {
    constexpr int64_t kFirstSize = 1 << 20;
    mClipboardFile->Close();
    mClipboardFile->Create(ZA::GP::MemoryStorage::kReadWrite, kFirstSize, 1.0);
    mClipboardValid = 0;
    // What is copied from now on comes from this document, so the mark that Clear has set no
    // longer holds.
    mIsClipboardForeign = false;
}

void TEnsemble::CloseClipboard() { mClipboardFile->Close(); }

void TEnsemble::PasteFromClipboard(TSModul* structure, bool trim) {
    try {
        // Rewinding lets the same contents be pasted repeatedly.
        mClipboardFile->Seek(0);
        structure->PasteFromStream(*mClipboardFile, trim);
        UpdateModulesFull();
    } catch (const std::exception& error) {
        // A failure of the update above ends here too. The clipboard is closed, the user is told,
        // and the exception thrown below lets the caller know that the paste has failed.
        mClipboardFile->Close();
        ShowTextMessageOk(TStr("Pasting structure failed!\n") + error.what());
        throw BadDoCmdException();
    }
}

// ---- Snapshots, overload

void TEnsemble::StepMorphs() {
    TEnsCom& links = *mEnsCom;
    // Going downwards, the removal of the present entry does not make the loop skip those at lower
    // indexes.
    for (int32_t i = links.numMorphInstruments - 1; i >= 0; --i) {
        // With three morphs, if the step at index 2 leaves only one in the list, index 1 is passed
        // over and index 0 still gets its step.
        if (i >= links.numMorphInstruments) continue;  // what a step sends may end other morphs
        TSModul* module = links.morphInstruments[i];
        module->mpInstr->StepMorph(true, kAudioContext);
        // A step count back at 0 means that the glide has ended.
        if (module->mpInstr->mMorphStep == 0) links.RemoveMorphInstrument(module);
    }
}

void TEnsemble::ReduceVoicesAfterOverload() {
    // The search goes on behind the instrument reduced last, so repeated overloads spread the
    // loss. ForgetModule resets this cursor when its module goes.
    TSModul* after = mVoiceReductionCursor;
    TSModul* module = mRoot->FindNextVoiceReductionInstrument(after);
    // Nothing was found behind the cursor, so the search starts once more from the beginning.
    if (!module) module = mRoot->FindNextVoiceReductionInstrument(after = nullptr);
    mVoiceReductionCursor = module;
    // No instrument can give up a voice any more: audio is suspended, and notes already sent out
    // are ended so that they do not hang.
    if (!module) {
        if (mApp->IsAudioRunning()) mApp->SuspendAudio();
        mSentNotes.EndAll(kGuiContext);
        ShowResourceString(MessageId::kOverload);
        return;
    }
    AudioPause pause(mApp);
    // Each call takes a single voice, for example from 8 to 7; a further overload goes on with the
    // next instrument.
    module->mpInstr->SetVoices(module->mpInstr->GetVoices() - 1);
    UpdateModulesFull();
}
