/*
 * Paints the matrix from back to front: the pane and the key strip, the grid lines, the zones, the
 * labels, then whatever a gesture or a drop adds. Positions come from the geometry methods that
 * the mouse code uses too, so a zone is hit where it is drawn. Nothing here changes the map.
 * Clipping is narrowed separately for the strip and the grid, and a draw state guards each.
 */
#include <algorithm>

#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "pvx/base/Clipping.h"
#include "views/editors/MatrixMappingControl.h"

using ZA::PVX::NarrowClip;
using ZA::UIA::PictureDrawState;

namespace {

// Twelve octaves make 144 keys, more than MIDI's 128, so the last one is drawn in full and the
// clip cuts what is out of view.
constexpr int32_t kOctavesDrawn = 12;

struct ZoneColours {
    uint32_t fill, outline;
};
constexpr ZoneColours kPlainZone = {0xc095d4dc, 0xffffffff}, kSelectedZone = {0x80e6c005, 0xffe6c005},
                      kComingZone = {0x66ffffff, 0xffffffff};

// The outline lies on the right and lower edge, so that neighbours share theirs.
void DrawZoneShape(ZA::UIA::Picture& picture, const TRect& rect, ZoneColours colours) {
    const int32_t width = rect.GetWidth(), height = rect.GetHeight();
    if (width == 1 && height == 1) return picture.FillRect(rect.left, rect.top, 1, 1, colours.outline);
    if (width == 1) return picture.DrawVLine(rect.left, rect.top + 1, height - 2, colours.outline);
    if (height == 1) return picture.DrawHLine(rect.left, rect.top + 1, width - 2, colours.outline);
    picture.FillRect(rect.left + 1, rect.top + 1, width - 1, height - 1, colours.fill);
    // The outline takes in the column at rect.right, which is where the next zone begins. With 6
    // pixel keys, a zone ending at key 59 and one starting at 60 both draw their border at 360.
    ZA::PVX::DETAIL::DrawOutline(picture, {rect.left, rect.top, rect.right + 1, rect.bottom + 1}, colours.outline);
}

std::string NameKey(int32_t key) {
    constexpr const char* kNames[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
    key = std::max(key, 0);
    // Key 60 gives 60 / 12 - 2 = 3, so "C3", and key 0 gives "C-2". Negative keys were raised to 0
    // above, since they can't index the names.
    return kNames[key % 12] + std::to_string(key / 12 - 2);
}

}  // namespace

void MatrixMappingControl::Draw(Picture& picture) {
    Fill(picture, mRect, kEditorGround);
    DrawPane(picture, ZA::GP::Region(mRect));
    // The grid and the labels use both fonts without further tests.
    if (!mpMap || !mFont || !mNameFont) return;
    DrawKeyStrip(picture);

    const PictureDrawState state(picture);
    NarrowClip(picture, GetZoneArea());
    DrawGrid(picture, false);
    // The current zone is left out of the loop and drawn after it, so that overlapping zones don't
    // cover it.
    const TAudioFileMapEntry* const current = GetCurrentZone();
    for (const auto& zone : mpMap->entries)
        if (zone.get() != current) DrawZone(picture, *zone);
    if (current) DrawZone(picture, *current);
    DrawGrid(picture, true);
    // Moving a whole zone shows no label, as no single edge is being set.
    if (current && mDragPart && mDragPart != kWholeZone) DrawDragLabel(picture, *current);
    for (const ZoneRange& zone : mDropPreview) DrawZoneShape(picture, GetZoneRect(zone), kComingZone);
    if (!mBandEnd) return;
    constexpr uint32_t kBand = 0xf059959e;
    const TRect band = GetBandRect();
    picture.DrawRect(band.left, band.top, band.GetWidth(), band.GetHeight(), kBand);
}

// The lines lie below the zones, their labels above.
void MatrixMappingControl::DrawGrid(Picture& picture, bool labels) {
    constexpr uint32_t kGridLine = 0x5032494c, kKeyLine = 0x501f3236;
    constexpr float kLabelDistance = 32;
    const TRect area = GetZoneArea();
    const int32_t textHeight = mFont->GetHeight();
    const auto write = [&](int32_t x, int32_t y, const std::string& text) {
        // The ground is filled behind the text, so that it stays readable over zones.
        picture.FillRect(x, y, mFont->GetTextWidth(text) + 2, textHeight, kEditorGround);
        mFont->DrawText(picture, x + 1, y, area.GetWidth(), textHeight, text.c_str());
    };
    for (int32_t key = 0; key < kOctavesDrawn * 12; ++key) {
        const int32_t x = area.left + mScroll.x + key * GetKeyWidth();
        if (!labels)
            picture.DrawVLine(x, area.top, area.GetHeight(), key % 12 ? kKeyLine : kGridLine);
        else if (key % 12 == 0)
            write(x, area.bottom - textHeight, NameKey(key));
    }
    float next = 0;
    for (int32_t row = 0; row < kTopMidiValue; ++row) {
        const float down = static_cast<float>(row) * GetRowHeight();
        // Takes the first row at or past each multiple of 32 pixels. With rows of 5 pixels these
        // are rows 0, 7 and 13, at 0, 35 and 65, labelled 127, 120 and 114. Because next grows by
        // a fixed distance, the rounding doesn't add up.
        if (down < next) continue;
        next += kLabelDistance;
        const int32_t y = area.top + mScroll.y + static_cast<int32_t>(down);
        if (!labels)
            picture.DrawHLine(area.left, y, area.GetWidth(), kGridLine);
        else if (y + textHeight <= area.bottom)
            write(area.left, y, std::to_string(kTopMidiValue - row));
    }
}

void MatrixMappingControl::DrawKeyStrip(Picture& picture) {
    constexpr uint32_t kRootKey = 0xf0f4ae44;
    const TRect strip = GetKeyStrip();
    const PictureDrawState state(picture);
    NarrowClip(picture, strip);
    const Picture* const keyboard = mKeyboards[GetKeyboardIndex()].Get();
    // One picture covers an octave. Without a picture the loop is skipped, and the root key is
    // still marked.
    for (int32_t octave = 0; keyboard && octave < kOctavesDrawn; ++octave)
        picture.DrawFrame(strip.left + mScroll.x + octave * 12 * GetKeyWidth(), strip.top, *keyboard, 0);
    const TAudioFileMapEntry* const current = GetCurrentZone();
    // A file may hold a root key outside the keyboard, and GetKeyRects can't take a negative one.
    if (!current || current->rootKey < 0 || current->rootKey > kTopMidiValue) return;
    const KeyRects root = GetKeyRects(current->rootKey);
    Fill(picture, root.upper, kRootKey);
    Fill(picture, root.lower, kRootKey);
}

void MatrixMappingControl::DrawZone(Picture& picture, const TAudioFileMapEntry& zone) {
    const TRect rect = GetZoneRect(GetZoneRange(zone));
    // The margin keeps a zone whose outline or handles still reach into the clip when its
    // rectangle doesn't.
    if (!TRect{rect.left - 4, rect.top - 4, rect.right + 4, rect.bottom + 4}.Intersects(picture.clipRect)) return;
    DrawZoneShape(picture, rect, zone.selected ? kSelectedZone : kPlainZone);
    // HitTest looks at selected zones alone, so these are the ones that show handles.
    if (zone.selected) {
        for (const uint32_t corner : kCorners) Fill(picture, GetHandle(rect, corner), kSelectedZone.outline);
    }
    if (!mShowsSampleNames) return;
    // Where the zone begins out of sight, its name stands beside the velocities.
    constexpr int32_t kVelocitiesWidth = 24;
    const TRect area = GetZoneArea();
    TRect named = rect;
    named.left = std::max(rect.left, area.left + kVelocitiesWidth);
    named.top = std::max(rect.top, area.top);
    // If too little is left beside the velocities, the name goes back to the zone's own corner.
    // With the area starting at 0, a zone from -50 to 30 would keep 6 pixels, so its whole
    // rectangle is used.
    DrawName(picture, named.GetWidth() > kVelocitiesWidth ? named : rect, zone.sample->fileName.GetBaseName());
}

// Downwards, a letter to a line, in zones that are higher than wide.
void MatrixMappingControl::DrawName(Picture& picture, const TRect& rect, const std::string& name) {
    const int32_t width = rect.GetWidth() - 1, height = rect.GetHeight() - 1;
    if (width > height) return mNameFont->DrawText(picture, rect.left + 1, rect.top + 1, width, height, name.c_str());
    const int32_t x = rect.left + (rect.GetWidth() > 7);
    int32_t y = rect.top + 1;
    // Stops at the zone's lower edge, so a long name is cut off.
    for (size_t i = 0; i < name.size() && y < rect.bottom - 1; ++i, y += mNameFont->GetHeight() + 1) {
        const char letter[] = {name[i], 0};
        mNameFont->DrawText(picture, x, y, width, rect.bottom - 1 - y, letter);
    }
}

void MatrixMappingControl::DrawDragLabel(Picture& picture, const TAudioFileMapEntry& zone) {
    const bool hasKey = mDragPart & (kLeftEdge | kRightEdge), hasVelocity = mDragPart & (kTopEdge | kBottomEdge);
    const bool isLeft = mDragPart & kLeftEdge, isTop = mDragPart & kTopEdge;
    // A corner names both values, as in "key:C3 vel:100", and an edge names its own.
    std::string text = hasKey ? "key:" + NameKey(isLeft ? zone.lowKey : zone.highKey) : "";
    if (hasVelocity) text += (hasKey ? " vel:" : "vel:") + std::to_string(isTop ? zone.highVelocity : zone.lowVelocity);

    const TRect rect = GetZoneRect(GetZoneRange(zone)), area = GetZoneArea();
    const int32_t width = mFont->GetTextWidth(text), height = mFont->GetHeight();
    // The label is centred on the dragged edge, above a top edge and below a bottom one. Along a
    // direction that isn't dragged it sits in the zone's middle.
    int32_t x = (!hasKey ? (rect.left + rect.right) / 2 : isLeft ? rect.left : rect.right) - width / 2;
    int32_t y = !hasVelocity ? (rect.top + rect.bottom - height) / 2 : isTop ? rect.top - height - 2 : rect.bottom + 2;
    // The left limit is applied last, so a text wider than the area keeps its beginning in view.
    x = std::max(std::min(x, area.right - width), area.left);
    y = std::max(std::min(y, area.bottom - height), area.top);
    picture.FillRect(x - 1, y, width + 2, height, kEditorGround);
    mFont->DrawText(picture, x, y, width, height, text.c_str());
}
