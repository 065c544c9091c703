/*
 * Paints the ground of a display and keeps a MultidisplayControl over it, in the form inside, that
 * draws the objects. Layout fits the record's inner size and its borders to the picture, and
 * CloseEditors() then places the objects control within those borders. OnTick() follows the
 * module's on and off state and asks for a repaint when it changes.
 */
#include "views/indicators/MultiDisplayView.h"

#include <cmath>

#include "model/graph/TSModul.h"
#include "views/indicators/MultidisplayControl.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<MultiDisplayViewData, MultiDisplayView> gDisplayMaker;

MultiDisplayView::MultiDisplayView(MultiDisplayViewData& record) : Base2DView(record), mRecord(record) {
    mLaidOutLate = true;  // the objects need the form inside
}

// Valid only because the module of such a view has a MultiDisplayData as its control data; the
// cast isn't checked.
MultiDisplayData& MultiDisplayView::GetDisplay() const { return *static_cast<MultiDisplayData*>(mpModule->mpCtrlData); }

// What is left of a picture between two borders, which give way until that is a pixel.
static int32_t FitBetweenBorders(int32_t size, int32_t& first, int32_t& second) {
    // Borders that are too wide shrink in proportion. For a size of 10, borders of 8 and 4 become
    // 6 and 3, which leaves 1.
    if (first + second >= size) {
        first = static_cast<int32_t>(std::lround(double(first) * (size - 1) / (first + second)));
        second = size - 1 - first;
    }
    return size - first - second;
}

void MultiDisplayView::LayoutControlArea() {
    mSkin.SetUser(mRecord.GetPictureId(), GetPictures());
    // A copy to work on: the fitted borders reach the record through SetPictureBorders(). In a
    // direction that stretches, the record's size and borders stay as they are.
    TRect borders = mRecord.mBorders;
    if (mSkin) {
        if (!StretchesHorizontally())
            mRecord.mCtrlWidth = FitBetweenBorders(GetFrameWidth(), borders.left, borders.right);
        if (!StretchesVertically())
            mRecord.mCtrlHeight = FitBetweenBorders(GetFrameHeight(), borders.top, borders.bottom);
        mRecord.SetPictureBorders(borders, false);
    }
    Base2DView::LayoutControlArea();
    if (!mSkin) return;
    // The record's size is that of the inside, so the borders come on top. A picture 100 wide with
    // borders of 10 has an inside of 80 and an area of 100 again.
    mControlArea.right += borders.left + borders.right;
    mControlArea.bottom += borders.top + borders.bottom;
}

void MultiDisplayView::CloseEditors() {
    constexpr int32_t kObjectsId = -94;
    Base2DView::CloseEditors();
    if (!mSubForm) return;
    // Created on the first call that finds the form inside, and handed to that form. Later calls
    // only move, show or hide it.
    if (!mObjects) {
        mObjects = new MultidisplayControl(GetDisplay());
        mObjects->SetId(kObjectsId);
        mSubForm->AddControl(mObjects);
    }
    // Without a picture the record's borders are ignored and the objects use the whole area.
    const TRect &area = mControlArea, borders = mSkin ? mRecord.mBorders : TRect{};
    mObjects->SetRect(
        {area.left + borders.left, area.top + borders.top, area.right - borders.right, area.bottom - borders.bottom});
    mObjects->SetVisible(!area.IsEmpty());
}

void MultiDisplayView::OnUserPictureChanged(uint32_t id) {
    Base2DView::OnUserPictureChanged(id);
    // The base class deals with the background; this is the other picture, whose frames serve as
    // objects.
    if (static_cast<int32_t>(id) == GetDisplay().GetDisplayPictureId()) Update(kRefreshPicture);
}

// A display that is switched off forgets its objects.
void MultiDisplayView::OnTick() {
    // Nothing to do while mIsRunning agrees with the module. It starts as false, so the first tick
    // of a running module also brings an update.
    if (mIsRunning == !(mpModule->mStateBits & TSModul::kOff)) return;
    mIsRunning = !mIsRunning;
    MultiDisplayData& display = GetDisplay();
    // The loop runs only when the display has just been switched off.
    for (int32_t i = 0; !mIsRunning && i < display.GetObjectCount(); ++i)
        display.GetObject(i)->mType = MultiDisplayData::kNoType;
    Update(kRefreshPicture);
}

void MultiDisplayView::Draw(ViewPainter& painter, const TRect& dirty) {
    DrawLabel(painter, dirty);
    if (mControlArea.IsEmpty()) return;
    if (mRecord.GetFrameShown()) DrawSunkenFrame(painter, mControlArea);
    // Only the ground is painted here. A negative picture index counts as frame 0.
    if (mSkin)
        painter.DrawPictureInRect(mControlArea, *mSkin.Get(), std::max(mRecord.mPictureIndex, 0));
    else
        painter.FillRect(mControlArea, mRecord.mBackColour);
}
