/*
 * Makes views for records through a map from record type to maker, and hands requests about the
 * whole panel to the PanelView. A new view is placed in its container and then finished; one that
 * is laid out late gets its layout only in the last step. Requests that name an ensemble go
 * through FindPanel and do nothing unless the open panel shows that ensemble.
 */
#include "views/panel/PanelViews.h"

#include <unordered_map>
#include <utility>

#include "model/graph/TSModul.h"
#include "views/ViewHost.h"
#include "views/panel/InstrView.h"
#include "views/panel/MacroView.h"
#include "views/panel/PanelView.h"

// Makers register from the constructors of static objects, whose order across source files isn't
// fixed. A static inside the function is built at the first call, so the map exists in time.
static std::unordered_map<std::type_index, PanelViews::Maker>& GetMakers() {
    static std::unordered_map<std::type_index, PanelViews::Maker> makers;
    return makers;
}

// A second registration for the same type replaces the first.
void PanelViews::Register(std::type_index record, Maker maker) { GetMakers()[record] = std::move(maker); }

PanelViews::PanelViews() { SetDocumentViews(this); }
PanelViews::~PanelViews() { SetDocumentViews(nullptr); }

CtrlView* PanelViews::CreatePanelView(CtrlViewData& record) {
    // The lookup needs the exact dynamic type: a derived record finds no maker that was registered
    // for its base. Without a maker or a resource manager there is no view, and the result is
    // null.
    const auto maker = GetMakers().find(typeid(record));
    return maker == GetMakers().end() || !GetViewHost().GetResourceManager() ? nullptr : maker->second(record);
}

ViewContainer* PanelViews::PlacePanelView(CtrlViewData& record, ViewContainer* container) {
    // The record must already point to its view here. What comes back is the container for the
    // views that follow: the view's own if it has one, otherwise the one it was put into.
    CtrlView* view = record.mpView;
    view->SetRect(record.mRect);
    if (!view->IsLaidOutLate()) view->Layout();
    container->AddView(view, true);
    ViewContainer* inner = view->GetViewContainer();
    return inner ? inner : container;
}

void PanelViews::FinishPanelView(CtrlViewData& record) {
    CtrlView* view = record.mpView;
    if (view->IsLaidOutLate()) view->Layout();
    view->OnGeometryChanged();  // the record keeps the size that the view has now
    view->OnPlaced();
}

ViewContainer* PanelViews::GetPanelContainer(CtrlView* view) { return view->GetViewContainer(); }
void PanelViews::DestroyPanelView(CtrlView* view) { view->DestroyView(); }
void PanelViews::UpdatePanelView(CtrlView* view, uint32_t flags) { view->Update(flags); }

void PanelViews::MovePanelView(CtrlView* view, const TRect& rect, bool resize) {
    if (resize)
        view->SetPlace(rect);
    else
        view->SetPosition(rect.GetTopLeft());
    view->OnGeometryChanged();  // on its grid the view may not have moved at all
}

ViewContainer* PanelViews::GetEnsemblePanel() { return mPanel && mPanel->GetModule() ? mPanel : nullptr; }

void PanelViews::ShowInstrumentPanel(CtrlView* instrument) { static_cast<InstrView*>(instrument)->ShowPanel(); }

void PanelViews::ShowChildViews(CtrlView* holder, bool show) {
    // The old child views go in both cases, so showing twice doesn't leave two sets.
    holder->GetViewContainer()->ClearChildViews();
    if (!show) return;
    CtrlViewData& record = *holder->GetViewData();
    record.CreateChildViews(holder->GetViewContainer(), record.mPanel);
    holder->Update(CtrlViewData::kEverything);
}

DocumentViews::TextWidths PanelViews::GetTextWidths(const CtrlView* view) {
    return view ? view->GetTextWidths() : TextWidths{};
}

void PanelViews::ReplaceStackedMacro(CtrlView* stackedMacro) {
    if (stackedMacro) static_cast<MacroView*>(stackedMacro)->RemoveShownMacroView();
}

// ---- The whole panel

PanelView* PanelViews::FindPanel(const TEnsemble& ensemble) const {
    return mPanel && mPanel->GetModule() && mPanel->GetModule()->mpEnsemble == &ensemble ? mPanel : nullptr;
}

void PanelViews::HoldLayout() { KalvoroViewContainer::HoldLayout(true); }

void PanelViews::ReleaseLayout() {
    // The hold is lifted before the windows lay out again; the other way round they would do so
    // while it still applied.
    KalvoroViewContainer::HoldLayout(false);
    WindowViewImpl::ForEachWindow([](WindowViewImpl& window) { window.LayOutAgain(); });
}

void PanelViews::SettleLayout() {
    WindowViewImpl::ForEachWindow([](WindowViewImpl& window) { window.Settle(); });
}

void PanelViews::RebuildPanelLayout(TEnsemble& ensemble, std::optional<TPoint>& scroll) {
    PanelView* const panel = FindPanel(ensemble);
    if (!panel) return;
    // The caller's variable carries the position from one call to the next. If it is empty, this
    // call only stores the present position; on a later call with the same variable the panel goes
    // back to the stored one, and the variable takes the position it had just before. It must be
    // read before the rebuild, which may change it.
    const std::optional<TPoint> before = std::exchange(scroll, panel->GetScrollPosition());
    panel->RebuildLayout();
    if (before) panel->ScrollBack(*before);
}

void PanelViews::CapturePanelset(TEnsemble& ensemble, Panelset& set) {
    if (const PanelView* panel = FindPanel(ensemble)) panel->CapturePanelset(set);
}

void PanelViews::ApplyPanelset(TEnsemble& ensemble, const Panelset& set) {
    if (PanelView* panel = FindPanel(ensemble)) panel->ApplyPanelset(set);
}

void PanelViews::ShowOnlyInstrument(TEnsemble& ensemble, TSModul& instrument) {
    if (PanelView* panel = FindPanel(ensemble)) panel->ShowOnlyInstrument(instrument);
}
