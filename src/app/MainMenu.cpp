/*
 * Builds the menu bar from tables of texts, commands and shortcuts. Functions for the larger menus
 * list their rows, MakeMenu turns rows into a popup, and MakeList does so for runs of consecutive
 * commands. A row carries its submenu ready made, so inner menus are built before outer ones.
 * BuildMainMenu then hangs the popups on the bar.
 */
#include "app/MainMenu.h"

#include <initializer_list>
#include <string>

#include "uia/Events.h"
#include "uia/Keys.h"
#include "views/Command.h"

using namespace ZA::UIA;

namespace {

// The fields decide what a row becomes: a line without text, a submenu if that has a handle,
// otherwise a command. With a submenu, command and shortcut are not read and stand at 0. Rows may
// stop early, since the fields left out keep their defaults: Delete has no shortcut that way.
struct Row {
    const char* text = nullptr;  // none: a line
    int32_t command = 0;
    uint32_t shortcut = 0;
    HMenu submenu = {};
};

// Rows go in at position -1, the end, so the menu keeps the order of the table.
HMenu MakeMenu(std::initializer_list<Row> rows) {
    HMenu menu;
    menu.CreatePopup();
    for (const Row& row : rows) {
        // The text is tested first because a line has no handle either and would otherwise end up
        // as an item with a null text.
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
    // The text at index n gets firstCommand + n. The texts must therefore stand in the order of
    // their commands, and one put in the middle shifts the commands of all that follow.
    HMenu menu;
    menu.CreatePopup();
    for (const char* text : texts) {
        menu.InsertItem(-1, text, firstCommand++, 0, firstShortcut);
        // Zero means no shortcut and has to stay zero, or the second item would get 1. From kCtrl
        // | '1' the eight panel sets count up to kCtrl | '8'; the digits follow each other, so the
        // modifier bits stay as they are.
        if (firstShortcut) ++firstShortcut;
    }
    return menu;
}

constexpr Row kLine{};

HMenu MakeFileMenu() {
    return MakeMenu({{"&New Ensemble", Command::kNew, kCtrl | 'N'},
                     {"&Open...", Command::kOpen, kCtrl | 'O'},
                     {"&Save Ensemble", Command::kSave, kCtrl | 'S'},
                     {"Save Ensemble &As...", Command::kSaveAs, kCtrl | kShift | 'S'},
                     kLine,
                     {"Save &Window As...", Command::kSaveOwnerAs, kCtrl | 'E'},
                     kLine,
                     {"&Import MIDI File...", Command::kImportMidiFile},
                     kLine,
                     {"Recent Ensembles", 0, 0, MakeList(Command::kFirstRecentFile, {"<none>"})},
                     kLine,
                     {"E&xit", kCommandQuit}});
}

// The letter after an & picks the item from the keyboard. Cut uses its t, as Copy has the c.
HMenu MakeEditMenu() {
    return MakeMenu({{"&Undo", Command::kUndo, kCtrl | 'Z'},
                     {"&Redo", Command::kRedo, kCtrl | 'Y'},
                     kLine,
                     {"Cu&t", Command::kCut, kCtrl | 'X'},
                     {"&Copy", Command::kCopy, kCtrl | 'C'},
                     {"&Paste", Command::kPaste, kCtrl | 'V'},
                     {"&Duplicate", Command::kDuplicate, kCtrl | 'D'},
                     {"&Delete", Command::kDelete},
                     kLine,
                     {"Select &All", Command::kSelectAll, kCtrl | 'A'}});
}

HMenu MakeSettingsMenu() {
    // The position decides the command: "Factor 1/1" is at index 5 and so sends kFirstSampleRate +
    // 5.
    const HMenu sampleRates = MakeList(
        Command::kFirstSampleRate, {"Factor 1/4", "Factor 1/3", "Factor 1/2", "Factor 2/3", "Factor 3/4", "Factor 1/1",
                                    "Factor 4/3", "Factor 3/2", "Factor 2/1", "Factor 3/1", "Factor 4/1"});
    // The rates do not double all the way: index 6 is 1600 Hz, but index 7 is 2400 Hz and index 8
    // is 3200 Hz. A rate can't be worked out by shifting 25 by the index.
    const HMenu controlRates = MakeList(Command::kFirstControlRate, {"25 Hz", "50 Hz", "100 Hz", "200 Hz", "400 Hz",
                                                                     "800 Hz", "1600 Hz", "2400 Hz", "3200 Hz"});
    return MakeMenu({{"&Sample Rate", 0, 0, sampleRates},
                     {"&Control Rate", 0, 0, controlRates},
                     kLine,
                     {"MIDI Learn", Command::kToggleMidiLearn, kCtrl | 'T'},
                     {"Set Protected", Command::kToggleProtection},
                     {"Automatic Layout", Command::kToggleAutomaticLayout},
                     kLine,
                     {"&External Sync", Command::kToggleExternalSync},
                     {"&Midi Clock Out", Command::kToggleMidiClockOut},
                     kLine,
                     {"Clock &Start", Command::kClockStart},
                     {"Clock St&op", Command::kClockStop},
                     kLine,
                     {"&Play MIDI File", Command::kPlayMidiFile},
                     kLine,
                     {"&Loop MIDI File", Command::kToggleMidiFileLoop},
                     {"&Ignore Tempo Change", Command::kToggleMidiFileTempo}});
}

HMenu MakeSystemMenu() {
    const HMenu debug =
        MakeMenu({{"Measure CPU &Usage", Command::kToggleCpuMeasure, kCtrl | 'U'},
                  {"Show &Module Sorting", Command::kToggleModuleSorting, kCtrl | kAlt | 'A'},
                  {"Show &Event Initialization Order", Command::kToggleEventOrder, kCtrl | kAlt | 'E'}});
    // The debug popup must have its handle before it goes into the row, because MakeMenu tells a
    // submenu by that. Without one it would become a plain item with command 0.
    return MakeMenu({{"Stop &Audio", Command::kToggleAudio},
                     {"Rescan User Folder", Command::kRescanLibraries},
                     {"Debug", 0, 0, debug},
                     kLine,
                     {"Audio + MIDI &Settings...", Command::kShowAudioMidiSettings},
                     {"&OSC Settings...", Command::kShowOscSettings},
                     kLine,
                     {"Pre&ferences...", Command::kShowPreferences}});
}

HMenu MakeViewMenu() {
    // This is an initializer_list whose array lives as long as the variable, so both panel set
    // menus can read it.
    const auto sets = {"1", "2", "3", "4", "5", "6", "7", "8"};
    // Function keys are counted from kKeyF1, so kKeyF1 + 3 is F4 and kKeyF1 + 6 is F7. The casts
    // make the key a plain number before kCtrl is joined to it. Storing and recalling a panel set
    // share the digit: Ctrl+Alt+3 stores the third, Ctrl+3 recalls it.
    return MakeMenu({{"Show &Hints", Command::kToggleHints, kCtrl | 'I'},
                     kLine,
                     {"Hide &Toolbox", Command::kToggleToolbox, kCtrl | uint32_t(kKeyF1)},
                     {"Show Playerbox", Command::kTogglePlayer, kCtrl | uint32_t(kKeyF1 + 1)},
                     {"Show Recorderbox", Command::kToggleRecorder, kCtrl | uint32_t(kKeyF1 + 2)},
                     kLine,
                     {"Show Pr&operties", Command::kToggleProperties, kKeyF1 + 3},
                     {"Show Map Editor", Command::kToggleMapEditor, kKeyF1 + 6},
                     kLine,
                     {"Show &Browser", Command::kToggleBrowser, kKeyF1 + 4},
                     {"Show S&napshots", Command::kToggleSnapshots, kKeyF1 + 5},
                     kLine,
                     {"Reset All Tool Window Positions", Command::kResetToolWindowPositions},
                     kLine,
                     {"Show &Panel", Command::kShowPanel},
                     {"&Store Panelset", 0, 0, MakeList(Command::kFirstStorePanelset, sets, kCtrl | kAlt | '1')},
                     {"&Recall Panelset", 0, 0, MakeList(Command::kFirstRecallPanelset, sets, kCtrl | '1')},
                     {"Close All &Structures", Command::kCloseAllStructures},
                     kLine,
                     {"Zoom Window", kCommandZoomWindow, kCtrl | uint32_t(kKeyEnter)},
                     {"&Cascade", kCommandCascade},
                     {"Tile Hori&zontally", kCommandTileHorizontally},
                     {"Tile &Vertically", kCommandTileVertically},
                     {"Arrange &Icons", kCommandArrangeIcons}});
}

}  // namespace

// Only appends to the bar, so a second call would add all six menus again. RecentFileList::Attach
// has to come after it, as it searches the finished menu for its submenu.
void BuildMainMenu(HMenuBar& bar) {
    bar.InsertSubmenu(-1, "&File", MakeFileMenu());
    bar.InsertSubmenu(-1, "&Edit", MakeEditMenu());
    // Settings is picked with t, because System has the s.
    bar.InsertSubmenu(-1, "Se&ttings", MakeSettingsMenu());
    bar.InsertSubmenu(-1, "&System", MakeSystemMenu());
    bar.InsertSubmenu(-1, "&View", MakeViewMenu());
    bar.InsertSubmenu(-1, "&?", MakeMenu({{"&About", Command::kShowAbout}}));
}
