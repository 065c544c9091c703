/*
 * Presents the program to the audio bridge as an instrument with a fixed set of channels that
 * takes any sample rate, and leaves the rest to the controller.
 */
#pragma once

#include <memory>

#include "ab/ImpZSA.h"
#include "engine/MidiRecord.h"

class TKalvoro;

// The program's side of the audio bridge: owns the document controller and hands it every block.
class KalvoroAudioBridge : public ZA::AB::ImpZSA {
public:
    static constexpr int32_t kNumChannels = 16;  // each way

    KalvoroAudioBridge();
    // Defined in the source file, where TKalvoro is complete; with the forward declaration alone
    // the unique_ptr couldn't delete it.
    ~KalvoroAudioBridge() override;
    // Stays the bridge's property, so the pointer is of no use once the bridge is gone.
    TKalvoro* GetController() const { return mpController.get(); }

    void Process(float** inputs, float** outputs, int32_t numInputs, int32_t numOutputs, int32_t frames) override;
    bool AcceptsSampleRate(float) override { return true; }
    void GetInputChannelName(int32_t slot, TStr& name) override;
    void GetOutputChannelName(int32_t slot, TStr& name) override;
    int32_t GetNumInputs() override { return kNumChannels; }
    int32_t GetNumOutputs() override { return kNumChannels; }
    void SetSampleRate(float rate) override;
    void OnStateChange(int32_t state) override;
    void OnDeviceMessage(const TStr& text) override;
    ZA::AB::IInstrument* GetInstrument() override;

private:
    std::unique_ptr<TKalvoro> mpController;
};
