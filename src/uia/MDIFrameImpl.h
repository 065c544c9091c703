#pragma once
#include <memory>

#include "uia/NormalWindowImpl.h"
#include "uia/display/MdiClient.h"

namespace ZA::UIA {

// The main window's implementation: a tool bar above the area of the document windows.
class MDIFrameImpl final : public NormalWindowImpl {
public:
    using NormalWindowImpl::NormalWindowImpl;

    void CreateClient(MenuHandle windowMenu, int32_t firstChildId);
    platform::MdiClient* GetClient() const { return mClient.get(); }
    void SetToolbar(WindowBase* bar);
    void Layout();

    // Menu and application events go to the active document window first.
    bool Dispatch(int event, void* data, bool bubble) override;
    void Zoom() override;  // the active document window

private:
    bool DefaultProc(platform::Message& message) override;
    WindowImpl* GetDocument() const;
    bool OfferToDocument(int event, void* data);

    std::unique_ptr<platform::MdiClient> mClient;
    WindowBase* mToolbar = nullptr;
};

}  // namespace ZA::UIA
