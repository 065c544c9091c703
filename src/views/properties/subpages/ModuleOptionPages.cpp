// What the function pages of several kinds of module share: grains, port groups, iterations, maps, snapshot ids.

#include "media/samples/TAudioFileMap.h"
#include "model/instruments/CommandManager.h"
#include "resources/FormIds.h"
#include "views/ViewHost.h"
#include "views/properties/PageTable.h"
#include "views/properties/subpages/SharedSettings.h"

namespace GrainPage {
enum ControlId : int32_t { kAttack = 5, kDecay = 6, kOverlap = 7, kGainCorrection = 9, kStatic = 10 };

// The setting holds only which option it is and finds the grain settings through the module at
// each use. The module must have them, as the pointer isn't checked.
Setting OptionSetting(const char* name, int32_t GrainSettings::*option) {
    return ModuleSetting(
        name, [option](TSModul& module) { return module.mpGrainSettings->*option; },
        [option](TSModul& module, int32_t on) { module.mpGrainSettings->*option = on; });
}

// The overlap field edits the module's grain count.
const PageTable kPage{
    {"SubGrainCloud",
     FormId::kGrain,
     {BindField(kAttack,
                Rounded(ModuleSetting("Set Grain Attack", &TSModul::GetGrainAttack, &TSModul::SetGrainAttack))),
      BindField(kDecay, Rounded(ModuleSetting("Set Grain Decay", &TSModul::GetGrainDecay, &TSModul::SetGrainDecay))),
      BindField(kOverlap,
                Rounded(ModuleSetting("Set Grain Overlap", &TSModul::GetGrainCount, &TSModul::SetGrainCount))),
      BindSwitch(kGainCorrection, OptionSetting("Set Grain Correction", &GrainSettings::mGainCorrection)),
      BindSwitch(kStatic, OptionSetting("Set PJ Static", &GrainSettings::mPJStatic))}}};
}  // namespace GrainPage

namespace LeastPortsPage {
enum ControlId : int32_t { kMinimum = 1 };

// Lets the module limit the number first and then makes the change through a command, so that it
// can be undone with the number that was really used.
BaseCommand* SetMinimum(TSModul* module, int32_t blocks) {
    const char* const name = "Growing Block Minimum";
    const int32_t before = module->mBlockCount;
    module->SetGrowMin(blocks);  // it knows the limit
    // Takes the limited number out and puts the old one back, so the command starts from the old
    // state. With 4 blocks before, 100 asked for and a limit of 40, blocks becomes 40 and the
    // module has 4 again until the command runs.
    blocks = std::exchange(module->mBlockCount, before);
    const auto store = [](TSModul& target, int32_t count) { target.mBlockCount = count; };
    RunGroup(HistoryOf(*module), name, [&] {
        // A number that comes out the same makes no command, but ApplyGrowMin below still runs.
        if (blocks != before)
            HistoryOf(*module).Execute(new Cmd<int32_t>(name, module, &TSModul::mBlockCount, store, blocks));
        module->ApplyGrowMin();
    });
    // The work was done in the group, so no command is left for the caller.
    return nullptr;
}

const PageTable kPage{
    {"SubGrowMin", FormId::kLeastPorts, {BindField(kMinimum, CommandSetting(&TSModul::mBlockCount, SetMinimum))}}};
}  // namespace LeastPortsPage

namespace IterationPage {
enum ControlId : int32_t { kPerSecond = 1, kLimited = 3 };

void SetLimited(TSModul& module, bool on) {
    module.SetLimitSpeed(on);
    // Writing the rate back isn't idle: it goes through SetPerSecond once more, now with the new
    // limit state. It therefore has to follow SetLimitSpeed.
    module.SetPerSecond(module.GetPerSecond());
}

const PageTable kPage{
    {"SubIteration",
     FormId::kIteration,
     {BindField(kPerSecond, ModuleSetting("Iterations Per Second", &TSModul::GetPerSecond, &TSModul::SetPerSecond)),
      BindSwitch(kLimited,
                 OnOffSetting("Limited Speed", &TSModul::IsPerSecondOn, SetLimited, BaseCommand::kUpdateModules))}}};
}  // namespace IterationPage

namespace SampleMapPage {
enum ControlId : int32_t { kQuality = 1, kMapName = 9, kStoreMap = 10, kEditMap = 12 };
// A module without a sample map shows an empty name. The edit button makes no command; it only
// opens the map editor for the page's module.
const PageTable kPage{
    {"SubSampler",
     FormId::kSampler,
     {BindSwitch(kStoreMap, StoreAudioSetting()), BindMenu(kQuality, QualitySetting()),
      BindButton(kEditMap, [](PropertiesForm& page) { GetViewHost().ShowMapEditor(page.GetTarget()); }),
      ShowText(kMapName,
               [](TSModul& module) { return module.mpSampleMap ? module.mpSampleMap->GetDisplayName() : ""; })}}};
}  // namespace SampleMapPage

namespace SnapshotIdPage {
enum ControlId : int32_t { kId = 1, kSnapIsolate = 3, kRandomIsolate = 5 };

// SetSnapId refuses the number of a module that had none.
Restorer RememberId(TSModul& module) {
    // Copies mSnapId itself, not what GetSnapshotNumber tells the field, and later writes it back
    // directly, past SetSnapId.
    return [&module, id = module.mSnapId] { module.mSnapId = id; };
}

// Only the number needs the restorer; the two isolate switches are plain on and off settings.
const PageTable kPage{
    {"SubSnapshotID",
     FormId::kSnapshotId,
     {BindField(kId,
                Restoring(ModuleSetting("Set SnapId", &TSModul::GetSnapshotNumber, &TSModul::SetSnapId), RememberId)),
      BindSwitch(kSnapIsolate, OnOffSetting("Snap Isolate", &TSModul::GetSnapIsolate, &TSModul::SetSnapIsolate)),
      BindSwitch(kRandomIsolate,
                 OnOffSetting("Random Isolate", &TSModul::GetMorphIsolate, &TSModul::SetRandomIsolate))}}};
}  // namespace SnapshotIdPage
