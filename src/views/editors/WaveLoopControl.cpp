/*
 * Shows the current zone's waveform with its loop and lets the mouse move the loop's edges, the
 * whole loop or the ends of the sample's range. FollowEntry compares what is shown with the map
 * before painting and mouse handling. OnButton stores handle, span and x of a press; DragTo works
 * out each new span from these, not from the last step, and writes it into the entry; EndDrag
 * sends kDragEnded. Several private methods dereference GetEntry() and need a current zone.
 */
#include "views/editors/WaveLoopControl.h"

#include <algorithm>
#include <utility>

#include "media/samples/MediaLock.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "model/graph/TSModul.h"
#include "pvx/base/Clipping.h"
#include "uia/Cursors.h"
#include "uia/DragDrop.h"
#include "uia/display/Desktop.h"

using namespace ZA::UIA;

WaveLoopControl::WaveLoopControl() {
    TakeEditorLook();
    ShowTimeRuler(true);
}

TAudioFileMapEntry* WaveLoopControl::GetEntry() const {
    return mpMap ? mpMap->GetEntry(mpMap->currentPosition) : nullptr;
}

void WaveLoopControl::SetMap(TAudioFileMap* map) {
    mpMap = map;
    FollowEntry();
    Invalidate();
}

bool WaveLoopControl::FollowEntry() {
    const TAudioFileMapEntry* const entry = GetEntry();
    const bool hasData = entry && entry->sample->location != TAudioFileBuf::kNoData;
    const decltype(mShown) shown(mpMap, entry ? entry->sample : nullptr, entry ? entry->listPosition : -1);
    // The tuple forces a restart even when two zones share one sample, which SetBuffer's own
    // comparison would take for no change.
    if (!SetBuffer(hasData ? entry->sample->buffer.get() : nullptr, std::exchange(mShown, shown) != shown))
        return false;
    // mDragged holds the old zone's frames; a drag kept alive would write them into the new one.
    EndDrag();
    return true;
}

// ---- Each zone keeps its own zoom

float WaveLoopControl::GetZoom() const { return GetEntry() ? GetEntry()->editorZoom : 1; }

void WaveLoopControl::SetZoom(float zoom) {
    WaveformControl::SetZoom(zoom);
    if (GetEntry()) GetEntry()->editorZoom = mZoom;
}

float WaveLoopControl::GetVerticalZoomPosition() const { return GetEntry() ? GetEntry()->editorVerticalZoom : 0; }

void WaveLoopControl::SetVerticalZoomPosition(float position) {
    WaveformControl::SetVerticalZoomPosition(position);
    if (GetEntry()) GetEntry()->editorVerticalZoom = position;
}

// ---- Drawing

bool WaveLoopControl::ShowsLoop() const {
    const TSModul* const owner = mpMap->owner;
    return !owner || (owner->mType != ModuleType::kGrainCloud && owner->mType != ModuleType::kBeatLoop);
}

TRect WaveLoopControl::GetLoopRect() const {
    const TAudioFileMapEntry& entry = *GetEntry();
    if (!ShowsLoop() || entry.loopStart >= entry.loopEnd) return {};
    const int32_t left = GetColumn(entry.loopStart);
    // Both edges may fall in one column: with each at 50, the right becomes 51, so the loop can
    // still be seen and hit.
    return {left, GetWaveRect().top, std::max(GetColumn(entry.loopEnd), left + 1), GetWaveRect().bottom};
}

void WaveLoopControl::DrawOverlay(Picture& picture) {
    constexpr uint32_t kLoopOn = 0x80322820, kLoopOff = 0x42707070;
    Fill(picture, ZA::PVX::GetIntersection(GetLoopRect(), GetWaveRect()), GetEntry()->loopOn ? kLoopOn : kLoopOff);
}

bool WaveLoopControl::Paint(Picture& picture, const ZA::GP::Region& region) {
    FollowEntry();
    if (!GetEntry()) return true;
    WaveformControl::Paint(picture, region);
    // A zone without frames gets a line across the panel instead of a waveform.
    if (mLength) return true;
    constexpr uint32_t kMissing = 0xffff0000;
    const TRect& area = GetWaveRect();
    region.ForEachRect([&](const TRect& rect) {
        const PictureDrawState state(picture);
        ZA::PVX::NarrowClip(picture, rect);
        Fill(picture, area, mPanelColour);
        picture.DrawLine(area.left, area.top, area.right, area.bottom, kMissing);
    });
    return true;
}

// ---- The mouse

WaveLoopControl::Handle WaveLoopControl::HitTest(TPoint point) const {
    constexpr int32_t kSquare = 10, kInside = 2, kReach = 4;
    const TRect& area = GetWaveRect();
    if (!area.Contains(point)) return kNoHandle;
    const TAudioFileMapEntry& entry = *GetEntry();
    const int32_t start = GetMarkerRect(entry.sampleStart, kLine).left,
                  end = GetMarkerRect(entry.sampleEnd, kLine).left;
    // The squares are tested before the loop, so a sample handle wins where they overlap.
    if (TRect{start, area.top, start + kSquare, area.top + kSquare}.Contains(point)) return kSampleStart;
    if (TRect{end - kSquare, area.bottom - kSquare, end, area.bottom}.Contains(point)) return kSampleEnd;
    const TRect loop = GetLoopRect();
    if (loop.IsEmpty()) return kNoHandle;
    // A loop over columns 100 to 200 gives left 102 and right 198: 102 to 197 takes the whole
    // loop, 198 to 201 its end, 99 to 101 its start. For 100 to 103 both become 102, no middle is
    // left, and 99 to 105 takes the end.
    const int32_t left = loop.left + kInside, right = std::max(loop.right - kInside, left);
    if (point.x >= left && point.x < right) return kWholeLoop;
    return std::abs(point.x - right) < kReach ? kLoopEnd : std::abs(point.x - left) < kReach ? kLoopStart : kNoHandle;
}

bool WaveLoopControl::HandleEvent(int event, void* data) {
    Control::HandleEvent(event, data);  // a click ends what is being typed
    if (event == ZA::PVX::kFocusWithdrawn) EndDrag();
    FollowEntry();
    if (HandlePaneEvent(event, data)) return true;
    // Without a zone FollowEntry has set a null buffer and length 0, so the code below can
    // dereference GetEntry().
    if (!mLength) return false;
    if (event == kMouseButton) return OnButton(*static_cast<const MouseButtonEventData*>(data));
    if (event != kMouseMove) return false;
    const auto& mouse = *static_cast<const MouseEventData*>(data);
    if (mDragHandle != kNoHandle) {
        DragTo(mouse.x);
        return true;
    }
    const Handle handle = HitTest({mouse.x, mouse.y});
    SetCursor(GetSystemCursor(handle == kNoHandle    ? SystemCursor::kArrow
                              : handle == kWholeLoop ? SystemCursor::kHand
                                                     : SystemCursor::kSizeWE));
    return true;
}

bool WaveLoopControl::OnButton(const MouseButtonEventData& mouse) {
    if (mouse.action == kRelease) return EndDrag();
    const TPoint point = {mouse.x, mouse.y};
    const bool isRight = mouse.button == kRightButton && ShowsLoop();
    if (!GetWaveRect().Contains(point) || (mouse.button != kLeftButton && !isRight)) return false;
    if (mouse.action == kDoubleClick) Notify(kDoubleClicked, nullptr);
    TAudioFileMapEntry& entry = *GetEntry();
    mDragHandle = HitTest(point);
    // Relies on the enum's order, as does isLoop in DragTo: loop handles stand below kSampleStart.
    mDragged =
        mDragHandle >= kSampleStart ? Span{entry.sampleStart, entry.sampleEnd} : Span{entry.loopStart, entry.loopEnd};
    if (mDragHandle == kNoHandle && isRight) {
        const auto frame = static_cast<int32_t>(std::min<double>(GetFrameAt(point.x), mLength));
        // Empty at the pressed frame; the entry keeps its old loop until DragTo sees a real drag.
        mDragged = {frame, frame};
        mDragHandle = kNewLoop;
    }
    if (mDragHandle == kNoHandle) return true;
    mDragStartX = point.x;
    SetFocus();
    return true;
}

void WaveLoopControl::DragTo(int32_t x) {
    if (!IsPressDragged()) return;
    TAudioFileMapEntry& entry = *GetEntry();
    mpMap->BeginEdit();
    if (mDragHandle == kNewLoop) {
        // Until the pointer has gone far enough sideways, the handle stays kNewLoop and the loop
        // is untouched; then the drag goes on as one of the loop's end.
        if (!platform::Desktop::IsDrag({x - mDragStartX, 0})) return;  // a click that has slipped up or down
        entry.SetLoopOn(true);
        mDragHandle = kLoopEnd;
    }
    const bool isLoop = mDragHandle < kSampleStart, isEnd = mDragHandle == kLoopEnd || mDragHandle == kSampleEnd;
    const double length = mLength, way = double{mZoom} * (x - mDragStartX);
    const double start = std::clamp<double>(mDragged.start, 0, length),
                 end = std::clamp<double>(mDragged.end, 0, length);
    const double wanted = (isEnd ? end : start) + way;
    // With start 1000, end 1300 and a zoom of 10, moving 40 columns left wants 900; the limit 1004
    // holds the end there. Close to the sample's last frame, length cuts the limit.
    const double limit = isEnd ? std::min(start + kShortest, length) : std::max(end - kShortest, 0.0);
    const bool isHeld = mDragHandle != kWholeLoop && (isEnd ? wanted < limit : wanted > limit);

    Span span = {static_cast<int32_t>(start), static_cast<int32_t>(end)};
    if (mDragHandle == kWholeLoop) {
        // Clamping the start keeps the loop's length: 1000 to 3000 in 5000 frames can start at
        // 3000 at most.
        span.start = static_cast<int32_t>(std::clamp(wanted, 0.0, length - (end - start)));
        span.end = span.start + static_cast<int32_t>(end - start);
    } else {
        (isEnd ? span.end : span.start) = static_cast<int32_t>(isHeld ? limit : std::clamp(wanted, 0.0, length));
    }
    const bool changes =
        span != (isLoop ? Span{entry.loopStart, entry.loopEnd} : Span{entry.sampleStart, entry.sampleEnd});
    if (changes && isLoop) {
        entry.SetLoop(span.start, span.end);
        Notify(mDragHandle == kWholeLoop ? kLoopMoved : isEnd ? kLoopEndChanged : kLoopStartChanged, nullptr);
    } else if (changes) {
        // Both ends change under one lock; the notice waits until its scope has ended, so
        // listeners don't run with it held.
        const MediaLock lock(mpMap->GetEnsemble());
        entry.sampleStart = span.start;
        entry.sampleEnd = span.end;
    }
    if (changes && !isLoop) Notify(isEnd ? kSampleEndChanged : kSampleStartChanged, nullptr);

    // The view follows the pointer, or the edge that can't; the drag stays attached to the sample.
    const int32_t scroll = mScroll.x;
    if (isHeld && !changes)
        ScrollToSample(static_cast<int32_t>(limit));
    else
        EnsureVisible(x);
    // When mScroll.x goes from -100 to -120, the start moves 20 left, so the same pointer x counts
    // 20 columns more.
    mDragStartX += mScroll.x - scroll;
    Invalidate();
}

bool WaveLoopControl::EndDrag() {
    // Clearing the handle first makes a nested call, from ReleaseFocus or a listener, return
    // false, so kDragEnded goes out once per drag.
    if (std::exchange(mDragHandle, kNoHandle) == kNoHandle) return false;
    ReleaseFocus();
    Notify(kDragEnded, nullptr);
    return true;
}
