// The widgets of the board, and where they stand.
#include "sde/StructureEditorForm.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/bridge/UndoManager.h"
#include "core/model/Messages.h"
#include "pvx/forms/FormContainer.h"
#include "pvx/forms/ManagerContainer.h"
#include "sde/ModuleControl_SDE.h"
#include "sde/WireControl_SDE.h"

namespace ZA::SDE {

constexpr int32_t kFormMargin = 4;    // around the three areas, and beside the pins in their columns
constexpr int32_t kBoardMargin = 12;  // of the board's area around its rectangle
constexpr int32_t kNarrowestPin = 40;

// Clearing the two low bits rounds down below zero too: -5 becomes -8, whereas Snap, which
// divides, makes it -4. RaiseToGrid turns 5 into 8 and leaves 4 alone.
static int32_t LowerToGrid(int32_t value) { return value & ~3; }
static int32_t RaiseToGrid(int32_t value) { return LowerToGrid(value + 3); }

StructureEditorForm::StructureEditorForm() { SetRedrawMode(PVX::kDrawAll); }

StructureEditorForm::~StructureEditorForm() { Detach(); }

UIA::WindowBase* StructureEditorForm::GetOwnerWindow() {
    PVX::ManagerContainer* container = GetHost() ? GetHost()->GetManagerContainer() : nullptr;
    return container ? container->GetWindow() : nullptr;
}

// ---- What is shown

void StructureEditorForm::SetStructure(const SDI::Instrument& instrument, const SDI::Structure& structure) {
    // The former structure's widgets must be gone before the ids start again, since DeleteControl
    // finds them by id.
    Detach();
    mInstrument = instrument;
    mStructure = structure;
    mNextControlId = kBeforeFirstWidget;
    for (const SD::PinRole area : {SD::kInputPin, SD::kOrdinary, SD::kOutputPin})
        for (const SDI::Module& module : structure.GetModules(area)) AddWidget(module);
    for (const SDI::Connection& connection : structure.GetConnections()) AddWidget(connection);
    SetScrollPosition(0, 0);
    // UpdateLayout returns at once unless a layout has been requested.
    RequestLayout();
    UpdateLayout();
    // The request has also set mNeedsFollowing. With the present selection recorded, the next
    // FollowSelection calls ShowProperties only if the selection has changed by then.
    mFollowed = GetSelectedProperties();

    // The cookie is both the index of the subscription and what Notify gets back to tell the three
    // senders apart.
    mSubscriptions[kFromStructure].Subscribe(structure, this, kFromStructure);
    mSubscriptions[kFromOwner].Subscribe(structure.GetOwnerModule(), this, kFromOwner);
    mSubscriptions[kFromInstrument].Subscribe(instrument, this, kFromInstrument);
}

// SetStructure, the destructor and kGoing all come through here, so it may run twice in a row; the
// second time the maps are empty. Unsubscribing comes first so that no message arrives while the
// board is being taken down.
void StructureEditorForm::Detach() {
    for (SDI::Subscription& subscription : mSubscriptions) subscription.Unsubscribe();
    mDebugRecord.Stop();
    mStructure.Reset();
    mInstrument.Reset();
    EndGesture();
    // A request that still waits belongs to the structure that is being left.
    mRequest = nullptr;
    mInsertPosTicks = 0;
    InvalidateAll();
    // Each map is emptied before its widgets are deleted, so a lookup in the meantime can't return
    // one that is already gone.
    for (const auto& [connection, widget] : std::exchange(mWires, {})) DeleteControl(widget->GetId());
    for (const auto& [module, widget] : std::exchange(mModules, {})) DeleteControl(widget->GetId());
}

// Expects a module that has no widget yet: a second one would replace the pointer in the map while
// the form kept the first. Ids count upwards and are not used again until SetStructure starts
// anew.
void StructureEditorForm::AddWidget(const SDI::Module& module) {
    auto* widget = mModules[module] = new ModuleControl_SDE(*this, module);
    widget->SetId(++mNextControlId);
    AddControl(widget);
}

void StructureEditorForm::AddWidget(const SDI::Connection& connection) {
    auto* widget = mWires[connection] = new WireControl_SDE(*this, connection);
    widget->SetId(++mNextControlId);
    AddControl(widget);
}

ModuleControl_SDE* StructureEditorForm::FindWidget(const SDI::Module& module) const {
    const auto found = mModules.find(module);
    return found == mModules.end() ? nullptr : found->second;
}

WireControl_SDE* StructureEditorForm::FindWidget(const SDI::Connection& connection) const {
    const auto found = mWires.find(connection);
    return found == mWires.end() ? nullptr : found->second;
}

// The nearest wire. Boxes keep what lies on them, also while a wire is drawn in front: null then.
WireControl_SDE* StructureEditorForm::FindMeant(WireControl_SDE* touched, TPoint inForm) const {
    const auto isThere = [=](const auto& entry) { return entry.second->GetRect().Contains(inForm); };
    // A distance of INFINITY means that the point misses the touched wire, even though its widget
    // got the event. In the loop below only a strictly smaller distance wins, so on a tie the
    // touched wire stays.
    if (touched->GetDistance(inForm) == INFINITY || std::ranges::any_of(mModules, isThere)) return nullptr;
    for (const auto& [connection, wire] : mWires)
        if (wire->GetDistance(inForm) < touched->GetDistance(inForm)) touched = wire;
    return touched;
}

std::vector<SDI::Module> StructureEditorForm::GetSelectedModules() const {
    std::vector<SDI::Module> selected;
    for (const auto& [module, widget] : mModules)
        if (module.IsSelected()) selected.push_back(module);
    return selected;
}

int32_t StructureEditorForm::CountSelectedWires() const {
    return int32_t(std::ranges::count_if(mWires, [](const auto& wire) { return wire.first.IsSelected(); }));
}

// Null for several, and for a plain wire.
SDI::PropertySet StructureEditorForm::GetSelectedProperties() const {
    const std::vector<SDI::Module> modules = GetSelectedModules();
    const size_t count = modules.size() + CountSelectedWires();
    // With nothing selected the properties are those of the module that owns the structure.
    if (count == 0) return mStructure.GetOwnerProperties();
    if (count > 1) return {};
    if (!modules.empty()) return modules[0].GetProperties();
    // Exactly one thing is selected here and it is no module, so the search is bound to find a
    // wire.
    return std::ranges::find_if(mWires, [](const auto& wire) { return wire.first.IsSelected(); })
        ->second->GetTerminalProperties();
}

// The properties window shows what is selected, whether a click, a command or the history has changed that.
void StructureEditorForm::FollowSelection() {
    if (!std::exchange(mNeedsFollowing, false) || !mStructure) return;
    const SDI::PropertySet selected = GetSelectedProperties();
    // mFollowed changes even when the selection has no properties to show. Going from one module
    // to several and back to the first therefore shows the first one again.
    if (std::exchange(mFollowed, selected) != selected && selected) ShowProperties(selected, false);
}

// The properties window shows something else.
void StructureEditorForm::DropSelection() {
    if (!mStructure) return;
    mStructure.ClearSelection();
    // Recorded at once, so that FollowSelection sees no change and doesn't take the window back
    // from what it now shows.
    mFollowed = GetSelectedProperties();
}

// ---- Messages

bool StructureEditorForm::Notify(const SDI::AnyHandle&, int32_t cookie, int32_t id, const SDI::Message& data) {
    // The first three messages count from any of the three senders, so the board also detaches
    // when the owner module or the instrument goes. All others matter only when the structure
    // sends them.
    switch (id) {
        case SDI::kGoing: Detach(); return true;
        case SDI::kNameChanged: UpdateTitle(); return true;
        case SDI::kRuntimeValuesTaken: mDebugRecord.Stop(); return true;
        default: return cookie == kFromStructure && FollowStructure(id, data);
    }
}

bool StructureEditorForm::FollowStructure(int32_t id, const SDI::Message& data) {
    // Done for every message of the structure, also for those without a case below, because
    // positions and selection are read from the model again during the layout.
    InvalidateAll();
    RequestLayout();
    switch (id) {
        case SDI::kModuleAttached: AddWidget(data.module); break;
        case SDI::kConnectionMade: AddWidget(data.connection); break;
        case SDI::kModuleRemoved:
            // Taking the entry out of the map first leaves no pointer to the deleted widget. A
            // module without an entry is passed over.
            if (const auto entry = mModules.extract(data.module)) DeleteControl(entry.mapped()->GetId());
            break;
        case SDI::kConnectionRemoved:
            if (const auto entry = mWires.extract(data.connection)) DeleteControl(entry.mapped()->GetId());
            break;
        case SDI::kQuickBusChanged:
        // Only noted here; the next layout refreshes the terminals once, however many such
        // messages have come.
        case SDI::kQuickConstChanged: mTerminalsChanged = true; break;
    }
    return true;
}

// ---- Layout

// A layout repaints everything: gathering the places that a thousand widgets have left would cost more.
void StructureEditorForm::InvalidateRegion(const GP::Region& region) {
    if (!mWholeFormDirty) ScrollableForm::InvalidateRegion(region);
}

TRect StructureEditorForm::GetAreaRect(SD::PinRole area) const {
    // Indexed by the role's number, so it depends on the order ordinary, input, output, as does
    // widths in UpdateLayout.
    static constexpr ControlId kByRole[] = {kBoard, kInputColumn, kOutputColumn};
    return GetControl(kByRole[area])->GetRect();
}

// Works in up to two passes. The widgets are placed with the present origin, the board's rectangle
// is measured from where they lie, and if LayoutAreas then moves an area or the origin, they are
// placed again. The flag is cleared on entry, so a request made during the layout stays for the
// next one.
void StructureEditorForm::UpdateLayout() {
    if (!std::exchange(mNeedsLayout, false) || !mStructure) return;
    InvalidateAll();
    int32_t widths[] = {0, kNarrowestPin, kNarrowestPin};  // by role
    for (const auto& [module, widget] : mModules) {
        widget->Refresh();
        int32_t& widest = widths[module.GetPinRole()];
        // The widest pin decides for its whole column: 41 is raised to 44, and less than 40 counts
        // as 40.
        widest = std::max(widest, RaiseToGrid(widget->GetNaturalWidth()));
    }
    if (std::exchange(mTerminalsChanged, false))
        for (const auto& [connection, widget] : mWires) widget->RefreshTerminal();

    // GetWidgetBounds reads the widgets' rectangles, so they have to be placed before it is asked.
    PlaceWidgets();
    constexpr TRect kFirstBoard = {64, 16, 64 + kSmallestBoard.width, 16 + kSmallestBoard.height};
    TRect rect = mStructure.GetBoardRect().value_or(kFirstBoard);
    // The smallest size is added from the top left corner, so a board that is too small grows to
    // the right and downwards: one from 64 to 164 then ends at 264.
    rect.Unite({rect.left, rect.top, rect.left + kSmallestBoard.width, rect.top + kSmallestBoard.height});
    rect = FitAroundPins(rect.United(GetWidgetBounds(SD::kOrdinary)));
    // Only the bottom is kept off the grid. A left edge of 62 becomes 60, a right edge of 265
    // becomes 268.
    mBoardRect = {LowerToGrid(rect.left), LowerToGrid(rect.top), RaiseToGrid(rect.right), rect.bottom};
    if (LayoutAreas(widths[SD::kInputPin], widths[SD::kOutputPin])) PlaceWidgets();
}

// Whether anything has moved.
bool StructureEditorForm::LayoutAreas(int32_t inputWidth, int32_t outputWidth) {
    const std::pair<ControlId, int32_t> areas[] = {{kInputColumn, inputWidth + 2 * kFormMargin},
                                                   {kBoard, mBoardRect.GetWidth() + 2 * kBoardMargin},
                                                   {kOutputColumn, outputWidth + 2 * kFormMargin}};
    // Only a start for the loop, in which each area begins at the right edge of the one before.
    // With an input width of 40 and a board 200 wide, the input column takes 4 to 52 and the board
    // 52 to 276.
    TRect rect = {0, kFormMargin, kFormMargin, kFormMargin + mBoardRect.GetHeight() + 2 * kBoardMargin};
    bool moved = false;
    for (const auto& [id, width] : areas) {
        rect = {rect.right, rect.top, rect.right + width, rect.bottom};
        // Compared before SetRect overwrites the old rectangle.
        moved |= GetControl(id)->GetRect() != rect;
        GetControl(id)->SetRect(rect);
    }
    // Adding the origin turns board coordinates into the form's. With the board's area at (52, 4)
    // and its rectangle at (64, 16) the origin is (0, 0); if the rectangle's left edge goes to 60,
    // it is (4, 0) and all widgets shift right by 4.
    const TPoint origin =
        GetAreaRect(SD::kOrdinary).GetTopLeft() + TPoint{kBoardMargin, kBoardMargin} - mBoardRect.GetTopLeft();
    moved |= std::exchange(mBoardOrigin, origin) != origin;

    mExtent = {rect.right + kFormMargin, rect.bottom + kFormMargin};
    SetSize(mExtent);
    Layout();
    SetScrollPosition(GetScrollPosition().x, GetScrollPosition().y);
    return moved;
}

void StructureEditorForm::PlaceWidgets() {
    for (const auto& [module, widget] : mModules) {
        const TPoint position = GetShownPosition(module) + mBoardOrigin;
        if (module.GetPinRole() == SD::kOrdinary) {
            widget->Place(position, widget->GetNaturalWidth());
        } else {
            // A pin takes only its height from the model; its left edge and width come from the
            // column, so that all pins in it are equally wide.
            const TRect column = GetAreaRect(module.GetPinRole());
            widget->Place({column.left + kFormMargin, position.y}, column.GetWidth() - 2 * kFormMargin);
        }
    }
    // Wires come last because they end at pins that the loop above has just moved.
    for (const auto& [connection, widget] : mWires) widget->Place();
}

// Pins move only up and down.
TPoint StructureEditorForm::GetShownPosition(const SDI::Module& module) const {
    const TPoint offset = module.IsSelected() ? mSelectionOffset : TPoint();
    // The offset is added after snapping: a selected module at (13, 22) with an offset of (8, 4)
    // is shown at (20, 24). The model stays untouched until WritePositions.
    const TPoint position = Snap(module.GetPosition()) + offset;
    return {module.GetPinRole() == SD::kOrdinary ? position.x : module.GetPosition().x, position.y};
}

// Of the modules in an area and the terminals at them, in board coordinates.
TRect StructureEditorForm::GetWidgetBounds(SD::PinRole area) const {
    TRect bounds;
    for (const auto& [module, widget] : mModules)
        if (module.GetPinRole() == area) bounds.Unite(widget->GetRect());
    for (const auto& [connection, widget] : mWires)
        if (widget->IsTerminalIn(area)) bounds.Unite(widget->GetRect());
    // The rectangles are in the form and were placed with this same origin, so it must not change
    // between PlaceWidgets and this call.
    bounds.Offset(TPoint() - mBoardOrigin);
    return bounds;
}

// The columns are as high as the board.
TRect StructureEditorForm::FitAroundPins(TRect rect) const {
    for (const SD::PinRole column : {SD::kInputPin, SD::kOutputPin}) {
        const TRect pins = GetWidgetBounds(column);
        // Passing the board's own left and right edges back in lets the pins stretch only its
        // height.
        rect.Unite({rect.left, pins.top, rect.right, pins.bottom});
    }
    return rect;
}

// ---- Into the model

void StructureEditorForm::WritePositions() {
    for (const auto& [module, widget] : mModules) module.SetPosition(GetShownPosition(module));
    // Cleared only after the loop, since GetShownPosition adds it; if it stayed, the selection
    // would be shown moved twice.
    mSelectionOffset = {};
    RequestLayout();
}

// The order in a column is that of the ports. Only a column in which something was picked can have changed.
void StructureEditorForm::SortPins() {
    for (const SD::PinRole column : {SD::kInputPin, SD::kOutputPin}) {
        std::vector<SDI::Module> pins = mStructure.GetModules(column);
        if (std::ranges::none_of(pins, &SDI::Module::IsSelected)) continue;
        // The pin itself breaks ties between equal heights, which gives the order one definite
        // result.
        std::ranges::sort(pins, {}, [](const SDI::Module& pin) { return std::pair(pin.GetPosition().y, pin); });
        SDI::Module predecessor;
        // Each pin goes behind the one before it: for A, B, C the calls are (A, null), (B, A), (C,
        // B).
        for (const SDI::Module& pin : pins) mStructure.MovePinAfter(pin, std::exchange(predecessor, pin));
    }
}

void StructureEditorForm::WriteBoardRect() {
    // Brings mBoardRect up to date with the edits made so far before it is stored.
    UpdateLayout();
    mStructure.SetBoardRect(mBoardRect);
}

bool StructureEditorForm::RunGesture(const std::string& name, const std::function<bool()>& edit) {
    // Gestures don't nest: one that is started inside another's edit is refused and changes
    // nothing.
    if (!IsEditable() || mpUndoManager->IsInTransaction()) return false;
    mpUndoManager->BeginTransaction();
    WriteBoardRect();  // the board stays as large when what it has grown around goes
    if (!edit()) {
        mpUndoManager->AbortTransaction();
        return false;
    }
    // What the edit has made the board grow by belongs to the same step, so one undo takes back
    // both.
    WriteBoardRect();
    mpUndoManager->CommitTransaction(name);
    return true;
}

void StructureEditorForm::CompactBoard() {
    UpdateLayout();
    const TRect modules = GetWidgetBounds(SD::kOrdinary);
    TRect rect = mBoardRect;
    if (!modules.IsEmpty()) {
        // A side that is as short as it may be stays where it is.
        const TRect needed = FitAroundPins(modules);
        // The layout only ever grows the stored rectangle, so compacting stores the smallest one
        // at the corner of the contents. With contents from 50 to 350 on a board that began at 0,
        // it is stored as 48 to 248 and grows to 48 to 352.
        if (rect.GetWidth() > kSmallestBoard.width) rect.left = LowerToGrid(needed.left);
        if (rect.GetHeight() > kSmallestBoard.height) rect.top = LowerToGrid(needed.top);
    }
    rect.SetWidth(kSmallestBoard.width);  // the layout grows it around what it holds
    rect.SetHeight(kSmallestBoard.height);
    RunGesture("Compact Board", [&] {
        const TRect before = mBoardRect;
        mStructure.SetBoardRect(rect);
        UpdateLayout();
        // Compared after the layout has grown the board again. If it comes out as before, the step
        // is aborted and leaves nothing in the history.
        return mBoardRect != before;
    });
}

}  // namespace ZA::SDE
