/*
 * Creates document windows inside the client of a frame and passes their menu events on to that
 * frame. Create picks the frame and starts an implementation whose MakeWindow asks the frame's
 * MdiClient for the system window instead of making one itself; HandleEvent later relies on the
 * remembered frame. The frame must have its client before a document is created.
 */
#include "uia/MDIChildWindow.h"

#include "uia/Application.h"
#include "uia/Events.h"
#include "uia/MDIFrameWindow.h"
#include "uia/NormalWindowImpl.h"
#include "uia/display/Desktop.h"
#include "uia/display/MdiClient.h"

namespace ZA::UIA {

using platform::SystemWindow;

namespace {

class MDIChildImpl final : public NormalWindowImpl {
public:
    MDIChildImpl(WindowBase& owner, platform::MdiClient& client) : NormalWindowImpl(owner), mClient(client) {}

private:
    WindowHandle MakeWindow(const SystemWindow::Params& params, bool sized) override {
        return mClient.CreateDocument(params, sized, *this);
    }

    platform::MdiClient& mClient;
};

}  // namespace

void MDIChildWindow::Create(const WindowParams& params) {
    Application* const application = GetApplication();
    if (params.frame) {
        mFrame = *params.frame;
    } else {
        // A parent of another type yields null here, so the application's main window is tried
        // next.
        mFrame = params.flags & WindowParams::kParent ? dynamic_cast<MDIFrameWindow*>(params.parent) : nullptr;
        if (!mFrame && application) mFrame = dynamic_cast<MDIFrameWindow*>(application->GetMainWindow());
    }
    // Returning here leaves mImpl as it was: a document can't exist without a client to hold it.
    if (!mFrame || !mFrame->GetClientHwnd()) return;
    auto* const impl = new MDIChildImpl(*this, *mFrame->GetHwnd()->mMdiClient);
    const platform::Desktop::Hold hold;
    mImpl = impl;
    uint32_t style = SystemWindow::kChild | SystemWindow::kDocument | SystemWindow::kTitleBar |
                     SystemWindow::kCloseBox | SystemWindow::kMinimizeBox;
    if (!(params.options & WindowParams::kFixedSize)) style |= SystemWindow::kSizing | SystemWindow::kMaximizeBox;
    if (params.options & WindowParams::kTool) style |= SystemWindow::kTool;
    impl->Create(params, style);
}

bool MDIChildWindow::HandleEvent(int event, void* data) {
    if (event < kMenuFirst || event > kMenuLast || !mFrame) return false;
    return mFrame->SendEvent(event, data);
}

}  // namespace ZA::UIA
