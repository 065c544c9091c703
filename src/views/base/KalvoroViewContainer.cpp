/*
 * Keeps a list of views in the order of their modules, places them on the grid and carries
 * selection, moves and layout down through nested containers. Changes of place go through Place,
 * which tells the view and then lays out the container if asked. The list follows the modules
 * alone, while the stacking in the form also heeds how far a view is raised. Work on several views
 * suspends the layout and does it once at the end.
 */
#include "views/base/KalvoroViewContainer.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "views/base/KalvoroViewControl.h"

KalvoroViewContainer::KalvoroViewContainer() = default;
KalvoroViewContainer::~KalvoroViewContainer() = default;

// ---- Views come, go and move

// Views stand in the order of their modules, which needn't have the same parent.
static bool StandsBefore(const KalvoroViewControl& view, const KalvoroViewControl& other) {
    const auto getDepth = [](const TSModul* module) {
        int32_t depth = 0;
        while ((module = module->mpParent)) ++depth;
        return depth;
    };
    const TSModul *module = view.GetModule(), *sibling = other.GetModule();
    // Without a module there is no order, so such a view goes to the end of the list.
    if (!module || !sibling) return false;
    // Brings both to the same depth. With depths 5 and 3, deeper is 2 and module climbs twice;
    // with 3 and 5 it is -2 and sibling climbs instead.
    const int32_t deeper = module->mpParent == sibling->mpParent ? 0 : getDepth(module) - getDepth(sibling);
    for (int32_t i = 0; i < deeper; ++i) module = module->mpParent;
    for (int32_t i = 0; i > deeper; --i) sibling = sibling->mpParent;
    // They met, so one module lies inside the other or both are the same. The outer one stands
    // first, and a module doesn't stand before itself.
    if (module == sibling) return deeper < 0;
    // At equal depth both climb together until they are children of one parent. In separate trees
    // they end at two roots, whose parent is null, and neither stands before the other.
    while (module->mpParent != sibling->mpParent) {
        module = module->mpParent;
        sibling = sibling->mpParent;
    }
    const TSModul* const parent = module->mpParent;
    return parent && parent->IndexOfChild(module) < parent->IndexOfChild(sibling);
}

// A view that comes back lies under those that lay over it.
static bool LiesUnder(const KalvoroViewControl& view, const KalvoroViewControl& other) {
    return view.GetRaised() == other.GetRaised() ? StandsBefore(view, other) : view.GetRaised() < other.GetRaised();
}

static void PutUnder(KalvoroViewControl* view) {
    if (!view->GetOwnerForm()) return;
    // A control can only be brought to the front, so those above the view are raised again one by
    // one, which keeps their order. With A, B, C and a new V that belongs under B, raising B and C
    // gives A, V, B, C. The copied list keeps the walk steady while the form reorders its own.
    const std::vector<ZA::PVX::Control*> controls = view->GetOwnerForm()->GetControls();
    auto control = std::ranges::find_if(controls, [view](ZA::PVX::Control* other) {
        const auto* const otherView = dynamic_cast<KalvoroViewControl*>(other);
        return otherView && otherView->GetLayer() == view->GetLayer() && LiesUnder(*view, *otherView);
    });
    for (; control != controls.end(); ++control)
        if (*control != view) (*control)->BringToFront();
}

void KalvoroViewContainer::AddView(KalvoroViewControl* view, bool relayout) {
    const auto next = std::ranges::find_if(mViews, [&](const auto* other) { return StandsBefore(*view, *other); });
    const auto isRaised = [&](const auto* other) { return other->GetRaised() > view->GetRaised(); };
    // Nothing needs restacking when the view comes last and no other is raised higher. PutUnder
    // leaves mViews alone, so next stays valid for the insertion.
    if (next != mViews.end() || std::ranges::any_of(mViews, isRaised)) PutUnder(view);
    mViews.insert(next, view);
    view->SetContainer(this);
    if (relayout) Relayout();
}

void KalvoroViewContainer::RemoveView(KalvoroViewControl* view, bool relayout) {
    view->SetContainer(nullptr);
    std::erase(mViews, view);
    if (relayout) Relayout();
}

void KalvoroViewContainer::ClearChildViews() {
    // Relayout is switched off so that the container doesn't shrink while it is emptied. The loop
    // ends only if RemoveView takes the view out of mViews, so an override has to call this
    // class's version.
    mAutoLayout = false;
    while (!mViews.empty()) RemoveView(mViews.back(), false);
}

void KalvoroViewContainer::Place(KalvoroViewControl* view, const TRect& rect, bool relayout) {
    // An unchanged place causes neither a notification nor a new layout.
    if (rect == view->GetRect()) return;
    view->SetRect(rect);
    view->OnGeometryChanged();
    if (relayout) Relayout();
}

// What comes from a file or the history stands where it stood, on the grid or not.
bool KalvoroViewContainer::KeepsPlaces() const { return mNoSnap || IsLayoutHeld(); }

void KalvoroViewContainer::SetViewPosition(KalvoroViewControl* view, TPoint point, bool relayout) {
    TRect rect = view->GetRect();
    // Moves by the distance to the snapped point and keeps the size. A view at (8, 8) sent to (13,
    // 10) snaps to (12, 8) and so moves by (4, 0).
    rect.Offset((KeepsPlaces() ? point : SnapViewPoint(point)) - rect.GetTopLeft());
    Place(view, rect, relayout);
}

void KalvoroViewContainer::SetViewSize(KalvoroViewControl* view, Size size, bool relayout) {
    TRect rect = view->GetRect();
    rect.SetWidth(size.width);
    rect.SetHeight(size.height);
    Place(view, rect, relayout);
}

void KalvoroViewContainer::SetViewRect(KalvoroViewControl* view, const TRect& rect, bool relayout) {
    TRect snapped = rect;
    // A view that stands off the grid, say at (5, 6), mustn't jump when only its right or bottom
    // edge is dragged.
    const bool moves = rect.GetTopLeft() != view->GetRect().GetTopLeft();  // else only its size changes
    if (moves && !KeepsPlaces()) snapped.Offset(SnapViewPoint(rect.GetTopLeft()) - rect.GetTopLeft());
    Place(view, snapped, relayout);
}

void KalvoroViewContainer::NotifyAutomatedViews() {
    for (KalvoroViewControl* view : mViews) {
        // A view with an index of its own is told itself, and its contents are not visited.
        if (view->HasAutomationIndex())
            view->OnPlaced();
        else if (KalvoroViewContainer* container = view->GetViewContainer())
            container->NotifyAutomatedViews();
    }
}

// Integer division cuts towards zero: 7 becomes 4 and -7 becomes -4, so everything from -3 to 3
// lands on 0.
TPoint KalvoroViewContainer::SnapViewPoint(TPoint point) const { return {point.x / 4 * 4, point.y / 4 * 4}; }

// ---- The container's own size

void KalvoroViewContainer::ResumeLayout(bool relayout) {
    // Suspensions nest, so each call needs its SuspendLayout. Counting down first keeps this one
    // from holding back the layout that follows.
    --mSuspended;
    if (relayout) Relayout();
}

TRect KalvoroViewContainer::GetViewBounds() const {
    TRect bounds;
    for (const KalvoroViewControl* view : mViews)
        if (view->GetModule()) bounds.Unite(view->GetRect());  // wires only lie between the others
    return bounds;
}

// From the inside out. While some have no size yet, what is around them must not move its contents.
void KalvoroViewContainer::LayOutTree() {
    {
        const LayoutSuspension suspended(*this);
        for (KalvoroViewControl* view : mViews)
            if (KalvoroViewContainer* container = view->GetViewContainer()) container->LayOutTree();
    }
    // Stands outside the block, because the container counts as suspended until the guard is gone.
    Relayout();
}

// ---- Moving the selection

bool KalvoroViewContainer::MoveSelection(TPoint delta, bool snap, bool& isStep) {
    if (IsLocked()) return false;
    bool moved = false;
    {
        const LayoutSuspension suspended(*this);
        // Walks a copy, so that changes to mViews during a move can't upset the loop.
        const std::vector<KalvoroViewControl*> views = mViews;
        for (KalvoroViewControl* view : views) {
            // A moved view takes its contents along, so its container isn't entered; otherwise
            // selected views inside would move twice.
            if (view->IsSelected() && view->IsMovable()) {
                const TPoint position = view->GetRect().GetTopLeft() + delta;
                SetViewPosition(view, snap ? SnapViewPoint(position) : position, true);
                moved = true;
                // Adds up over the whole tree: one move in a container that records moves is
                // enough to make a step.
                isStep |= RecordsMoves();
            } else if (KalvoroViewContainer* container = view->GetViewContainer()) {
                moved |= container->MoveSelection(delta, snap, isStep);
            }
        }
    }
    if (moved) Relayout();
    return moved;
}

// ---- The selection

bool KalvoroViewContainer::SelectByRect(const TRect& rect, std::vector<TSModul*>& kept) {
    if (!CanSelectByRect()) return false;
    for (KalvoroViewControl* view : mViews) {
        TSModul* module = view->GetModule();
        // Touched views are selected and the others deselected, except those in kept. A touched
        // module leaves kept, so if the caller passes the same list again with a smaller
        // rectangle, it is deselected like the others.
        if (view->IntersectsRect(rect)) {
            view->Select(true, false);
            std::erase(kept, module);
        } else if (std::find(kept.begin(), kept.end(), module) == kept.end()) {
            view->Select(false, false);
        }
        if (KalvoroViewContainer* container = view->GetViewContainer()) container->SelectByRect(rect, kept);
    }
    return true;
}

int32_t KalvoroViewContainer::FindSelectedViews(KalvoroViewControl*& single, MenuCapabilities& capabilities) {
    int32_t count = 0;
    KalvoroViewControl* found = nullptr;
    for (KalvoroViewControl* view : mViews) {
        if (view->IsSelectable() && view->IsSelected() && !view->IsExcludedFromSelectionMenu()) {
            ++count;
            found = view;
            view->AddMenuCapabilities(capabilities);
        }
        KalvoroViewContainer* container = view->GetViewContainer();
        KalvoroViewControl* below = nullptr;
        // Counts at every depth. One selected view here and one inside make 2, so single becomes
        // null; a lone one deep inside comes up through below.
        if (const int32_t more = container ? container->FindSelectedViews(below, capabilities) : 0) {
            count += more;
            found = below;
        }
    }
    single = count == 1 ? found : nullptr;
    return count;
}

void KalvoroViewContainer::CollectSelectedModules(std::vector<TSModul*>& modules, bool skipLocked) {
    if (skipLocked && IsLocked()) return;
    for (KalvoroViewControl* view : mViews)
        if (view->IsSelectable() && view->IsSelected() && view->GetModule() && !view->GetModule()->IsEnsembleRoot())
            modules.push_back(view->GetModule());
    // Only unselected views are entered, since a selected module already stands for its contents.
    // The modules of this level come before the deeper ones.
    for (KalvoroViewControl* view : mViews) {
        KalvoroViewContainer* container = view->GetViewContainer();
        if (container && view->IsSelectable() && !view->IsSelected())
            container->CollectSelectedModules(modules, skipLocked);
    }
}
