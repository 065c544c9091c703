#include "ab/drivers/MmeDevice.h"

#include <algorithm>
#include <cstring>

#include "gp/Messages.h"
#include "platform/Clock.h"

namespace {

constexpr int32_t kStillness = 5000;  // milliseconds without progress after which a device counts as lost
constexpr char kNoInput[] = "no device";

int32_t WordAt(const void* buffer) {
    int32_t word;
    std::memcpy(&word, buffer, sizeof word);
    return word;
}

std::string GetInputName(int32_t device) {
    const std::vector<std::string> names = platform::WaveSystem::Get().GetInputs();
    return device >= 0 && device < static_cast<int32_t>(names.size()) ? "MME " + names[device] : kNoInput;
}

InputDeviceEntry MakeEntry(int32_t device, const std::string& name) {
    InputDeviceEntry entry;
    entry.device = device;
    name.copy(entry.name, sizeof entry.name - 1);
    return entry;
}

}  // namespace

MmeDevice::MmeDevice(int32_t output, const std::string& outputName)
    : DriverDevice(kDeviceClassAudio), mOutputDevice(output), mName("MME " + outputName), mInputName(kNoInput) {
    AddProperties();
}

MmeDevice::~MmeDevice() { MmeDevice::Acquire(false); }

bool MmeDevice::IsPresent() { return platform::WaveSystem::Get().GetOutputAbilities(mOutputDevice).channels > 0; }

int32_t MmeDevice::Acquire(bool on) {
    if (on == mIsAcquired) return on ? 0 : kDevErrNotAvailable;
    if (on) {
        AskAbilities();
        MakePorts();
        MakeBuffers();
    } else {
        Prime(false);
        mPorts.clear();
        mBlock = {};
    }
    mIsAcquired = on;
    return 0;
}

void MmeDevice::AskAbilities() {
    platform::WaveSystem& system = platform::WaveSystem::Get();
    const platform::WaveAbilities output = system.GetOutputAbilities(mOutputDevice);
    mOutputChannels = output.channels ? output.channels : 2;
    mRates = output.rates;
    // A rate that the card doesn't have becomes the nearest one; the program converts better than the system does.
    if (!mRates.empty())
        mSampleRate = *std::min_element(mRates.begin(), mRates.end(), [this](int32_t a, int32_t b) {
            return std::abs(int64_t{a} - mSampleRate) < std::abs(int64_t{b} - mSampleRate);
        });
    mInputChannels = mInputDevice < 0 ? 0 : std::max(system.GetInputAbilities(mInputDevice).channels, 1);
}

void MmeDevice::MakePorts() {
    mPorts.clear();
    const auto add = [this](bool isOutput, const std::string& device, int32_t count) {
        for (int32_t i = 0; i < count; i++) {
            PortDescriptor& port = mPorts.emplace_back();
            port.port = i;
            port.isOutput = isOutput;
            port.isActive = port.isEnabled = isOutput && count > 1 && i < 2;
            const std::string number = " " + std::to_string(i + 1);
            (device.substr(0, sizeof port.name - 1 - number.size()) + number).copy(port.name, sizeof port.name - 1);
        }
    };
    add(false, mInputName, mInputChannels);
    add(true, mName, mOutputChannels);
}

void MmeDevice::MakeBuffers() {
    mFloats.assign(size_t(mOutputFrames) * (mInputChannels + mOutputChannels), 0);
    mInputSamples.assign(size_t(mOutputFrames) * mInputChannels, 0);
    mOutputSamples.assign(size_t(mOutputFrames) * mOutputChannels, 0);
    float* buffer = mFloats.data();
    const auto set = [&](StreamBlock& stream, int32_t channels) {
        stream = {};
        stream.frameCount = mOutputFrames;
        stream.channelCount = channels;
        for (int32_t i = 0; i < channels; i++, buffer += mOutputFrames) {
            stream.buffers.push_back(buffer);
            stream.channelNumbers.push_back(i);
        }
    };
    set(mBlock.input, mInputChannels);
    set(mBlock.output, mOutputChannels);
    mBlock.frameCount = mOutputFrames;
    mBlock.sampleRate = mSampleRate;
}

int32_t MmeDevice::Prime(bool on) {
    if (!on) {
        Stop();
        return 0;
    }
    if (!mIsAcquired) return kDevErrNotAvailable;
    if (mIsStreaming) return 0;
    Stop();  // of a device that was lost
    return Start();
}

int32_t MmeDevice::Start() {
    platform::WaveSystem& system = platform::WaveSystem::Get();
    std::string error;
    mpOutput = system.OpenOutput(mOutputDevice, {mOutputChannels, mSampleRate, mOutputFrames}, error);
    if (!mpOutput) {
        ShowMessageBox(("Could not open MME output device !\n" + error).c_str());
        return kDevErrNotAvailable;
    }
    int32_t result = 0;
    if (mInputDevice >= 0) {
        mpInput = system.OpenInput(mInputDevice, {mInputChannels, mSampleRate, mOutputFrames}, error);
        if (!mpInput) {
            ShowMessageBox(("Could not open MME input device !\n" + error).c_str());
            result = kDevErrNotAvailable;
        }
    }
    std::fill(mFloats.begin(), mFloats.end(), 0.0f);
    mIsInputRunning = false;
    mIsStopping = false;
    mIsStreaming = true;
    if (!mThread.Start()) {
        Stop();
        return kDevErrNotAvailable;
    }
    return result;
}

void MmeDevice::Stop() {
    mIsStopping = true;
    if (mThread.IsStarted()) {
        mThread.Join();
        mThread.CloseHandle();
    }
    mIsStreaming = false;
    mpInput.reset();
    mpOutput.reset();
}

void MmeDevice::ThreadRun() {
    uint32_t lastBlock = platform::MilliTicks();
    while (!mIsStopping) {
        const platform::WaveOutput::State state = mpOutput->Wait(50);
        const uint32_t now = platform::MilliTicks();
        if (state == platform::WaveOutput::State::kReady) {
            ReadInput();
            RunBlock();
            WriteOutput();
            mLostBlocks = mpOutput->GetGapCount();
            lastBlock = now;
        } else if (state == platform::WaveOutput::State::kLost || now - lastBlock > kStillness + uint32_t(mOutputFrames) * 4) {
            mIsStreaming = false;
            if (mpNotifier) mpNotifier->DeviceLost();
            return;
        }
    }
}

void MmeDevice::ReadInput() {
    if (!mpInput) return;
    const int32_t waiting = std::max(mInputFrames, mOutputFrames);
    int32_t available = mpInput->GetAvailable();
    if (!mIsInputRunning) mIsInputRunning = available >= waiting;
    if (mIsInputRunning && available > mOutputFrames + 2 * waiting) {  // its clock is faster, or the program was stopped
        mpInput->Read(nullptr, available - waiting);
        available = waiting;
    }
    if (available < mOutputFrames) mIsInputRunning = false;
    if (mIsInputRunning)
        mpInput->Read(mInputSamples.data(), mOutputFrames);
    else
        std::fill(mInputSamples.begin(), mInputSamples.end(), int16_t{0});

    for (int32_t channel = 0; channel < mInputChannels; channel++) {
        float* to = mBlock.input.buffers[channel];
        const int16_t* from = mInputSamples.data() + channel;
        for (int32_t i = 0; i < mOutputFrames; i++) to[i] = from[size_t(i) * mInputChannels] * (1.0f / 32768);
    }
}

void MmeDevice::WriteOutput() {
    for (int32_t channel = 0; channel < mOutputChannels; channel++) {
        const float* from = mBlock.output.buffers[channel];
        int16_t* to = mOutputSamples.data() + channel;
        for (int32_t i = 0; i < mOutputFrames; i++) {
            const float sample = from[i] > -1 ? std::min(from[i], 1.0f) : from[i] <= -1 ? -1.0f : 0.0f;  // not a number: 0
            to[size_t(i) * mOutputChannels] = static_cast<int16_t>(sample * 32767);
        }
    }
    mpOutput->Write(mOutputSamples.data());
}

int32_t MmeDevice::Restart(const std::function<void()>& change) {
    const bool wasAcquired = mIsAcquired;
    const bool wasStreaming = mIsStreaming;
    if (wasAcquired) Acquire(false);
    change();
    if (wasAcquired) Acquire(true);
    return wasStreaming ? Prime(true) : 0;
}

int32_t MmeDevice::ToFrames(const void* milliseconds) const {
    return static_cast<int32_t>(std::clamp<int64_t>(WordAt(milliseconds), 1, 10'000) * mSampleRate / 1000);
}

int32_t MmeDevice::SetInputDevice(const void* buffer, int32_t size) {
    const int32_t wanted = size == sizeof(InputDeviceEntry) ? WordAt(buffer) : -1;
    const bool exists = wanted >= 0 && wanted < static_cast<int32_t>(platform::WaveSystem::Get().GetInputs().size());
    const int32_t result = Restart([&] {
        mInputDevice = exists ? wanted : -1;
        mInputName = GetInputName(mInputDevice);
    });
    return size == sizeof(InputDeviceEntry) && !exists ? kDevErrNoInputDevice : result;
}

void MmeDevice::AddProperties() {
    // What only an acquired device tells.
    const auto whenAcquired = [this](auto operation) {
        return [this, operation](auto* buffer, auto&& size) -> int32_t {
            return mIsAcquired ? operation(buffer, size) : kDevErrNotAvailable;
        };
    };
    const auto info = [this](auto getSize, int32_t writable) {
        return [this, getSize, writable](int32_t& size, int32_t& isWritable) -> int32_t {
            if (!mIsAcquired) return kDevErrNotAvailable;
            size = getSize();
            isWritable = writable;
            return 0;
        };
    };
    const auto always = [](auto getSize) {
        return [getSize](int32_t& size, int32_t&) -> int32_t {
            size = getSize();
            return 0;
        };
    };
    const auto word = [] { return 4; };

    mProperties["DeviceName"] = {always([this] { return static_cast<int32_t>(mName.size()) + 1; }),
                                 [this](void* buffer, int32_t& size) { return PutText(mName, buffer, size); }, nullptr};
    mProperties["DeviceDescription"].get = [this](void* buffer, int32_t& size) -> int32_t {
        const int32_t description[] = {mDeviceClass, 2};
        if (size < 8) return kDevErrNotAvailable;
        std::memcpy(buffer, description, size = 8);
        return 0;
    };

    const auto portSize = [this] { return static_cast<int32_t>(mPorts.size()) * 80 + 4; };
    const auto setPorts = [this](bool setActive) {
        return [this, setActive](const void* buffer, int32_t size) {
            return ForEachPort(buffer, size, mInputChannels, mOutputChannels, [&](const PortDescriptor& wanted) {
                PortDescriptor& port = mPorts[wanted.port + (wanted.isOutput ? mInputChannels : 0)];
                if (setActive) port.isActive = wanted.isActive;
                port.isEnabled = wanted.isEnabled;
                return 0;
            });
        };
    };
    mProperties["PortDescription"] = {
        info(portSize, 1),
        whenAcquired([this, portSize](void* buffer, int32_t& size) { return PutPorts(mPorts, portSize(), buffer, size); }),
        whenAcquired(setPorts(true))};
    mProperties["EnableAudioPort"] = {info([] { return 0; }, 0), whenAcquired([](void*, int32_t& size) { return size = 0; }),
                                      whenAcquired(setPorts(false))};
    mProperties["ActiveAudioPort"] = {info([] { return 0; }, 0), whenAcquired([](void*, int32_t& size) { return size = 0; }),
                                      whenAcquired([](const void*, int32_t) { return 0; })};  // every channel is always there
    mProperties["StreamDescription"] = {info([this] { return static_cast<int32_t>(mPorts.size()) * 16 + 28; }, 1),
                                        whenAcquired([this](void* buffer, int32_t& size) {
                                            return PutStream(mPorts, mOutputFrames, mSampleRate, buffer, size);
                                        }),
                                        nullptr};

    mProperties["SampleRateList"] = {
        [this](int32_t& size, int32_t& isWritable) -> int32_t {
            if (!mIsAcquired) return kDevErrNotAvailable;
            size = static_cast<int32_t>(mRates.size()) * 4 + 8;
            isWritable = mRates.size() >= 2;
            return 0;
        },
        whenAcquired([this](void* buffer, int32_t& size) { return PutRates(mRates, buffer, size); }), nullptr};

    // A number that people may change: the device is released for it.
    const auto number = [&](int32_t writable, auto get, auto set) {
        return Property{info(word, writable),
                        whenAcquired([get](void* buffer, int32_t& size) { return PutWord(get(), buffer, size); }),
                        whenAcquired([this, set](const void* buffer, int32_t size) -> int32_t {
                            return size == 4 ? Restart([&] { set(buffer); }) : kDevErrNotAvailable;
                        })};
    };
    const auto toFrames = [](const void* buffer) { return std::clamp(WordAt(buffer), 1, 1 << 18); };
    mProperties["SampleRate"] = number(
        1, [this] { return mSampleRate; }, [this](const void* buffer) { mSampleRate = std::clamp(WordAt(buffer), 1000, 1'000'000); });
    mProperties["Latency"] = number(
        1, [this] { return static_cast<int32_t>(mOutputFrames * int64_t{1000} / mSampleRate); },
        [this](const void* buffer) { mOutputFrames = ToFrames(buffer); });
    mProperties["SetInLatency"] = number(
        1, [this] { return static_cast<int32_t>(mInputFrames * int64_t{1000} / mSampleRate); },
        [this](const void* buffer) { mInputFrames = ToFrames(buffer); });
    mProperties["BufferSize"] = number(
        0, [this] { return mOutputFrames; }, [this, toFrames](const void* buffer) { mOutputFrames = toFrames(buffer); });
    mProperties["InBufferSize"] = number(
        0, [this] { return mInputFrames; }, [this, toFrames](const void* buffer) { mInputFrames = toFrames(buffer); });

    mProperties["AudioInDeviceList"] = {
        always([] { return static_cast<int32_t>((platform::WaveSystem::Get().GetInputs().size() + 1) * sizeof(InputDeviceEntry)); }),
        [](void* buffer, int32_t& size) -> int32_t {
            std::vector<InputDeviceEntry> entries{MakeEntry(-1, kNoInput)};
            const auto count = static_cast<int32_t>(platform::WaveSystem::Get().GetInputs().size());
            for (int32_t i = 0; i < count; i++) entries.push_back(MakeEntry(i, GetInputName(i)));
            const auto fullSize = static_cast<int32_t>(entries.size() * sizeof entries[0]);
            if (size < fullSize) return kDevErrNotAvailable;
            std::memcpy(buffer, entries.data(), size = fullSize);
            return 0;
        },
        nullptr};
    mProperties["AudioInDevice"].set = [this](const void* buffer, int32_t size) { return SetInputDevice(buffer, size); };
    mProperties["ActiveAudioInDevice"].get = [this](void* buffer, int32_t& size) -> int32_t {
        const InputDeviceEntry entry = MakeEntry(mInputDevice, mInputName);
        if (size < static_cast<int32_t>(sizeof entry)) return kDevErrNotAvailable;
        std::memcpy(buffer, &entry, size = sizeof entry);
        return 0;
    };
    mProperties["PlayPosition"].get = [this](void* buffer, int32_t& size) -> int32_t {
        if (!mIsStreaming) return kDevErrNotAvailable;
        return PutWord(static_cast<int32_t>(mpOutput->GetFramesPlayed() % mOutputFrames), buffer, size);
    };
}
