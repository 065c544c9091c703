/*
 * Declares the class through which the document reaches its views on panels, and a template that
 * ties a record type to its view type. The makers are shared by the whole program, while the
 * pointer to the ensemble's panel belongs to one object. That pointer is not owned, so
 * SetEnsemblePanel must be given null before the panel goes away.
 */
#pragma once

#include <functional>
#include <typeindex>

#include "model/records/DocumentViews.h"

class PanelView;

// Shows the document on panels: makes a view for each record that wants one. A kind of view registers itself:
//
//     static PanelViewMaker<FaderViewData, FaderView> gMaker;
class PanelViews : public DocumentViews {
public:
    using Maker = std::function<CtrlView*(CtrlViewData&)>;

    PanelViews();
    ~PanelViews() override;

    void SetEnsemblePanel(PanelView* panel) { mPanel = panel; }  // null once it has closed

    CtrlView* CreatePanelView(CtrlViewData& record) override;
    ViewContainer* PlacePanelView(CtrlViewData& record, ViewContainer* container) override;
    void FinishPanelView(CtrlViewData& record) override;
    ViewContainer* GetPanelContainer(CtrlView* view) override;
    void DestroyPanelView(CtrlView* view) override;
    void UpdatePanelView(CtrlView* view, uint32_t flags) override;
    void MovePanelView(CtrlView* view, const TRect& rect, bool resize) override;
    ViewContainer* GetEnsemblePanel() override;
    void ShowInstrumentPanel(CtrlView* instrument) override;
    void ShowChildViews(CtrlView* holder, bool show) override;
    TextWidths GetTextWidths(const CtrlView* view) override;
    void ReplaceStackedMacro(CtrlView* stackedMacro) override;
    void HoldLayout() override;
    void ReleaseLayout() override;
    void SettleLayout() override;
    void RebuildPanelLayout(TEnsemble& ensemble, std::optional<TPoint>& scroll) override;
    void CapturePanelset(TEnsemble& ensemble, Panelset& set) override;
    void ApplyPanelset(TEnsemble& ensemble, const Panelset& set) override;
    void ShowOnlyInstrument(TEnsemble& ensemble, TSModul& instrument) override;

    static void Register(std::type_index record, Maker maker);

private:
    // Also null when the panel shows another ensemble or has no module.
    PanelView* FindPanel(const TEnsemble& ensemble) const;  // null while it is closed

    PanelView* mPanel = nullptr;
};

template <class Record, class View>
struct PanelViewMaker {
    // The object holds no state; constructing it is what registers the maker. The cast relies on
    // the lookup by exact type, which passes this maker only records of type Record. The view is
    // created with new and handed out as a plain pointer.
    PanelViewMaker() {
        PanelViews::Register(typeid(Record),
                             [](CtrlViewData& record) -> CtrlView* { return new View(static_cast<Record&>(record)); });
    }
};
