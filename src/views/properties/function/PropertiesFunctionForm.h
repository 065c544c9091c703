#pragma once

#include "views/properties/PropertiesStackedForm.h"

// The tab with what decides what a module does.
class PropertiesFunctionForm : public PropertiesStackedForm {
protected:
    int32_t GetPageForModule(const TSModul& module) const override;
};
