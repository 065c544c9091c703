// Where things lie in the matrix, and its zoom.
#include "views/editors/MatrixMappingControl.h"

#include <algorithm>

#include "media/samples/TAudioFileMap.h"
#include "resources/FontIds.h"
#include "resources/PictureIds.h"

MatrixMappingControl::MatrixMappingControl() {
    TakeLookOfWindows();
    mFont.SetId(FontId::kNumber, nullptr);
    mNameFont.SetId(FontId::kName, nullptr);
    // The order is that of GetKeyboardIndex: 0 at a zoom near 1, 2 when zoomed in furthest.
    mKeyboards[0].SetId(PictureId::kKeyboardNarrow, nullptr);
    mKeyboards[1].SetId(PictureId::kKeyboardMedium, nullptr);
    mKeyboards[2].SetId(PictureId::kKeyboardWide, nullptr);
}

void MatrixMappingControl::AttachToForm(ZA::PVX::Form* form) {
    ZoomPaneControl::AttachToForm(form);
    mFont.Load(GetFontManager());
    mNameFont.Load(GetFontManager());
    for (ZA::PVX::PictureRef& keyboard : mKeyboards) keyboard.Load(GetPictureManager());
}

// Gives back what AttachToForm loaded, before the base class lets go of the form.
void MatrixMappingControl::DetachFromForm() {
    mFont.Release(GetFontManager());
    mNameFont.Release(GetFontManager());
    for (ZA::PVX::PictureRef& keyboard : mKeyboards) keyboard.Release(GetPictureManager());
    ZoomPaneControl::DetachFromForm();
}

void MatrixMappingControl::SetMap(TAudioFileMap* map) {
    if (map != mpMap) {
        // Cleared first, so that EndGesture sends no kDragEnded for a map that is being left. A
        // key still held is released while the former map is in place.
        mHasDragged = false;
        EndGesture(0);
    }
    mpMap = map;
    Invalidate();
}

// Needs a map. Callers test the result, since currentPosition is -1 when no zone is current.
TAudioFileMapEntry* MatrixMappingControl::GetCurrentZone() const { return mpMap->GetEntry(mpMap->currentPosition); }

// ---- Geometry

int32_t MatrixMappingControl::GetKeyWidth() const {
    // Pixels per key for each of the three keyboard pictures.
    constexpr int32_t kWidths[] = {6, 10, 16};
    return kWidths[GetKeyboardIndex()];
}

float MatrixMappingControl::GetRowHeight() const {
    // At zoom 1 the area holds kTopMidiValue rows. With 127 of them, an area 254 high has rows of
    // 2 pixels, and of 16 at zoom 0.125. The minimum of 1 keeps the result above zero, as SetZoom
    // divides by it.
    return static_cast<float>(std::max(GetZoneArea().GetHeight(), 1)) / (kTopMidiValue * mZoomY);
}

TRect MatrixMappingControl::GetZoneArea() const {
    return {mViewRect.left, mViewRect.top, mViewRect.right, mViewRect.bottom - kStripHeight - kStripGap};
}

TRect MatrixMappingControl::GetKeyStrip() const {
    return {mViewRect.left, mViewRect.bottom - kStripHeight, mViewRect.right, mViewRect.bottom};
}

MatrixMappingControl::Size MatrixMappingControl::GetContentSize() {
    return {GetKeyWidth() * (kTopMidiValue + 1),
            static_cast<int32_t>(static_cast<float>(GetZoneArea().GetHeight()) / mZoomY) + kStripHeight + kStripGap};
}

// Files may hold any numbers.
TRect MatrixMappingControl::GetZoneRect(const ZoneRange& zone) const {
    // Velocity grows upwards, so the top comes from highVelocity. With keys of 6 pixels, a zone
    // from 60 to 71 spans 360 to 432 from the origin, as the right edge is that of the next key.
    // Each side is at least one pixel long.
    const TPoint origin = mViewRect.GetTopLeft() + mScroll;
    const float height = GetRowHeight();
    const auto limit = [](int32_t value) { return std::clamp(value, 0, kTopMidiValue); };
    const auto row = [&](int32_t rows) { return origin.y + static_cast<int32_t>(static_cast<float>(rows) * height); };
    const int32_t left = origin.x + limit(zone.lowKey) * GetKeyWidth();
    const int32_t top = row(kTopMidiValue - limit(zone.highVelocity));
    return {left, top, std::max(origin.x + (limit(zone.highKey) + 1) * GetKeyWidth(), left + 1),
            std::max(row(kTopMidiValue + 1 - limit(zone.lowVelocity)), top + 1)};
}

MatrixMappingControl::KeyRects MatrixMappingControl::GetKeyRects(int32_t key) const {
    // From C to B in the narrowest keyboard: left and right between the black keys, and below them.
    constexpr int32_t kEdges[12][4] = {{1, 6, 1, 10},    {6, 13},          {13, 18, 11, 20}, {18, 25},
                                       {25, 30, 21, 30}, {31, 36, 31, 40}, {36, 43},         {43, 48, 41, 52},
                                       {48, 55},         {55, 60, 52, 62}, {60, 67},         {67, 72, 63, 72}};
    constexpr int32_t kBlackEnd = 24, kNarrowest = 6;
    // x is where the key's octave begins. The key must not be negative, because key % 12 picks the
    // row of the table.
    const int32_t width = GetKeyWidth(), x = mViewRect.left + mScroll.x + key / 12 * 12 * width, y = GetKeyStrip().top;
    const auto place = [&](const int32_t* edges, int32_t top, int32_t bottom) {
        // Edges are scaled from the 6 pixel keyboard, the right one rounded. At 16 pixels the
        // upper part of D, 13 to 18, becomes 34 to 48.
        return TRect{x + edges[0] * width / kNarrowest, y + top, x + (edges[1] * width + kNarrowest / 2) / kNarrowest,
                     y + bottom};
    };
    const int32_t* const edges = kEdges[key % 12];
    // A black key has two numbers in the table, so its fourth is zero and the lower part stays
    // empty.
    return {place(edges, 1, kBlackEnd), edges[3] ? place(edges + 2, kBlackEnd, kStripHeight - 1) : TRect{}};
}

TRect MatrixMappingControl::GetHandle(const TRect& zone, uint32_t corner) {
    constexpr int32_t kSize = 4;
    // On the right and below, the handle reaches one pixel past the zone to cover the outline
    // drawn there.
    const int32_t left = corner & kLeftEdge ? zone.left : zone.right - kSize + 1;
    const int32_t top = corner & kTopEdge ? zone.top : zone.bottom - kSize + 1;
    return {left, top, left + kSize, top + kSize};
}

TRect MatrixMappingControl::GetBandRect() const {
    const auto [left, right] = std::minmax(mDragStart.x, mBandEnd->x);
    const auto [top, bottom] = std::minmax(mDragStart.y, mBandEnd->y);
    // The extra pixel takes in the one under the pointer. mBandEnd must be set.
    return {left, top, right + 1, bottom + 1};
}

// ---- Zoom

void MatrixMappingControl::SetZoom(float x, float y) {
    // The old sizes are taken before the zoom changes, and the scroll position is scaled by new
    // over old. When keys go from 6 to 16 pixels, a scroll of -300 becomes -800.
    const int32_t keyWidth = GetKeyWidth();
    const float rowHeight = GetRowHeight();
    mZoomX = x;
    mZoomY = y;
    SetScrollPosition(mScroll.x * GetKeyWidth() / keyWidth,
                      static_cast<int32_t>(static_cast<float>(mScroll.y) * GetRowHeight() / rowHeight));
    mWheelMode = x >= y ? 1 : 2;
    UpdateThumbs();
    Invalidate();
}

bool MatrixMappingControl::StepZoom(float x, float y) {
    // Horizontal steps go 1, 0.6, 0.2, one for each key width. Saving the zoom afterwards lets the
    // next drag start from it.
    SetZoom(std::clamp(mZoomX + 0.4f * x, 0.2f, 1.0f), std::clamp(mZoomY + 0.125f * y, 0.125f, 1.0f));
    EndDragScale();
    return true;
}

bool MatrixMappingControl::DragScaleHorizontal(float fraction) {
    // The fraction counts from the saved zoom, not from the last step. From 1, a fraction of 0.25
    // gives 0.3125, which selects the widest keys.
    SetZoom(std::clamp(mSavedZoomX - 2.75f * fraction, 0.25f, 1.0f), mZoomY);
    return true;
}

bool MatrixMappingControl::DragScaleVertical(float fraction) {
    SetZoom(mZoomX, std::clamp(mSavedZoomY - 0.875f * fraction, 0.125f, 1.0f));
    return true;
}

void MatrixMappingControl::EndDragScale() {
    mSavedZoomX = mZoomX;
    mSavedZoomY = mZoomY;
}

void MatrixMappingControl::CentreKeys() {
    // The view's width must be current before the hidden part is measured. If 200 pixels are
    // hidden, the scroll becomes -100; if none are, it stays.
    Layout();
    const int32_t hidden = GetKeyWidth() * kTopMidiValue - mViewRect.GetWidth();
    if (hidden > 0) SetScrollPosition(-hidden / 2, mScroll.y);
}
