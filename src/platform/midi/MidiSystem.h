#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

// MIDI ports of other programs and of the hardware, numbered from 0 within their direction.
namespace platform {

class MidiInput {
public:
    virtual ~MidiInput() = default;  // no call arrives afterwards
};

class MidiOutput {
public:
    virtual ~MidiOutput() = default;
    virtual void Send(const uint8_t* message, int32_t length) = 0;  // one short message; never waits
};

class MidiSystem {
public:
    // Gets a whole short message, or the next part of a system-exclusive one, which begins with 0xF0, ends with 0xF7
    // and may come in any number of parts. Several keyboards may play one port: each has its number, from 1 to 65535.
    // One that goes away says so with a system reset, 0xFF; from number 0 it speaks for the whole port. Time is that of
    // MicroTicks. Calls come on a thread of their own.
    using Receiver = std::function<void(const uint8_t* bytes, int32_t count, uint64_t time, int32_t keyboard)>;

    virtual ~MidiSystem() = default;
    virtual std::vector<std::string> GetInputs() = 0;
    virtual std::vector<std::string> GetOutputs() = 0;
    virtual std::unique_ptr<MidiInput> OpenInput(int32_t port, Receiver receiver) = 0;  // null: can't be opened
    virtual std::unique_ptr<MidiOutput> OpenOutput(int32_t port) = 0;

    // The machine's, or the one that a test has set. Set answers the one before.
    static MidiSystem& Get();
    static MidiSystem* Set(MidiSystem* system);
};

std::unique_ptr<MidiSystem> CreateAlsaMidi();

// Where a message comes from: the port's number in the lowest byte, the keyboard's above it.
constexpr int32_t GetMidiSource(int32_t port, int32_t keyboard) { return port | keyboard << 8; }
constexpr int32_t GetMidiPort(int32_t source) { return source < 0 ? source : source & 0xFF; }

}  // namespace platform
