/*
 * Lays the frames of a picture out in a grid and draws them on a grey ground inside a scrolling
 * pane. SetPicture works out the cell size and the numbers of rows and columns. GetContentSize
 * derives the size of the whole grid from them, and Draw places the frames by the same numbers, so
 * the picture has to be set again when its frames change.
 */
#include "views/properties/pictures/PicturePreviewControl.h"

#include <algorithm>

#include "pvx/base/Clipping.h"
#include "uia/Picture.h"

void PicturePreviewControl::SetPicture(const ZA::UIA::Picture* picture) {
    mpPicture = picture;
    mFrameCount = mRows = mColumns = 1;
    mCell = {1, 1};
    if (picture) {
        // At least 1, because the clamp and the division below need a positive count.
        mFrameCount = std::max(1, static_cast<int32_t>(picture->frameCount));
        mCell = {picture->GetFrameWidth() * (picture->options & picture->kResizeHorizontally ? 2 : 1),
                 picture->GetFrameHeight() * (picture->options & picture->kResizeVertically ? 2 : 1)};
        // As many lines as fit; the grid scrolls along them.
        const bool inRows = mCell.width < mCell.height;
        const int32_t room = (inRows ? mRect.GetHeight() : mRect.GetWidth()) - GetBarSpace() - 2 * mGap - kCellGap;
        // With 200 of room and cells 45 long, 200 / (45 + 5) gives 4 lines, and 10 frames then
        // need (10 + 3) / 4 = 3 cells along each. Room for less than one cell still gives one
        // line.
        const int32_t lines = std::clamp(room / ((inRows ? mCell.height : mCell.width) + kCellGap), 1, mFrameCount);
        (inRows ? mRows : mColumns) = lines;
        (inRows ? mColumns : mRows) = (mFrameCount + lines - 1) / lines;
    }
    Layout();
    Invalidate();
}

PicturePreviewControl::Size PicturePreviewControl::GetContentSize() {
    // A lone cell has no gap; several have one between them and at both ends, so 3 cells of 20
    // take 3 * 25 + 5 = 80.
    const auto length = [](int32_t cells, int32_t cell) {
        return cells > 1 ? cells * (cell + kCellGap) + kCellGap : cell;
    };
    return {length(mColumns, mCell.width), length(mRows, mCell.height)};
}

void PicturePreviewControl::Draw(ZA::UIA::Picture& picture) {
    constexpr uint32_t kGround = 0xFFB0B0B0;
    picture.FillRect(mRect.left, mRect.top, mRect.GetWidth(), mRect.GetHeight(), kGround);
    ScrollablePaneControl::Draw(picture);
    if (!mpPicture) return;
    const ZA::UIA::PictureDrawState state(picture);
    ZA::PVX::NarrowClip(picture, mViewRect);
    const Size content = GetContentSize();
    // A grid smaller than the view is centred. For a larger one max() gives 0, so that its start
    // isn't pushed out of reach.
    const TPoint corner = mViewRect.GetTopLeft() + mScroll +
                          TPoint{std::max(0, mViewRect.GetWidth() - content.width) / 2 + (mColumns > 1 ? kCellGap : 0),
                                 std::max(0, mViewRect.GetHeight() - content.height) / 2 + (mRows > 1 ? kCellGap : 0)};
    for (int32_t frame = 0; frame < mFrameCount; ++frame) {
        TRect cell = {0, 0, mCell.width, mCell.height};
        // Frames fill the rows from the left: with 4 columns, frame 6 goes to column 2 of row 1,
        // both counted from 0.
        cell.Offset(corner +
                    TPoint{frame % mColumns * (mCell.width + kCellGap), frame / mColumns * (mCell.height + kCellGap)});
        picture.DrawFrameInRect(cell, *mpPicture, frame);
    }
}
