#pragma once

#include <cstdint>
#include <string>

// What an item of the browser's tree stands for.
struct BrowserTreeItemData {
    enum Kind : int32_t {
        kFolder = 2,
        kFixedDrive = 4,
        kRemovableDrive = 5,
        kNetworkDrive = 6,
        kCdDrive = 7,
        kSnapshotFile = 9
    };

    bool IsFolderLike() const { return kind != kSnapshotFile; }
    bool IsDrive() const { return IsFolderLike() && kind != kFolder; }

    std::string name;  // its piece of the path; a top-level item has all of its own, without the last backslash
    Kind kind = kFolder;
};

// The frames of the picture of file icons.
enum BrowserIcon : int32_t {
    kNetworkDriveIcon = 0,
    kFixedDriveIcon = 2,
    kCdDriveIcon = 3,
    kRemovableDriveIcon = 4,
    kFolderIcon = 5,
    kOpenFolderIcon = 6,
    kEnsembleIcon = 7,
    kInstrumentIcon = 8,
    kMacroIcon = 9,
    kSnapshotIcon = 10,
    kSoundIcon = 12,
    kSampleMapIcon = 13,
    kMidiFileIcon = 14,
    kTableIcon = 15,
    kCoreCellIcon = 25,
    kCoreMacroIcon = 26
};
