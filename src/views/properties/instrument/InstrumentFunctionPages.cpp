// The function pages of instruments and of the ensemble.

#include <algorithm>
#include <span>

#include "engine/AudioEngine.h"
#include "model/DocumentHost.h"
#include "model/graph/MuteCommands.h"
#include "model/graph/SendTerminalCommands.h"
#include "model/instruments/LegacyMode.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FormIds.h"
#include "views/ViewHost.h"
#include "views/properties/PageTable.h"
#include "views/properties/instrument/InstrumentSettings.h"

using ZA::PVX::ButtonMenuControl;

// Its own share: what the instruments around it add is on their pages.
static Setting TuneSetting() {
    // SetTuning takes an argument between the value and the context, so InstrEventSetting cannot
    // bind it and a lambda has to.
    return InstrSetting("Tune", &TInstr::mOwnTuning,
                        [](TInstr& instrument, float tune) { instrument.SetTuning(tune, false, kGuiContext); });
}

static Setting RecallByMidiSetting() { return InstrWordSetting("Recall By Midi", &TInstr::mRecallByMidi); }

// It goes off when another one is chosen.
static ControlEventHandler BindSnapshotMaster(int32_t id) {
    // Derived from the application's single target instrument, not from a flag of this one, so
    // choosing another needs no clean-up here.
    const auto isMaster = [](TSModul& module) {
        return module.mpEnsemble->mApp->GetTargetInstrument() == module.mpInstr;
    };
    // Switching off makes no command: this switch can claim the role but not give it up.
    const auto make = [](TSModul* module, bool on) { return on ? new SnapMasterCommand(module->mpInstr) : nullptr; };
    return MayRefuse(BindSwitch(id, Grouped("Set Snapshot Master", CommandSetting(isMaster, make))));
}

namespace InstrumentFunctionPage {
enum ControlId : int32_t {
    kMute = 2,
    kVoiceReduction = 4,
    kRecallByParent = 5,
    kSnapshotMaster = 7,
    kEventLoops = 12,
    kSolo = 15,
    kTune = 20,
    kUnisonSpread = 23,
    kMaxUnison = 28,
    kMinUnison = 29,
    kNearest = 31,
    kNewest = 33,
    kOldest = 35,
    kReassign = 38,
    kVoices = 46,
    kRecallByMidi = 48,
    kStoreByParent = 52,
    kOnlyIfChanged = 60,
    kLockVoices = 64,
    kVoiceMaster = 66,
};

// A template parameter turns each flag into a plain function that SwitchSetting can be given by
// name.
template <uint8_t kFlag>
bool HasFlag(TSModul& module) {
    return module.mFlags & kFlag;
}

int32_t CountVoices(const TInstr& instrument) { return instrument.GetVoices(); }
// CountVoices and this one also serve as limits of VoiceSetting, which takes a plain function
// pointer. They keep minimum <= maximum <= voices on entry: with 6 voices a maximum of 8 becomes
// 6, and with a maximum of 4 a minimum of 5 becomes 4.
int32_t GetMaxUnison(const TInstr& instrument) { return instrument.mVoiceAllocator.mNumUnison; }
int32_t GetMinUnison(const TInstr& instrument) { return instrument.mVoiceAllocator.mMinUnison; }
int32_t GetAssignMode(const TInstr& instrument) { return instrument.mVoiceAllocator.mAssignMode; }

// The lock switch itself is enabled by LeadsItsVoices alone. Under this test it would grey out as
// soon as it was set, and the page could not unlock the voices again.
bool HasFreeVoices(TSModul& module) {
    return LeadsItsVoices(module) && !module.mpInstr->mLockVoices && !module.mpEnsemble->IsProtected();
}

Setting SnapshotOption(const char* label, int32_t TInstr::*word, void (TInstr::*set)(int32_t)) {
    return OnOffSetting(
        label, [word](TSModul& module) -> bool { return module.mpInstr->*word; },
        [set](TSModul& module, bool on) { (module.mpInstr->*set)(on); });
}

// All other instruments but those that follow this one.
std::vector<TSModul*> ListPossibleMasters(TSModul& module) {
    std::vector<TSModul*> masters;
    CollectInstrumentsTree(module.mpEnsemble->mRoot, masters);
    // The ensemble's root is no candidate, nor is the instrument itself. Followers drop out
    // because choosing one would close a circle: if A follows B, A is missing from B's list.
    std::erase_if(masters, [&](const TSModul* other) {
        return other == &module || other->IsEnsembleRoot() || IsMasterOf(module.mpInstr, other->mpInstr);
    });
    return masters;
}

void FillMasters(TSModul& module, ButtonMenuControl& button) {
    button.GetMenu().RemoveAllItems();
    // Ids are module addresses, so 0 doubles as the null pointer that ChooseMaster reads as None.
    button.GetMenu().AppendItem("None", 0);
    for (const TSModul* other : ListPossibleMasters(module))
        button.GetMenu().AppendItem(other->mName.Text(), reinterpret_cast<intptr_t>(other));
    const TInstr* const master = module.mpInstr->mVoicesSlave->mpMaster;
    button.GetMenu().SelectById(master ? reinterpret_cast<intptr_t>(master->mModule) : 0);
    button.SetText(master ? master->mModule->mName.Text() : "None");
}

void ChooseMaster(TSModul& module, const MenuChoice& choice) {
    auto* const chosen = reinterpret_cast<TSModul*>(choice.id);
    // The id is an address from when the menu was filled, and the module may be gone by now.
    // Comparing it with a fresh list tests it without touching what it points to; only then is it
    // dereferenced. Null skips the test, being None.
    if (chosen && std::ranges::count(ListPossibleMasters(module), chosen) == 0) return;
    TInstr* const master = chosen ? chosen->mpInstr : nullptr;
    InstrVoicesSlave& link = *module.mpInstr->mVoicesSlave;
    // Leaves before the group opens, so picking the present master puts nothing into the history.
    if (master == link.mpMaster) return;
    RunGroup(HistoryOf(module), "Change Instrument Voice Slave", [&] {
        if (module.mpParamX) module.mpParamX->DisconnectAll(true);
        link.SetMaster(master, true);
    });
}

// Voice settings are barred twice for a slave: their controls are disabled, and VoiceSetting makes
// no command. kVoiceMaster is in neither EnableIf, since a slave needs it to choose None and lead
// its own voices again.
const PageTable kPage{
    {FormId::kFunctionInstrument,
     {BindSwitch(kMute, MuteSetting()), BindSwitch(kSolo, SwitchSetting<SetSoloCmd>(HasFlag<TSModul::kSolo>)),
      BindField(kTune, TuneSetting()),
      BindField(kUnisonSpread, InstrEventSetting("Unison Spread", &TInstr::GetUnisonSpread, &TInstr::SetUnisonSpread)),
      BindChoices(kVoiceMaster, FillMasters, ChooseMaster),
      BindSwitch(kLockVoices, VoiceSetting<SetLockVoicesCmd>("Lock Voices", &TInstr::mLockVoices)),
      BindField(kVoices, VoiceSetting<SetNumVoicesUndoCmd>("Voice Number", CountVoices)),
      MayRefuse(
          BindField(kMaxUnison, VoiceSetting<SetNumUnisonUndoCmd>("Unison Voice Number", GetMaxUnison, CountVoices))),
      MayRefuse(BindField(kMinUnison,
                          VoiceSetting<SetMinUnisonUndoCmd>("Min Unison Voice Number", GetMinUnison, GetMaxUnison))),
      BindSwitch(kVoiceReduction, SwitchSetting<SetAutoVoiceReductionCmd>(HasFlag<TSModul::kVoiceReduction>)),
      BindRadios({{kOldest, VoiceAllocator::kOldest},
                  {kReassign, VoiceAllocator::kReassign},
                  {kNewest, VoiceAllocator::kNewest},
                  {kNearest, VoiceAllocator::kNearest}},
                 VoiceSetting<SetVoiceAssignCmd>("Voice Assign Mode", GetAssignMode)),
      EnableIf({kVoices, kMaxUnison, kMinUnison}, HasFreeVoices),
      EnableIf({kVoiceReduction, kOldest, kReassign, kNewest, kNearest, kLockVoices}, LeadsItsVoices),
      BindSwitch(kStoreByParent, InstrWordSetting("Store By Parent", &TInstr::mStoreByParent)),
      BindSwitch(kRecallByParent,
                 SnapshotOption("Recall By Parent ", &TInstr::mRecallByParent, &TInstr::SetRecallByParent)),
      BindSwitch(kOnlyIfChanged, SnapshotOption("Only If Changed", &TInstr::mSnapChanged, &TInstr::SetSnapChanged)),
      BindSwitch(kRecallByMidi, RecallByMidiSetting()), BindSnapshotMaster(kSnapshotMaster),
      BindSwitch(kEventLoops, EventLoopsSetting())}}};
}  // namespace InstrumentFunctionPage

// Its rates and the legacy mode take effect at once, outside the history.
namespace EnsembleFunctionPage {
// Ids belong to the form: 4 and 7 mean other controls than on the instrument's page, though 2, 20
// and 48 agree.
enum ControlId : int32_t {
    kMute = 2,
    kSampleRate = 4,
    kControlRate = 7,
    kEventLoops = 13,
    kTune = 20,
    kLevel = 23,
    kLegacyMode = 27,
    kRecallByMidi = 48,
    kSnapshotMaster = 50,
    kTempoBySnapshot = 53,
};

void FillRates(ButtonMenuControl& button, std::span<const int32_t> rates, int32_t present) {
    button.GetMenu().RemoveAllItems();
    for (const int32_t rate : rates) button.GetMenu().AppendItem(std::to_string(rate), rate);
    button.GetMenu().SelectById(present);
    // Taken from the present rate, not from the selected item, so a rate missing from the list is
    // still shown.
    button.SetText(std::to_string(present));
}

const PageTable kPage{
    {FormId::kFunctionEnsemble,
     {BindSwitch(kMute, MuteSetting()), BindField(kTune, TuneSetting()),
      BindField(kLevel, InstrEventSetting("Master Level", &TInstr::GetMasterLevel, &TInstr::SetMasterLevel)),
      BindSwitch(kRecallByMidi, RecallByMidiSetting()), BindSnapshotMaster(kSnapshotMaster),
      BindSwitch(kTempoBySnapshot,
                 ModuleSetting(
                     "Set BPM by Snapshot", [](TSModul& root) { return root.mpEnsemble->mTempoBySnapshot; },
                     [](TSModul& root, int32_t on) { root.mpEnsemble->mTempoBySnapshot = on; })),
      BindSwitch(kEventLoops, EventLoopsSetting()),
      MayRefuse(BindSwitch(kLegacyMode, CommandSetting([](TSModul& root) { return !root.mpEnsemble->mLegacyModeOff; },
                                                       [](TSModul* root, bool on) {
                                                           // The ensemble stores the opposite, mLegacyModeOff,
                                                           // and the getter negates it; the flag passed here is
                                                           // true for legacy mode on.
                                                           SetLegacyMode(*root->mpEnsemble, on);
                                                           return nullptr;
                                                       }))),
      BindChoices(
          kSampleRate,
          [](TSModul& root, ButtonMenuControl& button) {
              // The choice is passed on by position: the third rate calls SetRateFactor(2).
              // FillRates must therefore add nothing but the rates, in the order given.
              FillRates(button, GetViewHost().GetSampleRates(), root.mpEnsemble->mSampleRate);
          },
          [](TSModul&, const MenuChoice& choice) { GetViewHost().SetRateFactor(choice.index); }),
      BindChoices(
          kControlRate,
          [](TSModul& root, ButtonMenuControl& button) {
              // Passed on by value through the id, so unlike the sample rates this list may be
              // reordered freely.
              FillRates(button, ViewHost::kControlRates, root.mpEnsemble->mAudioEngine->mControlRate);
          },
          [](TSModul&, const MenuChoice& choice) { GetViewHost().SetControlRate(static_cast<int32_t>(choice.id)); })}}};
}  // namespace EnsembleFunctionPage
