#include "uia/display/sdl/SdlDisplay.h"

#include <SDL.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <stdexcept>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include "platform/Text.h"
#include "uia/display/sdl/SdlKeys.h"
#include "uia/display/sdl/SharedClipboard.h"
#include "uia/display/sdl/XServer.h"

extern char** environ;

namespace platform {

using ZA::UIA::Picture;

namespace {

class SdlDisplay;

// How many of the screen's pixels one of the program's takes, each way. Nothing outside this file knows.
class Scale {
public:
    static Scale OfDesktop() {
        constexpr int32_t kPlainDots = 96, kLargest = 8;
        constexpr int32_t kRoundingUp = 24;  // from 168 on it is 2; at 144 a usual screen would be too small for that
        const char* const chosen = std::getenv("GDK_SCALE");
        const int32_t factor = chosen ? std::atoi(chosen) : (xserver::GetDotsPerInch() + kRoundingUp) / kPlainDots;
        return {std::clamp(factor, 1, kLargest)};
    }

    int32_t Up(int32_t own) const { return own * factor; }
    int32_t Down(int32_t real) const { return (real < 0 ? real - factor + 1 : real) / factor; }
    TPoint Down(int32_t x, int32_t y) const { return {Down(x), Down(y)}; }

    // Each pixel of the rectangle becomes a square of the surface, which has the picture's kind of pixels.
    void Enlarge(const Picture& picture, const TRect& rect, SDL_Surface& surface) const {
        const int32_t left = Up(rect.left), right = std::min(Up(rect.right), surface.w);
        if (left >= right) return;
        for (int32_t y = Up(rect.top); y < std::min(Up(rect.bottom), surface.h); ++y) {
            uint8_t* const line = static_cast<uint8_t*>(surface.pixels) + ptrdiff_t(y) * surface.pitch;
            uint32_t* const to = reinterpret_cast<uint32_t*>(line);
            if (y % factor != 0) {
                std::memcpy(to + left, line - surface.pitch + left * 4, size_t(right - left) * 4);
                continue;
            }
            const uint32_t* from = picture.GetRow(y / factor) + rect.left;
            for (int32_t x = left; x < right; x += factor) std::fill(to + x, to + std::min(x + factor, right), *from++);
        }
    }

    int32_t factor = 1;
};

std::atomic<bool> sIsToldToEnd = false, sIsAsking = false, sIsPressed = false;
constexpr int kEndSignals[] = {SIGTERM, SIGINT, SIGHUP};

// The first of them asks the user, a second one meanwhile ends the process. Hanging up doesn't count for that: a
// terminal that is closed often does it twice, and a session that ends together with SIGTERM.
void OnEndSignal(int number) {
    if (!sIsAsking.exchange(true)) sIsToldToEnd = true;
    if (number == SIGHUP || !sIsPressed.exchange(true)) return;
    signal(number, SIG_DFL);
    raise(number);
}

// When the keyboard moves from one of our windows to another, SDL takes every key for let go. A held one would end its
// note, so we take that back: right after this event SDL asks the X server, and reports those that have gone up.
int KeepHeldKeys(void*, SDL_Event* news) {
    const auto takeBack = [](void*, SDL_Event* event) {
        if (event->type != SDL_KEYUP) return 1;
        const SDL_Scancode key = event->key.keysym.scancode;
        if (key >= SDL_SCANCODE_LCTRL) return 1;  // SDL looks for Ctrl and the like itself
        const_cast<uint8_t*>(SDL_GetKeyboardState(nullptr))[key] = SDL_PRESSED;
        return 0;
    };
    if (news->type != SDL_WINDOWEVENT || news->window.event != SDL_WINDOWEVENT_FOCUS_GAINED) return 1;
    SDL_FilterEvents(takeBack, nullptr);
    return 1;
}

bool sTakesText = true;                       // as SDL begins, also with each window that gets the keyboard
constexpr uint32_t kWritten = SDL_USEREVENT;  // SDL_TEXTINPUT, which SDL would drop when it is disabled

// A busy program reads late what hands did in time. SDL would stamp it with now, and take repeats of a key that has
// gone up meanwhile for a press; the server's own event, which it shows first, knows better.
// After that SDL asks the desktop's input method, if texts are enabled. For a note it needn't: that may take long, and
// would keep accents for itself. What the key writes by itself is always told, since a field may be about to open.
int CorrectEvent(void*, SDL_Event* news) {
    static xserver::Origin origin;
    switch (news->type) {
        case SDL_SYSWMEVENT:
            origin = xserver::FindOrigin(*news->syswm.msg);
            SDL_EventState(SDL_TEXTINPUT, sTakesText || origin.isComposed ? SDL_ENABLE : SDL_DISABLE);
            return 0;
        case SDL_KEYDOWN:
            SDL_EventState(SDL_TEXTINPUT, SDL_ENABLE);
            news->key.repeat |= std::exchange(origin, {}).isHeldOver;
            return 1;
        case SDL_TEXTINPUT: news->type = kWritten; return 1;
        case SDL_MOUSEMOTION:
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP: news->common.timestamp -= std::exchange(origin, {}).age; return 1;
        default: return 1;
    }
}

class SdlWindow final : public NativeWindow {
public:
    SdlWindow(SdlDisplay& display, uint32_t style, const TRect& rect, bool placed, NativeWindow* owner);
    ~SdlWindow() override;

    void Show(bool visible) override {
        if (visible) {
            SDL_ShowWindow(mWindow);
        } else {
            SDL_HideWindow(mWindow);
        }
    }
    // At first the desktop puts its frame where the pixels belong. Left so, the window would creep down with every
    // start that brings its place back.
    void CorrectPlace();
    void SetRect(const TRect& rect) override {
        const TRect before = GetRect();
        if (before.GetTopLeft() != rect.GetTopLeft())
            SDL_SetWindowPosition(mWindow, mScale.Up(rect.left), mScale.Up(rect.top));
        if (before.GetWidth() != rect.GetWidth() || before.GetHeight() != rect.GetHeight()) {
            SDL_SetWindowSize(mWindow, mScale.Up(rect.GetWidth()), mScale.Up(rect.GetHeight()));
        }
    }
    TRect GetRect() const override {
        int left, top, width, height;
        SDL_GetWindowPosition(mWindow, &left, &top);
        SDL_GetWindowSize(mWindow, &width, &height);
        TRect rect = {mScale.Down(left), mScale.Down(top), 0, 0};
        rect.SetWidth(mScale.Down(width + mScale.factor - 1));  // a part of a pixel at the edge is drawn too
        rect.SetHeight(mScale.Down(height + mScale.factor - 1));
        return rect;
    }
    void SetState(WindowState state) override {
        // The desktop doesn't move a maximised window, but SDL would believe so, and every click would be off.
        if (state == WindowState::kMaximized) mIsToBePlaced = false;
        switch (state) {
            case WindowState::kNormal: SDL_RestoreWindow(mWindow); break;
            case WindowState::kMinimized: SDL_MinimizeWindow(mWindow); break;
            case WindowState::kMaximized: SDL_MaximizeWindow(mWindow); break;
        }
    }
    // SDL forgets that a window is maximised when it comes back from being minimised.
    WindowState GetState() const {
        const uint32_t flags = SDL_GetWindowFlags(mWindow);
        if (flags & SDL_WINDOW_MINIMIZED) return WindowState::kMinimized;
        const bool isMaximized = flags & SDL_WINDOW_MAXIMIZED || xserver::IsMaximized(mWindow);
        return isMaximized ? WindowState::kMaximized : WindowState::kNormal;
    }
    // The desktop takes no title with bytes that are no UTF-8, as names of files may have.
    void SetTitle(const std::string& title) override {
        std::string utf8;
        for (size_t i = 0, next; i < title.size(); i = next) {
            next = NextLetter(title, i);
            const std::string letter = title.substr(i, next - i);
            utf8 += ToUtf8(ReadEscape(letter).code == kReplacementSign ? EscapeCharacter(kReplacementSign) : letter);
        }
        SDL_SetWindowTitle(mWindow, utf8.c_str());
    }
    void SetIcon(const Picture& icon) override {
        SDL_Surface* const surface = SDL_CreateRGBSurfaceWithFormatFrom(icon.pixels, icon.width, icon.height, 32,
                                                                        icon.width * 4, SDL_PIXELFORMAT_ARGB8888);
        SDL_SetWindowIcon(mWindow, surface);
        SDL_FreeSurface(surface);
    }
    void SetMinimumSize(int32_t width, int32_t height) override {
        SDL_SetWindowMinimumSize(mWindow, mScale.Up(width), mScale.Up(height));
    }
    void Activate() override {
        SDL_RaiseWindow(mWindow);
        SDL_SetWindowInputFocus(mWindow);  // where no window manager does it
    }

    // The window's own memory where its pixels are like ours, as they nearly always are.
    Picture& GetCanvas() override {
        SDL_Surface* const surface = SDL_GetWindowSurface(mWindow);
        mIsDirect = mScale.factor == 1 && HasOurPixels(surface) && surface->pitch == surface->w * 4;
        if (mIsDirect) {
            if (surface->pixels != mCanvas.pixels || surface->w != mCanvas.width || surface->h != mCanvas.height) {
                mCanvas.Wrap(static_cast<uint32_t*>(surface->pixels), surface->w, surface->h);
            }
        } else {
            const TRect rect = GetRect();
            if (rect.GetWidth() != mCanvas.width || rect.GetHeight() != mCanvas.height)
                mCanvas.Resize(rect.GetWidth(), rect.GetHeight(), true);
        }
        return mCanvas;
    }
    void Present(const std::vector<TRect>& changed) override {
        SDL_Surface* const surface = SDL_GetWindowSurface(mWindow);
        if (!surface) return;
        mChanged.clear();
        for (const TRect& rect : changed) {
            SDL_Rect from = {rect.left, rect.top, rect.GetWidth(), rect.GetHeight()};
            SDL_Rect to = {mScale.Up(from.x), mScale.Up(from.y), mScale.Up(from.w), mScale.Up(from.h)};
            mChanged.push_back(to);
            if (mIsDirect) continue;
            if (HasOurPixels(surface)) {
                mScale.Enlarge(mCanvas, rect, *surface);
                continue;
            }
            SDL_Surface* const own = SDL_CreateRGBSurfaceWithFormatFrom(mCanvas.pixels, mCanvas.width, mCanvas.height,
                                                                        32, mCanvas.width * 4, SDL_PIXELFORMAT_RGB888);
            SDL_BlitScaled(own, &from, surface, &to);
            SDL_FreeSurface(own);
        }
        SDL_UpdateWindowSurfaceRects(mWindow, mChanged.data(), int(mChanged.size()));
    }

    SDL_Window* GetSdl() const { return mWindow; }

private:
    static bool HasOurPixels(const SDL_Surface* surface) {
        const uint32_t format = surface ? surface->format->format : 0;
        return format == SDL_PIXELFORMAT_RGB888 || format == SDL_PIXELFORMAT_ARGB8888;
    }

    SdlDisplay& mDisplay;
    Scale mScale;
    SDL_Window* mWindow;
    Picture mCanvas;
    bool mIsDirect = false;
    bool mIsToBePlaced;
    TPoint mPlace;
    std::vector<SDL_Rect> mChanged;
};

class SdlDisplay final : public Display {
public:
    SdlDisplay() {
        SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
        SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
        SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
        SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
        SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
        SDL_SetHint(SDL_HINT_APP_NAME, "Kalvoro");
        setenv("SDL_VIDEO_X11_WMCLASS", "kalvoro", 0);
        if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
            throw std::runtime_error(std::string("There is no screen to show the program on: ") + SDL_GetError());
        }
        const std::string_view driver = SDL_GetCurrentVideoDriver();
        if (driver != "x11" && driver != "wayland" && !std::getenv("SDL_VIDEODRIVER")) {
            SDL_QuitSubSystem(SDL_INIT_VIDEO);  // it would draw where nobody looks
            throw std::runtime_error("There is no screen to show the program on: no desktop answers.");
        }
        mIsWayland = driver == "wayland";
        // Straight into shared memory, without a frame of delay; Wayland has no other way than through its textures.
        if (!mIsWayland) SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
        xserver::CatchErrors();
        mScale = Scale::OfDesktop();
        for (const int number : kEndSignals) {
            if (signal(number, OnEndSignal) == SIG_IGN) signal(number, SIG_IGN);  // as whoever started us wants it
        }
        SDL_SetEventFilter(CorrectEvent, nullptr);
        if (!mIsWayland) {
            SDL_AddEventWatch(KeepHeldKeys, nullptr);
            SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
        }
        SDL_EventState(SDL_DROPTEXT, SDL_DISABLE);
    }
    ~SdlDisplay() override {
        for (const int number : kEndSignals) signal(number, SIG_DFL);
        for (SDL_Cursor* cursor : mSystemCursors) {
            if (cursor) SDL_FreeCursor(cursor);
        }
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }

    std::unique_ptr<NativeWindow> MakeWindow(uint32_t style, const TRect& rect, bool placed,
                                             NativeWindow* owner) override {
        return std::make_unique<SdlWindow>(*this, style, rect, placed, owner);
    }

    bool NextEvent(InputEvent& event, int32_t timeout) override {
        SDL_Event sdl;
        if (!mText.empty()) {
            event = {};
            event.kind = InputKind::kText;
            event.character = uint8_t(mText.front());
            mText.erase(0, 1);
            return true;
        }
        constexpr int64_t kLongestWait = 50;  // signals that other threads take, and SDL's own clocks, wake nobody
        const uint64_t end = SDL_GetTicks64() + uint64_t(std::max(timeout, 0));
        for (;;) {
            event = {};
            mDropModifiers = 0;
            if (sIsToldToEnd.exchange(false)) {
                event.kind = InputKind::kEndRequest;
                return true;
            }
            const int64_t left = timeout < 0 ? kLongestWait : int64_t(end - SDL_GetTicks64());
            if (TakeEvent(sdl, int32_t(std::min(left, kLongestWait)))) {
                if (Translate(sdl, event)) return true;
            } else if (left <= 0) {
                return false;
            }
        }
    }
    void OnEndRefused() override { sIsAsking = sIsPressed = false; }
    bool PlacesWindows() const override { return !mIsWayland; }
    uint32_t GetTime() override { return SDL_GetTicks(); }
    void SetTakesText(bool takes) override {
        if (takes == std::exchange(sTakesText, takes)) return;
        takes ? SDL_StartTextInput() : SDL_StopTextInput();  // either forgets an accent that waits for its letter
        SDL_EventState(SDL_TEXTINPUT, SDL_ENABLE);
    }

    std::vector<TRect> GetWorkAreas() override {
        std::vector<TRect> areas;
        for (int monitor = 0; monitor < std::max(1, SDL_GetNumVideoDisplays()); ++monitor) {
            SDL_Rect rect{0, 0, 1280, 800};
            SDL_GetDisplayUsableBounds(monitor, &rect);
            areas.push_back(
                {mScale.Down(rect.x), mScale.Down(rect.y), mScale.Down(rect.x + rect.w), mScale.Down(rect.y + rect.h)});
        }
        return areas;
    }
    bool GetPointer(TPoint& point) override {
        int x, y;
        SDL_GetGlobalMouseState(&x, &y);
        point = mScale.Down(x, y);
        return true;
    }
    // A button is down until its release is reported: a drag that ended earlier would miss its drop.
    uint32_t GetButtons() override {
        const uint32_t down = GetOwnButtons(SDL_GetGlobalMouseState(nullptr, nullptr));
        SDL_PumpEvents();
        if (!SDL_HasEvents(SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP)) mButtons &= down;  // others went up unseen
        return mButtons;
    }
    uint32_t GetModifiers() override {
        const int state = GetModState();
        const bool alt = state & KMOD_LALT || (state & KMOD_RALT && !mHasAltGr);
        uint32_t modifiers = mDropModifiers;
        if (state & KMOD_SHIFT) modifiers |= kShiftDown;
        if (state & KMOD_CTRL) modifiers |= kCtrlDown;
        if (alt) modifiers |= kAltDown;
        if (state & KMOD_GUI) modifiers |= kSuperDown;
        return modifiers;
    }

    void SetCursor(const Cursor* cursor) override {
        if (!cursor) cursor = GetSystemCursor(CursorShape::kArrow);
        if (cursor->shape != CursorShape::kPicture) {
            SDL_SetCursor(GetSystem(cursor->shape));
            return;
        }
        if (!cursor->native) {
            const Picture& picture = cursor->picture;
            SDL_Surface* const surface = SDL_CreateRGBSurfaceWithFormat(
                0, mScale.Up(picture.width), mScale.Up(picture.height), 32, SDL_PIXELFORMAT_ARGB8888);
            if (!surface) return;
            mScale.Enlarge(picture, {0, 0, picture.width, picture.height}, *surface);
            cursor->native = SDL_CreateColorCursor(surface, mScale.Up(cursor->hotSpot.x), mScale.Up(cursor->hotSpot.y));
            SDL_FreeSurface(surface);
        }
        if (cursor->native) SDL_SetCursor(static_cast<SDL_Cursor*>(cursor->native));
    }
    void ForgetCursor(const Cursor* cursor) override {
        if (cursor->native) SDL_FreeCursor(static_cast<SDL_Cursor*>(cursor->native));
        cursor->native = nullptr;
    }
    void CapturePointer(NativeWindow* window) override {
        mIsCaptured = window != nullptr;
        // SDL captures for the window that has the keyboard. For another one the pointer would seem to leave and come
        // back, and a control that holds it while it hovers would take it and let it go without end.
        const bool hasKeyboard = window && static_cast<SdlWindow*>(window)->GetSdl() == SDL_GetKeyboardFocus();
        SDL_CaptureMouse(hasKeyboard ? SDL_TRUE : SDL_FALSE);
    }

    bool SetClipboard(const std::string& format, const std::string& data) override {
        if (format != "text") return mBlocks.Set(format, data);
        mOwnChanges += SDL_SetClipboardText(data.c_str()) == 0;
        return true;
    }
    bool GetClipboard(const std::string& format, std::string& data) override {
        if (format != "text") return mBlocks.Get(format, data);
        if (!SDL_HasClipboardText()) return false;
        char* const text = SDL_GetClipboardText();
        data = text ? text : "";
        SDL_free(text);
        return true;
    }
    bool HasClipboard(const std::string& format) override {
        return format == "text" ? SDL_HasClipboardText() == SDL_TRUE : mBlocks.Has(format);
    }

    bool OpenExternally(const std::string& target) override {
        std::string program = "xdg-open";
        std::string argument = target;
        char* const arguments[] = {program.data(), argument.data(), nullptr};
        pid_t process;
        if (posix_spawnp(&process, program.c_str(), nullptr, nullptr, arguments, environ) != 0) return false;
        std::thread([process] { waitpid(process, nullptr, 0); }).detach();
        return true;
    }

    std::vector<SdlWindow*> mWindows;
    Scale mScale;

private:
    // Not by SDL's own waiting: that wakes itself through a second connection and one of our windows, which may be
    // gone when the server comes to it.
    bool TakeEvent(SDL_Event& sdl, int32_t wait) {
        const auto take = [&] { return SDL_PeepEvents(&sdl, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) == 1; };
        if (take()) return true;
        SDL_PumpEvents();
        if (take()) return true;
        if (wait > 0) xserver::Wait(mWindows.empty() ? nullptr : mWindows.front()->GetSdl(), wait);
        return false;
    }

    static int32_t GetOwnButtons(uint32_t sdl) {
        return (sdl & SDL_BUTTON_LMASK ? kLeftPointerButton : 0) | (sdl & SDL_BUTTON_RMASK ? kRightPointerButton : 0) |
               (sdl & SDL_BUTTON_MMASK ? kMiddlePointerButton : 0);
    }

    // SDL's own state runs ahead while keys wait in its queue: a busy program would take Ctrl+O for O.
    int GetModState() const { return SDL_HasEvents(SDL_KEYDOWN, SDL_KEYUP) ? mKeyModifiers : SDL_GetModState(); }

    // SDL calls the right Alt key Alt on every layout. It is AltGr when it makes a key write something else.
    void LookForAltGr(const SDL_Keysym& key) {
        SDL_Event next;
        if (!(key.mod & KMOD_RALT) || SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) != 1 ||
            next.type != kWritten)
            return;
        mHasAltGr = SDL_strcasecmp(next.text.text, SDL_GetKeyName(key.sym)) != 0;
    }

    SDL_Cursor* GetSystem(CursorShape shape) {
        constexpr SDL_SystemCursor kShapes[] = {
            SDL_SYSTEM_CURSOR_ARROW,    SDL_SYSTEM_CURSOR_CROSSHAIR, SDL_SYSTEM_CURSOR_HAND,
            SDL_SYSTEM_CURSOR_IBEAM,    SDL_SYSTEM_CURSOR_NO,        SDL_SYSTEM_CURSOR_SIZEALL,
            SDL_SYSTEM_CURSOR_SIZENESW, SDL_SYSTEM_CURSOR_SIZENS,    SDL_SYSTEM_CURSOR_SIZENWSE,
            SDL_SYSTEM_CURSOR_SIZEWE,   SDL_SYSTEM_CURSOR_ARROW,     SDL_SYSTEM_CURSOR_WAIT};
        SDL_Cursor*& cursor = mSystemCursors[size_t(shape)];
        if (!cursor) cursor = SDL_CreateSystemCursor(kShapes[size_t(shape)]);
        return cursor;
    }

    SdlWindow* Find(uint32_t id) const {
        SDL_Window* const sdl = SDL_GetWindowFromID(id);
        const auto found =
            std::find_if(mWindows.begin(), mWindows.end(), [&](const SdlWindow* w) { return w->GetSdl() == sdl; });
        return found == mWindows.end() ? nullptr : *found;
    }

    TPoint ToScreen(const SdlWindow& window, int32_t x, int32_t y) const {
        return window.GetRect().GetTopLeft() + mScale.Down(x, y);
    }

    bool TranslateWindow(const SDL_WindowEvent& sdl, InputEvent& event) {
        SdlWindow* const window = Find(sdl.windowID);
        if (!window) return false;
        window->CorrectPlace();
        event.window = window;
        event.rect = window->GetRect();
        event.state = int32_t(window->GetState());
        switch (sdl.event) {
            case SDL_WINDOWEVENT_MOVED: event.kind = InputKind::kMoved; return true;
            case SDL_WINDOWEVENT_SIZE_CHANGED:
            case SDL_WINDOWEVENT_MINIMIZED:
            case SDL_WINDOWEVENT_MAXIMIZED:
            case SDL_WINDOWEVENT_RESTORED: event.kind = InputKind::kResized; return true;
            case SDL_WINDOWEVENT_EXPOSED: event.kind = InputKind::kExposed; return true;
            case SDL_WINDOWEVENT_LEAVE: event.kind = InputKind::kPointerLeft; return true;
            case SDL_WINDOWEVENT_CLOSE: event.kind = InputKind::kCloseRequest; return true;
            case SDL_WINDOWEVENT_FOCUS_GAINED:
            case SDL_WINDOWEVENT_FOCUS_LOST:
                event.kind = InputKind::kFocus;
                event.pressed = sdl.event == SDL_WINDOWEVENT_FOCUS_GAINED;
                sTakesText = sTakesText || event.pressed;
                if (event.pressed && mIsCaptured)
                    SDL_CaptureMouse(SDL_TRUE);  // it went with the window that had the keyboard
                return true;
            default: return false;
        }
    }

    bool Translate(const SDL_Event& sdl, InputEvent& event) {
        event.time = sdl.common.timestamp;
        switch (sdl.type) {
            case SDL_WINDOWEVENT: return TranslateWindow(sdl.window, event);
            case SDL_MOUSEMOTION: {
                SdlWindow* const window = Find(sdl.motion.windowID);
                if (!window) return false;
                // Only the last of several moves counts.
                SDL_Event next;
                if (SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) == 1 &&
                    next.type == SDL_MOUSEMOTION && next.motion.windowID == sdl.motion.windowID) {
                    return false;
                }
                event.kind = InputKind::kPointerMoved;
                event.window = window;
                event.point = ToScreen(*window, sdl.motion.x, sdl.motion.y);
                return true;
            }
            case SDL_MOUSEBUTTONDOWN:
            case SDL_MOUSEBUTTONUP: {
                SdlWindow* const window = Find(sdl.button.windowID);
                event.button = GetOwnButtons(SDL_BUTTON(sdl.button.button));
                event.pressed = sdl.type == SDL_MOUSEBUTTONDOWN;
                mButtons = event.pressed ? mButtons | uint32_t(event.button) : mButtons & ~uint32_t(event.button);
                if (!window || event.button == 0) return false;
                event.kind = InputKind::kButton;
                event.window = window;
                event.point = ToScreen(*window, sdl.button.x, sdl.button.y);
                return true;
            }
            case SDL_MOUSEWHEEL: {
                SdlWindow* const window = Find(sdl.wheel.windowID);
                const float turned =
                    sdl.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -sdl.wheel.preciseY : sdl.wheel.preciseY;
                mWheel += turned * 120;
                const int32_t delta = int32_t(mWheel / 30) * 30;  // touch pads turn by small parts of a notch
                if (!window || delta == 0) return false;
                mWheel -= float(delta);
                event.kind = InputKind::kWheel;
                event.window = window;
                event.point = ToScreen(*window, sdl.wheel.mouseX, sdl.wheel.mouseY);
                event.delta = delta;
                return true;
            }
            case SDL_KEYDOWN:
            case SDL_KEYUP:
                mKeyModifiers = sdl.key.keysym.mod;
                if (sdl.type == SDL_KEYDOWN) LookForAltGr(sdl.key.keysym);
                if (mHasAltGr && sdl.key.keysym.scancode == SDL_SCANCODE_RALT) return false;
                event.kind = InputKind::kKey;
                event.pressed = sdl.type == SDL_KEYDOWN;
                event.repeated = sdl.key.repeat;
                event.virtualKey = GetVirtualKey(sdl.key.keysym);
                event.scanCode = GetScanCode(sdl.key.keysym.scancode);
                event.extended = IsExtendedKey(sdl.key.keysym.scancode);
                return event.virtualKey != 0 || event.scanCode != 0;
            case kWritten:
                if (GetModState() & (KMOD_CTRL | KMOD_LALT)) return false;
                mText += FromUtf8(sdl.text.text);
                if (mText.empty()) return false;
                event.kind = InputKind::kText;
                event.character = uint8_t(mText.front());
                mText.erase(0, 1);
                return true;
            case SDL_DROPFILE:
                mDropped.emplace_back(sdl.drop.file);
                SDL_free(sdl.drop.file);
                return false;
            case SDL_DROPCOMPLETE: {
                SdlWindow* const window = Find(sdl.drop.windowID);
                event.paths = std::exchange(mDropped, {});
                if (event.paths.empty() || !window) return false;
                event.kind = InputKind::kFilesDropped;
                event.window = window;
                int x, y;
                SDL_GetGlobalMouseState(&x, &y);
                xserver::AskForPointer(window->GetSdl(), x, y, mDropModifiers);
                event.point = mScale.Down(x, y);
                return true;
            }
            case SDL_CLIPBOARDUPDATE:
                // Another program has put something there: what we held counts no more.
                if (mOwnChanges > 0) {
                    --mOwnChanges;
                } else if (SDL_HasClipboardText()) {
                    mBlocks.Clear();
                }
                return false;
            default: return false;
        }
    }

    SDL_Cursor* mSystemCursors[size_t(CursorShape::kPicture)] = {};
    SharedClipboard mBlocks;
    int32_t mOwnChanges = 0;
    bool mIsWayland = false;
    bool mIsCaptured = false;
    bool mHasAltGr = false;
    int mKeyModifiers = 0;  // of the last key that was reported
    uint32_t mButtons = 0;  // down, by the events that were reported
    std::vector<std::string> mDropped;
    uint32_t mDropModifiers = 0;  // while a drop is handled: the program that it comes from has the keyboard
    std::string mText;            // characters of one event that are still to come
    float mWheel = 0;
};

SdlWindow::SdlWindow(SdlDisplay& display, uint32_t style, const TRect& rect, bool placed, NativeWindow* owner)
    : mDisplay(display), mScale(display.mScale), mIsToBePlaced(placed && style & kFramed), mPlace(rect.GetTopLeft()) {
    uint32_t flags = SDL_WINDOW_HIDDEN;
    if (!(style & kFramed)) flags |= SDL_WINDOW_BORDERLESS | SDL_WINDOW_SKIP_TASKBAR;
    if (style & kFramed && style & kResizable) flags |= SDL_WINDOW_RESIZABLE;
    if (style & kMenu) flags |= SDL_WINDOW_POPUP_MENU;
    if (style & kTopmost) flags |= SDL_WINDOW_ALWAYS_ON_TOP;
    const int anywhere = SDL_WINDOWPOS_UNDEFINED;
    mWindow = SDL_CreateWindow("", placed ? mScale.Up(rect.left) : anywhere, placed ? mScale.Up(rect.top) : anywhere,
                               mScale.Up(rect.GetWidth()), mScale.Up(rect.GetHeight()), flags);
    if (!mWindow) throw std::runtime_error(std::string("The desktop gives no window: ") + SDL_GetError());
    if (owner && !(style & kMenu))
        SDL_SetWindowModalFor(mWindow, static_cast<SdlWindow*>(owner)->mWindow);  // stays above it
    display.mWindows.push_back(this);
}

void SdlWindow::CorrectPlace() {
    int top, left, bottom, right;
    if (!mIsToBePlaced || SDL_GetWindowBordersSize(mWindow, &top, &left, &bottom, &right) != 0 || top == 0) return;
    mIsToBePlaced = false;
    const TRect area = mDisplay.GetWorkAreaNear(mPlace);
    const int32_t x =
        mPlace.x < area.left ? mScale.Up(mPlace.x) : std::max(mScale.Up(mPlace.x), mScale.Up(area.left) + left);
    SDL_SetWindowPosition(mWindow, x, std::max(mScale.Up(mPlace.y), mScale.Up(area.top) + top));
}

SdlWindow::~SdlWindow() {
    std::erase(mDisplay.mWindows, this);
    SDL_DestroyWindow(mWindow);
}

}  // namespace

std::unique_ptr<Display> MakeSdlDisplay() { return std::make_unique<SdlDisplay>(); }

}  // namespace platform
