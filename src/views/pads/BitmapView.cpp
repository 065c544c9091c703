/*
 * Shows one frame of a picture, picked by the module's input for a Multi Picture and by the stored
 * index otherwise. OnTick() first checks whether another picture has been chosen and then lets
 * OnValueChanged() find the frame. Draw() uses the frame number kept there.
 */
#include "views/pads/BitmapView.h"

#include "model/graph/TSModul.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<BitmapViewData, BitmapView> gBitmapMaker;

BitmapView::BitmapView(BitmapViewData& record) : PadView(record), mParams(*record.mpParams) {
    SetLayer(IsMulti() ? 3 : 1);  // a plain picture lies behind the other controls
    mDoubleClickPresses = IsMulti();
    mTurnsAtEnds = mResendsX = true;
}

bool BitmapView::IsMulti() const { return mpModule->mType == ModuleType::kMultiPicture; }

bool BitmapView::IsFieldOpaque() const {
    // The ground is fully covered only by a picture without alpha that stretches or is large
    // enough, in both directions.
    return mSkin && !mSkin->alpha && (StretchesHorizontally() || GetFrameWidth() >= mControlArea.GetWidth()) &&
           (StretchesVertically() || GetFrameHeight() >= mControlArea.GetHeight());
}

void BitmapView::LayoutControlArea() {
    mSkin.SetUser(mParams.GetPictureId(), GetPictures());
    PadView::LayoutControlArea();
}

void BitmapView::OnValueChanged() {
    // Without a picture there are no frames to count, and the former number stays.
    if (!mSkin) return;
    const double wanted = IsMulti() ? double{mpModule->GetInputValue(0, 0)} : mParams.mPictureIndex;
    // Limited before the conversion to an integer. With 5 frames, 2.9 gives frame 2 and 9.7 gives
    // 4; negative input and NaN give 0.
    const int32_t frame = wanted > 0 ? static_cast<int32_t>(std::min<double>(wanted, GetFrameCount() - 1)) : 0;
    if (frame != mFrame) InvalidateArea(mControlArea);
    mFrame = frame;
}

void BitmapView::OnTick() {
    const bool isOther = static_cast<int32_t>(mSkin.GetId()) != mParams.GetPictureId();
    // Hidden pictures are left out, since their ids could go on differing and cause a new layout
    // on every tick.
    if (isOther && !GetViewData()->GetPictureHidden()) Update(kRefreshLayout);
    OnValueChanged();
}

void BitmapView::Draw(ViewPainter& painter, const TRect& dirty) {
    DrawLabel(painter, dirty);
    if (mControlArea.IsEmpty()) return;
    if (GetViewData()->GetFrameShown()) DrawSunkenFrame(painter, mControlArea);
    if (mSkin) painter.DrawPictureInRect(mControlArea, *mSkin.Get(), mFrame);
}
