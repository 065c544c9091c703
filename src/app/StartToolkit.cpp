#include "app/StartToolkit.h"

#include "pvx/base/Init_PVX.h"
#include "pvx/controls/ScrollablePane.h"
#include "pvx/forms/Form.h"
#include "pvx/menus/PopupMenu.h"

using namespace ZA::PVX;

static void SetScrollBarLook() {
    using Pane = DETAIL::ScrollablePane;
    Pane& look = Pane::GetDefaultLook();
    look.SetBorders(0);
    look.SetInsets(3);
    look.SetThumbInset({0, 0});
    look.SetMargins(0);
    look.SetArrowGap(0);
    look.SetArrowMode(Pane::kArrowButtons);

    constexpr uint32_t kPicture = 2, kScaledPicture = 3;
    struct {
        Pane::Part part;
        uint32_t kind, picture;
    } const parts[] = {
        {Pane::kHorizontalThumb, kScaledPicture, 167},
        {Pane::kHorizontalTrack, kScaledPicture, 165},
        {Pane::kVerticalThumb, kScaledPicture, 168},
        {Pane::kVerticalTrack, kScaledPicture, 166},
        {Pane::kLeftArrow, kPicture, 171},
        {Pane::kRightArrow, kPicture, 172},
        {Pane::kUpArrow, kPicture, 170},
        {Pane::kDownArrow, kPicture, 169},
        {Pane::kCorner, kScaledPicture, 28},
    };
    for (const auto& part : parts) {
        look.SetPartKind(part.part, part.kind);
        look.SetPartPicture(part.part, part.picture);
    }
}

void StartToolkit() {
    Init();
    RegisterToolkitControls();
    PopupMenu::SetDefaultLook({28, 0xF23E3D36, 0xF2F6F4E0, 0x80000000, 0xF2F6F4E0, true});
    SetScrollBarLook();
    SetDefaultRedrawMode(kSkipCovered);
}
