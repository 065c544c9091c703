// The strips with Mute, Mono and Always Active at the top of the function pages.

#include "resources/FormIds.h"
#include "views/properties/PageTable.h"
#include "views/properties/subpages/SharedSettings.h"

namespace StatusPages {
enum ControlId : int32_t { kFirst = 2, kSecond = 7, kThird = 8 };  // what they mean differs from form to form
const PageTable kPages{
    {"SubStatusActive",
     FormId::kStatusActive,
     {BindSwitch(kFirst, MuteSetting()), BindSwitch(kSecond, AlwaysActiveSetting())}},
    {"SubStatusMono", FormId::kStatusMono, {BindSwitch(kSecond, MuteSetting())}},
    {"SubStatusActiveM",
     FormId::kStatusActiveMono,
     {BindSwitch(kFirst, MonoSetting()), BindSwitch(kSecond, AlwaysActiveSetting()), BindSwitch(kThird, MuteSetting())}},
    {"SubStatusPoly", FormId::kStatusPoly, {BindSwitch(kFirst, MonoSetting()), BindSwitch(kSecond, MuteSetting())}},
    {FormId::kFunctionSwitch, {BindSwitch(kSecond, AlwaysActiveSetting())}},  // has it among its own controls
};
}  // namespace StatusPages
