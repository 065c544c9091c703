/*
 * Takes a target out of drag and drop when it is destroyed.
 */
#include "uia/EventTarget.h"

#include "uia/DragDrop.h"

namespace ZA::UIA {

EventTarget::~EventTarget() { ForgetDragTarget(this); }

}  // namespace ZA::UIA
