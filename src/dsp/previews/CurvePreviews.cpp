/*
 * Picks the routine that turns a module's running state into the heights of a curve. The scope and
 * the cloud delay are drawn here, and for types that aren't handled here the envelopes are asked
 * first and then the filters. The choice also checks that the voice states exist, which the
 * drawing routines rely on without a test of their own.
 */
#include "dsp/previews/CurvePreviews.h"

#include "dsp/kernels/grains/CloudDelay.h"
#include "dsp/kernels/memory/Scope.h"
#include "dsp/previews/CurveState.h"
#include "dsp/previews/EnvelopePreviews.h"
#include "dsp/previews/FilterPreviews.h"
#include "model/graph/TSModul.h"

// Shapers keep what their view has drawn.
static void KeepPoints(const ModuleRuntimeRecord*, float*, int32_t, int32_t) {}

static bool IsShaper(int32_t type) {
    return (type >= ModuleType::kShaper1 && type <= ModuleType::kCubicShaper) ||
           (type >= ModuleType::kControlShaper1 && type <= ModuleType::kControlShaper3);
}

// From -1 at the lower edge to 1 at the upper one.
static float SignalToHeight(float value, int32_t height) {
    // The mark for an empty column passes unscaled, or it would no longer be recognized. With a
    // height of 101, -1 gives 0, 0 gives 50 and 1 gives 100.
    return value == kNoCurvePoint ? value : static_cast<float>(height - 1) * 0.5f * (value + 1);
}

// While a trace begins, the one before it stays in sight.
static void PreviewScope(const ModuleRuntimeRecord* record, float* points, int32_t count, int32_t height) {
    const ScopeState& scope = record->Voice<ScopeState>(0);
    if (scope.IsFillingWindow()) return;
    float extreme = 0;
    for (int32_t i = 0; i < count; ++i) points[i] = SignalToHeight(scope.TraceValue(i, count, extreme), height);
}

static void PreviewCloudDelay(const ModuleRuntimeRecord* record, float* points, int32_t count, int32_t height) {
    // Follows the voice on display, while the scope reads voice 0.
    const CloudDelayState& cloud = record->Voice<CloudDelayState>(CurveState(record).GetVoice());
    for (int32_t i = 0; i < count; ++i) points[i] = SignalToHeight(cloud.GetCurveValue(i, count), height);
}

CurvePreviewRoutine PickCurvePreviewRoutine(const TSModul* module) {
    // mpMem is tested first because the lines below reach through it.
    if (!module->mpMem || (module->mStateBits & (TSModul::kOff | TSModul::kUnreached))) return nullptr;
    if (module->mType == ModuleType::kScope) return module->mpMem->mpVoiceStates ? PreviewScope : nullptr;
    if (module->mType == ModuleType::kCloudDelay) return module->mpMem->mpVoiceStates ? PreviewCloudDelay : nullptr;
    if (IsShaper(module->mType)) return KeepPoints;
    if (CurvePreviewRoutine envelope = PickEnvelopePreview(module->mType)) return envelope;
    return PickFilterPreview(module->mType);
}
