#include "dsp/kernels/memory/Scope.h"

#include "dsp/previews/CurvePreviews.h"

void ScopeState::Reinit(EventVoice v) {
    mMemory.Bind(v);
    mIsCapturing = false;
    mShownEnd = 0;
    UpdateWindow(v);
}

void ScopeState::UpdateWindow(EventVoice v) {
    mSamplesPerMs = v.Rate();
    mTraceEnd = std::clamp(TruncToInt32(mTimePos * mSamplesPerMs + mTimeScale * mSamplesPerMs), 0, mMemory.Length());
}

// No trace starts before the last one was drawn.
void ScopeState::Trigger(EventVoice v, float x) {
    ScopeState& scope = StateOf<ScopeState>(v);
    if (!(x > 0) || v.IsReplay() || scope.IsFillingWindow() || v.Module()->mRedrawPending) return;
    scope.UpdateWindow(v);
    scope.mWritten = 0;
    scope.mIsWindowFull = false;
    scope.mIsCapturing = !scope.mMemory.IsEmpty();
}

void ScopeState::Capture(EventVoice v, float sample) {
    mMemory.Frames()[mWritten++] = sample;
    if (mWritten >= mTraceEnd && !mIsWindowFull) {
        mIsWindowFull = true;
        mShownEnd = mWritten;
        v.RefreshViews();
    }
    if (mWritten < mMemory.Length()) return;
    mIsCapturing = false;
    mShownEnd = mWritten;
}

float ScopeState::TraceValue(int32_t column, int32_t columns, float& lastExtreme) const {
    const DelayRing memory = mMemory;
    const float width = mTimeScale * mSamplesPerMs / static_cast<float>(columns);
    const float left = static_cast<float>(column) * width + mTimePos * mSamplesPerMs;
    const int32_t first = TruncToInt32(left), end = std::max(width > 1 ? TruncToInt32(left + width) : 0, first + 1);
    if (first < 0 || end > std::min(mShownEnd, memory.Length())) return kNoCurvePoint;
    const auto [low, high] = std::minmax_element(memory.Frames() + first, memory.Frames() + end);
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
