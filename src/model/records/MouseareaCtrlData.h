#pragma once

#include "model/records/CtrlData.h"
#include "model/records/DisplayViewData.h"

class MouseareaCtrlData : public CtrlData<MouseareaViewData> {
public:
    using CtrlData::CtrlData;
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    int32_t GetFormatVersion() const override { return 8; }

    bool mIncremental = false;        // drags move on from the present value
    bool mRightMouseThrough = false;  // right clicks reach the control underneath
};
