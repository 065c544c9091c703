#pragma once

#include <optional>

#include "pvx/fonts/FontManager.h"
#include "views/editors/Zones.h"
#include "views/editors/ZoomPaneControl.h"

// The zones of a sample map as rectangles over keys and velocities, above a keyboard. It edits the zones itself and
// tells its listeners; they see to it that the change is heard.
class MatrixMappingControl : public ZoomPaneControl {
public:
    enum Notice : int32_t {
        kSelectionChanged,
        kFilesDropped,
        kZonesDragged,
        kDeleteWanted,
        kRightClicked,
        kDoubleClicked,
        kKeyPressed,  // KeyNotice
        kKeyReleased,
        kDragEnded  // one that has changed something
    };
    struct KeyNotice {
        int32_t key, velocity;
    };

    MatrixMappingControl();

    void SetMap(TAudioFileMap* map);  // may be null
    void SetZoom(float x, float y);   // 1 is the widest view
    void CentreKeys();

    TRect GetZoneArea() const;
    TRect GetKeyStrip() const;
    TRect GetZoneRect(const ZoneRange& zone) const;

    bool HandleEvent(int event, void* data) override;
    void AttachToForm(ZA::PVX::Form* form) override;
    void DetachFromForm() override;
    void Draw(Picture& picture) override;

    Size GetContentSize() override;
    bool DragScaleHorizontal(float fraction) override;
    bool DragScaleVertical(float fraction) override;
    void EndDragScale() override;
    bool OnHorizontalPlus() override { return StepZoom(-1, 0); }
    bool OnHorizontalMinus() override { return StepZoom(1, 0); }
    bool OnVerticalPlus() override { return StepZoom(0, -1); }
    bool OnVerticalMinus() override { return StepZoom(0, 1); }

    bool mShowsSampleNames = false;
    bool mAutoMovesRootKey = true;

private:
    // What a drag moves. A corner is two edges.
    enum DragPart : uint32_t {
        kLeftEdge = 1,
        kRightEdge = 2,
        kTopEdge = 4,
        kBottomEdge = 8,
        kWithNeighbour = 16,  // beside one edge
        kWholeZone = 32
    };
    static constexpr uint32_t kCorners[] = {kTopEdge | kLeftEdge, kTopEdge | kRightEdge, kBottomEdge | kLeftEdge,
                                            kBottomEdge | kRightEdge};
    static constexpr int32_t kStripHeight = 41, kStripGap = 2;
    struct KeyRects {
        TRect upper, lower;  // a black key has no lower one
    };

    // Geometry
    TAudioFileMapEntry* GetCurrentZone() const;
    int32_t GetKeyboardIndex() const { return mZoomX > 0.666f ? 0 : mZoomX > 0.333f ? 1 : 2; }
    int32_t GetKeyWidth() const;
    float GetRowHeight() const;
    KeyRects GetKeyRects(int32_t key) const;
    static TRect GetHandle(const TRect& zone, uint32_t corner);
    TRect GetBandRect() const;
    bool StepZoom(float x, float y);

    // Drawing
    void DrawGrid(Picture& picture, bool labels);
    void DrawKeyStrip(Picture& picture);
    void DrawZone(Picture& picture, const TAudioFileMapEntry& zone);
    void DrawName(Picture& picture, const TRect& rect, const std::string& name);
    void DrawDragLabel(Picture& picture, const TAudioFileMapEntry& zone);

    // Mouse and keys
    uint32_t HitTest(TPoint point, bool withNeighbour) const;
    int32_t FindNeighbour(const TAudioFileMapEntry& zone, uint32_t edge) const;  // -1: none
    int32_t FindKey(TPoint point) const;                                         // -1: none
    int32_t GetVelocity(int32_t key, int32_t y) const;
    bool OnButton(const ZA::UIA::MouseButtonEventData& mouse);
    void PressZones(TPoint point, uint32_t modifiers);
    int32_t FindZoneAt(TPoint point) const;  // the topmost; -1: none
    void SelectAt(TPoint point, bool adds);
    void SelectClicked();
    void PressKey(TPoint point);
    void OnMouseMove(const ZA::UIA::MouseEventData& mouse);
    void AutoScroll(TPoint point);
    void MoveBand(TPoint point, bool adds);
    void DragZones(TPoint point);
    ZoneRange DragZone(ZoneRange zone, uint32_t part, int32_t keys, int32_t velocities) const;
    void MoveOverKeys(TPoint point);
    void EndGesture(int32_t releaseVelocity);
    bool OnKey(uint32_t key);

    // Dropped files
    std::vector<ZoneRange> LayOutDrop(int32_t count, TPoint point) const;  // empty: no place to drop
    bool OnDragOver(ZA::UIA::DragEventData& drag);
    bool OnDrop(const ZA::UIA::DragEventData& drag);

    TAudioFileMap* mpMap = nullptr;
    ZA::PVX::FontRef mFont, mNameFont;  // light on the ground, dark on the zones
    ZA::PVX::PictureRef mKeyboards[3];
    float mZoomX = 1, mZoomY = 1, mSavedZoomX = 1, mSavedZoomY = 1;

    uint32_t mDragPart = 0;
    TPoint mDragStart;                 // also the rubber band's anchor
    std::vector<ZoneRange> mSnapshot;  // of all zones, when the button went down
    int32_t mNeighbour = -1;
    bool mHasDragged = false;
    std::optional<TPoint> mBandEnd;
    int32_t mPressedKey = -1;
    bool mDragsRoot = false;
    std::vector<ZoneRange> mDropPreview;
};
