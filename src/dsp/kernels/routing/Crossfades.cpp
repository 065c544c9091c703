/*
 * Blends pairs of inputs into one output each, or spreads each input over a left and a right
 * output, with linear or curved gains. The curved sounds inherit the port and word layout of the
 * linear ones, so either can serve the same module. When a kernel is chosen, the option bits
 * select the table and the number of output ports the entry in it.
 */
#include "dsp/kernels/routing/Members.h"
#include "dsp/kernels/routing/Position.h"
#include "model/graph/TSModul.h"

enum Curve { kLinear, kSine };

// Every mode other than kSine counts as linear.
static bool HasSineCurve(const TSModul* module) { return (module->mOptionBits & TSModul::kModeMask) == kSine; }

// One position for all channels: 0 is the first input of each, 1 the second.
template <int channels>
struct LinearCrossfade {
    enum Input { kPosition, kFirst, kNumInputs = 2 * channels + 1 };
    enum Word { kNumWords = channels };

    template <class Voice>
    static void Render(Voice v) {
        const float x = v.Input(kPosition);
        ForEachIndex<channels>([&](auto i) {
            const float first = v.Input(kFirst + 2 * i);
            // The position is not held here: with inputs 0 and 1, a position of 1.5 gives 1.5.
            v[i] = first + (v.Input(kFirst + 2 * i + 1) - first) * x;
        });
    }
};

template <int channels>
struct SineCrossfade : LinearCrossfade<channels> {
    using Base = LinearCrossfade<channels>;

    template <class Voice>
    static void Render(Voice v) {
        const float x = v.Input(Base::kPosition);
        // The gain polynomial fits only 0 to 1, so the position is held there. A NaN fails the
        // comparison and becomes 0.
        const float p = x >= 0 ? Min(x, 1.0f) : 0;
        // At 0.5 both gains are about 0.70, where straight lines would give 0.5.
        const float first = SineCrossfadeGain(p), second = SineCrossfadeGain(1 - p);
        ForEachIndex<channels>(
            [&](auto i) { v[i] = first * v.Input(Base::kFirst + 2 * i) + second * v.Input(Base::kFirst + 2 * i + 1); });
    }
};

// -1 is left, 1 is right.
template <int channels>
struct LinearStereoPan {
    enum Input { kPan, kSignal, kNumInputs = channels + 1 };
    enum Word { kNumWords = 2 * channels };

    template <class Voice>
    static void Render(Voice v) {
        const float pan = v.Input(kPan);
        ForEachIndex<channels>([&](auto i) {
            // In the middle both gains are 1; at -1 the left is 2 and the right 0.
            v[2 * i] = (1 - pan) * v.Input(kSignal + i);
            v[2 * i + 1] = (pan + 1) * v.Input(kSignal + i);
        });
    }
};

template <int channels>
struct SineStereoPan : LinearStereoPan<channels> {
    using Base = LinearStereoPan<channels>;

    template <class Voice>
    static void Render(Voice v) {
        const float x = v.Input(Base::kPan);
        const float pan = x >= -1 ? Min(x, 1.0f) : -1;
        // The distances run from 0 to 2. In the middle both are 1 and so are the gains; at -1 the
        // left gain is about 1.43 and the right almost 0.
        const float left = SinePanGain(1 + pan), right = SinePanGain(1 - pan);
        ForEachIndex<channels>([&](auto i) {
            v[2 * i] = left * v.Input(Base::kSignal + i);
            v[2 * i + 1] = right * v.Input(Base::kSignal + i);
        });
    }
};

// Entries 1 to 8 are filled. Any other count gets an empty KernelSet from MemberFor.
static constexpr auto kLinearCrossfades = MembersByCount<LinearCrossfade, 8>(MonoAndPolyOf());
static constexpr auto kSineCrossfades = MembersByCount<SineCrossfade, 8>(MonoAndPolyOf());
static constexpr auto kLinearPans = MembersByCount<LinearStereoPan, 8>(MonoAndPolyOf());
static constexpr auto kSinePans = MembersByCount<SineStereoPan, 8>(MonoAndPolyOf());

static const KernelRegistration kernels{
    {.type = ModuleType::kCrossfade,
     .choose =
         [](const TSModul* module) {
             return MemberFor(HasSineCurve(module) ? kSineCrossfades : kLinearCrossfades, module->mNumOutPorts);
         }},
    {.type = ModuleType::kStereoPan,
     .choose =
         [](const TSModul* module) {
             return MemberFor(HasSineCurve(module) ? kSinePans : kLinearPans, module->mNumOutPorts / 2);
         }},
};
