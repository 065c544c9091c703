/*
 * Plays the part of a screen and its user: windows paint into pictures in memory, and input comes
 * from a script. Calls such as Press or Type queue events, and NextEvent hands them out; when the
 * queue is empty, it runs the next scripted step or moves its own clock forward. mWindows is kept
 * from front to back and decides what a point hits, which window counts as main and how GetScreen
 * layers them. The pointer position changes as soon as a move is scripted, but buttons, modifiers
 * and the window under the point are settled when an event is taken.
 */
#include "uia/display/memory/MemoryDisplay.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "uia/Application.h"
#include "uia/Keys.h"
#include "uia/display/VirtualKey.h"

namespace platform {

namespace {

// Gives 0 for other keys, so that NextEvent can apply the result to its modifier mask without a
// check.
uint32_t GetModifier(int32_t virtualKey) {
    switch (virtualKey) {
        case kShiftKey: return kShiftDown;
        case kCtrlKey: return kCtrlDown;
        case kAltKey: return kAltDown;
        case kSuperKey: return kSuperDown;
        default: return 0;
    }
}

}  // namespace

class MemoryDisplay::Window final : public NativeWindow {
public:
    Window(MemoryDisplay& display, uint32_t style, const TRect& rect) : style(style), rect(rect), mDisplay(display) {
        mCanvas.Resize(rect.GetWidth(), rect.GetHeight(), true);
        mCanvas.Clear(0);
        // A new window starts in front of the others, though FindAt passes over it until it is
        // shown.
        display.mWindows.insert(display.mWindows.begin(), this);
    }
    ~Window() override {
        std::erase(mDisplay.mWindows, this);
        // Queued events hold plain pointers to their window, so those naming this one must go with
        // it. For the same reason the focus is cleared directly below: Focus would queue a loss
        // for a dying window.
        std::erase_if(mDisplay.mEvents, [this](const InputEvent& event) { return event.window == this; });
        if (mDisplay.mFocused == this) mDisplay.mFocused = nullptr;
    }

    void Show(bool visible) override {
        shown = visible;
        // A menu appears without taking the keyboard from the window it was opened from.
        if (visible && !(style & kMenu)) Activate();
        if (!visible && mDisplay.mFocused == this) mDisplay.Focus(nullptr);
    }
    void SetRect(const TRect& newRect) override {
        // A mere move leaves the canvas alone.
        const bool sized = newRect.GetWidth() != rect.GetWidth() || newRect.GetHeight() != rect.GetHeight();
        rect = newRect;
        if (sized) mCanvas.Resize(rect.GetWidth(), rect.GetHeight(), true);
    }
    TRect GetRect() const override { return rect; }
    void SetState(WindowState newState) override {
        // Saved only when leaving the normal state. Going from normal to maximized, then
        // minimized, then back to normal thus restores the first rectangle and not the work area.
        if (state == WindowState::kNormal) mNormalRect = rect;
        state = newState;
        if (state != WindowState::kMinimized)
            SetRect(state == WindowState::kMaximized ? mDisplay.GetWorkArea() : mNormalRect);
        Report(InputKind::kResized);
    }
    void SetTitle(const std::string& newTitle) override { title = newTitle; }
    void SetIcon(const ZA::UIA::Picture&) override {}
    void SetMinimumSize(int32_t, int32_t) override {}
    void Activate() override {
        auto& windows = mDisplay.mWindows;
        const auto at = std::find(windows.begin(), windows.end(), this);
        // Brings this window to the front and keeps the order of the rest: activating C in A, B, C
        // gives C, A, B.
        std::rotate(windows.begin(), at, at + 1);
        mDisplay.Focus(this);
    }
    ZA::UIA::Picture& GetCanvas() override { return mCanvas; }
    // There is nothing to copy to, so presenting is only counted.
    void Present(const std::vector<TRect>&) override { ++mDisplay.numPresents; }

    void Report(InputKind kind) {
        InputEvent event;
        event.kind = kind;
        event.window = this;
        event.rect = rect;
        event.state = int32_t(state);
        mDisplay.Push(event);
    }

    uint32_t style;
    TRect rect;
    WindowState state = WindowState::kNormal;
    std::string title;
    bool shown = false;

private:
    MemoryDisplay& mDisplay;
    TRect mNormalRect;
    ZA::UIA::Picture mCanvas;
};

MemoryDisplay& MemoryDisplay::Install(int32_t width, int32_t height) {
    auto* const display = new MemoryDisplay(width, height);
    // The desktop takes ownership; the returned reference is good only as long as it keeps this
    // display.
    Desktop::Get().SetDisplay(std::unique_ptr<Display>(display));
    return *display;
}

std::unique_ptr<NativeWindow> MemoryDisplay::MakeWindow(uint32_t style, const TRect& rect, bool /*placed*/,
                                                        NativeWindow* /*owner*/) {
    return std::make_unique<Window>(*this, style, rect);
}

// Queues the loss for the old window before the gain for the new one. Either may be null and is
// then skipped, so Focus(nullptr) queues just a loss.
void MemoryDisplay::Focus(Window* window) {
    if (window == mFocused) return;
    for (const bool gained : {false, true}) {
        Window* const told = gained ? window : mFocused;
        if (!told) continue;
        InputEvent event;
        event.kind = InputKind::kFocus;
        event.window = told;
        event.pressed = gained;
        Push(event);
    }
    mFocused = window;
}

MemoryDisplay::Window* MemoryDisplay::FindAt(TPoint point) {
    // Front to back, so the first hit is the window that covers the others at this point.
    for (Window* window : mWindows) {
        if (window->shown && window->state != WindowState::kMinimized && window->rect.Contains(point)) return window;
    }
    return nullptr;
}

// The frontmost framed window, shown or not; with several of them, activating another changes the
// result.
MemoryDisplay::Window* MemoryDisplay::FindMain() {
    for (Window* window : mWindows) {
        if (window->style & NativeWindow::kFramed) return window;
    }
    return nullptr;
}

// --- The script

void MemoryDisplay::Move(TPoint point) {
    mPointer = point;
    InputEvent event;
    event.kind = InputKind::kPointerMoved;
    event.point = point;
    Push(event);
}

void MemoryDisplay::Press(TPoint point, int32_t button) {
    Move(point);
    InputEvent event;
    event.kind = InputKind::kButton;
    event.point = point;
    event.button = button;
    event.pressed = true;
    Push(event);
}

// A hand that rests since the press sends no move.
void MemoryDisplay::Release(TPoint point, int32_t button) {
    // Compares with the last scripted position, not with the last event taken, so Release right
    // after Press at the same point adds no move.
    if (mPointer != point) Move(point);
    InputEvent event;
    event.kind = InputKind::kButton;
    event.point = point;
    event.button = button;
    Push(event);
}

void MemoryDisplay::Click(TPoint point, int32_t button) {
    Press(point, button);
    Release(point, button);
}

void MemoryDisplay::DoubleClick(TPoint point) {
    Click(point);
    Click(point);
}

void MemoryDisplay::Drag(TPoint from, TPoint to) {
    Press(from);
    // One stop halfway, so the target sees movement with the button held. From (0, 0) to (10, 20)
    // this gives a press at the start, moves to (5, 10) and (10, 20), and the release there.
    Move({(from.x + to.x) / 2, (from.y + to.y) / 2});
    Release(to);
}

void MemoryDisplay::Turn(TPoint point, int32_t notches) {
    Move(point);
    InputEvent event;
    event.kind = InputKind::kWheel;
    event.point = point;
    // Two notches give 240, one the other way -120.
    event.delta = 120 * notches;
    Push(event);
}

static InputEvent MakeKeyEvent(int32_t virtualKey, bool pressed, bool repeated) {
    InputEvent event;
    event.kind = InputKind::kKey;
    event.virtualKey = virtualKey;
    event.pressed = pressed;
    event.repeated = repeated;
    // The cursor block; the keypad has the same numbers without the mark.
    event.extended = virtualKey >= 33 && virtualKey <= 46;
    const int32_t key = ZA::UIA::KeyFromVirtualKey(virtualKey);
    for (int32_t code = 1; code < 256 && key >= 0; ++code) {
        // The search goes on after a match, so the highest fitting code wins. The mask keeps its
        // low seven bits: 200 becomes 72. A key without a number skips the loop.
        if (ZA::UIA::KeyFromScanCode(code) == key) event.scanCode = code & 127;
    }
    return event;
}

void MemoryDisplay::KeyDown(int32_t virtualKey, bool repeated) { Push(MakeKeyEvent(virtualKey, true, repeated)); }

void MemoryDisplay::KeyUp(int32_t virtualKey) { Push(MakeKeyEvent(virtualKey, false, false)); }

// Modifiers go down before the key and come up after it, so they are held for both of its events.
// No text event is made; that is left to LetterDown.
void MemoryDisplay::Key(int32_t virtualKey, uint32_t modifiers) {
    constexpr std::pair<uint32_t, int32_t> kModifierKeys[] = {
        {kCtrlDown, kCtrlKey}, {kAltDown, kAltKey}, {kShiftDown, kShiftKey}, {kSuperDown, kSuperKey}};
    for (const auto& [bit, key] : kModifierKeys) {
        if (modifiers & bit) KeyDown(key);
    }
    KeyDown(virtualKey);
    KeyUp(virtualKey);
    for (const auto& [bit, key] : kModifierKeys) {
        if (modifiers & bit) KeyUp(key);
    }
}

static int32_t GetKey(char letter) {
    // The virtual keys of letters and digits equal their upper case ASCII codes, so 'a' gives 65.
    // Other characters except the space give 0 and reach the program by their text event. The cast
    // matters because a negative char is not valid input for these functions.
    return std::isalnum(uint8_t(letter)) || letter == ' ' ? std::toupper(uint8_t(letter)) : 0;
}

void MemoryDisplay::LetterDown(char letter, bool repeated) {
    KeyDown(GetKey(letter), repeated);
    InputEvent event;
    event.kind = InputKind::kText;
    event.character = uint8_t(letter);
    Push(event);
}

// For 'a' this queues key 65 down, the character 97 and key 65 up.
void MemoryDisplay::Type(std::string_view text) {
    for (const char letter : text) {
        LetterDown(letter);
        KeyUp(GetKey(letter));
    }
}

void MemoryDisplay::DropFiles(TPoint point, std::vector<std::string> nativePaths) {
    InputEvent event;
    event.kind = InputKind::kFilesDropped;
    event.point = point;
    event.paths = std::move(nativePaths);
    Push(event);
}

void MemoryDisplay::CloseMainWindow() {
    // Only asks, as a user's click on the close button would; the window stays until the program
    // acts on it.
    if (Window* const window = FindMain()) window->Report(InputKind::kCloseRequest);
}

void MemoryDisplay::TellToEnd() {
    InputEvent event;
    event.kind = InputKind::kEndRequest;
    Push(event);
}

void MemoryDisplay::ResizeMainWindow(int32_t width, int32_t height) {
    Window* const window = FindMain();
    if (!window) return;
    // The top left corner stays in place. SetRect reports nothing itself, so the event is queued
    // separately.
    window->SetRect({window->rect.left, window->rect.top, window->rect.left + width, window->rect.top + height});
    window->Report(InputKind::kResized);
}

void MemoryDisplay::LeaveProgram() { Focus(nullptr); }

void MemoryDisplay::Settle() {
    ZA::UIA::Application* const application = ZA::UIA::GetApplication();
    if (!application) return Desktop::Get().RunPending();
    Desktop::Get().RunPending([application](Message& message) { application->Deliver(message); });
}

void MemoryDisplay::Tick(int32_t milliseconds) {
    // Work already pending runs at the old time, before the clock moves; the second call handles
    // what the new time brings.
    Settle();
    mTime += uint32_t(milliseconds);
    Settle();
}

void MemoryDisplay::Answer(DialogRequest::Kind kind, int32_t number, const std::string& text, uint32_t colour) {
    DialogRequest answer;
    answer.kind = kind;
    answer.number = number;
    answer.text = text;
    answer.colour = colour;
    answer.confirmed = true;
    mAnswers.push_back(answer);
}

bool MemoryDisplay::AnswerDialog(DialogRequest& request) {
    asked.push_back(request);
    // Takes the oldest answer of the same kind and uses it up, so two prepared message answers
    // serve two boxes in order, while answers of other kinds stay.
    const auto found =
        std::find_if(mAnswers.begin(), mAnswers.end(), [&](const DialogRequest& a) { return a.kind == request.kind; });
    // Without a prepared answer, remaining steps mean that the dialog should really open, so that
    // they can work it. With none left nobody could close it, and the request counts as answered
    // with the values it came with.
    if (found == mAnswers.end()) return mSteps.empty();
    request.number = found->number;
    request.text = found->text;
    request.colour = found->colour;
    request.confirmed = true;
    mAnswers.erase(found);
    return true;
}

// --- What the layer asks

bool MemoryDisplay::NextEvent(InputEvent& event, int32_t timeout) {
    if (mEvents.empty() && timeout != 0) {
        if (!mSteps.empty()) {
            mIdleWaits = 0;
            mTime += 300;  // the user sees first what is there
            const auto step = std::move(mSteps.front());
            // The step leaves the queue before it runs, because it may open a dialog whose own
            // loop comes back here and must find the next step.
            mSteps.pop_front();
            step();
        } else {
            constexpr int32_t kPatience = 1000;
            mTime += uint32_t(timeout > 0 ? timeout : 40);
            // Nothing is left to do once the script has ended; the 1001st idle wait since the last
            // step asks the program to quit, so it cannot run forever.
            if (++mIdleWaits > kPatience) Desktop::Get().PostQuit();
        }
    }
    if (mEvents.empty()) return false;
    event = std::move(mEvents.front());
    mEvents.pop_front();
    switch (event.kind) {
        // When no text is wanted the character is dropped and the next event taken instead.
        case InputKind::kText: return mTakesText || NextEvent(event, timeout);  // input methods sleep elsewhere
        case InputKind::kPointerMoved:
        case InputKind::kButton:
        case InputKind::kWheel:
        case InputKind::kFilesDropped:
            // Looked up now and not when the event was queued, since earlier events may have
            // opened, moved or closed windows.
            event.window = FindAt(event.point);
            if (event.kind != InputKind::kButton) break;
            if (event.pressed) {
                mButtons |= uint32_t(event.button);
                if (event.window && event.window != mFocused &&
                    !(static_cast<Window*>(event.window)->style & NativeWindow::kMenu)) {
                    // The desktop gives the keyboard to what is clicked, and tells of it first.
                    mEvents.push_front(event);
                    // The press goes back into the queue and is not delivered yet, so its button
                    // must not count as held; taking it again sets the bit.
                    mButtons &= ~uint32_t(event.button);
                    // Activate appends its focus events, so the queue is emptied first and put
                    // back behind them. With A focused, a press on B followed by a release becomes
                    // loss for A, gain for B, press, release. On its second turn the press finds B
                    // focused and passes through.
                    const std::deque<InputEvent> rest = std::exchange(mEvents, {});
                    static_cast<Window*>(event.window)->Activate();
                    mEvents.insert(mEvents.end(), rest.begin(), rest.end());
                    return NextEvent(event, 0);
                }
            } else {
                mButtons &= ~uint32_t(event.button);
            }
            break;
        case InputKind::kKey: {
            const uint32_t modifier = GetModifier(event.virtualKey);
            // Updated as the key event is handed out, so the mask fits the event being handled and
            // not keys still queued behind it.
            mModifiers = event.pressed ? mModifiers | modifier : mModifiers & ~modifier;
            break;
        }
        default: break;
    }
    return true;
}

bool MemoryDisplay::GetPointer(TPoint& point) {
    point = mPointer;
    return true;
}

bool MemoryDisplay::SetClipboard(const std::string& format, const std::string& data) {
    // Formats are kept side by side; setting one replaces only its own data.
    mClipboard[format] = data;
    return true;
}

bool MemoryDisplay::GetClipboard(const std::string& format, std::string& data) {
    const auto found = mClipboard.find(format);
    if (found == mClipboard.end()) return false;
    data = found->second;
    return true;
}

bool MemoryDisplay::OpenExternally(const std::string& target) {
    // Nothing is launched; the target is only recorded.
    opened.push_back(target);
    return true;
}

ZA::UIA::Picture& MemoryDisplay::GetScreen() {
    mScreen.Resize(mWidth, mHeight, true);
    mScreen.Clear(0);
    // Back to front, so that windows further forward paint over those behind.
    for (auto window = mWindows.rbegin(); window != mWindows.rend(); ++window) {
        if (!(*window)->shown || (*window)->state == WindowState::kMinimized) continue;
        const ZA::UIA::Picture& canvas = (*window)->GetCanvas();
        mScreen.Blit((*window)->rect.left, (*window)->rect.top, canvas.width, canvas.height, canvas, 0, 0);
    }
    return mScreen;
}

uint32_t MemoryDisplay::GetPixel(TPoint point) {
    Window* const window = FindAt(point);
    // Reads the frontmost window at the point, in its own coordinates: with its left edge at 100,
    // x = 130 is column 30. Where there is no window the result is 0.
    return window ? window->GetCanvas().GetPixel(point.x - window->rect.left, point.y - window->rect.top) : 0;
}

}  // namespace platform
