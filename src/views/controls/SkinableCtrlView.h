#pragma once

#include "views/controls/CtrlView.h"

// A control that shows a picture: one of the program's in the colours of its panel, or one that the user gave it.
class SkinableCtrlView : public CtrlView {
public:
    using CtrlView::CtrlView;
    ~SkinableCtrlView() override { mSkin.Release(GetPictures()); }

    void OnUserPictureChanged(uint32_t id) override {
        if (mSkin.GetKind() == ViewPictureHandle::kUser && mSkin.GetId() == id) Update(CtrlViewData::kLayout);
    }

protected:
    void SetPanelTintedPicture(uint32_t id) {
        mSkin.SetColoured(id, GetColour(kPanelColour), GetColour(kIndicator), GetPictures());
    }

    // Along the sides that stretch a control keeps its own size.
    bool StretchesVertically() const { return mSkin && mSkin->options & ZA::UIA::Picture::kResizeVertically; }
    bool StretchesHorizontally() const { return mSkin && mSkin->options & ZA::UIA::Picture::kResizeHorizontally; }
    int32_t GetFrameWidth() const { return std::max(1, mSkin->GetFrameWidth()); }
    int32_t GetFrameHeight() const { return std::max(1, mSkin->GetFrameHeight()); }
    int32_t GetFrameCount() const { return std::max(1, static_cast<int32_t>(mSkin->frameCount)); }

    ViewPictureHandle mSkin;
};
