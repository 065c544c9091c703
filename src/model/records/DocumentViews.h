#pragma once

#include <optional>

#include "model/Forward.h"
#include "tools/TPoint.h"
#include "tools/TRect.h"

// What the document tells the views that show it. The views derive from this and install themselves; until then,
// and in tests, nothing is shown.
class DocumentViews {
public:
    virtual ~DocumentViews() = default;

    // Panels
    virtual CtrlView* CreatePanelView(CtrlViewData& /*record*/) { return nullptr; }  // of the record's kind, not placed
    // Places a new view with the record's rectangle; the answer holds the views of the module's children.
    virtual ViewContainer* PlacePanelView(CtrlViewData& /*record*/, ViewContainer* container) { return container; }
    virtual void FinishPanelView(CtrlViewData& /*record*/) {}                         // its children are there now
    virtual ViewContainer* GetPanelContainer(CtrlView* /*view*/) { return nullptr; }  // that holds the view's children
    virtual void DestroyPanelView(CtrlView* /*view*/) {}
    virtual void UpdatePanelView(CtrlView* /*view*/, uint32_t /*flags*/) {}
    virtual void MovePanelView(CtrlView* /*view*/, const TRect& /*rect*/, bool /*resize*/) {}
    virtual ViewContainer* GetEnsemblePanel() { return nullptr; }        // where instruments stand
    virtual void ShowInstrumentPanel(CtrlView* /*instrument*/) {}        // its record names another panel now
    virtual void ShowChildViews(CtrlView* /*holder*/, bool /*show*/) {}  // away, or anew from their records
    struct TextWidths {
        int32_t label = 0, value = 0, control = 0;  // control: with its value
    };
    virtual TextWidths GetTextWidths(const CtrlView* /*view*/) { return {}; }
    virtual void ReplaceStackedMacro(CtrlView* /*stackedMacro*/) {}  // it is about to show another one

    // While things are put back where they stood, nothing moves by itself; then everything is laid out once.
    virtual void HoldLayout() {}
    virtual void ReleaseLayout() {}
    virtual void SettleLayout() {}  // now, instead of on the next tick
    // Automatic layout was switched. The panel scrolls to where it was before, and leaves where it was till now.
    virtual void RebuildPanelLayout(TEnsemble& /*ensemble*/, std::optional<TPoint>& /*scroll*/) {}

    // The whole panel, as a panel set keeps it
    virtual void CapturePanelset(TEnsemble& /*ensemble*/, Panelset& /*set*/) {}
    virtual void ApplyPanelset(TEnsemble& /*ensemble*/, const Panelset& /*set*/) {}
    virtual void ShowOnlyInstrument(TEnsemble& /*ensemble*/, TSModul& /*instrument*/) {}

    // Structures
    virtual ModView* CreateBox(ModViewData& /*record*/, StructView* /*window*/) { return nullptr; }
    virtual void UpdateBox(ModView* /*box*/, uint32_t /*flags*/) {}
    virtual void MoveBox(ModView* /*box*/, const TPoint& /*position*/) {}
    virtual void SyncPorts(ModView* /*box*/) {}  // ports came or went
    virtual void RaiseBox(ModView* /*box*/) {}
    virtual void RevealBox(ModView* /*box*/) {}  // its window scrolls to it
    virtual void DestroyBox(ModView* /*box*/) {}
    virtual WireView* CreateWireView(Wire& /*wire*/, StructView* /*window*/) { return nullptr; }
    virtual void DestroyWireView(WireView* /*view*/) {}
    virtual void UpdateWireView(WireView* /*view*/) {}  // also its colour
};

DocumentViews& GetDocumentViews();
void SetDocumentViews(DocumentViews* views);  // not owned; null: none

class LayoutHold {
public:
    LayoutHold() { GetDocumentViews().HoldLayout(); }
    ~LayoutHold() { GetDocumentViews().ReleaseLayout(); }
    LayoutHold(const LayoutHold&) = delete;
    LayoutHold& operator=(const LayoutHold&) = delete;
};
