#pragma once

#include "dsp/previews/CurvePreviews.h"

CurvePreviewRoutine PickEnvelopePreview(int32_t type);  // null for other types
