#pragma once
#include <deque>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "uia/display/Desktop.h"

namespace platform {

// A screen in memory, with a script instead of a user and a clock that only the script moves. Everything else runs as
// on the real one.
//
//     MemoryDisplay& display = MemoryDisplay::Install();
//     display.Click({40, 12});
//     display.Settle();
//     EXPECT_EQ(display.GetPixel({40, 30}), 0xff3e3d36u);
class MemoryDisplay final : public Display {
public:
    // As the display of this process, until the next one is set. All windows must be gone by then.
    static MemoryDisplay& Install(int32_t width = 1280, int32_t height = 800);
    static void Remove() { Desktop::Get().SetDisplay(nullptr); }

    // What the user does. It arrives when the loop runs.
    void Move(TPoint point);
    void Press(TPoint point, int32_t button = kLeftPointerButton);
    void Release(TPoint point, int32_t button = kLeftPointerButton);
    void Click(TPoint point, int32_t button = kLeftPointerButton);
    void DoubleClick(TPoint point);
    void Drag(TPoint from, TPoint to);
    void Turn(TPoint point, int32_t notches);
    void KeyDown(int32_t virtualKey, bool repeated = false);
    void LetterDown(char letter, bool repeated = false);  // its key with the text
    void KeyUp(int32_t virtualKey);
    void Key(int32_t virtualKey, uint32_t modifiers = 0);  // pressed and let go, with InputModifier keys held
    void Type(std::string_view text);
    void DropFiles(TPoint point, std::vector<std::string> nativePaths);
    void CloseMainWindow();
    void TellToEnd();  // as the system does with the program
    void ResizeMainWindow(int32_t width, int32_t height);
    void LeaveProgram();  // another program gets the keyboard

    // Runs when a loop would wait for the user: what a script does inside dialogs and menus. A loop that still waits
    // when the script is over ends as if the program quit.
    void Then(std::function<void()> step) { mSteps.push_back(std::move(step)); }

    void Settle();                         // as the application's own loop would, until nothing is left
    void Tick(int32_t milliseconds = 40);  // time passes

    // Dialogs with an answer here are not shown. Without one, and with no further step, they are cancelled.
    void Answer(DialogRequest::Kind kind, int32_t number, const std::string& text = {}, uint32_t colour = 0);
    std::vector<DialogRequest> asked;

    uint32_t GetPixel(TPoint point);
    ZA::UIA::Picture& GetScreen();  // everything that is shown
    const Cursor* GetShownCursor() const { return mCursor; }
    std::vector<std::string> opened;  // with other programs
    int32_t numPresents = 0;
    bool placesWindows = true;  // false: the desktop does, as on Wayland
    std::vector<TRect> monitors;

    std::unique_ptr<NativeWindow> MakeWindow(uint32_t style, const TRect& rect, bool placed,
                                             NativeWindow* owner) override;
    bool NextEvent(InputEvent& event, int32_t timeout) override;
    uint32_t GetTime() override { return mTime; }
    void SetTakesText(bool takes) override { mTakesText = takes; }
    bool PlacesWindows() const override { return placesWindows; }
    std::vector<TRect> GetWorkAreas() override { return monitors; }
    bool GetPointer(TPoint& point) override;
    uint32_t GetButtons() override { return mButtons; }
    uint32_t GetModifiers() override { return mModifiers; }
    void SetCursor(const Cursor* cursor) override { mCursor = cursor; }
    void ForgetCursor(const Cursor* /*cursor*/) override {}
    void CapturePointer(NativeWindow* /*window*/) override {}
    bool SetClipboard(const std::string& format, const std::string& data) override;
    bool GetClipboard(const std::string& format, std::string& data) override;
    bool HasClipboard(const std::string& format) override { return mClipboard.contains(format); }
    bool OpenExternally(const std::string& target) override;
    bool AnswerDialog(DialogRequest& request) override;

private:
    class Window;

    MemoryDisplay(int32_t width, int32_t height) : monitors{{0, 0, width, height}}, mWidth(width), mHeight(height) {}
    void Push(InputEvent event) {
        event.time = mTime;
        mEvents.push_back(std::move(event));
    }
    void Focus(Window* window);
    Window* FindAt(TPoint point);
    Window* FindMain();

    int32_t mWidth;
    int32_t mHeight;
    std::vector<Window*> mWindows;  // the top one first
    Window* mFocused = nullptr;
    std::deque<InputEvent> mEvents;
    std::deque<std::function<void()>> mSteps;
    std::deque<DialogRequest> mAnswers;
    int32_t mIdleWaits = 0;
    uint32_t mTime = 1000;
    TPoint mPointer;
    uint32_t mButtons = 0;
    bool mTakesText = false;
    uint32_t mModifiers = 0;
    const Cursor* mCursor = nullptr;
    std::map<std::string, std::string> mClipboard;
    ZA::UIA::Picture mScreen;
};

}  // namespace platform
