#pragma once

#include <functional>

#include "core/model/Handles.h"
#include "views/properties/PropertiesForm.h"

// A page that can show an item of a core structure in place of a module. The window takes the item away when it goes.
class KXPropertiesForm : public PropertiesForm {
public:
    void SetTarget(TSModul* module, int32_t selector = 0) override;
    void SetCoreTarget(const ZA::SDI::PropertySet& item);

protected:
    bool HasTarget() const override { return mpTarget || mCoreTarget; }

    ZA::SDI::PropertySet mCoreTarget;
};

// One step of the history, named after the item and its property. Nothing happens when the property has gone.
void ChangeCoreProperty(const ZA::SDI::PropertySet& item, const ZA::SDI::Property& property,
                        const std::function<void()>& change);
