/*
 * Lets a page show either a module or a core item: setting one takes the other away.
 */
#include "views/properties/KXPropertiesForm.h"

#include "core/bridge/UndoManager.h"
#include "pvx/forms/FormContainer.h"

void KXPropertiesForm::SetTarget(TSModul* module, int32_t selector) {
    const bool showedItem = bool(mCoreTarget);
    // Emptied before the edits end, so that HasTarget is false and their last events reach no
    // binding.
    mCoreTarget.Reset();
    if (showedItem && mHost) mHost->EndEditsIn(this);  // what is half typed was meant for it
    PropertiesForm::SetTarget(module, selector);
}

void KXPropertiesForm::SetCoreTarget(const ZA::SDI::PropertySet& item) {
    // The same item again skips this, so typing isn't broken off.
    if (mpTarget || item != mCoreTarget) SetTarget(nullptr);
    mCoreTarget = item;
    RefreshAll();
}

void ChangeCoreProperty(const ZA::SDI::PropertySet& item, const ZA::SDI::Property& property,
                        const std::function<void()>& change) {
    if (!item || !property) return;
    const std::string kind = item.GetDisplayName();
    // A "Lamp" with the property "Colour" gives "Change Lamp Colour"; without a kind it is "Change
    // Colour".
    const std::string step = "Change " + (kind.empty() ? "" : kind + " ") + property.GetName();
    ZA::SDE::UndoManager* const history = item.GetUndoManager();
    if (history) history->BeginTransaction();
    change();
    if (history) history->CommitTransaction(step);
}
