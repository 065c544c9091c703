/*
 * Starts and ends the toolkit and keeps two tables that lead from names to creators. The Register
 * functions append to the tables; CreateControl and CreateForm search them and call what they
 * find. Init registers nothing itself, so RegisterToolkitControls and the program's own
 * registrations have to run before the first form is loaded. The tables have no lock.
 */
#include "pvx/base/Init_PVX.h"

#include <string>
#include <vector>

#include "gp/Init_GP.h"
#include "gp/Messages.h"
#include "gp/Region.h"
#include "pvx/controls/GenericControl.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/LevelMonitorControl.h"
#include "pvx/controls/ScopeControl.h"
#include "pvx/controls/SelectorControl.h"
#include "pvx/controls/SubFormControl.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/forms/Form.h"
#include "pvx/lists/ListControl.h"
#include "pvx/lists/ListControl2.h"
#include "pvx/lists/TreeControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "uia/AppModule.h"

namespace ZA::PVX {

namespace {

template <class Creator>
struct Type {
    std::string name;
    Creator creator;
};

// True while the region pool is held, which tells Deinit whether to release it.
bool gInitialised = false;
std::vector<Type<ControlCreator>> gControlTypes;
std::vector<Type<FormCreator>> gFormTypes;

// The search runs from the front and stops at the first match, so a later entry with the same name
// stays in the table but is not reached. The pointer leads into the vector and can dangle after
// another registration.
template <class Creator>
const Type<Creator>* FindType(const std::vector<Type<Creator>>& types, const char* name) {
    for (const auto& type : types) {
        if (type.name == name) return &type;
    }
    return nullptr;
}

}  // namespace

bool Init(uint32_t version, uint32_t configuration) {
    // A second Init without a Deinit between them is fatal.
    if (gInitialised) FatalError(__FILE__, __LINE__);
    CheckLibraryBuild(kLibraryBuild, kLibraryConfiguration);
    ZA::UIA::CheckUIAVersion(0x2030000, kLibraryConfiguration);
    CheckVersion(version, configuration);
    try {
        AcquireRegionPool();
    } catch (const std::exception&) {
        // The flag is still false here, so Deinit leaves the pool alone and just empties the
        // tables. Types registered before a failed Init are lost and have to be registered again.
        Deinit();
        return false;
    }
    gInitialised = true;
    return true;
}

// Can be called again or without Init: the tables are then merely cleared.
void Deinit() {
    ClearFormTypes();
    ClearControlTypes();
    if (gInitialised) ReleaseRegionPool();
    gInitialised = false;
}

void CheckVersion(uint32_t version, uint32_t configuration) {
    // Both numbers have to match exactly; an older version is refused like a newer one.
    if (version != kVersion || configuration != kConfiguration) FatalError(__FILE__, __LINE__);
}

void RegisterControlType(const char* name, ControlCreator creator) { gControlTypes.push_back({name, creator}); }

void RegisterControlClass(const char* (*getName)(), ControlCreator creator) { RegisterControlType(getName(), creator); }

Control* CreateControl(const char* name) {
    const auto* type = FindType(gControlTypes, name);
    Control* control = type ? type->creator() : nullptr;
    // The control gets the name it was found under: one created as "scope.dll" carries that, not
    // its kind name.
    if (control) control->SetTypeName(type->name);
    return control;
}

void ClearControlTypes() { gControlTypes.clear(); }

void RegisterFormType(const char* name, FormCreator creator) { gFormTypes.push_back({name, creator}); }

Form* CreateForm(const char* name) {
    const auto* type = FindType(gFormTypes, name);
    // Unlike a control, a form isn't told the name it was created by.
    return type ? type->creator() : nullptr;
}

void ClearFormTypes() { gFormTypes.clear(); }

template <class T>
static void RegisterKind(const char* oldName = nullptr) {
    // The kind name is asked for once, at registration. Both names lead to the same creator.
    RegisterControlClass(T::GetKindName, MakeControl<T>);
    if (oldName) RegisterControlType(oldName, MakeControl<T>);
}

void RegisterToolkitControls() {
    RegisterKind<GenericControl>();
    RegisterKind<LabelControl>();
    RegisterKind<LevelMonitorControl>("levelMonitor.dll");
    RegisterKind<ListControl>();
    RegisterKind<ListControl2>();
    RegisterKind<ScopeControl>("scope.dll");
    RegisterKind<SelectorControl>("selector.dll");
    RegisterKind<SubFormControl>();
    RegisterKind<SwitchControl>("switch.dll");
    RegisterKind<TextEditControl>();
    RegisterKind<TreeControl>();
    RegisterKind<ValueEditControl>();
    RegisterKind<ButtonMenuControl>();
}

}  // namespace ZA::PVX
