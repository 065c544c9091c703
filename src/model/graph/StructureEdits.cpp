/*
 * Carries out edits on a structure: inserting modules, creating sources for inputs, deleting, and
 * copying to the clipboard. Creating a source and deleting each run as one command group with an
 * EngineHold alive inside it, and the checks that can refuse come before the group opens. Controls
 * and constants share one path that inserts, places, sets up and connects the new module. Deleting
 * first takes the selected modules off the audio queue and then removes them together with the
 * selected wires of the others.
 */
#include "model/graph/StructureEdits.h"

#include <algorithm>
#include <span>

#include "engine/EngineHold.h"
#include "model/DocumentHost.h"
#include "model/graph/ModulCommands.h"
#include "model/graph/ShowInVisibleViewsCommand.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/BoxLayout.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"
#include "model/records/PanelStyles.h"
#include "resources/MessageIds.h"
#include "tools/MemoryFile.h"
#include "tools/TMessageText.h"

// ---- New modules

bool HasRoomForModule(const TSModul& structure, int32_t type) {
    // The checks run in order and only the first that fails shows its message. The port limits
    // concern In and Out terminals alone, because each of them adds a port to the structure.
    if (structure.mNumChildren >= kMaxChildren)
        TMessageText(MessageId::kTooManyModules).SetArgFloat(1, kMaxChildren).ShowOk();
    else if (!structure.HasDepthFor(type))
        ShowTextMessageOk(TSModul::kTooDeepText);
    else if (type == ModuleType::kIn && structure.mNumInPorts >= kMaxGrowingPorts)
        ShowResourceString(MessageId::kTooManyInTerminals);
    else if (type == ModuleType::kOut && structure.mNumOutPorts >= kMaxGrowingPorts)
        ShowResourceString(MessageId::kTooManyOutTerminals);
    else
        return true;
    return false;
}

TSModul* InsertShownModule(TSModul& structure, int32_t type, int32_t placement) {
    // Terminals are appended behind the existing ports, so with two inputs a new In terminal gets
    // index 2. They return here and don't reach the commands below, which are for other modules.
    if (type == ModuleType::kIn || type == ModuleType::kOut) {
        TSModul* terminal = type == ModuleType::kIn ? structure.AddInTerminal(structure.mNumInPorts, true)
                                                    : structure.AddOutTerminal(structure.mNumOutPorts, true);
        if (terminal) terminal->PlaceNewView(placement);
        return terminal;
    }
    CommandManager& commands = *structure.mpEnsemble->mCommandManager;
    TSModul* module = structure.InsertNewChild(type, placement);
    if (!module) return nullptr;
    commands.Execute(new ModulCreateCommand(module));
    commands.Execute(new ShowInVisibleViewsCommand(module));
    structure.AddToOrderedArray(structure.mpEnsemble->mSinkModules, module, true);
    return module;
}

void SetControlRange(TSModul& control, double min, double max, double step, double value) {
    // Each end keeps its distance from where the other one is at that moment.
    control.SetRangeMax(static_cast<float>(max));
    control.SetRangeMin(static_cast<float>(min));
    // The second call matters when the new range lies below the old one. Going from 0..1 to
    // -20..-10, the first call is held back by the minimum 0; only when the minimum stands at -20
    // can the maximum reach -10.
    control.SetRangeMax(static_cast<float>(max));
    // The step size has to be set before the step count is read. The resolution is 127 divided by
    // the steps, rounded, at least 1, and multiplied by the steps again: 10 steps give 13 each and
    // 130 in all, 200 steps give 1 each and 200 in all.
    control.SetStepSize(static_cast<float>(step));
    // Every step has as many positions of the mouse.
    if (const int32_t steps = control.GetStepCount(); steps > 0)
        control.SetMouseResolution(steps * std::max(1, (127 + steps / 2) / steps));
    // The parameter takes a fraction of the range: 5 in 0..20 becomes 0.25. A value outside ends
    // at the nearer limit, and an empty range gives 0 instead of a division by zero.
    const double part = max != min ? std::clamp((value - min) / (max - min), 0.0, 1.0) : 0;
    control.mpParamX->SetValue(kGuiContext, static_cast<float>(part), TSrcVar::kToAll | TSrcVar::kAsSetting);
    // This has to follow SetValue, or the former value would become the default.
    control.TakeValuesAsDefault();
}

// ---- Controls and constants for inputs

// All boxes of the module's structure go to the right.
static void ShiftBoxesRight(TSModul& module, int32_t distance) {
    for (int32_t i = 0; i < module.mpParent->mNumChildren; ++i) {
        ModViewData* const view = module.mpParent->mppChild[i]->mpStructView;
        if (!view) continue;
        TRect box = view->mRect;
        box.Offset({distance, 0});
        view->SetRect(box, true);
    }
}

// Left of the input and level with it; lower where another box stands there.
static void PlaceBefore(TSModul& source, const TInPort& input) {
    constexpr int32_t kDistance = 96, kMargin = 8;
    TSModul& module = *input.mpModule;
    // Makes room at the left edge: with the module at 40 the lack is 64, all boxes move to the
    // right by that much, and the module at 104 leaves the source at 8, just the margin. From 104
    // on nothing moves.
    if (const int32_t lack = kDistance + kMargin - module.mpStructView->mRect.left; lack > 0)
        ShiftBoxesRight(module, lack);
    const TPoint port = {0, BoxLayout(module).GetPortTop(true, input.GetIndex())};
    TRect box = GetBoxRect(source);
    // The module's box is read again here because the shift may have moved it. With its corner at
    // 200, 50 and a port top of 12, the source goes to 104, 62.
    box.Offset(module.mpStructView->mRect.GetTopLeft() + port - TPoint{kDistance, 0} - box.GetTopLeft());
    box.Offset(FindFreePlace(box, GetSiblingBoxRects(source), box.right) - box.GetTopLeft());
    source.mpStructView->SetRect(box, true);
}

// The caller's setUp runs after the source is placed but before it is connected, so range, value
// and name are settled when the wire is made. The audio command follows once the connection
// exists.
template <class SetUp>
static void CreateSourceFor(TInPort& input, const char* edit, int32_t type, const SetUp& setUp) {
    TSModul& structure = *input.mpModule->mpParent;
    TEnsemble& ensemble = *structure.mpEnsemble;
    // Checked outside the group, so a refusal adds no step to the history.
    if (!HasRoomForModule(structure, type)) return;
    RunGroup(*ensemble.mCommandManager, edit, [&] {
        const EngineHold hold(ensemble);
        TSModul* const source = InsertShownModule(structure, type, TSModul::kAtInsertPoint);
        PlaceBefore(*source, input);
        setUp(*source);
        input.Connect(source->mppOutPort[0], true);
        ensemble.mCommandManager->Execute(new ModulAudioEnQueueCommand(source));
        source->SelectAlone();
    });
}

static TStr GetControlName(const TInPort& input, const InputPortEntry& entry) {
    const TSModul& module = *input.mpModule;
    if (module.IsStructureHolder() || module.IsCoreCell() || module.mType == ModuleType::kSwitch) return input.mLabel;
    return module.mType == ModuleType::kOut ? module.mName : TStr(entry.mLongName);
}

bool CanCreateControlFor(const TInPort& input) {
    const InputPortEntry* entry = input.GetDescriptorEntry();
    return entry && entry->mCreateControl != kNoControl;
}

void CreateControlFor(TInPort& input) {
    // This check also guarantees that the entry dereferenced below isn't null.
    if (!CanCreateControlFor(input)) return;
    const InputPortEntry& entry = *input.GetDescriptorEntry();
    const ControlCreationKind kind = entry.mCreateControl;
    const bool isButton = kind == kTriggerButton || kind == kGateButton || kind == kToggleButton;
    const int32_t look = kind == kLevelFader || kind == kGrainTimeFader ? FaderStyle::kFader : FaderStyle::kKnob;
    // The button test comes first, so the look computed above has no effect for buttons. A
    // kGrainTimeFader kind becomes a Fader, and a kind that is neither button nor fader becomes a
    // Knob.
    const int32_t type = isButton                    ? ModuleType::kButton
                         : look == FaderStyle::kKnob ? ModuleType::kKnob
                                                     : ModuleType::kFader;
    CreateSourceFor(input, "Create Control", type, [&](TSModul& control) {
        // A toggle button gets no mode here and keeps the one it was created with.
        if (kind == kTriggerButton) control.SetMode(TSModul::kTriggerMode);
        if (kind == kGateButton) control.SetMode(TSModul::kGateMode);
        for (int32_t panel = 1; panel <= 2 && !isButton; ++panel)
            control.mpCtrlData->GetViewData(panel)->SetStyle(look);
        control.SetName(GetControlName(input, entry));
        SetControlRange(control, entry.mMin, entry.mMax, entry.mStep, entry.mDefault);
        control.RedrawViews();
    });
}

void CreateConstantFor(TInPort& input) {
    // The value goes in as the range minimum. GetTraits falls back to a plain entry, so an input
    // without a descriptor entry can still get a constant, though not a control.
    CreateSourceFor(input, "Create Constant", ModuleType::kConstant,
                    [&](TSModul& constant) { constant.SetRangeMin(input.GetTraits().mDefault); });
}

// ---- Deleting

static std::span<TSModul* const> ChildrenOf(const TSModul& structure) {
    return {structure.mppChild, static_cast<size_t>(structure.mNumChildren)};
}

static bool HasSelectedWire(const TInPort* input) { return input->mpWire && input->mpWire->mHighlighted; }

void DeleteWire(Wire& wire) {
    // The ensemble is fetched through the wire beforehand; nothing reads the wire once RemoveWire
    // has run.
    TEnsemble& ensemble = *wire.mpDest->mpModule->mpEnsemble;
    RunGroup(*ensemble.mCommandManager, "Delete Wire", [&] {
        const EngineHold hold(ensemble);
        RemoveWire(wire.mpDest, wire.mpSource, true, false);
    });
}

bool HasSomethingToDelete(const TSModul& structure) {
    return std::ranges::any_of(ChildrenOf(structure), [](const TSModul* child) {
        return child->mSelected ||
               std::any_of(child->mppInPort, child->mppInPort + child->mNumInPorts, HasSelectedWire);
    });
}

static void RemoveSelectedWires(TSModul& module) {
    for (int32_t i = module.mNumInPorts - 1; i >= 0; --i) {
        // The count is checked again on each pass because removing a wire can shrink the list. If
        // it drops from 4 to 2 at index 3, index 2 is skipped and the loop goes on at 1.
        TInPort* input = i < module.mNumInPorts ? module.mppInPort[i] : nullptr;  // ports go with their wires
        if (input && HasSelectedWire(input)) RemoveWire(input, input->mpSource, true, false);
    }
}

void DeleteSelection(TSModul& structure) {
    if (RefuseAudioInOut(structure) || !HasSomethingToDelete(structure)) return;
    TEnsemble& ensemble = *structure.mpEnsemble;
    CommandManager& commands = *ensemble.mCommandManager;
    RunGroup(commands, "Delete Modules/Wires", [&] {
        const EngineHold hold(ensemble);
        // A pass of its own, so that each selected module gets its dequeue command while the wires
        // between them still stand.
        for (TSModul* child : ChildrenOf(structure))
            if (child->mSelected) commands.Execute(new ModulAudioDeQueueCommand(child));
        // Runs backwards because deleting shortens the list: when child 2 of 4 goes, child 3 moves
        // into its place but has been handled already, and children 0 and 1 stay where they are.
        for (int32_t i = structure.mNumChildren - 1; i >= 0; --i) {
            TSModul* child = structure.mppChild[i];
            if (!child->mSelected) {
                RemoveSelectedWires(*child);
                continue;
            }
            commands.Execute(new RemoveFromVisibleViewsCommand(child));
            ModulDeleteCommand::doDelete(&ensemble, child, true);
        }
    });
    // The selected children are gone, so the selection passes to the structure itself.
    ensemble.mApp->SelectModule(&structure, false);
}

// ---- The clipboard

// A copy holds boxes with the wires between them; what it doesn't hold must not be cut out.
void DeselectLooseWires(TSModul& structure) {
    // HasSelectedWire comes first because it establishes that there is a wire before its source is
    // followed. A wire with one end at a selected module stays highlighted.
    for (const TSModul* child : ChildrenOf(structure))
        for (TInPort* input : std::span(child->mppInPort, child->mNumInPorts))
            if (HasSelectedWire(input) && !child->mSelected && !input->mpSource->mpModule->mSelected)
                input->mpWire->SetHighlight(false);
}

bool HasSelectedModule(const TSModul& structure) {
    return std::ranges::any_of(ChildrenOf(structure), &TSModul::mSelected);
}

// This is more than a query: each call that refuses also shows the message.
bool RefuseAudioInOut(const TSModul& structure) {
    const bool refused = std::ranges::any_of(ChildrenOf(structure), [](const TSModul* child) {
        return child->mSelected && (child->mType == ModuleType::kAudioIn || child->mType == ModuleType::kAudioOut);
    });
    if (refused) ShowResourceString(MessageId::kAudioTerminalsStay);
    return refused;
}

bool CopySelectionToClipboard(TSModul& structure) {
    if (RefuseAudioInOut(structure) || !HasSelectedModule(structure)) return false;
    TEnsemble& ensemble = *structure.mpEnsemble;
    try {
        ensemble.ClearClipboard();
        // The clipboard counts as valid only if all selected modules are instruments. At least one
        // is selected, as checked above; with none the test would hold for nothing.
        ensemble.SetClipboardValid(std::ranges::all_of(ChildrenOf(structure), [](const TSModul* child) {
            return !child->mSelected || child->mType == ModuleType::kInstrument;
        }));
        structure.CopySelectionToStream(*ensemble.GetClipboardFile());
        return true;
    } catch (const std::exception& error) {
        // The former content was already cleared and the new one may be incomplete. CanPasteInto
        // requires an open file, so closing it leaves nothing to paste.
        ensemble.CloseClipboard();
        ShowTextMessageOk(TStr("Copying structure failed!\n") + error.what());
        return false;
    }
}

bool CanPasteInto(const TSModul& structure) {
    const TEnsemble& ensemble = *structure.mpEnsemble;
    // The valid flag matters only for the ensemble's root: a copied Knob can go into an ordinary
    // structure but not there.
    return ensemble.GetClipboardFile()->IsOpen() && (!structure.IsEnsembleRoot() || ensemble.IsClipboardValid());
}
