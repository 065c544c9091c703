/*
 * Dresses the scroll bars of a form with pictures and draws a selection rectangle by inverting
 * pixels. The two functions share no state.
 */
#include "views/base/DocumentLook.h"

#include "pvx/forms/ScrollableForm.h"
#include "resources/PictureIds.h"
#include "uia/Picture.h"

void SetDocumentScrollBars(ZA::PVX::ScrollableForm& form) {
    using ZA::PVX::DETAIL::PanelItem;
    using ZA::PVX::DETAIL::ScrollablePane;
    constexpr int32_t kBarWidth = 15;
    // By part of the scroll pane.
    static constexpr uint32_t kPictures[] = {PictureId::kThumbAcross, PictureId::kTrackAcross, PictureId::kThumb,
                                             PictureId::kTrack,       PictureId::kScrollLeft,  PictureId::kScrollRight,
                                             PictureId::kScrollUp,    PictureId::kScrollDown,  PictureId::kGround};
    // The part number is the index into kPictures, so the order of the table has to follow that of
    // the parts in ScrollablePane. The arrows are plain pictures, while the other parts use scaled
    // ones.
    for (int32_t part = 0; part < ScrollablePane::kNumParts; ++part) {
        const bool isButton = part >= ScrollablePane::kLeftArrow && part <= ScrollablePane::kDownArrow;
        form.SetPartKind(part, isButton ? PanelItem::kPicture : PanelItem::kScaledPicture);
        form.SetPartPicture(part, kPictures[part]);
    }
    form.SetBarSize(kBarWidth, false);
    form.SetThumbInset({0, 0});
}

void DrawRubberBand(ZA::UIA::Picture& picture, const TRect& band) {
    // Inverting the same band twice restores the picture, provided that no pixel is inverted twice
    // in one call. So the sides leave out the corners. A band from 10 to 14 both ways is 5 wide
    // and high, and its sides cover rows 11 to 13.
    const int32_t width = band.GetWidth() + 1, height = band.GetHeight() + 1;
    picture.InvertRect(band.left, band.top, width, 1);
    if (height > 1) picture.InvertRect(band.left, band.bottom, width, 1);
    picture.InvertRect(band.left, band.top + 1, 1, height - 2);
    if (width > 1) picture.InvertRect(band.right, band.top + 1, 1, height - 2);
}
