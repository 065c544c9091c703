// What follows the sample rate and the control rate, and how modules come back to a defined start.

#include <cmath>

#include "core/compiler/CellState.h"
#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "engine/routines/Routines.h"
#include "media/samples/TDelayBuffer.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/K5XData.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/CtrlViewData.h"

// The number that a type's routines multiply frequencies or times with.
static float RateConstantOf(const TSModul& module, float rate, float controlRate) {
    const RateConstant constant = module.mpDescriptor ? module.mpDescriptor->mRate : RateConstant{};
    // kPerSample only leaves the switch and ends in the division by the sample rate at the bottom.
    switch (constant.mKind) {
        case RateConstant::kPerSample: break;
        case RateConstant::kPerControlStep: return constant.mFactor / controlRate;
        case RateConstant::kSamplesIn: return rate * constant.mFactor;
        case RateConstant::kLevelFall: {
            const float speed = module.mpParamX && module.mpParamX->levelRecord ? module.mpParamX->levelRecord->a : 1;
            // Multiplying by this value rate / 25 times yields mFactor again at speed 1: at 44100
            // that is 1764 samples, or 40 ms. A speed of 2 halves that time.
            return std::pow(constant.mFactor, speed * 25 / rate);
        }
    }
    return constant.mFactor / rate;
}

void TSModul::UpdateRateConstant() {
    if (!mpMem) return;
    if (IsCoreCell()) {  // it takes the rate over when the ensemble sends its values again
        if (mpMem->GetCoreState()) mpMem->GetCoreState()->mSampleRate = static_cast<float>(mpEnsemble->mSampleRate);
        return;
    }
    AudioEngine& engine = *mpEnsemble->mAudioEngine;
    // Both rates serve as divisors in RateConstantOf, so a rate below 1 is replaced before the
    // constant is computed.
    if (mpEnsemble->mSampleRate < 1) mpEnsemble->SetSampleRate(44100, false);
    if (engine.mControlRate < 1) engine.SetControlRate(400);
    // The old constant is kept because the record holds the new one by the time followRate runs,
    // and that routine is handed the old value.
    const float before = mpMem->mRateConstant;
    mpMem->SetRateConstant(
        RateConstantOf(*this, static_cast<float>(mpEnsemble->mSampleRate), static_cast<float>(engine.mControlRate)));
    if (const auto follow = RoutinesOf(mType).followRate) follow(*this, before);
}

void TSModul::UpdateRateConstantsRecursive() {
    UpdateRateConstant();
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->UpdateRateConstantsRecursive();
}

void TSModul::ReinitSampleState() {
    // The first match wins, so a module with a delay buffer is not asked whether it is a sampler
    // or a tape.
    if (Has(kHasDelayBuffer))
        ResizeDelayState(false);
    else if (IsSampler())
        SampleMapChanged(false);
    else if (mType == ModuleType::kMonoTape || mType == ModuleType::kStereoTape)
        NotifySampleChanged(false, IsGuiThread() ? kGuiContext : kAudioContext);
}

void TSModul::ResetRuntimeState() {
    // This comes before the check for a record, so sample state is renewed even for a module that
    // has none. The type's own reset needs allocated state.
    ReinitSampleState();
    if (!mpMem || !mpMem->mpState) return;
    if (const auto reset = RoutinesOf(mType).reset) reset(*this);
}

// A module with children reports their sum and only a leaf asks the engine. With measure off every
// load becomes 0 and each view is refreshed.
float TSModul::UpdateCpuUsage(bool measure) {
    float load = 0;
    if (mNumChildren) {
        for (int32_t i = 0; i < mNumChildren; ++i) load += mppChild[i]->UpdateCpuUsage(measure);
    } else if (measure && mpMem) {
        const AudioEngine& engine = *mpEnsemble->mAudioEngine;
        // The index found below counts only while the lists stay as they are, so the lock spans
        // both the search and the reading.
        const auto lists = engine.LockLists(kGuiContext);
        const int32_t entry = engine.FindAudioEntry(this);
        if (entry >= 0) {
            load = engine.GetModuleLoad(entry);
        } else {
            for (size_t i = 0; i < engine.mControlRoutines.size(); ++i)
                if (engine.mControlRoutines[i].record == mpMem)
                    load = engine.GetControlRoutineLoad(static_cast<int32_t>(i));
        }
    }
    // Loads are compared in whole tenths: going from 1.23 to 1.28 refreshes nothing (12 and 12),
    // going on to 1.31 does (13).
    const bool changed = static_cast<int32_t>(load * 10) != static_cast<int32_t>(mCpuLoad * 10);
    mCpuLoad = load;
    if (!measure || changed) RefreshStructView(kRefreshAll);
    return load;
}
