#pragma once

#include <cstdint>
#include <vector>

#include "model/Forward.h"

// The keys and pedals that are down, each with the instruments that heard it go down. These hear it come up, whatever
// port, channel or notes they listen to by then.
class HeldKeys {
public:
    struct Key {
        int32_t port, channel;
        int32_t kind;  // kMidiNoteOff, or kMidiController for a pedal: what ends it
        int32_t number;
        bool operator==(const Key&) const = default;
    };

    HeldKeys();
    void Add(const Key& key, TInstr* instrument);  // once
    void Remove(const Key& key, const TInstr* instrument);
    TInstr* Take(const Key& key);  // one that holds it, and no longer does; null when there is none
    const Key* FindFrom(int32_t port, const TInstr* instrument = nullptr) const;  // any, of any instrument or this one
    void Forget(const TInstr* instrument);

private:
    struct Entry {
        Key key;
        TInstr* instrument;
        bool operator==(const Entry&) const = default;
    };
    std::vector<Entry> mEntries;
};
