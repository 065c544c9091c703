/*
 * Remembers what has been started elsewhere, so that it can be ended there later. Add records a
 * note or open gate, and the End methods pick records by sender, slot, place in the tree or OSC
 * list. EndThose takes each one out before SendEnd delivers its end by the way it went. The Forget
 * methods drop records without sending anything. The list is used inside the ensemble's lock,
 * while mHasNotes lets callers leave early without taking it.
 */
#include "model/instruments/SentNotes.h"

#include <algorithm>
#include <array>

#include "engine/GateRelease.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/OscConnections.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "tools/Scopes.h"

static constexpr size_t kUsualNotes = 4096;

SentNotes::SentNotes(TEnsemble& ensemble) : mEnsemble(ensemble) {
    mNotes.reserve(kUsualNotes);  // so that playing needs no memory
}

void SentNotes::Add(const Note& note, EventContext ctx) {
    const EnsembleLock lock(mEnsemble, ctx);
    // An identical note is kept once, so one end is enough for it.
    if (std::find(mNotes.begin(), mNotes.end(), note) == mNotes.end()) mNotes.push_back(note);
    Changed();
}

template <class Matches>
bool SentNotes::EndThose(const Matches& matches, EventContext ctx, float velocity) {
    // Read without the lock, so the usual case of nothing to end costs next to nothing.
    if (!mHasNotes) return false;
    const EnsembleLock lock(mEnsemble, ctx);
    bool found = false;
    // What one end sets off may end others, or begin some: two instruments may do that to each other for ever.
    for (size_t left = mNotes.size() + kUsualNotes; left > 0; --left) {
        // Searches from the start each time, because sending an end may have added or removed
        // notes and made iterators invalid.
        const auto at = std::find_if(mNotes.begin(), mNotes.end(), matches);
        if (at == mNotes.end()) break;
        // Copied and removed before the end is sent: anything that comes back here from SendEnd no
        // longer finds this note and can't end it twice.
        const Note note = *at;
        mNotes.erase(at);
        Changed();
        SendEnd(note, ctx, velocity);
        found = true;
    }
    return found;
}

// What an OSC Send or IC Send would hear if the gates behind it closed.
static std::optional<float> FindEndOf(const SentNotes::Note& note, EventContext ctx) {
    if (ctx == kAudioContext) return 0;  // an update comes with its gates ended: nothing is open there any more
    GateRelease release;
    const GateRelease::Events& events = release.HeardBy(*note.sender->mppInPort[note.slot]);
    // Nothing when closing the gates would cause no event at this input; callers then send no end
    // for it.
    return events.empty() ? std::nullopt : events[0];
}

void SentNotes::SendEnd(const Note& note, EventContext ctx, float velocity) {
    switch (note.way) {
        case Note::kToPort:
            // Velocity 0 to 1 becomes 0 to 127, rounded: 0.5 gives 63.5 + 0.5, so 64.
            mEnsemble.SendMidiNoteOff(note.port, note.channel, note.number,
                                      static_cast<int32_t>(velocity * 127 + 0.5f));
            break;
        case Note::kToInstrument:
            // The receiver is a plain pointer, so its notes must be forgotten before the
            // instrument is destroyed.
            note.receiver->HandleInternalMidi(kMidiNoteOff, note.number, velocity, note.sender->mpInstr, ctx);
            break;
        case Note::kToOsc: SendOscEnd(note, nullptr, ctx, velocity); break;
        case Note::kToReceives:
            if (const auto end = FindEndOf(note, ctx)) {
                TSrcVar& sender = *note.sender->mpParamX;
                sender.lastSent = sender.RangeToConnection(*end);  // or an undo would take the gate for still open
                for (const SrcVarConnection* peer : sender.sender->peers) peer->owner->FollowEnd(sender.lastSent, ctx);
            }
            break;
    }
}

static const OscTargetList* FindOscList(const SentNotes::Note& note) {
    // An OSC Send has targets of its own; for other senders the targets belong to the instrument
    // that contains them.
    const TSModul& sender = *note.sender;
    return (sender.mType == ModuleType::kOscSend ? sender : *sender.mpInstr->mModule).mpParamX->oscRecord;
}

// An OSC Send tells all its values at once.
void SentNotes::SendOscEnd(const Note& note, const OscTarget* target, EventContext ctx, float velocity) const {
    const OscTargetList* const list = FindOscList(note);
    if (!list) return;
    // The same three arguments that an instrument takes from OSC: kind, note and value.
    if (note.sender->mType != ModuleType::kOscSend)
        return list->Tell(std::to_array<float>({kMidiNoteOff, static_cast<float>(note.number), velocity}), target, ctx);
    OscSendValues told(*note.sender);
    bool isNews = false;
    const auto end = [&](const Note& gate) {
        // Puts in the value that the gate's input would have when closed, and notes whether that
        // differs from what was told before.
        const std::optional<float> value = FindEndOf(gate, ctx);
        if (!value || *value == told.values[gate.slot]) return;
        told.values[gate.slot] = *value;
        isNews = true;
    };
    // The note itself comes separately because EndThose has already taken it out of mNotes. The
    // sender's other open gates go into the same message.
    end(note);
    for (const Note& other : mNotes)
        if (other.sender == note.sender) end(other);
    // Once one message has closed several gates, the ends of the remaining ones find nothing new
    // and send nothing.
    if (!isNews) return;
    const ModuleRuntimeRecord* record = note.sender->mpMem;
    // The sender's state takes over the ended values only if all targets are told. With a single
    // target the gates stay open for the others.
    for (int32_t i = 0; i < told.count && !target && record && record->mpState; ++i) *record->Word(i) = told.values[i];
    list->Tell(told.View(), target, ctx);
}

bool SentNotes::End(const TSModul* sender, int32_t slot, EventContext ctx, float velocity) {
    return EndThose([=](const Note& note) { return note.sender == sender && note.slot == slot; }, ctx, velocity);
}

std::optional<float> SentNotes::FindEnd(const TSModul& icSend) const {
    if (!mHasNotes) return {};
    const EnsembleLock lock(mEnsemble, kGuiContext);
    // The search compares whole notes, so this finds only a gate recorded with the default slot,
    // number and port.
    const Note gate{.sender = &icSend, .way = Note::kToReceives};
    if (std::find(mNotes.begin(), mNotes.end(), gate) == mNotes.end()) return {};
    const std::optional<float> end = FindEndOf(gate, kGuiContext);
    return end ? std::optional(icSend.mpParamX->RangeToConnection(*end)) : end;
}

void SentNotes::EndAllIn(const TSModul& tree, EventContext ctx) {
    // Climbs from the sender through its parents, so the tree's own module counts as inside too.
    const auto isInside = [&](const Note& note) {
        const TSModul* module = note.sender;
        while (module && module != &tree) module = module->mpParent;
        return module != nullptr;
    };
    EndThose(isInside, ctx);
}

void SentNotes::EndOrphans(EventContext ctx) {
    const auto isOrphan = [](const Note& note) {
        const TSModul& sender = *note.sender;
        // For a Note Out the slot is the voice. After a cut from 8 voices to 4, the notes in slots
        // 4 to 7 are orphans.
        return sender.mStateBits & (TSModul::kOff | TSModul::kUnreached) ||
               (sender.mType == ModuleType::kNoteOut && note.slot >= sender.mpMem->mNumVoices);
    };
    // Even in the middle of a replay these ends are news, so the depth reads 0 while they are
    // sent.
    const ChangeScope<int32_t> news(mEnsemble.mReplayDepth, 0);
    EndThose(isOrphan, ctx);
}

void SentNotes::EndAll(EventContext ctx) {
    EndThose([](const Note&) { return true; }, ctx);
}

void SentNotes::EndOsc(const OscTargetList& list, const OscTarget* target, EventContext ctx) {
    // Lists are compared by address: the notes meant are those whose sender tells this very list.
    const auto matches = [&](const Note& note) { return note.way == Note::kToOsc && FindOscList(note) == &list; };
    if (!target) {
        EndThose(matches, ctx);
        return;
    }
    // Only this target hears the ends. The notes stay recorded, since the other targets still have
    // them open.
    const EnsembleLock lock(mEnsemble, ctx);
    for (const Note& note : mNotes) {
        if (!matches(note)) continue;
        SendOscEnd(note, target, ctx);
        if (note.sender->mType == ModuleType::kOscSend) break;  // that was all that it tells
    }
}

template <class Matches>
void SentNotes::ForgetThose(const Matches& matches, EventContext ctx) {
    // Forgetting sends nothing; it is for notes whose sender or receiver goes away, or that need
    // no end any more.
    if (!mHasNotes) return;
    const EnsembleLock lock(mEnsemble, ctx);
    std::erase_if(mNotes, matches);
    Changed();
}

void SentNotes::Forget(const TInstr* receiver) {
    ForgetThose([=](const Note& note) { return note.receiver == receiver; }, kGuiContext);
}

void SentNotes::Forget(const TSModul* sender) {
    ForgetThose([=](const Note& note) { return note.sender == sender; }, kGuiContext);
}

void SentNotes::Forget(const Note& note, EventContext ctx) {
    ForgetThose([&](const Note& known) { return known == note; }, ctx);
}
