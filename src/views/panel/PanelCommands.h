/*
 * Gives the panel menu commands fixed numbers in an unscoped enum, which converts to int32_t
 * without a cast; the pairs of First and Last bound whole runs of numbers.
 */
#pragma once

#include <cstdint>

// The numbers of the menu commands that panels and their views know.
enum PanelCommand : int32_t {
    kToggleMidiLearn = 1080,
    kToggleAutomaticLayout = 1082,
    kSaveEnsembleAs = 1300,
    kCut = 1301,
    kCopy = 1302,
    kPaste = 1303,
    kDelete = 1304,
    kDuplicate = 1309,
    kToggleLock = 1320,
    kOpenMacro = 1325,
    kOpenInstrument = 1326,
    kLockEnsemble = 1328,
    kUnlockEnsemble = 1329,
    kSelectedToDefault = 1331,
    kSaveModuleAs = 4006,
    kMidiLearnControl = 4011,
    kProtectEnsemble = 4014,
    kUnprotectEnsemble = 4015,
    kSetToDefault = 4019,
    kOtherPanel = 4094,
    kMinimizeView = 4095,
    kSelectAllControls = 4096,
    kLockPanel = 4097,
    // With both ends counted, 4100 to 4119 has room for 20 choices.
    kFirstStackedMacro = 4100,
    kLastStackedMacro = 4119,
    kFirstInsertedModule = 5000,
    kLastInsertedModule = 6999,
    kFirstLibraryEntry = 8000,
    kLastLibraryEntry = 11999,
};
