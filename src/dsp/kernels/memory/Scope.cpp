/*
 * Records a signal after a trigger and turns the recording into the points of a curve. Trigger
 * starts at the beginning of the memory, Capture appends one sample at a time, and TraceValue
 * reads the window that mTimePos and mTimeScale set. UpdateWindow must follow a change of these or
 * of the memory, since Capture compares mWritten with the end it computes.
 */
#include "dsp/kernels/memory/Scope.h"

#include "dsp/previews/CurvePreviews.h"

void ScopeState::Reinit(EventVoice v) {
    mMemory.Bind(v);
    mIsCapturing = false;
    mWritten = 0;
    UpdateWindow(v);
}

void ScopeState::UpdateWindow(EventVoice v) {
    mSamplesPerMs = v.Rate();
    // A position of 5 ms and a scale of 10 ms at 44.1 samples per ms end at 661.
    const int32_t end = TruncToInt32(mTimePos * mSamplesPerMs + mTimeScale * mSamplesPerMs);
    mTraceEnd = std::min(std::max(end, 1), mMemory.Length());
}

// No trace starts before the panel that shows it has seen the last one.
void ScopeState::Trigger(EventVoice v, float x) {
    ScopeState& scope = StateOf<ScopeState>(v);
    const bool isAwaited = v.Module()->mIsWatched && v.Module()->mRedrawPending;
    // Written as !(x > 0), the test turns NaN away too.
    if (!(x > 0) || v.IsReplay() || scope.IsFillingWindow() || isAwaited) return;
    scope.UpdateWindow(v);
    scope.mWritten = 0;
    scope.mIsCapturing = !scope.mMemory.IsEmpty();
}

void ScopeState::Capture(EventVoice v, float sample) {
    mMemory.Frames()[mWritten++] = sample;
    // Goes on past the window until the memory is full, so a window that is moved later finds
    // samples there.
    mIsCapturing = mWritten < mMemory.Length();
    if (mWritten == mTraceEnd) v.Module()->mRedrawPending = true;
}

float ScopeState::TraceValue(int32_t column, int32_t columns, float& lastExtreme) const {
    const DelayRing memory = mMemory;
    const float width = mTimeScale * mSamplesPerMs / static_cast<float>(columns);
    const float left = static_cast<float>(column) * width + mTimePos * mSamplesPerMs;
    // At least one sample, or minmax_element would return an end that must not be read.
    const int32_t first = TruncToInt32(left), end = std::max(width > 1 ? TruncToInt32(left + width) : 0, first + 1);
    if (first < 0 || end > std::min(mWritten, memory.Length())) return kNoCurvePoint;
    const auto [low, high] = std::minmax_element(memory.Frames() + first, memory.Frames() + end);
    // After 0.2, a column from -0.5 to 0.6 shows -0.5, which is 0.7 away, while 0.6 is just 0.4
    // away.
    lastExtreme = std::fabs(*high - lastExtreme) > std::fabs(*low - lastExtreme) ? *high : *low;
    return lastExtreme * mYScaleInv + mYPos;
}

static const KernelRegistration scopeKernels{
    {ModuleType::kScope, {RenderMono<ScopeState>}, BoundVoices<ScopeState>::Make}};
static const HandlerRegistration scopeHandlers{
    {HandlerId::kScopeTrigger, VoiceHandler<ScopeState::Trigger>},
    {HandlerId::kScopeTimePosition, VoiceHandler<ScopeState::Set<&ScopeState::mTimePos>>},
    {HandlerId::kScopeTimeScale, VoiceHandler<ScopeState::Set<&ScopeState::mTimeScale>>},
    {HandlerId::kScopeYPosition, VoiceHandler<ScopeState::Set<&ScopeState::mYPos>>},
    {HandlerId::kScopeYScale, VoiceHandler<ScopeState::SetYScale>},
};
