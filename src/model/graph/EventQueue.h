#pragma once

#include <vector>

#include "model/Forward.h"

// Values that wait at an event input, one per voice, while the ensemble tells all values again.
struct EventQueue {
    struct Entry {
        float value = 0;
        bool pending = false;
        bool isKnown = false;  // the voice has heard this value, or will
    };

    void Post(TInPort* port, int32_t voice, float value);  // ignores a voice beyond the queue, and what is known
    void ForgetHeard() { heardSource = lastSource = nullptr, heardVoices = 0, heardPlace = -1; }
    void Resize(int32_t voices);  // keeps the first entries

    std::vector<Entry> entries;
    const TOutPort* heardSource = nullptr;  // at the last replay; null: no wire
    const TOutPort* lastSource = nullptr;   // the same, but one that was switched off since stays
    int32_t heardVoices = 0;                // so many have heard it
    int32_t heardPlace = -1;                // the input's own
};
