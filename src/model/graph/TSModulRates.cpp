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
        case 26:
        case 320:
        case 340:
        case 341:
        case 342:
        case 343:
        case 344:
        case 452: return rate * 0.001f;
        case 28:
        case 31: {  // how far a level falls in one sample
            const float speed = module.mpParamX && module.mpParamX->levelRecord ? module.mpParamX->levelRecord->a : 1;
            return std::pow(0.75f, speed * 25 / rate);
        }
        case 170:
        case 171:
        case 172:
        case 173:
        case 174:
        case 178:
        case 182:
        case 187:
        case 188:
        case 189:
        case 190:
        case 191:
        case 192:
        case 193:
        case 194:
        case 195:
        case 205:
        case 241:
        case 303:
        case 305:
        case 307:
        case 309:
        case 314:
        case 448: return 2 / rate;
        case 175:
        case 176:
        case 177:
        case 179:
        case 180:
        case 181:
        case 196:
        case 197: return 4 / rate;
        case 183:
        case 184:
        case 185:
        case 186: return 256 / rate;
        case 198:
        case 199: return 5 / rate;
        case 200:
        case 201: return 6 / rate;
        case 202:
        case 203: return 8 / rate;
        case 260: return 2 / controlRate;
        case 261:
        case 420:
        case 453: return 1 / controlRate;
        case 300:
        case 301:
        case 304:
        case 306:
        case 308:
        case 310:
        case 311:
        case 312:
        case 313:
        case 315:
        case 316:
        case 317:
        case 318:
        case 319: return 6.283f / rate;
        case 321:
        case 419: return 1000 / rate;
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
    if (mType == 207) SetupRampOscTable();
}

void TSModul::UpdateRateConstantsRecursive() {
    UpdateRateConstant();
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->UpdateRateConstantsRecursive();
}

void TSModul::ReinitSampleState(bool flag, bool notify) {
    if (mType == 26 || (mType >= 340 && mType <= 344))
        ResizeDelayState(flag);
    else if (IsSampler())
        SampleMapChanged(flag, notify);
    else if (mType == 440 || mType == 441)
        NotifySampleChanged(notify, kGuiContext);
}

void TSModul::ResetRuntimeState() {
    ReinitSampleState(false, true);
    if (!mpMem || !mpMem->mpState) return;
    switch (mType) {
        case 53: *mpMem->Word(1) = -1; break;  // no voice holds the gate
        case 204:
        case 205:
        case 206: mpMem->mTypeData = 0xAFAA5505; break;
        case 208:
        case 421: ApplyTableParams(false); break;
        case 361:
            for (int32_t voice = 0; voice < mpMem->mNumVoices; ++voice)
                Saturator2::Reset(EventVoice(mpMem, voice, kGuiContext));
            break;
        case 413: SetPerSecond(GetPerSecond()); break;
        case 463:  // each voice its own place in the spread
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
