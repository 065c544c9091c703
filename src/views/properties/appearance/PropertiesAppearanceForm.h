#pragma once

#include "views/properties/PropertiesStackedForm.h"

// The tab with how a module's control looks on panels A and B.
class PropertiesAppearanceForm : public PropertiesStackedForm {
protected:
    int32_t GetPageForModule(const TSModul& module) const override;
};
