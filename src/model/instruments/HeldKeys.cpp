#include "model/instruments/HeldKeys.h"

#include <algorithm>

HeldKeys::HeldKeys() {
    constexpr size_t kMoreThanHands = 4096;  // so that playing needs no memory
    mEntries.reserve(kMoreThanHands);
}

void HeldKeys::Add(const Key& key, TInstr* instrument) {
    const Entry entry{key, instrument};
    if (std::find(mEntries.begin(), mEntries.end(), entry) == mEntries.end()) mEntries.push_back(entry);
}

void HeldKeys::Remove(const Key& key, const TInstr* instrument) {
    std::erase_if(mEntries, [&](const Entry& entry) { return entry.key == key && entry.instrument == instrument; });
}

TInstr* HeldKeys::Take(const Key& key) {
    const auto found = std::find_if(mEntries.begin(), mEntries.end(), [&](const Entry& e) { return e.key == key; });
    if (found == mEntries.end()) return nullptr;
    TInstr* const instrument = found->instrument;
    mEntries.erase(found);
    return instrument;
}

const HeldKeys::Key* HeldKeys::FindFrom(int32_t port, const TInstr* instrument) const {
    const auto found = std::find_if(mEntries.begin(), mEntries.end(), [=](const Entry& entry) {
        return entry.key.port == port && (!instrument || entry.instrument == instrument);
    });
    return found == mEntries.end() ? nullptr : &found->key;
}

void HeldKeys::Forget(const TInstr* instrument) {
    std::erase_if(mEntries, [=](const Entry& entry) { return entry.instrument == instrument; });
}
