/*
 * Runs an application module and its main window on a display in memory, so that windows can be
 * tested without a desktop. A test scripts input on the display, lets it settle, and then reads
 * what App and Recorder have written down. Both record an event first and then pass it to their
 * base class, apart from those that Recorder answers itself. The display has to be there before
 * the first window and until the last one is gone.
 */
#pragma once
#include <algorithm>
#include <string>
#include <vector>

#include "uia/AppModule.h"
#include "uia/Application.h"
#include "uia/Events.h"
#include "uia/MDIFrameWindow.h"
#include "uia/display/memory/MemoryDisplay.h"

// A program with a screen in memory, for tests of windows:
//
//     TestProgram program;
//     program.OpenMainWindow();
//     program.display.Click({100, 100});
//     program.display.Settle();
struct TestProgram : ZA::UIA::AppModule {
    struct App : ZA::UIA::Application {
        std::vector<int> events;
        std::vector<int32_t> commands;
        bool mayQuit = true;

        bool HandleEvent(int event, void* data) override {
            events.push_back(event);
            // The type behind data depends on the event, so it is cast only once the event is
            // known.
            if (event == ZA::UIA::kCommand) commands.push_back(static_cast<ZA::UIA::CommandEventData*>(data)->command);
            if (event == ZA::UIA::kQueryQuit) static_cast<ZA::UIA::QueryEventData*>(data)->allowed = mayQuit;
            return Application::HandleEvent(event, data);
        }
    };

    explicit TestProgram(int32_t width = 1280, int32_t height = 800)
        : display(platform::MemoryDisplay::Install(width, height)), app(*new App) {
        SetApplication(&app);
    }
    ~TestProgram() override {
        // The frame's window lives on the display, so it goes first and the display last.
        frame.Destroy();
        DeleteApplication();
        platform::MemoryDisplay::Remove();
    }

    // Fills the screen. A menu set before becomes its menu bar.
    void OpenMainWindow() {
        ZA::UIA::WindowParams params;
        params.flags |= ZA::UIA::WindowParams::kSize | ZA::UIA::WindowParams::kPosition;
        const TRect area = display.GetWorkArea();
        const int32_t menuHeight = app.GetMainMenu().GetHandle() ? 28 : 0;
        // With a work area that ends at 800 and a menu set, the rectangle ends at 772, which
        // leaves room for the menu bar.
        params.rect = {0, 0, area.right, area.bottom - menuHeight};
        frame.Create(params);
        frame.Show(true);
        display.Settle();
    }

    // The application's own loop, until nothing is left to do.
    void Run() {
        // Scripted before the loop starts, since Run comes back only once the quit has been
        // posted.
        display.Then([] { platform::Desktop::Get().PostQuit(); });
        app.Run();
    }

    bool Init() override { return true; }
    void Deinit(bool) override {}

    platform::MemoryDisplay& display;
    App& app;
    ZA::UIA::MDIFrameWindow frame;
};

// A window that keeps what it is told.
template <class Window>
struct Recorder : Window {
    bool HandleEvent(int event, void* data) override {
        using namespace ZA::UIA;
        // Answered before anything is recorded, so kTakesText doesn't appear in events and Count
        // gives 0 for it.
        if (event == kTakesText) return true;
        events.push_back(event);
        // The records are copies, so they stay valid when the sender's data is gone.
        if (event == kMouseButton) buttons.push_back(*static_cast<MouseButtonEventData*>(data));
        if (event == kMouseMove || event == kMouseWheel) moves.push_back(*static_cast<MouseEventData*>(data));
        if (event == kKeyDown) keys.push_back(*static_cast<KeyEventData*>(data));
        if (event == kChar) text += char(static_cast<CharEventData*>(data)->character);
        // Written before the base class sees the event, so that it finds the test's answer there.
        if (event == kQueryClose) static_cast<QueryEventData*>(data)->allowed = mayClose;
        // Such an event is recorded like the others, but the base class doesn't get it.
        if (std::find(handled.begin(), handled.end(), event) != handled.end()) return true;
        return Window::HandleEvent(event, data);
    }
    int32_t Count(int event) const { return int32_t(std::count(events.begin(), events.end(), event)); }

    std::vector<int> events;
    std::vector<ZA::UIA::MouseButtonEventData> buttons;
    std::vector<ZA::UIA::MouseEventData> moves;
    std::vector<ZA::UIA::KeyEventData> keys;
    std::string text;
    std::vector<int> handled;  // events that it answers with true
    bool mayClose = true;
};
