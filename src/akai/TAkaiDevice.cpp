/*
 * Lists the drives and opens one of them as a tree of partitions. Scan comes first, as it creates
 * the disk access and fills the list, and SelectDrive then checks the medium and counts its
 * partitions. Both discard the partitions held before, so pointers from GetPartition, and to
 * anything below them, end there.
 */
#include "akai/TAkaiDevice.h"

#include <stdexcept>

#include "akai/AkaiAccess.h"

void TAkaiDevice::ReleasePartitions() {
    mPartitions.clear();
    mNumPartitions = 0;
    mIsAkaiMedia = false;
    ALReleasePartitions();
}

AkaiResult TAkaiDevice::Scan(int32_t preferred) {
    CreateAkaiAccess();
    ReleasePartitions();
    mSelected = -1;
    int32_t count = 0;
    // kAkaiOk is 0, so the branch is taken for errors only.
    if (const AkaiResult result = ALGetDriveCount(count)) return result;
    mDrives.assign(count, {});
    for (int32_t i = 0; i < count; ++i) {
        if (const AkaiResult result = ALGetDriveInfo(i, mDrives[i])) return result;
    }
    if (preferred >= 0 && preferred < count) return SelectDrive(preferred);
    return count == 1 ? SelectDrive(0) : kAkaiOk;
}

AkaiResult TAkaiDevice::SelectDrive(int32_t index) {
    ReleasePartitions();
    mSelected = index;
    if (const AkaiResult result = ALSelectDrive(index)) return result;
    if (!ALIsAkaiMedia()) return kAkaiNoMedia;
    if (const AkaiResult result = ALGetPartitionCount(mNumPartitions)) return result;
    // Set last, so a drive that failed at an earlier step is selected but not valid.
    mIsAkaiMedia = true;
    return kAkaiOk;
}

std::string TAkaiDevice::GetDriveName(int32_t index) const {
    if (index < 0 || index >= std::ssize(mDrives)) return "-";
    const AkaiDriveInfo& drive = mDrives[index];
    return (drive.isHardDisk ? "HD " : "CD ") + drive.vendor + (drive.vendor.empty() ? "" : " ") + drive.product;
}

bool TAkaiDevice::IsStillValid() {
    // Once false it stays false without asking the drive again, until a drive is selected anew.
    mIsAkaiMedia = mIsAkaiMedia && ALIsAkaiMedia();
    return mIsAkaiMedia;
}

TAkaiPartition* TAkaiDevice::GetPartition(int32_t index) {
    if (index < 0 || index >= mNumPartitions) return nullptr;
    int32_t numVolumes = 0;
    if (ALGetVolumeCount(index, numVolumes) != kAkaiOk) throw std::runtime_error("Couldn't access AKAI Partition!");
    // A partition that is already known keeps its first volume count and its banks.
    return &mPartitions.try_emplace(index, index, numVolumes).first->second;
}
