#pragma once
#include "pvx/forms/Form.h"
#include "sde/ConnectionEnds.h"

namespace ZA::PVX {
class LabelControl;
class TextEditControl;
}  // namespace ZA::PVX

namespace ZA::SDE {

class PinControl_SDE;
class StructureEditorForm;

// The box of a core module: its body, an icon or a text, a column of pins on either side, and below a large macro's
// icon its name.
class ModuleForm_SDE : public PVX::Form {
public:
    ModuleForm_SDE(StructureEditorForm& board, SDI::Module module) : mBoard(board), mModule(std::move(module)) {}

    Size ShowModule();  // reads it anew; the size that it needs
    void PlaceControls();

    TPoint GetAnchor(const ConnectionEnds& pin) const;  // where its wire ends
    bool IsOnIcon(TPoint point) const;

    bool HandleEvent(int event, void* data) override;
    void ArrangeControls(Size /*oldSize*/) override {}
    void DrawBackgroundRect(UIA::Picture& picture, const TRect& formRect, const TRect& clipRect) override;

private:
    enum ControlId : int32_t { kIconArea = 1, kIcon, kName, kFirstInput = 10, kFirstOutput = 510 };
    enum Kind { kLarge, kSmall, kInputPinModule, kOutputPinModule };

    struct Column {
        std::vector<PinControl_SDE*> pins;
        int32_t width = 0;
        int32_t top = 0;
    };

    void FindControls();
    uint32_t ChooseBody();
    Size ShowIcon();
    void ShowPins(SD::PinRole side, Column& column);
    PinControl_SDE* FindPinAt(TPoint point) const;

    StructureEditorForm& mBoard;
    const SDI::Module mModule;
    Kind mKind = kSmall;
    Column mInputs, mOutputs;
    std::shared_ptr<const UIA::Picture> mpOwnIcon;  // the label only looks at it
    PVX::LabelControl *mpIconArea = nullptr, *mpIcon = nullptr;
    PVX::TextEditControl* mpName = nullptr;
};

}  // namespace ZA::SDE
