// The menu of a box.
#include <algorithm>
#include <utility>

#include "model/graph/MuteCommands.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/ModViewData.h"
#include "views/Command.h"
#include "views/ViewHost.h"
#include "views/base/PortLabelCmd.h"
#include "views/structure/ModView.h"
#include "views/structure/StructView.h"

using namespace ZA::UIA;

// Tells which types get no "Mono" entry. Only the default case of GetOffers asks, so adding a type
// that has its own case there would change nothing.
static bool HasNoMonoEntry(int32_t type) {
    namespace T = ModuleType;
    static constexpr int32_t kTypes[] = {T::kIn,
                                         T::kOut,
                                         T::kSend,
                                         T::kReceive,
                                         T::kScope,
                                         T::kLamp,
                                         T::kLevelLamp,
                                         T::kRgbLamp,
                                         T::kMeter,
                                         T::kLevelMeter,
                                         T::kMultiPicture,
                                         T::kMultiText,
                                         T::kPanelIndex,
                                         T::kPitchBend,
                                         T::kSingleTriggerGate,
                                         T::kSelectedGate,
                                         T::kController,
                                         T::kChannelAftertouch,
                                         T::kSelectedPolyAftertouch,
                                         T::kStartStop,
                                         T::kClock,
                                         T::kSongPosition,
                                         T::kPitchBendOut,
                                         T::kControllerOut,
                                         T::kChannelAftertouchOut,
                                         T::kSelectedPolyAftertouchOut,
                                         T::kProgramChangeOut,
                                         T::kClockOut,
                                         T::kSyncPulse,
                                         T::kMonoTape,
                                         T::kStereoTape,
                                         T::kAudioVoiceCombiner,
                                         T::kEventVoiceCombiner,
                                         T::kSelectMax,
                                         T::kSelectMin,
                                         T::kToVoice,
                                         T::kFromVoice,
                                         T::kMaster,
                                         T::kTempoInfo,
                                         T::kTuning,
                                         T::kSystemInfo,
                                         T::kNoteRange,
                                         T::kMidiChannel,
                                         T::kSnapshot,
                                         T::kICReceive,
                                         T::kICSend};
    return std::ranges::find(kTypes, type) != std::end(kTypes);
}

// Gives what a type's menu can offer, before protection is considered. The usual set is 0x86:
// editing, mute and mono. An instrument trades mono for solo, structure and saving, which makes
// 0xBA, while a fader gets only editing and MIDI learn, 0x81.
static uint32_t GetOffers(int32_t type) {
    constexpr uint32_t kUsual = ModView::kOffersEditing | ModView::kOffersMute | ModView::kOffersMono;
    switch (type) {
        case ModuleType::kMacro:
        case ModuleType::kAudioCoreCell:
        case ModuleType::kEventCoreCell: return kUsual | ModView::kOffersStructure | ModView::kOffersSave;
        case ModuleType::kStackedMacro: return kUsual | ModView::kOffersStructure;
        case ModuleType::kInstrument:
            return (kUsual & ~ModView::kOffersMono) | ModView::kOffersSolo | ModView::kOffersStructure |
                   ModView::kOffersSave;
        case ModuleType::kAudioIn:
        case ModuleType::kAudioOut: return ModView::kOffersMute;
        case ModuleType::kFader:
        case ModuleType::kButton:
        case ModuleType::kList:
        case ModuleType::kSwitch: return ModView::kOffersEditing | ModView::kOffersMidiLearn;
        case ModuleType::kXY: return kUsual | ModView::kOffersMidiLearn;
        case ModuleType::kPicture:
        case ModuleType::kText:
        case ModuleType::kConstant: return ModView::kOffersEditing;
        case ModuleType::kSelector:
        case ModuleType::kDistributor:
        case ModuleType::kCrossfade:
        case ModuleType::kRouterM1:
        case ModuleType::kRouter1M: return kUsual | ModView::kOffersRenumbering;
        // A type without a case of its own lands here and gets the usual entries, so a new type
        // that must not have "Mono" belongs in the list above.
        default: return HasNoMonoEntry(type) ? kUsual & ~ModView::kOffersMono : kUsual;
    }
}

// Narrows the type's offers when the ensemble is protected. For an instrument 0xBA shrinks to
// 0x3A: mute, solo, structure and saving stay, editing goes. A macro's 0xB6 shrinks to 0x30,
// structure and saving. This decides only what the menu lists; DoCommand decides what is enabled.
uint32_t ModView::GetCommandMask() const {
    const uint32_t offers = GetOffers(mpModule->mType);
    uint32_t harmless = kOffersSave | kOffersStructure | kOffersMidiLearn | kOffersSolo;
    // Muting survives protection for instruments alone; other types lose the entry.
    if (mpModule->mType == ModuleType::kInstrument) harmless |= kOffersMute;
    return IsProtected() ? offers & harmless : offers;
}

// Builds the menu from groups filtered by the mask. A fader shows "MIDI Learn", a separator, the
// four editing entries, another separator and "Properties".
bool ModView::OpenContextMenu(TPoint point) {
    struct Entry {
        Offer offer;
        const char* text;
        int32_t command;
    };
    // Core cells are asked about first, so neither of the other two texts can be chosen for them.
    const char* save = mpModule->IsCoreCell()                       ? "Save Core Cell As..."
                       : mpModule->mType == ModuleType::kInstrument ? "Save Instrument As..."
                                                                    : "Save Macro As...";
    const std::vector<Entry> groups[] = {
        {{kOffersMono, "Mono", Command::kBoxMono},
         {kOffersMute, "Mute", Command::kBoxMute},
         {kOffersSolo, "Solo", Command::kBoxSolo}},
        {{kOffersMidiLearn, "MIDI Learn", Command::kBoxMidiLearn}},
        {{kOffersEditing, "Cut", Command::kCut},
         {kOffersEditing, "Copy", Command::kCopy},
         {kOffersEditing, "Duplicate", Command::kDuplicate},
         {kOffersEditing, "Delete", Command::kDelete}},
        {{kOffersRenumbering, "Renumber Port-Labels", Command::kBoxRenumberPortLabels}},
        {{kOffersSave, save, Command::kBoxSaveAs}},
        {{kOffersStructure, "Structure", Command::kBoxStructure},
         {kOffersStructure, "Structure Window", Command::kBoxStructureWindow}}};
    HPopupMenu menu;
    menu.CreatePopup();
    for (const std::vector<Entry>& group : groups) {
        // The count before the group shows afterwards whether any entry got in.
        const int32_t before = menu.GetItemCount();
        for (const Entry& entry : group)
            if (GetCommandMask() & entry.offer) menu.InsertItem(-1, entry.text, entry.command);
        // A group that added nothing gets no separator, so two never stand side by side and the
        // menu can't begin with one.
        if (menu.GetItemCount() > before) menu.InsertSeparator(-1);
    }
    // This entry doesn't depend on the mask, so the menu is never empty and never ends in a
    // separator.
    menu.InsertItem(-1, "Properties", Command::kModuleProperties);
    return TrackMenu(menu, point);
}

bool ModView::CanOpenStructure() const {
    // The lock is read only for structure holders. For other modules the test stops early, and
    // GetStructViewData isn't used.
    return !mpModule->IsStructureHolder() || !mpModule->GetStructViewData()->mLocked;
}

// Gives all ports their default labels through the command history, as one named group.
void ModView::RenumberPortLabels() {
    CommandManager& history = *mpModule->mpEnsemble->mCommandManager;
    // The parameter's type is left open because the same steps serve input and output ports.
    const auto renumber = [&](auto* port) {
        const TStr old = port->mLabel;
        port->SetDefaultLabel();
        // SetDefaultLabel writes straight into the port, so its result is taken out and the old
        // label put back. The command then finds the port unchanged when it runs. With "A" on a
        // port whose default is "3", the port holds "A" again and the command carries "3".
        const TStr label = std::exchange(port->mLabel, old);
        // A port that already has its default label adds no command to the group.
        if (label.Text() != old.Text()) history.Execute(new PortLabelCmd(port, label));
    };
    RunGroup(history, "Renumber Port-Labels", [&] {
        std::for_each_n(mpModule->mppInPort, mpModule->mNumInPorts, renumber);
        std::for_each_n(mpModule->mppOutPort, mpModule->mNumOutPorts, renumber);
    });
}

// Carries out a command that DoCommand has found enabled. Cases that return act on this module or
// on the application; what leaves the switch goes to the structure view.
void ModView::RunBoxCommand(int32_t command) {
    int32_t unused = 0;
    switch (command) {
        case Command::kModuleProperties: return mpModule->OpenProperties();
        case Command::kLoadMap: mpModule->SamplerOpenMapFile(); return;
        case Command::kReloadTapedeckAudio: return mpModule->SamplerReload();
        case Command::kBoxSaveAs: return GetViewHost().SaveModuleAs(mpModule);
        case Command::kBoxStructure: return GetStructView().RequestOpenStructure(mpModule, false);
        case Command::kBoxStructureWindow: return GetStructView().RequestOpenStructure(mpModule, true);
        case Command::kBoxSolo:
            // The new state is the opposite of the flag at this moment, and unlike mute and mono
            // it concerns this module alone.
            return mpModule->mpEnsemble->mCommandManager->Execute(
                new SetSoloCmd(mpModule, !(mpModule->mFlags & TSModul::kSolo)));
        case Command::kBoxMidiLearn: return GetViewHost().ToggleMidiLearn();
        case Command::kBoxRenumberPortLabels: return RenumberPortLabels();
        // Mute and mono are turned into the commands for the whole selection. Cut, copy, duplicate
        // and delete have no case here and pass through as they are.
        case Command::kBoxMute: command = Command::kToggleMuteOfSelection; break;
        case Command::kBoxMono: command = Command::kToggleMonoOfSelection; break;
    }
    // The call needs somewhere to put its result, which means nothing when executing.
    GetStructView().DoCommand(command, kExecute, unused);  // on all that is selected
}

// Answers the three phases from one switch, which works out whether the command is enabled and
// checked. The last lines then use what the phase asks for, so a new command needs a case here
// and, unless the structure view handles it under the same number, one in RunBoxCommand.
bool ModView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    // Protection disables a command unless its case says otherwise; a case with only a break keeps
    // this start value.
    bool enabled = !IsProtected(), checked = false;
    switch (command) {
        case Command::kCut:
        case Command::kCopy:
        case Command::kDuplicate:
        case Command::kDelete:
        case Command::kLoadMap:
        case Command::kBoxRenumberPortLabels: break;
        // Combined with the start value, so a usable source doesn't lift the protection.
        case Command::kReloadTapedeckAudio: enabled &= mpModule->CanUseSampleSource(); break;
        case Command::kExportTapedeckAudio:
        case Command::kOverwriteTapedeckFile: enabled = false; break;  // only the deck's panel view writes files
        case Command::kModuleProperties:
        // Properties and saving stay available in a protected ensemble.
        case Command::kBoxSaveAs: enabled = true; break;
        case Command::kBoxStructure:
        // This replaces the start value: a structure's own lock counts here, not the ensemble's
        // protection.
        case Command::kBoxStructureWindow: enabled = CanOpenStructure(); break;
        case Command::kBoxMute: checked = mpModule->mStateBits & TSModul::kMuted; break;
        case Command::kBoxMono:
            // Both conditions must hold: no protection, and a module that has the switch.
            enabled &= mpModule->HasMonoSwitch();
            checked = mpModule->IsForcedMono();
            break;
        case Command::kBoxSolo:
            // Solo works under protection too, in line with GetCommandMask, which keeps its entry.
            enabled = true;
            checked = mpModule->mFlags & TSModul::kSolo;
            break;
        case Command::kBoxMidiLearn: checked = mpModule->mpEnsemble->IsMidiLearnOn(); break;
        // False tells the caller that the box doesn't know the command.
        default: result = 0; return false;
    }
    // When executing, neither half applies and the result is 0.
    result = (phase == kIsEnabled && enabled) || (phase == kIsChecked && checked);
    // The state is tested again here, so a command sent without asking first does nothing while
    // disabled. It still counts as handled.
    if (phase == kExecute && enabled) RunBoxCommand(command);
    return true;
}
