#pragma once
#include <cstddef>
#include <vector>

#include "ab/BridgeMidiEvent.h"

namespace ZA::AB {

// What MIDI brought while nothing was played, for the first block afterwards: the keys and pedals that came up, where
// controllers stand now, and how far the clock has moved on. Notes that nobody heard begin are left out.
class MissedMidi {
public:
    MissedMidi();
    void Add(const BridgeMidiEvent& event);
    const BridgeMidiEvent* Next() const { return mRead < mEvents.size() ? &mEvents[mRead] : nullptr; }
    void Advance() { ++mRead; }
    void Rewind() { mRead = 0; }
    void DropRead();

private:
    void AddClock(const BridgeMidiEvent& event);

    std::vector<BridgeMidiEvent> mEvents;  // never grows while playing
    size_t mRead = 0;
};

}  // namespace ZA::AB
