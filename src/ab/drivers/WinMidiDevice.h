#pragma once
#include <memory>
#include <mutex>

#include "ab/drivers/DriverDevice.h"
#include "platform/midi/MidiSystem.h"

class WinMidiDevice;

class MidiPort {
public:
    MidiPort(int32_t number, std::string name) : mNumber(number), mName(std::move(name)) {}
    virtual ~MidiPort() = default;
    virtual bool SetOpen(bool open) = 0;  // whether it is now as wanted
    virtual bool IsOpen() const = 0;

    const int32_t mNumber;
    const std::string mName;
};

class MidiInPort : public MidiPort {
public:
    MidiInPort(WinMidiDevice& owner, int32_t number, std::string name)
        : MidiPort(number, std::move(name)), mOwner(owner) {}
    bool SetOpen(bool open) override;
    bool IsOpen() const override { return mpInput != nullptr; }

private:
    void Receive(const uint8_t* bytes, int32_t count, uint64_t time, int32_t keyboard);
    void AssembleSysex(const uint8_t* bytes, int32_t count);

    WinMidiDevice& mOwner;
    std::vector<uint8_t> mSysex;  // the message that arrives at present
    int32_t mSysexLength = 0;
    bool mIsInSysex = false;
    std::unique_ptr<platform::MidiInput> mpInput;
};

class MidiOutPort : public MidiPort {
public:
    using MidiPort::MidiPort;
    bool SetOpen(bool open) override;
    bool IsOpen() const override { return mpOutput != nullptr; }
    int32_t SendShortMessage(const uint8_t* bytes, int32_t length);  // 1 when it was sent

private:
    std::mutex mMutex;  // the output, which the audio thread uses
    std::unique_ptr<platform::MidiOutput> mpOutput;
};

// The one MIDI device. It stands for all MIDI ports of the machine; "PortDescription" opens and closes single ones.
class WinMidiDevice : public DriverDevice {
public:
    WinMidiDevice();
    ~WinMidiDevice() override;

    int32_t SendMidi(const ShortMidiMessage* message) override;
    int32_t Acquire(bool on) override;
    bool IsAcquired() const override { return mIsAcquired; }
    int32_t Prime(bool on) override;
    bool IsPrimed() const override { return mIsPrimed; }

    // From the input ports, on their threads. Nothing is recorded unless the device is primed.
    void QueueMessage(int32_t source, const uint8_t* bytes, int32_t length, uint64_t time);
    void DeliverSysex(int32_t port, const uint8_t* bytes, int32_t length);

    MidiCallback* mpServerCallback = nullptr;  // where the server keeps the present one

private:
    std::vector<PortDescriptor> DescribePorts() const;
    int32_t SetPorts(const void* buffer, int32_t size);
    void Deliver(MidiMessageRecord& message);

    std::vector<std::unique_ptr<MidiInPort>> mInputs;
    std::vector<std::unique_ptr<MidiOutPort>> mOutputs;
    std::mutex mOutputMutex;  // the list of outputs, which the audio thread uses
    std::mutex mRingMutex;    // one writer at a time
    bool mIsAcquired = false;
    std::atomic<bool> mIsPrimed = false;
};
