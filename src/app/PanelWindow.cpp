#include "app/PanelWindow.h"

#include <algorithm>

#include "app/controller/TKalvoro.h"
#include "model/instruments/TEnsemble.h"
#include "resources/FormIds.h"
#include "resources/IconIds.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"

using namespace ZA::UIA;

static constexpr Size kFirstSize = {400, 300}, kSmallest = {100, 50};

PanelWindow::PanelWindow(TKalvoro* app) : Window(nullptr, new FormManager(*this), true), mpApp(app), mToolbar(app) {
    ZA::PVX::FormManager& forms = *GetFormManager();
    forms.SetManagerContainer(this);
    forms.SetHintsEnabled(true);
    SetResourceManager(app->GetResourceManager());
    forms.LoadAndAddForm(&mToolbar, FormId::kPanelTools, true);
    const int32_t top = mToolbar.GetHeight();
    forms.AddForm(&mView, {0, top, kFirstSize.width, top + kFirstSize.height}, true);
    mView.Initialize();
}

PanelWindow::~PanelWindow() { Destroy(); }

void PanelWindow::Open() {
    if (HasWindow()) {
        if (IsMinimized()) Restore();
        BringIntoReach();
        BringToTop();
        return;
    }
    const ToolWindowLayout& layout = mpApp->GetEnsemble()->mWindowLayouts.mPanel;
    if (layout.mOpen != mToolbar.IsActive()) GetFormManager()->SetFormActive(&mToolbar, layout.mOpen);
    mView.SetModule(mpApp->GetEnsemble()->mRoot);

    WindowParams params;
    params.flags |= WindowParams::kParent;
    params.parent = mpApp->GetMainWindow();
    params.options |= WindowParams::kToolbarItem | WindowParams::kZoomItem;
    params.SetTitle("Panel");
    params.ApplyState(layout);
    const bool isPlaced = layout.width > 0 && layout.height > 0;
    mPreferredSize = isPlaced ? Size() : GetPreferredSize();
    if (!isPlaced) {
        params.flags |= WindowParams::kSize | WindowParams::kClientSize;
        params.rect.SetWidth(mPreferredSize.width);
        params.rect.SetHeight(mPreferredSize.height);
    }
    Create(params);
    if (!isPlaced) {
        mPreferredSize = GetPreferredSize();  // now that it knows its room
        FitSize(mPreferredSize);
    }
    SetIcon(nullptr, IconId::kPanel);
    Show(true);
}

void PanelWindow::StoreLayout() {
    if (!HasWindow()) return;
    ToolWindowLayout layout = mpApp->GetEnsemble()->mWindowLayouts.mPanel;
    GetState(layout);
    layout.mOpen = mToolbar.IsActive();
    mpApp->GetEnsemble()->StorePanelWindowLayout(layout);
}

bool PanelWindow::HandleEvent(int event, void* data) {
    switch (event) {
        case kCommand:
            if (static_cast<CommandEventData*>(data)->command != kCommandShowToolbar) break;
            GetFormManager()->SetFormActive(&mToolbar, !mToolbar.IsActive());
            return true;
        case kUpdateMenuItem:
            if (static_cast<MenuItemEventData*>(data)->command != kCommandShowToolbar) break;
            SetMenuItemChecked(*static_cast<MenuItemEventData*>(data), mToolbar.IsActive());
            return true;
        case kWindowCreated: AcceptDrops(DragDropData::kFileNames); break;
        case kWindowDestroyed:
            StoreLayout();
            mView.Clear();
            break;
        case kQuerySizeLimits: {
            auto& limits = *static_cast<SizeLimitsEventData*>(data);
            limits.flags |= SizeLimitsEventData::kMinimum;
            limits.minimumWidth = kSmallest.width;
            limits.minimumHeight = kSmallest.height;
            return true;
        }
        case kQueryPreferredSize: {
            const Size size = GetPreferredSize();
            *static_cast<PreferredSizeEventData*>(data) = {size.width, size.height};
            return true;
        }
    }
    const bool handled = Window::HandleEvent(event, data);
    if (event == kTimer) FollowPanel();
    return handled;
}

// A window that shows the whole panel goes on doing so when the panel grows.
void PanelWindow::FollowPanel() {
    const Size before = mPreferredSize;
    mPreferredSize = GetPreferredSize();
    if (mPreferredSize == before || before == Size() || !IsNormal()) return;
    Size size;
    GetSize(size, true);
    if (size.width < before.width || size.height < before.height) return;
    const Size wanted = {std::max(size.width, mPreferredSize.width), std::max(size.height, mPreferredSize.height)};
    if (wanted != size) FitSize(wanted);
}

// All of the panel without scrolling; where the main window is too low for that, all of its width beside the scroll
// bar.
Size PanelWindow::GetPreferredSize() {
    const Size content = mView.GetContentSize();
    const int32_t toolbarWidth = mToolbar.IsActive() ? mToolbar.GetFullWidth() : 0;
    const int32_t height = std::max(content.height, kSmallest.height) + GetToolbarHeight();
    const int32_t bar = height > GetLargestSize().height ? mView.GetVerticalBarWidth() : 0;
    return {std::max({content.width + bar, toolbarWidth, kSmallest.width}), height};
}

void PanelWindow::FormManager::FitFormToWindow(Size size, bool) {
    const int32_t top = mWindow.GetToolbarHeight();
    if (top > 0) SetFormSize(&mWindow.mToolbar, size.width, top);
    SetFormSize(&mWindow.mView, size.width, std::max(size.height - top, 1));
}
