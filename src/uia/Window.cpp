/*
 * Ties timers to their window: the application keeps them, with the window as target, and the
 * destructor removes them. Without an application no timer starts.
 */
#include "uia/Window.h"

#include "uia/Application.h"

namespace ZA::UIA {

Window::~Window() {
    if (Application* const application = GetApplication()) application->RemoveTimersOf(this);
}

TimerEntry* Window::StartTimer(int32_t period, int32_t orderKey) {
    Application* const application = GetApplication();
    return application ? application->AddTimer(this, period, orderKey) : nullptr;
}

void Window::StopTimer(TimerEntry* timer) {
    Application* const application = GetApplication();
    // Reads the timer's target, so a timer that isn't null must still exist.
    if (application && timer && timer->target == this) application->RemoveTimer(timer);
}

}  // namespace ZA::UIA
