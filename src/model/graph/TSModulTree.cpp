/*
 * Keeps the tree of modules that an ensemble consists of: searches, numbering, and the ways in and
 * out. CreateChild makes a detached module, PrepareChild gives it and its subtree engine records
 * and registrations, and InsertPendingChild puts it into the child array; the last two share
 * mpPendingChild and must run in that order. RemoveChild goes the other way and frees the engine
 * records last, but leaves the module itself alive. Lists of instruments and snapshot modules are
 * derived by walking the same child arrays.
 */
#include <algorithm>

#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/DocumentHost.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/OrderedArrayCommands.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"
#include "model/records/PanelStyles.h"
#include "model/snapshots/ISnapArray.h"

// ---- Searches: the module itself, then its children in order

template <class Test>
static TSModul* FindInTree(TSModul* module, const Test& matches) {
    // A match ends the search before its children are looked at, so of several matches the topmost
    // on a branch wins, then the first in child order.
    if (matches(*module)) return module;
    for (int32_t i = 0; i < module->mNumChildren; ++i)
        if (TSModul* found = FindInTree(module->mppChild[i], matches)) return found;
    return nullptr;
}

// kinds is a bit mask: 0 takes any module with this id, otherwise one of the set bits must fit as
// well. A module with the right id but the wrong kind does not end the search.
TSModul* TSModul::FindById(int32_t id, int32_t kinds) {
    return FindInTree(this, [=](const TSModul& m) {
        if (m.mId != id) return false;
        return !kinds || ((kinds & kStructures) && m.IsStructureHolder()) || ((kinds & kCoreCells) && m.IsCoreCell()) ||
               ((kinds & kInstruments) && m.mType == ModuleType::kInstrument) || ((kinds & kSamplers) && m.IsSampler());
    });
}

TSModul* TSModul::FindSelected() {
    return FindInTree(this, [](const TSModul& m) { return m.mSelected; });
}

TSModul* TSModul::FindBySaveNumber(int32_t number) {
    return FindInTree(this, [=](const TSModul& m) { return m.mSaveNumber == number; });
}

TSModul* TSModul::FindByType(int32_t type) {
    return FindInTree(this, [=](const TSModul& m) { return m.mType == type; });
}

// Stays within one instrument: nested instruments are skipped with all that is in them, so two
// instruments may use the same id. The starting module is tested even if it is an instrument
// itself.
TSModul* TSModul::FindBySnapId(int32_t id) {
    if (mSnapId == id) return this;
    for (int32_t i = 0; i < mNumChildren; ++i) {
        if (mppChild[i]->mType == ModuleType::kInstrument) continue;
        if (TSModul* found = mppChild[i]->FindBySnapId(id)) return found;
    }
    return nullptr;
}

// Names are added on the way back up, so the target comes first and this module last: for root, A,
// B with target B the result is B, A, root. Nothing is added if the target is not found.
bool TSModul::CollectNamePath(std::vector<TStr>& names, const TSModul* target) const {
    bool found = target == this;
    for (int32_t i = 0; i < mNumChildren && !found; ++i) found = mppChild[i]->CollectNamePath(names, target);
    if (found) names.push_back(mName);
    return found;
}

int32_t TSModul::GetDepth() const {
    int32_t depth = 0;
    for (const TSModul* above = mpParent; above; above = above->mpParent) ++depth;
    return depth;
}

bool TSModul::HasDepthFor(int32_t childType) const {
    const bool isStructure = childType == ModuleType::kMacro || childType == ModuleType::kStackedMacro ||
                             childType == ModuleType::kInstrument;
    // A structure counts one level more, as its own children will lie below it. At depth kMaxDepth
    // - 1 a plain module still fits but a macro does not.
    return GetDepth() + isStructure < kMaxDepth;
}

int32_t TSModul::IndexOfChild(const TSModul* child) const {
    for (int32_t i = 0; i < mNumChildren; ++i)
        if (mppChild[i] == child) return i;
    return -1;
}

// Each step up counts only if the parent really lists the module, because a module that is
// prepared but not yet inserted already has its mpParent. A null ancestor asks whether the chain
// is intact up to the top. A module does not lie inside itself.
bool TSModul::LiesInside(const TSModul* ancestor) const {
    const TSModul* module = this;
    for (; module->mpParent; module = module->mpParent) {
        if (module->mpParent->IndexOfChild(module) < 0) return false;
        if (module->mpParent == ancestor) return true;
    }
    return !ancestor;
}

// after is a cursor that the search changes: null means the next match is the answer. With matches
// A, B and C and after = A, the walk sets after to null at A and returns B. If after is not in the
// tree it never becomes null, and the result is null.
TSModul* TSModul::FindNextVoiceReductionInstrument(TSModul*& after) {
    if (this == after)
        after = nullptr;  // the next one is the answer
    else if (!after && mType == ModuleType::kInstrument && (mFlags & kVoiceReduction) && mpInstr->GetVoices() > 1)
        return this;
    for (int32_t i = 0; i < mNumChildren; ++i)
        if (TSModul* found = mppChild[i]->FindNextVoiceReductionInstrument(after)) return found;
    return nullptr;
}

// ---- Numbers

void TSModul::NumberTree() {
    mSaveNumber = mpEnsemble->mCopyCounter;
    mpEnsemble->IncrementCopyCounter(true);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->NumberTree();
}

void TSModul::ClearNumbers() {
    mSaveNumber = 0;
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->ClearNumbers();
}

// Only duplicates get a new id. Of two children that both have 10005, the later is visited first,
// finds the other and is renumbered; the earlier then finds no rival and keeps 10005. The remap
// lets holders of the old id be brought up to date.
void TSModul::RenumberSnapIds() {
    for (int32_t i = mNumChildren - 1; i >= 0; --i) mppChild[i]->RenumberSnapIds();
    if (!HasSnapshotValue()) return;
    const int32_t old = mSnapId;
    // Taken out for the moment, or the search would find this module itself.
    mSnapId = -1;
    if (!mpInstr->mModule->FindBySnapId(old)) {
        mSnapId = old;
        return;
    }
    mSnapId = mpInstr->NextSnapId(true);
    mpInstr->AddSnapIdRemap(old, mSnapId);
}

void TSModul::SetSnapId(int32_t shownNumber) {
    constexpr int32_t kFirst = 10000;
    // Shown number 5 is stored as 10005. The upper bound keeps that sum from overflowing.
    if (shownNumber < 0 || shownNumber > INT32_MAX - kFirst) return;
    if (mpInstr->mModule->FindBySnapId(shownNumber + kFirst)) return;
    mSnapId = shownNumber + kFirst;
    // The counter must stay ahead of ids set by hand: if the next is 10003 and 10005 is set, it
    // moves to 10006. INT32_MAX is left out as adding 1 would overflow.
    if (mSnapId >= mpInstr->NextSnapId(false) && mSnapId < INT32_MAX) mpInstr->SetNextSnapId(mSnapId + 1);
}

// ---- Children

static void CreateParameter(TSModul* module, TSrcVar*& parameter) {
    // An existing parameter keeps its ids. JoinInstrument comes here again for modules that
    // CreateChild has already equipped.
    if (parameter) return;
    parameter = new TSrcVar(module);
    parameter->AssignConnectionIds();
}

static void CreateParameters(TSModul* module) {
    if (module->HasParamX()) CreateParameter(module, module->mpParamX);
    if (module->HasParamY()) CreateParameter(module, module->mpParamY);
}

static void SetInstrumentOfRecord(TSModul* child, TSModul* holder) {
    // The record of an instrument module thus points to the instrument around it, not to its own.
    if (child->mpMem) child->mpMem->mpInstrument = holder->mpInstr;
}

// The result is not in mppChild yet and belongs to the caller. Null means that the array is full
// or the type has no descriptor.
TSModul* TSModul::CreateChild(int32_t type) {
    if (mNumChildren == kMaxChildren) return nullptr;
    const bool isKnob = type == ModuleType::kKnob, isNumeric = type == ModuleType::kNumericReadout;
    auto child = std::make_unique<TSModul>(mpEnsemble, this);
    // Knob and numeric readout exist only as requests: they become a fader and a meter, and differ
    // by the view styles and names set below.
    child->SetType(isKnob ? ModuleType::kFader : isNumeric ? ModuleType::kMeter : type);
    if (!child->mpDescriptor) return nullptr;
    child->AllocatePortArrays();
    // This marks the holder, not the new child.
    mAdaptState = kOpen;
    if (!child->mIsThrough) child->CreateRuntimeRecord();
    CreateParameters(child.get());
    child->AllocateGrainBuffers();
    child->SetupFromDescriptor(*child->mpDescriptor);
    child->mpStructView = CreateModViewData(child.get());
    child->mpCtrlData = CreateCtrlData(child.get());

    if (child->mpCtrlData) {
        for (int32_t panel = 1; panel <= 2; ++panel) {
            CtrlViewData* view = child->mpCtrlData->GetViewData(panel);
            if (child->IsCoreCell()) view->SetStyle(FrameStyle::kNoFrame);
            if (isKnob) view->SetStyle(FaderStyle::kKnob);
            if (isNumeric) {
                view->SetPictureHidden(true);
                view->SetValueHidden(false);
            }
        }
    }
    if (isKnob) child->mName = "Knob";
    if (isNumeric) child->mName = "Numeric";
    SetInstrumentOfRecord(child.get(), this);
    return child.release();
}

// For a module that is given up before the engine has seen it.
void TSModul::ReleaseRuntime() {
    mpEnsemble->mAudioEngine->FreeRuntimeRecord(mpMem);
    mpMem = nullptr;
}

// A module comes and goes with all that is in it.
static void JoinInstrument(TSModul* module) {
    // A module fresh from CreateChild keeps its record; one that RemoveChild took out lost it and
    // gets a new one.
    if (!module->mIsThrough && !module->mpMem) module->CreateRuntimeRecord();
    CreateParameters(module);
    module->AllocateGrainBuffers();
    module->RegisterWithInstrument();
    SetInstrumentOfRecord(module, module->mpParent);
    if (module->mType == ModuleType::kAudioIn) module->mpEnsemble->mAudioEngine->SetAudioInModule(module);
    if (module->mType == ModuleType::kAudioOut) module->mpEnsemble->mAudioEngine->SetAudioOutModule(module);
    for (int32_t i = 0; i < module->mNumChildren; ++i) JoinInstrument(module->mppChild[i]);
}

static void LeaveInstrument(TSModul* module) {
    // Children leave before their holder, the reverse of JoinInstrument.
    for (int32_t i = module->mNumChildren - 1; i >= 0; --i) LeaveInstrument(module->mppChild[i]);
    TEnsemble& ensemble = *module->mpEnsemble;
    ensemble.mApp->OnModuleDeleted(module);
    if (module->mType == ModuleType::kInstrument) ensemble.mApp->OnInstrumentRemoved(module);
    module->Deselect();
    module->UnregisterFromInstrument();
    // Compared by module, not type, so that another audio input leaving does not unset the current
    // one.
    if (module == ensemble.mAudioInModule) ensemble.mAudioEngine->SetAudioInModule(nullptr);
    if (module == ensemble.mAudioOutModule) ensemble.mAudioEngine->SetAudioOutModule(nullptr);
    if (!module->mpMem) return;
    ensemble.mAudioEngine->FreeRuntimeRecord(module->mpMem);
    // The null tells a later JoinInstrument to make a new record.
    module->mpMem = nullptr;
}

static bool IsRunning(const TSModul* module) {
    // The children are asked too, since a module without a record of its own can hold running
    // ones.
    return module->GetRunningRecord() ||
           std::any_of(module->mppChild, module->mppChild + module->mNumChildren, IsRunning);
}

void TSModul::PrepareChild(TSModul* child) {
    // In a full holder the child does not join, and InsertPendingChild then returns null.
    mpPendingChild = mNumChildren < kMaxChildren ? child : nullptr;
    if (mpPendingChild) JoinInstrument(child);
}

TSModul* TSModul::InsertPendingChild(int32_t index) {
    TSModul* child = mpPendingChild;
    if (!child || mNumChildren == kMaxChildren) return nullptr;
    // An index out of range, such as -1, means at the end.
    if (index < 0 || index > mNumChildren) index = mNumChildren;
    // With four children and index 1, entries 1 to 3 move to 2 to 4, copied from the end so that
    // none is overwritten before it has moved.
    std::copy_backward(mppChild + index, mppChild + mNumChildren, mppChild + mNumChildren + 1);
    mppChild[index] = child;
    ++mNumChildren;
    const int32_t port = child->mTerminalIndex;
    if (child->mType == ModuleType::kIn && port >= 0 && port < mNumInPorts) child->mName = mppInPort[port]->mLabel;
    if (child->mType == ModuleType::kOut && port >= 0 && port < mNumOutPorts) child->mName = mppOutPort[port]->mLabel;
    if (child->mpTerminalInPort) child->mpTerminalInPort->mpInnerTerminal = child;
    if (child->mpTerminalOutPort) child->mpTerminalOutPort->mpInnerTerminal = child;
    return child;
}

void TSModul::InsertExistingChild(TSModul* child, int32_t index) {
    // The hold spans both steps, as the child is registered before it stands in the array.
    const EngineHold hold(*mpEnsemble);
    PrepareChild(child);
    InsertPendingChild(index);
}

// The child is created and its views are placed, but it is not in mppChild on return; PlaceNewView
// reaches the holder through mpParent.
TSModul* TSModul::InsertNewChild(int32_t type, int32_t placement) {
    TSModul* child = CreateChild(type);
    if (child) child->PlaceNewView(placement);
    return child;
}

void TSModul::RemoveChild(TSModul* child) {
    if (!child) return;
    const EngineHold hold(*mpEnsemble);
    child->LeaveSolo();
    // Must come before LeaveInstrument, which frees the records that this looks at.
    if (IsRunning(child)) child->RemoveFromAudioTree();
    // A child that was never inserted has no index, but is still unlinked and released below.
    if (const int32_t index = IndexOfChild(child); index >= 0) {
        std::copy(mppChild + index + 1, mppChild + mNumChildren, mppChild + index);
        mppChild[--mNumChildren] = nullptr;
    }
    if (child->mpTerminalInPort) child->mpTerminalInPort->mpInnerTerminal = nullptr;
    if (child->mpTerminalOutPort) child->mpTerminalOutPort->mpInnerTerminal = nullptr;
    if (child->mpStructView) child->mpStructView->DestroyBox();
    mpEnsemble->mApp->CloseStructureWindowsOf(child, true);
    LeaveInstrument(child);
}

// ---- Lists of instruments and modules

// Both lists follow from the tree: commands that change it have them built anew, so they need no history of their own.
void TSModul::CollectChildInstruments() {
    // Each instrument clears its own list on entry. Start at an instrument: from a macro, entries
    // would be added to a list that has not been cleared.
    if (mType == ModuleType::kInstrument) mpInstr->mChildInstruments.Clear();
    for (int32_t i = 0; i < mNumChildren; ++i) {
        if (mppChild[i]->mType == ModuleType::kInstrument) mpInstr->mChildInstruments.Append(mppChild[i]->mpInstr);
        mppChild[i]->CollectChildInstruments();
    }
}

void TSModul::CollectSnapshotModules() {
    if (mType == ModuleType::kInstrument && mpInstr->mSnapshotModules) mpInstr->mSnapshotModules->Clear();
    for (int32_t i = 0; i < mNumChildren; ++i) {
        if (mppChild[i]->mType == ModuleType::kSnapshot && mpInstr->mSnapshotModules)
            mpInstr->mSnapshotModules->Append(mppChild[i]);
        mppChild[i]->CollectSnapshotModules();
    }
}

void TSModul::RebuildChildInstrumentLists(TSModul* module) {
    module->CollectChildInstruments();
    module->mpEnsemble->mApp->RefreshPanelsets();
}

void TSModul::AddToOrderedArray(OrderedModArray& array, TSModul* module, bool undo) {
    // Modules without a slot have no position to keep and are left out.
    if (!module->mpSinkEntry->mpSlot) return;
    ExecuteInsertModuleCommand(&array, module, array.Count(), "", undo ? mpEnsemble->mCommandManager : nullptr);
    module->mpSinkEntry->mpSlot->mPosition = array.Count() - 1;
}

void TSModul::AddToOrderedArrayTree(OrderedModArray& array, TSModul* module, bool undo) {
    AddToOrderedArray(array, module, undo);
    for (int32_t i = 0; i < module->mNumChildren; ++i) AddToOrderedArrayTree(array, module->mppChild[i], undo);
}

// ---- The root

void TSModul::InitEnsembleRoot() {
    SetType(ModuleType::kInstrument);
    AllocatePortArrays();
    if (!mpParamX) mpParamX = new TSrcVar(this);
    mpParamX->SetSenderId(0);
    mpParamX->SetReceiverId(0);
    mpEnsemble->ResetParameterIdCounters();
    delete mpInstr;
    // Cleared first, as the constructor of TInstr is given this module and must not meet the
    // deleted instrument.
    mpInstr = nullptr;
    mpInstr = new TInstr(this);
    mpInstr->SetReceiveChannel(1, kGuiContext);
    mpInstr->SetSendChannel(1, kGuiContext);
    delete mpStructView;
    delete mpCtrlData;
    mpCtrlData = nullptr;
    mpStructView = CreateModViewData(this);
    mpCtrlData = CreateCtrlData(this);
    mNoEventLoops = 1;
    mName = "Ensemble";
    mInfo = "Top level instrument, containing all other modules and instruments.";
}
