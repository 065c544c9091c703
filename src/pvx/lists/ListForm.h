#pragma once
#include "pvx/forms/Form.h"

namespace ZA::PVX::DETAIL {

class ScrollablePane;

// Holds the cell editors of a list. They stand at the places of their cells and scroll with them.
class ListForm : public Form {
public:
    ListForm(const TRect& listRect, const ScrollablePane& pane) : mListRect(listRect), mPane(pane) {}

    Size GetSize() const override;
    void Resize(Size /*size*/) override {}

    bool HandleEvent(int event, void* data) override;
    bool GetUpdateRegion(ZA::GP::Region& region, int32_t ignored = 0) override;
    bool Paint(ZA::UIA::Picture& picture, const ZA::GP::Region& region) override;
    void PointToScreen(TPoint& point) override;
    void PointToWindow(TPoint& point) override;
    void RectToScreen(TRect& rect) override;
    void RectToWindow(TRect& rect) override;

private:
    TRect GetView() const;  // in list coordinates

    const TRect& mListRect;
    const ScrollablePane& mPane;
};

}  // namespace ZA::PVX::DETAIL
