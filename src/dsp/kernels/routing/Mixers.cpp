#include "dsp/kernels/routing/Members.h"
#include "model/graph/TSModul.h"

// Sums and products take their inputs in port order, so that they come out the same in every voice model.

template <int count>
struct Adder {
    enum Input { kNumInputs = count };
    enum Word { kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        auto sum = v.Input(0);
        ForEachIndex<count - 1>([&](auto i) { sum = sum + v.Input(i + 1); });
        v[kOut] = sum;
    }
};

template <int count>
struct Multiplier {
    enum Input { kNumInputs = count };
    enum Word { kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        auto product = v.Input(0);
        ForEachIndex<count - 1>([&](auto i) { product = product * v.Input(i + 1); });
        v[kOut] = product;
    }
};

// The gains stand in the words before the output; the levels' event handlers put them there.
template <int channels>
struct Mixer {
    enum Input { kNumInputs = channels };
    enum Word { kGain, kOut = channels, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        auto sum = v[kGain] * v.Input(0);
        ForEachIndex<channels - 1>([&](auto i) { sum = sum + v[kGain + i + 1] * v.Input(i + 1); });
        v[kOut] = sum;
    }
};

// Behind the outputs stand four words a channel: the gain to each side, then the pan and the level they come from.
template <int channels>
struct StereoMixer {
    enum Input { kNumInputs = channels };
    enum Word { kLeft, kRight, kLeftGain, kRightGain, kWordsPerChannel = 4, kNumWords = 2 + 4 * channels };

    template <class Voice>
    static void Render(Voice v) {
        v[kLeft] = Side(v, kLeftGain);
        v[kRight] = Side(v, kRightGain);
    }

private:
    template <class Voice>
    static auto Side(const Voice& v, int gain) {
        auto sum = v.Input(0) * v[gain];
        ForEachIndex<channels - 1>([&](auto i) { sum = sum + v.Input(i + 1) * v[gain + kWordsPerChannel * (i + 1)]; });
        return sum;
    }
};

static constexpr auto kAdders = MembersByCount<Adder, kMaxGrowingPorts>(AllKernelsOf());
static constexpr auto kMultipliers = MembersByCount<Multiplier, kMaxGrowingPorts>(AllKernelsOf());
static constexpr auto kMixers = MembersByCount<Mixer, kMaxGrowingPorts / 2>(AllKernelsOf());
static constexpr auto kStereoMixers = MembersByCount<StereoMixer, kMaxGrowingPorts / 3>(AllKernelsOf());

static const KernelRegistration kernels{
    {.type = 110, .choose = [](const TSModul* module) { return MemberFor(kAdders, module->mNumInPorts); }},
    {.type = 111, .choose = [](const TSModul* module) { return MemberFor(kMultipliers, module->mNumInPorts); }},
    {.type = 156, .choose = [](const TSModul* module) { return MemberFor(kMixers, module->mNumInPorts / 2); }},
    {.type = 157, .choose = [](const TSModul* module) { return MemberFor(kStereoMixers, module->mNumInPorts / 3); }},
};
