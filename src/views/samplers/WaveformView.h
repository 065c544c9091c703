#pragma once

#include <string>

#include "model/records/DisplayViewData.h"
#include "views/controls/CtrlView.h"

class CtrlViewWaveformControl;
class TAudioBuf;

// A sound on a panel: its name, its waveform, and where it plays and records. It looks at its module on every tick.
class WaveformView : public CtrlView {
public:
    explicit WaveformView(WaveformViewData& record);

    CtrlViewData* GetViewData() const override { return &mRecord; }
    const std::string& GetShownName() const { return mName; }
    CtrlViewWaveformControl* GetWaveform() const { return mpWaveform; }  // null while it is hidden

    bool IsTransparent() const override { return !mLabelArea.IsEmpty() || mUnionArea.IsEmpty(); }
    bool GetOpaqueRegion(ZA::GP::Region& region) override;
    bool Paint(ZA::UIA::Picture& picture, const ZA::GP::Region& region) override;
    void Draw(ViewPainter& painter, const TRect& dirty) override;
    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;

protected:
    virtual const TAudioBuf* GetBuffer() const = 0;  // may be null
    virtual std::string GetName() const = 0;

    void LayoutControlArea() override;
    void LayoutValueArea() override;
    void LayoutUnionArea() override;
    void CloseEditors() override;
    void OnValueChanged() override;
    void OnTick() override;
    bool GetUpdateRegion(ZA::GP::Region& region, uint32_t flags) override;

    WaveformViewData& mRecord;

private:
    static constexpr int32_t kBarSpace = 13;

    int32_t GetInnerWidth() const;
    void PlaceWaveform();
    void RefreshData();
    void MoveMarker(int32_t& marker, int32_t frame);

    CtrlViewWaveformControl* mpWaveform = nullptr;  // lives in the form inside
    std::string mName;
    int32_t mPlayMarker = -1, mRecordMarker = -1;  // frames
};
