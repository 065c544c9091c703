#include "views/properties/KXPropertiesForm.h"

#include "pvx/forms/FormContainer.h"

void KXPropertiesForm::SetTarget(TSModul* module, int32_t selector) {
    const bool showedItem = bool(mCoreTarget);
    mCoreTarget.Reset();
    if (showedItem && mHost) mHost->EndEditsIn(this);  // what is half typed was meant for it
    PropertiesForm::SetTarget(module, selector);
}

void KXPropertiesForm::SetCoreTarget(const ZA::SDI::PropertySet& item) {
    if (mpTarget || item != mCoreTarget) SetTarget(nullptr);
    mCoreTarget = item;
    RefreshAll();
}
