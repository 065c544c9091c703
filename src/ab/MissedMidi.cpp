/*
 * Keeps a shortened list of MIDI messages in which a new one replaces those it makes pointless.
 * Add passes clock messages to AddClock, which folds runs of ticks into one event. Next, Advance
 * and Rewind read the list without changing it, and DropRead removes what was read.
 */
#include "ab/MissedMidi.h"

#include <algorithm>

namespace ZA::AB {
namespace {

constexpr size_t kMostEvents = 4096;

enum Status : uint8_t {
    kNoteOff = 0x80,
    kNoteOn = 0x90,
    kController = 0xB0,
    kSongPosition = 0xF2,
    kTick = 0xF8,
    kStart = 0xFA,
    kContinue = 0xFB,
    kStop = 0xFC,
    kReset = 0xFF,
};

bool IsClock(uint8_t status) { return status == kSongPosition || (status >= kTick && status <= kStop); }
bool HasNumber(uint8_t status) { return status < kController + 0x10; }

}  // namespace

MissedMidi::MissedMidi() { mEvents.reserve(kMostEvents); }

void MissedMidi::DropRead() {
    // Counts on Advance having been called only after Next gave an event, or the erase would run
    // past the end.
    mEvents.erase(mEvents.begin(), mEvents.begin() + static_cast<std::ptrdiff_t>(mRead));
    mRead = 0;
}

// The last message of each kind stands for those before it.
void MissedMidi::Add(const BridgeMidiEvent& event) {
    BridgeMidiEvent last = event;
    uint8_t& status = last.bytes[0];
    if (IsClock(status)) return AddClock(event);
    if (status < kNoteOff || (status >= 0xF0 && status != kReset)) return;
    if ((status & 0xF0) == kNoteOn) {
        if (last.bytes[2] > 0) return;
        // A note-on with velocity 0 is a note-off: 0x93 becomes 0x83, so that both forms replace
        // each other.
        status ^= kNoteOff ^ kNoteOn;
    }
    std::erase_if(mEvents, [&](const BridgeMidiEvent& earlier) {
        if (earlier.port != last.port || IsClock(earlier.bytes[0])) return false;
        if (status == kReset) return true;
        // Notes and controllers are told apart by their number, 0xC0 and above by status alone, so
        // a later pitch bend replaces an earlier one.
        return earlier.bytes[0] == status && (!HasNumber(status) || earlier.bytes[1] == last.bytes[1]);
    });
    // Stays within the reserved room, so that adding doesn't allocate.
    if (mEvents.size() < kMostEvents) mEvents.push_back(last);
}

// A tick that stands for others has their number in its two other bytes, the lower one first.
void MissedMidi::AddClock(const BridgeMidiEvent& event) {
    const uint8_t status = event.bytes[0];
    if (status == kStart || status == kSongPosition) {
        std::erase_if(mEvents, [=](const BridgeMidiEvent& earlier) {
            const uint8_t s = earlier.bytes[0];
            return s == kTick || s == kSongPosition || (status == kStart && IsClock(s));
        });
    }
    const auto last =
        std::find_if(mEvents.rbegin(), mEvents.rend(), [](const auto& earlier) { return IsClock(earlier.bytes[0]); });
    const bool counts = status == kTick && last != mEvents.rend() && last->bytes[0] == kTick &&
                        !(last->bytes[1] == 0xFF && last->bytes[2] == 0xFF);
    if (counts) {
        // The low byte carries into the high one: 0xFF, 0x00 becomes 0x00, 0x01, which is 256
        // ticks.
        if (++last->bytes[1] == 0) ++last->bytes[2];
    } else if (mEvents.size() < kMostEvents) {
        mEvents.push_back(event);
        if (status == kTick) mEvents.back().bytes[1] = 1;
    }
}

}  // namespace ZA::AB
