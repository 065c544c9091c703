/*
 * Drags a payload between two test windows with simulated mouse and key input, and checks that the
 * drag ends, tells those involved and frees the payload. Begin presses the button over source and
 * starts the drag; the tests then move, release or interrupt it. Target takes what is over its
 * left half, so x 450 is taken and 550 is not. Types and clipboard blocks are checked apart from
 * this.
 */
#include "uia/DragDrop.h"

#include <gtest/gtest.h>

#include "gp/MemoryStorage.h"
#include "support/TestWindow.h"
#include "uia/Clipboard.h"
#include "uia/Cursors.h"
#include "uia/Keys.h"
#include "uia/MDIChildWindow.h"

using namespace ZA::UIA;

namespace {

TEST(DragDrop, TypesAreNumbers) {
    EXPECT_FALSE(DragDropData::HasRegisteredTypes());
    EXPECT_EQ(DragDropData::RegisterType("a"), 1);
    // Types are single bits: 1, 2, 4. Once 0x8000 is reserved, new ones carry that bit too and
    // count from 1 again.
    EXPECT_EQ(DragDropData::RegisterType("b"), 2);
    EXPECT_EQ(DragDropData::RegisterType("c"), 4);
    DragDropData::ResetTypes();
    EXPECT_EQ(DragDropData::ReserveType(0x8000), 0x8000);
    EXPECT_EQ(DragDropData::RegisterType("a"), 0x8001);
    EXPECT_EQ(DragDropData::RegisterType("b"), 0x8002);
    // The types are shared by the whole process, so they are cleared for the tests that follow.
    DragDropData::ResetTypes();
}

// Counts the living payloads, so one that is left behind or deleted twice shows in the number.
struct Payload : DragDropData {
    explicit Payload(int& count) : count(count) { ++count; }
    ~Payload() override { --count; }
    int& count;
};

// Takes what is dragged over its left half.
struct Target : Recorder<MDIChildWindow> {
    bool HandleEvent(int event, void* data) override {
        if (event == kDragOver) {
            auto& drag = *static_cast<DragEventData*>(data);
            if (drag.x < 100) drag.target = this;
            // Recorded even when refused, as the tests compare the whole row of events.
            events.push_back(event);
            return drag.x < 100;
        }
        return Recorder::HandleEvent(event, data);
    }
};

struct DragTest : testing::Test {
    DragTest() {
        program.OpenMainWindow();
        WindowParams params;
        params.flags |= WindowParams::kSize | WindowParams::kPosition | WindowParams::kClientSize;
        params.rect = {0, 0, 200, 200};
        source.Create(params);
        params.rect = {400, 0, 600, 200};
        target.Create(params);
        program.display.Settle();
    }
    void Begin(int32_t mode) {
        program.display.Press({100, 100});
        program.display.Settle();
        DragDescription drag;
        drag.mode = mode;
        drag.type = 4;
        drag.sourceWindow = &source;
        drag.sourceTarget = &observer;
        drag.payload = new Payload(payloads);
        drag.ownsPayload = true;
        BeginDrag(drag);
        target.events.clear();
    }
    struct Observer : EventTarget {
        bool HandleEvent(int event, void*) override {
            events.push_back(event);
            return true;
        }
        std::vector<int> events;
    };

    // Declared first and so destroyed last, after the windows made in it.
    TestProgram program;
    Target source, target;
    Observer observer;
    int payloads = 0;
};

TEST_F(DragTest, OverOtherWindowsAndDropped) {
    Begin(DragDescription::kLoopTracked);
    program.display.Move({450, 100});
    program.display.Settle();
    EXPECT_EQ(program.display.GetShownCursor(), GetSystemCursor(SystemCursor::kHand));
    program.display.Move({550, 100});
    program.display.Settle();
    EXPECT_EQ(program.display.GetShownCursor(), GetSystemCursor(SystemCursor::kNo));
    program.display.Move({450, 100});
    program.display.Release({450, 100});
    program.display.Settle();
    // At 550 the target is asked once more and refuses, so it hears that the drag left and then
    // gets a plain mouse move. Back at 450 it takes the drag again and gets the drop.
    const std::vector<int> expected{kDragOver, kDragOver, kDragLeft, kMouseMove, kDragOver, kDrop, kDragFinished};
    EXPECT_EQ(target.events, expected);
    EXPECT_EQ(observer.events, (std::vector<int>{kDropPending, kDragFinished}));
    EXPECT_FALSE(IsDragActive());
    EXPECT_EQ(payloads, 0);
}

TEST_F(DragTest, EscapeEndsWithoutADrop) {
    Begin(DragDescription::kWindowTracked);
    program.display.Move({50, 100});
    program.display.Key('S', platform::kCtrlDown);
    program.display.Settle();
    // Keys are kept from the window as long as the drag lasts.
    EXPECT_TRUE(source.keys.empty());
    EXPECT_EQ(source.Count(kDragLeft), 0);
    program.display.Key(27);
    program.display.Settle();
    EXPECT_EQ(source.Count(kDragLeft), 1);  // so it shows no drop any more
    EXPECT_FALSE(IsDragActive());
    EXPECT_EQ(payloads, 0);
    EXPECT_TRUE(observer.events.empty());
}

TEST_F(DragTest, LostButtonsAndWindowsEndIt) {
    Begin(DragDescription::kLoopTracked);
    program.display.Release({1270, 790});  // over nothing that takes part
    program.display.Move({450, 100});
    program.display.Settle();
    EXPECT_FALSE(IsDragActive());
    EXPECT_EQ(target.Count(kDrop), 0);

    // With the mouse freed, the end of the drag has to show in another way: after the next move in
    // the first round, after a command sent to source in the second.
    for (const bool isMoved : {true, false}) {
        Begin(DragDescription::kWindowTracked);
        program.display.LeaveProgram();  // which frees the mouse
        program.display.Settle();
        program.display.Release({450, 100});
        program.display.Settle();
        if (isMoved) program.display.Move({50, 100});
        program.display.Settle();
        if (!isMoved) source.GetHwnd()->Send(platform::MessageKind::kCommand, 1);
        EXPECT_FALSE(IsDragActive());
    }

    Begin(DragDescription::kWindowTracked);
    Begin(DragDescription::kWindowTracked);  // the first payload must not stay behind
    // A drag begun over another one frees the payload of the first, so one of two is left.
    EXPECT_EQ(payloads, 1);
    source.Destroy();
    EndDrag();
    EXPECT_EQ(payloads, 0);
}

TEST(Clipboard, KeepsBlocksBesideText) {
    using ZA::GP::IStorage;
    TestProgram program;
    const ClipboardFormat format = ClipboardFormat::Register("Modules", 0);
    ZA::GP::MemoryStorage storage, copy;
    EXPECT_FALSE(Clipboard::GetStorage(format, copy));
    storage.CreateStepped(IStorage::kReadWrite, 100, 100);
    storage.Write("wires", 5);
    EXPECT_TRUE(Clipboard::SetStorage(format, storage));
    // Setting a text, even an empty one, must not drive out the block set before it.
    EXPECT_TRUE(Clipboard::SetText(""));
    ASSERT_TRUE(Clipboard::GetStorage(format, copy));
    char text[6] = {};
    // The copy comes back rewound, ready to be read from its start.
    EXPECT_EQ(copy.Tell(), 0);
    copy.Read(text, 5);
    EXPECT_STREQ(text, "wires");
    std::string empty = "x";
    EXPECT_TRUE(Clipboard::GetText(empty));
    EXPECT_EQ(empty, "");
}

}  // namespace
