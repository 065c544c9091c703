#pragma once

#include "model/records/CtrlViewData.h"

// The records of controls that only show something, and of the mouse area.

class GraphViewData : public CtrlViewData {
public:
    GraphViewData();
    void SetOwner(TSModul* module, int32_t panel) override;  // only a Scope starts shown
};
class DelayGraphViewData : public CtrlViewData {
public:
    DelayGraphViewData();
};

class IntcomViewData : public CtrlViewData {  // the menu button of an IC Send
public:
    IntcomViewData();
};

class TextViewData : public CtrlViewData {
public:
    TextViewData();
    void Read(TInOut& stream, int32_t fileVersion) override;
};

// Samples and tapes.
class WaveformViewData : public CtrlViewData {
public:
    static constexpr int32_t kNothingStored = 0x7F7FFFFF;  // the largest float

    WaveformViewData();
    void SetOwner(TSModul* module, int32_t panel) override;
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    int32_t GetRecordVersion() const override { return 9; }

    bool mHorizontalScrollbar = false;  // always shown; the zoom below is kept with it
    bool mVerticalScrollbar = false;
    int32_t mStoredZoom = kNothingStored;  // bits of floats
    int32_t mStoredPosition = kNothingStored;
    bool mShowLoopMarkers = true;
    bool mShowPosition1 = true;   // where it plays
    bool mShowPosition2 = false;  // where it records
    void Toggle(bool WaveformViewData::*option);

private:
    void ReadOldLayout(TInOut& stream, int32_t fileVersion);
};
class SamplerViewData : public WaveformViewData {};
class TapedeckViewData : public WaveformViewData {};

class MouseareaViewData : public CtrlViewData {
public:
    MouseareaViewData();
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    int32_t GetRecordVersion() const override { return 7; }

    uint32_t mActiveColour = 0, mInactiveColour = 0;  // ARGB
    int32_t mOffsetX = 0, mOffsetY = 0;               // these four are kept as signed bytes
    int32_t mOutline = 0;                             // 0 none, 1 rectangle, 2 bar
    int32_t mActiveState = 0;                         // 0 selected; 1 left, 2 right, 3 centre button held
};

TPoint ReadOldPoint(TInOut& stream);  // a place or size in a file up to version 312
