/*
 * Passes the main window's close query to the application as a quit query and copies the answer
 * back, quits when the window is destroyed, and routes drag events to the application.
 */
#include "uia/MainWindow.h"

#include "uia/Application.h"
#include "uia/Events.h"

namespace ZA::UIA {

bool MainWindow::HandleEvent(int event, void* data) {
    Application* const application = GetApplication();
    if (!application) return false;
    WindowBase* window = this;
    if (event == kQueryClose) {
        // It starts as allowed, so a handler has to refuse.
        QueryEventData query{1};
        application->RouteEventTo(kQueryQuit, &query, &window);
        static_cast<QueryEventData*>(data)->allowed = query.allowed;
        return true;
    }
    if (event == kWindowDestroyed) application->Quit();
    return event >= kDragFirst && event <= kDragLast && application->RouteEventTo(event, data, &window);
}

}  // namespace ZA::UIA
