/*
 * Puts modules into the tree and takes them out again as commands that can be undone, and clears
 * away what hangs on a module before it goes. Insert and Remove mirror each other and hand
 * ownership to and fro between tree and command; both also keep a surrounding stack on the macro
 * it shows. doDelete works from the inside out: children, wires, feeding connections, other links,
 * the module itself, and last the port that it stood for on its parent. Unrecorded, it takes the
 * same path but frees the module at the end.
 */
#include "model/graph/ModulCommands.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/EngineHold.h"
#include "media/samples/TAudioFileMap.h"
#include "model/DocumentHost.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/MuteCommands.h"
#include "model/graph/PortBlockCommands.h"
#include "model/graph/SendTerminalCommands.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/OrderedArrayCommands.h"
#include "model/instruments/OscLinkCommands.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/MacroData.h"
#include "model/records/ReceiveTerminalCtrlData.h"

// The lists that name the module or one below it.
static uint32_t ListsToUpdate(const TSModul& module) {
    // Collects flags through the whole subtree, so a macro that merely contains a snapshot still
    // asks for the snapshot lists to be updated.
    uint32_t lists = module.HasSnapshotValue() ? uint32_t{BaseCommand::kUpdateSnapValueModules} : 0;
    if (module.mType == ModuleType::kSnapshot) lists |= BaseCommand::kUpdateSnapshotModules;
    if (module.mType == ModuleType::kInstrument)
        lists |= BaseCommand::kUpdateSnapshotWindow | BaseCommand::kUpdateInstrumentLists;
    for (int32_t i = 0; i < module.mNumChildren; ++i) lists |= ListsToUpdate(*module.mppChild[i]);
    return lists;
}

// The module must already know its parent but not be among its children yet: with three children
// there, the index becomes 3.
ModulCreateCommand::ModulCreateCommand(TSModul* module)
    : BaseCommand("New Modul", kUpdateProperties | kUpdateModules | ListsToUpdate(*module)),
      mpModule(module),
      mIndex(module->mpParent->mNumChildren) {}

void ModulCreateCommand::Do() { Insert(); }

void ModulCreateCommand::Discard() {
    // Only a module outside the tree is freed. Clearing the flag makes a second call do nothing.
    if (mOwnsModule) delete mpModule;
    mOwnsModule = false;
}

// ---- A stack knows by number which macro it shows, and goes on showing that one when others come and go.

static StackedMacroData* GetStackAround(const TSModul& module) {
    // Gives null unless the module is a macro directly inside a stack, which lets the callers skip
    // all the numbering.
    const bool isInStack = module.mType == ModuleType::kMacro && module.mpParent->mType == ModuleType::kStackedMacro;
    return isInStack ? dynamic_cast<StackedMacroData*>(module.mpParent->mpCtrlData) : nullptr;
}

// Where a Panel Index has chosen, the number is its own. If it is still fed after the step, it hears that once more.
static void LetIndexChooseAgain(const TSModul& stack, int32_t number) {
    for (int32_t i = 0; i < stack.mNumChildren; ++i) {
        const TSModul& module = *stack.mppChild[i];
        if (module.mType != ModuleType::kPanelIndex || !module.mppInPort[0]->IsFed()) continue;
        const TOutPort& source = *module.mppInPort[0]->GetFeedingOutput();
        const float value = source.mpModule->GetOutputValue(0, source.GetIndex());
        // Only an index whose source now rounds to the shown number can have chosen it: 2.4 counts
        // for macro 2 but not for macro 3. Clearing heardVoices lets that input hear its value
        // again.
        if (std::round(value) == static_cast<float>(number)) module.mppInPort[0]->mpEventQueue->heardVoices = 0;
    }
}

// Runs the edit and then corrects the stack's number so that the same macro stays in view. With
// macro 3 shown, removing number 2 leaves it as number 2; the undo finds the 2 unchanged and puts
// back the 3. If another macro was chosen in between, the remembered number no longer holds and is
// worked out anew.
template <class Edit>
void ModulCreateCommand::KeepShownMacro(int32_t& here, int32_t& there, const Edit& edit) {
    StackedMacroData* const stack = GetStackAround(*mpModule);
    if (!stack) return edit();
    // Held as a pointer, because the edit may change the numbers.
    const TSModul* const shown = stack->GetSelectedMacro();
    const bool isAsLeft = std::exchange(here, stack->mSelected) == stack->mSelected;
    LetIndexChooseAgain(*mpModule->mpParent, stack->mSelected);
    edit();
    // If the shown macro is the one that has just left, the stack's present selection is taken
    // instead.
    if (!isAsLeft) there = stack->GetNumber(shown == mpModule ? stack->GetSelectedMacro() : shown);
    stack->mSelected = there;
}

// Records both numbers for a macro that is already in place. If it is number 3 and the stack has 3
// selected, the stack goes to 2 now, and taking the macro out later restores the 3.
void ModulCreateCommand::ClearIndex() {
    mIndex = -1;
    StackedMacroData* const stack = GetStackAround(*mpModule);
    if (!stack) return;
    mNumberWithout = stack->mSelected;
    const int32_t own = stack->GetNumber(mpModule);
    if (own > 0 && stack->mSelected >= own) {  // the one before it was the last, and shown
        LetIndexChooseAgain(*mpModule->mpParent, stack->mSelected);
        stack->mSelected = own - 1;
    }
    mNumberWith = stack->mSelected;
}

// From here on the tree owns the module, so a later Discard leaves it alone.
void ModulCreateCommand::Insert() {
    mOwnsModule = false;
    if (mpModule->mpSampleMap)
        for (const auto& zone : mpModule->mpSampleMap->entries) zone->ClampLoopToSample();
    KeepShownMacro(mNumberWithout, mNumberWith, [&] { mpModule->mpParent->InsertExistingChild(mpModule, mIndex); });
}

void ModulCreateCommand::Remove() {
    mOwnsModule = true;
    // Looked up while the module is still a child. A known index is kept, so a redo and the next
    // undo use the same place.
    if (mIndex < 0) mIndex = mpModule->mpParent->IndexOfChild(mpModule);
    KeepShownMacro(mNumberWith, mNumberWithout, [&] { mpModule->mpParent->RemoveChild(mpModule); });
    // Insert does not clear this bit, so a module that is put back comes in switched off.
    mpModule->mStateBits |= TSModul::kOff;
}

ModulDeleteCommand::ModulDeleteCommand(TSModul* module) : ModulCreateCommand(module) { mName = "Delete Modul"; }

// The constructor has set the index to the end. For the second of four children this replaces 4
// with 1, where an undo will put it back.
void ModulDeleteCommand::Prepare() { mIndex = mpModule->mpParent->IndexOfChild(mpModule); }

void ModulDeleteCommand::RemoveWithoutHistory() {
    // Fetched before Remove takes the module away from its parent.
    TInstr* instrument = mpModule->mpParent->mpInstr;
    Remove();
    // The unrecorded path does not go through the command manager, so the lists are left here by
    // hand. It must happen before Discard frees the module, or they would keep a dangling pointer.
    if (mUpdateFlags & kUpdateInstrumentLists) instrument->mChildInstruments.Remove(mpModule->mpInstr);
    if ((mUpdateFlags & kUpdateSnapshotModules) && instrument->mSnapshotModules)
        instrument->mSnapshotModules->Remove(mpModule);
    if ((mUpdateFlags & kUpdateSnapValueModules) && instrument->mSnapModules)
        instrument->mSnapModules->Remove(mpModule);
}

// ---- Deleting

static void RemoveWires(TSModul* module, bool record) {
    // Goes backwards and checks the count on each round. If a removal at port 4 leaves only two
    // ports, the next round goes on at port 1.
    for (int32_t i = module->mNumInPorts - 1; i >= 0; --i) {
        i = std::min(i, module->mNumInPorts - 1);  // a growing module drops ports as their wires go
        if (i < 0) break;
        TInPort* input = module->mppInPort[i];
        if (input && input->mpWire) RemoveWire(input, input->mpSource, record, false);
    }
    for (int32_t i = module->mNumOutPorts - 1; i >= 0; --i) {
        i = std::min(i, module->mNumOutPorts - 1);
        if (i < 0) break;
        TOutPort* output = module->mppOutPort[i];
        while (output && output->mNumWires) {
            // Read beforehand, because after the last wire the output may no longer exist to be
            // asked.
            const bool last = output->mNumWires == 1;
            RemoveWire(output->mppDest[output->mNumWires - 1], output, record, false);
            if (last) break;  // the port itself may be gone now
        }
    }
}

// Receives know a send by its name, so this has to run while the send still carries it.
static void LeaveReceives(TSModul* send, CommandManager* manager) {
    for (TSModul* receive : send->mpInstr->mReceives)
        if (const auto* entries = EntriesOf(receive); entries && entries->HasEntryNamed(send->mName))
            RunCommand(std::make_unique<DeQueueSendTerminalCommand>(receive, send), manager);
}

// Whom it is connected with other than by wires.
static void LeavePeers(TEnsemble& ensemble, TSModul* module, bool record) {
    CommandManager* manager = record ? ensemble.mCommandManager : nullptr;
    for (TSrcVar* parameter : {module->mpParamX, module->mpParamY}) {
        if (!parameter) continue;
        parameter->DisconnectAll(record);
        TEnsCom& links = *ensemble.mEnsCom;
        // One parameter can take part in several pairings, so this repeats until it is neither
        // source nor target.
        while (links.IsLearnSource(parameter) || links.IsLearnTarget(parameter))
            links.RemoveLearning(parameter, record);
    }
    DisconnectOscSources(module, manager);
    if (module->mType == ModuleType::kSend) LeaveReceives(module, manager);
    if (module->mType == ModuleType::kInstrument) {
        DetachVoiceSlaves(module->mpInstr, record);
        // The target passes to the root instrument, so that it does not stay on one that is going
        // away.
        if (ensemble.mApp->GetTargetInstrument() == module->mpInstr)
            RunCommand(std::make_unique<SnapMasterCommand>(ensemble.mRoot->mpInstr), manager);
    }
}

// Ignores null. The engine is held until the end of the function, so it does not run on a
// half-removed module; the calls for children hold it again inside that.
void ModulDeleteCommand::doDelete(TEnsemble* ensemble, TSModul* module, bool record) {
    if (!module) return;
    if (module->mType == ModuleType::kVoiceSpreader) record = false;  // comes and goes by itself
    CommandManager* manager = record ? ensemble->mCommandManager : nullptr;
    const EngineHold hold(*ensemble);
    const bool endsSolo = module == ensemble->mAudioOutModule || module->mFlags & TSModul::kSolo;
    TSModul* const solo = endsSolo ? FindSoloInstrument(ensemble->mRoot) : nullptr;
    // Solo ends before anything is taken apart, while the solo module and the audio output are
    // still whole.
    if (solo && (module == solo || module == ensemble->mAudioOutModule))
        RunCommand(std::make_unique<SetSoloCmd>(solo, false), manager);

    // Deleting one child can take others along, hence the second test of the index against the
    // present count.
    for (int32_t i = module->mNumChildren - 1; i >= 0; --i)
        if (i < module->mNumChildren) doDelete(ensemble, module->mppChild[i], record);
    RemoveWires(module, record);
    for (int32_t i = module->mNumInPorts - 1; i >= 0; --i)
        RemoveAllFeedingConnections(module->mppInPort[i]->mpFeedingList, manager);
    for (int32_t i = module->mNumOutPorts - 1; i >= 0; --i)
        RemoveAllFeedingConnections(module->mppOutPort[i]->mpFeedingList, manager);

    // Parent and holder ports are read now, because the unrecorded path frees the module before
    // they are needed.
    TSModul* parent = module->mpParent;
    TInPort* holderInput = module->mpTerminalInPort;
    TOutPort* holderOutput = module->mpTerminalOutPort;
    LeavePeers(*ensemble, module, record);
    if (const int32_t sink = ensemble->mSinkModules.Find(module); sink >= 0)
        ExecuteRemoveModuleCommand(&ensemble->mSinkModules, sink, "", manager);

    if (record) {
        // The recorded command keeps the module alive for an undo; the other branch frees it in
        // Discard.
        manager->Execute(new ModulDeleteCommand(module));
    } else {
        ModulDeleteCommand command(module);
        command.Prepare();
        command.RemoveWithoutHistory();
        command.Discard();
    }

    // A terminal takes the port along that it continued.
    if (holderInput) {
        // The outer wires of the port go first; only then is the parent told that it is unwired.
        if (holderInput->mpWire) RemoveWire(holderInput, holderInput->mpSource, record, false);
        parent->OnInputUnwired(holderInput, record);
    }
    if (holderOutput) {
        while (holderOutput->mNumWires)
            RemoveWire(holderOutput->mppDest[holderOutput->mNumWires - 1], holderOutput, record, false);
        parent->OnOutputUnwired(holderOutput, record);
    }
}

// ---- Out of the engine

ModulAudioEnQueueCommand::ModulAudioEnQueueCommand(TSModul* module)
    : BaseCommand("Audio Function EnQueue", kUpdateProperties | kUpdateModules), mpModule(module) {}

ModulAudioDeQueueCommand::ModulAudioDeQueueCommand(TSModul* module) : ModulAudioEnQueueCommand(module) {
    mName = "Audio Function DeQueue";
}

// The order matters: the ensemble releases the module first, and only then does it leave the audio
// tree.
void ModulAudioEnQueueCommand::TakeOutOfAudio() {
    const EngineHold hold(*mpModule->mpEnsemble);
    mpModule->mpEnsemble->Release(*mpModule);  // while its wires still carry it
    mpModule->RemoveFromAudioTree();
}
