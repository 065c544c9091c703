// Modules that earlier versions had, or that could do more then, are rebuilt from today's once a file is read and its
// links are restored. Where a structure has no room for that, the module stays as it is.

#include <algorithm>

#include "model/files/StructureEdit.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/OscLinkCommands.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"
#include "model/records/PanelStyles.h"
#include "model/records/ViewParams.h"

namespace {

using Links = std::vector<ConnectionEntryList::Entry>;
// The values are passed on as the bool that ListConnections expects, so incoming must stay false
// and outgoing true.
enum LinkSide : bool { kIncomingLinks, kOutgoingLinks };

constexpr int32_t kBoxGap = 4, kBothPanels = 3;

TPoint CornerOf(const TSModul* module) { return module->mpStructView->mRect.GetTopLeft(); }

// The oldest files give their boxes no size.
TPoint Below(const TSModul* module) {
    constexpr int32_t kLeastHeight = 16;
    // A box at y 100 with height 0 counts as 16 high, so the next one goes to y 120; with height
    // 30 it goes to y 134. Without the minimum, a new box would cover most of an old one that has
    // no size.
    return CornerOf(module) + TPoint{0, std::max(module->mpStructView->mRect.GetHeight(), kLeastHeight) + kBoxGap};
}

// The entries are returned by value. Callers disconnect links while they walk through the result,
// which would be unsafe on a list that changes with the connections.
Links ListLinks(const TSModul* module, LinkSide side) {
    ConnectionEntryList list;
    module->mpParamX->ListConnections(list, side);
    return list.entries;
}

// Puts the parameter of one module in the place of the other's at one end of each link, while the
// far end stays the same. The old link is taken away before its replacement is made. Links of the
// other side are left alone, so a full transfer takes two calls.
void MoveLinks(const TSModul* from, TSModul* to, LinkSide side, bool record) {
    for (const auto& link : ListLinks(from, side)) {
        DisconnectParams(link.sender, link.receiver, record);
        if (side == kOutgoingLinks)
            ConnectParams(to->mpParamX, link.receiver, record);
        else
            ConnectParams(link.sender, to->mpParamX, record);
    }
}

// Takes away the links that leave the module's parameter; those that arrive at it stay.
void DisconnectAllParamLinks(const TSModul* module, bool record) {
    for (const auto& link : ListLinks(module, kOutgoingLinks)) DisconnectParams(link.sender, link.receiver, record);
}

void DropOscTargets(TSModul* module) {
    OscTargetList* list = module->mpParamX->oscRecord;
    if (!list) return;
    // Goes backwards so that taking out a target does not shift those still to be visited. The
    // commands run with no command manager, whatever the caller's record setting. Targets still
    // pending are not in mTargets and are cleared separately below.
    for (int32_t i = list->mCount - 1; i >= 0; --i)
        RunCommand(std::make_unique<DisconnectOscTargetCommand>(module, list->mTargets[i]), nullptr);
    list->mPending.clear();
}

void DropOscSources(TSModul* module, bool record) {
    DisconnectOscSources(module, record ? module->mpEnsemble->mCommandManager : nullptr);
}

// ---- Links that IC Send and IC Receive have taken over

TSModul* AddLinkModule(const StructureEdit& edit, int32_t type, const TSModul* old, float least, float most) {
    TSModul* added = edit.Add(type);
    // A name that is still the type's default is not carried over, so the new module keeps its
    // own. A module renamed to "Cutoff" gives "CutoffIC".
    if (old->mName.Text() != old->mpDescriptor->mName) added->SetName(old->mName + "IC");
    added->mAlwaysActive = old->mAlwaysActive;
    added->SetMute(old->mStateBits & TSModul::kMuted);
    added->SetRangeMin(least);
    added->SetRangeMax(most);
    if (type == ModuleType::kICSend) added->SetPanelVisible(kBothPanels, false);
    // This is a first position below the old box; callers that build a row or replace the old
    // module move the box again.
    MoveBoxTo(added, Below(old));
    return added;
}

// What a display showed went to other controls: now its signal does, as events, and only when it changes.
void BuildDisplaySendChain(TSModul* display, float least, float most, bool record) {
    const StructureEdit edit(display->mpParent, record);
    // Room for all three modules is checked before the first is added, so a full structure never
    // gets half a chain. In that case the display keeps its links. Without outgoing links there is
    // nothing to send and no module is added.
    if (ListLinks(display, kOutgoingLinks).empty() || !edit.HasRoomFor(3)) return;
    TSModul* events = edit.Add(ModuleType::kAudioToEvent);
    events->ForceMonoTree();
    TSModul* filter = edit.Add(ModuleType::kStepFilter);
    TSModul* send = AddLinkModule(edit, ModuleType::kICSend, display, least, most);
    // The three boxes form a row below the display. With the display at (100, 50) and 20 high,
    // they stand at (100, 74), (136, 74) and (188, 74).
    MoveBoxTo(events, Below(display));
    MoveBoxTo(filter, CornerOf(events) + TPoint{36, 0});
    MoveBoxTo(send, CornerOf(filter) + TPoint{52, 0});
    // The source is not null here: ConvertDisplay removes the outgoing links of a display without
    // input, and then the check above has already returned. The display keeps its own wire, as the
    // source feeds both.
    edit.Wire(display->mppInPort[0]->mpSource, events->mppInPort[0]);
    edit.Wire(events->mppOutPort[0], filter->mppInPort[0]);
    edit.Wire(filter->mppOutPort[0], send->mppInPort[0]);
    MoveLinks(display, send, kOutgoingLinks, record);
}

void ConvertDisplay(TSModul* display, float least, float most, bool record) {
    // A muted or unconnected display has no signal to send. Removing its outgoing links first also
    // makes BuildDisplaySendChain return without adding anything.
    if ((display->mStateBits & TSModul::kMuted) || !display->mppInPort[0]->mpSource)
        DisconnectAllParamLinks(display, record);
    BuildDisplaySendChain(display, least, most, record);
    DropOscTargets(display);
}

void ConvertLampOrMeter(TSModul* display, bool record) {
    ConvertDisplay(display, display->GetRangeMin(), display->GetRangeMax(), record);
}

void ConvertMultiPicture(TSModul* display, bool record) {
    const UserPictures::Entry* entry = GetUserPictures().Find(display->mpBitmapParams->GetPictureId());
    // Both a picture that is not found and a frame count of 0 are taken as one frame, giving the
    // range 0 to 0. Without the lower bound, 0 - 1 would wrap around to 4294967295. A picture of 4
    // frames gives 0 to 3.
    const uint32_t frames = entry ? std::max(entry->picture->frameCount, 1u) : 1;
    ConvertDisplay(display, 0, static_cast<float>(frames - 1), record);
}

// While its instrument listens to MIDI the Controller is still needed, and a Merge joins it to the IC Receive.
void ConvertMidiInController(TSModul* controller, bool record) {
    const StructureEdit edit(controller->mpParent, record);
    const bool stays = controller->mpInstr->mMidiInActive;
    // The OSC sources go even if the checks below then leave the rest of the module as it is.
    DropOscSources(controller, record);
    // One place is needed even when the Controller is to go, because it is removed only after the
    // IC Receive has been added and wired. If it stays, the Merge needs a second place.
    if (ListLinks(controller, kIncomingLinks).empty() || !edit.HasRoomFor(stays ? 2 : 1)) return;
    TSModul* receive =
        AddLinkModule(edit, ModuleType::kICReceive, controller, controller->GetRangeMin(), controller->GetRangeMax());
    // The new module starts with the Controller's present value, so it need not wait for a change
    // to arrive over a link.
    receive->mpParamX->value = controller->mpParamX->value;
    MoveLinks(controller, receive, kIncomingLinks, record);
    if (!stays) {
        MoveBoxTo(receive, CornerOf(controller));
        // The wires are moved before the Controller is removed, while its output port still exists
        // to take them from.
        edit.MoveWires(controller->mppOutPort[0], receive->mppOutPort[0]);
        edit.Remove(controller);
        return;
    }
    TSModul* merge = edit.Add(ModuleType::kMerge, 2);
    merge->ForceMonoTree();
    MoveBoxTo(merge, {controller->mpStructView->mRect.right + kBoxGap, CornerOf(controller).y});
    // This must come before the Controller is wired to the Merge. The other way round, that new
    // wire would be among those moved and would lead from the Merge's output back to its own
    // input.
    edit.MoveWires(controller->mppOutPort[0], merge->mppOutPort[0]);
    edit.Wire(controller->mppOutPort[0], merge->mppInPort[0]);
    edit.Wire(receive->mppOutPort[0], merge->mppInPort[1]);
}

// Unlike the Controller for input, this one always stays, and an IC Send is put beside it on the
// same source. Its OSC connections are dropped in both directions before the checks, so they go
// even if there are no links or no room.
void ConvertMidiOutController(TSModul* controller, bool record) {
    const StructureEdit edit(controller->mpParent, record);
    DropOscTargets(controller);
    DropOscSources(controller, record);
    if (ListLinks(controller, kOutgoingLinks).empty() || !edit.HasRoomFor(1)) return;
    TSModul* send =
        AddLinkModule(edit, ModuleType::kICSend, controller, controller->GetRangeMin(), controller->GetRangeMax());
    edit.Wire(controller->mppInPort[0]->mpSource, send->mppInPort[0]);
    MoveLinks(controller, send, kOutgoingLinks, record);
}

// ---- The Sw. 2x2: a macro with two Switches, of which the second is hidden and follows the first

constexpr TPoint kSwitchInMacro = {8, 12};  // on the panels

// Between its own two inputs and one output of the macro.
TSModul* AddSwitchHalf(TSModul* macro, TSModul* old, int32_t half, bool record) {
    // The edit works inside the macro, so the Switch and terminals take no places in the structure
    // around it. Half 0 takes the old inputs 0 and 1 with output 0, half 1 takes inputs 2 and 3
    // with output 1.
    const StructureEdit edit(macro, record);
    TSModul* added = edit.Add(ModuleType::kSwitch, 2);
    added->SetName(old->mName);
    added->mpParamX->value = old->mpParamX->value;
    // The position is read after the value has been copied, as it has to reflect the old module's
    // setting. The second half is laid out 60 lower than the first.
    const int32_t position = added->GetValuePosition(), top = 60 * half;
    for (int32_t i = 0; i < 2; ++i) {
        const TStr& label = old->mppInPort[2 * half + i]->mLabel;
        TInPort* input = added->mppInPort[i];
        input->SetLabel(label);
        // Positions count from the last input: position 2 selects input 0 and position 1 selects
        // input 1. The flag is cleared for the selected input and set for the other, with the
        // remaining bits kept.
        input->mFlags = (input->mFlags & ~TInPort::kUnselected) | (2 - i == position ? 0 : TInPort::kUnselected);
        // Each terminal is appended behind those already there. With half 0 built first, the
        // macro's inputs 0 to 3 match the old module's, which ConvertSwitch2x2 relies on when it
        // wires them by index.
        TSModul* terminal = macro->AddInTerminal(macro->mNumInPorts, record);
        terminal->SetName(label);
        terminal->mpTerminalInPort->SetLabel(label);
        MoveBoxTo(terminal, {8, top + 12 + 16 * i});
        edit.Wire(terminal->mppOutPort[0], input);
    }
    TSModul* terminal = macro->AddOutTerminal(half, record);
    terminal->SetName(old->mppOutPort[half]->mLabel);
    terminal->mpTerminalOutPort->SetLabel(old->mppOutPort[half]->mLabel);
    MoveBoxTo(terminal, {172, top + 20});
    MoveBoxTo(added, {76, top + 8});
    edit.Wire(added->mppOutPort[0], terminal->mppInPort[0]);
    for (int32_t panel = 1; panel <= 2; ++panel) {
        CtrlViewData* view = added->mpCtrlData->GetViewData(panel);
        const CtrlViewData* oldView = old->mpCtrlData->GetViewData(panel);
        // The copied flags go first so that the visibility set next has the last word; the second
        // half must stay hidden even where the old module was shown.
        view->SetFlags(oldView->mFlags);
        view->SetVisible(half == 0 && oldView->IsVisible());
        view->SetPosition(kSwitchInMacro, true);
    }
    return added;
}

void PlaceSwitchMacro(TSModul* macro, const TSModul* old) {
    macro->SetName(old->mName);
    MoveBoxTo(macro, CornerOf(old));
    for (int32_t panel = 1; panel <= 2; ++panel) {
        CtrlViewData* view = macro->mpCtrlData->GetViewData(panel);
        const CtrlViewData* oldView = old->mpCtrlData->GetViewData(panel);
        view->SetLabelHidden(true);
        view->SetStyle(FrameStyle::kNoFrame);
        view->SetVisible(oldView->IsVisible());
        view->SetRect(oldView->mRect, false);
        // The macro is moved back by the Switch's offset within it, so that the Switch appears
        // where the old one was: from (100, 80) the macro goes to (92, 68), and adding (8, 12)
        // leads back to (100, 80). Hidden label and missing frame keep the macro itself from
        // showing.
        view->SetPosition(oldView->mRect.GetTopLeft() - kSwitchInMacro, true);
    }
}

void ConvertSwitch2x2(TSModul* old, bool record) {
    const StructureEdit edit(old->mpParent, record);
    // One place is enough, as the Switches go into the macro. The port counts are checked because
    // AddSwitchHalf and the wiring below index four inputs and two outputs without further tests.
    if (!edit.HasRoomFor(1) || old->mNumInPorts != 4 || old->mNumOutPorts != 2) return;
    TSModul* macro = edit.Add(ModuleType::kMacro);
    PlaceSwitchMacro(macro, old);
    TSModul* first = AddSwitchHalf(macro, old, 0, record);
    TSModul* second = AddSwitchHalf(macro, old, 1, record);
    // MIDI settings and snapshot values go to the first Switch alone. The second is isolated from
    // snapshots and gets its value over the link made below, so the two cannot be set apart by a
    // recall.
    first->mpParamX->midiNumber = old->mpParamX->midiNumber;
    first->SetRemoteType(old->GetRemoteType());
    first->SetMidiRemote(old->mStateBits & TSModul::kRemote);
    first->mpParamX->CopySnapshotValues(old->mpParamX);
    second->SetSnapIsolate(true);
    for (int32_t i = 0; i < 4; ++i) edit.Wire(old->mppInPort[i]->mpSource, macro->mppInPort[i]);
    for (int32_t i = 0; i < 2; ++i) edit.MoveWires(old->mppOutPort[i], macro->mppOutPort[i]);
    for (const LinkSide side : {kIncomingLinks, kOutgoingLinks}) MoveLinks(old, first, side, record);
    ConnectParams(first->mpParamX, second->mpParamX, record);
    // The old module goes last, since the steps above still read its ports, links and views.
    edit.Remove(old);
}

// From the last to the first: a conversion may remove its module, and adds others behind.
template <class Convert>
void ForOldModules(TSModul* structure, const Convert& convert) {
    for (int32_t i = structure->mNumChildren - 1; i >= 0; --i) {
        TSModul* child = structure->mppChild[i];
        // Macros and other structure holders are entered but not converted themselves. The child
        // is fetched before the call, and nothing touches it afterwards, since the conversion may
        // have removed it.
        child->IsStructureHolder() ? ForOldModules(child, convert) : convert(child);
    }
}

}  // namespace

// The version of the module on which this is called decides for its whole tree. A file of version
// 405 gets all three passes, one of 415 the first and the last, and one of 426 the first alone.
// That one needs no version, as it goes by a type that no longer exists once converted.
void TSModul::ConvertOldModules(bool record) {
    ConvertSwitch2x2Tree(record);
    if (mFileVersion < 410) ConvertPre410Tree(record);
    if (mFileVersion < 420) ConvertPre420Tree(record);
}

void TSModul::ConvertSwitch2x2Tree(bool record) {
    ForOldModules(this, [record](TSModul* module) {
        if (module->mType == ModuleType::kSwitch2x2) ConvertSwitch2x2(module, record);
    });
}

void TSModul::ConvertPre410Tree(bool record) {
    ForOldModules(this, [record](TSModul* module) {
        // Types not listed pass unchanged. The IC Send, IC Receive and Merge that these
        // conversions add are not among them, so they are not converted in turn.
        switch (module->mType) {
            case ModuleType::kController: return ConvertMidiInController(module, record);
            case ModuleType::kControllerOut: return ConvertMidiOutController(module, record);
            case ModuleType::kLamp:
            case ModuleType::kMeter: return ConvertLampOrMeter(module, record);
        }
    });
}

void TSModul::ConvertPre420Tree(bool record) {
    ForOldModules(this, [record](TSModul* module) {
        // This conversion adds modules but never removes the display, so its type can still be
        // read on the next line.
        if (module->mType == ModuleType::kMultiPicture) ConvertMultiPicture(module, record);
        if (module->mType != ModuleType::kMultiText) return;
        // A Multi Text gets no IC Send in return: its outgoing links and OSC targets are simply
        // dropped, whether or not it has an input.
        DisconnectAllParamLinks(module, record);
        DropOscTargets(module);
    });
}
