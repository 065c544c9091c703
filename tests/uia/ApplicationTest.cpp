/*
 * Drives a test program through its display: timers tick in order, quitting is refused and
 * allowed, arguments are parsed and a shortcut becomes a command. A step queued with Then runs
 * inside a later loop such as Run, which is how a test acts while the program is busy.
 */
#include <gtest/gtest.h>

#include <functional>

#include "support/TestWindow.h"
#include "uia/CommandLine.h"
#include "uia/Keys.h"
#include "uia/MDIChildWindow.h"

using namespace ZA::UIA;

namespace {

struct Ticker : EventTarget {
    Ticker(std::string& order, char name) : order(order), name(name) {}
    bool HandleEvent(int event, void* data) override {
        if (event != kTimer) return false;
        // The letter goes in before onTick, which may count the letters or tick again.
        order += name;
        if (onTick) onTick(static_cast<TimerEventData*>(data)->entry);
        return true;
    }
    std::string& order;
    char name;
    std::function<void(TimerEntry*)> onTick;
};

TEST(Application, TimersTickInTheirOrder) {
    TestProgram program;
    std::string order;
    Ticker a(order, 'a'), b(order, 'b'), c(order, 'c'), d(order, 'd'), slow(order, 's');
    // The third argument ranks the timers, highest first, and equals go in the order they were
    // added: a, d, c, b, slow. The second spaces them out, so slow with 80 joins in at the second
    // tick while b with 40 is in both.
    program.app.AddTimer(&a, 0, 10);
    program.app.AddTimer(&b, 40, -10);
    program.app.AddTimer(&c, 0, 5);
    program.app.AddTimer(&d, 0, 10);
    program.app.AddTimer(&slow, 80, -20);
    program.display.Tick();
    program.display.Tick();
    EXPECT_EQ(order, "adcbadcbs");
    program.display.Tick(400);  // late ticks don't pile up
    EXPECT_EQ(order, "adcbadcbsadcb");
}

TEST(Application, TimersMayEndInsideATick) {
    TestProgram program;
    std::string order;
    Ticker once(order, 'a'), opener(order, 'b');
    once.onTick = [&](TimerEntry* entry) { program.app.RemoveTimer(entry); };
    // As a dialog does that is opened by a tick: others go on inside it.
    opener.onTick = [&](TimerEntry* entry) {
        // a has removed itself, then b ticks inside its own tick until the log is abbbb, five
        // letters long. On the way back the same entry is removed three times, and the last Tick
        // finds no timer left.
        if (order.size() > 4) return;
        program.display.Tick();
        program.app.RemoveTimer(entry);
    };
    program.app.AddTimer(&once, 0, 1);
    program.app.AddTimer(&opener, 0, 0);
    program.display.Tick();
    program.display.Tick();
    EXPECT_EQ(order, "abbbb");
}

TEST(Application, QuitsWhenAllowed) {
    TestProgram program;
    program.OpenMainWindow();
    CommandEventData quit{kCommandQuit};
    program.app.mayQuit = false;
    program.app.SendEvent(kCommand, &quit);
    program.display.CloseMainWindow();
    program.display.Settle();
    EXPECT_TRUE(program.frame.HasWindow());
    program.app.mayQuit = true;
    // Queued first, because Run comes back only when the program ends.
    program.display.Then([&] { program.display.CloseMainWindow(); });
    program.app.Run();
    EXPECT_FALSE(program.frame.HasWindow());
}

TEST(Application, CommandLine) {
    struct Case {
        std::vector<const char*> arguments;
        bool result;
        int32_t flags;
        std::string file;
    };
    const Case cases[] = {
        {{"/"}, true, CommandLine::kOpenFile, "C:\\"},
        {{"-p", "/", "/usr"}, true, 20, "C:\\usr"},
        {{"-P", "/usr"}, true, CommandLine::kOpenFile, "C:\\usr"},
        {{"-pt", "/a", "/b", "/c", "/d"}, false, 36, ""},
        {{"/regserver", "/a"}, false, 5, ""},
        {{}, true, CommandLine::kUndecided, ""},
    };
    TestProgram program;
    for (const Case& c : cases) {
        std::vector<const char*> arguments{"kalvoro"};
        arguments.insert(arguments.end(), c.arguments.begin(), c.arguments.end());
        Application::SetArguments(int(arguments.size()), arguments.data());
        CommandLine line;
        EXPECT_EQ(program.app.ParseCommandLine(line), c.result);
        EXPECT_EQ(line.flags, c.flags);
        EXPECT_EQ(line.fileName, c.file);
    }
}

TEST(Application, ShortcutsWorkWithoutADocument) {
    TestProgram program;
    HMenuBar bar;
    bar.CreateMenuBar();
    HMenu file;
    file.CreatePopup();
    file.InsertItem(-1, "Save", 5, 0, kCtrl | 'S');
    bar.InsertSubmenu(-1, "&File", file);
    program.app.SetMainMenu(bar);
    program.OpenMainWindow();
    program.display.Key('S', platform::kCtrlDown);
    program.Run();
    EXPECT_EQ(program.app.commands, (std::vector<int32_t>{5}));
}

TEST(Application, KeyTables) {
    EXPECT_EQ(KeyFromVirtualKey(65), 65);
    EXPECT_EQ(KeyFromVirtualKey(16), kKeyNone);
    // 210 is 82 + 128, and the added bit parts these two keys.
    EXPECT_EQ(KeyFromScanCode(210), kKeyKeypad0);
    EXPECT_EQ(KeyFromScanCode(82), kKeyInsert);
    EXPECT_STREQ(GetKeyName(kKeyLeftBracket), "");
}

}  // namespace
