/*
 * Holds the program's on/off switches and keeps them in step with the global settings.
 * ReadSwitches fills the members, and the setters change a member and write it back at once. The
 * optimization switch differs: toggling it changes the member alone and has the audio engine
 * select its kernels again.
 */
#include "app/controller/TKalvoro.h"
#include "engine/AudioEngine.h"
#include "gp/Init_GP.h"
#include "gp/Settings.h"
#include "model/instruments/TEnsemble.h"

void TKalvoro::ReadSwitches() {
    // The present value also serves as the default, so the members must hold their defaults before
    // this runs.
    const auto read = [](const char* name, bool& value) { GlobalSettings().ReadBool(name, value, value); };
    read("ShowHints", mShowHints);
    read("GlobalEventLoopDisabled", mGlobalEventLoopDisabled);
    read("MuteDuringCompilation", mMuteDuringCompilation);
    read("ShowProblemMergers", mShowProblemMergers);
    mOptimizationAvailable = IsOptimizationAvailable();
}

void TKalvoro::ToggleHints() {
    mShowHints = !mShowHints;
    GlobalSettings().WriteBool("ShowHints", mShowHints);
    UpdateToolbar();
}

void TKalvoro::SetShowProblemMergers(bool on) {
    mShowProblemMergers = on;
    GlobalSettings().WriteBool("ShowProblemMergers", on);
}

void TKalvoro::SetMuteDuringCompilation(bool on) {
    mMuteDuringCompilation = on;
    GlobalSettings().WriteBool("MuteDuringCompilation", on);
}

void TKalvoro::SetGlobalEventLoopDisabled(bool on) {
    mGlobalEventLoopDisabled = on;
    GlobalSettings().WriteBool("GlobalEventLoopDisabled", on);
}

bool TKalvoro::IsOptimizationAvailable() const {
    int32_t features = -1;
    GlobalSettings().ReadInt("OptimizationOverride", -1, features);
    // -1 means no override. Any other number replaces the detected feature bits, so 0 makes the
    // optimization unavailable.
    return (features == -1 ? GetSystemInfo().mFeatures : features) & kSse;
}

void TKalvoro::ToggleOptimization() {
    mOptimizationOn = !mOptimizationOn;
    if (mpEnsemble) mpEnsemble->mAudioEngine->ReselectAllKernels();
}
