#pragma once

#include <map>

#include "pvx/forms/StackedForm.h"
#include "views/properties/PropertiesForm.h"

// A tab whose page depends on the module. Pages are loaded when they are first needed, and stay. Only the one that
// shows has a target.
class PropertiesStackedForm : public ZA::PVX::StackedForm {
public:
    PropertiesStackedForm() { SetOwnsForms(true); }

    void SetTarget(TSModul* module, int32_t selector = 0);  // the selector outlasts modules and pages
    PropertiesForm* GetPage() const { return static_cast<PropertiesForm*>(GetCurrentPage()); }

protected:
    virtual int32_t GetPageForModule(const TSModul& module) const = 0;  // its form
    PropertiesForm& TurnTo(int32_t formId);                             // the empty page for a form that nothing serves

private:
    std::map<int32_t, PropertiesForm*> mPages;
    int32_t mSelector = kBothPanels;
};
