#pragma once

#include <map>

#include "akai/TAkaiProgram.h"
#include "akai/TAkaiSample.h"

// One volume of a disk, with its samples and programs. They are made when first asked for and live as long as it.
class TAkaiBank {
public:
    explicit TAkaiBank(const AkaiVolumeInfo& info) : mInfo(info) {}
    TAkaiBank(const TAkaiBank&) = delete;

    const AkaiVolumeInfo& GetInfo() const { return mInfo; }

    // These throw std::runtime_error for what can't be read.
    TAkaiSample* GetSample(int32_t index);  // null outside the count
    TAkaiProgram* GetProgram(int32_t index);

    TAkaiSample& GetSampleByName(const std::string& name);              // one that the volume lacks can't be read
    TAkaiStereoSample* GetStereoSampleByName(const std::string& half);  // null when there is none

private:
    AkaiVolumeInfo mInfo;
    std::map<std::string, TAkaiSample> mSamples;
    std::map<std::string, TAkaiStereoSample> mStereoSamples;  // by the name without "-L"
    std::map<std::string, TAkaiProgram> mPrograms;
};
