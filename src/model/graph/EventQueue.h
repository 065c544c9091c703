#pragma once

#include <vector>

#include "model/Forward.h"

// Values that wait at an event input, one per voice, until the ensemble has been initialised.
struct EventQueue {
    struct Entry {
        float value = 0;
        bool pending = false;
    };

    void Post(TInPort* port, int32_t voice, float value);  // ignores a voice beyond the queue
    void Resize(int32_t voices);                           // keeps the first entries

    std::vector<Entry> entries;
};
