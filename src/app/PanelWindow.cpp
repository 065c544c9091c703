/*
 * Opens the panel's window from the layout stored in the ensemble and writes the layout back
 * before the window goes. In between, each timer tick compares the panel's preferred size with the
 * last one and resizes the window if it changed.
 */
#include "app/PanelWindow.h"

#include <algorithm>

#include "app/controller/TKalvoro.h"
#include "model/instruments/TEnsemble.h"
#include "resources/FormIds.h"
#include "resources/IconIds.h"
#include "uia/Events.h"

using namespace ZA::UIA;

// Column and divider are added before the view, which takes only the width they leave.
PanelWindow::PanelWindow(TKalvoro* app) : KalvoroWindow(app), mToolbar(app, *this), mPanelsets(app->GetEnsemble()) {
    AddToolbar(mToolbar, FormId::kPanelTools);
    GetFormManager()->LoadAndAddForm(&mPanelsets, FormId::kPanelSets, false);
    GetFormManager()->LoadAndAddForm(&mDivider, FormId::kDivider, false);
    AddViewForm(mView, true);
}

// Destroyed here, while OnDestroy still resolves to this class and the forms it reads exist.
PanelWindow::~PanelWindow() { Destroy(); }

void PanelWindow::Open() {
    if (HasWindow()) return BringUp();
    const ToolWindowLayout layout = mpApp->GetEnsemble()->mWindowLayouts.mPanel;
    ShowToolbar(layout.mOpen);
    ShowPanelsets(layout.mVisible);
    mView.SetModule(mpApp->GetEnsemble()->mRoot);
    OpenAt(layout, "Panel", IconId::kPanel);
    mFollowedSize = {};
    // An empty size makes the first tick only take note. A window opened at its preferred size
    // follows from the start.
    mPreferredSize = layout.width > 0 && layout.height > 0 ? Size() : GetPreferredSize();
}

void PanelWindow::StoreLayout() {
    // Starts from the stored record, so a closed window keeps its place and only its state becomes
    // hidden.
    ToolWindowLayout layout = mpApp->GetEnsemble()->mWindowLayouts.mPanel;
    layout.state = WindowStateRecord::kHidden;
    if (HasWindow()) {
        GetState(layout);
        layout.mOpen = IsToolbarShown();
        layout.mVisible = ArePanelsetsShown();
    }
    mpApp->GetEnsemble()->mWindowLayouts.mPanel = layout;
}

void PanelWindow::OnDestroy() {
    StoreLayout();
    mView.Clear();
}

void PanelWindow::ShowPanelsets(bool on) {
    if (on == ArePanelsetsShown()) return;
    Size size;
    GetSize(size, true);
    RearrangeForms([&] {
        GetFormManager()->SetFormActive(&mPanelsets, on);
        GetFormManager()->SetFormActive(&mDivider, on);
    });
    // A window 600 wide with a column of 155 becomes 755, and 600 again when the column goes.
    if (IsNormal()) FitSize({std::max(size.width + (on ? 1 : -1) * GetColumnWidth(), kSmallest.width), size.height});
}

bool PanelWindow::HandleEvent(int event, void* data) {
    const bool handled = KalvoroWindow::HandleEvent(event, data);
    if (event == kTimer) FollowPanel();
    return handled;
}

// A window that shows the whole panel goes on doing so when the panel grows, and gives that room back when it shrinks.
void PanelWindow::FollowPanel() {
    const Size before = mPreferredSize;
    mPreferredSize = GetPreferredSize();
    if (mPreferredSize == before || before == Size() || !IsNormal()) return;
    Size size;
    GetSize(size, true);
    TPoint corner;
    GetPosition(corner, false);
    // A size other than the last one set here was chosen by the user. It becomes the least size to
    // return to, unless it already cut off the panel. Chosen at 500 by 400, the window widens to
    // 620 for a panel of 620 by 380, and returns to 500 when the panel shrinks to 450.
    if (size != mFollowedSize) {
        if (size.width < before.width || size.height < before.height) return;
        mChosenSize = size;
    }
    if (size != mFollowedSize || corner != mFollowedCorner) mChosenCorner = corner;
    const Size wanted = {std::max(mChosenSize.width, mPreferredSize.width),
                         std::max(mChosenSize.height, mPreferredSize.height)};
    if (wanted != size) {
        if (corner != mChosenCorner) SetPosition(mChosenCorner, false);
        FitSize(wanted);  // which moves it where it lacks room
    }
    // Read back, since FitSize may have settled on something else than was wanted.
    GetSize(mFollowedSize, true);
    GetPosition(mFollowedCorner, false);
}

// All of the panel without scrolling; where the main window is too low for that, all of its width beside the scroll
// bar.
Size PanelWindow::GetPreferredSize() {
    constexpr int32_t kLowestColumn = 100;
    const Size content = mView.GetContentSize();
    const int32_t toolbarWidth = IsToolbarShown() ? mToolbar.GetFullWidth() : 0;
    const int32_t column = ArePanelsetsShown() ? GetColumnWidth() : 0;
    const int32_t height = std::max(content.height, column ? kLowestColumn : kSmallest.height) + GetToolbarHeight();
    // The height is returned uncut even when it is too large; only the width makes room for the
    // bar.
    const int32_t bar = height > GetLargestSize().height ? mView.GetVerticalBarWidth() : 0;
    return {std::max({column + content.width + bar, toolbarWidth, kSmallest.width}), height};
}
