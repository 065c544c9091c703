#pragma once
#include <array>
#include <memory>
#include <string>
#include <vector>

#include "ab/BlockAdapter.h"
#include "ab/MidiClockFollower.h"
#include "ab/MissedMidi.h"
#include "ab/drivers/DriverDevice.h"

namespace ZA::AB {

class DeviceResetHandler;

// Stands between the devices and the client: routes channels, places MIDI inside the block, chooses and starts devices
// and remembers them.
class DeviceBridge : public BlockAdapter {
public:
    explicit DeviceBridge(ImpBase* client);
    ~DeviceBridge() override;

    bool Open(void* window);
    int32_t Close();

    // Starts what was chosen last, or what the machine offers first. False when nothing can be played through.
    bool RestoreDeviceSettings();
    void SaveDeviceSettings();
    void SaveMidiPorts() const;  // only these
    bool LeaveSilence();         // where there was no sound device but there is one now
    // Once in a while on the GUI thread: does what the devices asked for, and takes back one that was gone.
    void ServeDevices();

    // Everything that the user chooses about the sound card.
    struct Setup {
        int32_t device = -1;
        int32_t rate = 44100;
        int32_t latency = 10, inputLatency = 10;  // milliseconds
        InputDeviceEntry input;
        std::array<int32_t, kNumSlots> inputMap, outputMap;

        Setup() { RouteStraight(); }
        void RouteStraight();  // each slot to the device's channel of the same number
    };
    // While the user chooses, the bridge takes no device back by itself. What was plugged in since is listed.
    void BeginSetup();
    void EndSetup() { mIsInSetup = false; }
    bool IsDeviceMissing() const { return !mMissingDevice.empty(); }  // what plays in its place is nobody's choice
    Setup GetSetup() const;
    // In place of what plays, as near as the device can do it. When only its input fails, the answer is false and its
    // output plays.
    bool TrySetup(const Setup& setup);
    void ReleaseAudioDevice();

    int32_t GetAudioDevice() const { return mAudioDevice; }  // -1: none
    int32_t GetMidiDevice() const { return mMidiDevice; }
    const std::vector<int32_t>& GetAudioDevices() const { return mAudioDevices; }
    bool AcquireAudioDevice(int32_t device, bool on);
    bool PrimeAudioDevice(int32_t device, bool on);
    void SetChannelMap(int32_t device, const int32_t* map, int32_t count, bool output);
    void SetMidiPortFlags(int32_t device, const int32_t* flags, int32_t count, bool output);
    std::vector<int32_t> GetSampleRateList(int32_t device) const;  // those of the device that the client can use
    int32_t SetDeviceSampleRate(int32_t device, int32_t rate);
    void SetDeviceLatency(int32_t device, int32_t milliseconds);
    void SetDeviceInputLatency(int32_t device, int32_t milliseconds);
    int32_t GetLatencySetting() const { return mLatency; }
    int32_t GetMappedChannel(bool output, int32_t slot) const { return (output ? mOutputMap : mInputMap)[slot]; }
    bool IsMidiPortOpen(bool output, int32_t port) const;

    bool IsAudioRunning() const override;
    bool IsChannelMuted(bool output, int32_t slot) const { return (output ? mOutputMuted : mInputMuted)[slot]; }
    void SetChannelMute(bool output, int32_t slot, bool mute);
    const int32_t* GetActiveInputChannels() const { return mActiveInputs; }
    const int32_t* GetActiveOutputChannels() const { return mActiveOutputs; }
    void SendMidiEvent(const BridgeMidiEvent& event);

    // What the devices call, with the bridge as their word A.
    static int32_t AudioDeviceCallback(DeviceBlock* block, int32_t, void* bridge, void*);
    static int32_t DeviceServerCallback(MidiMessageRecord* message, int32_t, void* bridge, void*);

protected:
    bool GetNextDeviceMidiEvent(int32_t offset, BridgeMidiEvent& event, int32_t kind, int32_t& next) override;
    void RewindDeviceMidi() override;
    void UpdateTimeInfo(TransportTimeInfo& info) override;

private:
    void ProcessDeviceBlock(DeviceBlock& block);
    void FollowClock();
    int32_t GetBlockFrame(const MidiMessageRecord& message) const;
    BridgeMidiEvent MakeMidiEvent(const MidiMessageRecord& message, int32_t offset) const;
    void MissMidi(uint64_t now);
    bool RouteDeviceChannels(const StreamBlock& inputs, const StreamBlock& outputs, int32_t frames);

    std::string SettingName(const std::string& key) const;
    std::string ReadSetting(const std::string& key) const;
    int32_t ReadSetting(const std::string& key, int32_t otherwise) const;
    void WriteSetting(const std::string& key, const std::string& value) const;

    int32_t FindDevice(const std::string& name) const;
    bool StartStoredDevice(int32_t device);
    bool StartAnyDevice();
    bool StartDevice(Setup setup);
    void ConfigureDevice(const Setup& setup);
    InputDeviceEntry FindStoredInput(int32_t device) const;
    std::vector<std::string> GetMidiPortSettings(bool output) const;
    void RestoreMidiPorts();
    void LookForMissingDevice();

    const int32_t mInstance;  // a second bridge has settings of its own and leaves MIDI to the first
    std::atomic<bool> mIsOpen = false;
    int32_t mAudioDevice = -1;
    int32_t mMidiDevice = -1;
    std::vector<int32_t> mAudioDevices;
    int32_t mLatency = 10;  // milliseconds
    int32_t mInputLatency = 10;
    std::unique_ptr<DeviceResetHandler> mpResetHandler;
    std::string mMissingDevice;  // to go back to when it is there again
    bool mMissingDeviceFailed = false;
    bool mIsInSetup = false;

    // By client slot; -1: not connected.
    std::atomic<int32_t> mInputMap[kNumSlots];
    std::atomic<int32_t> mOutputMap[kNumSlots];
    std::atomic<bool> mInputMuted[kNumSlots] = {};
    std::atomic<bool> mOutputMuted[kNumSlots] = {};
    int32_t mMidiInputs[kNumSlots] = {};
    std::atomic<int32_t> mMidiOutputs[kNumSlots] = {};

    // Of the current block
    int32_t mActiveInputs[kNumSlots] = {};
    int32_t mActiveOutputs[kNumSlots] = {};
    uint32_t mFramePosition = 0;
    int32_t mBlockFrames = 0;
    MidiRing* mpRing = nullptr;
    int32_t mRingBlockStart = 0;
    int32_t mRingRead = 0;
    int32_t mRingFollowed = 0;             // by the clock, which also counts what isn't played
    std::atomic<bool> mWasSilent = false;  // nothing was played before this block
    MissedMidi mMissedMidi;
    MidiClockFollower mFollower;
};

}  // namespace ZA::AB
