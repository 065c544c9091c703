// The board under mouse and keys.
#include <algorithm>
#include <utility>

#include "pvx/base/Clipping.h"
#include "pvx/forms/FormContainer.h"
#include "sde/EditorCommand.h"
#include "sde/ModuleControl_SDE.h"
#include "sde/PinControl_SDE.h"
#include "sde/StructureEditorForm.h"
#include "uia/DragDrop.h"
#include "uia/Keys.h"
#include "views/base/DocumentLook.h"

namespace ZA::SDE {

// Widgets that handle a press only leave a request in mRequest; it runs here, after the dispatch,
// so a menu or a change of structure never happens in the middle of a widget's own handler. The
// request is taken out of the field before it is called, because an open menu lets further events
// in here and they must not run it again. The layout comes last, so it sees what the request has
// changed.
bool StructureEditorForm::HandleEvent(int event, void* data) {
    const bool handled = mStructure && DispatchEvent(event, data);
    FollowSelection();
    if (event == UIA::kMouseButton && mRequest) std::exchange(mRequest, nullptr)();
    UpdateLayout();
    return handled;
}

// A case that breaks goes on to the scrolling base class, a case that returns does not. The mouse
// and drag methods call the base themselves, at the point where the widgets should get their turn.
bool StructureEditorForm::DispatchEvent(int event, void* data) {
    switch (event) {
        case UIA::kMouseButton: return OnMouseButton(*static_cast<UIA::MouseButtonEventData*>(data));
        case UIA::kMouseMove: return OnMouseMove(*static_cast<UIA::MouseEventData*>(data));
        case UIA::kKeyDown: return OnKey(static_cast<UIA::KeyEventData*>(data)->key);
        case UIA::kCommand: return RunCommand(static_cast<UIA::CommandEventData*>(data)->command);
        case UIA::kUpdateMenuItem: return UpdateMenuItem(*static_cast<UIA::MenuItemEventData*>(data));
        case UIA::kDragOver: return OnDragOver(*static_cast<UIA::DragEventData*>(data));
        case UIA::kDrop: return OnDrop(*static_cast<UIA::DragEventData*>(data));
        case UIA::kTimer:
            if (mInsertPosTicks > 0) --mInsertPosTicks;
            // A connection drag holds no capture, so each tick checks whether the drag is still
            // going on and takes the drawn wire away if it is not.
            if (mGesture == kConnectionDrag && !UIA::IsDragActive()) EndGesture();
            break;
        case UIA::kDragFinished:
            if (mGesture == kConnectionDrag) EndGesture();
            return false;
        case PVX::kFocusWithdrawn:
            ScrollableForm::HandleEvent(event, data);
            // A module drag that loses the mouse is not taken back: EndGesture still moves the
            // selection by the offset reached so far.
            EndGesture();
            return true;
        case PVX::kHintQuery:
            // Debug mode asks for hints even when they are switched off, since the wires answer
            // them with values. No hint is asked for during a gesture.
            if (mGesture != kIdle || (!HintsEnabled() && !IsInDebugMode())) return false;
            break;
        case UIA::kMouseWheel:
        case UIA::kMouseLeave: break;
        default: return false;
    }
    return ScrollableForm::HandleEvent(event, data);
}

// ---- The mouse

bool StructureEditorForm::OnMouseButton(UIA::MouseButtonEventData& mouse) {
    // While a gesture runs, other buttons and repeated presses are swallowed, so nothing can start
    // a second one. Letting go of the left button is what ends it.
    if (mGesture != kIdle) {
        if (mouse.button == UIA::kLeftButton && mouse.action == UIA::kRelease) EndGesture();
        return true;
    }
    if (ScrollableForm::HandleEvent(UIA::kMouseButton, &mouse)) return true;
    if (mouse.action == UIA::kRelease || mouse.button == UIA::kMiddleButton) return false;
    UIA::PressFirst(mouse);  // it may begin a rubber band
    // Gesture points are kept without the scroll offset, so it is subtracted here and added again
    // in Paint.
    ClickBoard(TPoint{mouse.x, mouse.y} - GetScrollPosition(), mouse);
    return true;
}

// With Shift or Ctrl the selection stays, so that a band can add to it. Releases were filtered out
// by OnMouseButton, so what remains after the right button and the press is a double click, which
// leads up to the structure around this one.
void StructureEditorForm::ClickBoard(TPoint point, const UIA::MouseButtonEventData& mouse) {
    SetInsertPosition(ToBoard(point));
    if (!(mouse.modifiers & (UIA::kShift | UIA::kCtrl))) {
        mStructure.ClearSelection();
        ShowProperties(mStructure.GetOwnerProperties(), false);
    }
    if (mouse.button == UIA::kRightButton) {
        OpenBoardMenu(point);
    } else if (mouse.action == UIA::kPress) {
        BeginBand(point);
    } else if (mStructure.HasOwnerModule()) {
        OpenStructure(mStructure.GetOwnerModule().GetStructure(), mouse.modifiers & UIA::kAlt);
    }
}

void StructureEditorForm::SetInsertPosition(TPoint position) {
    constexpr int32_t kTicks = 100;
    mInsertPos = position;
    // Each timer event takes one tick off, so the position counts for 100 ticks unless it is set
    // anew.
    mInsertPosTicks = kTicks;
}

bool StructureEditorForm::OnMouseMove(UIA::MouseEventData& mouse) {
    if (mGesture == kIdle && ScrollableForm::HandleEvent(UIA::kMouseMove, &mouse)) return true;
    if (mGesture == kIdle) return false;  // else a widget has just begun a drag
    mGestureEnd = TPoint{mouse.x, mouse.y} - GetScrollPosition();
    if (mGesture == kRubberBand) StretchBand();
    if (mGesture == kModuleDrag) {
        // Both ends are snapped before they are subtracted. The offset therefore changes only when
        // the pointer's snapped place does, and only then is a new layout requested.
        const TPoint offset = Snap(mGestureEnd) - Snap(mGestureStart);
        if (std::exchange(mSelectionOffset, offset) != offset) RequestLayout();
    }
    return true;
}

void StructureEditorForm::BeginGesture(Gesture gesture, TPoint point) {
    GetHost()->SetCaptureForm(this);
    mGesture = gesture;
    mGestureStart = mGestureEnd = point;
}

void StructureEditorForm::BeginModuleDrag(TPoint point) {
    if (IsEditable()) BeginGesture(kModuleDrag, point);
}

// Remembers the state before the band, which StretchBand needs on each move: the modules selected
// now, and whether the pressed wire was selected before the click changed it.
void StructureEditorForm::BeginBand(TPoint point, const SDI::Connection& pressed, bool wasSelected) {
    const std::vector<SDI::Module> selected = GetSelectedModules();
    mKeptSelection = {selected.begin(), selected.end()};
    mPressedWire = pressed;
    mWasWireSelected = wasSelected;
    BeginGesture(kRubberBand, point);
}

void StructureEditorForm::EndGesture() {
    // The gesture is idle before anything else happens, so a nested call, such as one from a
    // withdrawn focus, returns at once and the move is not made twice.
    const Gesture ended = std::exchange(mGesture, kIdle);
    if (ended == kIdle) return;
    InvalidateAll();
    // OnDragOver sets the connection drag directly and never takes the capture, so there is none
    // to give back.
    if (ended != kConnectionDrag && GetHost()) GetHost()->ReleaseCaptureForm();
    if (ended == kModuleDrag) MoveSelection(std::exchange(mSelectionOffset, {}));
}

TRect StructureEditorForm::GetBand() const {
    return {std::min(mGestureStart.x, mGestureEnd.x), std::min(mGestureStart.y, mGestureEnd.y),
            std::max(mGestureStart.x, mGestureEnd.x), std::max(mGestureStart.y, mGestureEnd.y)};
}

void StructureEditorForm::StretchBand() {
    // Until the press counts as a drag it is still a click, and what the click selected stays.
    if (!UIA::IsPressDragged()) return;
    InvalidateAll();
    if (mPressedWire) mPressedWire.SetSelected(mWasWireSelected);
    for (const auto& [module, widget] : mModules) {
        const bool isCovered = widget->GetRect().Intersects(GetBand());
        // A module the band has touched loses its earlier selection for good. If it was selected
        // before, it goes dark as soon as the band shrinks away from it, while modules never
        // touched keep their state.
        if (isCovered) mKeptSelection.erase(module);
        module.SetSelected(isCovered || mKeptSelection.contains(module));
    }
}

// A move that leaves everything in its place is no step: it would cost what can be redone.
void StructureEditorForm::MoveSelection(TPoint by) {
    // Requested before the early return: a drag that comes to nothing must still put the boxes
    // back where they were.
    RequestLayout();
    const auto moves = [by](const SDI::Module& module) {
        // Pins move only up and down. With nothing but pins selected, a step of {kGrid, 0} moves
        // nothing and leaves no undo step.
        return by.y != 0 || (by.x != 0 && module.GetPinRole() == SD::kOrdinary);
    };
    if (!mStructure || std::ranges::none_of(GetSelectedModules(), moves)) return;
    RunGesture("Move Modules", [&] {
        // The offset stands at the wanted move while the positions are written. An arrow key can
        // arrive during a module drag, so the drag's own offset is put back afterwards; after a
        // finished drag it is already zero.
        const TPoint dragged = std::exchange(mSelectionOffset, by);
        WritePositions();
        SortPins();
        mSelectionOffset = dragged;
        return true;
    });
}

void StructureEditorForm::DeleteSelection(const char* name) {
    RunGesture(name, [&] {
        mStructure.DeleteSelected();
        return true;
    });
}

void StructureEditorForm::RequestOpenStructure(const SDI::Structure& structure) {
    // The lambda copies the structure, because the caller's reference may be gone when HandleEvent
    // runs it. A null or locked structure leaves mRequest as it was.
    if (structure && !structure.IsLocked()) mRequest = [=, this] { OpenStructure(structure, false); };
}

void StructureEditorForm::RequestSelectionMenu() {
    mRequest = [this] { OpenSelectionMenu(); };
}

void StructureEditorForm::RequestPinMenu(const ConnectionEnds& pin) {
    mRequest = [=, this] { OpenPinMenu(pin); };
}

// ---- The keys

bool StructureEditorForm::OnKey(uint32_t key) {
    if (key == UIA::kKeyDelete) return RunCommand(EditorCommand::kDelete);
    const int32_t step = key & UIA::kCtrl ? 10 * kGrid : kGrid;
    // The modifiers share the value with the key code and are masked off here, so Ctrl with an
    // arrow still finds its case and goes ten grid steps. Delete is compared unmasked above, so
    // with Ctrl it is not taken.
    switch (key & 0xffff) {
        case UIA::kKeyArrowUp: MoveSelection({0, -step}); return true;
        case UIA::kKeyArrowDown: MoveSelection({0, step}); return true;
        case UIA::kKeyArrowLeft: MoveSelection({-step, 0}); return true;
        case UIA::kKeyArrowRight: MoveSelection({step, 0}); return true;
        default: return false;
    }
}

// ---- Dragged wires and files

static std::vector<GP::FileName> GetDraggedMacros(const UIA::DragEventData& drag) {
    std::vector<GP::FileName> files;
    // An empty result also means that the drag carries something other than files; OnDragOver then
    // tries it as a wire.
    if (drag.type != UIA::DragDropData::kFileNames) return files;
    const auto& dragged = *static_cast<const UIA::DragDropFileNameData*>(drag.payload);
    GP::FileName file;
    for (int32_t position = 0; dragged.NextOfKind(GetCoreMacroKind(), position, file);) files.push_back(file);
    return files;
}

bool StructureEditorForm::OnDragOver(UIA::DragEventData& drag) {
    if (!IsEditable()) return false;
    const TPoint point = TPoint{drag.x, drag.y} - GetScrollPosition();
    if (!GetDraggedMacros(drag).empty()) {
        mDropPos = ToBoard(point);
        drag.target = this;
        return true;
    }
    const ConnectionEnds* dragged = ConnectionDragData::From(drag);
    const ModuleControl_SDE* source = dragged ? FindWidget(dragged->GetModule()) : nullptr;
    if (!source) return false;
    // The widgets are asked first. If a pin accepts the wire it has made itself the target, and
    // the line then ends at that pin's anchor instead of at the pointer.
    const bool isOverModule = ScrollableForm::HandleEvent(UIA::kDragOver, &drag);
    const auto* pin = dynamic_cast<const PinControl_SDE*>(drag.target);
    mGesture = kConnectionDrag;
    mGestureStart = source->GetAnchor(*dragged);
    mGestureEnd = pin ? FindWidget(pin->GetEnds().GetModule())->GetAnchor(pin->GetEnds()) : point;
    InvalidateAll();
    // Over the bare board only a wire already attached to an input is accepted, because dropping
    // it there removes that connection.
    if (!isOverModule && dragged->input.IsConnected()) drag.target = this;
    return true;
}

bool StructureEditorForm::OnDrop(const UIA::DragEventData& drag) {
    if (const ConnectionEnds* dragged = ConnectionDragData::From(drag)) {
        const SDI::Connection connection = dragged->input.GetConnection();
        // A null connection is refused before RunGesture, so it leaves no step. The comma makes
        // the lambda return true after the removal.
        return connection && RunGesture("Remove Connection", [&] { return connection.Remove(), true; });
    }
    InsertMacroFiles(GetDraggedMacros(drag), mDropPos);
    return true;
}

// Band and wire are part of the picture, so nothing flickers under them.
bool StructureEditorForm::Paint(UIA::Picture& picture, const GP::Region& region) {
    constexpr uint32_t kDraggedWireColour = 0xFF00FFFF;
    const bool painted = ScrollableForm::Paint(picture, region);
    if (mGesture != kRubberBand && mGesture != kConnectionDrag) return painted;
    region.ForEachRect([&](const TRect& rect) {
        const UIA::PictureDrawState state(picture);
        // The line is clipped to the part being repainted and to the view. The draw state is
        // scoped to one rectangle, so neither the clip nor the shifted origin carries over to the
        // next.
        PVX::NarrowClip(picture, PVX::GetIntersection(rect, GetViewRect()));
        picture.SetOrigin(picture.origin + GetScrollPosition());
        if (mGesture == kRubberBand)
            DrawRubberBand(picture, GetBand());
        else
            picture.DrawLine(mGestureStart.x, mGestureStart.y, mGestureEnd.x, mGestureEnd.y, kDraggedWireColour);
    });
    return painted;
}

}  // namespace ZA::SDE
