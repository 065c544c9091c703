/*
 * Brings messages from the desktop to the windows, turns keys into events and commands, and runs
 * all timers off a single desktop timer. Run fetches a message, and Deliver offers it to
 * PreTranslate before dispatching it. Events enter by SendEvent, which goes on to RouteEvent and
 * HandleEvent. An allowed quit command sets mQuit, which Run looks at after each delivery. The
 * desktop timer starts with the first entry in mTimers and stops with the last.
 */
#include "uia/Application.h"

#include <algorithm>
#include <cctype>
#include <new>
#include <vector>

#include "gp/Messages.h"
#include "gp/VolumeManager.h"
#include "platform/Drives.h"
#include "uia/CommandLine.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"
#include "uia/TranslateKey.h"
#include "uia/WindowBase.h"
#include "uia/display/Desktop.h"
#include "uia/display/MdiClient.h"

namespace ZA::UIA {

using platform::Desktop;
using platform::Message;
using platform::MessageKind;

namespace {

// Includes the program's name at index 0; one list for the whole process.
std::vector<std::string> arguments;

bool IsMouseEnd(const Message& message) {
    return message.kind == MessageKind::kMouseMove ||
           (message.kind == MessageKind::kMouseButton && message.action == platform::MouseAction::kRelease);
}

}  // namespace

Application::~Application() {
    // The timer's callback holds this object and must not outlive it.
    if (!mTimers.empty()) Desktop::Get().SetTimer(0, {});
}

bool Application::SendEvent(int event, void* data) {
    try {
        // An event that runs out of memory counts as not handled; other exceptions pass through to
        // the caller.
        return RouteEvent(event, data, &mMainWindow);
    } catch (const std::bad_alloc&) {
        ReportOutOfMemory("Cannot process GUI event!");
        return false;
    }
}

bool Application::RouteEvent(int event, void* data, WindowBase** /*window*/) { return HandleEvent(event, data); }

bool Application::HandleEvent(int event, void* data) {
    // The event is compared first, because data points to a CommandEventData only for a command.
    if (event != kCommand || static_cast<CommandEventData*>(data)->command != kCommandQuit) return false;
    // The answer comes back in the query. When quitting isn't allowed, the program goes on, but
    // the command still counts as handled.
    QueryEventData query{1};
    HandleEvent(kQueryQuit, &query);
    if (query.allowed) {
        if (mMainWindow) mMainWindow->Destroy();
        mQuit = true;
    }
    return true;
}

void Application::ExitInstance(bool /*initResult*/) {
    mAccelerators.clear();
    if (!mTimers.empty()) Desktop::Get().SetTimer(0, {});
}

// --- The message loop

void Application::Run() {
    Desktop& desktop = Desktop::Get();
    Message message;
    while (desktop.GetMessage(message)) {
        Deliver(message);
        // Leaves by way of GetMessage, not from the middle of the loop; the message that led to
        // quitting has been fully delivered by now.
        if (mQuit) desktop.PostQuit();
    }
    desktop.ClearQuit();
}

void Application::Deliver(Message& message) {
    // Lives until the delivery is over, as FollowDrag still looks at the message's window after
    // the dispatch.
    const Desktop::Hold hold;
    // Taken as delivered unless PreTranslate says otherwise, which it does just for mouse moves
    // and releases during a drag. If it is still false after the dispatch, no window of the
    // program took the message.
    mDelivered = true;
    if (!PreTranslate(message)) Desktop::Get().Dispatch(message);
    if (IsDragTracking() && !mDelivered) FollowDrag(message);
}

bool Application::PreTranslate(const Message& message) {
    const WindowHandle main = mMainWindow ? mMainWindow->GetHwnd() : nullptr;
    platform::MdiClient* const documents = main ? main->mMdiClient : nullptr;
    // Without a document area there are no shortcuts handled here, and mDelivered stays true, so
    // no drag is followed either.
    if (!documents) return false;
    if (documents->HandleKey(message)) return true;
    if (IsDragTracking() && IsMouseEnd(message)) mDelivered = false;  // until a window takes it
    // Just the first press of a key, and just when it goes to the document area itself.
    if (message.kind != MessageKind::kKeyDown || message.window != documents->GetWindow() || message.repeated)
        return false;
    // Without a document the keys reach nobody who would pass them on or look for shortcuts.
    const TranslatedKey key = TranslateKey(message);
    if (key.code == uint32_t(kKeyNone)) return false;
    KeyEventData press{key.code, key.physicalKey, 1};
    // The key event has precedence: a shortcut is looked up only if nobody took the key.
    if (SendEvent(kKeyDown, &press)) return true;
    const int32_t command = FindAccelerator(key.code);
    CommandEventData data{command};
    // 0 means that no menu item has this key; the message then goes on to be dispatched.
    return command > 0 && SendEvent(kCommand, &data);
}

// A drag that has left the program's own windows.
void Application::FollowDrag(const Message& message) {
    // No button is down any more, so the release went unseen and the drag ends here.
    if (message.kind == MessageKind::kMouseMove && GetMouseButtons() == 0) {
        EndDrag();
        return;
    }
    const WindowHandle main = mMainWindow ? mMainWindow->GetHwnd() : nullptr;
    // A window that is gone can't convert coordinates, and the main window needs no second copy of
    // its own message.
    if (!main || !message.window || message.window->IsDestroyed() || message.window == main) return;
    // From the client area of one window to that of the other by way of the screen: (10, 20) in a
    // window at (500, 300) is (510, 320) on the screen, and (410, 220) in a main window at (100,
    // 100).
    const TPoint point = main->ScreenToClient(message.window->ClientToScreen({message.x, message.y}));
    Message passed = message;
    passed.x = point.x;
    passed.y = point.y;
    main->Send(passed);
}

void Application::SetMainWindow(WindowBase* window) { mMainWindow = window; }

void Application::ForgetWindow(const WindowBase* window) {
    // Called for other windows too, which change nothing.
    if (mMainWindow != window) return;
    mMainWindow = nullptr;
    mMainMenu = HMenu();  // it went with the window
}

// --- Keys

void Application::SetMainMenu(const HMenu& menu) {
    mMainMenu = HMenu(menu.GetHandle());
    // The shortcuts of the previous menu must not outlast it.
    mAccelerators.clear();
    std::vector<MenuHandle> menus{menu.GetHandle()};
    // The list grows while it is walked, so it needs an index: push_back may move the elements and
    // would invalidate an iterator.
    for (size_t i = 0; i < menus.size(); ++i) {
        if (!menus[i]) continue;
        for (const auto& item : menus[i]->items) {
            if (item.submenu) {
                menus.push_back(item.submenu.get());
            } else if (item.IsCommand() && !item.newColumn && item.data != 0) {
                // Menus are read level by level, and a later item with the same key replaces an
                // earlier one, so a submenu wins over the menu above it.
                mAccelerators[item.data] = item.id;
            }
        }
    }
}

int32_t Application::FindAccelerator(uint32_t keyCode) const {
    // Bits 16 to 23 don't count: 0x01020041 is looked up as 0x01000041. An item's key is found
    // only if it has these bits clear.
    const auto found = mAccelerators.find(keyCode & 0xff00ffff);
    return found == mAccelerators.end() ? 0 : found->second;
}

uint32_t Application::GetModifierKeys() {
    const uint32_t down = Desktop::Get().GetDisplay().GetModifiers();
    uint32_t keys = 0;
    if (down & platform::kShiftDown) keys |= kShift;
    if (down & platform::kCtrlDown) keys |= kCtrl;
    if (down & platform::kAltDown) keys |= kAlt;
    // Reported only together with another modifier; alone it gives 0.
    if (keys != 0 && down & platform::kSuperDown) keys |= kWindowsKey;
    return keys;
}

uint32_t Application::GetMouseButtons() {
    const uint32_t down = Desktop::Get().GetDisplay().GetButtons();
    // The bits add up: left and right together give 3.
    uint32_t buttons = 0;
    if (down & platform::kLeftPointerButton) buttons |= 1;
    if (down & platform::kRightPointerButton) buttons |= 2;
    if (down & platform::kMiddlePointerButton) buttons |= 4;
    return buttons;
}

// --- The command line

void Application::SetArguments(int count, const char* const* given) { arguments.assign(given, given + count); }

bool Application::ParseCommandLine(CommandLine& handler) const {
    // Paths start with a slash here, so it marks only the options that are written that way.
    const auto isOption = [](const std::string& text) {
        if (text.starts_with('-')) return true;
        // A text without a slash leaves an empty word, which matches nothing. "/p" is thus an
        // option and "/home/p" a path.
        std::string word = text.substr(text.starts_with('/') ? 1 : text.size());
        std::transform(word.begin(), word.end(), word.begin(), [](char c) { return char(std::tolower(uint8_t(c))); });
        const char* const known[] = {"register", "regserver", "unregister", "unregserver", "p", "pt"};
        return std::find(std::begin(known), std::end(known), word) != std::end(known);
    };
    // Stays true when there are no arguments.
    bool result = true;
    // Starts at 1 to pass over the program's name.
    for (size_t i = 1; i < arguments.size(); ++i) {
        const bool option = isOption(arguments[i]);
        // Adding the flag skips exactly one leading character of an option, so "--p" arrives as
        // "-p". The last argument tells the handler that no more tokens follow.
        result = handler.HandleToken(arguments[i].c_str() + option, option, i + 1 == arguments.size());
    }
    return result;
}

// --- Timers

TimerEntry* Application::AddTimer(EventTarget* target, int32_t period, int32_t orderKey) {
    if (period <= 0) period = kTickPeriod;
    // The first timer starts the desktop's one, which all later ones share.
    if (mTimers.empty()) Desktop::Get().SetTimer(kTickPeriod, [this] { OnTimerTick(); });
    // Sorted by falling order key, and behind those with an equal key: a new 3 in 5, 3, 1 goes
    // between 3 and 1.
    const auto before = std::find_if(mTimers.begin(), mTimers.end(),
                                     [&](const TimerEntry& entry) { return entry.orderKey < orderKey; });
    // List elements don't move, so the pointer holds until the timer is removed.
    return &*mTimers.insert(before, {period, period, orderKey, target});
}

void Application::RemoveTimer(TimerEntry* timer) {
    // Marked first and freed as soon as no tick is under way; the caller must not use the pointer
    // again.
    timer->removed = true;
    FreeRemovedTimers();
}

void Application::RemoveTimersOf(const EventTarget* target) {
    // The |= keeps the marks of timers that are already waiting to be freed.
    for (TimerEntry& entry : mTimers) entry.removed |= entry.target == target;
    FreeRemovedTimers();
}

// A tick under way still walks the list, maybe several, one inside a dialog that another one has opened.
void Application::FreeRemovedTimers() {
    if (mTickDepth > 0 || mTimers.empty()) return;
    mTimers.remove_if([](const TimerEntry& entry) { return entry.removed; });
    if (mTimers.empty()) Desktop::Get().SetTimer(0, {});
}

void Application::OnTimerTick() {
    struct Depth {
        explicit Depth(Application& application) : mApplication(application) { ++application.mTickDepth; }
        // Runs on an exception as well, so the depth can't stay raised and block the freeing for
        // good.
        ~Depth() {
            --mApplication.mTickDepth;
            mApplication.FreeRemovedTimers();
        }
        Application& mApplication;
    } depth(*this);
    for (TimerEntry& entry : mTimers) {
        if (entry.removed) continue;
        entry.remaining -= kTickPeriod;
        if (entry.remaining > 0) continue;
        const int32_t late = -entry.remaining;
        // Set before the event goes out, so that a tick nested in its handler counts from a full
        // period and doesn't fire this timer again at once.
        entry.remaining = entry.period;
        if (2 * late > kTickPeriod) continue;
        TimerEventData data{&entry, entry.period};
        // The handler may remove this or any other timer; the raised depth keeps the entries in
        // the list until the walk is over.
        entry.target->SendEvent(kTimer, &data);
    }

    constexpr int32_t kTicksPerLook = 25;
    // Drives are looked at on every 25th tick only, and so just while some timer is running.
    if (++mTicks % kTicksPerLook != 0) return;
    platform::DriveChange change;
    // Takes all waiting changes in one go, each reported separately.
    while (platform::NextDriveChange(change)) {
        GP::DriveEntry drive;
        // The letter D gives the root "D:".
        drive.mRoot = std::string(1, change.letter) + ":";
        drive.mLetter = change.letter;
        OnVolumesChanged(change.removed ? GP::VolumeManagerListener::kRemoved : GP::VolumeManagerListener::kArrived,
                         drive);
    }
}

}  // namespace ZA::UIA
