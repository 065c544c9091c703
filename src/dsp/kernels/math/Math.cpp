#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "dsp/kernels/math/Functions.h"

// At every sample.
template <class Function>
struct MathSound {
    enum { kNumInputs = Function::kNumInputs, kNumWords = Function::kNumOutputs };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        F in[kNumInputs], out[kNumWords];
        for (int i = 0; i < kNumInputs; ++i) in[i] = v.Input(i);
        Function::Compute(in, out);
        for (int i = 0; i < kNumWords; ++i) v[i] = out[i];
    }
};

// At each event of any input. All results are in place before the first is sent.
template <class Function>
void ComputeAndSend(EventVoice v, const float* in) {
    float out[Function::kNumOutputs];
    Function::Compute(in, out);
    for (int i = 0; i < Function::kNumOutputs; ++i) v[i] = out[i];
    for (int i = 0; i < Function::kNumOutputs; ++i) v.SendOnly(out[Function::kWordOfPort[i]], i);
}

// With several inputs the last event of each waits in a word behind the outputs.
template <class Function, int input>
void HandleMathEvent(EventVoice v, float value) {
    if constexpr (Function::kNumInputs == 1) {
        ComputeAndSend<Function>(v, &value);
    } else {
        float in[Function::kNumInputs];
        v[Function::kNumOutputs + input] = value;
        for (int i = 0; i < Function::kNumInputs; ++i) in[i] = v[Function::kNumOutputs + i];
        ComputeAndSend<Function>(v, in);
    }
}

// The grid is no event: it is read when one comes.
static void QuantizeEvent(EventVoice v, float value) {
    const float in[] = {value, v.Input(1), v.Input(0)};
    float out[2];
    Quantize::Compute(in, out, [](float x) { return std::round(x); });
    v[0] = out[0];
    v[1] = out[1];
    v.SendOnly(out[0], 0);
    v.SendOnly(out[1], 1);
}

template <class Function>
static constexpr KernelSet All() {
    return AllKernels<MathSound<Function>>();
}
template <class Function>
static constexpr KernelSet Single() {
    return MonoAndPolyKernels<MathSound<Function>>();
}

using PitchToFrequencyMath = Converted<PitchToHz>;
using LevelToAmplitude = Converted<DecibelsToGain>;

static const KernelRegistration kernels{
    {112, All<Negate>()},
    {113, All<OneOver>()},
    {114, All<Divide>()},
    {115, All<Subtract>()},
    {116, All<MultiplyAdd>()},
    {117, All<PitchToFrequencyMath>()},
    {118, All<LevelToAmplitude>()},
    {119, Single<Converted<AmplitudeToLevel>>()},
    {120, Single<Converted<FrequencyToPitch>>()},
    {121, Single<Modulo>()},
    {122, All<Absolute>()},
    {123, All<RectifySign>()},
    {124, All<Compare>()},
    {125, All<CompareEqual>()},
    {126, Single<Power>()},
    {127, Single<Converted<SafeSquareRoot>>()},
    {128, Single<Converted<SafeInverseSquareRoot>>()},
    {129, Single<Converted<SineOfTurn>>()},
    {130, Single<SineCosine>()},
    {131, Single<Converted<ArcSineInTurns>>()},
    {132, Single<Converted<ArcCosineInTurns>>()},
    {133, Single<Converted<ArcTangentInTurns>>()},
    {134, Single<Quantize>()},
};

template <class Function, int input = 0>
static constexpr EventHandlerPair On() {
    return BothHandlers<HandleMathEvent<Function, input>>();
}

static const HandlerRegistration handlers{
    {9, On<Negate>()},
    {14, On<OneOver>()},
    {15, On<Divide, 0>()},
    {16, On<Divide, 1>()},
    {93, BothHandlers<QuantizeEvent>()},
    {100, On<LevelToAmplitude>()},
    {101, On<PitchToFrequencyMath>()},
    {102, On<Converted<AmplitudeToLevel>>()},
    {103, On<Converted<FrequencyToPitch>>()},
    {208, On<SineCosine>()},
    {209, On<Converted<SafeSquareRoot>>()},
    {210, On<Modulo, 0>()},
    {211, On<Modulo, 1>()},
    {212, On<CompareEqual, 0>()},
    {213, On<CompareEqual, 1>()},
    {329, On<Subtract, 0>()},
    {330, On<Subtract, 1>()},
    {331, On<MultiplyAdd, 0>()},
    {332, On<MultiplyAdd, 1>()},
    {333, On<MultiplyAdd, 2>()},
    {351, On<Compare, 0>()},
    {352, On<Compare, 1>()},
    {353, On<Absolute>()},
    {354, On<RectifySign>()},
    {355, On<Power, 0>()},
    {356, On<Power, 1>()},
    {357, On<Converted<SafeInverseSquareRoot>>()},
    {358, On<Converted<SineOfTurn>>()},
    {359, On<Converted<ArcSineInTurns>>()},
    {360, On<Converted<ArcCosineInTurns>>()},
    {361, On<Converted<ArcTangentInTurns>>()},
};
