#pragma once

#include <map>

#include "akai/TAkaiBank.h"

class TAkaiPartition {
public:
    TAkaiPartition(int32_t index, int32_t numVolumes) : mIndex(index), mNumVolumes(numVolumes) {}

    int32_t GetVolumeCount() const { return mNumVolumes; }
    TAkaiBank* GetBank(int32_t index);  // null outside the count; throws std::runtime_error when it can't be read

private:
    int32_t mIndex;
    int32_t mNumVolumes;
    std::map<int32_t, TAkaiBank> mBanks;
};
