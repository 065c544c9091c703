#pragma once

#include "model/records/ViewParams.h"
#include "views/pads/PadView.h"

// A frame of the user's picture. That of a Multi Picture is chosen by its input, and the mouse plays on it.
class BitmapView : public PadView {
public:
    explicit BitmapView(BitmapViewData& record);
    void Draw(ViewPainter& painter, const TRect& dirty) override;

protected:
    bool IsFieldOpaque() const override;
    bool IsPlayed() const override { return IsMulti() && IsProtected(); }
    bool IsIncremental() const override { return mParams.mIncremental; }
    void LayoutControlArea() override;
    void OnValueChanged() override;
    void OnTick() override;

private:
    bool IsMulti() const;

    TBitmapCtrlViewParams& mParams;
    int32_t mFrame = 0;
};
