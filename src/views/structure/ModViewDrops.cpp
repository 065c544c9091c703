// With Ctrl held a wire may end anywhere on a box: at the nearest port that takes it, or at one that the module grows.
// Until the drop such a group of ports is only pending, and shown by placeholders.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/EngineHold.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "views/structure/DragDropWireData.h"
#include "views/structure/InPortView.h"
#include "views/structure/ModView.h"
#include "views/structure/OutPortView.h"
#include "views/structure/StructView.h"

using namespace ZA::UIA;

namespace {

// Where the groups of one side begin, and how many ports each has.
struct GroupShape {
    // Both values come from the same side of the definition, so a shape must be made with the side
    // it is used for.
    GroupShape(const GIOPModuleDefinition& definition, bool inputs)
        : first(inputs ? definition.GrowingInputs().mFirst : definition.GrowingOutputs().mFirst),
          count(inputs ? definition.GrowingInputs().Count() : definition.GrowingOutputs().Count()) {}

    // GetGroupAt divides by count, so a shape is only of use for a side that has ports to grow.
    int32_t first, count;
};

}  // namespace

// Null means that the module can't grow, either by its type or because its definition is of
// another class. The group methods below dereference the result unchecked, so call them only after
// CanGrowFor or a like test has found a definition.
const GIOPModuleDefinition* ModView::GetGrowingDefinition() const {
    if (mpModule->mType == ModuleType::kSnapValue || mpModule->mType == ModuleType::kSnapValueArray) return nullptr;
    return dynamic_cast<const GIOPModuleDefinition*>(mpModule->mpDefinition);
}

int32_t ModView::GetGroupAt(bool inputs, int32_t index) const {
    const GroupShape shape(*GetGrowingDefinition(), inputs);
    // With first = 2 and count = 3, port 7 lies in group (7 - 2) / 3 = 1. The fixed ports before
    // the first group count as group 0 instead of giving a negative number.
    return std::max(index - shape.first, 0) / shape.count;
}

int32_t ModView::GetPendingFirst(bool inputs) const {
    const GroupShape shape(*GetGrowingDefinition(), inputs);
    // The reverse of GetGroupAt: with first = 2 and count = 3, pending group 1 begins at port 5.
    // It has a meaning only while mPendingGroup isn't -1.
    return shape.first + mPendingGroup * shape.count;
}

// The side that would grow is the opposite of the dragged port: a wire from an output needs a new
// input. Core cells don't grow this way.
bool ModView::CanGrowFor(const PortView& dragged) const {
    // Passed on as plain numbers to the definition, so the order of the names matters.
    enum Carries : int { kAnything, kAudio, kEvents };
    const GIOPModuleDefinition* growing = GetGrowingDefinition();
    const bool inputs = !dragged.IsInput();
    if (!growing || mpModule->IsCoreCell() || !(inputs ? growing->HasGrowingInputs() : growing->HasGrowingOutputs()))
        return false;
    // A group that nothing uses is taken first. The ports of macros and instruments have their meanings.
    const int32_t ports = inputs ? mpModule->mNumInPorts : mpModule->mNumOutPorts;
    // Without ports GetGroupAt would still answer 0, and a group that doesn't exist would be
    // tested; hence the check for ports > 0.
    for (int32_t group = 0; ports > 0 && !mpModule->IsStructureHolder() && group <= GetGroupAt(inputs, ports - 1);
         ++group) {
        // Where inputs and outputs grow together, a group is free only as a whole; otherwise the
        // side in question decides alone.
        if (!growing->BlocksGrowSeparately(mpModule) ? growing->IsPortBlockFree(mpModule, group)
            : inputs                                 ? growing->IsInputBlockFree(mpModule, group)
                                                     : growing->IsOutputBlockFree(mpModule, group))
            return false;
    }
    if (inputs) return growing->CanAddInputBlock(mpModule, dragged.GetOutPort()->IsEvent() ? kEvents : kAudio);
    const TInPort& input = *dragged.GetInPort();
    // An event input that isn't in event mode leaves the kind of the new output open.
    return growing->CanAddOutputBlock(mpModule, !input.IsEvent()        ? kAudio
                                                : input.IsInEventMode() ? kEvents
                                                                        : kAnything);
}

// Where the sides grow together, placeholders appear on both, though the wire needs only one.
// GrowAndConnect later reads from the filled lists which sides to grow.
void ModView::OpenPendingGroup(bool inputs, int32_t group) {
    const GIOPModuleDefinition& growing = *GetGrowingDefinition();
    const bool bothSides = !growing.BlocksGrowSeparately(mpModule);
    if (inputs || bothSides)
        for (const IPDefinition& port : growing.GrowingInputs().mPorts)
            AddView(mPlaceholders[true].emplace_back(new InPortView(*this, port)), false);
    if (!inputs || bothSides)
        for (const OPDefinition& port : growing.GrowingOutputs().mPorts)
            AddView(mPlaceholders[false].emplace_back(new OutPortView(*this, port)), false);
    mPendingGroup = group;
    SyncPortViews();
}

// The drop target goes first, as it may be the index of a placeholder. With nothing pending the
// ports stay untouched, so this can be called at any time.
void ModView::CancelPendingGroup() {
    mDropTarget = -1;
    if (std::exchange(mPendingGroup, -1) < 0) return;
    mPlaceholders = {};
    SyncPortViews();
}

// Who points at the marks wants a port behind the last one, also while one is pending.
bool ModView::IsAtGrowthMarks(bool inputs, int32_t y) const {
    constexpr int32_t kMarksHeight = 19;  // with the label below them
    const GIOPModuleDefinition* growing = GetGrowingDefinition();
    // The height comes from a layout computed afresh from the module, not from mLayout. In a box
    // 60 high the marks begin at y = 41.
    return growing && (inputs ? growing->HasGrowingInputs() : growing->HasGrowingOutputs()) &&
           y >= BoxLayout(*mpModule).height - kMarksHeight;
}

// Before which of the module's ports a new one belongs. What is pending doesn't count, or it would flee the pointer.
int32_t ModView::GetPlaceForPort(bool inputs, int32_t y) const {
    // The result runs from 0 to the number of ports, and that last value means behind them all. A
    // pointer above the first port gives 0.
    const int32_t count = inputs ? mpModule->mNumInPorts : mpModule->mNumOutPorts;
    const BoxLayout layout(*mpModule);
    int32_t index = 0;
    while (index < count && y >= layout.GetPortTop(inputs, index) + BoxLayout::kPortHeight) ++index;
    return IsAtGrowthMarks(inputs, y) ? count : index;
}

// Among those that the test admits; -1 when none takes the wire.
int32_t ModView::FindNearestPort(const PortView& dragged, int32_t y, bool (*admits)(const PortView&)) const {
    const std::vector<PortView*>& ports = mPorts[!dragged.IsInput()];
    int32_t nearest = -1, least = INT32_MAX;
    for (int32_t i = 0; i < std::ssize(ports); ++i) {
        const TRect& rect = ports[i]->GetRect();
        // Zero or less within the port, since bottom is exclusive: for 20 to 30, y = 25 gives -4,
        // y = 33 gives 4 and y = 12 gives 8. On a tie the upper port in the list stays.
        const int32_t distance = std::max(rect.top - y, y - (rect.bottom - 1));
        if (distance >= least || !admits(*ports[i]) || !ports[i]->Accepts(dragged)) continue;
        nearest = i;
        least = distance;
    }
    return nearest;
}

// While the module can't grow for this wire, existing ports compete by distance. Otherwise a group
// opens at the pointer and moves along with it. Once a group is pending, CanGrowFor isn't asked
// again until CancelPendingGroup has run.
int32_t ModView::ChooseDropTarget(const PortView& dragged, int32_t y) {
    const bool inputs = !dragged.IsInput();
    const auto isAny = [](const PortView&) { return true; };
    const auto isNew = [](const PortView& port) { return port.IsPlaceholder(); };
    // Outputs pass as free whatever leaves them, since only an input has a single source that a
    // new wire would replace.
    const auto isFree = [](const PortView& port) { return !port.GetInPort() || !port.GetInPort()->mpSource; };
    if (mPendingGroup < 0 && !CanGrowFor(dragged))
        return IsAtGrowthMarks(inputs, y) ? FindNearestPort(dragged, y, isFree) : FindNearestPort(dragged, y, isAny);
    const int32_t place = GetPlaceForPort(inputs, y), group = GetGroupAt(inputs, place);
    if (mPendingGroup < 0) OpenPendingGroup(inputs, group);
    // Right after opening, the numbers are equal and nothing more happens. Later a change of group
    // moves the placeholders.
    if (std::exchange(mPendingGroup, group) != group) SyncPortViews();
    const bool isFixed = place < GroupShape(*GetGrowingDefinition(), inputs).first;
    // A port before the growing ones can't be inserted, so an existing one there takes the wire if
    // it accepts it. The group stays pending meanwhile, and OnDrop gives it up.
    return isFixed && mPorts[inputs][place]->Accepts(dragged) ? place : FindNearestPort(dragged, y, isNew);
}

bool ModView::OnDragOver(DragEventData& drag) {
    const PortView* dragged = DragDropWireData::GetSource(drag);
    if (!dragged) return false;
    // Letting go of Ctrl, or returning to the box where the wire starts, takes the placeholders
    // away at once.
    if ((drag.modifiers & kCtrl) && &dragged->GetBox() != this)
        mDropTarget = ChooseDropTarget(*dragged, drag.y);
    else
        CancelPendingGroup();
    // Without a target the line follows the pointer, whose place in the box is turned into one in
    // the structure.
    const TPoint end = mDropTarget >= 0 ? mPorts[!dragged->IsInput()][mDropTarget]->GetConnectionPoint()
                                        : mRect.GetTopLeft() + TPoint{drag.x, drag.y};
    GetStructView().ShowWireLine(dragged->GetConnectionPoint(), end);
    drag.target = this;
    return true;
}

void ModView::OnDragLeave() { CancelPendingGroup(); }

// The ports and the wire are one step, or nothing happens.
void ModView::GrowAndConnect(const PortView& dragged, int32_t index) {
    // Everything that depends on the pending group is read before CancelPendingGroup, which resets
    // its number and empties the placeholder lists.
    const GIOPModuleDefinition& growing = *GetGrowingDefinition();
    const IPBlockDefinition* inputs = mPlaceholders[true].empty() ? nullptr : &growing.GrowingInputs();
    const OPBlockDefinition* outputs = mPlaceholders[false].empty() ? nullptr : &growing.GrowingOutputs();
    const int32_t firstIn = inputs ? GetPendingFirst(true) : 0, firstOut = outputs ? GetPendingFirst(false) : 0;
    TInPort* input = dragged.GetInPort();
    TOutPort* output = dragged.GetOutPort();
    CancelPendingGroup();
    if (output && !HasRoomForWire(*output)) return;
    // A new port on a macro or instrument needs room for a terminal inside: an out for a dragged
    // input, an in for a dragged output.
    if (mpModule->IsStructureHolder() && !HasRoomForModule(*mpModule, input ? ModuleType::kOut : ModuleType::kIn))
        return;
    RunGroup(*mpModule->mpEnsemble->mCommandManager, "Create Wire", [&] {
        // Spans both steps, the new ports and the wire.
        const EngineHold hold(*mpModule->mpEnsemble);
        if (!mpModule->AddPortBlock(firstIn, inputs, firstOut, outputs)) return;
        // The index was counted with the placeholders in place, so it fits the module's ports only
        // after the group has been added.
        const bool connected = input ? input->Connect(mpModule->mppOutPort[index], true)
                                     : mpModule->mppInPort[index]->Connect(output, true);
        // Leaves the group by exception, since a plain return would keep the new ports without
        // their wire.
        if (!connected) throw BadDoCmdException();
    });
}

bool ModView::OnDrop(DragEventData& drag) {
    const PortView* dragged = DragDropWireData::GetSource(drag);
    if (!dragged) return false;
    // Copied first, because CancelPendingGroup sets mDropTarget to -1.
    const int32_t index = mDropTarget;
    if (index < 0 || IsProtected()) return true;
    PortView* target = mPorts[!dragged->IsInput()][index];
    if (target->IsPlaceholder()) {
        GrowAndConnect(*dragged, index);
    } else {
        // The target was looked up before this, as indexes in mPorts may shift when the
        // placeholders go.
        CancelPendingGroup();
        target->DropWire(*dragged);
    }
    return true;
}
