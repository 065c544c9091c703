/*
 * Turns the document's calls for showing modules and wires into boxes and lines in a structure
 * window, and passes later changes on to them.
 */
#include "views/structure/StructureViews.h"

#include "model/RefreshFlags.h"
#include "model/graph/Wire.h"
#include "model/records/ModViewData.h"
#include "views/structure/ModView.h"
#include "views/structure/StructView.h"
#include "views/structure/WireView.h"

// Boxes and wires come in any order: a wire finds its place with the second of its boxes.
ModView* StructureViews::CreateBox(ModViewData& record, StructView* window) {
    auto* box = new ModView(record.mpModule);
    window->AddView(box, true);
    // Follows AddView, so the new box is already in the window when its wires ask for their views.
    record.ForEachWire([&](Wire& wire) { wire.CreateView(window); });
    box->UpdateBox(kRefreshAll);
    if (box->IsSelected()) box->BringContainerToFront();
    return box;
}

void StructureViews::UpdateBox(ModView* box, uint32_t flags) { box->UpdateBox(flags); }
void StructureViews::MoveBox(ModView* box, const TPoint& position) { box->SetPosition(position); }
void StructureViews::SyncPorts(ModView* box) { box->SyncPortViews(); }
void StructureViews::RaiseBox(ModView* box) { box->BringContainerToFront(); }
void StructureViews::RevealBox(ModView* box) { box->GetStructView().Reveal(box->GetRect()); }
void StructureViews::DestroyBox(ModView* box) { box->DestroyView(); }

WireView* StructureViews::CreateWireView(Wire& wire, StructView* window) {
    auto* view = new WireView(wire);
    window->AddView(view, false);
    // Returns early while either port has no view, so a wire may be created before both of its
    // boxes exist.
    view->UpdateGeometry();
    return view;
}

void StructureViews::DestroyWireView(WireView* view) { view->DestroyView(); }
void StructureViews::UpdateWireView(WireView* view) { view->FollowHighlight(); }
