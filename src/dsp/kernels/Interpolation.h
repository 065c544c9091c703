#pragma once

#include "dsp/kernels/KernelSet.h"
#include "dsp/tables/DspTables.h"
#include "model/graph/TSModul.h"

// How samplers and delays read between two frames, in the order of the module's option.
enum class Interpolation { kNone, kLinear, kCubic };

// So many frames are read behind the one at the position.
constexpr int32_t FramesAhead(Interpolation quality) {
    return quality == Interpolation::kCubic ? 3 : quality == Interpolation::kLinear ? 1 : 0;
}

// The cubic curve lies one frame later: it needs one before it.
template <Interpolation quality>
float Interpolate(const float* frames, float part) {
    if constexpr (quality == Interpolation::kNone) return frames[0];
    if constexpr (quality == Interpolation::kLinear) return frames[0] + (frames[1] - frames[0]) * part;
    return CubicInterpolate(frames, 0, part);
}

// None for a module that is suspended.
template <template <Interpolation, bool> class Sound, bool variant>
KernelSet ChooseByInterpolation(const TSModul* module) {
    static constexpr KernelSet kKernels[] = {MonoAndPolyKernels<Sound<Interpolation::kNone, variant>>(),
                                             MonoAndPolyKernels<Sound<Interpolation::kLinear, variant>>(),
                                             MonoAndPolyKernels<Sound<Interpolation::kCubic, variant>>(),
                                             {}};
    return kKernels[module->mOptionBits & TSModul::kModeMask];
}
