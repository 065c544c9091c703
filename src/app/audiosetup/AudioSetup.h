#pragma once

#include <array>
#include <string>
#include <vector>

#include "ab/DeviceBridge.h"
#include "ab/ImpZSA.h"

// What the user is choosing in the audio settings. Whatever concerns the device is tried at once, so that the pages
// show what it really does; a choice that fails is told of and taken back. Nothing is stored before Confirm.
class AudioSetup {
public:
    using Setup = ZA::AB::DeviceBridge::Setup;
    using PortFlags = std::array<int32_t, ZA::AB::ImpBase::kNumSlots>;

    explicit AudioSetup(ZA::AB::ImpZSA& client);
    ~AudioSetup() { mBridge.EndSetup(); }

    static std::string GetDriverTypeName(int32_t type);
    static std::string GetShownName(int32_t device);

    ZA::AB::ImpZSA& GetClient() const { return mClient; }
    const Setup& Get() const { return mSetup; }
    bool IsStandIn() const { return mWasMissing && !mIsChosen; }  // for a device that is away
    int32_t GetDriverType() const;                                // negative without a device
    std::vector<int32_t> ListDriverTypes() const;                 // that the client offers
    std::vector<int32_t> ListDevices(int32_t type) const;
    std::vector<int32_t> ListSampleRates() const { return mBridge.GetSampleRateList(mSetup.device); }

    void SelectDriverType(int32_t type);  // its first device that opens
    void SelectDevice(int32_t device);
    void SelectInputDevice(const InputDeviceEntry& input);
    void SetSampleRate(int32_t rate);
    void SetLatencies(int32_t output, int32_t input);
    void Route(bool output, int32_t slot, int32_t port);  // -1: none. A port serves one slot at most.
    PortFlags& GetMidiPorts(bool output) { return mMidiPorts[output]; }

    void Confirm();
    void Cancel();

private:
    bool Try(const Setup& setup);
    void GoBack();

    ZA::AB::ImpZSA& mClient;
    ZA::AB::DeviceBridge& mBridge;
    const bool mWasMissing;
    Setup mSetup;
    PortFlags mMidiPorts[2];
    bool mHasTried = false;
    bool mIsChosen = false;  // anything about the sound card. Else what is stored stays, also what is away.
};
