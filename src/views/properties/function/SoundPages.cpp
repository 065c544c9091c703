// Delays, filters, oscillators, samplers and tape decks.

#include "media/samples/TAudioFileMap.h"
#include "media/samples/TRecordBuffer.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FormIds.h"
#include "views/properties/PageTable.h"
#include "views/properties/subpages/SharedSettings.h"

namespace QualityPage {
// One set of ids for four forms: the quality menu has the same number in each of them, while the
// other controls exist in some.
enum ControlId : int32_t { kDistortion = 2, kBufferLength = 4, kQuality = 10, kSaveBuffer = 12, kVoice = 13 };
constexpr char kInterpolations[] = "No Interpolation,Linear Interpolation,High Quality Interpolation";

// Item ids count up from 0 in the order of adding. A multi-tap delay gets the control rate item as
// 0, then "No Interpolation" as 1 and "Linear Interpolation" as 2; the limit of three leaves out
// high quality. Other delays get the three plain items as 0 to 2, so the same number means
// different things for the two kinds.
void FillDelayMenu(PropertiesForm& page) {
    const bool hasTaps = page.GetTarget()->mType == ModuleType::kMultiTapDelay;
    ZA::PVX::PopupMenu& menu = page.Get<ZA::PVX::ButtonMenuControl>(kQuality).GetMenu();
    // Rebuilding an open menu would take the items away while the user is choosing.
    if (menu.IsOpen()) return;
    // The form serves several delay types, so the items may still be those of the previous module.
    menu.RemoveAllItems();
    // This label contains a comma, which a comma-separated item list like kInterpolations could
    // not hold.
    if (hasTaps) menu.AppendItem("No Interpolation, Controlrate", 0);
    for (const char* item : {"No Interpolation", "Linear Interpolation", "High Quality Interpolation"})
        if (menu.GetItemCount() < 3) menu.AppendItem(item, menu.GetItemCount());
}

// Used by both delay pages. It must be defined above kPages, since objects at namespace scope are
// initialised in the order of their definitions within a file.
const ControlEventHandler kLengthField = BindField(
    kBufferLength, ModuleSetting("Change Delay Buffer Size", &TSModul::GetDelayLengthMs, &TSModul::SetDelayLengthMs));

// The voice field counts from 1 and the module from 0, so voice 0 shows as 1 and an entered 4
// selects voice 3. The ladder's quality is read from the masked option bits without a shift, so
// those bits are the menu value as they stand.
const PageTable kPages{
    {FormId::kFunctionDelay, {kLengthField, {{kQuality}, FillDelayMenu}, BindMenu(kQuality, QualitySetting())}},
    {FormId::kFunctionCloudDelay,
     {kLengthField, BindMenu(kQuality, QualitySetting(), kInterpolations),
      WithoutUndo(
          BindField(kVoice, ModuleSetting(
                                "Change Selected Voice", [](TSModul& module) { return module.GetSelectedVoice() + 1; },
                                [](TSModul& module, int32_t number) { module.SetSelectedVoice(number - 1); }))),
      BindButton(kSaveBuffer, [](PropertiesForm& page) { page.GetTarget()->CloudDelaySaveBuffer(); })}},
    {FormId::kFunctionRamp, {BindMenu(kQuality, QualitySetting(), "Standard,Anti-Aliased Sync,Hi-Res")}},
    {FormId::kFunctionLadder,
     {BindMenu(kQuality,
               ModuleSetting(
                   "Set Quality", [](TSModul& module) { return module.mOptionBits & TSModul::kModeMask; },
                   &TSModul::SetQualityType),
               "Standard,High,Excellent"),
      BindSwitch(kDistortion,
                 OnOffSetting("Filter Distorted", &TSModul::GetOptionFlag, &TSModul::SetFilterDistorted))}},
};
}  // namespace QualityPage

namespace SamplerPage {
enum ControlId : int32_t {
    kSample = 2,
    kOscillatorMode = 3,
    kNoStereo = 6,
    kReplace = 7,
    kStoreSound = 9,
    kQuality = 10
};

const ControlEventHandler kMonoSwitch =
    BindSwitch(kNoStereo, OnOffSetting("Set Stereo As Mono", &TSModul::IsStereoAsMono, &TSModul::SetStereoAsMono));
// The getter returns the masked bit itself, not 0 or 1, so a value other than zero means on.
const ControlEventHandler kOscillatorSwitch =
    BindSwitch(kOscillatorMode,
               OnOffSetting(
                   "Oscillator Mode", [](TSModul& module) { return module.mOptionBits & TSModul::kOscillatorMode; },
                   &TSModul::SetOscillatorMode));

void ShowSampleName(PropertiesForm& page) {
    // The map can be null, so that is tested before IsEmpty; both cases show "<empty>".
    const TAudioFileMap* const map = page.GetTarget()->mpSampleMap;
    page.Get<ZA::PVX::LabelControl>(kSample).SetText(map && !map->IsEmpty() ? map->GetDisplayName() : "<empty>");
}

const PageTable kPages{
    {FormId::kFunctionSampler, {kOscillatorSwitch}},
    {FormId::kFunctionLoopSampler, {kOscillatorSwitch, kMonoSwitch}},
    {FormId::kFunctionResampler, {kMonoSwitch}},
    {FormId::kFunctionGrainCloud, {kMonoSwitch}},
    {FormId::kFunctionLookup,
     {{{kSample}, ShowSampleName},
      BindButton(kReplace, [](PropertiesForm& page) { page.GetTarget()->SamplerAddOrReplaceSample(true); }),
      BindSwitch(kStoreSound, StoreAudioSetting()),
      BindMenu(kQuality, QualitySetting(), "Poor,Good,Excellent")}},
};
}  // namespace SamplerPage

// Nothing here can be undone: the tape itself changes.
namespace TapePage {
enum ControlId : int32_t {
    kInMemory = 2,
    kOnDisk = 7,
    kFolder = 11,
    kFile = 12,
    kSelectFile = 13,
    kNewFile = 14,
    kLength = 15,
    kSave = 16,
    kSaveAs = 17,
    kReload = 18
};

// Expects mpRecBuffer to be set, as do the other functions of this page.
bool IsOnDisk(TSModul& deck) { return deck.mpRecBuffer->isOnDisk; }

// Acts at once and returns no command, so the history has nothing to undo. The document is marked
// as changed separately for that reason.
BaseCommand* SetOnDisk(TSModul* deck, bool on) {
    deck->mpRecBuffer->SetOnDisk(on);
    MarkChangedOutsideHistory(*deck);
    return nullptr;
}

// Whole seconds, rounded down: 100000 samples at 44100 give 2. A sample rate of 0 gives 0 instead
// of a division by zero.
int32_t GetSeconds(TSModul& deck) {
    const TAudioBuf& tape = deck.mpRecBuffer->buffer;
    return tape.sampleRate > 0 ? tape.length / tape.sampleRate : 0;
}

// It erases the tape.
BaseCommand* SetSeconds(TSModul* deck, int32_t seconds) {
    // The comparison comes first so that confirming the shown length does not erase the tape. The
    // document is marked only if SetLengthMs reports success.
    if (seconds != GetSeconds(*deck) && deck->mpRecBuffer->SetLengthMs(seconds * 1000))
        MarkChangedOutsideHistory(*deck);
    return nullptr;
}

void ShowFile(PropertiesForm& page) {
    const ZA::GP::FileName& file = page.GetTarget()->mpRecBuffer->fileName;
    const std::string path = file.GetShownPath();
    // For "/a/b.wav" the last slash is at 2, so name is 3 and the parts are "/a/" and "b.wav".
    // Without a slash, npos + 1 wraps to 0: the folder is empty and the whole path is the name.
    const size_t name = path.find_last_of('/') + 1;
    page.Get<ZA::PVX::LabelControl>(kFolder).SetText(path.substr(0, name));
    page.Get<ZA::PVX::TextEditControl>(kFile).SetText(path.substr(name));
}

// The document holds the name of the tape's file.
ControlEventHandler BindTapeButton(int32_t id, std::function<void(TSModul&)> act) {
    // Compares the file name before and after the action, so a button that leaves the name alone
    // does not mark the document.
    return BindButton(id, [act](PropertiesForm& page) {
        TSModul& deck = *page.GetTarget();
        const std::string before = deck.mpRecBuffer->fileName.GetShownPath();
        act(deck);
        // The page may show another module once the action returns. The target is compared first,
        // so deck is not used in that case.
        if (page.GetTarget() == &deck && deck.mpRecBuffer->fileName.GetShownPath() != before)
            MarkChangedOutsideHistory(deck);
    });
}

// The enabling rules follow the storage mode. A new file needs a tape on disk; length and "save
// as" need one in memory; save and reload also need a file name.
const PageTable kPages{
    {FormId::kFunctionTapedeck,
     {WithoutUndo(BindRadios({{kInMemory, false}, {kOnDisk, true}}, CommandSetting(IsOnDisk, SetOnDisk))),
      WithoutUndo(BindField(kLength, Rounded(CommandSetting(GetSeconds, SetSeconds)))),
      {{kFolder, kFile}, ShowFile},
      BindTapeButton(kSelectFile, [](TSModul& deck) { deck.mpRecBuffer->ChooseFile(); }),
      BindTapeButton(kNewFile, [](TSModul& deck) { deck.mpRecBuffer->NewFile(); }),
      BindTapeButton(kReload, [](TSModul& deck) { deck.mpRecBuffer->Reload(); }),
      BindTapeButton(kSave, &TSModul::SaveTapeToFile),
      BindTapeButton(kSaveAs, &TSModul::SamplerSaveAudioFile),
      EnableIf({kNewFile}, IsOnDisk),
      EnableIf({kLength, kSaveAs}, [](TSModul& deck) { return !IsOnDisk(deck); }),
      EnableIf({kSave, kReload}, [](TSModul& deck) { return !IsOnDisk(deck) && deck.mpRecBuffer->HasFileName(); })}},
};
}  // namespace TapePage
