/*
 * Gives access to the volumes of one partition, making a bank at the first request for its index.
 * The volume's info is asked for on each call, but an existing bank keeps its first one.
 */
#include "akai/TAkaiPartition.h"

#include <stdexcept>

#include "akai/AkaiAccess.h"

TAkaiBank* TAkaiPartition::GetBank(int32_t index) {
    if (index < 0 || index >= mNumVolumes) return nullptr;
    AkaiVolumeInfo info;
    if (ALGetVolumeInfo(mIndex, index, info) != kAkaiOk) throw std::runtime_error("Couldn't access AKAI Volume!");
    return &mBanks.try_emplace(index, info).first->second;
}
