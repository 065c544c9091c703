/*
 * Holds the samples, colours and mode of a scope display, which its owner feeds directly through a
 * reference to the sample vector.
 */
#pragma once
#include <vector>

#include "pvx/controls/Control.h"
#include "pvx/items/PanelItem.h"

namespace ZA::PVX {

// A trace with one sample per pixel column; its owner fills the samples.
class ScopeControl : public Control {
public:
    // The numbers go into the resource, so existing values must keep their meaning.
    enum Mode : uint32_t { kLine, kBars, kBarsAndLine, kCentredBarsAndLine };
    static constexpr int32_t kGap = -1;

    static const char* GetKindName() { return "Scope"; }

    // Writing through the reference doesn't mark the control for painting, and attaching to a form
    // fills the vector anew.
    std::vector<int32_t>& GetSamples() { return mSamples; }  // pixels above the bottom edge, or kGap
    void SetMode(uint32_t mode) { mMode = mode; }

    bool IsTransparent() const override { return mBackground.IsTransparent(); }
    void AttachToForm(Form* form) override;
    void DetachFromForm() override;
    void Draw(ZA::UIA::Picture& picture) override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;

private:
    void DrawBars(ZA::UIA::Picture& picture, bool centred) const;
    void DrawTrace(ZA::UIA::Picture& picture, uint32_t colour) const;

    DETAIL::PanelItem mBackground;
    uint32_t mTraceColour = 0xffffffff;
    // Used only where bars are drawn as well; a line alone takes mTraceColour.
    uint32_t mLineColour = 0xffffffff;
    std::vector<int32_t> mSamples;
    uint32_t mMode = kLine;
};

}  // namespace ZA::PVX
