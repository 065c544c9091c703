#pragma once
#include <cstdint>
#include <set>
#include <tuple>

namespace platform {

// Keyboards and programs that somebody has connected with the program from outside. When one goes, or only its cable,
// nobody hears its keys and pedals come up: this knows whether any are down.
class MidiGuests {
public:
    static constexpr int kAllPorts = -1;

    void Hear(int client, int port, const uint8_t* message) {
        const int kind = message[0] & 0xF0;
        if (kind != kNoteOff && kind != kNoteOn && kind != kController) return;
        const bool isDown = kind == kController ? message[2] >= 64 : kind == kNoteOn && message[2] > 0;
        const Held key{client, port, (kind == kController ? kController : kNoteOn) | (message[0] & 15), message[1]};
        isDown ? (void)mHeld.insert(key) : (void)mHeld.erase(key);
    }
    bool Leave(int client, int port) {
        return std::erase_if(mHeld, [=](const Held& key) {
            return std::get<0>(key) == client && (port == kAllPorts || std::get<1>(key) == port);
        });
    }

private:
    enum Kind { kNoteOff = 0x80, kNoteOn = 0x90, kController = 0xB0 };
    using Held = std::tuple<int, int, int, int>;  // client, port, kind and channel, number
    std::set<Held> mHeld;
};

}  // namespace platform
