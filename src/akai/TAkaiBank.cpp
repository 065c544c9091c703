/*
 * Hands out the samples and programs of one volume, looking up names by index and creating each
 * object at its first request. The maps are keyed by name and never move their elements, so
 * returned pointers hold until the bank goes, and asking twice gives the same object.
 */
#include "akai/TAkaiBank.h"

#include <stdexcept>

#include "akai/AkaiAccess.h"

TAkaiSample* TAkaiBank::GetSample(int32_t index) {
    if (index < 0 || index >= mInfo.numSamples) return nullptr;
    std::string name;
    if (ALGetSampleName(mInfo, index, name) != kAkaiOk) throw std::runtime_error("Couldn't access AKAI Sample!");
    return &GetSampleByName(name);
}

TAkaiProgram* TAkaiBank::GetProgram(int32_t index) {
    std::string name;
    if (ALGetProgramName(mInfo, index, name) != kAkaiOk) throw std::runtime_error("Couldn't access AKAI Program!");
    return &mPrograms.try_emplace(name, *this, name).first->second;
}

TAkaiSample& TAkaiBank::GetSampleByName(const std::string& name) {
    return mSamples.try_emplace(name, mInfo, name).first->second;
}

TAkaiStereoSample* TAkaiBank::GetStereoSampleByName(const std::string& half) {
    std::string base, partner;
    // A failed lookup and a missing partner both give null, so the caller can fall back to the
    // single sample.
    if (ALGetStereoPartner(mInfo, half, base, partner) != kAkaiOk || base.empty()) return nullptr;
    // The key is the base name, so either half leads to the same stereo sample.
    return &mStereoSamples.try_emplace(base, mInfo, base).first->second;
}
