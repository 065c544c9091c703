#pragma once

#include "views/editors/WaveformControl.h"

class TAudioBuf;

// The samples of a buffer, for a waveform control.
class KalvoroWaveform : public ZA::DSP::Waveform {
public:
    KalvoroWaveform() { mStepDivisor = 128; }
    float GetSample(uint32_t frame, int32_t channel) override;

    const TAudioBuf* mpBuffer = nullptr;

protected:
    Column Scan(uint32_t first, uint32_t end, int32_t channel) override;
};

// Shows a buffer. Buffers go without notice: its owner hands over the present one before every painting.
class SampleWaveformControl : public WaveformControl {
public:
    SampleWaveformControl() { SetWaveforms(&mScanners[0], &mScanners[1]); }

    // Null: none. True when it holds other samples than the last one; the view then starts at their beginning.
    bool SetBuffer(const TAudioBuf* buffer, bool force = false);

private:
    KalvoroWaveform mScanners[2];
    const void* mSamples = nullptr;  // only compared
};
