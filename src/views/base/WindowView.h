#pragma once

#include "model/Forward.h"

namespace ZA::PVX {
class Form;
}
namespace ZA::UIA {
class DrawContext;
}

// The content of a document window, as the window sees it.
class WindowView {
public:
    virtual ~WindowView() = default;

    virtual ZA::PVX::Form* GetForm() = 0;
    virtual void DrawOverlay(ZA::UIA::DrawContext* /*context*/) {}  // over the freshly painted window
    virtual void FitContent() {}                                    // what scrolls, around everything in it

protected:
    int32_t mNesting = 0;  // above 0 while the view changes what it shows
};
