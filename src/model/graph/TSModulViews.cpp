// What the views of a module are told, selection, and where new views go.

#include <algorithm>
#include <span>
#include <vector>

#include "model/DocumentHost.h"
#include "model/RefreshFlags.h"
#include "model/graph/ModulCommands.h"
#include "model/graph/ShowInVisibleViewsCommand.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/BoxLayout.h"
#include "model/records/ControlRect.h"
#include "model/records/CtrlViewDataCommands.h"
#include "model/records/MacroData.h"
#include "model/records/ModViewData.h"

// Null if there is no structure view or it is of another kind, so callers must test the result.
ModViewWithStructureData* TSModul::GetStructViewData() const {
    return dynamic_cast<ModViewWithStructureData*>(mpStructView);
}

void TSModul::RefreshPanelViews(uint32_t flags) {
    if (!mpCtrlData) return;
    mpCtrlData->GetViewData(1)->Update(flags);
    // Instruments are only shown on panel 1, a rule that SetPanelVisible and PlaceNewView keep
    // too.
    if (mType != ModuleType::kInstrument) mpCtrlData->GetViewData(2)->Update(flags);
}

void TSModul::RefreshStructView(uint32_t flags) {
    if (mpStructView) mpStructView->UpdateView(flags);
}

void TSModul::RedrawViews() {
    RefreshStructView(kRefreshAllAndLayout);
    RefreshPanelViews(kRefreshAllAndLayout);
}

void TSModul::ResetPanelViews() {
    RefreshPanelViews(kRefreshAllAndLayout);
    // Nested instruments are skipped with all that is in them, but the call may start at one.
    for (int32_t i = 0; i < mNumChildren; ++i)
        if (mppChild[i]->mType != ModuleType::kInstrument) mppChild[i]->ResetPanelViews();
}

void TSModul::ShowInParentViews() {
    if (mpCtrlData) mpCtrlData->ShowInParentPanels();
    if (mpStructView) mpStructView->ShowInParent();
}

void TSModul::HideInParentViews() {
    if (mpCtrlData) mpCtrlData->DestroyViews();
    if (mpStructView) mpStructView->DestroyBox();
}

bool TSModul::IsShownOnPanel(int32_t panel) const { return mpCtrlData && mpCtrlData->GetViewData(panel)->IsVisible(); }

void TSModul::SetPanelVisible(int32_t mask, bool on) {
    if (!mpCtrlData) return;
    // Bit 1 stands for panel 1 and bit 2 for panel 2, so a mask of 3 sets both.
    if (mask & 1) mpCtrlData->GetViewData(1)->SetVisible(on);
    if ((mask & 2) && mType != ModuleType::kInstrument) mpCtrlData->GetViewData(2)->SetVisible(on);
}

void TSModul::RefreshProperties() { mpEnsemble->mApp->RefreshProperties(this); }
void TSModul::OpenProperties() { mpEnsemble->mApp->OpenProperties(this); }

void TSModul::OpenStructureWindow(void* window) {
    // The search starts with the module itself and climbs to the nearest one that has a structure
    // to show; without one, nothing opens.
    TSModul* holder = this;
    while (holder && !holder->IsStructureHolder() && !holder->IsCoreCell()) holder = holder->mpParent;
    if (holder) mpEnsemble->mApp->OpenStructureWindow(holder, window);
}

void TSModul::NotifySampleMapEdited() {
    if (mpSampleMap) mpEnsemble->mApp->QueueMapEntryForEditor(mpCurEntry);
}

void TSModul::SetProtectedTree(bool on) {
    if (mType == ModuleType::kInstrument) {
        if (on)
            mpInstr->SetProtected(true);
        else
            ResetPanelViews();
    }
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->SetProtectedTree(on);
}

bool TSModul::HasControlOnPanel(int32_t panel) const {
    if (!mpCtrlData || mType == ModuleType::kInstrument) return false;
    if (!IsMacro()) return IsShownOnPanel(panel);
    // A macro counts by its contents, whatever its own visibility. Instruments answer false, so a
    // macro that holds nothing but an instrument has no control here.
    return std::any_of(mppChild, mppChild + mNumChildren,
                       [=](const TSModul* child) { return child->HasControlOnPanel(panel); });
}

// ---- Selection

static void HighlightWires(const TSModul& module, bool on) {
    for (int32_t i = 0; i < module.mNumInPorts; ++i)
        if (module.mppInPort[i]->mpWire) module.mppInPort[i]->mpWire->SetHighlight(on);
    for (int32_t i = 0; i < module.mNumOutPorts; ++i)
        for (int32_t w = 0; w < module.mppOutPort[i]->mNumWires; ++w)
            module.mppOutPort[i]->mppWire[w]->SetHighlight(on);
}

void TSModul::Select() {
    if (!mSelected) {
        mSelected = true;
        if (mpStructView) mpStructView->RaiseView();
        RefreshStructView(kRefreshSelection);
        RefreshPanelViews(kRefreshSelection);
        mpEnsemble->mApp->SetCurrentInstrument(mpInstr);
        mpEnsemble->mApp->OnSelectionChanged(this);
    }
    // Done even if the module was selected already: deselecting a neighbour darkens the wire they
    // share, and selecting this one again lights it.
    HighlightWires(*this, true);
}

void TSModul::SelectAlone() {
    // This reaches the module itself too, so if it was selected already its views and the host
    // hear of two changes.
    mpEnsemble->mRoot->DeselectTree();
    Select();
}

void TSModul::Deselect() {
    if (mSelected) {
        mSelected = false;
        RefreshStructView(kRefreshSelection);
        RefreshPanelViews(kRefreshSelection);
        mpEnsemble->mApp->OnSelectionChanged(this);
    }
    HighlightWires(*this, false);
}

void TSModul::DeselectChildren() {
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->DeselectTree();
}

void TSModul::DeselectTree() {
    Deselect();
    DeselectChildren();
}

// ---- New modules

constexpr int32_t kRowOfNewViews = 640;  // pixels, unless the structure or panel is wider already

static void PlaceNewBox(TSModul& module, int32_t kind) {
    TPoint place = {8, 8};
    const ModViewWithStructureData* holder = module.mpParent->GetStructViewData();
    // Without a structure view in the holder the corner {8, 8} stays in force.
    if (kind == TSModul::kAtInsertPoint && holder) place = holder->GetInsertPoint();
    const bool standsInColumn = kind == TSModul::kAmongOutputs || kind == TSModul::kAmongInputs;
    if (standsInColumn) place = {kind == TSModul::kAmongOutputs ? 200 : 20, 60};
    TRect box = GetBoxRect(module);
    box.Offset(place - box.GetTopLeft());

    // Where the user has pointed at free ground it stays, however close its neighbours are.
    const std::vector<TRect> taken = GetSiblingBoxRects(module);
    // Only the point itself is tested, not the whole box, so a new box may overlap a neighbour to
    // its right or below.
    if (kind != TSModul::kAtInsertPoint || std::ranges::any_of(taken, [&](TRect r) { return r.Contains(place); }))
        box.Offset(FindFreePlace(box, taken, standsInColumn ? box.right : place.x + kRowOfNewViews) - place);
    module.mpStructView->SetRect(box, true);
}

// They keep their places to each other, and cover none of the other controls.
static void PlaceOnPanel(std::span<TSModul* const> modules, int32_t panel) {
    if (modules.empty()) return;
    // All modules must have the same parent and be either all instruments or all controls, since
    // the first one speaks for the rest.
    const TSModul& structure = *modules.front()->mpParent;
    const bool isInstrument = modules.front()->mType == ModuleType::kInstrument;  // those stand on the ensemble's panel
    std::vector<TRect> taken;
    TRect all, wanted;
    for (TSModul* const sibling : std::span(structure.mppChild, structure.mNumChildren)) {
        // The modules to be placed may be in the child array already, and must not count as
        // obstacles to themselves.
        if (std::ranges::count(modules, sibling) || !sibling->IsShownOnPanel(panel)) continue;
        if ((sibling->mType == ModuleType::kInstrument) != isInstrument) continue;
        taken.push_back(GetControlRect(*sibling, panel));
        all.Unite(taken.back());
    }
    // A window has moved the others to its margins, and would move them again for one that stands further out.
    TPoint origin =
        structure.mpCtrlData ? structure.mpCtrlData->GetViewData(panel)->GetMargins().GetTopLeft() : TPoint{};
    // Each axis takes the larger value: margins at {10, 10} and neighbours that begin at {40, 5}
    // give {40, 10}.
    if (!taken.empty()) origin = {std::max(origin.x, all.left), std::max(origin.y, all.top)};
    // The modules are moved as one block, the union of their rectangles.
    for (const TSModul* module : modules) wanted.Unite(GetControlRect(*module, panel));
    const TPoint before = wanted.GetTopLeft();
    wanted.Offset(origin - before);
    // Measured from where the block stood before. If it was at {30, 20} and finds room at {100,
    // 60}, the shift is {70, 40}, and a control at {50, 20} goes to {120, 60}.
    const TPoint shift = FindFreePlace(wanted, taken, std::max(kRowOfNewViews, all.right)) - before;
    for (const TSModul* module : modules) {
        CtrlViewData& record = *module->mpCtrlData->GetViewData(panel);
        record.SetPosition(record.mRect.GetTopLeft() + shift, false);
    }
}

void TSModul::PlaceNewView(int32_t kind) {
    if (!mpStructView || !mpParent) return;
    PlaceNewBox(*this, kind);
    // Modules in the input and output columns get a structure box only.
    if (kind == kAmongOutputs || kind == kAmongInputs) return;

    const int32_t view = mpDescriptor->mPanelViewKind;
    if (!mpCtrlData || view == kNoPanelView || (view == kInstrumentView && mpEnsemble->IsAutomaticLayout())) return;
    ICtrlData* const above = mpParent->mpCtrlData;
    // A negative x means that the panel has no insert point; the module then looks for a free
    // place like the others.
    const bool isClicked = kind == kAtPanelPoint && above && above->mInsertPoint.x >= 0;
    TSModul* const self = this;
    // PlaceOnPanel finds the neighbours through mpParent, so this works before the module is in
    // the child array.
    for (int32_t panel = 1; panel <= (view == kInstrumentView ? 1 : 2); ++panel) {
        if (isClicked)
            mpCtrlData->GetViewData(panel)->SetPosition(above->mInsertPoint, false);
        else
            PlaceOnPanel({&self, 1}, panel);
    }
}

// Places the children from index first to the end, which must already be in the array; first may
// equal mNumChildren, and then nothing moves.
void TSModul::PlaceNewControls(int32_t first) {
    for (const int32_t panel : {1, 2}) {
        std::vector<TSModul*> controls, instruments;
        for (TSModul* const child : std::span(mppChild + first, mppChild + mNumChildren))
            if (child->IsShownOnPanel(panel))
                (child->mType == ModuleType::kInstrument ? instruments : controls).push_back(child);
        PlaceOnPanel(controls, panel);
        // With automatic layout, instruments are not positioned here.
        if (panel == 1 && !mpEnsemble->IsAutomaticLayout()) PlaceOnPanel(instruments, panel);
    }
}

void TSModul::DeleteWithViews(TSModul* child) {
    // The views are removed first, while the child still has its place in the tree.
    if (child->mType != ModuleType::kVoiceSpreader)
        RunCommand(std::make_unique<RemoveFromVisibleViewsCommand>(child), nullptr);
    ModulDeleteCommand::doDelete(mpEnsemble, child, false);
}

void TSModul::SetControlVisibility(bool visible, int32_t mask, bool skipInstruments) {
    // skipInstruments leaves out nested instruments with their contents. Without it the walk goes
    // through them, but an instrument's own visibility stays as it is.
    for (int32_t i = 0; i < mNumChildren; ++i)
        if (!skipInstruments || mppChild[i]->mType != ModuleType::kInstrument)
            mppChild[i]->SetControlVisibility(visible, mask, skipInstruments);
    // Each module gets a command of its own, children before their holder.
    if (mpCtrlData && mType != ModuleType::kInstrument)
        mpEnsemble->mCommandManager->Execute(new CtrlViewDataVisibleCmd(this, mask, visible));
}
