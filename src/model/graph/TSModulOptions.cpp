/*
 * Changes a module's options, kept as a mode field and single bits in mOptionBits, and then makes
 * the module follow: by picking its kernel again, resizing its delay state, reporting a changed
 * sample map or asking its definition. SetInterpolation, SetXFadeCurve and SetQualityType write
 * the same mode field, so each replaces what another stored. The last functions prepare the ramp
 * oscillator and choose the displayed voice.
 */
#include <algorithm>
#include <cmath>

#include "engine/AudioEngine.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"

static void SetModeBits(TSModul& module, int32_t mode) {
    module.mOptionBits = static_cast<uint8_t>((module.mOptionBits & ~TSModul::kModeMask) | (mode & TSModul::kModeMask));
}

static void PickKernelAgain(TSModul* module) {
    if (AudioEngine* engine = module->mpEnsemble->mAudioEngine; engine && module->mpMem)
        engine->UpdateModuleKernel(module, true);
}

void TSModul::SetInterpolation(int32_t mode) {
    SetModeBits(*this, mode);
    if (mType == ModuleType::kRampOsc)
        PickKernelAgain(this);
    else if (mpDelay)
        ResizeDelayState(true);
    else if (mpSampleMap)
        SampleMapChanged(true);
}

void TSModul::SetXFadeCurve(int32_t curve, bool apply) {
    SetModeBits(*this, curve);
    if (apply) ApplyDefinitionOption(0);
}

void TSModul::SetOptionFlag(bool on, bool apply) {
    mOptionBits = on ? mOptionBits | kOptionFlag : mOptionBits & ~kOptionFlag;
    if (apply) ApplyDefinitionOption(1);
}

void TSModul::SetWrapMode(int32_t mode) { SetOptionFlag(mode, true); }
int32_t TSModul::GetWrapMode() const { return GetOptionFlag(); }

void TSModul::SetQualityType(int32_t type) {
    SetModeBits(*this, type);
    PickKernelAgain(this);
}

void TSModul::SetFilterDistorted(bool on) {
    mOptionBits = on ? mOptionBits | kOptionFlag : mOptionBits & ~kOptionFlag;
    PickKernelAgain(this);
}

void TSModul::SetOscillatorMode(bool on) {
    mOptionBits = on ? mOptionBits | kOscillatorMode : mOptionBits & ~kOscillatorMode;
    if (mpSampleMap) SampleMapChanged(true);
}

void TSModul::SetupRampOscTable() {
    if (mType != ModuleType::kRampOsc) return;
    if (!mpRampTable) mpRampTable = new int64_t[1024]{};
    // The table is made once, but the scale is worked out on each call, so a new sample rate needs
    // another call. At 48000 it is 2^48 / 48000, about 5.86e9.
    mRampScale = static_cast<float>(std::exp2(48) / mpEnsemble->mSampleRate);
}

int32_t TSModul::GetSelectedVoice() const { return mpInstr->GetDisplayVoice(); }
void TSModul::SetSelectedVoice(int32_t voice) {
    // Voices count from 0. std::clamp needs its bounds in order, so the instrument must have at
    // least one voice.
    std::atomic_ref{mpInstr->mVoiceAllocator.mDisplayVoice} = std::clamp(voice, 0, mpInstr->GetVoices() - 1);
}
