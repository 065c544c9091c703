#pragma once
#include "pvx/controls/SubFormControl.h"
#include "sde/ConnectionEnds.h"

namespace ZA::PVX {
class LabelControl;
class TextEditControl;
}  // namespace ZA::PVX

namespace ZA::SDE {

class StructureEditorForm;

// An input or output on a module's box: a connector, and on some boxes its name. Wires are drawn from it and dropped on
// it.
class PinControl_SDE : public PVX::SubFormControl {
public:
    static constexpr int32_t kHeight = 15, kPitch = 16;

    PinControl_SDE(StructureEditorForm& board, SD::PinRole side);

    const ConnectionEnds& GetEnds() const { return mEnds; }
    void ShowPin(const ConnectionEnds& pin, uint32_t nameFont);  // without a font it shows no name
    int32_t GetNaturalWidth() const;
    void Place(TPoint corner, int32_t width);

    void AttachToForm(PVX::Form* form) override;
    bool HandleEvent(int event, void* data) override;

private:
    enum ControlId : int32_t { kConnector = 1, kName };
    static constexpr int32_t kConnectorWidth = 11;

    int32_t GetConnectorFrame() const;
    bool OnMouseButton(const UIA::MouseButtonEventData& mouse);
    void Drop(const ConnectionEnds& ends);
    std::string GetHint() const;

    StructureEditorForm& mBoard;
    const bool mIsInput;
    ConnectionEnds mEnds;
    PVX::LabelControl* mpConnector = nullptr;
    PVX::TextEditControl* mpName = nullptr;
};

}  // namespace ZA::SDE
