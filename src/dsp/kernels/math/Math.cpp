/*
 * Runs the functions in two ways: kernels recompute from the input signals at every sample,
 * handlers when an event arrives. Both leave the results in the voice's first state words. An
 * event brings one input at a time, so HandleMathEvent keeps the last value of each behind the
 * results and combines them anew. The two tables tie module types to kernels and event ports to
 * handlers.
 */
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
    // For Modulo, port 0 sends the quotient from word 1. The local copy is sent, so whatever a
    // send changes in the state words can't alter a later one.
    for (int i = 0; i < Function::kNumOutputs; ++i) v.SendOnly(out[Function::kWordOfPort[i]], i);
}

// With several inputs the last event of each waits in a word behind the outputs.
template <class Function, int input>
void HandleMathEvent(EventVoice v, float value) {
    if constexpr (Function::kNumInputs == 1) {
        ComputeAndSend<Function>(v, &value);
    } else {
        float in[Function::kNumInputs];
        // For Divide, word 0 holds the quotient, word 1 the last dividend and word 2 the last
        // divisor. A new divisor goes to word 2 and meets the dividend in word 1.
        v[Function::kNumOutputs + input] = value;
        for (int i = 0; i < Function::kNumInputs; ++i) in[i] = v[Function::kNumOutputs + i];
        ComputeAndSend<Function>(v, in);
    }
}

// The grid is no event: it is read when one comes.
static void QuantizeEvent(EventVoice v, float value) {
    // Compute wants signal, step, offset: here input 1 is the step and input 0 the offset, while
    // the audio kernel has the signal at input 0.
    const float in[] = {value, v.Input(1), v.Input(0)};
    float out[2];
    // Ties go away from zero: with step 1 and offset 0, 2.5 gives 3 and a distance of 0.5, while a
    // single audio voice gets 2.
    Quantize::Compute(in, out, [](float x) { return std::round(x); });
    v[0] = out[0];
    v[1] = out[1];
    v.SendOnly(out[0], 0);
    v.SendOnly(out[1], 1);
}

// Needs a Compute that takes several lanes as well as one float.
template <class Function>
static constexpr KernelSet All() {
    return AllKernels<MathSound<Function>>();
}
// For Modulo, Power and SineCosine, whose Compute takes just floats, and for those that Converted
// works out lane by lane.
template <class Function>
static constexpr KernelSet Single() {
    return MonoAndPolyKernels<MathSound<Function>>();
}

static const KernelRegistration kernels{
    {ModuleType::kInvert, All<Negate>()},
    {ModuleType::kReciprocal, All<OneOver>()},
    {ModuleType::kDivide, All<Divide>()},
    {ModuleType::kSubtract, All<Subtract>()},
    {ModuleType::kMultiplyAdd, All<MultiplyAdd>()},
    {ModuleType::kPitchToFrequency, All<PitchToFrequencyMath>()},
    {ModuleType::kLevelToAmplitude, All<LevelToAmplitude>()},
    {ModuleType::kAmplitudeToLevel, Single<Converted<AmplitudeToLevel>>()},
    {ModuleType::kFrequencyToPitch, Single<Converted<FrequencyToPitch>>()},
    {ModuleType::kModulo, Single<Modulo>()},
    {ModuleType::kRectify, All<Absolute>()},
    {ModuleType::kRectifySign, All<RectifySign>()},
    {ModuleType::kCompare, All<Compare>()},
    {ModuleType::kCompareEqual, All<CompareEqual>()},
    {ModuleType::kPower, Single<Power>()},
    {ModuleType::kSquareRoot, Single<Converted<SafeSquareRoot>>()},
    {ModuleType::kInverseSquareRoot, Single<Converted<SafeInverseSquareRoot>>()},
    {ModuleType::kSineFunction, Single<Converted<SineOfTurn>>()},
    {ModuleType::kSineCosine, Single<SineCosine>()},
    {ModuleType::kArcSin, Single<Converted<ArcSineInTurns>>()},
    {ModuleType::kArcCos, Single<Converted<ArcCosineInTurns>>()},
    {ModuleType::kArcTan, Single<Converted<ArcTangentInTurns>>()},
    {ModuleType::kQuantize, All<Quantize>()},
};

// The number picks the word where the event's value waits, so it must match the place in the
// function's input array.
template <class Function, int input = 0>
static constexpr EventHandler On() {
    return VoiceHandler<HandleMathEvent<Function, input>>;
}

// The numbers follow the order of the operands: swapped for Divide, they would turn x / y into y /
// x.
static const HandlerRegistration handlers{
    {HandlerId::kInvert, On<Negate>()},
    {HandlerId::kReciprocal, On<OneOver>()},
    {HandlerId::kDivideX, On<Divide, 0>()},
    {HandlerId::kDivideY, On<Divide, 1>()},
    {HandlerId::kQuantize, VoiceHandler<QuantizeEvent>},
    {HandlerId::kLevelToAmplitude, On<LevelToAmplitude>()},
    {HandlerId::kPitchToFrequency, On<PitchToFrequencyMath>()},
    {HandlerId::kAmplitudeToLevel, On<Converted<AmplitudeToLevel>>()},
    {HandlerId::kFrequencyToPitch, On<Converted<FrequencyToPitch>>()},
    {HandlerId::kSineCosine, On<SineCosine>()},
    {HandlerId::kSquareRoot, On<Converted<SafeSquareRoot>>()},
    {HandlerId::kModuloA, On<Modulo, 0>()},
    {HandlerId::kModuloB, On<Modulo, 1>()},
    {HandlerId::kCompareEqualA, On<CompareEqual, 0>()},
    {HandlerId::kCompareEqualB, On<CompareEqual, 1>()},
    {HandlerId::kSubtractA, On<Subtract, 0>()},
    {HandlerId::kSubtractB, On<Subtract, 1>()},
    {HandlerId::kMultiplyAddA, On<MultiplyAdd, 0>()},
    {HandlerId::kMultiplyAddB, On<MultiplyAdd, 1>()},
    {HandlerId::kMultiplyAddC, On<MultiplyAdd, 2>()},
    {HandlerId::kCompareA, On<Compare, 0>()},
    {HandlerId::kCompareB, On<Compare, 1>()},
    {HandlerId::kRectify, On<Absolute>()},
    {HandlerId::kRectifySign, On<RectifySign>()},
    {HandlerId::kPowerX, On<Power, 0>()},
    {HandlerId::kPowerY, On<Power, 1>()},
    {HandlerId::kInverseSquareRoot, On<Converted<SafeInverseSquareRoot>>()},
    {HandlerId::kSineFunction, On<Converted<SineOfTurn>>()},
    {HandlerId::kArcSin, On<Converted<ArcSineInTurns>>()},
    {HandlerId::kArcCos, On<Converted<ArcCosineInTurns>>()},
    {HandlerId::kArcTan, On<Converted<ArcTangentInTurns>>()},
};
