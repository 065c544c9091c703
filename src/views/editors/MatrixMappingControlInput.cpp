// How zones are selected, moved and resized in the matrix.
#include <algorithm>
#include <utility>

#include "media/samples/TAudioFileMap.h"
#include "uia/Cursors.h"
#include "uia/DragDrop.h"
#include "uia/Keys.h"
#include "views/editors/MatrixMappingControl.h"

using namespace ZA::UIA;

bool MatrixMappingControl::HandleEvent(int event, void* data) {
    Control::HandleEvent(event, data);  // a click ends what is being typed
    // Without the focus the release may not arrive, so the gesture ends here.
    if (event == ZA::PVX::kFocusWithdrawn) EndGesture(0);
    if (HandlePaneEvent(event, data)) return true;
    if (event == kDragLeft) {
        mDropPreview.clear();
        Invalidate();
    }
    // Everything below reads the map. Losing the focus and a drag that leaves are dealt with
    // above, because they must clean up without one too.
    if (!mpMap) return false;
    switch (event) {
        case kMouseButton: return OnButton(*static_cast<const MouseButtonEventData*>(data));
        case kMouseMove: OnMouseMove(*static_cast<const MouseEventData*>(data)); return true;
        case kKeyDown: return OnKey(static_cast<const KeyEventData*>(data)->key);
        case kDragOver: return OnDragOver(*static_cast<DragEventData*>(data));
        case kDrop: return OnDrop(*static_cast<const DragEventData*>(data));
        default: return false;
    }
}

// ---- What lies where

uint32_t MatrixMappingControl::HitTest(TPoint point, bool withNeighbour) const {
    // Answers with the DragPart bits under the point, or 0. In each selected zone the corners are
    // tried first, then the edges, then the inside, since they overlap.
    constexpr int32_t kSmallest = 8;
    const TAudioFileMapEntry* const current = GetCurrentZone();
    if (!current) return 0;
    // Small zones are hit as if they were larger. Answers how wide their edges are.
    const auto inflate = [](int32_t& start, int32_t& end) {
        if (end - start >= kSmallest) return 6;
        // A zone 2 pixels wide grows by 3 on both sides to 8, and its edges are 3 pixels wide
        // instead of 6, so that the middle can still be hit.
        const int32_t more = (kSmallest - (end - start)) / 2;
        start -= more;
        end += more;
        return 3;
    };
    for (const auto& zone : mpMap->entries) {
        if (!zone->selected) continue;
        TRect rect = GetZoneRect(GetZoneRange(*zone));
        const int32_t across = inflate(rect.left, rect.right), down = inflate(rect.top, rect.bottom);
        for (const uint32_t corner : kCorners) {
            const TRect handle = GetHandle(rect, corner);
            // One more pixel around the handle makes it easier to catch.
            if (TRect{handle.left - 1, handle.top - 1, handle.right + 1, handle.bottom + 1}.Contains(point))
                return corner;
        }
        const auto level = [&](int32_t y) { return TRect{rect.left, y - down / 2, rect.right, y - down / 2 + down}; };
        const auto upright = [&](int32_t x) {
            return TRect{x - across / 2, rect.top, x - across / 2 + across, rect.bottom};
        };
        const std::pair<uint32_t, TRect> edges[] = {{kTopEdge, level(rect.top)},
                                                    {kBottomEdge, level(rect.bottom)},
                                                    {kLeftEdge, upright(rect.left)},
                                                    {kRightEdge, upright(rect.right)}};
        for (const auto& [edge, band] : edges)
            if (band.Contains(point))
                return withNeighbour && FindNeighbour(*current, edge) >= 0 ? edge | kWithNeighbour : edge;
        if (rect.Contains(point)) return kWholeZone;
    }
    return 0;
}

int32_t MatrixMappingControl::FindNeighbour(const TAudioFileMapEntry& zone, uint32_t edge) const {
    int32_t nearest = -1;
    int64_t least = INT64_MAX;
    for (const auto& other : mpMap->entries) {
        // A neighbour shares velocities with the zone when a side edge is dragged, and keys when
        // the top or bottom is.
        const bool overlaps = edge & (kLeftEdge | kRightEdge)
                                  ? other->highVelocity >= zone.lowVelocity && zone.highVelocity >= other->lowVelocity
                                  : other->highKey >= zone.lowKey && zone.highKey >= other->lowKey;
        // How far the other zone reaches past the edge. It is 0 for the zone itself, which the
        // test below thereby leaves out. Files may hold any numbers, so the difference is taken in
        // 64 bits.
        const int64_t beyond = edge & kLeftEdge    ? int64_t{zone.lowKey} - other->lowKey
                               : edge & kRightEdge ? int64_t{other->highKey} - zone.highKey
                               : edge & kTopEdge   ? int64_t{other->highVelocity} - zone.highVelocity
                                                   : int64_t{zone.lowVelocity} - other->lowVelocity;
        const int64_t distance = edge & kLeftEdge ? std::abs(int64_t{zone.lowKey} - other->highKey) : beyond;
        // Of two equally near zones the first in the list wins.
        if (!overlaps || beyond <= 0 || distance >= least) continue;
        least = distance;
        nearest = other->listPosition;
    }
    return nearest;
}

int32_t MatrixMappingControl::FindKey(TPoint point) const {
    // The key shapes are uneven, so each is tested. The thin gaps between them belong to no key
    // and give -1.
    for (int32_t key = 0; key <= kTopMidiValue; ++key) {
        const KeyRects rects = GetKeyRects(key);
        if (rects.upper.Contains(point) || rects.lower.Contains(point)) return key;
    }
    return -1;
}

// Lower on the key is louder.
int32_t MatrixMappingControl::GetVelocity(int32_t key, int32_t y) const {
    const KeyRects rects = GetKeyRects(key);
    const TRect whole = rects.upper.United(rects.lower);
    // The velocity is measured along the key's own length. 20 pixels down gives 65 on a white key,
    // which is 39 long, and 110 on a black one, which is 23 long. Further down than the key it
    // stays at the top value.
    return y < whole.top ? kTopMidiValue : std::min(kTopMidiValue * (y - whole.top) / whole.GetHeight(), kTopMidiValue);
}

// ---- Buttons

bool MatrixMappingControl::OnButton(const MouseButtonEventData& mouse) {
    const TPoint point = {mouse.x, mouse.y};
    if (mouse.action == kRelease) {
        // Releasing another button leaves the gesture of the left one running.
        if (mouse.button != kLeftButton) return true;
        // Must come before EndGesture, which clears mDragPart. A press that never became a drag
        // narrows the selection, except with Ctrl.
        if (mDragPart && !IsPressDragged() && !(mouse.modifiers & kCtrl)) SelectClicked();
        EndGesture(mPressedKey < 0 ? 0 : GetVelocity(mPressedKey, point.y));
        return true;
    }
    if (!GetZoneArea().Contains(point)) {
        if (mouse.button == kLeftButton && GetKeyStrip().Contains(point)) PressKey(point);
        return true;
    }
    if (mouse.button == kMiddleButton) return false;
    if (mouse.action == kDoubleClick && GetCurrentZone()) Notify(kDoubleClicked, nullptr);
    PressZones(point, mouse.modifiers);  // a drag may follow a click at once
    // The press has selected what lies under the pointer. The gesture is ended before the notice,
    // so that no drag or band is left open while listeners act on it.
    if (mouse.button == kRightButton) {
        EndGesture(0);
        Notify(kRightClicked, nullptr);
    }
    return true;
}

void MatrixMappingControl::PressZones(TPoint point, uint32_t modifiers) {
    const bool adds = modifiers & kShift, withNeighbour = modifiers & kCtrl;
    mDragStart = point;
    // A press on something already selected keeps the selection, so that all of it can be dragged.
    // With Shift the press changes the selection and starts no zone drag.
    if (adds || !HitTest(point, withNeighbour)) SelectAt(point, adds);
    // Tested again, because SelectAt may just have selected the zone under the pointer.
    mDragPart = adds ? 0 : HitTest(point, withNeighbour);
    if (mDragPart) {
        mSnapshot.clear();
        // DragZones looks ranges up by list position, so this order must match the map's.
        for (const auto& zone : mpMap->entries) mSnapshot.push_back(GetZoneRange(*zone));
        // There is a selected zone, as HitTest finds nothing but selected ones.
        const TAudioFileMapEntry& first = *mpMap->GetEntry(FindFirstSelectedZone(*mpMap));
        mNeighbour = mDragPart & kWithNeighbour ? FindNeighbour(first, mDragPart) : -1;
    }
    if (mDragPart || mBandEnd) SetFocus();
    Invalidate();
}

int32_t MatrixMappingControl::FindZoneAt(TPoint point) const {
    // Searched from the end, so of overlapping zones the later in the list is found.
    int32_t position = mpMap->GetCount() - 1;
    while (position >= 0 && !GetZoneRect(GetZoneRange(*mpMap->GetEntry(position))).Contains(point)) --position;
    return position;
}

// On free ground a rubber band begins.
void MatrixMappingControl::SelectAt(TPoint point, bool adds) {
    if (!adds) mpMap->ClearSelection();
    mpMap->currentPosition = FindZoneAt(point);
    if (TAudioFileMapEntry* const zone = GetCurrentZone()) {
        // After ClearSelection the toggle always selects. With Shift it can also deselect, and
        // then the first zone still selected becomes current, so that the current one is part of
        // the selection.
        zone->selected = !zone->selected;
        if (!zone->selected) mpMap->currentPosition = FindFirstSelectedZone(*mpMap);
    } else {
        mBandEnd = point;
    }
    Notify(kSelectionChanged, nullptr);
}

// A press on what is selected may have begun a drag of all of it. It was meant for one zone.
void MatrixMappingControl::SelectClicked() {
    const int32_t position = FindZoneAt(mDragStart);
    // On free ground, or if the zone is already the only one selected, listeners need not hear of
    // it.
    if (position < 0 || (position == mpMap->currentPosition && mpMap->CountSelected() == 1)) return;
    SelectOnlyZone(*mpMap, position);
    Notify(kSelectionChanged, nullptr);
}

void MatrixMappingControl::PressKey(TPoint point) {
    mPressedKey = FindKey(point);
    if (mPressedKey < 0) return;
    KeyNotice notice = {mPressedKey, GetVelocity(mPressedKey, point.y)};
    Notify(kKeyPressed, &notice);
    // Pressing the current zone's root key both plays it and takes hold of it, and later moves
    // carry the root along.
    mDragsRoot = GetCurrentZone() && GetCurrentZone()->rootKey == mPressedKey;
    SetFocus();
}

// Can be called at any time; with nothing under way it sends no notice. mSnapshot and mNeighbour
// stay as they are, since the next press that starts a drag sets them anew.
void MatrixMappingControl::EndGesture(int32_t releaseVelocity) {
    mDragPart = 0;
    mBandEnd.reset();
    mDragsRoot = false;
    ReleaseFocus();
    Invalidate();
    // The key and the drag flag are reset before their notices go out. A listener that ends the
    // gesture again, for instance through SetMap, then doesn't cause a second one.
    KeyNotice notice = {std::exchange(mPressedKey, -1), releaseVelocity};
    if (notice.key >= 0) Notify(kKeyReleased, &notice);
    if (std::exchange(mHasDragged, false)) Notify(kDragEnded, nullptr);
}

// ---- Moves

void MatrixMappingControl::OnMouseMove(const MouseEventData& mouse) {
    const TPoint point = {mouse.x, mouse.y};
    if (mBandEnd || mDragPart || mDragsRoot) {
        // Until the press counts as a drag, small movements change nothing and it can still end as
        // a click.
        if (!IsPressDragged()) return;
        AutoScroll(point);
    }
    if (mBandEnd) return MoveBand(point, mouse.modifiers & kShift);
    // Reached without a press too: the pointer's shape shows the root key while hovering over the
    // strip.
    if (!mDragPart && (mDragsRoot || !GetZoneArea().Contains(point))) return MoveOverKeys(point);

    SystemCursor cursor = SystemCursor::kArrow;
    // During a drag the part held decides the cursor, since the pointer may have left that edge.
    // The neighbour bit is masked out, as it doesn't change the direction.
    switch ((mDragPart ? mDragPart : HitTest(point, false)) & ~kWithNeighbour) {
        case kTopEdge | kLeftEdge:
        case kBottomEdge | kRightEdge: cursor = SystemCursor::kSizeNWSE; break;
        case kTopEdge | kRightEdge:
        case kBottomEdge | kLeftEdge: cursor = SystemCursor::kSizeNESW; break;
        case kTopEdge:
        case kBottomEdge: cursor = SystemCursor::kSizeNS; break;
        case kLeftEdge:
        case kRightEdge: cursor = SystemCursor::kSizeWE; break;
        case kWholeZone: cursor = SystemCursor::kSizeAll; break;
    }
    SetCursor(GetSystemCursor(cursor));
    if (mDragPart) DragZones(point);
}

// The gesture stays attached to the content.
void MatrixMappingControl::AutoScroll(TPoint point) {
    const TRect area = GetZoneArea();
    const TPoint former = mScroll;
    // A root key moves sideways, so dragging it doesn't scroll vertically.
    SetScrollPosition(former.x + Overshoot(point.x, area.left, area.right),
                      former.y + (mDragsRoot ? 0 : Overshoot(point.y, area.top, area.bottom)));
    // The anchor moves by what the scroll position really changed, which may be less than was
    // asked for. If the scroll goes from -100 to -110, an anchor at 300 moves to 290, and the
    // distance dragged grows by 10.
    mDragStart = mDragStart + (mScroll - former);
}

void MatrixMappingControl::MoveBand(TPoint point, bool adds) {
    mBandEnd = point;
    const TRect band = GetBandRect();
    // Without Shift the current zone is found afresh on each move, as the last one the band meets.
    // With Shift the former one stays until another is met.
    const int32_t former = std::exchange(mpMap->currentPosition, adds ? mpMap->currentPosition : -1);
    bool changed = false;
    for (const auto& zone : mpMap->entries) {
        const bool isMet = GetZoneRect(GetZoneRange(*zone)).Intersects(band);
        if (isMet) mpMap->currentPosition = zone->listPosition;
        // Without Shift the selection follows the band exactly, so zones it leaves are dropped
        // again. With Shift zones are only added.
        if (isMet || !adds) changed |= std::exchange(zone->selected, isMet) != isMet;
    }
    if (changed || mpMap->currentPosition != former) Notify(kSelectionChanged, nullptr);
    Invalidate();
}

// Every step starts from where the zones were when the button went down.
void MatrixMappingControl::DragZones(TPoint point) {
    // If zones were added or removed during the drag, the positions no longer match the snapshot.
    if (std::ssize(mSnapshot) != mpMap->GetCount()) return EndGesture(0);
    // The distance becomes whole steps, cut towards zero. With 6 pixel keys, 17 pixels to the
    // right are 2 keys; with rows of 2 pixels, 9 pixels up are 4 velocities.
    const int32_t keys = (point.x - mDragStart.x) / GetKeyWidth();
    const auto velocities = static_cast<int32_t>(static_cast<float>(mDragStart.y - point.y) / GetRowHeight());
    bool changed = false;
    const auto drag = [&](int32_t position, uint32_t part) {
        changed |= SetZoneRange(*mpMap->GetEntry(position), DragZone(mSnapshot[position], part, keys, velocities));
    };
    for (const auto& zone : mpMap->entries) {
        if (!zone->selected) continue;
        drag(zone->listPosition, mDragPart);
        // A shared edge belongs to one zone and its neighbour, so other selected zones stay.
        if (mDragPart & kWithNeighbour) break;
    }
    const uint32_t bothEdges = mDragPart & (kLeftEdge | kRightEdge) ? kLeftEdge | kRightEdge : kTopEdge | kBottomEdge;
    // The neighbour is dragged by the opposite edge. Moving the border between 60 to 71 and 72 to
    // 83 right by 2 keys gives 60 to 73 and 74 to 83.
    if (mNeighbour >= 0) drag(mNeighbour, bothEdges & ~mDragPart);
    Invalidate();
    // Stays set even if the zones are dragged back to where they were, so kDragEnded still
    // follows.
    mHasDragged |= changed;
    if (changed) Notify(kZonesDragged, nullptr);
}

ZoneRange MatrixMappingControl::DragZone(ZoneRange zone, uint32_t part, int32_t keys, int32_t velocities) const {
    const auto limit = [&zone] {
        for (int32_t* value : {&zone.lowKey, &zone.highKey, &zone.lowVelocity, &zone.highVelocity, &zone.rootKey})
            *value = std::clamp(*value, 0, kTopMidiValue);
    };
    const auto shift = [](int32_t& low, int32_t& high, int32_t by) {
        by = std::clamp(by, -low, kTopMidiValue - high);
        // The step was cut so that the zone keeps its size at the border: 60 to 71 moved by 70
        // goes just 56 keys, to 116 to 127.
        low += by;
        high += by;
    };
    // Must come before shift: values from a file that lie out of range could put the lower bound
    // of its clamp above the upper one.
    limit();
    // An edge stops at the opposite one. Dragging the left edge of 60 to 71 by 20 keys gives 71 to
    // 71, so a zone never turns inside out.
    if (part & kLeftEdge) zone.lowKey = std::min(zone.lowKey + keys, zone.highKey);
    if (part & kRightEdge) zone.highKey = std::max(zone.highKey + keys, zone.lowKey);
    if (part & kTopEdge) zone.highVelocity = std::max(zone.highVelocity + velocities, zone.lowVelocity);
    if (part & kBottomEdge) zone.lowVelocity = std::min(zone.lowVelocity + velocities, zone.highVelocity);
    if (part == kWholeZone) {
        shift(zone.lowKey, zone.highKey, keys);
        shift(zone.lowVelocity, zone.highVelocity, velocities);
        if (mAutoMovesRootKey) zone.rootKey += keys;
    }
    limit();
    // In MIDI a note-on with velocity 0 means a release, so a zone must reach at least 1.
    zone.highVelocity = std::max(zone.highVelocity, 1);
    return zone;
}

void MatrixMappingControl::MoveOverKeys(TPoint point) {
    TAudioFileMapEntry* const zone = GetCurrentZone();
    const int32_t key = zone ? FindKey(point) : -1;
    // Off the keys FindKey gives -1 and the root stays where it was. Moves within the same key
    // open no edit.
    if (key >= 0 && mDragsRoot && key != zone->rootKey) {
        mpMap->BeginEdit();
        zone->SetRootKey(key);
        mHasDragged = true;
        Notify(kZonesDragged, nullptr);
        Invalidate();
    }
    // A key of 0 or more implies a zone, which makes reading its root key possible here.
    SetCursor(GetSystemCursor(key >= 0 && key == zone->rootKey ? SystemCursor::kHand : SystemCursor::kArrow));
}

// ---- Keys

bool MatrixMappingControl::OnKey(uint32_t key) {
    // The low 16 bits hold the key itself, and the modifiers lie above them. Delete without a
    // selection, and Tab in an empty map, are left for others to handle.
    const bool deletes = (key & 0xffff) == kKeyDelete && mpMap->CountSelected();
    if (!deletes && ((key & 0xffff) != kKeyTab || mpMap->IsEmpty())) return false;
    // Ended before the selection or the list changes, as a running drag refers to both.
    EndGesture(0);
    if (!deletes) SelectNextZone(*mpMap, key & kShift);
    // Deleting is left to the listeners; this control just asks for it.
    Notify(deletes ? kDeleteWanted : kSelectionChanged, nullptr);
    return true;
}
