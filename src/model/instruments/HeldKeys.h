#pragma once

#include <cstdint>
#include <vector>

#include "model/Forward.h"

// A selected gate or panel control that is held, by what it follows. Several keys may hold one.
struct PressedControl {
    TSrcVar* parameter;
    int32_t key;  // VoiceAllocator's in its instrument, or a TInstr::Holder
    bool operator==(const PressedControl&) const = default;
};

// The keys and pedals that are down, each with the instruments that heard it go down. These hear it come up, whatever
// port, channel or notes they listen to by then.
class HeldKeys {
public:
    struct Key {
        int32_t port, channel;
        int32_t kind;  // kMidiNoteOff, or kMidiController for a pedal: what ends it
        int32_t number;
        const TInstr* sender = nullptr;  // over a connection
        bool operator==(const Key&) const = default;
    };

    HeldKeys();
    void Add(const Key& key, TInstr* instrument);           // once
    void Remove(const Key& key, const TInstr* instrument);  // on whatever channel: its keyboard may have changed that
    TInstr* Take(const Key& key);                 // one that holds it, and no longer does; null when there is none
    const Key* FindFromPort(int32_t port) const;  // any; a port without a keyboard's number stands for all on it
    const Key* FindFromSender(const TInstr* sender, const TInstr* instrument) const;
    // Several keyboards may hold the same one.
    bool IsKeyDown(int32_t number, bool isInternal, const TInstr* instrument) const;
    bool IsDown(int32_t kind, int32_t number, const TInstr* instrument) const;
    void Forget(const TInstr* instrument);

private:
    struct Entry {
        Key key;
        TInstr* instrument;
        bool operator==(const Entry&) const = default;
    };
    template <class Matches>
    const Key* Find(const Matches& matches) const;
    std::vector<Entry> mEntries;
};
