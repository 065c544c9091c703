// The OSC Setup window in the running program.

#include <gmock/gmock.h>

#include "app/osc/OscSetupDialog.h"
#include "gp/Settings.h"
#include "model/parameters/TSrcVar.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/lists/ListControl.h"
#include "pvx/lists/ListData.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FormIds.h"
#include "support/program/RunningProgram.h"
#include "support/sound/OscPeer.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"

using namespace std::string_literals;
using namespace ZA::PVX;
using testing::HasSubstr;

// Each test gets a fresh RunningProgram and works the OSC Setup window with simulated clicks and
// keys, while mPeer plays the other device on the network. Checks read both the window's controls
// and the port manager behind them.
class OscSetupThreads : public testing::Test {
protected:
    using Id = OscSetupForm::ControlId;

    // Looked up afresh on each call, because Restart replaces the program and its document; a
    // reference kept across a restart would dangle.
    TOSCPortManager& Osc() { return *mProgram->Document().mOscManager; }
    void Restart() {
        // The old program has to be gone before the new one is built. Assigning alone would
        // construct the second while the first still lived and held its port.
        mProgram.reset();
        mProgram = std::make_unique<RunningProgram>(RunningProgram::kWithLastSettings);
    }
    // Not a button id: InWindow takes this value to mean the key instead of a click.
    static constexpr int32_t kEscapeKey = -1;
    // Opens the window from the menu, does this in it, and presses OK, another button or Escape.
    void InWindow(const std::function<void()>& steps, int32_t button = OscSetupDialog::kOk) {
        bool wasOpen = false;
        // The steps are queued before the menu command runs, since the window is expected to be
        // closed again once Choose returns. wasOpen is captured by reference and shows that the
        // steps really ran, with the window in place.
        mProgram->display.Then([&] {
            wasOpen = mProgram->FindWindow("OSC Setup");
            steps();
            if (button == kEscapeKey) return mProgram->Key(platform::VirtualKey::kEscape);
            mProgram->Click(mProgram->FindControl(FormId::kOscButtons, button));
        });
        ASSERT_TRUE(mProgram->Choose(Command::kShowOscSettings));
        EXPECT_TRUE(wasOpen);
        EXPECT_FALSE(mProgram->FindWindow("OSC Setup"));
    }
    // The result is dereferenced unchecked, so the id has to exist in the kOsc form with the type
    // asked for. Switches are the default type.
    template <class T = SwitchControl>
    T& Get(Id id) {
        return *mProgram->FindControl<T>(FormId::kOsc, id);
    }
    std::string Text(Id id) { return Get<TextEditControl>(id).GetText(); }
    void Press(Id id) {
        mProgram->Tick(15);  // no double click
        mProgram->Click(&Get<Control>(id));
    }
    // The field is emptied first so that the typed text replaces the old content. The click puts
    // the field into editing, and the Enter key ends it.
    void Enter(Id id, const std::string& text) {
        Get<TextEditControl>(id).SetText("");
        Press(id);
        mProgram->Type(text);
        mProgram->Key(platform::VirtualKey::kEnter);
    }
    void SetPort(Id id, int32_t port) { Get<ValueEditControl>(id).SetValue(ControlValue::FromInt(port)); }
    // Hands the control a made-up change event, so no menu has to open. The index is the menu row,
    // counted from 0.
    void Choose(Id id, int32_t index) {
        MenuEventData choice{{}, index, nullptr};
        Get<ButtonMenuControl>(id).OnControlEvent(id, kChanged, &choice);
    }
    // The list is keyed by identifier: applying a name that is already listed changes that row and
    // adds none. The fields must be filled before Apply is pressed.
    void AddHost(const std::string& identifier, int32_t port) {
        Enter(Id::kRemoteIdentifier, identifier);
        Enter(Id::kRemoteAddress, "127.0.0.1");
        SetPort(Id::kRemotePort, port);
        Press(Id::kApplyRemote);
    }
    // Joins the rows as "identifier address port;", so one comparison covers content, order and
    // count. An empty list gives an empty string.
    std::string Hosts() {
        const ListControl& list = Get<ListControl>(Id::kHosts);
        std::string text;
        for (int32_t row = 0; row < list.GetRowCount(); ++row)
            text += list.GetCellText(row, 0) + " " + list.GetCellText(row, 1) + " " + list.GetCellText(row, 2) + ";";
        return text;
    }
    // Sends from mPeer to the port the manager has open, then lets the program run so that the
    // message is handled before the test looks at the outcome.
    void Hear(std::string_view bytes) {
        mPeer.Send(Osc(), bytes);
        mProgram->Listen();
        mProgram->Tick(2);
    }

    std::unique_ptr<RunningProgram> mProgram = std::make_unique<RunningProgram>();
    OscPeer mPeer;
};

TEST_F(OscSetupThreads, SwitchesOscOnForThisRunAndTheNext) {
    EXPECT_FALSE(Osc().IsRunning());
    // Holds a port so that the first activation must fail. The number stays usable afterwards,
    // because resetting the peer releases it.
    auto squatter = std::make_unique<OscPeer>();
    const int32_t port = squatter->Address().port;
    InWindow([&] {
        // The bar is not kept in an identifier: "a|b" reads back as "a_b" below, and the ping
        // reply uses that form too.
        Enter(Id::kLocalIdentifier, "a|b");
        SetPort(Id::kLocalPort, port);
        Press(Id::kActivate);
        EXPECT_THAT(mProgram->GetMessages(), testing::ElementsAre(HasSubstr(std::to_string(port) + " is used")));
        // A failed opening puts the switch back to off, so the next press is an attempt to switch
        // on again.
        EXPECT_FALSE(Get(Id::kActivate).GetValue());
        squatter.reset();
        Press(Id::kActivate);
        EXPECT_TRUE(Get(Id::kActivate).GetValue());
        EXPECT_EQ(Text(Id::kLocalIdentifier), "a_b");
    });
    // The first round checks the program that was just set up, the second one that started from
    // the saved settings. The Restart at the end of the second round leaves a third program
    // running.
    for (int run = 0; run < 2; ++run) {
        Hear(OscBytes("/heard", {1}));
        EXPECT_TRUE(mProgram->Document().mEnsCom->oscAddressMap.contains("/heard"));
        Hear(OscBytes("/__PING", {}));
        EXPECT_EQ(DescribeOsc(mPeer.Receive().bytes), "/__PONG 'a_b'");
        Restart();
    }

    // The program must let go of the port before another socket can bind it; the next start then
    // finds it taken.
    mProgram.reset();
    platform::UdpSocket other;
    other.Open();
    other.Bind(OscNetAddress::kLoopback, static_cast<uint16_t>(port));
    Restart();
    EXPECT_THAT(mProgram->GetMessages(), testing::ElementsAre(HasSubstr(" is used")));
    // The other socket still holds the port, yet this start reports nothing: the failed start
    // before it has left OSC switched off in the settings.
    Restart();
    EXPECT_EQ(mProgram->LastMessage(), "");
    EXPECT_FALSE(Osc().IsRunning());
}

TEST_F(OscSetupThreads, OkOpensAnotherPortAndCancelBringsBackWhatWasNotApplied) {
    // The temporary peer gives up its port at the end of the expression, which leaves a number
    // that the program can open.
    const auto findPort = [] { return OscPeer().Address().port; };
    const int32_t first = findPort();
    InWindow([&] {
        SetPort(Id::kLocalPort, first);
        Press(Id::kActivate);
        AddHost("Desk", 9000);
    });
    const int32_t second = findPort();
    // Apply is not pressed here, so it is OK itself that moves the open port from first to second.
    InWindow([&] { SetPort(Id::kLocalPort, second); });
    EXPECT_EQ(Osc().GetOpenPort(), second);

    // Ways to leave the window in a changed state, each of which Cancel and Escape must take back:
    // OSC switched off, OSC reopened on another port, an OK that failed, and edits to the name,
    // roles, hosts and time offset.
    const std::function<void()> changes[] = {
        [&] { Press(Id::kActivate); },
        [&] {
            Press(Id::kActivate);
            SetPort(Id::kLocalPort, findPort());
            Press(Id::kActivate);
            EXPECT_NE(Osc().GetOpenPort(), second);
        },
        [&] {
            // mPeer holds this port, so OK fails and the window stays open with OSC off. The
            // closing click or key from InWindow then ends it.
            SetPort(Id::kLocalPort, mPeer.Address().port);
            mProgram->Click(mProgram->FindControl(FormId::kOscButtons, OscSetupDialog::kOk));
            EXPECT_THAT(mProgram->LastMessage(), HasSubstr(" is used"));
            EXPECT_FALSE(Get(Id::kActivate).GetValue());
        },
        [&] {
            Enter(Id::kLocalIdentifier, "other");
            Press(Id::kActivate);
            Press(Id::kClockMaster);
            Get<ListControl>(Id::kHosts).SelectRow(0, true, false);
            Press(Id::kDelete);
            EXPECT_EQ(Hosts(), "");
            // The control counts in thousandths of the manager's unit: 20 becomes 0.02. The value
            // takes effect at once, before OK.
            Get<ValueEditControl>(Id::kTimeOffset).SetValue(ControlValue::FromInt(20), true);
            EXPECT_EQ(Osc().GetTimeOffset(), 0.02);
        },
    };
    const std::string identifier = Osc().GetLocalIdentifier();
    for (const auto& change : changes) {
        // Four changes with two ways out make eight rounds. All start from the same state, so a
        // change that was not taken back would also upset the rounds after it.
        for (const int32_t way : {int32_t{OscSetupDialog::kCancel}, kEscapeKey}) {
            InWindow(change, way);
            EXPECT_EQ(Osc().GetOpenPort(), second);
            EXPECT_EQ(Osc().GetLocalIdentifier(), identifier);
            EXPECT_EQ(Osc().GetNetSyncState(), NetSyncOff);
            EXPECT_EQ(Osc().GetTimeOffset(), 0);
            // The host list is read through the window, which means opening it again. This time it
            // closes with OK, which must not alter anything either.
            InWindow([&] { EXPECT_EQ(Hosts(), "Desk 127.0.0.1 9000;"); });
        }
    }

    // What was confirmed with an Apply button outlives Cancel, while the last press, which
    // switches OSC off, is taken back. So OSC is open again afterwards, on first instead of
    // second, and Desk keeps port 9001.
    const auto apply = [&] {
        SetPort(Id::kLocalPort, first);
        Press(Id::kApplyLocal);
        AddHost("Desk", 9001);
        Press(Id::kActivate);
    };
    InWindow(apply, OscSetupDialog::kCancel);
    EXPECT_EQ(Osc().GetOpenPort(), first);
    InWindow([&] { EXPECT_EQ(Hosts(), "Desk 127.0.0.1 9001;"); });
}

TEST_F(OscSetupThreads, AHostKeepsTheNameThatTheUserGaveIt) {
    // Set as a name and not as a number, so the test can tell whether editing the port, or
    // deleting and cancelling, swaps "localhost" for its numeric address.
    Osc().SetHost("Desk", "localhost", 9000);
    // Edit and Delete work on the selected row, so the row is selected first.
    const auto press = [&](Id id) {
        Get<ListControl>(Id::kHosts).SelectRow(0, true, false);
        Press(id);
    };
    const auto edit = [&] {
        press(Id::kEdit);
        SetPort(Id::kRemotePort, 9001);
        Press(Id::kApplyRemote);
    };
    InWindow(edit);
    InWindow([&] { press(Id::kDelete); }, OscSetupDialog::kCancel);
    const OscPlace place = Osc().mTargets.Find("Desk")->GetPlace();
    EXPECT_EQ(place.host + ":" + std::to_string(place.port), "localhost:9001");
}

TEST_F(OscSetupThreads, EditsHostsAndRoles) {
    InWindow([&] {
        // With no identifier typed yet, Apply gives a message and adds no row, as the list further
        // down shows.
        Press(Id::kApplyRemote);
        EXPECT_EQ(mProgram->LastMessage(), "please provide an Identifier for your remote host");
        AddHost("Lights", 0);
        AddHost("Desk", 9000);
        // Too large a port is limited and does not wrap: 75536 becomes 65535, where wrapping at
        // 65536 would give 10000. Desk is already listed, so its row changes and the list stays at
        // two.
        AddHost("Desk", 75536);
        EXPECT_EQ(Hosts(), "Lights missing 0;Desk 127.0.0.1 65535;");
        // A point 4 pixels inside the first row's cell, turned into screen coordinates in place.
        TPoint row = Get<ListControl>(Id::kHosts).GetCellRect(0, 0).GetTopLeft() + TPoint{4, 4};
        Get<Control>(Id::kHosts).PointToScreen(row);
        mProgram->DoubleClick(row);
        EXPECT_EQ(Text(Id::kRemoteIdentifier) + Text(Id::kRemoteAddress), "Lights127.0.0.1");
        const int32_t height = Get<ListControl>(Id::kHosts).GetCellRect(0, 0).GetHeight();
        // The first click lands 4 pixels inside the second row, the other at 4 + height - 6, which
        // is 2 pixels above the first row's lower edge. They are close in place and time but on
        // different rows, so they must not load Desk into the fields.
        for (const int32_t below : {height, height - 6}) mProgram->display.Click(row + TPoint{0, below});
        mProgram->Tick();
        EXPECT_EQ(Text(Id::kRemoteIdentifier), "Lights") << "quick clicks on neighbours are two";

        // The hosts begin at row 2 of this menu, so this picks Lights as the master.
        Choose(Id::kMasterMenu, 2);
        EXPECT_EQ(Osc().mClockSync.GetState(), OscClockSync::kSlave);
        EXPECT_EQ(Get(Id::kMasterMenu).GetText(), "Lights");
        EXPECT_EQ(Get<ButtonMenuControl>(Id::kMasterMenu).GetMenu().GetSelectedIndex(), 2);
        Press(Id::kDelete);
        EXPECT_EQ(Hosts(), "Desk 127.0.0.1 65535;");
        // Deleting the chosen master does not silently pick another: the menu shows that its
        // choice no longer stands.
        EXPECT_EQ(Get(Id::kMasterMenu).GetText(), "invalid");
        Choose(Id::kMasterMenu, 1);
        EXPECT_EQ(Osc().GetNetSyncState(), NetSyncClockSlave);
        EXPECT_EQ(Osc().mClockSync.GetState(), OscClockSync::kOff);
        Press(Id::kClockMaster);
        // The roles exclude one another: taking the time role switches the clock role off and
        // disables the menu of masters.
        Press(Id::kTimeMaster);
        mProgram->Tick(2);
        EXPECT_EQ(Osc().GetNetSyncState(), NetSyncTimeMaster);
        EXPECT_FALSE(Get(Id::kClockMaster).GetValue() || Get(Id::kMasterMenu).IsEnabled());
        EXPECT_EQ(Get(Id::kTimeLamp).GetValue(), OscSetupForm::kQuiet);
        Press(Id::kTimeMaster);
        EXPECT_EQ(Get(Id::kMasterMenu).GetText(), "Off");
        // With Desk this makes six rows, more than fit. A ratio of 1 across means the full width
        // is in view, and one below 1 down means there is more to scroll to.
        for (const char* name : {"A", "B", "C", "D", "E"}) AddHost(name, 9000);
        float across = 0, down = 0;
        Get<ListControl>(Id::kHosts).GetViewRatios(across, down);
        EXPECT_TRUE(across == 1 && down < 1) << "It scrolls down only.";
    });
}

TEST_F(OscSetupThreads, SendsWhatIsTypedAndShowsWhatComes) {
    InWindow([&] {
        Enter(Id::kMessage, "early");
        EXPECT_THAT(mProgram->GetMessages(), testing::ElementsAre("OSC is inactivate!"));
        // Port 0 leaves the choice of a free port to the system.
        SetPort(Id::kLocalPort, 0);
        Press(Id::kActivate);
        // Points the scan's pings at mPeer, so the test depends on no other device.
        Osc().mPingAddresses.fill(mPeer.Address());
        Press(Id::kScan);
        // The s suffix keeps the zero bytes inside the literal. OSC strings end in zero and are
        // padded to a multiple of four, hence eight bytes for "Desk".
        Hear("/__PONG\0,s\0\0Desk\0\0\0\0"s);
        // Discards the pings that the scan sent, so that the next Receive returns the typed
        // message.
        mPeer.ReceiveAll();
        EXPECT_THAT(Hosts(), testing::StartsWith("Desk 127.0.0.1"));
        Enter(Id::kMessage, "go 1");
        EXPECT_EQ(DescribeOsc(mPeer.Receive().bytes), "/go 1");
        Press(Id::kMessage);
        // Leaving the field without Enter sends nothing: the next message to reach the peer is
        // "/whole". A missing leading slash is added when sending.
        mProgram->Type("half a message");
        Press(Id::kMonitor);
        Enter(Id::kMessage, "whole");
        EXPECT_EQ(DescribeOsc(mPeer.Receive().bytes), "/whole");

        // The monitor keeps the last five lines, so of seven messages 1 and 2 have dropped out.
        for (float i = 1; i <= 7; ++i) Hear(OscBytes("/n", {i}));
        EXPECT_EQ(Text(Id::kMonitor), "/n 3 \n/n 4 \n/n 5 \n/n 6 \n/n 7 \n");
        Choose(Id::kMonitorMenu, 0);
        // 16777217 is 2^24 + 1, the first whole number a 32-bit float can't hold, so it shows that
        // integers are not passed through one. The bytes 3f 00 00 00 are 0.5. The T argument and
        // the last integer, for which no bytes are left, both appear as "?".
        Hear("/x\0\0,ifsTi\0\0\x01\0\0\x01\x3f\0\0\0go\0\0"s);
        // Announces a float but ends before it, and leaves no line in the monitor.
        Hear("/cut\0\0\0\0,f\0\0"s);
        EXPECT_EQ(Text(Id::kMonitor), "/x 16777217 0.5 go ? ? \n");
        Choose(Id::kMonitorMenu, 3);
        Choose(Id::kMonitorMenu, 2);
        Hear(OscBytes("/n", {}));
        EXPECT_EQ(Text(Id::kMonitor), "");
    });
    Hear(OscBytes("/n", {}));  // the monitor has gone with its window
}

// The window has pictures and fonts of its own, which go before what showed the menu does.
TEST_F(OscSetupThreads, ClosesAfterAMenuWasOpen) {
    InWindow([&] {
        Press(Id::kMonitorMenu);
        Press(Id::kMonitor);
    });
}

TEST_F(OscSetupThreads, PagesListLinksAndTargets) {
    // A bare list with notifications that do nothing, as no control displays it.
    struct Rows : DETAIL::ListData {
        void DataChanged() override {}
        void AboutToChange(bool) override {}
    } rows;
    rows.SetColumnCount(2);
    ButtonMenuControl menu;
    TEnsCom& connections = *mProgram->Document().mEnsCom;
    TSModul* root = mProgram->Root();
    EXPECT_EQ(connections.FillOscTargetMenu(menu), -1);
    // The links are made while both targets are active; deactivating one afterwards must hide it
    // from the menu and from the list of links.
    for (const char* name : {"Deleted", "Desk"}) ConnectOscTargetCommand(root, Osc().mTargets.Set(name, {})).Do();
    RunCommand(std::make_unique<ConnectOscSourceCommand>(root, "/midi"), nullptr);
    Osc().mTargets.Deactivate("Deleted");

    ASSERT_EQ(connections.FillOscTargetMenu(menu), 0);
    // A menu item carries the target's pointer in its id, which is how a choice is traced back to
    // the target.
    EXPECT_EQ(reinterpret_cast<OscTarget*>(menu.GetMenu().GetItem(0)->id), connections.FindOscTarget("Desk"));
    connections.FillOscLinkList(root, rows);
    std::string text;
    for (int32_t i = 0; i < rows.GetRowCount(); ++i)
        text += std::to_string(rows.GetRowData(i)) + " " + rows.GetCellText(i, 0) + " " + rows.GetCellText(i, 1) + ";";
    EXPECT_EQ(text, "-1 To OSC Desk;-2 From OSC /midi;");
}
