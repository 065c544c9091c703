/*
 * Starts the PVX toolkit and fits it to the program: first the control types and sub-forms are
 * registered, then the default looks of popup menus and scroll bars are set. MainModule::Init
 * calls it before it creates the application, so windows made later find all of this in place.
 */
#include "app/StartToolkit.h"

#include "app/browser/BrowserForm.h"
#include "app/panelsets/PanelsetForm.h"
#include "pvx/base/Init_PVX.h"
#include "pvx/controls/ScrollablePane.h"
#include "pvx/forms/Form.h"
#include "pvx/forms/StandardAboutDialog.h"
#include "pvx/items/PanelItem.h"
#include "pvx/menus/PopupMenu.h"
#include "resources/FontIds.h"
#include "resources/PictureIds.h"
#include "uia/display/Look.h"
#include "views/coretable/KXValuesListControl.h"
#include "views/editors/SamplerClient.h"
#include "views/lists/SnapshotsListControl.h"
#include "views/properties/PageTable.h"
#include "views/properties/pictures/PicturePreviewControl.h"

using namespace ZA::PVX;

static void SetScrollBarLook() {
    using Pane = DETAIL::ScrollablePane;
    using DETAIL::PanelItem;
    // A reference to the toolkit's own default, so the calls below change what scroll panes start
    // from, not a copy.
    Pane& look = Pane::GetDefaultLook();
    look.SetBorders(0);
    look.SetInsets(3);
    look.SetThumbInset({0, 0});
    look.SetMargins(0);
    look.SetArrowGap(0);
    look.SetArrowMode(Pane::kArrowButtons);

    // Thumbs, tracks and the corner have scaled pictures, as their size varies with the pane. The
    // arrows keep the size of their pictures.
    struct {
        Pane::Part part;
        uint32_t kind, picture;
    } const parts[] = {
        {Pane::kHorizontalThumb, PanelItem::kScaledPicture, PictureId::kThumbAcross},
        {Pane::kHorizontalTrack, PanelItem::kScaledPicture, PictureId::kTrackAcross},
        {Pane::kVerticalThumb, PanelItem::kScaledPicture, PictureId::kThumb},
        {Pane::kVerticalTrack, PanelItem::kScaledPicture, PictureId::kTrack},
        {Pane::kLeftArrow, PanelItem::kPicture, PictureId::kScrollLeft},
        {Pane::kRightArrow, PanelItem::kPicture, PictureId::kScrollRight},
        {Pane::kUpArrow, PanelItem::kPicture, PictureId::kScrollUp},
        {Pane::kDownArrow, PanelItem::kPicture, PictureId::kScrollDown},
        {Pane::kCorner, PanelItem::kScaledPicture, PictureId::kGround},
    };
    for (const auto& part : parts) {
        look.SetPartKind(part.part, part.kind);
        look.SetPartPicture(part.part, part.picture);
    }
}

// The text is the key a control type is looked up by, so it must stay the same even if the class
// is renamed. What is passed along is a function that makes the control, not a control.
static void RegisterLists() {
    RegisterControlType("KalvoroListControl", MakeControl<KalvoroListControl>);
    RegisterControlType("FixColumnListControl", MakeControl<FixColumnListControl>);
    RegisterControlType("SnapshotsListControl", MakeControl<SnapshotsListControl>);
    RegisterControlType("TableGridListControl", MakeControl<TableGridListControl>);
    RegisterControlType("KXValuesListControl", MakeControl<KXValuesListControl>);
}

void StartToolkit() {
    // Has to come first, as everything below registers with the toolkit it starts.
    Init();
    RegisterToolkitControls();
    MoverSubForm::Register();
    PanelsetForm::Register();
    BrowserForm::Register();
    RegisterLists();
    RegisterEditorControls();
    RegisterControlType("PicturePreview", MakeControl<PicturePreviewControl>);
    // Both names make the same class, so a change to FixColumnListControl affects these lists too.
    for (const char* name : {"AudioRoutingList", "AudioMidiList"})
        RegisterControlType(name, MakeControl<FixColumnListControl>);
    StandardAboutDialog::RegisterAboutContentSubForm();
    RegisterSubPages();
    namespace look = platform::look;
    PopupMenu::SetDefaultLook(
        {FontId::kMenu, look::kPit, look::kCream, 0x80000000, look::kCream, true, look::kMenuEdge});
    SetScrollBarLook();
    SetDefaultRedrawMode(kSkipCovered);
}
