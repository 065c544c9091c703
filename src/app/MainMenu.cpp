#include "app/MainMenu.h"

#include <initializer_list>
#include <string>

#include "uia/Events.h"
#include "uia/Keys.h"

using namespace ZA::UIA;

namespace {

struct Row {
    const char* text = nullptr;  // none: a line
    int32_t command = 0;
    uint32_t shortcut = 0;
    HMenu submenu = {};
};

HMenu MakeMenu(std::initializer_list<Row> rows) {
    HMenu menu;
    menu.CreatePopup();
    for (const Row& row : rows) {
        if (!row.text)
            menu.InsertSeparator(-1);
        else if (row.submenu.GetHandle())
            menu.InsertSubmenu(-1, row.text, row.submenu);
        else
            menu.InsertItem(-1, row.text, row.command, 0, row.shortcut);
    }
    return menu;
}

// Items whose commands follow each other.
HMenu MakeList(int32_t firstCommand, std::initializer_list<const char*> texts, uint32_t firstShortcut = 0) {
    HMenu menu;
    menu.CreatePopup();
    for (const char* text : texts) {
        menu.InsertItem(-1, text, firstCommand++, 0, firstShortcut);
        if (firstShortcut) ++firstShortcut;
    }
    return menu;
}

constexpr Row kLine{};

HMenu MakeFileMenu() {
    return MakeMenu({{"&New Ensemble", 30201, kCtrl | 'N'},
                     {"&Open...", 30202, kCtrl | 'O'},
                     {"&Save Ensemble", 30204, kCtrl | 'S'},
                     {"Save Ensemble &As...", 30205, kCtrl | kShift | 'S'},
                     kLine,
                     {"Save &Window As...", 1300, kCtrl | 'E'},
                     kLine,
                     {"&Import MIDI File...", 1002},
                     kLine,
                     {"Recent Ensembles", 0, 0, MakeList(1010, {"<none>"})},
                     kLine,
                     {"E&xit", kCommandQuit}});
}

HMenu MakeEditMenu() {
    return MakeMenu({{"&Undo", 30101, kCtrl | 'Z'},
                     {"&Redo", 30102, kCtrl | 'Y'},
                     kLine,
                     {"Cu&t", 1301, kCtrl | 'X'},
                     {"&Copy", 1302, kCtrl | 'C'},
                     {"&Paste", 1303, kCtrl | 'V'},
                     {"&Duplicate", 1309, kCtrl | 'D'},
                     {"&Delete", 1304},
                     kLine,
                     {"Select &All", 1305, kCtrl | 'A'}});
}

HMenu MakeSettingsMenu() {
    const HMenu sampleRates =
        MakeList(1050, {"Factor 1/4", "Factor 1/3", "Factor 1/2", "Factor 2/3", "Factor 3/4", "Factor 1/1",
                        "Factor 4/3", "Factor 3/2", "Factor 2/1", "Factor 3/1", "Factor 4/1"});
    const HMenu controlRates =
        MakeList(1061, {"25 Hz", "50 Hz", "100 Hz", "200 Hz", "400 Hz", "800 Hz", "1600 Hz", "2400 Hz", "3200 Hz"});
    return MakeMenu({{"&Sample Rate", 0, 0, sampleRates},
                     {"&Control Rate", 0, 0, controlRates},
                     kLine,
                     {"MIDI Learn", 1080, kCtrl | 'T'},
                     {"Set Protected", 1081},
                     {"Automatic Layout", 1082},
                     kLine,
                     {"&External Sync", 1083},
                     {"&Midi Clock Out", 1084},
                     kLine,
                     {"Clock &Start", 1085},
                     {"Clock St&op", 1086},
                     kLine,
                     {"&Play MIDI File", 1089},
                     kLine,
                     {"&Loop MIDI File", 1090},
                     {"&Ignore Tempo Change", 1091}});
}

HMenu MakeSystemMenu() {
    const HMenu debug = MakeMenu({{"Measure CPU &Usage", 1201, kCtrl | 'U'},
                                  {"Show &Module Sorting", 1202, kCtrl | kAlt | 'A'},
                                  {"Show &Event Initialization Order", 1203, kCtrl | kAlt | 'E'}});
    return MakeMenu({{"Stop &Audio", 1200},
                     {"Rescan User Folder", 1210},
                     {"Debug", 0, 0, debug},
                     kLine,
                     {"Audio + MIDI &Settings...", 1207},
                     {"&OSC Settings...", 1208},
                     kLine,
                     {"Pre&ferences...", 30001}});
}

HMenu MakeViewMenu() {
    const auto sets = {"1", "2", "3", "4", "5", "6", "7", "8"};
    return MakeMenu({{"Show &Hints", 1234, kCtrl | 'I'},
                     kLine,
                     {"Hide &Toolbox", 1231, kCtrl | uint32_t(kKeyF1)},
                     {"Show Playerbox", 1232, kCtrl | uint32_t(kKeyF1 + 1)},
                     {"Show Recorderbox", 1233, kCtrl | uint32_t(kKeyF1 + 2)},
                     kLine,
                     {"Show Pr&operties", 1235, kKeyF1 + 3},
                     {"Show Map Editor", 1237, kKeyF1 + 6},
                     kLine,
                     {"Show &Browser", 1238, kKeyF1 + 4},
                     {"Show S&napshots", 1241, kKeyF1 + 5},
                     kLine,
                     {"Reset All Tool Window Positions", 1243},
                     kLine,
                     {"Show &Panel", 1230},
                     {"&Store Panelset", 0, 0, MakeList(1251, sets, kCtrl | kAlt | '1')},
                     {"&Recall Panelset", 0, 0, MakeList(1261, sets, kCtrl | '1')},
                     {"Close All &Structures", 1244},
                     kLine,
                     {"Zoom Window", kCommandZoomWindow, kCtrl | uint32_t(kKeyEnter)},
                     {"&Cascade", kCommandCascade},
                     {"Tile Hori&zontally", kCommandTileHorizontally},
                     {"Tile &Vertically", kCommandTileVertically},
                     {"Arrange &Icons", kCommandArrangeIcons}});
}

}  // namespace

void BuildMainMenu(HMenuBar& bar) {
    bar.InsertSubmenu(-1, "&File", MakeFileMenu());
    bar.InsertSubmenu(-1, "&Edit", MakeEditMenu());
    bar.InsertSubmenu(-1, "Se&ttings", MakeSettingsMenu());
    bar.InsertSubmenu(-1, "&System", MakeSystemMenu());
    bar.InsertSubmenu(-1, "&View", MakeViewMenu());
    bar.InsertSubmenu(-1, "&?", MakeMenu({{"&About", 30003}}));
}
