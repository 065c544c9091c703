/*
 * Lays out a document window's forms: the tool bar across the top, the others from left to right
 * below it. Changes in which forms are shown go through RearrangeForms, which switches off the
 * fitting of the window to its forms, applies the change and calls FillWindow to spread the forms
 * over the client area again. FitFormToWindow hands out the sizes and InvalidateForms the
 * positions, so both have to agree on the order of the forms. Subclasses supply the view, the
 * preferred size and the work to do before the window goes.
 */
#include "app/KalvoroWindow.h"

#include <algorithm>

#include "app/controller/TKalvoro.h"
#include "app/toolbars/ToolbarFormBase.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"
#include "views/base/WindowView.h"

using namespace ZA::UIA;
using ZA::PVX::Form;

// The form manager only stores the reference to this half-built window. Its methods call
// GetShownView, which has no body until the subclass is constructed.
KalvoroWindow::KalvoroWindow(TKalvoro* app) : Window(nullptr, new FormManager(*this), true), mpApp(app) {
    GetFormManager()->SetManagerContainer(this);
    GetFormManager()->SetHintsEnabled(true);
    SetResourceManager(app->GetResourceManager());
}

void KalvoroWindow::OpenAt(const WindowStateRecord& place, const char* title, int32_t icon) {
    WindowParams params;
    params.flags |= WindowParams::kParent;
    params.parent = mpApp->GetMainWindow();
    params.options |= WindowParams::kToolbarItem | WindowParams::kZoomItem;
    params.SetTitle(title);
    params.ApplyState(place);
    // Both sides must be positive: a record of 800 by 0 counts as having no size, and the
    // preferred one replaces both.
    const bool hasSize = place.width > 0 && place.height > 0;
    if (!hasSize) {
        const Size size = GetPreferredSize();
        params.flags |= WindowParams::kSize | WindowParams::kClientSize;
        params.rect.SetWidth(size.width);
        params.rect.SetHeight(size.height);
    }
    Create(params);
    // Asked a second time because the answer can change: PanelWindow adds a scroll bar's width
    // when its height exceeds GetLargestSize.
    if (!hasSize) FitSize(GetPreferredSize());  // now that it knows its room
    SetIcon(nullptr, icon);
    Show(true);
    if (place.state == WindowStateRecord::kMaximized) Maximize();
}

void KalvoroWindow::BringUp() {
    if (IsMinimized()) Restore();
    BringIntoReach();
    BringToTop();
}

// A break hands the event on to the base class, a return ends it here. Creation and destruction
// therefore reach both.
bool KalvoroWindow::HandleEvent(int event, void* data) {
    switch (event) {
        case kCommand:
            if (static_cast<CommandEventData*>(data)->command != kCommandShowToolbar) break;
            ShowToolbar(!IsToolbarShown());
            return true;
        case kUpdateMenuItem:
            if (static_cast<MenuItemEventData*>(data)->command != kCommandShowToolbar) break;
            SetMenuItemChecked(*static_cast<MenuItemEventData*>(data), IsToolbarShown());
            return true;
        case kWindowCreated: AcceptDrops(DragDropData::kFileNames); break;
        // Runs ahead of the base class, so that a subclass can still read the window's state, as
        // PanelWindow::StoreLayout does.
        case kWindowDestroyed: OnDestroy(); break;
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
    return Window::HandleEvent(event, data);
}

// ---- Forms

void KalvoroWindow::AddToolbar(ToolbarFormBase& toolbar, int32_t formId) {
    mpToolbar = &toolbar;
    GetFormManager()->LoadAndAddForm(&toolbar, formId, true);
}

// mpToolbar is null until AddToolbar has run, so nothing may ask before that.
bool KalvoroWindow::IsToolbarShown() const { return mpToolbar->IsActive(); }
int32_t KalvoroWindow::GetToolbarHeight() const { return IsToolbarShown() ? mpToolbar->GetHeight() : 0; }

void KalvoroWindow::ShowToolbar(bool on) {
    if (on != IsToolbarShown()) RearrangeForms([&] { GetFormManager()->SetFormActive(mpToolbar, on); });
}

void KalvoroWindow::AddViewForm(Form& form, bool shown) {
    GetFormManager()->AddForm(&form, {0, 0, 400, 300}, shown);
    form.Initialize();
}

// Without a window there is no size to fill, so a change made before OpenAt only switches the
// fitting on again.
void KalvoroWindow::FillWindow() {
    if (HasWindow()) {
        Size size;
        GetSize(size, true);
        GetFormManager()->FitFormToWindow(size, false);
        GetFormManager()->Paint(false);
    }
    GetFormManager()->SetFitWindowToForms(true);
}

// The view gets what is left when its turn comes, so forms of fixed width have to be added before
// it. In a client area 600 wide, a column of 150 and a divider of 5 leave it 445.
void KalvoroWindow::FormManager::FitFormToWindow(Size size, bool /*created*/) {
    constexpr int32_t kNarrowestView = 10;
    WindowView* const view = mWindow.GetShownView();
    const int32_t top = mWindow.GetToolbarHeight(), height = std::max(size.height - top, 1);
    if (top > 0) SetFormSize(mWindow.mpToolbar, size.width, top);
    int32_t rest = size.width;
    for (uint32_t i = 0; i < GetFormCount(); ++i) {
        Form* const form = GetForm(i);
        if (!form->IsActive() || form == mWindow.mpToolbar) continue;
        const int32_t width = view && form == view->GetForm() ? std::max(rest, kNarrowestView) : form->GetWidth();
        SetFormSize(form, width, height);
        rest -= width;
    }
}

// Places every shown form anew, whichever one asked. With a tool bar 30 high and a column 150
// wide, the column starts at (0, 30) and the view at (150, 30).
void KalvoroWindow::FormManager::InvalidateForms(Form* /*form*/) {
    TPoint corner;
    for (const Entry& entry : mEntries) {
        if (!entry.form->IsActive()) continue;
        SetFormPosition(entry.form, corner);
        entry.form->InvalidateAll();
        corner = entry.form == mWindow.mpToolbar ? TPoint{0, entry.rect.bottom} : TPoint{entry.rect.right, corner.y};
    }
}

void KalvoroWindow::FormManager::PaintOverWindow(DrawContext* context) {
    if (WindowView* view = mWindow.GetShownView()) view->DrawOverlay(context);
}
