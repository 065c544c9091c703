#pragma once
#include <cstdint>
#include <list>
#include <map>
#include <string>

#include "uia/EventTarget.h"
#include "uia/HMenu.h"
#include "uia/Handles.h"

namespace platform {
struct Message;
}

namespace ZA::UIA {

class AppModule;
class CommandLine;
class WindowBase;
struct KeyEventData;

struct TimerEntry {
    int32_t period;  // milliseconds
    int32_t remaining;
    int32_t orderKey;
    EventTarget* target;
    bool removed = false;
};

// The root of all events: runs the message loop, the timers and the shortcuts, and gets what no window handled.
class Application : public EventTarget {
public:
    Application() = default;
    Application(const Application&) = delete;
    Application& operator=(const Application&) = delete;
    ~Application() override;

    bool SendEvent(int event, void* data) override;
    bool HandleEvent(int event, void* data) override;
    virtual bool InitInstance() { return true; }
    virtual void ExitInstance(bool initResult);
    // Every key that goes up, also while a menu, a dialog or a text field has the keyboard.
    virtual void OnKeyReleased(const KeyEventData& /*key*/) {}
    virtual void PreShellOpen(std::string& /*target*/, int32_t /*kind*/) {}

    // window: on whose behalf the event comes.
    virtual bool RouteEvent(int event, void* data, WindowBase** window);
    bool RouteEventTo(int event, void* data, WindowBase** window) { return RouteEvent(event, data, window); }

    void Run();
    void Deliver(platform::Message& message);  // one turn of the loop
    void Quit() { mQuit = true; }

    void SetTitle(const char* title) { mTitle = title ? title : ""; }
    const std::string& GetTitle() const { return mTitle; }
    void SetMainWindow(WindowBase* window);
    WindowBase* GetMainWindow() const { return mMainWindow; }
    HMenu GetMainMenu() const { return mMainMenu; }
    void SetMainMenu(const HMenu& menu);  // with the shortcuts of its items
    void SetAccelerator(uint32_t code, int32_t command) { mAccelerators[code] = command; }
    int32_t FindAccelerator(uint32_t keyCode) const;  // 0 when there is none

    static uint32_t GetModifierKeys();
    static uint32_t GetMouseButtons();  // bit 0 left, 1 right, 2 middle

    // Arguments are those of main. False when the handler refused the last one.
    bool ParseCommandLine(CommandLine& handler) const;
    static void SetArguments(int count, const char* const* arguments);

    // The target gets event kTimer once per period (0: every tick); larger keys first. Ticks may add and remove timers.
    TimerEntry* AddTimer(EventTarget* target, int32_t period, int32_t orderKey);
    void RemoveTimer(TimerEntry* timer);
    void RemoveTimersOf(const EventTarget* target);
    void OnTimerTick();

    AppModule* GetModule() const { return mModule; }
    void SetModule(AppModule* module) { mModule = module; }
    void ForgetWindow(const WindowBase* window);
    void MarkDelivered() { mDelivered = true; }  // a window has taken the mouse message of a drag

    static constexpr int32_t kTickPeriod = 40;  // milliseconds

    // Set while a control edits text; the program then leaves the keys alone.
    bool keyboardCapture = false;

private:
    bool PreTranslate(const platform::Message& message);
    void FollowDrag(const platform::Message& message);
    void FreeRemovedTimers();

    AppModule* mModule = nullptr;
    std::string mTitle;
    WindowBase* mMainWindow = nullptr;
    bool mQuit = false;
    bool mDelivered = true;
    HMenu mMainMenu;
    std::map<uint32_t, int32_t> mAccelerators;
    std::list<TimerEntry> mTimers;
    int32_t mTickDepth = 0;
    int32_t mTicks = 0;
};

Application* GetApplication();  // null when there is none

}  // namespace ZA::UIA
