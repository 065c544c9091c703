/*
 * Adds, multiplies or mixes a number of inputs, the mixers with a gain for each input and side. Up
 * to four inputs use templates whose count is fixed, and larger counts use the loops of the Many
 * types. Both kinds must agree on the word layout and the order of operations, because KernelsFor
 * switches between them by count alone. The loops take the number of inputs from the record, and
 * the same source serves single floats and vectors.
 */
#include "dsp/kernels/routing/Members.h"
#include "model/graph/TSModul.h"

// Sums and products take their inputs in port order, so that they come out the same in every voice model.

template <int count>
struct Adder {
    enum Input { kNumInputs = count };
    enum Word { kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        // The type follows from what the voice returns, so one body serves single voices and
        // vectors.
        auto sum = v.Input(0);
        // Strictly from left to right, ((a + b) + c) + d: floating-point sums depend on the
        // grouping, and ManyAdded must give the same result.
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
    // With three channels the gains are words 0 to 2 and the output is word 3. ManyMixed relies on
    // this too.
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
    // Channel i has its gains in words 2 + 4 * i and 3 + 4 * i, so the third channel uses words 10
    // and 11.
    enum Word { kLeft, kRight, kLeftGain, kRightGain, kWordsPerChannel = 4, kNumWords = 2 + 4 * channels };

    template <class Voice>
    static void Render(Voice v) {
        v[kLeft] = Side(v, kLeftGain);
        v[kRight] = Side(v, kRightGain);
    }

private:
    template <class Voice>
    static auto Side(const Voice& v, int gain) {
        // The gain argument is the word of the first channel's gain for this side; later channels
        // lie kWordsPerChannel further on each.
        auto sum = v.Input(0) * v[gain];
        ForEachIndex<channels - 1>([&](auto i) { sum = sum + v.Input(i + 1) * v[gain + kWordsPerChannel * (i + 1)]; });
        return sum;
    }
};

// ---- Few inputs have sounds of their own; for more, a loop runs over them

static constexpr int kFew = 4;

template <class T>
static T* All(float* first) {
    // The row must hold one float per voice without gaps and be aligned for T.
    return reinterpret_cast<T*>(first);
}

// Calls use with every voice, or with every four or eight of them.
template <class T, class Use>
static void ForEachVoice(const ModuleRuntimeRecord* record, Use use) {
    // A group is four voices. Float4 runs once per group and Float8 once per two, so Float8 needs
    // an even number of groups: 4 * 16 / 32 is 2 passes. Vectors also compute the unused lanes of
    // the last group.
    const int32_t count =
        sizeof(T) == sizeof(float) ? record->mNumVoices : record->mNumGroups * sizeof(Float4) / sizeof(T);
    for (int32_t i = 0; i < count; ++i) use(i);
}

struct ManyAdded {
    template <class T>
    static void Render(ModuleRuntimeRecord* record) {
        ForEachVoice<T>(record, [=](int32_t voice) {
            // Input 0 is read before any test, so there must be at least one input. KernelsFor
            // sees to that, since it picks the loops only above kFew.
            T sum = All<T>(record->mppInputs[0])[voice];
            for (int32_t i = 1; i < record->mNumInputs; ++i) sum = sum + All<T>(record->mppInputs[i])[voice];
            All<T>(record->Word(0))[voice] = sum;
        });
    }
};

struct ManyMultiplied {
    template <class T>
    static void Render(ModuleRuntimeRecord* record) {
        ForEachVoice<T>(record, [=](int32_t voice) {
            T product = All<T>(record->mppInputs[0])[voice];
            for (int32_t i = 1; i < record->mNumInputs; ++i) product = product * All<T>(record->mppInputs[i])[voice];
            All<T>(record->Word(0))[voice] = product;
        });
    }
};

struct ManyMixed {
    template <class T>
    static void Render(ModuleRuntimeRecord* record) {
        // The record's inputs are the audio channels alone, which makes this number also the word
        // of the output.
        const int32_t channels = record->mNumInputs;
        ForEachVoice<T>(record, [=](int32_t voice) {
            const auto channel = [&](int32_t i) {
                return All<T>(record->Word(i))[voice] * All<T>(record->mppInputs[i])[voice];
            };
            T sum = channel(0);
            for (int32_t i = 1; i < channels; ++i) sum = sum + channel(i);
            All<T>(record->Word(channels))[voice] = sum;
        });
    }
};

// It borrows the word numbers of StereoMixer<1>. They are the same for every number of channels;
// only kNumWords differs.
struct ManyMixedInStereo {
    template <class T>
    static void Render(ModuleRuntimeRecord* record) {
        using Words = StereoMixer<1>;
        ForEachVoice<T>(record, [=](int32_t voice) {
            for (int32_t side = 0; side < 2; ++side) {
                const auto channel = [&](int32_t i) {
                    // For the right side of the second channel this is 2 + 1 + 4 = 7.
                    const int32_t gain = Words::kLeftGain + side + Words::kWordsPerChannel * i;
                    return All<T>(record->mppInputs[i])[voice] * All<T>(record->Word(gain))[voice];
                };
                T sum = channel(0);
                for (int32_t i = 1; i < record->mNumInputs; ++i) sum = sum + channel(i);
                All<T>(record->Word(Words::kLeft + side))[voice] = sum;
            }
        });
    }
};

template <template <int> class Few, class Many>
static KernelSet KernelsFor(int32_t count) {
    static constexpr auto few = MembersByCount<Few, kFew>(AllKernelsOf());
    // A count of 0 also ends here and gets an empty set.
    if (count <= kFew) return MemberFor(few, count);
    constexpr ModuleKernel one = Many::template Render<float>, four = Many::template Render<Float4>;
    // The order is that of the KernelSet fields: the first two kernels go voice by voice, the next
    // four by groups of four, the last by eight.
    return {one, one, four, four, four, four, Wide<Many::template Render<Float8>>};
}

// A mixer has two input ports per channel and a stereo mixer three, but only one of them is a
// signal. Six ports therefore make three channels of the one or two of the other.
static const KernelRegistration kernels{
    {.type = ModuleType::kAdd,
     .choose = [](const TSModul* module) { return KernelsFor<Adder, ManyAdded>(module->mNumInPorts); }},
    {.type = ModuleType::kMultiply,
     .choose = [](const TSModul* module) { return KernelsFor<Multiplier, ManyMultiplied>(module->mNumInPorts); }},
    {.type = ModuleType::kMixer,
     .choose = [](const TSModul* module) { return KernelsFor<Mixer, ManyMixed>(module->mNumInPorts / 2); }},
    {.type = ModuleType::kStereoMixer,
     .choose =
         [](const TSModul* module) { return KernelsFor<StereoMixer, ManyMixedInStereo>(module->mNumInPorts / 3); }},
};
