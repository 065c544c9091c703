/*
 * Opens and closes the bridge, starts and stops its sound device, and keeps the user's choices in
 * the settings. Starting a device has a fixed order: acquire it, choose its input, configure rate,
 * latencies and channels, then prime it. RestoreDeviceSettings tries the stored device and falls
 * back on another, remembering the missing one by name. ServeDevices, called now and then, notices
 * a loss or a new rate and looks for the missing device. Since a successful acquire or release
 * clears that name, whoever needs it has to set it afterwards.
 */
#include <algorithm>
#include <cstring>
#include <numeric>

#include "ab/DeviceBridge.h"
#include "ab/DeviceProperties.h"
#include "ab/DeviceResetHandler.h"
#include "ab/ImpBase.h"
#include "ab/drivers/DeviceServer.h"
#include "gp/Settings.h"
#include "platform/Clock.h"
#include "platform/wave/WaveSystem.h"

namespace ZA::AB {
namespace {

// Used for a second search, after one by the whole name has found nothing.
constexpr size_t kComparedLetters = 20;  // of a device's name
constexpr int32_t kServerVersion = 0x10001;

int32_t sOpenBridges = 0;  // they share the server

std::string NameOf(int32_t device) {
    TStr name;
    GetDeviceName(device, name);
    return name.c_str();
}

// What plays where there is nothing else. That is nobody's choice.
bool IsSilent(int32_t device) { return device >= 0 && NameOf(device).ends_with(platform::kSilentOutputName); }

std::string InQuotes(const std::string& name) { return '"' + WithoutDriverMark(name) + '"'; }

// A stored channel or port; anything else than a slot's number is none.
int32_t AsSlot(int32_t stored) { return stored >= 0 && stored < BlockAdapter::kNumSlots ? stored : -1; }

// Synths put the number of their process in brackets, which is another one each time.
std::string WithoutProcess(const std::string& name) {
    // Only the digits go and the brackets stay, so "Synth (1234)" and "Synth (87)" both become
    // "Synth ()".
    std::string kept;
    bool isInBrackets = false;
    for (const char letter : name) {
        if (letter == '(' || letter == ')') isInBrackets = letter == '(';
        if (!isInBrackets || letter < '0' || letter > '9') kept += letter;
    }
    return kept;
}

std::string MidiPortSetting(bool output, const std::string& port) {
    return (output ? "MidiOutPort " : "MidiInPort ") + port;
}

int32_t ClampLatency(int32_t device, int32_t milliseconds, bool (*getRange)(int32_t, int32_t&, int32_t&)) {
    int32_t minimum = 1, maximum = 400;
    // Both limits are set again, since a failed or senseless answer may have changed them, and
    // std::clamp is undefined when the minimum is above the maximum.
    if (!getRange(device, minimum, maximum) || minimum > maximum) minimum = 1, maximum = 400;
    return std::clamp(milliseconds, minimum, maximum);
}

}  // namespace

bool DeviceBridge::Open(void* window) {
    if (mIsOpen) return true;
    OpenDeviceServer(kServerVersion, window);
    ++sOpenBridges;
    // Needed before any sound device is acquired, because AcquireAudioDevice uses it without a
    // check.
    mpResetHandler = std::make_unique<DeviceResetHandler>(*this);
    ReadAudioDeviceList(mAudioDevices);
    std::vector<int32_t> midiDevices;
    ReadMidiDeviceList(midiDevices);
    // Only the bridge with number 0 takes the MIDI device; in the others mMidiDevice stays -1, and
    // Close then leaves the server's callback alone.
    if (!midiDevices.empty() && mInstance == 0) {
        SetServerCallback(DeviceServerCallback);
        mMidiDevice = midiDevices.front();
        AcquireDevice(mMidiDevice, 1);
        SetDeviceCallback(mMidiDevice, AudioDeviceCallback, this, this);
        PrimeDevice(mMidiDevice, 1);
    }
    // Last, because the callbacks look at it: until now a block is answered with silence and a
    // MIDI message is dropped.
    mIsOpen = true;
    return true;
}

int32_t DeviceBridge::Close() {
    if (!mIsOpen) return 0;
    // The server holds a bare pointer to the handler, so it has to let go of it before the handler
    // is destroyed below.
    SetDeviceNotifier(nullptr);
    ReleaseAudioDevice();
    mpResetHandler.reset();
    if (mMidiDevice >= 0) {
        PrimeDevice(mMidiDevice, 0);
        AcquireDevice(mMidiDevice, 0);
        SetServerCallback(nullptr);
        mMidiDevice = -1;
    }
    mIsOpen = false;
    // Only the last bridge to close shuts the server and returns its result; the others return 0.
    return --sOpenBridges == 0 ? CloseDeviceServer() : 0;
}

bool DeviceBridge::AcquireAudioDevice(int32_t device, bool on) {
    if (on) {
        // A loss that the former device reported would otherwise make ServeDevices release the new
        // one.
        mpResetHandler->TakeLoss();  // of the one before
        SetDeviceNotifier(mpResetHandler.get());
    }
    if (AcquireDevice(device, on) != 0) return false;
    if (on) SetDeviceCallback(device, AudioDeviceCallback, this, this);
    mAudioDevice = on ? device : -1;
    // This happens on a release too. RestoreDeviceSettings and ServeDevices therefore set the
    // missing name only after their calls to this method.
    mMissingDevice.clear();
    return true;
}

bool DeviceBridge::PrimeAudioDevice(int32_t device, bool on) {
    if (on) {
        const int64_t latency = GetDeviceLatency(device);
        // In samples: 10 ms at 48000 are 480. A device that gives no latency is taken to have one
        // buffer of it. The product is formed in 64 bits before it is divided.
        mFollower.mLatency =
            latency ? static_cast<int32_t>(latency * GetDeviceSampleRate(device) / 1000) : GetDeviceBufferSize(device);
        mFramePosition = 0;
        // Makes the first block put aside the MIDI that came while nothing played, instead of
        // playing it in a heap.
        mWasSilent = true;
    }
    return PrimeDevice(device, on) == 0;
}

void DeviceBridge::ReleaseAudioDevice() {
    if (mAudioDevice < 0) return;
    PrimeAudioDevice(mAudioDevice, false);
    AcquireAudioDevice(mAudioDevice, false);
    // Set here as well, because AcquireAudioDevice returns early and keeps the number when the
    // device can't be released.
    mAudioDevice = -1;
}

void DeviceBridge::SetChannelMap(int32_t device, const int32_t* map, int32_t count, bool output) {
    auto& ownMap = output ? mOutputMap : mInputMap;
    for (int32_t i = 0; i < std::min(count, kNumSlots); ++i) ownMap[i] = AsSlot(map[i]);
    for (int32_t port = 0, ports = CountPorts(device, output); port < ports; ++port) {
        // A port is on as long as at least one slot uses it. With slots 0 and 1 both on port 0 and
        // the rest on -1, port 0 is on and port 1 is off.
        const bool isUsed = std::find(std::begin(ownMap), std::end(ownMap), port) != std::end(ownMap);
        SetEnabledPort(device, port, output, isUsed);
        SetActivePort(device, port, output, isUsed);
    }
}

void DeviceBridge::SetMidiPortFlags(int32_t device, const int32_t* flags, int32_t count, bool output) {
    for (int32_t port = 0; port < std::min(count, kNumSlots); ++port) {
        const bool isOpen = flags[port] != 0;
        if (output) {
            mMidiOutputs[port] = isOpen;
        } else {
            mMidiInputs[port] = isOpen;
        }
        SetPortDescription(device, port, output, isOpen, isOpen);
    }
}

std::vector<int32_t> DeviceBridge::GetSampleRateList(int32_t device) const {
    std::vector<int32_t> rates = GetDeviceSampleRates(device);
    std::erase_if(rates, [this](int32_t rate) { return !IsSampleRateUsable(rate); });
    return rates;
}

int32_t DeviceBridge::SetDeviceSampleRate(int32_t device, int32_t rate) {
    // The adapter is told the rate before the device, and the result is the rate that was asked
    // for. ConfigureDevice reads back what the device has really taken.
    SetSampleRate(rate);
    SetDeviceProperty("SampleRate", device, &rate, sizeof rate);
    return rate;
}

void DeviceBridge::SetDeviceLatency(int32_t device, int32_t milliseconds) {
    // Keeps the clamped value, so GetSetup and the settings hold what the device was told and not
    // what was asked for.
    mLatency = ClampLatency(device, milliseconds, GetLatencyRange);
    SetDeviceProperty("Latency", device, &mLatency, sizeof mLatency);
}

void DeviceBridge::SetDeviceInputLatency(int32_t device, int32_t milliseconds) {
    mInputLatency = ClampLatency(device, milliseconds, GetInputLatencyRange);
    SetDeviceProperty("SetInLatency", device, &mInputLatency, sizeof mInputLatency);
}

std::string DeviceBridge::SettingName(const std::string& key) const {
    // The first bridge has "AB Latency", the one with number 1 has "AB 1 Latency".
    return mInstance == 0 ? "AB " + key : "AB " + std::to_string(mInstance) + ' ' + key;
}

std::string DeviceBridge::ReadSetting(const std::string& key) const {
    std::string value;
    GlobalSettings().ReadString(SettingName(key).c_str(), "", value);
    return value;
}

int32_t DeviceBridge::ReadSetting(const std::string& key, int32_t otherwise) const {
    int32_t value;
    GlobalSettings().ReadInt(SettingName(key).c_str(), otherwise, value);
    return value;
}

void DeviceBridge::WriteSetting(const std::string& key, const std::string& value) const {
    GlobalSettings().WriteString(SettingName(key).c_str(), value);
}

// By its whole name, else by how it begins: names change their ends with every port that they are plugged into.
int32_t DeviceBridge::FindDevice(const std::string& name) const {
    // The first round compares whole names over the entire list, so an exact match further down
    // wins over a similar beginning further up. A name shorter than 20 letters has to match whole
    // in the second round too.
    for (const size_t compared : {std::string::npos, kComparedLetters}) {
        for (const int32_t device : mAudioDevices) {
            if (NameOf(device).substr(0, compared) == name.substr(0, compared)) return device;
        }
    }
    return -1;
}

bool DeviceBridge::RestoreDeviceSettings() {
    RestoreMidiPorts();
    ReleaseAudioDevice();
    const std::string stored = ReadSetting("AudioDevice");
    if (stored.empty()) {
        // Nothing has been chosen yet, so whatever starts is stored as the choice.
        if (!StartAnyDevice()) return false;
        SaveDeviceSettings();
        return true;
    }
    const int32_t device = FindDevice(stored);
    if (device >= 0 && StartStoredDevice(device)) {
        if (GetClient()) GetClient()->OnDeviceMessage("");
        return true;
    }
    // The substitute isn't saved, so the stored name stays the user's choice. The missing name is
    // set only now because starting the substitute has cleared it.
    const bool plays = StartAnyDevice();
    mMissingDevice = stored;
    if (GetClient()) {
        const std::string now =
            plays ? "Playing through " + InQuotes(NameOf(mAudioDevice)) + " until it is back." : "There is no other.";
        GetClient()->OnDeviceMessage(("The sound device " + InQuotes(stored) + " isn't there. " + now).c_str());
    }
    return plays;
}

bool DeviceBridge::LeaveSilence() {
    if (!IsSilent(mAudioDevice)) return false;
    // The list is read again only when the search has found something new.
    if (FindNewDevices() > 0) ReadAudioDeviceList(mAudioDevices);
    if (GetClient()) GetClient()->OnDeviceMessage("");
    RestoreDeviceSettings();
    return !IsSilent(mAudioDevice);
}

bool DeviceBridge::StartStoredDevice(int32_t device) {
    Setup setup;
    setup.device = device;
    setup.rate = ReadSetting("SampleRate", 44100);
    for (int32_t slot = 0; slot < kNumSlots; ++slot) {
        // A slot without a stored channel stays unconnected, unlike in a fresh Setup, where slots
        // go straight through.
        setup.outputMap[slot] = ReadSetting("OutputChannel " + std::to_string(slot), -1);
        setup.inputMap[slot] = ReadSetting("InputChannel " + std::to_string(slot), -1);
    }
    return StartDevice(setup);
}

// What the machine offers first, else any other. No microphone is opened unasked: desktops warn of a program that
// listens. A server that has its inputs with its outputs gives both.
bool DeviceBridge::StartAnyDevice() {
    // The default is tried first and may come up again in the list; where there is none, its
    // negative number is passed over below.
    std::vector<int32_t> devices{GetDefaultAudioDevice()};
    devices.insert(devices.end(), mAudioDevices.begin(), mAudioDevices.end());
    for (const int32_t device : devices) {
        if (device < 0) continue;
        Setup setup;
        setup.device = device;
        // A list of separate inputs means that capturing is a choice of its own, so no slot is
        // connected to one. Without such a list the straight map from Setup remains.
        if (!GetInputDeviceList(device).empty()) setup.inputMap.fill(-1);
        setup.rate = GetDeviceSampleRate(device);
        if (!StartDevice(setup)) continue;
        if (GetClient() && IsSilent(device)) {
            GetClient()->OnDeviceMessage("There is no sound device: playing in silence.");
        }
        return true;
    }
    return false;
}

// Latencies and the input device are the stored ones.
bool DeviceBridge::StartDevice(Setup setup) {
    if (!AcquireAudioDevice(setup.device, true)) return false;
    // Comes before ConfigureDevice, which counts the input ports and drops channels beyond them.
    SetInputDevice(setup.device, FindStoredInput(setup.device));
    setup.latency = ReadSetting("Latency", 10);
    setup.inputLatency = ReadSetting("InputLatency", 10);
    ConfigureDevice(setup);
    // A failed start still counts when the device is primed all the same: its output plays and
    // only the input is lacking. TrySetup answers false in that case, so that the user hears of
    // it.
    if (PrimeAudioDevice(setup.device, true) || IsDevicePrimed(setup.device) == 1) return true;
    AcquireAudioDevice(setup.device, false);
    return false;
}

void DeviceBridge::ConfigureDevice(const Setup& setup) {
    const int32_t device = setup.device;
    SetDeviceSampleRate(device, setup.rate < 8000 || setup.rate > 192000 ? 44100 : setup.rate);
    const int32_t actualRate = GetDeviceSampleRate(device);
    // The device may have kept another rate than the one asked for. The adapter has to know the
    // real one, or it would convert from a wrong rate and play at a wrong pitch.
    if (actualRate != GetDeviceRate()) SetDeviceSampleRate(device, actualRate);
    SetDeviceLatency(device, setup.latency);
    SetDeviceInputLatency(device, setup.inputLatency);

    for (const bool output : {true, false}) {
        const int32_t ports = CountPorts(device, output);
        // Without a client there are no slots, and the whole map becomes -1.
        const int32_t slots = GetClient() ? output ? GetClient()->GetNumOutputs() : GetClient()->GetNumInputs() : 0;
        std::array<int32_t, kNumSlots> map = output ? setup.outputMap : setup.inputMap;
        // For a client with two outputs on a device with one port, the map 0, 1, 2 and so on
        // becomes 0, -1, -1 and so on.
        for (int32_t slot = 0; slot < kNumSlots; ++slot)
            if (slot >= slots || map[slot] >= ports) map[slot] = -1;
        SetChannelMap(device, map.data(), kNumSlots, output);
    }
}

// None when it isn't there.
InputDeviceEntry DeviceBridge::FindStoredInput(int32_t device) const {
    const std::string stored = ReadSetting("AudioInputDevice");
    // As in FindDevice, whole names are compared over the full list before beginnings are.
    for (const size_t compared : {sizeof InputDeviceEntry::name, kComparedLetters})
        for (const InputDeviceEntry& entry : GetInputDeviceList(device))
            if (std::strncmp(entry.name, stored.c_str(), compared) == 0) return entry;
    return {};
}

void DeviceBridge::Setup::RouteStraight() {
    std::iota(inputMap.begin(), inputMap.end(), 0);
    outputMap = inputMap;
}

void DeviceBridge::BeginSetup() {
    // From here on ServeDevices returns before it takes a loss or a new rate from the handler.
    mIsInSetup = true;
    if (FindNewDevices() > 0) ReadAudioDeviceList(mAudioDevices);
}

DeviceBridge::Setup DeviceBridge::GetSetup() const {
    Setup setup;
    setup.device = mAudioDevice;
    setup.rate = GetDeviceRate();
    setup.latency = mLatency;
    setup.inputLatency = mInputLatency;
    GetActiveInputDevice(mAudioDevice, setup.input);
    std::copy_n(mInputMap, kNumSlots, setup.inputMap.begin());
    std::copy_n(mOutputMap, kNumSlots, setup.outputMap.begin());
    return setup;
}

bool DeviceBridge::TrySetup(const Setup& setup) {
    // What played is given up first, so after a failure nothing may be playing. A caller that
    // wants the old state back needs a GetSetup from before.
    ReleaseAudioDevice();
    if (!AcquireAudioDevice(setup.device, true)) return false;
    SetInputDevice(setup.device, setup.input);
    ConfigureDevice(setup);
    if (PrimeAudioDevice(setup.device, true)) return true;
    // When the output has started without the input, it is left running although the answer is
    // false.
    if (IsDevicePrimed(setup.device) != 1) ReleaseAudioDevice();
    return false;
}

// One for each port that is there. By name, since ports have other numbers when one is missing; alike ones in order.
std::vector<std::string> DeviceBridge::GetMidiPortSettings(bool output) const {
    std::vector<std::string> settings;
    std::map<std::string, int32_t> alike;
    TStr port;
    // Goes on until a number has no name, so an entry's index in the result is the port's number.
    // The callers count on that.
    while (std::ssize(settings) < kNumSlots &&
           GetPortName(mMidiDevice, output, static_cast<int32_t>(settings.size()), port)) {
        const std::string name = MidiPortSetting(output, WithoutProcess(port.Text())) + ' ';
        // The count starts at 1 for a new name: two inputs called "Synth" get "MidiInPort Synth 1"
        // and "MidiInPort Synth 2". They can change places if the system lists them in another
        // order.
        settings.push_back(name + std::to_string(++alike[name]));
    }
    return settings;
}

// A port without a name in the settings takes over what an earlier version has stored for its number.
void DeviceBridge::RestoreMidiPorts() {
    for (const bool output : {false, true}) {
        std::vector<int32_t> flags;
        for (const std::string& setting : GetMidiPortSettings(output)) {
            // The size of flags is the number of the port at hand. With nothing stored under
            // number or name, inputs are open and outputs are closed.
            const int32_t ofNumber = ReadSetting(MidiPortSetting(output, std::to_string(flags.size())), !output);
            flags.push_back(ReadSetting(setting, ofNumber));
        }
        SetMidiPortFlags(mMidiDevice, flags.data(), static_cast<int32_t>(flags.size()), output);
    }
    // Stores the result under the names, so that the numbers aren't needed the next time.
    SaveMidiPorts();
}

void DeviceBridge::SaveMidiPorts() const {
    GlobalSettings().Claim(SettingName("Midi"));
    std::map<std::string, int32_t> numbers;
    for (const bool output : {false, true}) {
        int32_t port = 0;
        for (const std::string& setting : GetMidiPortSettings(output)) {
            const std::string old = MidiPortSetting(output, std::to_string(port));
            // An old entry that differs from the default is set back to it once its value has gone
            // over to the name. Otherwise an unknown port that gets this number later would
            // inherit it.
            if (ReadSetting(old, !output) != !output) numbers[SettingName(old)] = !output;  // it is served
            // Raises the number for the next round, so the old key above has to be made before
            // this.
            numbers[SettingName(setting)] = IsMidiPortOpen(output, port++);
        }
    }
    GlobalSettings().WriteInts(numbers);
}

void DeviceBridge::SaveDeviceSettings() {
    SaveMidiPorts();
    // What plays in place of a missing device isn't the user's choice.
    if (mAudioDevice < 0 || IsDeviceMissing() || IsSilent(mAudioDevice)) return;
    GlobalSettings().Claim(SettingName(""));  // all of this device, else another's channels stay with it
    // An input or a channel that isn't there now stays chosen.
    const bool isSameDevice = FindDevice(ReadSetting("AudioDevice")) == mAudioDevice;
    // Numbers are collected and written at the end, because the loop and FindStoredInput still
    // compare with what was stored before.
    std::map<std::string, int32_t> numbers;
    for (const bool output : {false, true}) {
        for (int32_t slot = 0; slot < kNumSlots; ++slot) {
            const std::string key = (output ? "OutputChannel " : "InputChannel ") + std::to_string(slot);
            const int32_t port = GetMappedChannel(output, slot), stored = ReadSetting(key, -1);
            // A stored channel 5 is kept while the same device shows only two ports. A stored
            // channel 1 would be replaced by -1, since that port is there and the user has
            // disconnected it.
            const bool isAway = isSameDevice && port < 0 && stored >= CountPorts(mAudioDevice, output);
            numbers[SettingName(key)] = isAway ? stored : port;
        }
    }
    numbers[SettingName("SampleRate")] = GetDeviceSampleRate(mAudioDevice);
    numbers[SettingName("Latency")] = mLatency;
    numbers[SettingName("InputLatency")] = GetDeviceInputLatency(mAudioDevice);
    InputDeviceEntry input;
    GetActiveInputDevice(mAudioDevice, input);
    // The stored input is left alone only when the device is the same, no input is active and the
    // stored one can't be found. If it can be found, having none active is a choice and is saved.
    if (!isSameDevice || input.device >= 0 || *FindStoredInput(mAudioDevice).name)
        WriteSetting("AudioInputDevice", input.name);
    WriteSetting("AudioDevice", NameOf(mAudioDevice));
    GlobalSettings().WriteInts(numbers);
}

void DeviceBridge::ServeDevices() {
    // With no device running, the ring would otherwise go unread; the present time stands in for
    // that of a block.
    if (mAudioDevice < 0 && mpRing) MissMidi(platform::MicroTicks());  // no block takes what comes
    if (!mpResetHandler || mIsInSetup) return;
    // The loss is taken even when there is no device, so that it doesn't linger and hit the next
    // one.
    if (mpResetHandler->TakeLoss() && mAudioDevice >= 0) {
        const std::string name = NameOf(mAudioDevice);
        ReleaseAudioDevice();
        // The name was fetched while the device was still held, and is set after the release,
        // which clears it. The search for the device begins with the next call.
        mMissingDevice = name;
        if (GetClient()) GetClient()->OnDeviceMessage(("The sound device " + InQuotes(name) + " is gone.").c_str());
        return;
    }
    const int32_t rate = mpResetHandler->TakeNewRate();
    // A rate that the bridge already uses is ignored, so an echo of its own change doesn't set it
    // again.
    if (rate > 0 && mAudioDevice >= 0 && rate != GetDeviceRate()) SetDeviceSampleRate(mAudioDevice, rate);
    if (!mMissingDevice.empty()) LookForMissingDevice();
}

void DeviceBridge::LookForMissingDevice() {
    // A copy, because RestoreDeviceSettings below changes the member.
    const std::string name = mMissingDevice;
    int32_t device = FindDevice(name);
    if (device < 0 && FindNewDevices() > 0) {
        ReadAudioDeviceList(mAudioDevices);
        device = FindDevice(name);
    }
    // One that promises to start and then doesn't is left alone until it has been away again.
    const bool canStart = device >= 0 && CanDeviceStart(device);
    if (canStart && !mMissingDeviceFailed) RestoreDeviceSettings();
    // True when the device could start but is still missing, which keeps the next calls from
    // stopping the substitute for another vain try. As soon as it can't start or isn't found, this
    // turns false, and its return is tried once more.
    mMissingDeviceFailed = canStart && !mMissingDevice.empty();
}

}  // namespace ZA::AB
