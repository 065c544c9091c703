#pragma once
#include "pvx/controls/TextPanelControl.h"

namespace ZA::PVX {

// A text, a line or a picture; takes no input.
class LabelControl : public TextPanelControl<Control> {
public:
    static const char* GetKindName() { return "Label"; }

    LabelControl();

    void SetPictureFrame(int32_t frame);

    void Draw(ZA::UIA::Picture& picture) override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;

private:
    int32_t mPictureFrame = 0;
};

}  // namespace ZA::PVX
