/*
 * Joins a window class W to a form manager: window events go to W and then to the forms, and the
 * forms supply the size if the caller gives none. Creating the window paints the forms and starts
 * a timer, and destroying it stops that timer. The form manager has to outlast the window's own
 * destruction, which the destructor sees to by its order of calls.
 */
#pragma once
#include "pvx/forms/FormManager.h"
#include "pvx/forms/ManagerContainer.h"
#include "uia/Events.h"
#include "uia/Window.h"

namespace ZA::PVX {

// A window of kind W whose content are the forms of a form manager.
template <class W>
class Window : public ManagerContainer, public W {
public:
    explicit Window(ManagerContainer* parent = nullptr, FormManager* manager = nullptr, bool owns = false)
        : ManagerContainer(parent, manager, owns) {
        // Only a manager that the base class supplied is bound here; one passed in keeps the
        // container it has.
        if (!manager) mFormManager->SetManagerContainer(this);
    }
    ~Window() override {
        mFormManager->ForgetKeyboard();
        // Destroyed here and not left to the destructor of W, where HandleEvent would no longer
        // resolve to this class and could not stop the timer.
        W::Destroy();
        Unbind();
    }

    ZA::UIA::WindowBase* GetWindow() override { return this; }
    ZA::UIA::EventTarget* GetEventTarget() override { return this; }

    void SetFormManager(FormManager* manager, bool owns) override {
        ManagerContainer::SetFormManager(manager, owns);
        // A manager that already has a container is not taken over.
        if (manager && !manager->GetManagerContainer()) manager->SetManagerContainer(this);
    }

    // Without a size the window takes that of its forms.
    void Create(const ZA::UIA::WindowParams& params) {
        using ZA::UIA::WindowParams;
        WindowParams complete = params;
        if (!(complete.flags & WindowParams::kParent) && mParentContainer) {
            complete.parent = mParentContainer->GetWindow();
            complete.flags |= WindowParams::kParent;
        }
        // The extent of the forms is that of the content, hence kClientSize beside kSize.
        if (!(complete.flags & WindowParams::kSize)) {
            const auto extent = mFormManager->GetFormsExtent();
            complete.rect.SetWidth(extent.width);
            complete.rect.SetHeight(extent.height);
            complete.flags |= WindowParams::kSize | WindowParams::kClientSize;
        }
        W::Create(complete);
    }

    bool HandleEvent(int event, void* data) override {
        const bool handled = W::HandleEvent(event, data);
        switch (event) {
            case ZA::UIA::kWindowCreated:
                mFormManager->Paint(false);
                mTimer = W::StartTimer(0, kTimerOrder);
                break;
            case ZA::UIA::kWindowDestroyed:
                W::StopTimer(mTimer);
                mTimer = nullptr;
                break;
            case ZA::UIA::kPaint:
                mFormManager->ShowBackBuffer(static_cast<ZA::UIA::PaintEventData*>(data)->context);
                // Painting ends here; the form manager gets no kPaint through its HandleEvent.
                return true;
        }
        // The manager stands first in the expression so that it sees the event even when W has
        // handled it.
        return mFormManager->HandleEvent(event, data) || handled;
    }

private:
    static constexpr int32_t kTimerOrder = -10;  // after the program's own timers

    ZA::UIA::TimerEntry* mTimer = nullptr;
};

}  // namespace ZA::PVX
