#pragma once

#include "core/model/Handles.h"
#include "views/properties/PropertiesStackedForm.h"

// The tab with what decides what a module does.
class PropertiesFunctionForm : public PropertiesStackedForm {
public:
    void ShowCoreModule(const ZA::SDI::PropertySet& item);  // its page is a KXPropertiesForm

protected:
    int32_t GetPageForModule(const TSModul& module) const override;
};
