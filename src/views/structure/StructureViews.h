#pragma once

#include "views/panel/PanelViews.h"

// Shows the document in structure windows too: boxes for its modules, lines for its wires.
class StructureViews : public PanelViews {
public:
    ModView* CreateBox(ModViewData& record, StructView* window) override;
    void UpdateBox(ModView* box, uint32_t flags) override;
    void MoveBox(ModView* box, const TPoint& position) override;
    void SyncPorts(ModView* box) override;
    void RaiseBox(ModView* box) override;
    void RevealBox(ModView* box) override;
    void DestroyBox(ModView* box) override;
    WireView* CreateWireView(Wire& wire, StructView* window) override;
    void DestroyWireView(WireView* view) override;
    void UpdateWireView(WireView* view) override;
};
