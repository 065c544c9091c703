#pragma once

#include "model/Forward.h"

// The pictures that envelopes, filters and equalizers show on panels, drawn from the state that sounds now.

constexpr float kNoCurvePoint = 3.4028235e38f;  // a column where nothing is drawn

// Fills one value per column: 0 is the lower edge, height - 1 the upper one; what lies beyond isn't visible. Columns
// that it leaves alone stay as they were drawn.
using CurvePreviewRoutine = void (*)(const ModuleRuntimeRecord* record, float* points, int32_t count, int32_t height);

// Null for a module that is switched off or shows no curve.
CurvePreviewRoutine PickCurvePreviewRoutine(const TSModul* module);
