#pragma once
#include "pvx/controls/SubFormControl.h"
#include "sde/ModuleForm_SDE.h"

namespace ZA::SDE {

// A module on the board: it holds the box, follows the module, and is what the user picks and drags.
class ModuleControl_SDE : public PVX::SubFormControl, public SDI::Subscriber {
public:
    ModuleControl_SDE(StructureEditorForm& board, const SDI::Module& module);

    const SDI::Module& GetModule() const { return mModule; }
    TPoint GetAnchor(const ConnectionEnds& pin) const { return mRect.GetTopLeft() + GetBox().GetAnchor(pin); }

    // The board's layout
    void Refresh();
    int32_t GetNaturalWidth() const { return mNaturalSize.width; }
    void Place(TPoint corner, int32_t width);

    void AttachToForm(PVX::Form* form) override;
    void DetachFromForm() override;
    PVX::Form* CreateSubForm() override { return new ModuleForm_SDE(mBoard, mModule); }
    bool HandleEvent(int event, void* data) override;
    bool Notify(const SDI::AnyHandle& sender, int32_t cookie, int32_t id, const SDI::Message& data) override;
    using SubFormControl::Notify;

private:
    ModuleForm_SDE& GetBox() const { return *static_cast<ModuleForm_SDE*>(mSubForm); }
    bool OnMouseButton(UIA::MouseButtonEventData& mouse);
    bool OnMouseMove();

    StructureEditorForm& mBoard;
    const SDI::Module mModule;
    SDI::Subscription mSubscription;
    bool mHasChanged = true;  // since the box was laid out
    UIA::Size mNaturalSize;
    TPoint mPressPoint;
};

}  // namespace ZA::SDE
