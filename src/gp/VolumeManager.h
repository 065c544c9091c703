#pragma once
#include <cstdint>
#include <string>

namespace ZA::GP {

struct DriveEntry {
    enum Class : int32_t { kUnclassified = 0, kFixed = 1, kCdRom = 2, kFloppy = 4, kRemovable = 8, kNetwork = 16 };

    std::string mRoot;  // letter and colon
    int32_t mClass = kUnclassified;
    int32_t mLetter = 0;  // upper case
};

class VolumeManagerListener {
public:
    enum Event : int32_t { kArrived = 0, kRemoved = 1 };

    virtual ~VolumeManagerListener() = default;
    // May read the drive list, but not register listeners.
    virtual void OnVolumeEvent(int32_t event, const DriveEntry& drive) = 0;
};

}  // namespace ZA::GP

bool StartVolumeManager();
void StopVolumeManager();  // forgets the listeners
int32_t GetVolumeCount();
bool GetVolumeEntry(int32_t index, ZA::GP::DriveEntry& entry);
void AddVolumeListener(ZA::GP::VolumeManagerListener* listener);
void RemoveVolumeListener(ZA::GP::VolumeManagerListener* listener);
void OnVolumesChanged(int32_t event, const ZA::GP::DriveEntry& drive);  // on the GUI thread, with root and letter
