#include "dsp/previews/CurvePreviews.h"

#include "dsp/previews/EnvelopePreviews.h"
#include "dsp/previews/FilterPreviews.h"
#include "model/graph/TSModul.h"

// Shapers keep what their view has drawn.
static void KeepPoints(const ModuleRuntimeRecord*, float*, int32_t, int32_t) {}

static bool IsShaper(int32_t type) {
    return (type >= ModuleType::kShaper1 && type <= ModuleType::kCubicShaper) ||
           (type >= ModuleType::kControlShaper1 && type <= ModuleType::kControlShaper3);
}

CurvePreviewRoutine PickCurvePreviewRoutine(const TSModul* module) {
    if (!module->mpMem || (module->mStateBits & (TSModul::kOff | TSModul::kUnreached))) return nullptr;
    if (IsShaper(module->mType)) return KeepPoints;
    if (CurvePreviewRoutine envelope = PickEnvelopePreview(module->mType)) return envelope;
    return PickFilterPreview(module->mType);
}
