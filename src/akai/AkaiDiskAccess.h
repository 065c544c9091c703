#pragma once

#include <vector>

#include "akai/AkaiRecords.h"
#include "platform/RawDrive.h"

// The drives that may hold a sampler's disk, and the bytes of the selected one. They are the machine's CD drives and
// what the setting names: images, or the device of a hard disk, which is never touched otherwise.
class AkaiDiskAccess {
public:
    static constexpr const char* kImagesSetting = "AkaiImages";  // native paths, separated by semicolons

    void ScanDrives();  // the selected drive stays selected if it is still there
    const std::vector<AkaiDriveInfo>& GetDrives() const { return mDrives; }
    void Select(int32_t index);
    const std::string& GetSelectedPath() const { return mSelected; }  // empty without one
    void Close() { mDrive.Close(); }

    bool ReadBytes(void* data, size_t size, int64_t offset);
    bool IsAkaiMedia();

private:
    void AddDrive(const std::string& path, char letter);

    std::vector<AkaiDriveInfo> mDrives;
    std::string mSelected;
    platform::RawDrive mDrive;  // opened by the first read
};
