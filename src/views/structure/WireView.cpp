/*
 * Shows a wire as a straight line, finds out which wire the mouse means where several lie close
 * together, and describes the values in a hint. UpdateGeometry takes the two ends from the port
 * views, and drawing, hit testing and the rubber band all work from these stored points. HitTest
 * accepts every point, so the real choice falls in HandleEvent, which passes clicks and hint
 * queries on to the nearest wire. The highlight is kept in the Wire and not in the view, so
 * selecting reads and writes it there.
 */
#include "views/structure/WireView.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/ModViewData.h"
#include "pvx/base/ControlEvents.h"
#include "views/Command.h"
#include "views/structure/InPortView.h"
#include "views/structure/ModView.h"
#include "views/structure/OutPortView.h"
#include "views/structure/StructView.h"

using namespace ZA::UIA;

constexpr int32_t kWireBand = 6;  // to each side

WireView::WireView(Wire& wire) : KalvoroViewControl(nullptr), mpWire(&wire) {
    mSelectable = true;
    mHasInnerForm = false;
    FollowHighlight();
}

void WireView::DetachFromForm() {
    // The pointer is emptied before the wire is told, so a nested call finds nothing left to do.
    if (Wire* wire = std::exchange(mpWire, nullptr)) wire->ClearView();
    KalvoroViewControl::DetachFromForm();
}

// A view without a wire counts as locked.
bool WireView::IsInLockedEnsemble() const { return !mpWire || mpWire->mpDest->mpModule->mpEnsemble->IsProtected(); }

// ---- Place and look

void WireView::UpdateGeometry() {
    const PortView *input = mpWire->mpDest->mpView, *output = mpWire->mpSource->mpView;
    if (!input || !output) return;
    const TPoint from = output->GetConnectionPoint(), to = input->GetConnectionPoint();
    // Nothing moved, so there is no need to place or repaint it again.
    if (from == mFrom && to == mTo) return;
    mFrom = from;
    mTo = to;
    // Both end pixels count, hence the + 1, which also keeps the length above zero.
    const double width = std::abs(to.x - from.x) + 1, height = std::abs(to.y - from.y) + 1;
    // Gives one component of the band's offset at right angles to the line. From (0, 0) to (29,
    // 39) the sides are 30 and 40 and the length is 50, so the margin is 5 in x (4.8 rounded) and
    // 4 in y (3.6 rounded).
    const auto part = [&](double side) {
        return static_cast<int32_t>(kWireBand * side / std::hypot(width, height) + 0.5);
    };
    // A nearly upright or level line gets the full band across its direction and none beyond its
    // ends.
    const TPoint margin = width <= kWireBand    ? TPoint{kWireBand, 0}
                          : height <= kWireBand ? TPoint{0, kWireBand}
                                                : TPoint{part(height), part(width)};
    SetRect({std::min(from.x, to.x) - margin.x, std::min(from.y, to.y) - margin.y,
             std::max(from.x, to.x) + 1 + margin.x, std::max(from.y, to.y) + 1 + margin.y});
    Invalidate();
}

void WireView::FollowHighlight() {
    constexpr uint32_t kBehindBoxes = 2, kBeforeBoxes = 5;
    SetLayer(IsSelected() ? kBeforeBoxes : kBehindBoxes);
}

void WireView::Draw(ViewPainter& painter, const TRect& /*dirty*/) {
    constexpr uint32_t kWireColour = 0xFFF0F0F0;
    const uint32_t colour = IsSelected() ? StructView::kSelectedWireColour : kWireColour;
    // The ends are stored in the container's coordinates, and the painter draws relative to the
    // view's corner.
    const TPoint from = mFrom - mRect.GetTopLeft(), to = mTo - mRect.GetTopLeft();
    painter.MoveTo(from.x, from.y);
    painter.LineTo(to.x, to.y, colour);
    // The last pixel is painted by itself, which covers it even if LineTo stops short of it.
    painter.FillRect({to.x, to.y, to.x + 1, to.y + 1}, colour);
}

// ---- The mouse

int64_t WireView::GetSide(TPoint point) const {
    // A cross product: for a line from (0, 0) to (10, 0), the point (4, 3) gives 30, which is its
    // distance of 3 times the length. The 64 bits keep the products of two coordinate differences
    // from overflowing.
    return int64_t{mTo.x - mFrom.x} * (point.y - mFrom.y) - int64_t{mTo.y - mFrom.y} * (point.x - mFrom.x);
}

double WireView::GetDistance(TPoint point) const {
    // The distance below is to an endless line, so the rectangle is what cuts the band off near
    // the ends. If both ends coincide, 0 / 0 gives NaN, the comparison fails and the result is
    // infinite.
    if (!mRect.Contains(point)) return INFINITY;
    const double distance = std::abs(GetSide(point)) / std::hypot(mTo.x - mFrom.x, mTo.y - mFrom.y);
    return distance <= kWireBand ? distance : INFINITY;
}

// Boxes keep what lies on them, also while the wire is drawn in front.
static bool IsOnBox(const TSModul& structure, TPoint point) {
    for (int32_t i = 0; i < structure.mNumChildren; ++i)
        if (const ModViewData* record = structure.mppChild[i]->mpStructView; record && record->mpBox)
            if (record->mpBox->GetRect().Contains(point)) return true;
    return false;
}

WireView* WireView::FindMeant(TPoint point) {
    double least = GetDistance(point);
    if (!mpWire || least == INFINITY || IsOnBox(*mpWire->mpDest->mpModule->mpParent, point)) return nullptr;
    WireView* nearest = this;
    for (KalvoroViewControl* view : mContainer->GetViews()) {
        auto* wire = view->GetModule() ? nullptr : static_cast<WireView*>(view);
        // Only a strictly nearer wire wins. This also ends the forwarding in HandleEvent: the
        // nearest wire, asked again, finds none better and takes the event itself.
        if (!wire || wire->GetDistance(point) >= least) continue;
        least = wire->GetDistance(point);
        nearest = wire;
    }
    return nearest;
}

// The line itself: a rubber band takes no wire that merely passes by.
bool WireView::IntersectsRect(const TRect& rect) const {
    const TRect line = {std::min(mFrom.x, mTo.x), std::min(mFrom.y, mTo.y), std::max(mFrom.x, mTo.x) + 1,
                        std::max(mFrom.y, mTo.y) + 1};
    // The endless line meets the rectangle only if its corners don't all lie on one side. For a
    // line from (0, 0) to (10, 10) and a rectangle from (6, 0) to (9, 3), the values run from -90
    // to -30, so it is missed although the bounding boxes overlap.
    const auto [least, most] = std::minmax({GetSide(rect.GetTopLeft()), GetSide({rect.right, rect.top}),
                                            GetSide({rect.left, rect.bottom}), GetSide(rect.GetBottomRight())});
    return line.Intersects(rect) && least <= 0 && most >= 0;
}

bool WireView::HandleEvent(int event, void* data) {
    if (event == kMouseMove) return false;
    const bool isHint = event == ZA::PVX::kHintQuery;
    if (isHint || event == kMouseButton) {
        const auto at = [](const auto* record) { return TPoint{record->x, record->y}; };
        WireView* const meant = FindMeant(isHint ? at(static_cast<const ZA::PVX::HintQueryData*>(data))
                                                 : at(static_cast<const MouseEventData*>(data)));
        // Null means that the point lies on a box or outside this wire's band, and the event is
        // left to others.
        if (meant != this) return meant && meant->HandleEvent(event, data);
    }
    // Who clicks on a wire means the wire, not the selected box that lights it.
    if (event == kMouseButton && IsExcludedFromSelectionMenu()) {
        const auto& mouse = *static_cast<const MouseButtonEventData*>(data);
        // Selecting exclusively deselects the box, so the wire is no longer lit for its sake when
        // the base class handles the click. With Shift or Ctrl the existing selection has to
        // survive.
        if (mouse.action != kRelease && !(mouse.modifiers & (kShift | kCtrl))) Select(true, true);
    }
    return KalvoroViewControl::HandleEvent(event, data);
}

// A frame may begin beside a wire: then that wasn't meant.
bool WireView::OnLeftDown(MouseButtonEventData& mouse) {
    const bool adds = mouse.modifiers & (kShift | kCtrl);
    // A plain click selects this wire alone. With Shift or Ctrl it turns over this wire's
    // highlight and leaves the rest.
    Select(!adds || !IsSelected(), !adds);
    static_cast<StructView*>(mContainer)->BeginBand(ToContainer(mouse));
    return true;
}

// ---- Selection and menu

bool WireView::IsSelected() const { return mpWire && mpWire->mHighlighted; }

bool WireView::HasSelectedBox() const {
    return mpWire && (mpWire->mpDest->mpModule->mSelected || mpWire->mpSource->mpModule->mSelected);
}

bool WireView::IsExcludedFromSelectionMenu() const { return IsSelected() && HasSelectedBox(); }

void WireView::Select(bool select, bool exclusive) {
    // Comes before the highlight is set, so that clearing the tree can't take it away again.
    if (exclusive) mpWire->mpDest->mpModule->mpEnsemble->mRoot->DeselectTree();
    mpWire->SetHighlight(select);
}

bool WireView::OpenContextMenu(TPoint point) {
    if (IsInLockedEnsemble()) return true;
    HPopupMenu menu;
    menu.CreatePopup();
    menu.InsertItem(-1, "Delete Wire", Command::kDeleteWire);
    return TrackMenu(menu, point);
}

bool WireView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    result = command == Command::kDeleteWire && phase == kIsEnabled;
    if (command != Command::kDeleteWire) return false;
    // Only requested, because deleting the wire here would destroy this view while its own method
    // is still running.
    if (phase == kExecute && !IsInLockedEnsemble()) static_cast<StructView*>(mContainer)->RequestWireDeletion(mpWire);
    return true;
}

// ---- The values in the hint

namespace {

// What the audio of one output has spanned for as long as the user keeps pointing at its wires.
struct SeenValues {
    // Shared by all wires: moving between wires of the same output keeps the ranges, and another
    // output makes GetHintText start afresh.
    const TOutPort* output = nullptr;
    std::map<int32_t, std::pair<float, float>> byVoice;
} gSeenValues;

std::string DescribeVoice(const TOutPort& output, int32_t voice, bool isPoly) {
    const TSModul& module = *output.mpModule;
    const bool isSongPosition = module.mType == ModuleType::kSongPosition && !output.IsEvent();
    const float value = isSongPosition ? module.mpEnsemble->mAudioEngine->mSongPosition
                                       : module.GetOutputValue(voice, output.GetIndex());
    // The first reading becomes both limits; later ones find the entry and widen it. Audio
    // readings of 0.2, 0.5 and -0.1 leave -0.1 and 0.5. For events both limits follow the latest
    // value, so no range is shown.
    auto& [low, high] = gSeenValues.byVoice.try_emplace(voice, value, value).first->second;
    low = output.IsEvent() ? value : std::min(low, value);
    high = output.IsEvent() ? value : std::max(high, value);

    std::string line;
    if (isPoly) {
        const int32_t note = module.mpInstr->GetVoiceNote(voice);
        line = TStr::ConstructFormatted("%03d: Note:", voice + 1).Text();
        line += note <= VoiceAllocator::kNeverPlayed ? " Off, " : TStr::ConstructFormatted("%4d, ", note).Text();
    }
    line += TStr::ConstructFormatted("% G", low).Text();
    return low < high ? line + TStr::ConstructFormatted(" ...% G", high).Text() : line;
}

}  // namespace

bool WireView::GetHintText(std::string& text) const {
    const auto hasValues = [](const TOutPort* output) {
        return output && output->mpModule->mpMem && output->mpModule->mpMem->mpState;
    };
    // If the source has no running state of its own, the values come from the first output that
    // feeds it.
    const TOutPort* output = hasValues(mpWire->mpSource) ? mpWire->mpSource : mpWire->GetFirstFeedingOutput();
    text = "Inactive";
    if (!hasValues(output) || (mpWire->mpSource->mpModule->mStateBits & TSModul::kMuted)) return true;
    if (gSeenValues.output != output) gSeenValues = {output, {}};
    // A mono output gets a single line without a note. With 4 voices there are four lines,
    // numbered from 001.
    const int32_t voices = output->IsMono() ? 1 : output->mpModule->mpMem->mNumVoices;
    text.clear();
    for (int32_t voice = 0; voice < voices; ++voice)
        text += (voice ? "\n" : "") + DescribeVoice(*output, voice, voices > 1);
    return true;
}
