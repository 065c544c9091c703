#pragma once
#include "pvx/forms/Window.h"
#include "uia/ChildWindow.h"
#include "uia/Dialog.h"

namespace ZA::PVX {

// A dialog whose content are forms. They live in a child window that fills it.
class Dialog : public ZA::UIA::Dialog, public ManagerContainer {
public:
    explicit Dialog(ManagerContainer* parent = nullptr, FormManager* manager = nullptr, bool owns = false);
    ~Dialog() override;

    ZA::UIA::WindowBase* GetWindow() override { return this; }
    ZA::UIA::EventTarget* GetEventTarget() override { return this; }
    void SetFormManager(FormManager* manager, bool owns) override;
    void SetResourceManager(ResourceManager* manager) override;

    // Without a size the dialog takes that of its forms; it can be sized when its only form can. Modal, the call
    // returns when the dialog has ended.
    bool Create(const ZA::UIA::WindowParams& params, int32_t mode = kDefault);
    bool HandleEvent(int event, void* data) override;

private:
    Window<ZA::UIA::ChildWindow> mInner;
};

}  // namespace ZA::PVX
