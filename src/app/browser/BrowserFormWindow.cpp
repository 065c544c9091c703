// The browser's window: a document window, or one that floats above them.

#include <cmath>

#include "app/browser/BrowserForm.h"
#include "app/controller/TKalvoro.h"
#include "gp/Settings.h"
#include "model/instruments/WindowLayouts.h"
#include "pvx/forms/Window.h"
#include "resources/FormIds.h"
#include "resources/IconIds.h"
#include "uia/MDIChildWindow.h"
#include "uia/PopupWindow.h"

using ZA::UIA::WindowParams;

// True also when there was nothing to do: the placement is hidden, or the window exists already.
bool BrowserForm::OpenWindow(const WindowStateRecord& placement) {
    if (placement.state == WindowStateRecord::kHidden || (mpWindow && mpWindow->HasWindow())) return true;
    // Works for both types of window. The container takes ownership, so the reference is taken
    // before the pointer is moved.
    const auto create = [&](auto window, uint32_t options) {
        auto& created = *window;
        mContainer = std::move(window);
        mpWindow = &created;
        created.SetResourceManager(mApp.GetResourceManager());
        // The form outlives its windows. Its controls are loaded the first time, and a later
        // window takes the form as it is.
        if (mpTree)
            created.GetFormManager()->AddFormBelow(this, true);
        else
            created.GetFormManager()->LoadAndAddForm(this, FormId::kBrowser, true);
        UpdateControls();

        WindowParams params;
        params.ApplyState(placement);
        params.flags |= WindowParams::kParent;
        params.parent = mApp.GetMainWindow();
        params.options |= WindowParams::kZoomItem | options;
        params.SetTitle("Browser");
        created.Create(params);
        created.SetIcon(nullptr, IconId::kBrowser);
    };
    DeleteWindow();
    if (mApp.IsBrowserSnapOnTop())
        create(std::make_unique<ZA::PVX::Window<ZA::UIA::PopupWindow>>(), WindowParams::kResizable);
    else
        create(std::make_unique<ZA::PVX::Window<ZA::UIA::MDIChildWindow>>(), WindowParams::kTool);
    return mpWindow->HasWindow();
}

void BrowserForm::DeleteWindow() {
    // Cleared first, so nothing that runs while the window is destroyed can reach it through this
    // pointer.
    mpWindow = nullptr;
    mContainer.reset();
}

void BrowserForm::CloseWindow() {
    if (!mpWindow) return;
    WindowLayoutSet layouts = mApp.GetToolLayouts();
    // Only the state changes, so Show can reopen the window with the rest of its layout.
    layouts.mBrowser.state = WindowStateRecord::kHidden;
    mApp.SetStoredToolLayouts(layouts);
    ShowPreview(false);
    mpWindow->Destroy();
}

void BrowserForm::StoreLayout(WindowLayoutSet& layouts) const {
    PanedWindowStateRecord& place = layouts.mBrowser;
    GetPlacement(place);
    // The splitter is stored in pixels: a share of 0.25 at a height of 600 gives 150. A closed
    // browser leaves the stored value alone.
    if (IsOpen())
        place.mSplitter = static_cast<int32_t>(std::lround(mSplitterShare * static_cast<float>(place.height)));
    place.mCurrentPage = mPage;
}

void BrowserForm::ApplyLayout(const WindowLayoutSet& layouts) {
    PanedWindowStateRecord place = layouts.mBrowser;
    // Placed for the first time, the layout has no page of its own to offer, so the present one
    // stays.
    if (mApp.PlaceFirstTime(kKind, place)) place.mCurrentPage = mPage;
    const bool opens = place.state != WindowStateRecord::kHidden;
    if (opens) {
        OpenWindow(place);
        // Has to precede the division below, which needs a height above zero.
        if (place.width <= 0 || place.height <= 0)
            place.width = GetDesignSize().width, place.height = GetDesignSize().height;
        // -1 stands for no stored splitter and leaves the share as it is.
        if (place.mSplitter != -1)
            mSplitterShare = static_cast<float>(place.mSplitter) / static_cast<float>(place.height);
        SetPlacement(place);
    } else if (mpWindow) {
        ShowPreview(false);
        mpWindow->Destroy();
    }
    // Taken over even when hidden, so StoreLayout passes it on.
    mPage = place.mCurrentPage;
    if (!opens) return;
    ArrangeControls(GetSize());
    // Comes after the controls have their sizes, because bringing an item into view depends on the
    // tree's height.
    SelectPage(mPage);
    mpWindow->BringToTop();
}

void BrowserForm::Show() {
    if (IsOpen()) {
        if (mpWindow->IsMinimized()) mpWindow->Restore();
        mpWindow->BringIntoReach();
        return ShowWindow();
    }
    WindowLayoutSet layouts = mApp.GetToolLayouts();
    layouts.mBrowser.state = WindowStateRecord::kNormal;
    ApplyLayout(layouts);
}

void BrowserForm::BringToTop() { mpWindow->BringToTop(); }

void BrowserForm::Refresh() {
    if (IsOpen()) SelectPage(mPage);
}

// The type of window is settled when it is created, so a change takes a new one.
void BrowserForm::OnFloatingChanged() {
    if (!IsOpen()) return;
    CloseWindow();
    Show();
}
