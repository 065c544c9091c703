/*
 * Keeps a flat list of pressed keys and pedals, with one entry for each pair of key and
 * instrument. Add enters a pair when a key goes down, and Take hands the instruments back one by
 * one when it comes up. The queries are linear searches over the same list.
 */
#include "model/instruments/HeldKeys.h"

#include <algorithm>

#include "model/instruments/MidiKind.h"
#include "model/instruments/OwnMidiPort.h"
#include "platform/midi/MidiSystem.h"

HeldKeys::HeldKeys() {
    constexpr size_t kMoreThanHands = 4096;  // so that playing needs no memory
    mEntries.reserve(kMoreThanHands);
}

// A pair that is already there is not entered twice, so one Take is enough to release it.
void HeldKeys::Add(const Key& key, TInstr* instrument) {
    const Entry entry{key, instrument};
    if (std::find(mEntries.begin(), mEntries.end(), entry) == mEntries.end()) mEntries.push_back(entry);
}

void HeldKeys::Remove(const Key& key, const TInstr* instrument) {
    std::erase_if(mEntries, [&](const Entry& entry) {
        // Only the channel is evened out; port, kind, number and sender must still match.
        Key same = entry.key;
        same.channel = key.channel;
        return same == key && entry.instrument == instrument;
    });
}

// Removes one entry for each call, so a caller repeats it until it gets null to reach all
// instruments.
TInstr* HeldKeys::Take(const Key& key) {
    const auto found = std::find_if(mEntries.begin(), mEntries.end(), [&](const Entry& e) { return e.key == key; });
    if (found == mEntries.end()) return nullptr;
    TInstr* const instrument = found->instrument;
    mEntries.erase(found);
    return instrument;
}

// The result points into the list and is valid only until an entry is added or removed.
template <class Matches>
const HeldKeys::Key* HeldKeys::Find(const Matches& matches) const {
    const auto found = std::find_if(mEntries.begin(), mEntries.end(), matches);
    return found == mEntries.end() ? nullptr : &found->key;
}

const HeldKeys::Key* HeldKeys::FindFromPort(int32_t port) const {
    return Find(
        [=](const Entry& entry) { return entry.key.port == port || platform::GetMidiPort(entry.key.port) == port; });
}

const HeldKeys::Key* HeldKeys::FindFromSender(const TInstr* sender, const TInstr* instrument) const {
    return Find([=](const Entry& entry) {
        return entry.key.port == kNoMidiPort && entry.key.sender == sender && entry.instrument == instrument;
    });
}

// Internal means that the key came without a MIDI port.
bool HeldKeys::IsKeyDown(int32_t number, bool isInternal, const TInstr* instrument) const {
    return Find([=](const Entry& entry) {
        return entry.instrument == instrument && entry.key.kind == kMidiNoteOff && entry.key.number == number &&
               (entry.key.port == kNoMidiPort) == isInternal;
    });
}

bool HeldKeys::IsDown(int32_t kind, int32_t number, const TInstr* instrument) const {
    return Find([=](const Entry& entry) {
        return entry.instrument == instrument && entry.key.kind == kind && entry.key.number == number;
    });
}

// Drops all keys that this instrument holds, without telling it.
void HeldKeys::Forget(const TInstr* instrument) {
    std::erase_if(mEntries, [=](const Entry& entry) { return entry.instrument == instrument; });
}
