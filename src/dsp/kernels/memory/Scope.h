#pragma once

#include "dsp/kernels/memory/DelayRing.h"

// Scope: after a trigger it fills its memory with the signal. The panel shows a window of that.
struct ScopeState {
    enum Input { kIn, kNumInputs };
    static constexpr int kNumWords = 0;

    float mTimePos = 0, mTimeScale = 1;  // ms
    float mYPos = 0, mYScaleInv = 1;

    void Reinit(EventVoice v);
    bool IsFillingWindow() const { return mIsCapturing && mWritten < mTraceEnd; }
    // From -1 at the bottom to 1 at the top, or kNoCurvePoint. Where a column has many samples it shows the lowest or
    // the highest, whichever is further from the last such.
    float TraceValue(int32_t column, int32_t columns, float& lastExtreme) const;

    template <class Voice>
    static void Render(Voice v) {
        ScopeState& scope = StateOf<ScopeState>(v);
        if (scope.mIsCapturing) scope.Capture(AsEventVoice(v), v.Input(kIn));
    }

    static void Trigger(EventVoice v, float x);
    static void SetYScale(EventVoice v, float x) { Set<&ScopeState::mYScaleInv>(v, x != 0 && x == x ? 1 / x : 0); }
    template <float ScopeState::*setting>
    static void Set(EventVoice v, float x) {
        ScopeState& scope = StateOf<ScopeState>(v);
        scope.*setting = x;
        scope.UpdateWindow(v);
        if (!scope.IsFillingWindow()) v.RefreshViews();
    }

private:
    void Capture(EventVoice v, float sample);
    void UpdateWindow(EventVoice v);

    DelayRing mMemory;
    float mSamplesPerMs = 0;
    bool mIsCapturing = false;
    int32_t mWritten = 0;
    int32_t mTraceEnd = 0;  // of the window
};
