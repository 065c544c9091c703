#pragma once

#include "model/records/CtrlData.h"
#include "model/records/SkinableViewData.h"

// An instrument's view stands on the ensemble's panel and shows one of the two panels: mPanel is 1 or 2, with
// kMinimized while it shows neither. Only the record of panel A has a view.
class InstrViewData : public SkinableBorderedViewData {
public:
    static constexpr int32_t kMinimized = INT32_MIN, kHeaderHeight = 23;

    void SetOwner(TSModul* module, int32_t panel) override;
    void ShowInParentPanel() override;
    void Update(uint32_t flags) override;
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    void AddChildView(CtrlViewData* child) override;
    void CreateChildViews(ViewContainer* container, int32_t panel) override;
    void SetPictureBorders(const TRect& borders, bool update) override;  // in steps of 4
    int32_t GetRecordVersion() const override { return 7; }
    TRect GetMargins() const override;
    TPoint SnapPoint(TPoint point) const override;
    void SetShownPanel(int32_t panel);
    void SetAvailableInPanelset(bool on);

    bool mAvailableInPanelset = true;
    int32_t mRaised = 0;  // the higher, the later it was brought to the front; not in files
};

class InstrData : public CtrlData<InstrViewData> {
public:
    using CtrlData::CtrlData;
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    int32_t GetFormatVersion() const override { return 9; }
    bool IsMinimized() const { return mRecords[0].mPanel & InstrViewData::kMinimized; }
    void SetMinimized(bool on);

    int32_t mColumn = -1, mRow = -1;  // place in the automatic layout, -1 none
    TPoint mContentShift;             // of the ensemble's panel: like a structure's

private:
    void ReadLegacyLayouts(TInOut& stream, int32_t fileVersion);
};
