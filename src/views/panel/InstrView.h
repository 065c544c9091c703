#pragma once

#include "model/graph/TSModul.h"
#include "model/records/InstrData.h"
#include "views/base/KalvoroViewContainerControl.h"
#include "views/controls/SkinableCtrlView.h"

class InstrHeaderForm;
class PanelView;

// One instrument on the ensemble's panel: its header and below it the controls of panel A or B. Minimised it is only
// the header, as is always the view of the ensemble itself.
class InstrView : public KalvoroViewContainerControl<SkinableCtrlView> {
public:
    static constexpr int32_t kHeaderHeight = InstrViewData::kHeaderHeight, kLeastWidth = 100;

    explicit InstrView(InstrViewData& record);

    InstrViewData& GetRecord() const { return mRecord; }
    bool IsRoot() const { return mpModule->IsEnsembleRoot(); }
    bool IsMinimized() const { return mRecord.mPanel & InstrViewData::kMinimized; }
    Size GetOwnSize() const;  // whatever room the panel's layout gives it
    void ShowPanel();         // the record names another one now
    void FollowControls();    // minimised it has no views that would tell it what has changed

    // Of the view.
    bool IsTransparent() const override { return false; }
    bool GetOpaqueRegion(ZA::GP::Region& region) override;
    CtrlViewData* GetViewData() const override { return &mRecord; }
    void Invalidate(uint32_t flags = 0) override;
    void AttachToForm(ZA::PVX::Form* form) override;
    void SetRect(const TRect& rect) override;
    void SetPlace(const TRect& rect) override;
    void Draw(ViewPainter& painter, const TRect& dirty) override;
    void Layout() override;
    bool HitTest(int32_t part, TPoint point, bool isLocal) const override;
    bool IntersectsRect(const TRect& /*rect*/) const override { return false; }
    bool IsProtected() const override;  // the ensemble: instruments are moved on its panel
    TPoint SnapPoint(TPoint point) const override { return point; }
    bool GetHintText(std::string& /*text*/) const override { return false; }
    bool OpenContextMenu(TPoint point) override;
    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;
    bool OnLeftDown(MouseButtonEventData& mouse) override;
    bool OnLeftUp(MouseButtonEventData& mouse) override;
    bool OnLeftDouble(MouseButtonEventData& mouse) override;
    bool OnRightDown(MouseButtonEventData& mouse) override;
    bool OnMouseMove(MouseEventData& mouse) override;
    bool OnCaptureLost() override;
    bool OnDragOver(DragEventData& drag) override;
    bool OnDrop(DragEventData& drag) override;

    // Of the container.
    bool CanSelectByRect() const override { return true; }
    bool IsLocked() const override;
    TPoint SnapViewPoint(TPoint point) const override { return GetShownRecord().SnapPoint(point); }
    void Relayout() override;
    int32_t GetRaised() const override { return mRecord.mRaised; }
    void BringContainerToFront() override;
    bool RecordsMoves() const override { return true; }

private:
    InstrHeaderForm* GetHeader() const;           // null while the view has no form
    const InstrViewData& GetShownRecord() const;  // of the panel that is shown
    PanelView* GetPanel() const;                  // null while the view stands alone
    bool IsInGrid() const;
    Size GetFittingSize() const;
    void SetInsertPoint(TPoint point);
    void AppendPanelItems(ZA::UIA::HMenu& menu);
    void AppendInsertItems(ZA::UIA::HMenu& menu);
    bool RunInstrumentCommand(int32_t command);
    void SetShownPanel(int32_t panel);

    InstrViewData& mRecord;
    ZA::PVX::SubFormControl* mHeader = nullptr;
    Size mOwnSize = {kLeastWidth, kHeaderHeight};
    bool mIsInGrid = true;  // until it is dragged out
    TPoint mPressPoint;     // in the panel
    TPoint mHeldPoint;      // where it was dragged to last
};
