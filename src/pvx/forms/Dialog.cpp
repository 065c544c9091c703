/*
 * Shows forms in a dialog by way of a child window, mInner, that works with the same form manager.
 * Create fills in what the caller left open before the window opens. HandleEvent then creates the
 * child, keeps it as large as the client area and hands the manager the events that touch its
 * focus, its closing and its size.
 */
#include "pvx/forms/Dialog.h"

namespace ZA::PVX {

using namespace ZA::UIA;

Dialog::Dialog(ManagerContainer* parent, FormManager* manager, bool owns)
    : ManagerContainer(parent, manager, owns), mInner(this, mFormManager) {
    mFormManager->SetManagerContainer(&mInner);
}

Dialog::~Dialog() {
    mFormManager->ForgetKeyboard();
    Destroy();
}

void Dialog::SetFormManager(FormManager* manager, bool owns) {
    ManagerContainer::SetFormManager(manager, owns);
    // Passed on as not owned: ownership is settled in the base call, and two owners would delete
    // the manager twice.
    mInner.SetFormManager(manager, false);
}

void Dialog::SetResourceManager(ResourceManager* manager) {
    ManagerContainer::SetResourceManager(manager);
    mInner.SetResourceManager(manager);
}

bool Dialog::Create(const WindowParams& params, int32_t mode) {
    WindowParams complete = params;
    if (!(complete.flags & WindowParams::kParent) && mParentContainer) {
        complete.parent = mParentContainer->GetWindow();
        complete.flags |= WindowParams::kParent;
    }
    // The extent is the room the forms need, so it is marked as a client size and the frame comes
    // on top of it.
    if (!(complete.flags & WindowParams::kSize)) {
        const Size extent = mFormManager->GetFormsExtent();
        complete.rect.SetWidth(extent.width);
        complete.rect.SetHeight(extent.height);
        complete.flags |= WindowParams::kSize | WindowParams::kClientSize;
    }
    const bool canResize = mFormManager->GetFitWindowToForms() && mFormManager->GetFormCount() == 1 &&
                           mFormManager->GetForm(0)->HasMinimumSize();
    if (canResize && !(complete.options & WindowParams::kFixedSize)) complete.options |= WindowParams::kResizable;
    return Open(complete, mode);
}

bool Dialog::HandleEvent(int event, void* data) {
    const bool handled = ZA::UIA::Dialog::HandleEvent(event, data);
    switch (event) {
        // The child needs the dialog's window as its parent, so it can't be created any earlier.
        case kWindowCreated: {
            WindowParams inner;
            inner.parent = this;
            inner.flags |= WindowParams::kParent;
            mInner.Create(inner);
            mFormManager->Paint(false);
            mInner.SetFocus();
            return handled;
        }
        case kWindowSize: {
            Size own;
            Size content;
            GetSize(own, true);
            mInner.GetSize(content, true);
            // Equal sizes are left alone, which spares the child a needless resize.
            if (own != content) mInner.SetSize(own, true);
            return handled;
        }
        case kWindowDestroyed:  // the keyboard is given up now, while those who hear of that are still whole
            mFormManager->HandleEvent(kFocusLost, nullptr);
            mFormManager->RequestKeyboardFocus(nullptr, nullptr, false);
            return handled;
        case kCaptureLost:
        case kFocusLost:
        case kQueryClose:
        case kQueryCancel: mFormManager->HandleEvent(event, data); return handled;
        // Here the manager's answer replaces that of the base class.
        case kQuerySizeLimits:
        case kQueryPreferredSize: return mFormManager->HandleEvent(event, data);
        default: return handled;
    }
}

}  // namespace ZA::PVX
