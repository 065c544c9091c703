#pragma once
#include <cstdint>

#include "ab/BridgeMidiEvent.h"
#include "tools/TStr.h"

namespace ZA::AB {

class DeviceBridge;
class IInstrument;

// What the audio bridge asks of the program that it plays, and what the program asks of the bridge. Process runs on the
// audio thread, everything else on the GUI thread.
class ImpBase {
public:
    static constexpr int32_t kNumSlots = 32;

    virtual ~ImpBase() = default;
    ImpBase(const ImpBase&) = delete;
    ImpBase& operator=(const ImpBase&) = delete;

    virtual bool Init(void* /*window*/) { return true; }
    virtual void Exit() {}
    virtual void RewindMidiEvents();  // the block's messages can be read again

    // The buffers of the current block by the client's own slots; null where nothing is connected.
    virtual float** MapOutputBuffers(float** buffers, int32_t count);
    virtual float** MapInputBuffers(float** buffers, int32_t count);

    virtual void SetOverloadGuard(bool on, int32_t percent);
    virtual bool StopOnOverload() { return false; }
    virtual void OnMidiSysex(const BridgeMidiEvent&) {}
    virtual void OnMidiShortMessage(const BridgeMidiEvent&) {}
    virtual void Process(float** inputs, float** outputs, int32_t numInputs, int32_t numOutputs, int32_t frames) = 0;
    virtual bool AcceptsSampleRate(float rate) = 0;
    virtual void GetInputChannelName(int32_t slot, TStr& name) = 0;
    virtual void GetOutputChannelName(int32_t slot, TStr& name) = 0;
    virtual int32_t GetNumInputs() = 0;
    virtual int32_t GetNumOutputs() = 0;
    virtual void SetSampleRate(float rate) = 0;
    virtual void OnStateChange(int32_t /*state*/) {}
    virtual void OnDeviceMessage(const TStr& text);  // one line for the user; empty: all is well again
    virtual IInstrument* GetInstrument() { return nullptr; }

    bool Open(void* window);
    void Close();
    bool RestoreDeviceSettings();  // false when there is nothing to play through
    bool IsAudioRunning() const;

    void SetMute(bool mute);  // counted
    void SetConversionEnabled(bool on);
    void SetClipOutputs(bool on);
    void SetRateFactor(bool on, int32_t divisor, int32_t multiplier);
    void SetChannelMute(bool output, int32_t slot, bool mute);

    // The next short message of the block when it lies at this offset; next is where it lies, or -1 without one.
    bool GetMidiEvent(int32_t offset, BridgeMidiEvent& event, int32_t* next);
    void SendMidiEvent(const BridgeMidiEvent& event);

    const int32_t* GetActiveInputChannels() const;
    const int32_t* GetActiveOutputChannels() const;
    int32_t GetDeviceRate() const;
    float GetCpuLoad() const;  // percent, of the last block
    DeviceBridge* GetBridge() const { return mpBridge; }

protected:
    ImpBase() = default;

    DeviceBridge* mpBridge = nullptr;
    float* mOutputBuffers[kNumSlots] = {};
    float* mInputBuffers[kNumSlots] = {};

private:
    float** MapBuffers(float** mapped, float** buffers, int32_t count, bool output);
};

}  // namespace ZA::AB
