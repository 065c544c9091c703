/*
 * Adds and removes a module's ports and keeps what depends on them in step. AddPortBlock,
 * RemovePortBlock and ApplyGrowMin run port-block commands, which use InsertInPorts and its
 * siblings to shift the arrays; PortsChanged then labels, redraws and links the module again. In a
 * structure holder a new port also gets a terminal child that is bound to it. Positions of a
 * Switch or Receive count from the end, so ShiftSwitchPosition adapts the chosen position and the
 * stored snapshots when an entry comes or goes. The end sets which audio ports are inactive.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/AudioEngine.h"
#include "model/DocumentHost.h"
#include "model/RefreshFlags.h"
#include "model/graph/EventQueue.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/ModulCommands.h"
#include "model/graph/PortBlockCommands.h"
#include "model/graph/ShowInVisibleViewsCommand.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ModViewData.h"
#include "model/records/ReceiveTerminalCtrlData.h"
#include "model/snapshots/ISnapArray.h"
#include "tools/Scopes.h"

// ---- Arrays

void TSModul::AllocatePortArrays() {
    // Insertions shift ports inside these arrays and do not reallocate them, so the capacity must
    // cover later growth: growing modules get the maximum, others what their descriptor lists,
    // with one more input for kOldQuantize.
    if (!mppInPort) {
        mInCapacity = HasGrowingInputs() ? kMaxGrowingPorts
                                         : mpDescriptor->mInPorts.Count() + (mType == ModuleType::kOldQuantize);
        mppInPort = new TInPort* [mInCapacity] {};
    }
    if (!mppOutPort) {
        mOutCapacity = HasGrowingOutputs() ? kMaxGrowingPorts : mpDescriptor->mOutPorts.Count();
        mppOutPort = new TOutPort* [mOutCapacity] {};
    }
    if (IsStructureHolder() && !mppChild) mppChild = new TSModul* [kMaxChildren] {};
}

void TSModul::FreePortArrays() {
    // Frees only the arrays, not the ports or children they point to, and leaves the counts as
    // they are. The null pointers let AllocatePortArrays build them anew.
    delete[] mppInPort;
    delete[] mppOutPort;
    delete[] mppChild;
    mppInPort = nullptr;
    mppOutPort = nullptr;
    mppChild = nullptr;
}

bool TSModul::HasAdaptivePorts() const { return mpDefinition && mpDefinition->HasAdaptivePorts(); }
bool TSModul::HasGrowingInputs() const { return mpDefinition && mpDefinition->HasGrowingInputs(); }
bool TSModul::HasGrowingOutputs() const { return mpDefinition && mpDefinition->HasGrowingOutputs(); }

static const GIOPModuleDefinition* GetGrowing(const TSModul* module) {
    // The cast gives null for a missing definition as well as for one of another class, so callers
    // have to test the result.
    return dynamic_cast<const GIOPModuleDefinition*>(module->mpDefinition);
}

// ---- Whole blocks

bool TSModul::AddPortBlock(int32_t inPosition, const IPBlockDefinition* inputs, int32_t outPosition,
                           const OPBlockDefinition* outputs) {
    const int32_t numIn = inputs ? inputs->Count() : 0, numOut = outputs ? outputs->Count() : 0;
    if (mNumInPorts + numIn > kMaxGrowingPorts || mNumOutPorts + numOut > kMaxGrowingPorts) return false;
    // Each port of a holder uses up one child place, so 2 inputs and 1 output need 3 free ones.
    // The limits are tested before anything is added, so a refusal changes nothing.
    if (IsStructureHolder() && mNumChildren + numIn + numOut > kMaxChildren)
        return false;  // no port without its terminal
    if (!IsStructureHolder()) {
        // Other modules need no terminals, so one undoable command creates both sides.
        mpEnsemble->mCommandManager->Execute(new PortBlockCreateCommand(this, inPosition, numIn, outPosition, numOut));
        return true;
    }
    for (int32_t i = 0; i < numIn; ++i) AddInTerminal(inPosition + i, true);
    for (int32_t i = 0; i < numOut; ++i) AddOutTerminal(outPosition + i, true);
    return true;
}

// A holder's port comes with the terminal that continues it inside.
static TSModul* AddTerminal(TSModul* holder, int32_t type, int32_t position, bool undo) {
    const bool isInput = type == ModuleType::kIn;
    const int32_t ports = isInput ? holder->mNumInPorts : holder->mNumOutPorts;
    if (ports == kMaxGrowingPorts || holder->mNumChildren == kMaxChildren) return nullptr;
    CommandManager* manager = undo ? holder->mpEnsemble->mCommandManager : nullptr;
    position = std::clamp(position, 0, ports);
    // The port must exist before the terminal is bound, because the binding at the end looks it up
    // at position. Without undo the same commands run with a null manager.
    RunCommand(std::make_unique<PortBlockCreateCommand>(holder, position, isInput ? 1 : 0, position, isInput ? 0 : 1),
               manager);
    TSModul* terminal = holder->CreateChild(type);
    terminal->PlaceNewView(isInput ? TSModul::kAmongInputs : TSModul::kAmongOutputs);
    terminal->mTerminalIndex = position;
    RunCommand(std::make_unique<ModulCreateCommand>(terminal), manager);
    RunCommand(std::make_unique<ShowInVisibleViewsCommand>(terminal), manager);
    holder->AddToOrderedArray(holder->mpEnsemble->mSinkModules, terminal, undo);
    if (isInput)
        holder->BindInTerminal(terminal, holder->mppInPort[position]);
    else
        holder->BindOutTerminal(terminal, holder->mppOutPort[position]);
    return terminal;
}

TSModul* TSModul::AddInTerminal(int32_t position, bool undo) {
    return AddTerminal(this, ModuleType::kIn, position, undo);
}
TSModul* TSModul::AddOutTerminal(int32_t position, bool undo) {
    return AddTerminal(this, ModuleType::kOut, position, undo);
}

// The two ends point at each other afterwards. The label goes from the port to the terminal, the
// info text the other way.
template <class Port>
static void JoinTerminal(TSModul* terminal, Port* TSModul::*end, Port* port) {
    terminal->mTerminalIndex = port->GetIndex();
    terminal->*end = port;
    port->mpInnerTerminal = terminal;
    terminal->mName = port->mLabel;
    port->SetInfo(TStr(terminal->mInfo));
    if (port->mpModule->mType == ModuleType::kInstrument) terminal->ForceMonoTree();
}

void TSModul::BindInTerminal(TSModul* terminal, TInPort* port) {
    JoinTerminal(terminal, &TSModul::mpTerminalInPort, port);
}
void TSModul::BindOutTerminal(TSModul* terminal, TOutPort* port) {
    JoinTerminal(terminal, &TSModul::mpTerminalOutPort, port);
}

// ---- Ports in and out; the port-block commands call these

static int32_t SwitchPosition(const TSModul* module) {
    return module->mType == ModuleType::kSwitch && module->mpParamX
               ? module->mpParamX->ValueToPosition(module->mpParamX->value)
               : 0;
}

template <class Port>
static void InsertPorts(Port** array, int32_t& count, Port** ports, int32_t number, int32_t position) {
    // Copying from the back keeps overlapping entries whole: with 4 ports and 2 new ones at
    // position 1, entries 1 to 3 move to 3 to 5. The caller must have checked the capacity.
    std::copy_backward(array + position, array + count, array + count + number);
    std::copy_n(ports, number, array + position);
    count += number;
}

template <class Port>
static void TakePorts(Port** array, int32_t& count, Port** ports, int32_t number, int32_t position) {
    // The ports go to the caller's array before the gap closes. Taking 2 at position 1 from 5
    // moves entries 3 and 4 to 1 and 2, and the two slots freed at the end become null.
    std::copy_n(array + position, number, ports);
    std::copy(array + position + number, array + count, array + position);
    std::fill_n(array + count - number, number, nullptr);
    count -= number;
}

// Numbered labels follow the ports, unless people may write their own.
template <class Port>
static void Renumber(Port** array, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        const auto* entry = array[i]->GetDescriptorEntry();
        // A false from SetDefaultLabel ends the whole pass, not just the work on this port.
        if (entry && !entry->mRenamable && !array[i]->SetDefaultLabel()) return;
    }
}

// Common last part of the four functions below; it expects the arrays and counts in their new
// state.
static void PortsChanged(TSModul* module) {
    Renumber(module->mppInPort, module->mNumInPorts);
    Renumber(module->mppOutPort, module->mNumOutPorts);
    module->AdaptModulePorts();
    if (module->mpStructView) module->mpStructView->SyncBox();
    module->RefreshStructView(kRefreshAllAndLayout);
    module->RefreshPanelViews(kRefreshAllAndLayout);
    module->RelinkPorts();
}

bool TSModul::InsertInPorts(TInPort** ports, int32_t count, int32_t position) {
    if (mNumInPorts + count > mInCapacity || position < 0 || position > mNumInPorts) return false;
    // Read while the inputs are still the old ones; ShiftSwitchPosition then works out the new
    // position from it.
    const int32_t selected = SwitchPosition(this);
    InsertPorts(mppInPort, mNumInPorts, ports, count, position);
    if (mType == ModuleType::kSwitch && mpParamX) mppInPort[position]->mFlags |= TInPort::kUnselected;
    PortsChanged(this);
    if (mType == ModuleType::kSwitch && mpParamX) ShiftSwitchPosition(selected, position, mNumInPorts, true, true);
    return true;
}

bool TSModul::InsertOutPorts(TOutPort** ports, int32_t count, int32_t position) {
    if (mNumOutPorts + count > mOutCapacity || position < 0 || position > mNumOutPorts) return false;
    InsertPorts(mppOutPort, mNumOutPorts, ports, count, position);
    PortsChanged(this);
    return true;
}

bool TSModul::RemoveInPorts(TInPort** ports, int32_t count, int32_t position) {
    if (!HasGrowingInputs() || position < 0 || position + count > mNumInPorts) return false;
    // One wired port refuses the removal of the whole range, and the test runs before anything
    // moves.
    for (int32_t i = position; i < position + count; ++i)
        if (mppInPort[i]->mpWire) return false;
    const int32_t selected = SwitchPosition(this);
    TakePorts(mppInPort, mNumInPorts, ports, count, position);
    for (int32_t i = 0; i < count; ++i) {
        ports[i]->mpView = nullptr;
        if (ports[i]->mpEventQueue) ports[i]->mpEventQueue->ForgetHeard();  // it may come back
    }
    if (mType == ModuleType::kSwitch && mpParamX) ShiftSwitchPosition(selected, position, mNumInPorts, false, true);
    PortsChanged(this);
    return true;
}

bool TSModul::RemoveOutPorts(TOutPort** ports, int32_t count, int32_t position) {
    if (!HasGrowingOutputs() || position < 0 || position + count > mNumOutPorts) return false;
    for (int32_t i = position; i < position + count; ++i)
        if (mppOutPort[i]->mNumWires) return false;
    TakePorts(mppOutPort, mNumOutPorts, ports, count, position);
    for (int32_t i = 0; i < count; ++i) ports[i]->mpView = nullptr;
    PortsChanged(this);
    return true;
}

// ---- Growing modules

static int32_t CountBlocks(int32_t ports, int32_t fixed, int32_t size) {
    // Counts a started block as a whole one: with 1 fixed port and blocks of 2, 7 ports give 5 / 2
    // + 1 = 3 and 8 ports give 6 / 2 + 1 = 4. If there are ports the result is at least 1, without
    // them 0.
    return ports && size ? std::max(ports - 1 - fixed, 0) / size + 1 : 0;
}
static int32_t CountInputBlocks(const TSModul* module, const GIOPModuleDefinition& definition) {
    const IPBlockDefinition& block = definition.GrowingInputs();
    return CountBlocks(module->mNumInPorts, block.mFirst, block.Count());
}
static int32_t CountOutputBlocks(const TSModul* module, const GIOPModuleDefinition& definition) {
    const OPBlockDefinition& block = definition.GrowingOutputs();
    return CountBlocks(module->mNumOutPorts, block.mFirst, block.Count());
}

// Removes the block that port index belongs to, if the definition calls it free and more blocks
// are present than the module must keep. Otherwise the answer is false and nothing has changed.
bool TSModul::RemovePortBlock(int32_t index, bool undo, bool inputSide) {
    const GIOPModuleDefinition* definition = GetGrowing(this);
    if (!definition || !(inputSide ? HasGrowingInputs() : HasGrowingOutputs())) return false;
    const IPBlockDefinition& inputs = definition->GrowingInputs();
    const OPBlockDefinition& outputs = definition->GrowingOutputs();
    const int32_t fixed = inputSide ? inputs.mFirst : outputs.mFirst,
                  size = inputSide ? inputs.Count() : outputs.Count();
    if (index < fixed || !size) return false;
    // With 1 fixed port and blocks of 2, port 4 lies in block 3 / 2 = 1, which starts at port 2 *
    // 1 + 1 = 3.
    const int32_t block = (index - fixed) / size;

    // When the sides do not grow separately, a block spans both, and the same block number is
    // taken from the inputs and the outputs.
    const bool separate = definition->BlocksGrowSeparately(this);
    const bool free = !separate   ? definition->IsPortBlockFree(this, block)
                      : inputSide ? definition->IsInputBlockFree(this, block)
                                  : definition->IsOutputBlockFree(this, block);
    const int32_t least = !separate   ? definition->BlockCount(this)
                          : inputSide ? definition->MinInputBlocks(this)
                                      : definition->MinOutputBlocks(this);
    const bool countInputs = separate ? inputSide : HasGrowingInputs();
    const int32_t present = countInputs ? CountInputBlocks(this, *definition) : CountOutputBlocks(this, *definition);
    if (!free || least >= present) return false;

    const bool takeInputs = inputs.Count() && (inputSide || !separate),
               takeOutputs = outputs.Count() && (!inputSide || !separate);
    // A side that is not touched gets start -1 and count 0, which passes the range test below and
    // asks the command for nothing there.
    const int32_t inStart = takeInputs ? inputs.Count() * block + inputs.mFirst : -1,
                  numIn = takeInputs ? inputs.Count() : 0;
    const int32_t outStart = takeOutputs ? outputs.Count() * block + outputs.mFirst : -1,
                  numOut = takeOutputs ? outputs.Count() : 0;
    if (inStart + numIn > mNumInPorts || outStart + numOut > mNumOutPorts) return false;

    CommandManager* manager = undo ? mpEnsemble->mCommandManager : nullptr;
    // The feeding connections go before the ports and through the same manager, so that undo
    // covers both steps.
    for (int32_t i = 0; i < numIn; ++i) RemoveAllFeedingConnections(mppInPort[inStart + i]->mpFeedingList, manager);
    for (int32_t i = 0; i < numOut; ++i) RemoveAllFeedingConnections(mppOutPort[outStart + i]->mpFeedingList, manager);
    RunCommand(std::make_unique<PortBlockDeleteCommand>(this, inStart, numIn, outStart, numOut), manager);
    return true;
}

bool TSModul::KeepsUnwiredPorts() const {
    return IsStructureHolder() || IsCoreCell() || mType == ModuleType::kSnapValue ||
           mType == ModuleType::kSnapValueArray;
}

bool TSModul::OnInputUnwired(TInPort* port, bool undo) {
    // True only if a block really went. A null port, one that still has its wire or a block that
    // must stay gives false.
    return port && !port->mpWire && RemovePortBlock(port->GetIndex(), undo, true);
}

bool TSModul::OnOutputUnwired(TOutPort* port, bool undo) {
    return port && !port->mNumWires && RemovePortBlock(port->GetIndex(), undo, false);
}

void TSModul::SetGrowMin(int32_t blocks) {
    const GIOPModuleDefinition* definition = GetGrowing(this);
    // Stores the number, at least 1 and at most what the definition allows; the ports change only
    // in ApplyGrowMin.
    mBlockCount = std::max(blocks, 1);
    if (definition) mBlockCount = std::min(mBlockCount, definition->MaxBlocks(this));
}

void TSModul::ApplyGrowMin() {
    const GIOPModuleDefinition* definition = GetGrowing(this);
    if (!definition) return;
    const auto count = [&] {
        return HasGrowingInputs() ? CountInputBlocks(this, *definition) : CountOutputBlocks(this, *definition);
    };
    // From the end; blocks that are in use stay.
    for (int32_t i = mNumInPorts - 1; i >= 0 && HasGrowingInputs() && count() > mBlockCount; --i) {
        // One removal can take several ports, so i may point past the end: with blocks of 2,
        // removing at 5 of 6 ports leaves 4, and i then comes back from 4 to 3.
        i = std::min(i, mNumInPorts - 1);
        RemovePortBlock(i, true, true);
    }
    for (int32_t i = mNumOutPorts - 1; i >= 0 && HasGrowingOutputs() && count() > mBlockCount; --i) {
        i = std::min(i, mNumOutPorts - 1);
        RemovePortBlock(i, true, false);
    }
    const int32_t numIn = definition->GrowingInputs().Count(), numOut = definition->GrowingOutputs().Count();
    // Missing blocks are appended at the end, each with its own undoable command, until the number
    // is reached or the port limit stops it.
    for (int32_t n = mBlockCount - count(); n > 0; --n) {
        if (mNumInPorts + numIn > kMaxGrowingPorts || mNumOutPorts + numOut > kMaxGrowingPorts) return;
        mpEnsemble->mCommandManager->Execute(
            new PortBlockCreateCommand(this, mNumInPorts, numIn, mNumOutPorts, numOut));
    }
}

// After a paste: blocks that nothing uses go, down to the least number that the module keeps.
void TSModul::TrimGrowingPorts() {
    const GIOPModuleDefinition* definition = GetGrowing(this);
    if (!definition || KeepsUnwiredPorts()) return;
    const bool choosesByPosition =
        mType == ModuleType::kSwitch || (mType >= ModuleType::kSelector && mType <= ModuleType::kRouter12);
    // The present count is stored as the least number, because removing a block would change what
    // the positions of the others stand for.
    if (mpEnsemble->mPasteTarget && choosesByPosition)
        mBlockCount = definition->GrowingInputs().Count() ? CountInputBlocks(this, *definition)
                                                          : CountOutputBlocks(this, *definition);
    const auto isOpen = [](const TInPort* port) { return !port->mpWire; };
    if (mFileVersion < 337 && HasGrowingInputs() && std::any_of(mppInPort, mppInPort + mNumInPorts, isOpen))
        mBlockCount = CountInputBlocks(this, *definition);  // before there was a least number, open inputs stayed
    // Goes backwards and skips indexes that an earlier removal has already taken away. Nothing
    // here is recorded for undo.
    for (int32_t i = mNumInPorts - 1; i >= 0; --i)
        if (i < mNumInPorts) RemovePortBlock(i, false, true);
    for (int32_t i = mNumOutPorts - 1; i >= 0; --i)
        if (i < mNumOutPorts) RemovePortBlock(i, false, false);
}

// ---- Kinds and handlers that the definition gives

void TSModul::UpdateInPortType(int32_t index) {
    if (!mpDefinition) return;
    TInPort* port = mppInPort[index];
    mpDefinition->AssignInputHandler(this, index);
    // Only an event input whose handler no longer matches is linked again. It has to be
    // unregistered while the old handler is still set, and only then is the handler cleared.
    if (!port->mpHandler || !port->IsEvent() || port->mpHandler == port->PickHandler()) return;
    port->Unregister();
    port->mpHandler = nullptr;
    port->RelinkOrMark();
}

void TSModul::UpdateAllInPortTypes() {
    for (int32_t i = 0; mpDefinition && i < mNumInPorts; ++i) UpdateInPortType(i);
}

void TSModul::UpdateOutPortType(int32_t index) {
    if (!mpDefinition) return;
    // The kind is noted before the definition assigns the slot, because the wires need an update
    // only when it really changes.
    const int32_t kind = mppOutPort[index]->mKind;
    mpDefinition->AssignOutputSlot(this, index);
    if (mppOutPort[index]->mKind != kind) mppOutPort[index]->UpdateWires();
}

void TSModul::UpdateAllOutPortTypes() {
    for (int32_t i = 0; mpDefinition && i < mNumOutPorts; ++i) UpdateOutPortType(i);
}

void TSModul::ApplyDefinitionOption(int32_t option) {
    // What the position means depends on it: the next update tells it again.
    if (mNumInPorts && mppInPort[0]->mpEventQueue) mppInPort[0]->mpEventQueue->heardVoices = 0;
    if (!mpDefinition || !mpDefinition->OptionChangesPorts(this, option)) return;
    RelinkPorts();
    UpdateAllInPortTypes();
    UpdateAllOutPortTypes();
}

// ---- Switch and Receive: the chosen entry stays chosen while others come and go

static int32_t CurrentPosition(const TSModul* module) {
    return module->mpParamX ? module->mpParamX->ValueToPosition(module->mpParamX->value) : 0;
}

static bool FollowChosenSend(TSModul& receive) {
    const ICtrlData& entries = *receive.mpCtrlData;
    const int32_t position = CurrentPosition(&receive);
    // Position 2 of 5 entries names entry 3, and position 0 is "Off". Below, std::exchange stores
    // the new name and hands back the old one, so the result tells whether it changed.
    const std::string name = position > 0 ? entries.GetEntryName(entries.GetEntryCount() - position).Text() : "Off";
    return std::exchange(receive.mSendName, name) != name;
}

static bool FollowChosenInput(TSModul& module) {
    // At position 0 chosen equals mNumInPorts, which matches no input, so all of them become
    // unselected.
    const int32_t chosen = module.mNumInPorts - CurrentPosition(&module);
    bool changed = false;
    for (int32_t i = 0; i < module.mNumInPorts; ++i) {
        TInPort& input = *module.mppInPort[i];
        if ((i == chosen) == !(input.mFlags & TInPort::kUnselected)) continue;
        input.mFlags ^= TInPort::kUnselected;
        changed = true;
    }
    return changed;
}

void TSModul::FollowChoice() {
    const bool changed = mType == ModuleType::kReceive ? FollowChosenSend(*this)
                                                       : mType == ModuleType::kSwitch && FollowChosenInput(*this);
    if (!changed) return;
    mppOutPort[0]->UpdateWires();
    RefreshStructView(kRefreshState);
}

void TSModul::FollowChoicesTree() {
    FollowChoice();
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->FollowChoicesTree();
}

bool TSModul::AddReceiveEntry(TSModul* send, int32_t index, int32_t sendId) {
    ReceiveTerminalCtrlData* const data = EntriesOf(this);
    // The answer is false for a module without an entry list and for a name that the list already
    // has.
    if (!data || data->HasEntryNamed(send->mName)) return false;
    const int32_t selected = CurrentPosition(this);
    index = std::clamp(index, 0, data->CountSends());
    data->InsertEntry(index, sendId, send->mName);
    RefreshPanelViews(kRefreshLayout);
    if (mNumOutPorts) mppOutPort[0]->UpdateWires();
    int32_t rank = 0;
    // Positions count active entries only, so the rank among them, not the index in the whole
    // list, decides the shift. An inactive entry moves nothing.
    if (data->GetActiveRank(index, rank)) ShiftSwitchPosition(selected, rank, data->CountActiveEntries(), true, true);
    if (mpStructView) mpStructView->SyncBox();
    return true;
}

bool TSModul::RemoveReceiveEntry(TSModul* send) {
    ReceiveTerminalCtrlData* const data = EntriesOf(this);
    if (!data || !data->HasEntryNamed(send->mName)) return true;
    // Position, index and rank must be read before RemoveEntry, after which the entry can no
    // longer be looked up.
    const int32_t selected = CurrentPosition(this), index = data->FindEntryByName(send->mName);
    int32_t rank = 0;
    const bool active = data->GetActiveRank(index, rank);
    data->RemoveEntry(index);
    if (active) ShiftSwitchPosition(selected, rank, data->CountActiveEntries(), false, false);
    return true;
}

// Positions count from the end: with c entries, position p shows entry c - p, and 0 shows none.
static int32_t ShiftPosition(int32_t position, int32_t index, int32_t count, bool inserted) {
    // count is the number after the change. Position 3 of 4 shows entry 1. An insertion at 0 makes
    // it entry 2 of 5, which position 3 still shows; after an insertion at 3 it stays entry 1 and
    // needs position 4.
    if (inserted) return index >= count - position ? position + 1 : position;
    // Position 3 of 5 shows entry 2. Removing entry 0 keeps position 3, removing entry 3 makes it
    // 2, and removing entry 2 itself gives 0, so nothing is chosen.
    if (index <= count - position) return position;
    return index == count - position + 1 ? 0 : position - 1;
}

void TSModul::ShiftSwitchPosition(int32_t old, int32_t index, int32_t count, bool inserted, bool apply) {
    if (mpEnsemble->mClearing || !mpParamX) return;
    const int32_t position = ShiftPosition(old, index, count, inserted);
    if (apply) {
        const ChangeScope<int32_t> notLearning(mpEnsemble->mEnsCom->learnMode,
                                               TEnsCom::kNotLearning);  // nobody moved it
        // Forced, because the number can stay the same while the count around it has changed. The
        // false holds back the full update of the modules.
        SetControlPosition(position, false, true);
    } else {
        mpParamX->value = mpParamX->PositionToValue(position);
        if (mType == ModuleType::kReceive && position == 0) mSendName = "Off";
    }
    if (ISnapArray* storage = mpParamX->snapStorage) {
        // Stored values are fractions of the old count: 0.75 with 4 entries means position 3. Each
        // is shifted like the chosen position and then turned back into a value.
        const int32_t oldCount = inserted ? count - 1 : count + 1;
        for (int32_t bank = 0; bank < kNumSnapBanks; ++bank) {
            float* values = storage->HasArray(bank) ? storage->GetValues(bank) : nullptr;
            for (int32_t i = 0; values && i < kNumSnapSlots; ++i) {
                // Written as a negation so that NaN is skipped along with negative values.
                if (!(values[i] >= 0)) continue;  // an empty slot
                const int32_t stored = static_cast<int32_t>(std::min(values[i], 1.0f) * oldCount + 0.5f);
                values[i] = mpParamX->PositionToValue(ShiftPosition(stored, index, count, inserted));
            }
        }
    }
    RefreshPanelViews(kRefreshLayout);
}

// ---- Channels of the audio device

void TSModul::UpdateAudioInChannels() {
    // While the player runs, the first two outputs stay active whatever the device channels say.
    const int32_t fromPlayer = mpEnsemble->mAudioEngine && mpEnsemble->mAudioEngine->IsPlayerPlaying() ? 2 : 0;
    for (int32_t i = 0; i < mNumOutPorts; ++i)
        mppOutPort[i]->SetInactive(i >= fromPlayer && !mpEnsemble->mApp->IsInputChannelActive(i));
}

// A solo instrument takes the place of all wires here. Their sources stay as they are, since it may hear them.
void TSModul::UpdateAudioOutChannels() {
    // Recording does the same for the first two inputs, but the solo flag goes before it and makes
    // all inputs inactive.
    const int32_t toRecorder = mpEnsemble->mAudioEngine && mpEnsemble->mAudioEngine->IsRecording() ? 2 : 0;
    for (int32_t i = 0; i < mNumInPorts; ++i)
        mppInPort[i]->SetInactive(mFlags & kSolo || (i >= toRecorder && !mpEnsemble->mApp->IsOutputChannelActive(i)));
}
