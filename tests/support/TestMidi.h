/*
 * Registers itself as the MIDI system while it lives and puts the former one back afterwards. What
 * an output sends is first entered in the set of sounding notes and then handed, on the sending
 * thread, to the receiver of the input with the same port number. A test can also feed an input
 * directly through Arrive.
 */
#pragma once
#include <map>
#include <mutex>
#include <set>

#include "platform/Clock.h"
#include "platform/midi/MidiSystem.h"

// MIDI cables from each output back to the input of the same number.
class TestMidi : public platform::MidiSystem {
public:
    explicit TestMidi(int32_t ports = 2) : mPorts(ports), mpBefore(Set(this)) {}
    ~TestMidi() override { Set(mpBefore); }

    void Arrive(int32_t port, const std::vector<uint8_t>& bytes, uint64_t time = platform::MicroTicks(),
                int32_t keyboard = 1) {
        // Bytes for a port without an open input are dropped. The check also keeps operator[] from
        // adding an empty receiver, whose call would throw.
        if (mReceivers.count(port)) mReceivers[port](bytes.data(), static_cast<int32_t>(bytes.size()), time, keyboard);
    }

    size_t CountSounding() {  // notes that were sent out and not ended
        const std::lock_guard lock(mLock);
        return mSounding.size();
    }

    std::vector<std::string> GetInputs() override { return GetNames("Keys "); }
    std::vector<std::string> GetOutputs() override { return GetNames("Synth "); }
    std::unique_ptr<platform::MidiInput> OpenInput(int32_t port, Receiver receiver) override {
        // There is one receiver for a port: opening it again replaces the earlier one.
        mReceivers[port] = std::move(receiver);
        return std::make_unique<Input>(*this, port);
    }
    std::unique_ptr<platform::MidiOutput> OpenOutput(int32_t port) override {
        return std::make_unique<Output>(*this, port);
    }

private:
    struct Input : platform::MidiInput {
        Input(TestMidi& midi, int32_t port) : midi(midi), port(port) {}
        ~Input() override { midi.mReceivers.erase(port); }
        TestMidi& midi;
        int32_t port;
    };
    struct Output : platform::MidiOutput {
        Output(TestMidi& midi, int32_t port) : midi(midi), port(port) {}
        void Send(const uint8_t* message, int32_t length) override {
            // The status byte holds the kind in its upper four bits and the channel in the lower:
            // 0x93, 60, 100 is a note-on for {port, 3, 60}.
            midi.NoteSent({port, message[0] & 15, message[1]}, message[0] & 0xF0, message[2]);
            midi.Arrive(port, {message, message + length});
        }
        TestMidi& midi;
        int32_t port;
    };
    void NoteSent(const std::vector<int32_t>& note, int32_t kind, int32_t velocity) {
        const std::lock_guard lock(mLock);
        // In MIDI a note-on with velocity 0 ends the note. A note struck twice is in the set once,
        // and one note-off removes it.
        if (kind == 0x90 && velocity > 0)
            mSounding.insert(note);
        else if (kind == 0x80 || kind == 0x90)
            mSounding.erase(note);
    }
    std::vector<std::string> GetNames(const std::string& name) const {
        std::vector<std::string> names;
        // Ports count from 0 and names from 1: port 0 is "Keys 1".
        for (int32_t i = 0; i < mPorts; i++) names.push_back(name + std::to_string(i + 1));
        return names;
    }

    const int32_t mPorts;
    std::map<int32_t, Receiver> mReceivers;
    std::mutex mLock;
    std::set<std::vector<int32_t>> mSounding;  // port, channel and number
    platform::MidiSystem* mpBefore;
};
