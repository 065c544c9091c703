// One of many inputs to one output, one input to one of many outputs, by a position. With a curve the position fades
// between neighbours; with wrap its range repeats.

#include "dsp/kernels/routing/Members.h"
#include "dsp/kernels/routing/Position.h"
#include "model/graph/TSModul.h"

// CurveOf compares these values directly with the mode bits, so renumbering them would change what
// a setting selects.
enum Curve { kLinear = 0, kSine = 1, kNone = 3 };

static int CurveOf(const TSModul* module) { return module->mOptionBits & TSModul::kModeMask; }

// The number of signals is read from the record: sounds of their own for each number would take long to build and save
// nothing.
struct AnyVoice {
    float& operator[](int word) const { return record->Word(word)[index]; }
    // The same kind of slot read as an integer. The distributor keeps output numbers this way,
    // without conversion to float.
    int32_t& Int(int word) const { return record->Word<int32_t>(word)[index]; }
    float Input(int input) const { return record->mppInputs[input][index]; }

    ModuleRuntimeRecord* record;
    int32_t index;
};

// Runs a sound voice by voice. The attribute asks for everything called inside to be inlined, so
// the small helpers cost no calls in the loop.
template <class Sound>
[[gnu::flatten]] static void Render(ModuleRuntimeRecord* record) {
    const int count = Sound::Count(record);
    for (int32_t i = 0; i < record->mNumVoices; ++i) Sound::Render(AnyVoice{record, i}, count);
}

template <bool wraps>
static int IndexAt(float position, int count) {
    // Of three signals, position 5 gives 2 when clipped. When wrapped, -0.5 gives 2 as well, since
    // its floor of -1 counts from the end.
    return wraps ? WrapPosition(position, count).index : ClippedIndex(position, count);
}

template <bool wraps>
static Neighbours NeighboursAt(float position, int count) {
    // A single signal has no neighbour: ClippedNeighbours would return index 1 at position 0 and
    // index -1 above it, both outside the range.
    if (count == 1) return {0, 0, 0};
    return wraps ? WrappedNeighbours(position, count) : ClippedNeighbours(position, count);
}

// ---- Selector: which of the inputs behind the position is heard

template <int curve, bool wraps>
struct Selector {
    enum Input { kPosition, kFirst };
    enum Word { kOut };

    // The position is an input too and is not counted.
    static int Count(const ModuleRuntimeRecord* record) { return record->mNumInputs - kFirst; }

    static void Render(AnyVoice v, int count) {
        const Neighbours at = Find(v.Input(kPosition), count);
        v[kOut] = Mix(v.Input(kFirst + at.first), v.Input(kFirst + at.second), at.fraction);
    }

    // Usually all voices share a position, which a knob or a list gives them.
    template <class F>
    [[gnu::flatten]] static void RenderAll(ModuleRuntimeRecord* record) {
        // Voices per step, 4 or 8. Each step writes a whole vector, so the rows must reach to the
        // next multiple of it.
        constexpr int kLanes = sizeof(F) / sizeof(float);
        const auto voices = [](float* first) -> F& { return *reinterpret_cast<F*>(first); };
        const float position = *record->mppInputs[kPosition];
        // The second argument is the number of voices left, so that unused lanes of the last
        // vector don't matter: with 6 voices and four lanes, the second step has 2. One differing
        // voice sends the whole record to the loop over single voices, and so does a NaN, which
        // never equals itself.
        for (int32_t i = 0; i < record->mNumVoices; i += kLanes)
            if (!All(voices(record->mppInputs[kPosition] + i) == F(position), record->mNumVoices - i))
                return ::Render<Selector>(record);
        // The neighbours are found once for all voices, which is what makes the shared position
        // worth testing for.
        const Neighbours at = Find(position, Count(record));
        float* const first = record->mppInputs[kFirst + at.first];
        float* const second = record->mppInputs[kFirst + at.second];
        for (int32_t i = 0; i < record->mNumVoices; i += kLanes)
            voices(record->Word(kOut) + i) = Mix<F>(voices(first + i), voices(second + i), at.fraction);
    }

private:
    static Neighbours Find(float position, int count) {
        if constexpr (curve != kNone) return NeighboursAt<wraps>(position, count);
        const int index = IndexAt<wraps>(position, count);
        // Both neighbours are the same signal here, so the caller can read two inputs without a
        // special case.
        return {index, index, 0};
    }
    template <class F>
    static F Mix(F first, F second, float fraction) {
        // The fraction is 0 at the first signal and 1 at the second. At the clipped upper end of
        // four signals the neighbours are 2 and 3 with fraction 1, so the last one is heard alone.
        if constexpr (curve == kNone) return first;
        if constexpr (curve == kLinear) return first + (second - first) * F(fraction);
        return F(SineCrossfadeGain(fraction)) * first + F(SineCrossfadeGain(1 - fraction)) * second;
    }
};

// ---- Distributor: the outputs that carried the signal fall silent when it moves on

template <int curve, bool wraps>
struct Distributor {
    enum Input { kPosition, kSignal };
    // Without a curve kSecond and kOut are the same word, so that branch must not use kSecond, or
    // it would overwrite the first output.
    enum Word { kFirst, kSecond, kOut = curve == kNone ? 1 : 2 };  // the first ones say which outputs carry the signal

    // What is left after the index words are the outputs: 6 words with a curve make 4 outputs.
    static int Count(const ModuleRuntimeRecord* record) { return record->mNumStateWords - kOut; }

    static void Render(AnyVoice v, int count) {
        // Both inputs are copied before any output is cleared.
        const float position = v.Input(kPosition), signal = v.Input(kSignal);
        if constexpr (curve == kNone) {
            // The stored index still names the output of the previous call, so the clearing comes
            // before the index changes. If the position stays, the signal simply replaces the 0.
            // The index must be valid before the first call.
            v[kOut + v.Int(kFirst)] = 0;
            v.Int(kFirst) = IndexAt<wraps>(position, count);
            v[kOut + v.Int(kFirst)] = signal;
        } else if (count == 1) {
            // With one output both neighbours would be 0, and the second write, with gain 0, would
            // erase the first.
            v[kOut] = signal;
        } else {
            const Neighbours at = NeighboursAt<wraps>(position, count);
            // Both old outputs are cleared before the new ones are written, as the pairs can
            // overlap. From 0.5 to 1.5 the pair changes from 0 and 1 to 1 and 2: output 0 falls
            // silent and 1 is written again.
            v[kOut + v.Int(kFirst)] = v[kOut + v.Int(kSecond)] = 0;
            v.Int(kFirst) = at.first;
            v.Int(kSecond) = at.second;
            v[kOut + at.first] = Gain(at.fraction) * signal;
            v[kOut + at.second] = Gain(1 - at.fraction) * signal;
        }
    }

private:
    // The distance is measured from the output in question. At fraction 0.25 the linear gains are
    // 0.75 for the first and 0.25 for the second.
    static float Gain(float distance) { return curve == kLinear ? 1 - distance : SineCrossfadeGain(distance); }
};

// ---- Routers: the position chooses the way that the next event takes

template <int indexWord, bool wraps>
struct RouterOf {
    // The count is a parameter of the inner template alone, because MembersByCount takes templates
    // of one int.
    template <int count>
    struct Sound {
        enum Input { kPosition, kNumInputs };
        enum Word { kNumWords = indexWord + 1 };

        template <class Voice>
        static void Render(Voice v) {
            // The word holds the bits of an integer, so whoever reads it must read an int32_t and
            // not convert a float.
            reinterpret_cast<int32_t&>(v[indexWord]) = IndexAt<wraps>(v.Input(kPosition), count);
        }
    };
};

// ---- Relay and Router of two inputs

template <int inputs>
struct Relay {
    enum Input { kControl, kUpper, kLower, kNumInputs = inputs };
    enum Word { kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        // A control of exactly 0 chooses the lower input. With two inputs there is none, as kLower
        // equals the count, and the output is 0.
        if (v.Input(kControl) > 0)
            v[kOut] = v.Input(kUpper);
        else if constexpr (inputs > kLower)
            v[kOut] = v.Input(kLower);
        else
            v[kOut] = 0;
    }
};

struct RouterOfTwo {
    enum Input { kControl, kNumInputs };
    enum Word { kOut, kCurrent, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        // The control is stored as it comes; no comparison is made here.
        v[kCurrent] = v.Input(kControl);
    }
};

// ---- The member for an instance

template <class Sound>
static constexpr KernelSet KernelsOf() {
    KernelSet kernels = {Render<Sound>, Render<Sound>};
    // Only sounds with a RenderAll get vector kernels. Selector has one; Distributor doesn't and
    // keeps the two loops over single voices.
    if constexpr (requires { Sound::template RenderAll<Float4>; }) {
        kernels.simdN = kernels.simdNSecond = Sound::template RenderAll<Float4>;
        kernels.wide8 = Wide<Sound::template RenderAll<Float8>>;
    }
    return kernels;
}

template <template <int, bool> class Sound, int curve>
static KernelSet WithCurve(bool wraps) {
    return wraps ? KernelsOf<Sound<curve, true>>() : KernelsOf<Sound<curve, false>>();
}

template <template <int, bool> class Sound>
static KernelSet Choose(const TSModul* module) {
    const bool wraps = module->GetOptionFlag();
    // The curve becomes a template argument here, so no sample has to test it. A mode outside the
    // three cases yields an empty set.
    switch (CurveOf(module)) {
        case kNone: return WithCurve<Sound, kNone>(wraps);
        case kLinear: return WithCurve<Sound, kLinear>(wraps);
        case kSine: return WithCurve<Sound, kSine>(wraps);
        default: return {};
    }
}

template <int indexWord>
static KernelSet ChooseRouter(const TSModul* module, int32_t count) {
    // Routers with more than 16 ways, or with none, get an empty set.
    static constexpr int kMost = 16;
    static constexpr auto clipped = MembersByCount<RouterOf<indexWord, false>::template Sound, kMost>(MonoAndPolyOf());
    static constexpr auto wrapped = MembersByCount<RouterOf<indexWord, true>::template Sound, kMost>(MonoAndPolyOf());
    return MemberFor(module->GetOptionFlag() ? wrapped : clipped, count);
}

static KernelSet ChooseRelay(const TSModul* module) {
    if (module->mNumInPorts == 3) return MonoAndPolyKernels<Relay<3>>();
    return module->mNumInPorts == 2 ? MonoAndPolyKernels<Relay<2>>() : KernelSet{};
}

// One input port of kRouterM1 is the position and is taken off the count. Its index goes to word 1
// and word 0 is left alone, while kRouter1M has its index in word 0.
static const KernelRegistration kernels{
    {.type = ModuleType::kSelector, .choose = Choose<Selector>},
    {.type = ModuleType::kDistributor, .choose = Choose<Distributor>},
    {.type = ModuleType::kRouterM1, .choose = [](const TSModul* m) { return ChooseRouter<1>(m, m->mNumInPorts - 1); }},
    {.type = ModuleType::kRouter1M, .choose = [](const TSModul* m) { return ChooseRouter<0>(m, m->mNumOutPorts); }},
    {.type = ModuleType::kRelay, .choose = ChooseRelay},
    {.type = ModuleType::kRouter12, .kernels = MonoAndPolyKernels<RouterOfTwo>()},
};
