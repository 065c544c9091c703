#pragma once
#include "tools/TRect.h"

namespace ZA::PVX {
class ScrollableForm;
}
namespace ZA::UIA {
class Picture;
}

// What panels, structures and the boards of core cells have in common.
void SetDocumentScrollBars(ZA::PVX::ScrollableForm& form);
void DrawRubberBand(ZA::UIA::Picture& picture, const TRect& band);  // its right and bottom edges included
