#pragma once
#include "uia/display/Desktop.h"

namespace platform {

// A frame under the pressed pointer: it is moved, sized, or one of its buttons is held.
class FrameDrag final : public InputGrab {
public:
    void Start(SystemWindow& window, const SystemWindow::Hit& hit, TPoint pointer);
    void Forget(const SystemWindow& window);

    void OnPointer(const InputEvent& event) override;
    void OnKey(const InputEvent& event) override;
    void OnCancelled() override;

private:
    void Drag(TPoint pointer);
    void Finish();
    static void RunButton(SystemWindow& pressed, SystemWindow::Part part);

    SystemWindow* mWindow = nullptr;
    SystemWindow::Hit mHit;
    TPoint mStart;
    TRect mRect;
};

}  // namespace platform
