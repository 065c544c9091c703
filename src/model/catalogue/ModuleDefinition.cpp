/*
 * Looks up the definition of a module type and answers from it what ports a module has, how big
 * its run-time record is and how many port blocks it may gain. The base class covers a fixed list
 * of ports and switches them between audio and events; GIOPModuleDefinition adds blocks that
 * repeat after the fixed ports. Definitions are shared and constant, so whatever changes is
 * written to the module, its ports or its record. When a port switches, its kind changes first and
 * its handler or slot is assigned afterwards.
 */
#include "model/catalogue/ModuleDefinition.h"

#include <algorithm>
#include <array>
#include <memory>
#include <mutex>

#include "dsp/events/EventHandlers.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/catalogue/Definitions.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

// Tests bit 1 alone, so both kMonoEvent (2) and kPolyEvent (3) pass, and kPolyAudio (1) does not.
static bool IsEventKind(int32_t kind) { return kind & kMonoEvent; }

// Returns null for an id out of range and also for a type without a definition, so callers must
// check. The table is built once, on the first call, and the pointers stay valid until the program
// ends.
const ModuleDefinition* GetModuleDefinition(int32_t type) {
    static const DefinitionTable table = [] {
        // Filling the table must not call GetModuleDefinition, as the static is still being
        // initialised. If two groups add the same type, the later one replaces the earlier.
        DefinitionTable made;
        AddStructureDefinitions(made);
        AddMathDefinitions(made);
        AddRoutingDefinitions(made);
        AddSpecialDefinitions(made);
        return made;
    }();
    return type >= 0 && type < kNumModuleTypes ? table[type].get() : nullptr;
}

// An adaptation that is neither kFixed nor kWithModule gives a port that is adaptive but not led
// by the module; AdaptPorts leaves such a port alone.
IPDefinition ModuleDefinition::Input(int32_t entry, Adaptation adaptation) const {
    return {GetModuleDescriptor(mType)->mInPorts[entry], adaptation != kFixed, adaptation == kWithModule};
}

OPDefinition ModuleDefinition::Output(int32_t entry, Adaptation adaptation) const {
    return {GetModuleDescriptor(mType)->mOutPorts[entry], adaptation != kFixed, adaptation == kWithModule};
}

// ---- What most types answer

void ModuleDefinition::ApplyDefaultOptions(TSModul*) const {}
bool ModuleDefinition::OptionChangesPorts(const TSModul*, int option) const { return option == 0 || option == 1; }
bool ModuleDefinition::HasOwnKernelChoice() const { return false; }
ModuleKernel ModuleDefinition::ChooseKernel(const TSModul*, int32_t) const { return nullptr; }
bool ModuleDefinition::HasAdaptivePorts() const { return false; }
bool ModuleDefinition::HasGrowingInputs() const { return false; }
bool ModuleDefinition::HasGrowingOutputs() const { return false; }
// An index past the list throws, through at(), rather than reading beyond it.
const IPDefinition& ModuleDefinition::InputDefinition(int32_t index) const { return mInputs.mPorts.at(index); }
const OPDefinition& ModuleDefinition::OutputDefinition(int32_t index) const { return mOutputs.mPorts.at(index); }
int32_t ModuleDefinition::InputHandlerId(int32_t index) const { return InputDefinition(index).GetEntry()->mId; }

// Reads the port's present kind, so it must run after a change of kind. An event port gets the id
// of its handler, an audio port its own index.
void ModuleDefinition::AssignInputHandler(TSModul* module, int32_t index) const {
    TInPort* port = module->mppInPort[index];
    port->SetHandlerId(port->IsEvent() ? InputHandlerId(index) : index);
}

void ModuleDefinition::AssignOutputSlot(TSModul*, int32_t) const {}

// ---- The run-time record

ModuleDefinition::RecordShape ModuleDefinition::ShapeFor(const TSModul*) const { return {}; }

// Overrides only the counts that ShapeFor gives; kAsCatalogue leaves the record's number as it
// was. The record must already point to its module.
void ModuleDefinition::ShapeRuntimeRecord(ModuleRuntimeRecord* record) const {
    const RecordShape shape = ShapeFor(record->mpModule);
    if (shape.mInputs != RecordShape::kAsCatalogue) record->mNumInputs = shape.mInputs;
    if (shape.mWords != RecordShape::kAsCatalogue) record->mNumStateWords = shape.mWords;
}

// Says whether the existing record no longer fits the module. Without a record nothing can differ,
// so the answer is false; the two checks below treat that case alike.
bool ModuleDefinition::RecordInputCountChanged(const TSModul* module) const {
    const int32_t inputs = ShapeFor(module).mInputs;
    return inputs != RecordShape::kAsCatalogue && module->mpMem && module->mpMem->mNumInputs != inputs;
}

bool ModuleDefinition::RecordSlotCountChanged(const TSModul* module) const {
    const int32_t words = ShapeFor(module).mWords;
    return words != RecordShape::kAsCatalogue && module->mpMem && module->mpMem->mNumStateWords != words;
}

// Counts the event outputs before this one by catalogue kind, not by what the port carries now, so
// the index holds while ports switch. Event, audio, event gives 0, -1, 1.
int32_t ModuleDefinition::EventOutputListIndex(int32_t output) const {
    if (!IsEventKind(OutputDefinition(output).GetEntry()->mKind)) return -1;
    int32_t events = 0;
    for (int32_t i = 0; i < output; ++i) events += IsEventKind(OutputDefinition(i).GetEntry()->mKind);
    return events;
}

bool ModuleDefinition::RecordOutputListsChanged(const TSModul* module) const {
    return module->mpMem && module->mpMem->mNumEventOutputs != ModuleRuntimeRecord::CountEventOutputs(*module);
}

// ---- Ports that switch between audio and events

bool ModuleDefinition::AdaptPorts(TSModul* module, bool audio) const {
    bool changed = false;
    // The |= does not short-circuit, so the remaining ports are still switched after the first one
    // has changed.
    for (int32_t i = 0; i < module->mNumInPorts; ++i) {
        const IPDefinition& input = InputDefinition(i);
        if (input.IsModuleLed()) changed |= AdaptInput(module, audio, i);
    }
    for (int32_t i = 0; i < module->mNumOutPorts; ++i) {
        const OPDefinition& output = OutputDefinition(i);
        if (output.IsModuleLed()) changed |= AdaptOutput(module, audio, i);
    }
    return changed;
}

bool ModuleDefinition::AdaptInput(TSModul* module, bool audio, int32_t index) const {
    TInPort* port = module->mppInPort[index];
    // Equal values mean the port has the wrong kind: an event port when audio is wanted, or the
    // reverse. Otherwise there is nothing to do, and the caller hears no change.
    if (port->IsEvent() != audio) return false;
    port->MarkWireForRebind();
    // The XOR flips the event bit and keeps the voice bit: kPolyAudio (1) becomes kPolyEvent (3)
    // and back.
    port->SetKind(port->mKind ^ kMonoEvent);
    if (module->mIsThrough)
        port->MarkWireForRebind();
    else
        port->RelinkOrMark();
    if (audio) port->Unregister();
    // Comes after SetKind, because the choice between handler id and index depends on the new
    // kind.
    AssignInputHandler(module, index);
    // The other inputs fed by the same output are marked too, not just this one. A through module
    // skips this.
    if (TOutPort* source = module->mIsThrough ? nullptr : port->GetFeedingOutput()) {
        source->UpdateWires();
        for (int32_t i = 0; i < source->mNumWires; ++i) source->mppDest[i]->MarkWireForRebind();
    }
    return true;
}

bool ModuleDefinition::AdaptOutput(TSModul* module, bool audio, int32_t index) const {
    TOutPort* port = module->mppOutPort[index];
    if (port->IsEvent() != audio) return false;
    port->UpdateWires();
    port->mKind ^= kMonoEvent;
    port->UpdateWires();
    // An output that turns to audio must leave no event connections behind in the record. The lock
    // covers only the clearing, so AssignOutputSlot runs without it.
    if (audio && module->mpMem && !module->mIsThrough) {
        const std::lock_guard guard(module->mpEnsemble->mLock);  // the audio thread walks these lists
        const int32_t list = EventOutputListIndex(index);
        // The list is -1 for an output that the catalogue has as audio, and the record may hold
        // fewer lists than the definition counts; both are skipped.
        if (list >= 0 && list < module->mpMem->mNumEventOutputs) module->mpMem->mpOutputLists[list].connections.clear();
    }
    AssignOutputSlot(module, index);
    return true;
}

// ---- Blocks of ports that come and go

void GIOPModuleDefinition::SetGrowingBlockStarts() {
    // Growing ports follow directly after the fixed ones. PortAt and the block counts rely on
    // this, so a constructor calls it once its fixed ports are in place.
    mGrowingInputs.mFirst = mInputs.Count();
    mGrowingOutputs.mFirst = mOutputs.Count();
}

bool GIOPModuleDefinition::HasGrowingInputs() const { return mGrowingInputs.Count() > 0; }
bool GIOPModuleDefinition::HasGrowingOutputs() const { return mGrowingOutputs.Count() > 0; }

// Past the fixed ports the index wraps around the block: with 2 fixed ports and blocks of 3, index
// 6 gives (6 - 2) % 3 = 1, the block's second entry. Without a growing block, an index too high
// throws.
template <class Definition>
static const Definition& PortAt(const PBlockDefinition<Definition>& fixed, const PBlockDefinition<Definition>& growing,
                                int32_t index) {
    if (index < fixed.Count() || !growing.Count()) return fixed.mPorts.at(index);
    return growing.mPorts[(index - growing.mFirst) % growing.Count()];
}

const IPDefinition& GIOPModuleDefinition::InputDefinition(int32_t index) const {
    return PortAt(mInputs, mGrowingInputs, index);
}

const OPDefinition& GIOPModuleDefinition::OutputDefinition(int32_t index) const {
    return PortAt(mOutputs, mGrowingOutputs, index);
}

// The inputs of successive blocks have successive handlers.
int32_t GIOPModuleDefinition::InputHandlerId(int32_t index) const {
    const int32_t id = InputDefinition(index).GetEntry()->mId;
    return index < mInputs.Count() ? id : id + index - mGrowingInputs.mFirst;
}

// Counts a block that has only begun as present. With first 1 and size 2, three ports give 1 + 1 /
// 2 = 1 block and four give 1 + 2 / 2 = 2. Fixed ports alone count as one block, no ports as none.
static int32_t PresentBlocks(int32_t ports, int32_t first, int32_t size) {
    if (ports == 0 || size == 0) return 0;
    return ports <= first ? 1 : 1 + (ports - first - 1) / size;
}

// True if each growing side ends exactly at a block's end. When the sides grow together, both must
// match the larger block count: inputs from 1 in twos need 7 ports if the outputs have 3 blocks. A
// side that does not grow fits with whatever it has.
bool GIOPModuleDefinition::HasWholeBlocks(const TSModul* module) const {
    const int32_t inputBlocks = PresentBlocks(module->mNumInPorts, mGrowingInputs.mFirst, mGrowingInputs.Count());
    const int32_t outputBlocks = PresentBlocks(module->mNumOutPorts, mGrowingOutputs.mFirst, mGrowingOutputs.Count());
    const bool together = !BlocksGrowSeparately(module);
    const int32_t blocks = std::max(inputBlocks, outputBlocks);
    const auto fits = [&](const auto& growing, int32_t ports, int32_t own) {
        return !growing.Count() || ports == growing.mFirst + (together ? blocks : own) * growing.Count();
    };
    return fits(mGrowingInputs, module->mNumInPorts, inputBlocks) &&
           fits(mGrowingOutputs, module->mNumOutPorts, outputBlocks) && (!together || blocks <= MaxBlocks(module));
}

bool GIOPModuleDefinition::HasRoomForBlock(const TSModul* module, bool inputSide) const {
    const int32_t inputs = module->mNumInPorts, outputs = module->mNumOutPorts;
    const bool inputsFit = inputs + mGrowingInputs.Count() <= kMaxGrowingPorts;
    const bool outputsFit = outputs + mGrowingOutputs.Count() <= kMaxGrowingPorts;
    const int32_t inputBlocks = PresentBlocks(inputs, mGrowingInputs.mFirst, mGrowingInputs.Count());
    const int32_t outputBlocks = PresentBlocks(outputs, mGrowingOutputs.mFirst, mGrowingOutputs.Count());
    if (BlocksGrowSeparately(module))
        return inputSide ? inputsFit && inputBlocks < MaxInputBlocks(module)
                         : outputsFit && outputBlocks < MaxOutputBlocks(module);
    // Blocks that grow together add ports on both sides, so both need room whichever side was
    // asked about.
    return inputsFit && outputsFit && (HasGrowingInputs() ? inputBlocks : outputBlocks) < MaxBlocks(module);
}

// Whether a port of the block could carry audio (else: events), given what the module carries now.
template <class Definition>
static bool CanCarry(const PBlockDefinition<Definition>& block, bool audio, int32_t signalMode) {
    // A fixed port goes by its catalogue kind, and one that adapts by itself can carry either. A
    // module-led port is ruled out only when the module already carries the opposite. One suitable
    // port is enough for the block.
    const int32_t opposite = audio ? TSModul::kEvent : TSModul::kAudio;
    return std::any_of(block.mPorts.begin(), block.mPorts.end(), [&](const Definition& port) {
        if (!port.IsAdaptive()) return IsEventKind(port.GetEntry()->mKind) != audio;
        return !port.IsModuleLed() || signalMode != opposite;
    });
}

bool GIOPModuleDefinition::CanAddInputBlock(const TSModul* module, int filter) const {
    if (!HasGrowingInputs() || !HasRoomForBlock(module, true)) return false;
    // Only filter 1 asks for audio here; other values need just the room. For outputs it is filter
    // 2, which asks for events.
    return filter != 1 || CanCarry(mGrowingInputs, true, module->mAdaptState);
}

bool GIOPModuleDefinition::CanAddOutputBlock(const TSModul* module, int filter) const {
    if (!HasGrowingOutputs() || !HasRoomForBlock(module, false)) return false;
    return filter != 2 || CanCarry(mGrowingOutputs, false, module->mAdaptState);
}

bool GIOPModuleDefinition::BlocksGrowSeparately(const TSModul*) const { return false; }
int32_t GIOPModuleDefinition::MinInputBlocks(const TSModul*) const { return 1; }
int32_t GIOPModuleDefinition::MinOutputBlocks(const TSModul*) const { return 1; }

// The stored count is a wish that the minimum of each growing side can raise; no upper limit is
// applied here.
int32_t GIOPModuleDefinition::BlockCount(const TSModul* module) const {
    int32_t blocks = module->mBlockCount;
    if (HasGrowingInputs()) blocks = std::max(blocks, MinInputBlocks(module));
    if (HasGrowingOutputs()) blocks = std::max(blocks, MinOutputBlocks(module));
    return blocks;
}

template <class Definition>
static int32_t BlocksThatFit(const PBlockDefinition<Definition>& growing) {
    if (!growing.Count()) return 0;
    // Whole blocks only: from index 1 in threes, 39 / 3 = 13 fit. The min keeps the room from
    // going negative when the fixed ports alone exceed the limit.
    return (kMaxGrowingPorts - std::min(growing.mFirst, kMaxGrowingPorts)) / growing.Count();
}

int32_t GIOPModuleDefinition::MaxInputBlocks(const TSModul*) const { return BlocksThatFit(mGrowingInputs); }
int32_t GIOPModuleDefinition::MaxOutputBlocks(const TSModul*) const { return BlocksThatFit(mGrowingOutputs); }

// A side that does not grow counts as kMaxGrowingPorts, which no growing side can exceed, so the
// other side decides.
int32_t GIOPModuleDefinition::MaxBlocks(const TSModul* module) const {
    return std::min(HasGrowingInputs() ? MaxInputBlocks(module) : kMaxGrowingPorts,
                    HasGrowingOutputs() ? MaxOutputBlocks(module) : kMaxGrowingPorts);
}

bool GIOPModuleDefinition::IsInputBlockFree(const TSModul* module, int32_t block) const {
    const int32_t first = mGrowingInputs.mFirst + block * mGrowingInputs.Count();
    // Clipped to the ports that exist: a block cut short is judged by what is there, and one past
    // the end counts as free.
    const int32_t end = std::min(first + mGrowingInputs.Count(), module->mNumInPorts);
    for (int32_t i = first; i < end; ++i)
        if (module->mppInPort[i]->mpWire) return false;
    return true;
}

bool GIOPModuleDefinition::IsOutputBlockFree(const TSModul* module, int32_t block) const {
    const int32_t first = mGrowingOutputs.mFirst + block * mGrowingOutputs.Count();
    const int32_t end = std::min(first + mGrowingOutputs.Count(), module->mNumOutPorts);
    for (int32_t i = first; i < end; ++i)
        if (module->mppOutPort[i]->mNumWires) return false;
    return true;
}

// On a side without growing ports the block is empty and therefore free, so this also works for
// types that grow on one side.
bool GIOPModuleDefinition::IsPortBlockFree(const TSModul* module, int32_t block) const {
    return IsInputBlockFree(module, block) && IsOutputBlockFree(module, block);
}
