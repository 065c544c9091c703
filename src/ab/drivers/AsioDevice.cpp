/*
 * Runs audio through a driver that delivers its blocks by callback. Acquire opens the driver and
 * lists its channels as ports, Prime makes the buffers and starts the stream, and each OnBlock
 * gathers the delivered channels into mBlock and hands it on with RunBlock. The ports' flags
 * decide which channels are asked for, and setting them starts a running stream anew. The
 * properties look up the driver when they are called, so all but the name and the description fail
 * until Acquire has succeeded.
 */
#include "ab/drivers/AsioDevice.h"

#include <algorithm>
#include <cstring>

#include "platform/wave/WaveSystem.h"

namespace {

constexpr int32_t kNoDriver = -1000;

}  // namespace

AsioDevice::AsioDevice(platform::StreamDriverEntry driver)
    : DriverDevice(kDeviceClassAudio), mEntry(std::move(driver)) {
    AddProperties();
}

// Stops the stream and leaves the driver while the members that OnBlock uses still exist. When
// nothing is acquired, the error it returns doesn't matter.
AsioDevice::~AsioDevice() { AsioDevice::Acquire(false); }

bool AsioDevice::IsPresent() {
    if (mpDriver && !mIsLost) return true;
    mpDriver.reset();  // a server that has ended has to be left before another can be found
    // Opened on trial and not kept; Acquire opens it again.
    return mEntry.open(*this) != nullptr;
}

// Without the desktop's sound it may have the cards to itself.
DriverDevice::Rank AsioDevice::GetRank() {
    // The desktop is asked first, so that the driver isn't opened just for the ranking while there
    // is a desktop output. GetDefaultDevice starts from kNotUnasked, so a device of that rank
    // isn't chosen.
    return platform::WaveSystem::Get().GetDesktopOutput() < 0 && IsPresent() ? kCardServer : kNotUnasked;
}

int32_t AsioDevice::Acquire(bool on) {
    if (!on) {
        if (!mIsAcquired) return kDevErrNotAvailable;
        // Has to come before the reset, since Prime stops the stream through mpDriver.
        Prime(false);
        mpDriver.reset();
        mIsAcquired = false;
        mPorts.clear();
        mBlock = {};
        return 0;
    }
    // Acquiring twice succeeds without opening anew, so after a loss the device has to be released
    // first.
    if (mIsAcquired) return 0;
    mpDriver = mEntry.open(*this);
    if (!mpDriver) return kNoDriver;
    mIsAcquired = true;
    mIsLost = false;
    MakePorts();
    return 0;
}

void AsioDevice::MakePorts() {
    // SetPorts counts on the inputs being first: with 2 inputs, output 1 is at index 3.
    for (bool isOutput : {false, true})
        for (int32_t i = 0; i < CountPorts(isOutput); i++) {
            PortDescriptor& port = mPorts.emplace_back();
            port.port = i;
            port.isOutput = isOutput;
            port.isActive = 1;
            mpDriver->GetChannelName(isOutput, i).copy(port.name, sizeof port.name - 1);
        }
}

// Long enough for every channel, whichever are delivered.
void AsioDevice::MakeBuffers(int32_t frames) {
    const int32_t inputs = CountPorts(false);
    mInputFloats.assign(size_t(frames) * inputs, 0);
    mBlock.frameCount = mBlock.input.frameCount = mBlock.output.frameCount = frames;
    mBlock.sampleRate = mpDriver->GetSampleRate();
    mBlock.input.buffers.resize(inputs);
    // One channel lies after another: with 512 frames, input 1 starts at 512. The pointers are set
    // anew because assign may move the memory. Outputs get no memory here, as OnBlock points them
    // at the driver's.
    for (int32_t i = 0; i < inputs; i++) mBlock.input.buffers[i] = mInputFloats.data() + size_t(i) * frames;
    mBlock.input.channelNumbers.resize(inputs);
    mBlock.output.buffers.resize(CountPorts(true));
    mBlock.output.channelNumbers.resize(CountPorts(true));
}

int32_t AsioDevice::Prime(bool on) {
    if (!mpDriver || mIsLost) return on ? kDevErrNotAvailable : 0;
    if (on == mIsStreaming) return 0;
    if (on) {
        // Before the start, as OnBlock may be called as soon as the stream runs.
        MakeBuffers(mpDriver->GetBlockLength());
        return StartStream();
    }
    mIsStreaming = false;
    mpDriver->Stop();
    return 0;
}

// Also while it plays, when other channels are wanted.
int32_t AsioDevice::StartStream() {
    std::vector<bool> used[2];
    // Index 0 collects the inputs and 1 the outputs. As mPorts is in channel order, the place of a
    // flag is its channel number.
    for (const PortDescriptor& port : mPorts) used[port.isOutput].push_back(port.isActive && port.isEnabled);
    mIsStreaming = mpDriver->Start(used[0], used[1]);
    return mIsStreaming ? 0 : kDevErrNotAvailable;
}

void AsioDevice::OnBlock(const float* const* inputs, float* const* outputs, int32_t frames) {
    if (frames != mBlock.frameCount) MakeBuffers(frames);  // longer ones cost an allocation, once
    const int32_t inputCount = static_cast<int32_t>(mBlock.input.buffers.size());
    mBlock.input.channelCount = 0;
    // Channels that aren't delivered come as null and are closed up. If only inputs 0 and 2
    // arrive, they land in buffers 0 and 1, with the channel numbers 0 and 2.
    for (int32_t i = 0; i < inputCount; i++)
        if (inputs[i]) {
            std::copy_n(inputs[i], frames, mBlock.input.buffers[mBlock.input.channelCount]);
            mBlock.input.channelNumbers[mBlock.input.channelCount++] = i;
        }
    const int32_t outputCount = static_cast<int32_t>(mBlock.output.buffers.size());
    mBlock.output.channelCount = 0;
    for (int32_t i = 0; i < outputCount; i++)
        if (outputs[i]) {
            // Passed on without a copy, so whoever fills the block writes straight into the
            // driver's memory.
            mBlock.output.buffers[mBlock.output.channelCount] = outputs[i];
            mBlock.output.channelNumbers[mBlock.output.channelCount++] = i;
        }
    RunBlock();
}

void AsioDevice::OnSampleRate(int32_t rate) {
    if (mpNotifier) mpNotifier->SampleRateChanged(rate);
}

void AsioDevice::OnDriverLost() {
    // The flags come before the notice, so that a handler already finds the device stopped. The
    // driver itself isn't released here, but by Acquire or IsPresent.
    mIsLost = true;
    mIsStreaming = false;
    if (mpNotifier) mpNotifier->DeviceLost();
}

int32_t AsioDevice::SetPorts(const void* buffer, int32_t size, bool active, bool enabled) {
    const int32_t inputs = CountPorts(false);
    const int32_t result = ForEachPort(buffer, size, inputs, CountPorts(true), [&](const PortDescriptor& wanted) {
        PortDescriptor& port = mPorts[wanted.port + (wanted.isOutput ? inputs : 0)];
        if (active) port.isActive = wanted.isActive;
        if (enabled) port.isEnabled = wanted.isEnabled;
        return 0;
    });
    // While playing, the driver is started again with the new channels; otherwise they count from
    // the next Prime.
    return result || !mIsStreaming ? result : StartStream();
}

// In milliseconds. Where a driver doesn't know, what the last one said.
int32_t AsioDevice::GetLatency() const {
    static int32_t lastFrames = 0;
    if (const int32_t frames = mpDriver->GetLatency(true); frames >= 1) lastFrames = frames;
    // Multiplied in 64 bits, as a large frame count would overflow 32, and divided by at least 1.
    // 512 frames at 44100 Hz give 11.
    return static_cast<int32_t>(lastFrames * int64_t{1000} / std::max(mpDriver->GetSampleRate(), 1));
}

void AsioDevice::AddProperties() {
    // Works without the driver, as the device server also asks devices for their names that aren't
    // acquired. The size includes the closing zero.
    mProperties["DeviceName"] = {[this](int32_t& size, int32_t&) -> int32_t {
                                     size = static_cast<int32_t>(mEntry.name.size()) + 1;
                                     return 0;
                                 },
                                 [this](void* buffer, int32_t& size) { return PutText(mEntry.name, buffer, size); },
                                 nullptr};
    mProperties["DeviceDescription"].get = [this](void* buffer, int32_t& size) -> int32_t {
        const int32_t description[] = {mDeviceClass, 1};
        if (size < 8) return kDevErrNotAvailable;
        std::memcpy(buffer, description, size = 8);
        return 0;
    };

    // Everything else is only known while the driver is open.
    const auto add = [this](const char* name, std::function<int32_t()> getSize, std::function<bool()> isWritable,
                            std::function<int32_t(void*, int32_t&)> get,
                            std::function<int32_t(const void*, int32_t)> set = nullptr) {
        // Wraps the functions in a test for the driver. They are captured by value, since the
        // properties outlive this call.
        Property& property = mProperties[name];
        property.info = [this, getSize, isWritable](int32_t& size, int32_t& writable) -> int32_t {
            if (!mpDriver) return kDevErrNotAvailable;
            size = getSize();
            writable = isWritable();
            return 0;
        };
        property.get = [this, get](void* buffer, int32_t& size) -> int32_t {
            if (mpDriver) return get(buffer, size);
            size = 0;
            return kDevErrNotAvailable;
        };
        if (set)
            property.set = [this, set](const void* buffer, int32_t size) -> int32_t {
                return mpDriver ? set(buffer, size) : kDevErrNotAvailable;
            };
    };
    const auto yes = [] { return true; };
    const auto no = [] { return false; };
    const auto none = [](void*, int32_t& size) { return size = 0; };
    // Two inputs and two outputs take 4 * 80 + 4 = 324 bytes.
    const auto portSize = [this] { return static_cast<int32_t>(mPorts.size()) * 80 + 4; };
    add(
        "PortDescription", portSize, yes,
        [this, portSize](void* buffer, int32_t& size) { return PutPorts(mPorts, portSize(), buffer, size); },
        [this](const void* buffer, int32_t size) { return SetPorts(buffer, size, true, true); });
    add(
        "EnableAudioPort", [] { return 0; }, no, none,
        [this](const void* buffer, int32_t size) { return SetPorts(buffer, size, false, true); });
    add(
        "ActiveAudioPort", [] { return 0; }, no, none,
        [this](const void* buffer, int32_t size) { return SetPorts(buffer, size, true, false); });
    add(
        "StreamDescription",
        [this] {
            // Ports not in use don't count: with two in use the size is 2 * 16 + 28 = 60.
            const auto used = std::count_if(mPorts.begin(), mPorts.end(),
                                            [](const PortDescriptor& port) { return port.isActive && port.isEnabled; });
            return static_cast<int32_t>(used) * 16 + 28;
        },
        yes,
        [this](void* buffer, int32_t& size) {
            return PutStream(mPorts, mpDriver->GetBlockLength(), mpDriver->GetSampleRate(), buffer, size);
        });
    add(
        "SampleRateList", [] { return 12; }, no,
        [this](void* buffer, int32_t& size) { return PutRates({mpDriver->GetSampleRate()}, buffer, size); });
    add(
        "SampleRate", [] { return 4; }, yes,
        [this](void* buffer, int32_t& size) { return PutWord(mpDriver->GetSampleRate(), buffer, size); },
        [this](const void* buffer, int32_t size) -> int32_t {
            int32_t rate;
            if (size != 4) return kDevErrNotAvailable;
            std::memcpy(&rate, buffer, 4);
            return rate == mpDriver->GetSampleRate()
                       ? 0
                       : kDevErrNotAvailable;  // it belongs to everybody who uses the driver
        });
    add(
        "Latency", [] { return 4; }, no,
        [this](void* buffer, int32_t& size) { return PutWord(GetLatency(), buffer, size); });
    add(
        "BufferSize", [] { return 4; }, no,
        [this](void* buffer, int32_t& size) { return PutWord(mpDriver->GetBlockLength(), buffer, size); });
}
