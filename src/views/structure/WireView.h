#pragma once

#include "views/base/KalvoroViewControl.h"

// A straight line from an output's marker to an input's. It is hit in a band around the line, and its hint tells the
// values that run through it. Selected is the wire that is highlighted.
class WireView : public KalvoroViewControl {
public:
    explicit WireView(Wire& wire);

    void UpdateGeometry();  // it has no place while one of its ends has no box
    void FollowHighlight();
    TPoint GetFrom() const { return mFrom; }
    TPoint GetTo() const { return mTo; }

    bool HandleEvent(int event, void* data) override;
    void DetachFromForm() override;
    void Draw(ViewPainter& painter, const TRect& dirty) override;
    void Select(bool select, bool exclusive) override;
    bool IsSelected() const override;
    bool HasSelectedBox() const;
    bool IsExcludedFromSelectionMenu() const override;  // it is highlighted for its module's sake
    bool IsMovable() const override { return false; }
    bool IsProtected() const override { return true; }  // dragging it moves no boxes
    void OnSelected() override {}
    bool HitTest(int32_t, TPoint, bool) const override { return true; }  // only what is meant gets that far
    bool IntersectsRect(const TRect& rect) const override;
    bool OnLeftDown(MouseButtonEventData& mouse) override;
    bool OnLeftDouble(MouseButtonEventData& /*mouse*/) override { return true; }
    bool OpenContextMenu(TPoint point) override;
    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;
    bool GetHintText(std::string& text) const override;

private:
    int64_t GetSide(TPoint point) const;     // its distance from the line times the line's length, with a sign
    double GetDistance(TPoint point) const;  // infinite outside the band
    WireView* FindMeant(TPoint point);       // the nearest of all whose bands lie there; null on a box
    bool IsInLockedEnsemble() const;

    Wire* mpWire;  // null once the view has left its window
    TPoint mFrom, mTo;
};
