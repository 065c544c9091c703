#pragma once

#include "dsp/previews/CurvePreviews.h"

CurvePreviewRoutine PickFilterPreview(int32_t type);  // null for other types
