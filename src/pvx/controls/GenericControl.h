#pragma once
#include "pvx/controls/Control.h"

namespace ZA::PVX {

// A place in a form that a program class fills.
class GenericControl : public Control {
public:
    static const char* GetKindName() { return "Generic"; }
};

}  // namespace ZA::PVX
