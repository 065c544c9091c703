#pragma once

#include "model/Forward.h"

// Behind the user's slots every bank has two of the program's own.
inline constexpr int32_t kBackupSlot = kNumSnapshots;       // the state before the last change
inline constexpr int32_t kCompareSlot = kNumSnapshots + 1;  // the edited state while the backup is heard

constexpr bool IsUserSlot(int32_t slot) { return slot >= 0 && slot < kNumSnapshots; }

// One snapshot of an instrument, or none. Files and histories keep it as one number, -1 for none.
struct SnapPlace {
    int32_t bank = 0, slot = -1;

    static constexpr SnapPlace Of(int32_t code) { return code < 0 ? SnapPlace() : SnapPlace{code / 256, code % 256}; }
    constexpr int32_t GetCode() const { return slot < 0 ? -1 : bank * 256 + slot; }
    explicit operator bool() const { return slot >= 0; }
    bool operator==(const SnapPlace&) const = default;
};
