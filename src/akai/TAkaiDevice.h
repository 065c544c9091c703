#pragma once

#include <map>

#include "akai/TAkaiPartition.h"

// The drives, and the partitions of the selected one. They last until another drive is selected or the next scan.
class TAkaiDevice {
public:
    TAkaiDevice() = default;
    TAkaiDevice(const TAkaiDevice&) = delete;
    ~TAkaiDevice() { ReleasePartitions(); }

    // Lists the drives, and selects the preferred one, else the only one, else none.
    AkaiResult Scan(int32_t preferred);
    AkaiResult SelectDrive(int32_t index);
    int32_t GetSelectedDrive() const { return mSelected; }  // -1: none
    const std::vector<AkaiDriveInfo>& GetDrives() const { return mDrives; }
    std::string GetDriveName(int32_t index) const;

    bool IsValid() const { return mIsAkaiMedia; }
    bool IsStillValid();  // asks the drive

    int32_t GetPartitionCount() const { return mNumPartitions; }
    TAkaiPartition* GetPartition(int32_t index);  // null outside the count; throws std::runtime_error

private:
    void ReleasePartitions();

    std::vector<AkaiDriveInfo> mDrives;
    int32_t mSelected = -1;
    bool mIsAkaiMedia = false;
    int32_t mNumPartitions = 0;
    std::map<int32_t, TAkaiPartition> mPartitions;
};
