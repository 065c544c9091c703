/*
 * Holds a form manager, owned or borrowed, for a window, and on destruction clears the manager's
 * pointer back to it before deleting an owned manager.
 */
#include "pvx/forms/ManagerContainer.h"

#include "pvx/forms/FormManager.h"

namespace ZA::PVX {

ManagerContainer::ManagerContainer(ManagerContainer* parent, FormManager* manager, bool owns)
    : mParentContainer(parent),
      mFormManager(manager ? manager : new FormManager),
      mOwnsFormManager(owns || !manager),
      mResourceManager(parent ? parent->mResourceManager : nullptr) {}

ManagerContainer::~ManagerContainer() {
    Unbind();
    if (mOwnsFormManager) delete mFormManager;
}

void ManagerContainer::Unbind() {
    if (mFormManager && mFormManager->GetManagerContainer() == this) mFormManager->SetManagerContainer(nullptr);
}

void ManagerContainer::SetFormManager(FormManager* manager, bool owns) {
    // Passing the present manager again only changes the ownership; it must not be deleted, as it
    // stays in use.
    if (mOwnsFormManager && manager != mFormManager) delete mFormManager;
    mFormManager = manager;
    mOwnsFormManager = owns;
}

}  // namespace ZA::PVX
