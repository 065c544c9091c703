#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

#include "model/Forward.h"

// The notes that modules have sent out and not ended yet. Each ends where it went: at the same port and channel, or in
// the same instrument, whatever was changed or deleted since. So does an open gate that an OSC Send or IC Send tells.
class SentNotes {
public:
    struct Note {
        enum Way : int32_t { kToPort, kToInstrument, kToOsc, kToReceives };

        const TSModul* sender = nullptr;
        int32_t slot = 0;  // tells the notes of one sender apart: a voice, say, or the input of an OSC Send
        int32_t number = 0;
        Way way = kToPort;
        int32_t port = 0, channel = 0;
        TInstr* receiver = nullptr;
        bool operator==(const Note&) const = default;
    };

    explicit SentNotes(TEnsemble& ensemble);
    void Add(const Note& note, EventContext ctx);
    bool End(const TSModul* sender, int32_t slot, EventContext ctx, float velocity = 0);  // false: it had none
    void EndAllIn(const TSModul& tree, EventContext ctx);  // while its wires still tell which gates are open
    // What an IC Send would tell if the gates that it has told closed; nothing: none is open.
    std::optional<float> FindEnd(const TSModul& icSend) const;
    void EndOrphans(EventContext ctx);  // whose sender is or will be switched off, or has lost the voice
    void EndAll(EventContext ctx);
    // The parameter's targets, or this one, will hear nothing more from it.
    void EndOsc(const OscTargetList& list, const OscTarget* target, EventContext ctx);
    void Forget(const TInstr* receiver);
    void Forget(const TSModul* sender);
    void Forget(const Note& note, EventContext ctx);

private:
    template <class Matches>
    bool EndThose(const Matches& matches, EventContext ctx, float velocity = 0);
    template <class Matches>
    void ForgetThose(const Matches& matches, EventContext ctx);
    void SendEnd(const Note& note, EventContext ctx, float velocity);
    void SendOscEnd(const Note& note, const OscTarget* target, EventContext ctx, float velocity = 0) const;

    void Changed() { mHasNotes = !mNotes.empty(); }

    TEnsemble& mEnsemble;
    std::vector<Note> mNotes;  // inside the ensemble's lock
    std::atomic<bool> mHasNotes = false;
};
