/*
 * Runs the window onto the inside of one structure holder: band selection, clicks on the
 * background, drops and repainting. What a view asks for in the middle of an event is only noted,
 * in mDoomedWires, mpStructureToOpen or mDeleteRequested. HandleEvent lets the base class and the
 * drag handlers finish first and then calls ServeRequests, which carries the notes out. RemoveView
 * and Clear drop notes that concern what is leaving, so no request outlives its view. Hovering and
 * dropping both go through Accepts and so apply the same test.
 */
#include "views/structure/StructView.h"

#include <algorithm>
#include <utility>

#include "engine/AudioEngine.h"
#include "model/DocumentHost.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/ModViewData.h"
#include "tools/Scopes.h"
#include "views/FileKinds.h"
#include "views/ViewHost.h"
#include "views/structure/DragDropWireData.h"
#include "views/structure/PortView.h"
#include "views/structure/WireView.h"

using namespace ZA::UIA;

StructView::StructView(void* window) : mWindow(window) {
    constexpr uint32_t kStructureGround = 0xFF3C464C;
    SetBackgroundColour(kStructureGround);
    SetTrackColour(kStructureGround);
    SetRedrawMode(ZA::PVX::kDrawAll);
}

// Without this the module's view data would keep pointing at a dead window.
StructView::~StructView() { Clear(); }

// ---- What is shown

void StructView::SetModule(TSModul* module) {
    // Null is ignored, so a window is emptied through Clear and not by passing no module. Setting
    // the same module again changes nothing.
    if (!module || module == mpModule || !module->IsStructureHolder()) return;
    const CountScope changing(mNesting);
    WindowViewImpl::SetModule(module);
    module->GetStructViewData()->AttachStructureView(this);
    FitContent();
}

// Pending wire deletions are forgotten here, not carried out: the wires stay in the document.
void StructView::Clear() {
    mDoomedWires.clear();
    mpStructureToOpen = nullptr;
    // Reached through mpModule, so this comes before the base class clears its own state.
    if (mpModule) mpModule->GetStructViewData()->mpStructView = nullptr;
    InvalidateAll();
    WindowViewImpl::Clear();
}

StructureProxy StructView::GetProxy() const { return mpModule ? StructureProxy(mpModule) : StructureProxy(); }
std::string StructView::GetTitle() const { return mpModule ? mpModule->mName.Text() + " - Structure" : ""; }
bool StructView::IsEditable() const { return mpModule && !mpModule->mpEnsemble->IsProtected(); }

// Refers into the module's view data, so the shift isn't lost with the window. Needs a module.
TPoint& StructView::GetContentShift() const { return mpModule->GetStructViewData()->mContentShift; }

void StructView::RemoveView(KalvoroViewControl* view, bool relayout) {
    // Keeps the rule that a doomed wire has its view here. The test reads through each pointer, so
    // a wire must still be alive when its view is removed.
    std::erase_if(mDoomedWires, [&](const Wire* wire) { return wire->mpView == view || !wire->mpView; });
    // For a wire's view GetModule is null, which can only match an empty request.
    if (view->GetModule() == mpStructureToOpen) mpStructureToOpen = nullptr;
    WindowViewImpl::RemoveView(view, relayout);
}

// Gathering hundreds of small areas costs more than painting everything.
void StructView::InvalidateRegion(const ZA::GP::Region& region) {
    constexpr int32_t kMostMarks = 48;
    // With a limit of 48, the 49th call since the last GetUpdateRegion gives up on single areas.
    // Once mWholeFormDirty is set, further regions aren't gathered.
    if (++mNumMarks > kMostMarks) InvalidateAll();
    if (!mWholeFormDirty) WindowViewImpl::InvalidateRegion(region);
}

bool StructView::GetUpdateRegion(ZA::GP::Region& region, int32_t ignored) {
    mNumMarks = 0;
    return WindowViewImpl::GetUpdateRegion(region, ignored);
}

// ---- Selecting and moving

bool StructView::SelectByRect(const TRect& rect, std::vector<TSModul*>& kept) {
    // The boxes come first, since the wires below go by which boxes are selected.
    WindowViewImpl::SelectByRect(rect, kept);
    // Who catches boxes means them with their wires, not those that cross the band on their way past.
    const bool hasBox = std::ranges::any_of(
        mViews, [&](const KalvoroViewControl* view) { return view->GetModule() && view->IntersectsRect(rect); });
    // A band over one box and three passing wires lights only wires with a selected box at either
    // end. A band that touches no box also takes the wires whose line it crosses. Nothing is
    // selected exclusively here, or each wire would undo the choice before it.
    for (KalvoroViewControl* view : mViews)
        if (auto* wire = view->GetModule() ? nullptr : static_cast<WireView*>(view))
            wire->Select(wire->HasSelectedBox() || (!hasBox && wire->IntersectsRect(rect)), false);
    return true;
}

// ---- The mouse on the background

void StructView::SetInsertPoint(TPoint point) { mpModule->GetStructViewData()->SetInsertPoint(SnapViewPoint(point)); }

void StructView::OnRightDown(const MouseButtonEventData& mouse) { SetInsertPoint({mouse.x, mouse.y}); }

void StructView::OnLeftDown(const MouseButtonEventData& mouse) {
    SetInsertPoint({mouse.x, mouse.y});
    if ((mouse.modifiers & kAlt) && mpModule->mpEnsemble->mAudioEngine->mProfiling) GetViewHost().ToggleRelativeLoad();
    mpModule->mpEnsemble->mApp->SelectModule(mpModule, false);
}

bool StructView::OnDoubleClick(const MouseButtonEventData& mouse) {
    // A double click leads one level outwards. The root has no level above it, so it shows the
    // panel instead.
    if (mpModule->IsEnsembleRoot())
        GetViewHost().ShowEnsemblePanel();
    else
        OpenParent(mouse.modifiers & kAlt);
    return true;
}

// ---- Requests

void StructView::OpenParent(bool inNewWindow) {
    mpModule->SelectAlone();  // so that the user sees where the way came from
    RequestOpenStructure(mpModule->mpParent, inNewWindow);
}

void StructView::RequestOpenStructure(TSModul* module, bool inNewWindow) {
    // There is one slot: a second request before the next ServeRequests replaces the first, and
    // null means no request.
    mpStructureToOpen = module;
    mOpensNewWindow = inNewWindow;
}

void StructView::RequestWireDeletion(Wire* wire) {
    // Null comes from an input without a wire. A duplicate would have the same wire deleted twice.
    if (wire && std::ranges::find(mDoomedWires, wire) == mDoomedWires.end()) mDoomedWires.push_back(wire);
}

void StructView::ServeRequests() {
    // Each request leaves its slot before it is carried out, so a nested call doesn't repeat it.
    // Opening may replace what this window shows, which is why mpModule is tested again below.
    if (TSModul* module = std::exchange(mpStructureToOpen, nullptr))
        module->OpenStructureWindow(mOpensNewWindow ? kNewStructureWindow : mWindow);
    // Deleting a wire can come back through RemoveView, which edits this list. So the wire is
    // popped first and no iterator is held across the call.
    while (!mDoomedWires.empty()) {
        Wire* wire = mDoomedWires.back();
        mDoomedWires.pop_back();
        DeleteWire(*wire);
    }
    if (std::exchange(mDeleteRequested, false) && mpModule) DeleteSelection(*mpModule);
}

bool StructView::HandleEvent(int event, void* data) {
    // The timer catches a drag that ended without kDragFinished arriving here.
    if (event == kDragFinished || (event == kTimer && !IsDragActive())) HideWireLine();
    if (event == kTimer && mpModule && mpModule->mpEnsemble->mAudioEngine->mProfiling) mpModule->UpdateCpuUsage(true);
    bool handled = WindowViewImpl::HandleEvent(event, data);
    // Only what the base class left unhandled counts as a drag over the background.
    if (!handled && event == kDragOver) handled = OnDragOver(*static_cast<DragEventData*>(data));
    if (!handled && event == kDrop) handled = OnDrop(*static_cast<const DragEventData*>(data));
    // Comes last, and for handled events too, because the views' own handlers are what leaves
    // requests.
    ServeRequests();
    return handled;
}

// ---- Drag and drop

std::vector<ZA::GP::FileName> StructView::GetDroppedFiles(const DragEventData& drag) const {
    std::vector<ZA::GP::FileName> files;
    if (drag.type != DragDropData::kFileNames) return files;
    // Instruments are taken at every level, macros and core cells only below the ensemble's root.
    std::vector<ZA::GP::FileKind*> kinds = {GetProgramFileKind(kInstrumentKind)};
    if (!mpModule->IsEnsembleRoot())
        kinds.insert(kinds.end(), {GetProgramFileKind(kMacroKind), GetProgramFileKind(kCoreCellKind)});
    const auto& dropped = *static_cast<const DragDropFileNameData*>(drag.payload);
    ZA::GP::FileName file;
    for (int32_t position = 0; dropped.NextOfAnyKind(kinds, position, file);) files.push_back(file);
    return files;
}

bool StructView::Accepts(const DragEventData& drag) const {
    if (!IsEditable()) return false;
    if (drag.type == GetModuleDragType()) return !mpModule->IsEnsembleRoot();
    return drag.type == GetWireDragType() || !GetDroppedFiles(drag).empty();
}

bool StructView::OnDragOver(DragEventData& drag) {
    if (!Accepts(drag)) return false;
    const TPoint point = TPoint{drag.x, drag.y} - GetScrollPosition();
    if (const PortView* dragged = DragDropWireData::GetSource(drag))
        ShowWireLine(dragged->GetConnectionPoint(), point);
    else
        SetInsertPoint(point);
    drag.target = this;
    return true;
}

bool StructView::OnDrop(const DragEventData& drag) {
    if (!Accepts(drag)) return false;
    if (const PortView* dragged = DragDropWireData::GetSource(drag)) {
        // A wire end dropped on the background pulls the wire off if it was dragged from an input.
        // From an output nothing happens.
        if (const TInPort* input = dragged->GetInPort()) RequestWireDeletion(input->mpWire);
        return true;
    }
    RunGroup(*mpModule->mpEnsemble->mCommandManager, "", [&] {
        if (drag.type == GetModuleDragType())
            for (const int32_t command : static_cast<const DragDropModuleData*>(drag.payload)->commands)
                GetViewHost().InsertModule(command, mpModule, ViewHost::kInStructure);
        // The list is empty for a module drag, so only one of the two loops has work.
        for (const ZA::GP::FileName& file : GetDroppedFiles(drag))
            GetViewHost().OpenIntoStructure(file, mpModule, ViewHost::kInStructure);
    });
    return true;
}
