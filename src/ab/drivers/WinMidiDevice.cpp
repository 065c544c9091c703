/*
 * Turns input from the machine's MIDI ports into records for the server, and passes short messages
 * on to the output ports. Acquire builds the port lists with every port closed, and writing
 * PortDescription opens single ones. An open input calls Receive on its own thread: short messages
 * go through the ring in QueueMessage, sysex is pieced together and bypasses it, and both end in
 * Deliver under mRingMutex. Unless the device is primed, what comes in is dropped.
 */
#include "ab/drivers/WinMidiDevice.h"

#include <algorithm>
#include <cstring>

#include "platform/Clock.h"

namespace {

constexpr int32_t kLongestSysex = 32767;
constexpr uint8_t kActiveSensing = 0xFE;

}  // namespace

bool MidiInPort::SetOpen(bool open) {
    if (open == IsOpen()) return true;
    if (!open) {
        mpInput.reset();
        constexpr uint8_t kReset[] = {0xFF};  // nobody hears its keys and pedals come up
        Receive(kReset, 1, platform::MicroTicks(), 0);
        return true;
    }
    // The buffer and its state have to be ready before the input opens, because Receive may run on
    // the input's thread from then on.
    mSysex.resize(kLongestSysex);
    mSysexLength = 0;
    mIsInSysex = false;
    mpInput = platform::MidiSystem::Get().OpenInput(mNumber, std::bind_front(&MidiInPort::Receive, this));
    return IsOpen();
}

void MidiInPort::Receive(const uint8_t* bytes, int32_t count, uint64_t time, int32_t keyboard) {
    if (count <= 0) return;
    // A data byte in front means that a sysex goes on from an earlier call, and a lone 0xF7 may
    // end one.
    if (bytes[0] < 0x80 || bytes[0] == 0xF0 || bytes[0] == 0xF7) return AssembleSysex(bytes, count);
    if (bytes[0] == kActiveSensing) return;
    // Short messages are queued with 3 bytes, padded with zeros: C0 05 becomes C0 05 00.
    uint8_t message[3] = {};
    std::memcpy(message, bytes, std::min(count, 3));
    // A time ahead of the clock is pulled back to now: 5000 at clock 4800 becomes 4800.
    mOwner.QueueMessage(platform::GetMidiSource(mNumber, keyboard), message, 3, std::min(time, platform::MicroTicks()));
}

// Keeps its state between calls, since a sysex may come in pieces: F0 43 followed by 10 F7 gives
// one delivery of 4 bytes. Bytes outside a sysex are skipped.
void MidiInPort::AssembleSysex(const uint8_t* bytes, int32_t count) {
    for (int32_t i = 0; i < count; i++) {
        if (bytes[i] == 0xF0) mIsInSysex = true;
        if (!mIsInSysex) continue;
        // Tested before the byte is stored, so a message of exactly 32767 bytes, F0 and F7
        // included, still gets through.
        if (mSysexLength == kLongestSysex) {  // too long: dropped, up to the next beginning
            mSysexLength = 0;
            mIsInSysex = false;
            continue;
        }
        mSysex[mSysexLength++] = bytes[i];
        if (bytes[i] == 0xF7) {
            mOwner.DeliverSysex(mNumber, mSysex.data(), mSysexLength);
            mSysexLength = 0;
            mIsInSysex = false;
        }
    }
}

bool MidiOutPort::SetOpen(bool open) {
    if (open == IsOpen()) return true;
    std::unique_ptr<platform::MidiOutput> output;
    if (open) output = platform::MidiSystem::Get().OpenOutput(mNumber);
    {
        // The new port was opened before the lock, and the old one closes after it, when output
        // goes out of scope. The audio thread waits for no more than the swap.
        const std::lock_guard lock(mMutex);
        mpOutput.swap(output);
    }
    return IsOpen() == open;
}

int32_t MidiOutPort::SendShortMessage(const uint8_t* bytes, int32_t length) {
    const std::lock_guard lock(mMutex);
    if (!mpOutput || length < 1 || length > 3) return 0;
    mpOutput->Send(bytes, length);
    return 1;
}

WinMidiDevice::WinMidiDevice() : DriverDevice(kDeviceClassMidi) {
    mProperties["DeviceName"] = {[](int32_t& size, int32_t&) {
                                     size = sizeof "WinMidi";
                                     return 0;
                                 },
                                 [](void* buffer, int32_t& size) { return PutText("WinMidi", buffer, size); }, nullptr};
    mProperties["PortDescription"] = {
        [this](int32_t& size, int32_t& isWritable) -> int32_t {
            if (!mIsAcquired) return kDevErrNotAvailable;
            size = static_cast<int32_t>((mInputs.size() + mOutputs.size()) * sizeof(PortDescriptor) + 4);
            isWritable = 1;
            return 0;
        },
        [this](void* buffer, int32_t& size) -> int32_t {
            if (!mIsAcquired) return kDevErrNotAvailable;
            const std::vector<PortDescriptor> ports = DescribePorts();
            return PutPorts(ports, static_cast<int32_t>(ports.size() * sizeof(PortDescriptor) + 4), buffer, size);
        },
        [this](const void* buffer, int32_t size) { return SetPorts(buffer, size); }};
}

// The inputs must go while the mutexes that their threads lock still exist. Left to the
// destruction of the members, they would go after them.
WinMidiDevice::~WinMidiDevice() { WinMidiDevice::Acquire(false); }

int32_t WinMidiDevice::SendMidi(const ShortMidiMessage* message) {
    if (!message) return 0;
    const std::lock_guard lock(mOutputMutex);
    if (message->port >= 0 && message->port < static_cast<int32_t>(mOutputs.size()))
        mOutputs[message->port]->SendShortMessage(message->bytes, message->length);
    return 0;
}

int32_t WinMidiDevice::Acquire(bool on) {
    if (on == mIsAcquired) return 0;
    // Takes the new list and, by the swap, the old one, whose ports then close outside the lock at
    // the end of the function.
    std::vector<std::unique_ptr<MidiOutPort>> outputs;
    if (on) {
        platform::MidiSystem& system = platform::MidiSystem::Get();
        for (const std::string& name : system.GetInputs())
            mInputs.push_back(std::make_unique<MidiInPort>(*this, static_cast<int32_t>(mInputs.size()), name));
        for (const std::string& name : system.GetOutputs())
            outputs.push_back(std::make_unique<MidiOutPort>(static_cast<int32_t>(outputs.size()), name));
    } else {
        mInputs.clear();
    }
    {
        const std::lock_guard lock(mOutputMutex);
        mOutputs.swap(outputs);
    }
    mIsAcquired = on;
    return 0;
}

int32_t WinMidiDevice::Prime(bool on) {
    mIsPrimed = on;
    return 0;
}

void WinMidiDevice::QueueMessage(int32_t source, const uint8_t* bytes, int32_t length, uint64_t time) {
    if (!mIsPrimed || !mpMidiRing || length <= 0) return;
    // Several input threads may arrive at once. The lock is still held in Deliver, so the callback
    // must not bring in another message on its own thread.
    const std::lock_guard lock(mRingMutex);
    const int32_t position = mpMidiRing->writePosition;
    MidiMessageRecord& entry = mpMidiRing->entries[position];
    entry = {};
    std::memcpy(entry.bytes, bytes, std::min<size_t>(length, sizeof entry.bytes));
    entry.length = length;
    entry.port = source;
    entry.time = time;
    entry.kind = 2;
    // With capacity 512, position 511 is followed by 0. A full ring overwrites its oldest entry.
    mpMidiRing->writePosition = (position + 1) % mpMidiRing->capacity;
    Deliver(entry);
}

void WinMidiDevice::DeliverSysex(int32_t port, const uint8_t* bytes, int32_t length) {
    if (!mIsPrimed) return;
    // Lives on the stack and, if the sysex is too long for bytes, points into the port's buffer,
    // which the next sysex overwrites. The callback has to copy what it wants to keep.
    MidiMessageRecord message;
    message.length = length;
    message.port = port;
    if (length > static_cast<int32_t>(sizeof message.bytes))
        message.sysex = bytes;
    else
        std::memcpy(message.bytes, bytes, length);
    const std::lock_guard lock(mRingMutex);
    Deliver(message);
}

void WinMidiDevice::Deliver(MidiMessageRecord& message) {
    if (mpServerCallback && *mpServerCallback) (*mpServerCallback)(&message, 0, mpUserA, mpUserB);
}

std::vector<PortDescriptor> WinMidiDevice::DescribePorts() const {
    std::vector<PortDescriptor> ports;
    const auto add = [&](const MidiPort& port, bool isOutput) {
        PortDescriptor& descriptor = ports.emplace_back();
        // Inputs and outputs both count from 0, so a port is known only by its number and isOutput
        // together.
        descriptor.port = port.mNumber;
        descriptor.isOutput = isOutput;
        descriptor.isActive = descriptor.isEnabled = port.IsOpen();
        port.mName.copy(descriptor.name, sizeof descriptor.name - 1);
    };
    for (const auto& port : mInputs) add(*port, false);
    for (const auto& port : mOutputs) add(*port, true);
    return ports;
}

int32_t WinMidiDevice::SetPorts(const void* buffer, int32_t size) {
    return ForEachPort(buffer, size, static_cast<int32_t>(mInputs.size()), static_cast<int32_t>(mOutputs.size()),
                       [this](const PortDescriptor& wanted) -> int32_t {
                           MidiPort& port =
                               wanted.isOutput ? static_cast<MidiPort&>(*mOutputs[wanted.port]) : *mInputs[wanted.port];
                           // isActive alone decides here; isEnabled is not looked at.
                           return port.SetOpen(wanted.isActive != 0) ? 0 : kDevErrUnknownDevice;
                       });
}
