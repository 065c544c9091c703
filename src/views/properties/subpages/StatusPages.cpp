// The strips with Mute, Mono and Always Active at the top of the function pages.

#include "model/graph/TSModul.h"
#include "resources/FormIds.h"
#include "views/properties/PageTable.h"
#include "views/properties/subpages/SharedSettings.h"

namespace StatusPages {
enum ControlId : int32_t { kFirst = 2, kSecond = 7, kThird = 8 };  // what they mean differs from form to form

const ControlEventHandler kMono = BindSwitch(kFirst, MonoSetting());
const ControlEventHandler kMonoIfAllowed = EnableIf({kFirst}, [](TSModul& module) { return module.HasMonoSwitch(); });
const ControlEventHandler kActive = BindSwitch(kSecond, AlwaysActiveSetting());
const ControlEventHandler kActiveUnlessBound =
    EnableIf({kSecond}, [](TSModul& module) { return module.mType != ModuleType::kMaster; });

const PageTable kPages{
    {"SubStatusActive", FormId::kStatusActive, {BindSwitch(kFirst, MuteSetting()), kActive, kActiveUnlessBound}},
    {"SubStatusMono", FormId::kStatusMono, {BindSwitch(kSecond, MuteSetting())}},
    {"SubStatusActiveM",
     FormId::kStatusActiveMono,
     {kMono, kMonoIfAllowed, kActive, BindSwitch(kThird, MuteSetting())}},
    {"SubStatusPoly", FormId::kStatusPoly, {kMono, kMonoIfAllowed, BindSwitch(kSecond, MuteSetting())}},
    {FormId::kFunctionSwitch, {kActive}},  // has it among its own controls
};
}  // namespace StatusPages
