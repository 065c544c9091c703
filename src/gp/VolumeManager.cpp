/*
 * Keeps a list of the drives with their classes and tells registered listeners when one arrives or
 * goes. StartVolumeManager fills the list; OnVolumesChanged brings it up to date and then
 * notifies, and does nothing while the manager is stopped. Drives and listeners have separate
 * locks, and the drive lock is released before listeners are called, because they may read the
 * list.
 */
#include "gp/VolumeManager.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "gp/Messages.h"
#include "platform/Drives.h"

using ZA::GP::DriveEntry;
using ZA::GP::VolumeManagerListener;

namespace {

// Guards sDrives and sWatching. It isn't recursive: code that holds it must not call a function
// that takes it.
std::mutex sDriveLock;
std::vector<DriveEntry> sDrives;
std::recursive_mutex sListenerLock;  // a listener may remove itself
std::vector<VolumeManagerListener*> sListeners;
bool sWatching = false;

int32_t Classify(const platform::Drive& drive) {
    using platform::DriveType;
    switch (drive.type) {
        case DriveType::kNoRoot: DebugTrace("DriveType DRIVE_NO_ROOT_DIR detected!?!\n"); return DriveEntry::kFixed;
        case DriveType::kFixed:
        case DriveType::kRamDisk: return DriveEntry::kFixed;
        case DriveType::kRemovable:
            return drive.letter == 'A' || drive.letter == 'B' ? DriveEntry::kFloppy : DriveEntry::kRemovable;
        case DriveType::kRemote: return DriveEntry::kNetwork;
        case DriveType::kCdRom: return DriveEntry::kCdRom;
        case DriveType::kUnknown: break;
    }
    DebugTrace("unknown DriveType: %d\n", static_cast<int>(drive.type));
    return DriveEntry::kUnclassified;
}

// The caller holds sDriveLock.
void RebuildDrives() {
    sDrives.clear();
    for (const platform::Drive& drive : platform::GetDrives()) {
        sDrives.push_back({std::string(1, drive.letter) + ':', Classify(drive), drive.letter});
    }
}

}  // namespace

bool StartVolumeManager() {
    const std::lock_guard guard(sDriveLock);
    sWatching = true;
    RebuildDrives();
    return true;
}

void StopVolumeManager() {
    {
        const std::lock_guard guard(sListenerLock);
        sListeners.clear();
    }
    const std::lock_guard guard(sDriveLock);
    sDrives.clear();
    sWatching = false;
}

int32_t GetVolumeCount() {
    const std::lock_guard guard(sDriveLock);
    return static_cast<int32_t>(sDrives.size());
}

bool GetVolumeEntry(int32_t index, DriveEntry& entry) {
    const std::lock_guard guard(sDriveLock);
    if (index < 0 || index >= static_cast<int32_t>(sDrives.size())) return false;
    entry = sDrives[index];
    return true;
}

void AddVolumeListener(VolumeManagerListener* listener) {
    const std::lock_guard guard(sListenerLock);
    if (listener) sListeners.push_back(listener);
}

void RemoveVolumeListener(VolumeManagerListener* listener) {
    const std::lock_guard guard(sListenerLock);
    std::erase(sListeners, listener);
}

void OnVolumesChanged(int32_t event, const DriveEntry& drive) {
    // Stands for a drive that isn't in the list: root and letter as reported, without a class.
    DriveEntry notice{drive.mRoot, DriveEntry::kUnclassified, drive.mLetter};
    {
        const std::lock_guard guard(sDriveLock);
        if (!sWatching) return;
        // An arrival rebuilds the list before the lookup, so the new drive is found with its
        // class. A removal looks in the old list, the only place that still knows the class, and
        // copies the entry before erasing it.
        if (event == VolumeManagerListener::kArrived) RebuildDrives();
        const auto known = std::find_if(sDrives.begin(), sDrives.end(),
                                        [&](const DriveEntry& entry) { return entry.mLetter == drive.mLetter; });
        if (known != sDrives.end()) {
            notice = *known;
            if (event == VolumeManagerListener::kRemoved) sDrives.erase(known);
        }
    }
    // Held for the whole round, so RemoveVolumeListener on another thread waits, and its listener
    // gets no call once it has returned.
    const std::lock_guard guard(sListenerLock);
    // Backwards, so that a listener removing itself doesn't shift those still to come: of three,
    // dropping index 2 leaves 1 and 0 in place.
    for (size_t i = sListeners.size(); i-- > 0;) {
        if (i >= sListeners.size()) continue;  // a listener went with the one before
        sListeners[i]->OnVolumeEvent(event, notice);
    }
}
