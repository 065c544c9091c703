// What both displays do alike: the one in memory, and the real one on a screen of its own.
#include <SDL.h>
#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "support/TestWindow.h"
#include "support/TestXServer.h"
#include "uia/Clipboard.h"
#include "uia/DragDrop.h"
#include "uia/DrawContext.h"
#include "uia/Keys.h"
#include "uia/MDIChildWindow.h"
#include "uia/Picture.h"
#include "uia/display/sdl/SdlDisplay.h"

using namespace ZA::UIA;
using namespace platform;

namespace {

// One user, who works on either.
class User {
public:
    virtual ~User() = default;
    // Points count from the screen's corner. The main window lies there, so its own coordinates
    // and those of the screen are the same for both users.
    virtual void Move(TPoint point) = 0;
    virtual void Button(TPoint point, int32_t button, bool pressed) = 0;
    virtual void Turn(TPoint point, int32_t notches) = 0;
    virtual void Key(char letter, bool withCtrl) = 0;
    // The same text twice: as UTF-8 for the desktop's library, and in the program's one-byte
    // characters for the display in memory.
    virtual void Type(const char* utf8, const char* text) = 0;
    virtual void Drop(TPoint point, const char* path) = 0;
    virtual void Resize(int32_t width, int32_t height) = 0;
    virtual void Close() = 0;
    virtual uint32_t GetPixel(TPoint point) = 0;

    void Click(TPoint point, int32_t button = kLeftPointerButton) {
        Button(point, button, true);
        Button(point, button, false);
    }
    void Drag(TPoint from, TPoint to) {
        Button(from, kLeftPointerButton, true);
        Move(to);
        Button(to, kLeftPointerButton, false);
    }
};

class MemoryUser final : public User {
public:
    void Move(TPoint point) override { display.Move(point); }
    void Button(TPoint point, int32_t button, bool pressed) override {
        pressed ? display.Press(point, button) : display.Release(point, button);
    }
    void Turn(TPoint point, int32_t notches) override { display.Turn(point, notches); }
    void Key(char letter, bool withCtrl) override { display.Key(letter, withCtrl ? uint32_t{kCtrlDown} : 0u); }
    void Type(const char*, const char* text) override { display.Type(text); }
    void Drop(TPoint point, const char* path) override { display.DropFiles(point, {path}); }
    void Resize(int32_t width, int32_t height) override { display.ResizeMainWindow(width, height); }
    void Close() override { display.CloseMainWindow(); }
    uint32_t GetPixel(TPoint point) override { return display.GetPixel(point); }

private:
    MemoryDisplay& display = MemoryDisplay::Install();
};

// Events as the desktop's library reports them.
class SdlUser final : public User {
public:
    // The display has to be in place before the first window is created, which is why the user is
    // made first in SetUp.
    SdlUser() { Desktop::Get().SetDisplay(MakeSdlDisplay()); }

    void Move(TPoint point) override {
        SDL_Event event{};
        event.type = SDL_MOUSEMOTION;
        event.motion.windowID = Find();
        event.motion.x = point.x;
        event.motion.y = point.y;
        // Pushing only queues the event. It is handled when the test lets the desktop run, so
        // several actions can pile up before that.
        SDL_PushEvent(&event);
    }
    void Button(TPoint point, int32_t button, bool pressed) override {
        SDL_Event event{};
        event.type = pressed ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP;
        event.button.windowID = Find();
        event.button.button = button == kLeftPointerButton ? SDL_BUTTON_LEFT : SDL_BUTTON_RIGHT;
        event.button.x = point.x;
        event.button.y = point.y;
        SDL_PushEvent(&event);
    }
    void Turn(TPoint point, int32_t notches) override {
        SDL_Event event{};
        event.type = SDL_MOUSEWHEEL;
        event.wheel.windowID = Find();
        // Only the precise amount is filled in, and the whole-number field stays 0.
        event.wheel.preciseY = float(notches);
        event.wheel.mouseX = point.x;
        event.wheel.mouseY = point.y;
        SDL_PushEvent(&event);
    }
    void Key(char letter, bool withCtrl) override {
        // As for a busy program: Ctrl is up again before the key is handled.
        for (const uint32_t type : {SDL_KEYDOWN, SDL_KEYUP}) {
            SDL_Event event{};
            event.type = type;
            event.key.windowID = Find();
            event.key.keysym.mod = withCtrl && type == SDL_KEYDOWN ? KMOD_LCTRL : KMOD_NONE;
            // The letter must be a capital from A to Z. SDL names letter keys by their small
            // letters, and its scancodes for A to Z follow each other, so 'S' becomes 's' and the
            // code 18 after that of A.
            event.key.keysym.sym = letter - 'A' + 'a';
            event.key.keysym.scancode = SDL_Scancode(SDL_SCANCODE_A + letter - 'A');
            SDL_PushEvent(&event);
        }
    }
    void Type(const char* utf8, const char*) override {
        SDL_Event event{};
        event.type = SDL_TEXTINPUT;
        event.text.windowID = Find();
        // The event has a fixed array for its text, and a longer one is cut to fit.
        SDL_strlcpy(event.text.text, utf8, sizeof event.text.text);
        SDL_PushEvent(&event);
    }
    void Drop(TPoint point, const char* path) override {
        // SDL's drop event carries no position, so the pointer itself is put where the file is to
        // fall.
        SDL_WarpMouseGlobal(point.x, point.y);
        SDL_Event event{};
        event.type = SDL_DROPFILE;
        event.drop.windowID = Find();
        // Whoever takes the event frees the name with SDL_free, so it has to be a copy from SDL's
        // own memory.
        event.drop.file = SDL_strdup(path);
        SDL_PushEvent(&event);
        event.type = SDL_DROPCOMPLETE;
        // The name now belongs to the first event. The one that ends the drop must not carry it
        // again, or it would be freed twice.
        event.drop.file = nullptr;
        SDL_PushEvent(&event);
    }
    void Resize(int32_t width, int32_t height) override {
        SDL_SetWindowSize(SDL_GetWindowFromID(Find()), width, height);
    }
    void Close() override {
        SDL_Event event{};
        event.type = SDL_WINDOWEVENT;
        event.window.event = SDL_WINDOWEVENT_CLOSE;
        event.window.windowID = Find();
        SDL_PushEvent(&event);
    }
    uint32_t GetPixel(TPoint point) override {
        const SDL_Surface* const surface = SDL_GetWindowSurface(SDL_GetWindowFromID(Find()));
        // The pitch is the length of a row in bytes and can exceed the width, so the row is found
        // by bytes and only then the pixel by its four bytes.
        return reinterpret_cast<const uint32_t*>(static_cast<const uint8_t*>(surface->pixels) +
                                                 point.y * surface->pitch)[point.x];
    }

private:
    // The main window, which lies at the screen's corner.
    static uint32_t Find() {
        // SDL numbers its windows upwards from 1, and the main window is the first that is
        // created. The search gives up at 1000 when there is none.
        uint32_t id = 1;
        while (!SDL_GetWindowFromID(id) && id < 1000) ++id;
        return id;
    }
};

struct Module : AppModule {
    bool Init() override { return true; }
    void Deinit(bool) override {}
};

// A document filled with one known colour, so that a pixel of the screen tells whether the
// document is visible there.
struct PictureDocument : Recorder<MDIChildWindow> {
    PictureDocument() {
        picture.Resize(1280, 800);
        picture.Clear(0xff112233);
    }
    bool HandleEvent(int event, void* data) override {
        // The drop goes to the window that names itself as the target while the drag is over it.
        if (event == kDragOver) static_cast<DragEventData*>(data)->target = this;
        if (event == kDrop)
            dropped = static_cast<DragDropFileNameData*>(static_cast<DragEventData*>(data)->payload)->front().GetPath();
        if (event == kPaint) static_cast<PaintEventData*>(data)->context->DrawPicture(picture);
        // A drag over the document is accepted here and isn't recorded. Other events, drops and
        // paints included, still reach the recorder.
        return event == kDragOver || Recorder::HandleEvent(event, data);
    }
    Picture picture;
    std::string dropped;
};

// Runs each test once with the display in memory and once, when the parameter is true, with SDL on
// an X server of the test's own.
class Displays : public testing::TestWithParam<bool> {
protected:
    void SetUp() override {
        if (GetParam()) {
            // The server must be running before SDL connects to it. As the first member it is also
            // destroyed last.
            mServer = std::make_unique<TestXServer>();
            // Skipping leaves SetUp here, but TearDown is still called, with windows that were
            // never created.
            if (!mServer->IsRunning()) GTEST_SKIP() << "Xvfb is missing";
            user = std::make_unique<SdlUser>();
        } else {
            user = std::make_unique<MemoryUser>();
        }
        module.SetApplication(new Application);
        WindowParams params;
        params.flags |= WindowParams::kSize | WindowParams::kPosition;
        params.rect = {0, 0, 1000, 600};
        frame.Create(params);
        frame.Show(true);
        params.flags |= WindowParams::kClientSize;
        params.rect = {100, 50, 400, 250};
        document.Create(params);
        Run();
    }
    void TearDown() override {
        // The document goes before its frame, and the display last, as windows need it until they
        // are destroyed.
        document.Destroy();
        frame.Destroy();
        module.DeleteApplication();
        Desktop::Get().SetDisplay(nullptr);
    }
    static void Run() { Desktop::Get().RunPending(); }
    // For what the desktop answers in its own time.
    static bool Wait(const std::function<bool()>& condition) {
        const uint32_t start = Desktop::Get().GetDisplay().GetTime();
        // Keeps the loop turning. Without the timer it could sleep when no event comes, and
        // neither the condition nor the time limit would be looked at.
        Desktop::Get().SetTimer(5, [] {});
        Desktop::Get().RunWhile([&] { return !condition() && Desktop::Get().GetDisplay().GetTime() - start < 10000; });
        // Asked once more, so that running out of time gives false.
        return condition();
    }

    std::unique_ptr<TestXServer> mServer;
    std::unique_ptr<User> user;
    Module module;
    MDIFrameWindow frame;
    PictureDocument document;
};

// The document was created at 100, 50. Its border takes 1 pixel on the left, and border and title
// take 23 at the top.
constexpr TPoint kInside{101, 73};  // the document's own corner

TEST_P(Displays, ShowPixelsWhereTheyBelong) {
    // The mask leaves out the alpha, which doesn't matter on the screen.
    EXPECT_EQ(user->GetPixel(kInside) & 0xffffff, 0x112233u);
    EXPECT_NE(user->GetPixel(kInside - TPoint{0, 1}) & 0xffffff, 0x112233u);
    // A height of 60 lies in the title, between 50 and 73, so this drags the window by 100 in both
    // directions.
    user->Drag({150, 60}, {250, 160});
    Run();
    EXPECT_EQ(user->GetPixel(kInside + TPoint{100, 100}) & 0xffffff, 0x112233u);
    EXPECT_NE(user->GetPixel(kInside) & 0xffffff, 0x112233u);
}

TEST_P(Displays, ReportPointerAndWheel) {
    user->Click({111, 93}, kRightPointerButton);
    user->Turn({111, 93}, -1);
    user->Move({120, 100});
    Run();
    ASSERT_EQ(document.buttons.size(), 2u);
    // Positions are relative to the document's corner: 111 - 101 = 10 and 93 - 73 = 20. The move
    // to 120 below gives 19 in the same way.
    EXPECT_EQ(document.buttons[0].x, 10);
    EXPECT_EQ(document.buttons[0].y, 20);
    EXPECT_EQ(document.buttons[0].button, kRightButton);
    EXPECT_EQ(document.buttons[1].action, kRelease);
    EXPECT_EQ(document.Count(kMouseWheel), 1);
    EXPECT_EQ(document.moves.back().x, 19);
}

TEST_P(Displays, DropWhatIsLetGoWhileThePointerMoves) {
    user->Button({150, 100}, kLeftPointerButton, true);
    Run();
    DragDropFileNameData files;
    files.emplace_back("C:\\a.wav");
    DragDescription drag;
    drag.sourceWindow = &document;
    drag.payload = &files;
    // Returns before the drop, as the move and the release are sent only afterwards. The payload
    // must live until Run has delivered it.
    BeginDrag(drag);
    user->Move({200, 150});
    user->Button({200, 150}, kLeftPointerButton, false);
    Run();
    EXPECT_EQ(document.dropped, "C:\\a.wav");
}

TEST_P(Displays, ReportKeysAndText) {
    user->Key('S', true);
    user->Type("\xc3\xa9", "\xe9");
    Run();
    ASSERT_FALSE(document.keys.empty());
    EXPECT_EQ(document.keys[0].key, kCtrl | uint32_t('S'));
    EXPECT_EQ(document.keys[0].physicalKey, uint32_t('S'));
    // Ctrl and S also arrive as the control character 0x13, which is the low five bits of 'S'
    // (0x53). The two UTF-8 bytes become the single character 0xe9.
    EXPECT_EQ(document.text, "\x13\xe9");
}

TEST_P(Displays, TakeFilesAndText) {
    DragDropData::ReserveType(DragDropData::kFileNames);
    document.AcceptDrops(DragDropData::kFileNames);
    user->Drop({200, 150}, "/usr/lib");
    EXPECT_TRUE(Wait([&] { return !document.dropped.empty(); }));
    // An existing folder is dropped, and it arrives as a path of drive C with a backslash at its
    // end.
    EXPECT_EQ(document.dropped, "C:\\usr\\lib\\");
    DragDropData::ResetTypes();

    EXPECT_TRUE(Clipboard::SetText("a\r\nb\xe9"));
    std::string text;
    EXPECT_TRUE(Clipboard::HasText() && Clipboard::GetText(text));
    // The line end comes back as a single line feed.
    EXPECT_EQ(text, "a\nb\xe9");
    const ClipboardFormat format = ClipboardFormat::Register("Test Modules", 0);
    EXPECT_EQ(ClipboardFormat::Register("Test Modules", 0).number, format.number);
    // The length is given because the data begins with a zero byte. Afterwards the text from
    // before has to be there still.
    EXPECT_TRUE(Clipboard::SetData(format.number, "\0x", 2));
    EXPECT_TRUE(Clipboard::HasFormat(format) && Clipboard::HasText());
}

TEST_P(Displays, FollowTheDesktop) {
    user->Resize(800, 500);
    // On a real desktop the new size is reported later, so it has to be awaited.
    EXPECT_TRUE(Wait([&] { return frame.GetClientHwnd()->GetRect() == TRect{0, 0, 800, 500}; }));
    Run();
    EXPECT_EQ(user->GetPixel(kInside) & 0xffffff, 0x112233u);
    user->Close();
    EXPECT_TRUE(Wait([&] { return !frame.HasWindow(); }));
    // The document's window goes with its frame. TearDown then destroys both once more, without
    // windows.
    EXPECT_FALSE(document.HasWindow());
}

INSTANTIATE_TEST_SUITE_P(Both, Displays, testing::Bool(),
                         [](const auto& info) { return info.param ? "Desktop" : "Memory"; });

}  // namespace
