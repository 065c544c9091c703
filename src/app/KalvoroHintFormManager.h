#pragma once

#include <memory>

#include "pvx/controls/TextEditControl.h"
#include "pvx/forms/FormManager.h"

// The forms of a window that shows hints beside the pointer.
class KalvoroHintFormManager : public ZA::PVX::FormManager {
public:
    ~KalvoroHintFormManager() override;

    // A hint that changes while it shows doesn't shrink.
    void ShowHint(TPoint position, const std::string& text, bool first) override;
    void HideHint() override;
    bool MayReplaceOverlay() override { return IsHintShown(); }
    bool IsHintShown() const { return mHint && mHint->GetOwnerForm(); }

private:
    // Lies over the forms and leaves the mouse to them.
    class Hint : public ZA::PVX::TextEditControl {
    public:
        bool HandleEvent(int /*event*/, void* /*data*/) override { return false; }
    };

    void MakeHint();

    std::unique_ptr<Hint> mHint;
};
