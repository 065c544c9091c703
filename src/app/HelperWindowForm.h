#pragma once

#include "pvx/base/ControlListener.h"
#include "pvx/forms/Form.h"
#include "uia/WindowStateRecord.h"

namespace ZA::UIA {
class WindowBase;
}

// A tool window: its window comes when it is first shown, and its close box only hides it.
class HelperWindowFormBaseImpl {
public:
    virtual ~HelperWindowFormBaseImpl() = default;

    virtual void ShowWindow();  // and brings it to the top
    virtual bool OpenWindow(const WindowStateRecord& placement) = 0;
    virtual void CloseWindow();
    virtual void OnWindowDestroyed();

    void GetPlacement(WindowStateRecord& record) const;  // without a window only its state becomes "hidden"
    bool SetPlacement(const WindowStateRecord& record);
    bool IsWindowOpen() const;
    bool IsWindowInSight() const;  // open, and no document window lies over any of it

protected:
    bool HandleWindowEvent(int event, void* data);

    ZA::UIA::WindowBase* mpWindow = nullptr;  // deletes itself with its system window
};

// A form that is the content of such a window.
class HelperWindowForm : public ZA::PVX::Form, public ZA::PVX::ControlListener, public HelperWindowFormBaseImpl {
public:
    bool HandleEvent(int event, void* data) override;
    void SetActive(bool active) override;
};
