/*
 * Holds what the two kinds of wave device share: state, ports, properties, buffers and the
 * conversion between 16-bit samples and floats. Acquire asks the system for channels and rates and
 * makes the ports; Prime then leads to Start and Stop of the derived class, whose thread calls
 * back into the conversions, RunBlock and ReportLoss. Settings that a running stream depends on
 * are changed through Restart, which stops the thread around the change. Prime and Restart must
 * not be called on the stream's thread, since Stop joins it.
 */
#include "ab/drivers/WaveDevice.h"

#include <algorithm>
#include <cstring>

#include "gp/Messages.h"

using platform::WaveSystem;

namespace {

constexpr char kNoInput[] = "no device";

// Copied because the caller's buffer needn't be aligned. It must hold four bytes; the callers
// check that.
int32_t WordAt(const void* buffer) {
    int32_t word;
    std::memcpy(&word, buffer, sizeof word);
    return word;
}

InputDeviceEntry MakeEntry(int32_t device, const std::string& name) {
    InputDeviceEntry entry;
    entry.device = device;
    // At most 63 characters are copied into a zeroed field, so the name stays terminated.
    name.copy(entry.name, sizeof entry.name - 1);
    return entry;
}

}  // namespace

// mName is built from mPrefix, so mPrefix must stay declared before it.
WaveDevice::WaveDevice(DriverType type, int32_t output, const std::string& outputName)
    : DriverDevice(kDeviceClassAudio),
      mType(type),
      mPrefix(type == kMme ? "MME " : "DS "),
      mName(mPrefix + outputName),
      mOutputDevice(output) {
    AddProperties();
}

bool WaveDevice::IsPresent() { return WaveSystem::Get().GetOutputAbilities(mOutputDevice).channels > 0; }

// Opens the output for a trial and closes it again at once. The error text is dropped here, while
// OpenOutput would show it. The first rate on the card's list is used, as the present one may not
// be on it.
bool WaveDevice::CanStart() {
    constexpr int32_t kFrames = 1024;
    const platform::WaveAbilities abilities = WaveSystem::Get().GetOutputAbilities(mOutputDevice);
    if (abilities.channels <= 0) return false;
    const int32_t rate = abilities.rates.empty() ? mSampleRate : abilities.rates.front();
    std::string error;
    return WaveSystem::Get().OpenOutput(mOutputDevice, {abilities.channels, rate, kFrames}, error) != nullptr;
}

// Acquiring twice is fine, releasing what isn't acquired is an error. The ports are made anew each
// time, so their active and enabled states don't outlast a release.
int32_t WaveDevice::Acquire(bool on) {
    if (on == mIsAcquired) return on ? 0 : kDevErrNotAvailable;
    if (on) {
        AskOutput();
        AskInput();
        MakePorts();
    } else {
        // The stream must end before the ports it is described by are cleared.
        Prime(false);
        mPorts.clear();
    }
    mIsAcquired = on;
    return 0;
}

// After a loss mIsStreaming is false although the thread and the devices are still there. That is
// why Stop runs before each Start and not just when something plays.
int32_t WaveDevice::Prime(bool on) {
    if (on && !mIsAcquired) return kDevErrNotAvailable;
    if (on && mIsStreaming) return 0;
    Stop();  // also one that was lost
    mIsStreaming = false;
    return on ? Start() : 0;
}

void WaveDevice::AskOutput() {
    const platform::WaveAbilities output = WaveSystem::Get().GetOutputAbilities(mOutputDevice);
    // A device that tells no channels is taken as stereo, so there are ports and buffers to work
    // with.
    mOutputChannels = output.channels ? output.channels : 2;
    mRates = output.rates;
    // The kept rate may not be on the list just read, so it is fitted again.
    SetSampleRate(mSampleRate);
}

void WaveDevice::AskInput() {
    mInputChannels = mInputDevice < 0 ? 0 : std::max(WaveSystem::Get().GetInputAbilities(mInputDevice).channels, 1);
}

// A rate that the card doesn't have becomes the nearest one: the program converts better than the system does.
void WaveDevice::SetSampleRate(int32_t rate) {
    // The lower limit also keeps the conversions to milliseconds from dividing by zero when the
    // card lists no rates.
    mSampleRate = std::clamp(rate, 1000, 1'000'000);
    // With 44100 and 48000 on the list, 96000 becomes 48000; 46050 lies midway and takes the one
    // listed first. The differences are 64 bits wide because any rate may be asked for.
    if (!mRates.empty())
        mSampleRate = *std::min_element(mRates.begin(), mRates.end(), [rate](int32_t a, int32_t b) {
            return std::abs(int64_t{a} - rate) < std::abs(int64_t{b} - rate);
        });
}

// Inputs come before outputs, which SetPorts relies on for its index. At first the first two
// outputs are on; inputs and a single output are off.
void WaveDevice::MakePorts() {
    mPorts.clear();
    const auto add = [this](bool isOutput, const std::string& device, int32_t count) {
        for (int32_t i = 0; i < count; i++) {
            PortDescriptor& port = mPorts.emplace_back();
            port.port = i;
            port.isOutput = isOutput;
            port.isActive = port.isEnabled = isOutput && count > 1 && i < 2;
            // The device name is shortened, not the number: of 70 letters 61 are kept before " 1",
            // which fills the 63 that fit.
            const std::string number = " " + std::to_string(i + 1);
            (device.substr(0, sizeof port.name - 1 - number.size()) + number).copy(port.name, sizeof port.name - 1);
        }
    };
    add(false, GetInputName(mInputDevice), mInputChannels);
    add(true, mName, mOutputChannels);
}

std::unique_ptr<platform::WaveOutput> WaveDevice::OpenOutput(int32_t frames) {
    std::string error;
    auto output = WaveSystem::Get().OpenOutput(mOutputDevice, {mOutputChannels, mSampleRate, frames}, error);
    // The message is shown here, so callers just have to deal with null.
    if (!output) ShowMessageBox(("Could not open " + mPrefix + "output device !\n" + error).c_str());
    return output;
}

std::unique_ptr<platform::WaveInput> WaveDevice::OpenInput(int32_t frames) {
    std::string error;
    auto input = WaveSystem::Get().OpenInput(mInputDevice, {mInputChannels, mSampleRate, frames}, error);
    if (!input) ShowMessageBox(("Could not open " + mPrefix + "input device !\n" + error).c_str());
    return input;
}

// The block's pointers lead into mFloats, and a new assignment makes the old ones invalid, so this
// may run only while no thread uses the block. Everything starts as silence.
void WaveDevice::MakeBuffers(int32_t frames) {
    // Rounded up to a multiple of eight floats per channel: 441 frames take 448.
    const size_t distance = (size_t(frames) + 7) & ~size_t{7};
    mFloats.assign(distance * (mInputChannels + mOutputChannels), 0);
    float* buffer = mFloats.data();
    // Both calls move the same pointer on, so the outputs lie right behind the inputs.
    const auto set = [&](StreamBlock& stream, int32_t channels) {
        stream = {frames, channels, {}, {}};
        for (int32_t i = 0; i < channels; i++, buffer += distance) {
            stream.buffers.push_back(buffer);
            stream.channelNumbers.push_back(i);
        }
    };
    set(mBlock.input, mInputChannels);
    set(mBlock.output, mOutputChannels);
    mBlock.frameCount = frames;
    mBlock.sampleRate = mSampleRate;
}

// Takes interleaved samples apart into one buffer per channel. The offset counts in the block
// only; samples begins with the piece itself. In stereo, frame 2 of channel 1 is samples[5].
// -32768 becomes -1, and 32767 stays just below 1.
void WaveDevice::ConvertInput(const int16_t* samples, int32_t offset, int32_t frames) {
    for (int32_t channel = 0; channel < mInputChannels; channel++) {
        float* to = mBlock.input.buffers[channel] + offset;
        const int16_t* from = samples + channel;
        for (int32_t i = 0; i < frames; i++) to[i] = from[size_t(i) * mInputChannels] * (1.0f / 32768);
    }
}

void WaveDevice::ConvertOutput(int16_t* samples, int32_t offset, int32_t frames) const {
    for (int32_t channel = 0; channel < mOutputChannels; channel++) {
        const float* from = mBlock.output.buffers[channel] + offset;
        int16_t* to = samples + channel;
        for (int32_t i = 0; i < frames; i++) {
            // Limited before the conversion, as a float beyond the range of the integer has no
            // defined result. 1 gives 32767, -1 gives -32767, and 0.5 is cut to 16383.
            const float sample = from[i] > -1    ? std::min(from[i], 1.0f)
                                 : from[i] <= -1 ? -1.0f
                                                 : 0.0f;  // not a number: 0
            to[size_t(i) * mOutputChannels] = static_cast<int16_t>(sample * 32767);
        }
    }
}

// Called on the stream's thread, which can't join itself. So it just marks the stream as ended,
// and the next Prime cleans up.
void WaveDevice::ReportLoss() {
    mIsStreaming = false;
    if (mpNotifier) mpNotifier->DeviceLost();
}

int32_t WaveDevice::Restart(const std::function<void()>& change) {
    // Asked before Prime clears it. A stream that was stopped or lost stays so, and the change is
    // made all the same.
    const bool wasStreaming = mIsStreaming;
    Prime(false);
    change();
    return wasStreaming ? Prime(true) : 0;
}

std::string WaveDevice::GetInputName(int32_t device) const {
    const std::vector<std::string> names = WaveSystem::Get().GetInputs();
    // The list is read afresh, so a number kept from before may lie beyond its end.
    return device >= 0 && device < static_cast<int32_t>(names.size()) ? mPrefix + names[device] : kNoInput;
}

// Only the number in the entry counts, not its name. Any other size, and a number that isn't on
// the list, selects no input.
int32_t WaveDevice::SetInputDevice(const void* buffer, int32_t size) {
    const bool isEntry = size == sizeof(InputDeviceEntry);
    const int32_t wanted = isEntry ? WordAt(buffer) : -1;
    const bool exists = wanted >= 0 && wanted < static_cast<int32_t>(WaveSystem::Get().GetInputs().size());
    const int32_t result = Restart([&] {
        mInputDevice = exists ? wanted : -1;
        // Before the device is acquired it is enough to keep the number, as Acquire asks for the
        // channels later. Otherwise all ports are made anew, outputs included, and return to their
        // first states.
        if (!mIsAcquired) return;
        AskInput();
        MakePorts();
    });
    // With MME this error also answers a request for -1, although the input has been taken away as
    // asked.
    return isEntry && !exists && mType == kMme ? kDevErrNoInputDevice : result;
}

int32_t WaveDevice::SetPorts(const void* buffer, int32_t size, bool setActive) {
    return ForEachPort(buffer, size, mInputChannels, mOutputChannels, [&](const PortDescriptor& wanted) {
        // ForEachPort has checked the number against its direction. With two inputs, output 1 is
        // mPorts[3].
        PortDescriptor& port = mPorts[wanted.port + (wanted.isOutput ? mInputChannels : 0)];
        if (setActive) port.isActive = wanted.isActive;
        port.isEnabled = wanted.isEnabled;
        return 0;
    });
}

// Wraps the given operations with a check that the device is acquired. One that is missing stays
// empty, so it answers as unknown and not as unavailable.
DriverDevice::Property& WaveDevice::AddWhenAcquired(const char* name, Property property) {
    Property& added = mProperties[name];
    if (property.info)
        added.info = [this, info = std::move(property.info)](int32_t& size, int32_t& isWritable) {
            return mIsAcquired ? info(size, isWritable) : kDevErrNotAvailable;
        };
    if (property.get)
        added.get = [this, get = std::move(property.get)](void* buffer, int32_t& size) {
            return mIsAcquired ? get(buffer, size) : kDevErrNotAvailable;
        };
    if (property.set)
        added.set = [this, set = std::move(property.set)](const void* buffer, int32_t size) {
            return mIsAcquired ? set(buffer, size) : kDevErrNotAvailable;
        };
    return added;
}

// isWritable is merely what the info tells: a value can be set even if it says no. Setting needs
// exactly four bytes, reading at least four.
void WaveDevice::AddNumber(const char* name, bool isWritable, std::function<int32_t()> get,
                           std::function<void(int32_t)> set) {
    AddWhenAcquired(name, {[isWritable](int32_t& size, int32_t& writable) {
                               size = 4;
                               writable = isWritable;
                               return 0;
                           },
                           [get](void* buffer, int32_t& size) { return PutWord(get(), buffer, size); },
                           [set](const void* buffer, int32_t size) -> int32_t {
                               if (size != 4) return kDevErrNotAvailable;
                               set(WordAt(buffer));
                               return 0;
                           }});
}

void WaveDevice::AddProperties() {
    const auto info = [](std::function<size_t()> getSize, bool isWritable) {
        return [getSize, isWritable](int32_t& size, int32_t& writable) -> int32_t {
            size = static_cast<int32_t>(getSize());
            writable = isWritable;
            return 0;
        };
    };
    mProperties["DeviceName"] = {info([this] { return mName.size() + 1; }, false),
                                 [this](void* buffer, int32_t& size) { return PutText(mName, buffer, size); }, nullptr};
    mProperties["DeviceDescription"].get = [this](void* buffer, int32_t& size) -> int32_t {
        const int32_t description[] = {mDeviceClass, mType};
        if (size < 8) return kDevErrNotAvailable;
        std::memcpy(buffer, description, size = 8);
        return 0;
    };

    // The assignment is also the result: no bytes and no error.
    const auto none = [](void*, int32_t& size) { return size = 0; };
    // With 80 bytes per port the list of a single port needs 84, so PutPorts can tell it from the
    // 80 bytes that ask for one port's state.
    const auto portSize = [this] { return mPorts.size() * 80 + 4; };
    AddWhenAcquired("PortDescription",
                    {info(portSize, true),
                     [this, portSize](void* buffer, int32_t& size) {
                         return PutPorts(mPorts, static_cast<int32_t>(portSize()), buffer, size);
                     },
                     [this](const void* buffer, int32_t size) { return SetPorts(buffer, size, true); }});
    AddWhenAcquired("EnableAudioPort", {info([] { return 0; }, false), none, [this](const void* buffer, int32_t size) {
                                            return SetPorts(buffer, size, false);
                                        }});
    AddWhenAcquired("ActiveAudioPort",
                    {info([] { return 0; }, false), none, [](const void*, int32_t) { return 0; }});  // they always are
    // Counts every port, while PutStream lists just those that are on, so a buffer of this size is
    // enough for it. The frame count is 0 until a stream has been started.
    AddWhenAcquired("StreamDescription", {info([this] { return mPorts.size() * 16 + 28; }, true),
                                          [this](void* buffer, int32_t& size) {
                                              return PutStream(mPorts, mBlock.frameCount, mSampleRate, buffer, size);
                                          },
                                          nullptr});
    AddWhenAcquired("SampleRateList",
                    {[this](int32_t& size, int32_t& isWritable) -> int32_t {
                         size = static_cast<int32_t>(mRates.size()) * 4 + 8;
                         isWritable = mRates.size() >= 2;
                         return 0;
                     },
                     [this](void* buffer, int32_t& size) { return PutRates(mRates, buffer, size); }, nullptr});
    // The opened devices and the block depend on the rate, hence the restart. Reading it back
    // tells the rate that was really taken.
    AddNumber(
        "SampleRate", true, [this] { return mSampleRate; },
        [this](int32_t rate) { Restart([&] { SetSampleRate(rate); }); });

    // This and the two below answer without the device being acquired, so an input can be chosen
    // beforehand.
    mProperties["AudioInDeviceList"] = {
        info([] { return (WaveSystem::Get().GetInputs().size() + 1) * sizeof(InputDeviceEntry); }, false),
        [this](void* buffer, int32_t& size) -> int32_t {
            // The entry for no input comes first with -1, so each later one gets its place less
            // one: the second entry is device 0. Two inputs make three entries of 68 bytes, 204 in
            // all.
            std::vector<InputDeviceEntry> entries{MakeEntry(-1, kNoInput)};
            for (const std::string& name : WaveSystem::Get().GetInputs())
                entries.push_back(MakeEntry(static_cast<int32_t>(entries.size()) - 1, mPrefix + name));
            const auto fullSize = static_cast<int32_t>(entries.size() * sizeof entries[0]);
            if (size < fullSize) return kDevErrNotAvailable;
            std::memcpy(buffer, entries.data(), size = fullSize);
            return 0;
        },
        nullptr};
    mProperties["AudioInDevice"].set = [this](const void* buffer, int32_t size) {
        return SetInputDevice(buffer, size);
    };
    mProperties["ActiveAudioInDevice"].get = [this](void* buffer, int32_t& size) -> int32_t {
        const InputDeviceEntry entry = MakeEntry(mInputDevice, GetInputName(mInputDevice));
        if (size < static_cast<int32_t>(sizeof entry)) return kDevErrNotAvailable;
        std::memcpy(buffer, &entry, size = sizeof entry);
        return 0;
    };
}
