/*
 * Runs the browser's form: it sets up the controls once, sends their events to the tree, the list
 * or the page functions, and lays the panes out around a movable splitter. Initialize finds the
 * child controls, and layout does nothing until it has. The splitter's place is kept as a share of
 * the height, so resizing keeps the proportion, and ArrangeControls works out every position from
 * that share, hiding panes that get too low.
 */
#include "app/browser/BrowserForm.h"

#include <algorithm>
#include <cmath>

#include "app/browser/PreviewPlayForm.h"
#include "app/controller/TKalvoro.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/base/Init_PVX.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"
#include "views/lists/FixColumnListControl.h"

using namespace ZA::PVX;

void BrowserForm::Register() {
    RegisterControlType("BrowserTree", MakeControl<BrowserTreeControl>);
    RegisterFormType("PreviewPlay", MakeForm<PreviewPlayForm>);
}

BrowserForm::~BrowserForm() {
    RemoveVolumeListener(this);
    DeleteWindow();
    // Without a tree no places were ever loaded, and saving would replace the stored ones with
    // defaults.
    if (mpTree) SavePlaces();
}

void BrowserForm::Initialize() {
    Form::Initialize();
    // A further call must not add the listeners or load the places a second time.
    if (mpTree) return;
    mpTree = GetControlAs<BrowserTreeControl>(kTree);
    mpList = GetControlAs<FixColumnListControl>(kList);
    mpPreview = static_cast<PreviewPlayForm*>(GetControlAs<SubFormControl>(kPreview)->GetSubForm());
    mpPreview->Bind(*mApp.GetEnsemble()->mPreviewDeck);
    ShowControl(kPreview, false);
    MoverSubForm::SetClient(*this, kSplitter, *this);
    mSplitterShare = static_cast<float>(GetPosition(kSplitter)) / static_cast<float>(mHeight);
    for (const int32_t id : {kTree, kList, kFavourites, kAddFavourite, kRemoveFavourite, kUp, kBack, kForward})
        GetControl(id)->AddListener(this);
    ListenToPages();

    constexpr int32_t kIndent = 6;
    mpTree->SetIndent(kIndent);
    mpTree->SetShowRoot(false);
    mpTree->GetRoot()->depth = -1;
    mpList->SetStretchColumn(-1);
    mpList->SetColumn(0, "", mpList->GetIconAreaWidth());
    LoadPlaces();
    AddVolumeListener(this);
}

// ---- Events

bool BrowserForm::HandleEvent(int event, void* data) {
    if (event == ZA::UIA::kMouseMove && mPressPoint) {
        if (!mpList->HasFocus()) {
            mPressPoint.reset();  // the button has gone up
        } else if (ZA::UIA::IsPressDragged()) {
            StartDrag();
            return true;
        }
    }
    // Cleared before the base class handles the event, so that a press point set during that
    // handling is kept.
    if (event == ZA::UIA::kMouseButton) mPressPoint.reset();
    return HelperWindowForm::HandleEvent(event, data);
}

bool BrowserForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (controlId == kTree) return OnTreeEvent(event, data);
    if (controlId == kList) return OnListEvent(event, data);
    if (controlId == kFavourites) {
        OnFavouritesMenuEvent(event);
        return false;
    }
    if (event != kChanged) return false;
    switch (controlId) {
        case kAddFavourite: AddFavourite(); break;
        case kRemoveFavourite: RemoveFavourite(); break;
        case kUp: GoUp(); break;
        case kBack: GoTo(mpTree->GoBack()); break;
        case kForward: GoTo(mpTree->GoForward()); break;
        // Pages go by their control's id, so choosing the page that is already shown leads back to
        // the favourites.
        default: SelectPage(controlId == mPage ? kFavourites : controlId);
    }
    UpdateButtons();
    return true;
}

void BrowserForm::UpdateButtons() {
    const bool isFolder = mpCurrentItem && mpTree->GetData(mpCurrentItem).kind == BrowserTreeItemData::kFolder;
    GetControl(kBack)->SetEnabled(!mpTree->IsAtOldest());
    GetControl(kForward)->SetEnabled(!mpTree->IsAtNewest());
    GetControl(kRemoveFavourite)->SetEnabled(mPage == kFavourites && !ShowsDrives());
    GetControl(kAddFavourite)->SetEnabled(isFolder);
    GetControl(kUp)->SetEnabled(mpCurrentItem && !mpTree->GetData(mpCurrentItem).IsDrive());
}

// ---- Layout

void BrowserForm::ShowControl(int32_t id, bool shown) {
    GetControl(id)->SetVisible(shown);
    GetControl(id)->SetEnabled(shown);
}

int32_t BrowserForm::GetPosition(int32_t id) const { return GetControl(id)->GetRect().top; }

void BrowserForm::MoveTo(int32_t id, int32_t position) {
    if (position == GetPosition(id)) return;
    mSplitterShare = static_cast<float>(position) / static_cast<float>(mHeight);
    ArrangeControls(GetSize());
    // ArrangeControls may have held the splitter back. At a height of 600 with a bar of 10, a drag
    // to 700 stops at 586, and the share becomes 586 / 600 instead of 700 / 600; otherwise the
    // excess would show up at the next resize.
    mSplitterShare = static_cast<float>(GetPosition(id)) / static_cast<float>(mHeight);  // not beyond an end
}

// The height that the bars of a pane take: the two arrows, and the bar across when it shows.
static int32_t GetRoomForBars(const DETAIL::ScrollablePane& pane) {
    // With bars 17 wide and a border of 2 this is 34, or 53 with the horizontal bar.
    const int32_t bar = pane.GetVerticalBarWidth();
    return 2 * bar + (pane.IsHorizontalBarShown() ? pane.GetPaneBorder() + bar : 0);
}

void BrowserForm::ArrangeControls(Size /*oldSize*/) {
    if (!mpTree) return;
    constexpr int32_t kMargin = 5, kGap = 4;
    Control &splitter = *GetControl(kSplitter), &preview = *GetControl(kPreview);
    const int32_t top = GetControl(kTreeFrame)->GetRect().top, barHeight = splitter.GetRect().GetHeight();
    const int32_t bottom = mHeight - kGap - (preview.IsVisible() ? preview.GetRect().GetHeight() : 0);
    const auto wanted = static_cast<int32_t>(std::lround(mSplitterShare * static_cast<float>(mHeight)));
    // The upper limit is applied last, so in a very low window the splitter stays below the tree's
    // top edge, even if it then passes the bottom.
    const int32_t middle = std::max(std::min(wanted, mHeight - kGap - barHeight), top);
    splitter.SetRect({0, middle, mWidth, middle + barHeight});

    // Answers the height inside the frame.
    const auto place = [this](int32_t frameId, Control& content, int32_t from, int32_t to) {
        // The frame takes one pixel on each side, so 2 is the least height that leaves the content
        // no negative size.
        to = std::max(to, from + 2);
        GetControl(frameId)->SetRect({kMargin, from, mWidth - kMargin, to});
        content.SetRect({kMargin + 1, from + 1, mWidth - kMargin - 1, to - 1});
        return to - from - 2;
    };
    const int32_t treeHeight = place(kTreeFrame, *mpTree, top, middle);
    ShowControl(kTree, treeHeight > 2 * mpList->GetIconHeight() + GetRoomForBars(*mpTree));

    const int32_t listHeight = place(kListFrame, *mpList, middle + barHeight, bottom);
    const int32_t line = mpList->GetLinePitch(), bars = GetRoomForBars(*mpList);
    const bool hasRoom = listHeight > 2 * line + bars;
    // The positions worked out so far count on the preview, so this pass ends here. The next one
    // can't take this branch again, as the preview is hidden by then.
    if (!hasRoom && preview.IsVisible()) return ShowPreview(false);  // comes back here
    // The header goes before the list does: with lines of 16 and bars of 34 the list needs more
    // than 66, and its header more than 82.
    mpList->SetHeaderHidden(listHeight <= 3 * line + bars);
    ShowControl(kList, hasRoom);
    if (preview.IsVisible()) preview.SetRect({0, bottom + kGap, mWidth, mHeight});

    // A pane that has become lower may have left the selection outside its visible part.
    if (mpCurrentItem) mpTree->EnsureVisible(mpCurrentItem, false);
    if (const int32_t row = mpList->GetSingleSelectedRow(); row >= 0) mpList->ScrollRowIntoView(row);
    InvalidateAll();
}
