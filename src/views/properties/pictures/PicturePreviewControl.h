#pragma once

#include "pvx/controls/ScrollablePaneControl.h"

// All frames of a picture, side by side. What stretches shows at twice its size.
class PicturePreviewControl : public ZA::PVX::ScrollablePaneControl {
public:
    void SetPicture(const ZA::UIA::Picture* picture);  // not owned; again whenever its properties have changed

    Size GetContentSize() override;
    void Draw(ZA::UIA::Picture& picture) override;

private:
    static constexpr int32_t kCellGap = 5;

    const ZA::UIA::Picture* mpPicture = nullptr;
    int32_t mFrameCount = 1, mRows = 1, mColumns = 1;
    Size mCell = {1, 1};
};
