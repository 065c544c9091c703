/*
 * Holds the audio settings being edited and tries device changes on the bridge as they are made.
 * Each such choice copies mSetup, changes the copy and passes it to Try, which adopts what the
 * bridge reports or goes back to the last setup. Routing and MIDI ports are only noted until
 * Confirm. mHasTried records that the device was touched and may need restoring, mIsChosen that
 * there is a sound card choice worth storing.
 */
#include "app/audiosetup/AudioSetup.h"

#include <algorithm>

#include "ab/DeviceProperties.h"
#include "ab/drivers/DeviceServer.h"
#include "tools/TMessageText.h"

using namespace ZA::AB;

namespace {

enum DriverType : int32_t { kJackDriver = 1, kAlsaDriver, kLoopingAlsaDriver };

}  // namespace

AudioSetup::AudioSetup(ImpZSA& client)
    : mClient(client), mBridge(*client.GetBridge()), mWasMissing(mBridge.IsDeviceMissing()) {
    // The destructor makes the matching EndSetup call. Whether the device is missing was read
    // before this, in the initialiser list.
    mBridge.BeginSetup();
    mSetup = mBridge.GetSetup();
    for (const bool output : {false, true})
        for (int32_t port = 0; port < ImpBase::kNumSlots; ++port)
            mMidiPorts[output][port] = mBridge.IsMidiPortOpen(output, port);
    // With no device set, the default one is opened if it can start, so that the pages have
    // something to show.
    if (const int32_t first = GetDefaultAudioDevice(); mSetup.device < 0 && CanDeviceStart(first)) SelectDevice(first);
    // SelectDevice may just have set the flag. While the stored device is away, a default opened
    // in its place doesn't count as the user's choice.
    mIsChosen &= !mWasMissing;
}

std::string AudioSetup::GetDriverTypeName(int32_t type) {
    switch (type) {
        case kJackDriver: return "Jack";
        case kAlsaDriver: return "Alsa";
        case kLoopingAlsaDriver: return "Alsa (looping buffer)";
        default: return "--";
    }
}

std::string AudioSetup::GetShownName(int32_t device) {
    TStr name;
    return GetDeviceName(device, name) == 0 ? WithoutDriverMark(name.Text()) : "- not selected -";
}

int32_t AudioSetup::GetDriverType() const { return ZA::AB::GetDriverType(mSetup.device); }

std::vector<int32_t> AudioSetup::ListDriverTypes() const {
    std::vector<int32_t> types;
    for (const int32_t device : mBridge.GetAudioDevices()) {
        const int32_t type = ZA::AB::GetDriverType(device);
        const bool isOffered =
            type >= 0 && type < std::ssize(mClient.mOffersDriverType) && mClient.mOffersDriverType[type];
        // Several devices can share a driver type; each type is listed once, in order of first
        // appearance, so 2, 2, 1 gives 2, 1.
        if (isOffered && !std::ranges::count(types, type)) types.push_back(type);
    }
    return types;
}

std::vector<int32_t> AudioSetup::ListDevices(int32_t type) const {
    std::vector<int32_t> devices = mBridge.GetAudioDevices();
    std::erase_if(devices, [type](int32_t device) { return ZA::AB::GetDriverType(device) != type; });
    return devices;
}

// ---- Choices

bool AudioSetup::Try(const Setup& setup) {
    mHasTried = true;
    if (mBridge.TrySetup(setup)) {
        // Read back from the bridge, since the device may have settled on other values than those
        // asked for.
        mSetup = mBridge.GetSetup();
        mIsChosen = true;
        return true;
    }
    // The others have said why.
    if (ZA::AB::GetDriverType(setup.device) == kJackDriver)
        ShowTextMessageOk("Could not open the Jack server. Is it running?");
    GoBack();
    return false;
}

void AudioSetup::GoBack() {
    mBridge.ReleaseAudioDevice();
    if (mSetup.device >= 0 && CanDeviceStart(mSetup.device)) mBridge.TrySetup(mSetup);
    // If reopening failed, this takes over what the bridge has now, so mSetup doesn't name a
    // device that isn't open.
    mSetup.device = mBridge.GetAudioDevice();
}

void AudioSetup::SelectDriverType(int32_t type) {
    if (type == GetDriverType()) return;
    mHasTried = true;
    mBridge.ReleaseAudioDevice();  // the new interface may want the same card
    // The first device that can start is selected and ends the search. mSetup still holds the old
    // device until Try succeeds, so a failure there leads back to it.
    for (const int32_t device : ListDevices(type))
        if (CanDeviceStart(device)) return SelectDevice(device);
    GoBack();
    ShowTextMessageOk("No device of the interface \"" + GetDriverTypeName(type) + "\" can be opened." +
                      (type == kJackDriver ? " Is the server running?" : ""));
}

void AudioSetup::SelectDevice(int32_t device) {
    if (device == mSetup.device && !IsStandIn()) return;
    Setup setup = mSetup;
    setup.device = device;
    setup.RouteStraight();
    Try(setup);
}

void AudioSetup::SelectInputDevice(const InputDeviceEntry& input) {
    Setup setup = mSetup;
    setup.input = input;
    // The old routes belong to the previous input, so the map starts from its default.
    setup.inputMap = Setup().inputMap;
    Try(setup);
}

void AudioSetup::SetSampleRate(int32_t rate) {
    Setup setup = mSetup;
    setup.rate = rate;
    Try(setup);
}

void AudioSetup::SetLatencies(int32_t output, int32_t input) {
    Setup setup = mSetup;
    setup.latency = output;
    setup.inputLatency = input;
    Try(setup);
}

void AudioSetup::Route(bool output, int32_t slot, int32_t port) {
    auto& map = output ? mSetup.outputMap : mSetup.inputMap;
    // Frees the port from the slot that had it. With slots 0 and 1 on ports 0 and 1, routing slot
    // 0 to port 1 gives 1 and -1. For port -1 this changes nothing.
    std::ranges::replace(map, port, -1);
    map[slot] = port;
    mIsChosen = true;
}

// ---- The end

void AudioSetup::Confirm() {
    if (mIsChosen) {
        mHasTried = true;
        // Routes changed since the last try reach the device only here.
        mBridge.TrySetup(mSetup);
        mClient.OnDeviceMessage("");
    }
    // Without an open device the choice isn't stored; the earlier settings are restored instead.
    const bool isKept = mIsChosen && mBridge.GetAudioDevice() >= 0;
    if (!isKept) Cancel();
    // Comes after a possible Cancel, so the MIDI ports are applied on top of the restored
    // settings. They are saved in either case.
    for (const bool output : {false, true})
        mBridge.SetMidiPortFlags(mBridge.GetMidiDevice(), mMidiPorts[output].data(), ImpBase::kNumSlots, output);
    isKept ? mBridge.SaveDeviceSettings() : mBridge.SaveMidiPorts();
}

void AudioSetup::Cancel() {
    // If nothing was tried, the running device is left undisturbed.
    if (mHasTried) mBridge.RestoreDeviceSettings();
}
