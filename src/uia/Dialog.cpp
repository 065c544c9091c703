#include "uia/Dialog.h"

#include "uia/DialogImpl.h"
#include "uia/Events.h"

namespace ZA::UIA {

Dialog::~Dialog() {
    // Deleted while it is shown: the window goes at once, its loop ends by itself.
    if (WindowHandle const handle = GetHwnd()) {
        mImpl->SetDeleteOwner(false);
        handle->Destroy();
    }
}

bool Dialog::Open(const WindowParams& params, int32_t mode) {
    if (mImpl || (mode & kModeless)) return false;  // modeless ones would need a template, and there are none
    mMode = kModal;
    auto* const impl = new DialogImpl(*this);
    mImpl = impl;
    return impl->RunModal(params);
}

void Dialog::CloseOk() {
    if (mImpl) static_cast<DialogImpl*>(mImpl)->EndOk();
}

bool Dialog::HandleEvent(int event, void* data) {
    if (event != kQueryClose && event != kQueryCancel) return false;
    static_cast<QueryEventData*>(data)->allowed =
        (mCloseAnswers & (event == kQueryClose ? kMayClose : kMayCancel)) != 0;
    return true;
}

}  // namespace ZA::UIA
