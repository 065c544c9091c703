// What follows the sample rate and the control rate, and how modules come back to a defined start.

#include <cmath>

#include "dsp/kernels/shapers/Saturator2.h"
#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "media/samples/TDelayBuffer.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"

// The number that a type's routines multiply frequencies or times with.
static float RateConstantOf(const TSModul& module, float rate, float controlRate) {
    switch (module.mType) {
        case ModuleType::kScope:
        case ModuleType::kDifferentiator:
        case ModuleType::kSingleDelay:
        case ModuleType::kMultiTapDelay:
        case ModuleType::kDiffuserDelay:
        case ModuleType::kGrainDelay:
        case ModuleType::kCloudDelay:
        case ModuleType::kAudioSmoother: return rate * 0.001f;
        case ModuleType::kLevelLamp:
        case ModuleType::kLevelMeter: {  // how far a level falls in one sample
            const float speed = module.mpParamX && module.mpParamX->levelRecord ? module.mpParamX->levelRecord->a : 1;
            return std::pow(0.75f, speed * 25 / rate);
        }
        case ModuleType::kSawtooth:
        case ModuleType::kSawFM:
        case ModuleType::kSawSync:
        case ModuleType::kSawPulse:
        case ModuleType::kBiSaw:
        case ModuleType::kTriParSymm:
        case ModuleType::kParPwm:
        case ModuleType::kPulse:
        case ModuleType::kPulseFM:
        case ModuleType::kPulseSync:
        case ModuleType::kPulse1Ramp:
        case ModuleType::kPulse2Ramp:
        case ModuleType::kBiPulse:
        case ModuleType::kImpulse:
        case ModuleType::kImpulseFM:
        case ModuleType::kImpulseSync:
        case ModuleType::kRandom:
        case ModuleType::kClockOsc:
        case ModuleType::kTwoPole:
        case ModuleType::kNotch:
        case ModuleType::kFourPole:
        case ModuleType::kFourPoleHigh:
        case ModuleType::kPeakEq:
        case ModuleType::kAudioToEventPerm: return 2 / rate;
        case ModuleType::kTriangle:
        case ModuleType::kTriFM:
        case ModuleType::kTriSync:
        case ModuleType::kParabol:
        case ModuleType::kParFM:
        case ModuleType::kParSync:
        case ModuleType::kStepWave4:
        case ModuleType::kRampWave4: return 4 / rate;
        case ModuleType::kSine:
        case ModuleType::kSineFM:
        case ModuleType::kSineSync:
        case ModuleType::kMultiSine: return 256 / rate;
        case ModuleType::kStepWave5:
        case ModuleType::kRampWave5: return 5 / rate;
        case ModuleType::kStepWave6:
        case ModuleType::kRampWave6: return 6 / rate;
        case ModuleType::kStepWave8:
        case ModuleType::kRampWave8: return 8 / rate;
        case ModuleType::kLFO: return 2 / controlRate;
        case ModuleType::kSlowRandom:
        case ModuleType::kHold:
        case ModuleType::kEventSmoother: return 1 / controlRate;
        case ModuleType::kOnePole:
        case ModuleType::kOnePoleFM:
        case ModuleType::kTwoPoleFM:
        case ModuleType::kNotchFM:
        case ModuleType::kFourPoleFM:
        case ModuleType::kFourPoleHighFM:
        case ModuleType::kOvix9:
        case ModuleType::kLadder:
        case ModuleType::kLadderFM:
        case ModuleType::kPeakEqFM:
        case ModuleType::kHighShelf:
        case ModuleType::kHighShelfFM:
        case ModuleType::kLowShelf:
        case ModuleType::kLowShelfFM: return 6.283f / rate;
        case ModuleType::kIntegrator:
        case ModuleType::kTimer: return 1000 / rate;
        default: return 1 / rate;
    }
}

void TSModul::UpdateRateConstant() {
    if (!mpMem || IsCoreCell()) return;
    AudioEngine& engine = *mpEnsemble->mAudioEngine;
    if (mpEnsemble->mSampleRate < 1) mpEnsemble->SetSampleRate(44100, false);
    if (engine.mControlRate < 1) engine.SetControlRate(400);
    mpMem->SetRateConstant(
        RateConstantOf(*this, static_cast<float>(mpEnsemble->mSampleRate), static_cast<float>(engine.mControlRate)));
    if (mType == ModuleType::kRampOsc) SetupRampOscTable();
}

void TSModul::UpdateRateConstantsRecursive() {
    UpdateRateConstant();
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->UpdateRateConstantsRecursive();
}

void TSModul::ReinitSampleState(bool flag, bool notify) {
    if (mType == ModuleType::kScope || (mType >= ModuleType::kSingleDelay && mType <= ModuleType::kCloudDelay))
        ResizeDelayState(flag);
    else if (IsSampler())
        SampleMapChanged(flag, notify);
    else if (mType == ModuleType::kMonoTape || mType == ModuleType::kStereoTape)
        NotifySampleChanged(notify, kGuiContext);
}

void TSModul::ResetRuntimeState() {
    ReinitSampleState(false, true);
    if (!mpMem || !mpMem->mpState) return;
    switch (mType) {
        case ModuleType::kSingleTriggerGate: *mpMem->Word(1) = -1; break;  // no voice holds the gate
        case ModuleType::kNoise:
        case ModuleType::kRandom:
        case ModuleType::kGeiger: mpMem->mTypeData = 0xAFAA5505; break;
        case ModuleType::kAudioTable:
        case ModuleType::kEventTable: ApplyTableParams(false); break;
        case ModuleType::kSaturator2:
            for (int32_t voice = 0; voice < mpMem->mNumVoices; ++voice)
                Saturator2::Reset(EventVoice(mpMem, voice, kGuiContext));
            break;
        case ModuleType::kIteration: SetPerSecond(GetPerSecond()); break;
        case ModuleType::kSpread:  // each voice its own place in the spread
            for (int32_t voice = 0; voice < mpMem->mNumVoices; ++voice)
                mpMem->Word(1)[voice] = static_cast<float>(voice);
            break;
    }
}

void TSModul::ResendValuesRecursive(EventContext ctx) {
    ++mpEnsemble->mReplayDepth;
    if (mHasDerivedOutputs) SendDerivedOutputs(ctx);
    if (mSendsValues) SendOutputValues(ctx);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->ResendValuesRecursive(ctx);
    if (IsEnsembleRoot() && mpEnsemble->mAudioEngine) mpEnsemble->mAudioEngine->CallTempoRoutines(ctx);
    --mpEnsemble->mReplayDepth;
}

float TSModul::UpdateCpuUsage(bool measure) {
    float load = 0;
    if (mNumChildren) {
        for (int32_t i = 0; i < mNumChildren; ++i) load += mppChild[i]->UpdateCpuUsage(measure);
    } else if (measure && mpMem) {
        const AudioEngine& engine = *mpEnsemble->mAudioEngine;
        const auto lists = engine.LockLists(kGuiContext);
        const int32_t entry = engine.FindAudioEntry(this, false);
        if (entry >= 0) {
            load = engine.GetModuleLoad(entry);
        } else {
            for (size_t i = 0; i < engine.mControlRoutines.size(); ++i)
                if (engine.mControlRoutines[i].record == mpMem)
                    load = engine.GetControlRoutineLoad(static_cast<int32_t>(i));
        }
    }
    const bool changed = static_cast<int32_t>(load * 10) != static_cast<int32_t>(mCpuLoad * 10);
    mCpuLoad = load;
    if (!measure || changed) RefreshStructView(0x7FFFFFFF);
    return load;
}
