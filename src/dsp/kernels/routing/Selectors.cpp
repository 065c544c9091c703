// One of many inputs to one output, one input to one of many outputs, by a position. With a curve the position fades
// between neighbours; with wrap its range repeats.

#include "dsp/kernels/routing/Members.h"
#include "dsp/kernels/routing/Position.h"
#include "model/graph/TSModul.h"

enum Curve { kLinear = 0, kSine = 1, kNone = 3 };

static int CurveOf(const TSModul* module) { return module->mOptionBits & TSModul::kModeMask; }

template <int count, bool wraps>
static int IndexAt(float position) {
    if constexpr (count == 1)
        return 0;
    else if constexpr (wraps)
        return WrapPosition(position, count).index;
    else
        return ClippedIndex<count>(position);
}

template <int count, bool wraps>
static Neighbours NeighboursAt(float position) {
    if constexpr (count == 1)
        return {0, 0, 0};
    else if constexpr (wraps)
        return WrappedNeighbours<count>(position);
    else
        return ClippedNeighbours<count>(position);
}

// ---- Selector: which of the inputs behind the position is heard

template <int curve, bool wraps>
struct SelectorOf {
    template <int count>
    struct Sound {
        enum Input { kPosition, kFirst, kNumInputs = count + 1 };
        enum Word { kOut, kNumWords };

        template <class Voice>
        static void Render(Voice v) {
            const float position = v.Input(kPosition);
            if constexpr (curve == kNone) {
                v[kOut] = v.Input(kFirst + IndexAt<count, wraps>(position));
            } else {
                const Neighbours at = NeighboursAt<count, wraps>(position);
                const float first = v.Input(kFirst + at.first), second = v.Input(kFirst + at.second);
                if constexpr (curve == kLinear)
                    v[kOut] = first + (second - first) * at.fraction;
                else
                    v[kOut] = SineCrossfadeGain(at.fraction) * first + SineCrossfadeGain(1 - at.fraction) * second;
            }
        }
    };
};

// ---- Distributor: the outputs that carried the signal fall silent when it moves on

template <int curve, bool wraps>
struct DistributorOf {
    template <int count>
    struct Sound {
        enum Input { kPosition, kSignal, kNumInputs };
        enum Word { kFirst, kSecond, kOut = curve == kNone ? 1 : 2, kNumWords = kOut + count };

        template <class Voice>
        static void Render(Voice v) {
            const float position = v.Input(kPosition), signal = v.Input(kSignal);
            if constexpr (curve == kNone) {
                const int index = IndexAt<count, wraps>(position);
                Silence(v, kFirst);
                Store(v, kFirst, index);
                v[kOut + index] = signal;
            } else if constexpr (count == 1) {
                v[kOut] = signal;
            } else {
                const Neighbours at = NeighboursAt<count, wraps>(position);
                Silence(v, kFirst);
                Silence(v, kSecond);
                Store(v, kFirst, at.first);
                Store(v, kSecond, at.second);
                v[kOut + at.first] = Gain(at.fraction) * signal;
                v[kOut + at.second] = Gain(1 - at.fraction) * signal;
            }
        }

    private:
        static float Gain(float distance) { return curve == kLinear ? 1 - distance : SineCrossfadeGain(distance); }
        // The first words hold whole numbers: which outputs carry the signal.
        template <class Voice>
        static void Store(const Voice& v, int word, int32_t index) {
            reinterpret_cast<int32_t&>(v[word]) = index;
        }
        template <class Voice>
        static void Silence(const Voice& v, int word) {
            v[kOut + reinterpret_cast<int32_t&>(v[word])] = 0;
        }
    };
};

// ---- Routers: the position chooses the way that the next event takes

template <int indexWord, bool wraps>
struct RouterOf {
    template <int count>
    struct Sound {
        enum Input { kPosition, kNumInputs };
        enum Word { kNumWords = indexWord + 1 };

        template <class Voice>
        static void Render(Voice v) {
            reinterpret_cast<int32_t&>(v[indexWord]) = IndexAt<count, wraps>(v.Input(kPosition));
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
    static void Render(Voice v) { v[kCurrent] = v.Input(kControl); }
};

// ---- The member for an instance

static constexpr int kMost = 16;

template <template <int, bool> class Family, int curve>
static KernelSet Member(bool wraps, int32_t count) {
    static constexpr auto clipped = MembersByCount<Family<curve, false>::template Sound, kMost>(MonoAndPolyOf());
    static constexpr auto wrapped = MembersByCount<Family<curve, true>::template Sound, kMost>(MonoAndPolyOf());
    return MemberFor(wraps ? wrapped : clipped, count);
}

template <template <int, bool> class Family>
static KernelSet MemberWithCurve(const TSModul* module, int32_t count) {
    switch (CurveOf(module)) {
        case kNone: return Member<Family, kNone>(module->GetOptionFlag(), count);
        case kLinear: return Member<Family, kLinear>(module->GetOptionFlag(), count);
        case kSine: return Member<Family, kSine>(module->GetOptionFlag(), count);
        default: return {};
    }
}

static KernelSet ChooseRelay(const TSModul* module) {
    if (module->mNumInPorts == 3) return MonoAndPolyKernels<Relay<3>>();
    return module->mNumInPorts == 2 ? MonoAndPolyKernels<Relay<2>>() : KernelSet{};
}

static const KernelRegistration kernels{
    {.type = 154, .choose = [](const TSModul* m) { return MemberWithCurve<SelectorOf>(m, m->mNumInPorts - 1); }},
    {.type = 155, .choose = [](const TSModul* m) { return MemberWithCurve<DistributorOf>(m, m->mNumOutPorts); }},
    {.type = 160, .choose = [](const TSModul* m) { return Member<RouterOf, 1>(m->GetOptionFlag(), m->mNumInPorts - 1); }},
    {.type = 161, .choose = [](const TSModul* m) { return Member<RouterOf, 0>(m->GetOptionFlag(), m->mNumOutPorts); }},
    {.type = 162, .choose = ChooseRelay},
    {.type = 163, .kernels = MonoAndPolyKernels<RouterOfTwo>()},
};
