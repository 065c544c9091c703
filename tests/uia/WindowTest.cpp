/*
 * Runs windows on a simulated display: a test creates them in a TestProgram, queues pointer and
 * key input or resizes the main window, and calls Settle() before it looks at pixels, rectangles
 * or the events a Recorder has collected. Document windows have a frame, so their client area
 * starts 1 pixel right of and 23 below their corner, and the outer size is 2 wider and 24 higher.
 * Many expected numbers follow from these offsets.
 */
#include <gtest/gtest.h>

#include "support/TestWindow.h"
#include "uia/ChildWindow.h"
#include "uia/DrawContext.h"
#include "uia/Keys.h"
#include "uia/MDIChildWindow.h"
#include "uia/Pen.h"
#include "uia/Picture.h"
#include "uia/PopupWindow.h"

using namespace ZA::UIA;
using platform::kAltDown;
using platform::kCtrlDown;
using platform::kShiftDown;

namespace {

using Document = Recorder<MDIChildWindow>;

// Left and top place the outer corner, while width and height are those of the client area: a
// document made with 300 x 200 measures 302 x 224 outside. The flags are added to the defaults,
// not put in their place.
WindowParams At(int32_t left, int32_t top, int32_t width, int32_t height, uint32_t options = 0) {
    WindowParams params;
    params.flags |= WindowParams::kSize | WindowParams::kPosition | WindowParams::kClientSize;
    params.rect = {left, top, left + width, top + height};
    params.options = options;
    return params;
}

// Shows a picture, as the windows of the form toolkit do.
struct PictureWindow : Document {
    explicit PictureWindow(uint32_t colour) {
        // Larger than any window here, so a paint request never reaches beyond the picture.
        picture.Resize(2000, 2000, true);
        picture.Clear(colour);
    }
    bool HandleEvent(int event, void* data) override {
        // Paint events are answered here and do not get to the Recorder; the others are still
        // recorded.
        if (event != kPaint) return Document::HandleEvent(event, data);
        static_cast<PaintEventData*>(data)->context->DrawPicture(picture);
        return true;
    }
    Picture picture;
};

TEST(Window, WithoutASystemWindowEverythingIsNeutral) {
    MDIChildWindow window;
    TRect rect{1, 2, 3, 4};
    TPoint point;
    // The variables start with other values, so the checks below show that the getters overwrite
    // them. A missing position is {-1, -1}, as {0, 0} would be a real place.
    Size size{5, 5};
    WindowStateRecord state;
    state.left = 7;
    window.GetRect(rect, true);
    window.GetPosition(point, false);
    window.GetSize(size, true);
    window.GetState(state);
    EXPECT_EQ(rect, TRect());
    EXPECT_EQ(point, (TPoint{-1, -1}));
    EXPECT_EQ(size, Size());
    EXPECT_EQ(state, WindowStateRecord());
    // Each call must return false for the next to run, so one expression checks all of them.
    EXPECT_FALSE(window.IsVisible() || window.IsNormal() || window.Destroy() || window.ReleaseCapture() ||
                 window.ReleaseFocus() || window.SetSize({1, 1}, true));
    EXPECT_EQ(window.BeginDraw(), nullptr);
}

TEST(Window, CreationRecordTakesPlacedStatesOnly) {
    const TestProgram program;
    WindowStateRecord state;
    WindowParams params;
    params.ApplyState(state);
    state.left = 10;
    // A left edge without a size does not make a placed state, so the flags still hold just their
    // default.
    params.ApplyState(state);
    EXPECT_EQ(params.flags, uint32_t(WindowParams::kBackground));
    state.top = 20;
    state.width = 300;
    state.height = 200;
    state.layer = WindowStateRecord::kTopmost;
    params.ApplyState(state);
    // The record stores a place and a size, the parameters hold edges: 10 + 300 and 20 + 200.
    EXPECT_EQ(params.rect, (TRect{10, 20, 310, 220}));
    EXPECT_EQ(params.options, uint32_t(WindowParams::kTopmost));
}

TEST(Window, DocumentsPaintClipAndOverlap) {
    TestProgram program;
    program.OpenMainWindow();
    PictureWindow back(0xff112233), front(0xff445566);
    back.Create(At(20, 20, 300, 200));
    front.Create(At(200, 100, 300, 200));
    program.display.Settle();
    // Title bar and border lie around the client area.
    EXPECT_EQ(program.display.GetPixel({21, 43}), 0xff112233u);
    EXPECT_EQ(program.display.GetPixel({201, 123}), 0xff445566u);
    EXPECT_NE(program.display.GetPixel({21, 42}), 0xff112233u);

    back.BringToTop();
    program.display.Settle();
    // This point lies in both windows, so its colour tells which one is on top.
    EXPECT_EQ(program.display.GetPixel({210, 130}), 0xff112233u);
    // Once when created and once when brought back to the top.
    EXPECT_EQ(back.Count(kWindowActivated), 2);

    // Only the part that was asked for is copied.
    back.picture.Clear(0xff000001);
    // Right and bottom edges are exclusive: the pixel at 10 gets the new colour, while the one at
    // 20 keeps the old one, although the picture has changed there as well.
    back.InvalidateRect({10, 10, 20, 20});
    program.display.Settle();
    EXPECT_EQ(program.display.GetPixel({21 + 10, 43 + 10}), 0xff000001u);
    EXPECT_EQ(program.display.GetPixel({21 + 20, 43 + 10}), 0xff112233u);
}

TEST(Window, RubberBandsComeAndGo) {
    TestProgram program;
    program.OpenMainWindow();
    PictureWindow window(0xff112233);
    window.Create(At(0, 0, 200, 100));
    program.display.Settle();
    Pen pen;
    pen.Realize({0, 1, PenSpec::kInvert});
    // Each run draws the same shapes with an inverting pen, so the second run must undo the first.
    // A pixel touched twice within one run would already be back to its old colour.
    const auto draw = [&] {
        DrawContext* const context = window.BeginDraw();
        // Shifts what follows by 5, so the frame from 10 to 12 covers the pixels 15 and 16 in both
        // directions.
        context->SetState({5, 5});
        context->DrawFrame({10, 10, 12, 12}, pen);
        context->DrawFrame({10, 10, 11, 50}, pen);  // too narrow
        context->DrawLine(30, 30, 60, 47, pen);
        window.EndDraw(context);
        program.display.Settle();
    };
    draw();
    for (const TPoint corner : {TPoint{15, 15}, {16, 15}, {15, 16}, {16, 16}}) {
        // Adding {1, 23} turns a client position into a display position, and 0xffeeddcc is
        // 0xff112233 with its colour bits inverted.
        EXPECT_EQ(program.display.GetPixel(corner + TPoint{1, 23}), 0xffeeddccu);
    }
    draw();
    // Looks at the whole client area, so a stray pixel of the slanted line or of the narrow frame
    // would be found too.
    for (int32_t y = 0; y < 100; ++y)
        for (int32_t x = 0; x < 200; ++x) ASSERT_EQ(program.display.GetPixel({x + 1, y + 23}), 0xff112233u);
}

TEST(Window, MouseEventsCarryPlaceButtonAndAction) {
    TestProgram program;
    program.OpenMainWindow();
    Document window;
    window.Create(At(100, 50, 300, 200));
    program.display.DoubleClick({151, 83});
    program.display.Turn({151, 83}, -1);
    program.display.Settle();
    // Press, release, double click and release: the second press arrives as the double click.
    ASSERT_EQ(window.buttons.size(), 4u);
    // The client area starts at {101, 73}, so {151, 83} becomes {50, 10}.
    EXPECT_EQ(window.buttons[0].x, 50);
    EXPECT_EQ(window.buttons[0].y, 10);
    EXPECT_EQ(window.buttons[0].action, kPress);
    EXPECT_EQ(window.buttons[1].action, kRelease);
    EXPECT_EQ(window.buttons[2].action, kDoubleClick);
    EXPECT_EQ(window.Count(kMouseWheel), 1);

    window.SetCapture();
    // Left of and above the window. With the capture set the move still arrives, with negative
    // client coordinates: 90 - 101 and 40 - 73.
    program.display.Move({90, 40});
    program.display.Settle();
    EXPECT_EQ(window.moves.back().x, -11);
    EXPECT_EQ(window.moves.back().y, -33);
    window.ReleaseCapture();
    program.display.Move({90, 40});
    program.display.Settle();
    // A capture the window gives up itself is not reported as lost.
    EXPECT_EQ(window.Count(kCaptureLost), 0);

    program.display.Click({90, 40});  // ends what is being typed in it
    program.display.Settle();
    EXPECT_EQ(window.Count(kFocusLost), 1);
}

TEST(Window, OneButtonCountsAtATime) {
    TestProgram program;
    program.OpenMainWindow();
    Document window;
    window.Create(At(100, 50, 300, 200));
    // The left button is pressed first and owns the sequence until it is released. The right
    // button's press and release in between and after bring no events, which leaves two, the last
    // at 171 - 101 = 70.
    program.display.Press({151, 83});
    program.display.Press({161, 83}, platform::kRightPointerButton);
    program.display.Release({171, 83});
    program.display.Release({181, 83}, platform::kRightPointerButton);
    program.display.Settle();
    ASSERT_EQ(window.buttons.size(), 2u);
    EXPECT_EQ(window.buttons[1].x, 70);
}

TEST(Window, KeysTextAndShortcuts) {
    TestProgram program;
    program.app.SetAccelerator(kCtrl | 'S', 77);
    program.app.SetAccelerator(kAlt | 'X', 78);
    program.OpenMainWindow();
    Document window;
    window.Create(At(0, 0, 300, 200));
    program.display.Type("aB");
    program.display.Key('S', kCtrlDown);
    program.display.Key('X', kAltDown);
    // These presses carry no modifier, so they are recorded as keys but start no command. They add
    // no text either.
    for (const bool isRepeated : {false, true}) program.display.KeyDown('S', isRepeated);
    program.display.Key(27);
    program.display.Settle();
    // Ctrl+S also yields the control character 0x53 & 0x1f = 0x13, and key 27 yields 0x1b. Alt+X
    // leaves no text.
    EXPECT_EQ(window.text, "aB\x13\x1b");
    EXPECT_EQ(program.app.commands, (std::vector<int32_t>{77, 78}));
    // Two typed letters, two shortcuts, two presses of S and key 27. Index 5 is therefore the
    // repeated S.
    ASSERT_EQ(window.keys.size(), 7u);
    EXPECT_EQ(window.keys[2].key, kCtrl | uint32_t('S'));
    EXPECT_EQ(window.keys[5].firstPress, 0);

    window.keys.clear();
    // From here on the window reports key presses as handled. It is asked before the shortcuts, so
    // Ctrl+S no longer reaches the program.
    window.handled = {kKeyDown};
    program.display.Key(38);
    program.display.Key('S', kCtrlDown);
    program.display.Settle();
    EXPECT_EQ(window.keys[0].key, uint32_t(kKeyArrowUp));
    EXPECT_EQ(program.app.commands.size(), 2u);  // handled keys are no shortcuts
}

TEST(Window, ClosingAsksAndDeletesOnlyAfterwards) {
    TestProgram program;
    program.OpenMainWindow();
    // Destroys itself while handling an event. The system window must be gone at once, but the
    // object has to live until the handler has returned, since the code after Destroy() still
    // reads its members.
    struct SelfDeleting : Document {
        explicit SelfDeleting(bool& gone) : gone(gone) {}
        ~SelfDeleting() override { gone = true; }
        bool HandleEvent(int event, void* data) override {
            // The recorder runs first, while the window still exists.
            const bool result = Document::HandleEvent(event, data);
            if (event == kMouseButton) {
                Destroy();
                EXPECT_FALSE(gone);
                EXPECT_FALSE(HasWindow());
            }
            return result;
        }
        bool& gone;
    };
    // Lives outside the window, because the destructor writes to it through the reference.
    bool gone = false;
    // Owned by itself once auto delete is on, so the test must not delete it.
    auto* const window = new SelfDeleting(gone);
    window->SetAutoDelete(true);
    window->Create(At(0, 0, 300, 200));
    // The click on the close box just asks, and the refusal keeps the window. The later click in
    // the client area calls Destroy(), which does not ask.
    window->mayClose = false;
    program.display.Click({290, 12});  // its close box
    program.display.Settle();
    EXPECT_TRUE(window->IsVisible());
    program.display.Click({100, 100});
    program.display.Settle();
    EXPECT_TRUE(gone);
}

TEST(Window, ToolsStayInTheMainWindowWhereTheDesktopChoosesPlaces) {
    TestProgram program;
    // Here the desktop does not let the program place its own windows, so tools are kept within
    // the main window.
    program.display.placesWindows = false;
    program.OpenMainWindow();
    program.display.ResizeMainWindow(600, 400);
    program.display.Settle();
    Recorder<PopupWindow> tool;
    WindowParams params = At(100, 50, 300, 200);
    params.parent = &program.frame;
    params.flags |= WindowParams::kParent;
    tool.Create(params);
    tool.Show(true);
    // Grabs the title bar and pulls by {700, 640}, far beyond the 600 x 400 main window. The tool
    // stops with its lower right corner at that of the main window.
    program.display.Drag({200, 60}, {900, 700});
    program.display.Settle();
    TRect rect;
    tool.GetRect(rect, false);
    EXPECT_EQ(rect.GetWidth(), 302);
    EXPECT_EQ((TPoint{rect.right, rect.bottom}), (TPoint{600, 400}));
    // Shrinking the main window must pull the tool along, or it would be out of reach.
    program.display.ResizeMainWindow(500, 300);
    program.display.Settle();
    tool.GetRect(rect, false);
    EXPECT_EQ((TPoint{rect.right, rect.bottom}), (TPoint{500, 300}));
}

TEST(Window, DocumentsAreMaximisedTogether) {
    TestProgram program;
    program.OpenMainWindow();
    Document one, two;
    one.Create(At(0, 0, 300, 200));
    one.Maximize();
    // Asks for a normal place, but takes over the maximised state of the document before it. Its
    // client area then fills the 1280 x 800 of the main window.
    two.Create(At(50, 50, 300, 200));
    EXPECT_TRUE(two.IsMaximized());
    Size size;
    two.GetSize(size, true);
    EXPECT_EQ(size, (Size{1280, 800}));
    WindowStateRecord state;
    two.GetState(state);
    EXPECT_EQ(state.state, WindowStateRecord::kMaximized);
    // The record keeps the normal place and size next to the maximised state, so that both can be
    // restored later.
    EXPECT_EQ(state.width, 300);
    EXPECT_EQ(state.left, 50);
    EXPECT_EQ(state.layer, WindowStateRecord::kMdiChild);

    state.state = WindowStateRecord::kNormal;
    // Returning one document to normal does so for the other as well.
    two.SetState(state);
    EXPECT_TRUE(one.IsNormal());
    two.GetSize(size, true);
    EXPECT_EQ(size, (Size{300, 200}));

    program.display.Key(115, kCtrlDown);  // Ctrl+F4
    program.Run();
    EXPECT_FALSE(two.HasWindow());
    // The first activation came with creation, the second when closing the other document handed
    // the top place back.
    EXPECT_EQ(one.Count(kWindowActivated), 2);
}

TEST(Window, ArrangesDocuments) {
    TestProgram program;
    program.OpenMainWindow();
    Document windows[2];
    // The document created last is the active one and gets the first tile, which is why the
    // indices are swapped below.
    for (Document& window : windows) window.Create(At(0, 0, 100, 100));
    program.frame.GetHwnd()->Send(platform::MessageKind::kCommand, kCommandTileVertically);
    TRect one, two;
    windows[1].GetRect(one, false);
    windows[0].GetRect(two, false);
    // Two documents share the width of 1280, 640 each, over the full height. Tiled horizontally,
    // each gets 800 / 2 = 400 rows.
    EXPECT_EQ(one, (TRect{0, 0, 640, 800}));
    EXPECT_EQ(two, (TRect{640, 0, 1280, 800}));
    program.frame.GetHwnd()->Send(platform::MessageKind::kCommand, kCommandTileHorizontally);
    windows[1].GetRect(one, false);
    EXPECT_EQ(one, (TRect{0, 0, 1280, 400}));
}

TEST(Window, DragsAndSizesByTheFrame) {
    TestProgram program;
    program.OpenMainWindow();
    Document window;
    window.Create(At(100, 100, 300, 200));
    // Starts 10 rows below the upper edge, in the title bar, so the window moves by {20, 30} and
    // keeps its outer size of 302 x 224.
    program.display.Drag({150, 110}, {170, 140});
    program.display.Settle();
    TRect rect;
    window.GetRect(rect, false);
    EXPECT_EQ(rect, (TRect{120, 130, 422, 354}));
    // Takes the last pixel of the lower right corner, as right and bottom are exclusive. Both
    // edges move by 50 while the upper left corner stays.
    program.display.Drag({421, 353}, {471, 403});
    program.display.Settle();
    window.GetRect(rect, false);
    EXPECT_EQ(rect, (TRect{120, 130, 472, 404}));
    // A lower bound, since the number of size events sent during a drag is left open.
    EXPECT_GE(window.Count(kWindowSize), 2);
}

TEST(Window, ToolBarIsDockedAboveTheDocuments) {
    TestProgram program;
    program.OpenMainWindow();
    Recorder<ChildWindow> bar;
    // The bar keeps its height of 30, but its width of 50 gives way to that of the main window,
    // also after a resize.
    WindowParams params = At(0, 0, 50, 30);
    params.flags |= WindowParams::kParent;
    params.parent = &program.frame;
    bar.Create(params);
    program.frame.SetToolbar(&bar);
    EXPECT_EQ(program.frame.GetClientHwnd()->GetRect(), (TRect{0, 30, 1280, 800}));
    program.display.ResizeMainWindow(1000, 700);
    program.display.Settle();
    EXPECT_EQ(program.frame.GetClientHwnd()->GetRect(), (TRect{0, 30, 1000, 700}));
    Size size;
    bar.GetSize(size, true);
    EXPECT_EQ(size, (Size{1000, 30}));
    bar.Show(false);
    // Setting the bar again renews the layout. A hidden bar takes no space, so the documents start
    // at 0.
    program.frame.SetToolbar(&bar);
    EXPECT_EQ(program.frame.GetClientHwnd()->GetRect().top, 0);
}

TEST(Window, PopupsStayWhileTheDesktopPlacesTheMaximisedWindow) {
    TestProgram program;
    program.OpenMainWindow();
    program.frame.Maximize();
    program.display.Settle();
    Recorder<PopupWindow> tool;
    WindowParams params = At(100, 100, 200, 100);
    params.flags |= WindowParams::kParent;
    params.parent = &program.frame;
    tool.Create(params);
    tool.Show(true);
    const TRect before = tool.GetHwnd()->GetRect();
    // Plays the desktop, which puts the maximised window 19 rows lower. The popup must not move
    // along with it.
    program.frame.GetHwnd()->SetRect({0, 19, 1280, 800});
    EXPECT_EQ(tool.GetHwnd()->GetRect(), before);
}

TEST(Window, PopupsLieInTheMainWindowOrOnTheirOwn) {
    // The display is larger than the 1000 x 700 main window, so there is room for popups beside
    // it.
    TestProgram program(1600, 900);
    WindowParams main = At(0, 0, 1000, 700);
    program.frame.Create(main);
    program.frame.Show(true);
    Recorder<PopupWindow> tool;
    WindowParams params = At(100, 100, 200, 100);
    params.flags |= WindowParams::kParent;
    params.parent = &program.frame;
    tool.Create(params);
    tool.Show(true);
    program.display.Click({150, 150});
    program.display.Settle();
    EXPECT_EQ(tool.buttons.size(), 2u);
    WindowStateRecord state;
    tool.GetState(state);
    EXPECT_EQ(state.layer, WindowStateRecord::kToolWindow);

    // About 200 wide, the popup now reaches past the edge at 1000. The click at 1100 lies outside
    // the main window and must still find it.
    tool.SetPosition({950, 100}, false);  // across the edge of the main window
    program.display.Click({1100, 150});
    program.display.Settle();
    EXPECT_EQ(tool.buttons.size(), 4u);
    tool.SetPosition({5000, 5000}, false);
    TPoint position;
    tool.GetPosition(position, false);
    // A place beyond the display is pulled back until 4 pixels remain inside: 1600 - 4 and 900 -
    // 4.
    EXPECT_EQ(position, (TPoint{1596, 896}));
}

TEST(Window, TitlesShowTheModifiedMark) {
    TestProgram program;
    program.OpenMainWindow();
    Document window;
    window.Create(At(0, 0, 300, 200));
    window.SetTitle("Bass");
    window.SetModified(true);
    // Setting the mark twice must not add a second star.
    window.SetModified(true);
    EXPECT_EQ(window.GetHwnd()->GetTitle(), "Bass*");
    window.SetModified(false);
    EXPECT_EQ(window.GetHwnd()->GetTitle(), "Bass");
}

}  // namespace

TEST(StoredPlaces, EndUpWithinReach) {
    using namespace ZA::UIA;
    TestProgram program;
    program.OpenMainWindow();
    // Stored place, client size and the place expected on a main window of 1280 x 800. A window
    // partly outside stays where its title bar can be reached. One beyond the right edge is moved
    // fully inside: a client width of 398 is 400 outside, and 1280 - 400 = 880. In the last case
    // place plus size would overflow 32 bits.
    const struct {
        TPoint place;
        Size size;
        TPoint shownAt;
    } cases[] = {{{1000, 600}, {400, 300}, {1000, 600}},  // its title bar is there
                 {{1400, 20}, {398, 300}, {880, 20}},
                 {{-900, -50}, {400, 300}, {0, 0}},
                 {{0, 0}, {60000, 60000}, {0, 0}},
                 {{INT32_MAX, INT32_MAX}, {INT32_MAX, INT32_MAX}, {0, 0}}};
    for (const auto& c : cases) {
        const WindowStateRecord stored = {WindowStateRecord::kNormal, c.place.x, c.place.y, c.size.width,
                                          c.size.height};
        // A stored state can be applied before creation or to an existing window, and both ways
        // must end at the same place.
        for (const bool atCreation : {true, false}) {
            MDIChildWindow window;
            WindowParams params;
            if (atCreation) params.ApplyState(stored);
            window.Create(params);
            if (!atCreation) window.SetState(stored);
            TPoint place;
            Size size;
            window.GetPosition(place, false);
            window.GetSize(size, true);
            EXPECT_EQ(place, c.shownAt) << c.place.x;
            // Sizes larger than the main window are cut to its client area, smaller ones are kept.
            EXPECT_EQ(size, (Size{std::min(c.size.width, 1280), std::min(c.size.height, 800)})) << c.place.x;
        }
    }
}
