/*
 * Gives WaveformView the buffer and name of the module's tape, and watches the record position on
 * each tick to notice progress.
 */
#pragma once

#include "views/samplers/WaveformView.h"

// A tape, as it is recorded.
class TapedeckView : public WaveformView {
public:
    using WaveformView::WaveformView;

    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;

protected:
    const TAudioBuf* GetBuffer() const override;
    std::string GetName() const override;
    void OnTick() override;
    void AppendOwnMenuItems(ZA::UIA::HMenu& menu) override;

private:
    // The position seen at the last tick. It starts at -1, so a first position of 0 already counts
    // as a change.
    float mRecordPosition = -1;
};
