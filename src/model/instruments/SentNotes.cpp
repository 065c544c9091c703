#include "model/instruments/SentNotes.h"

#include <algorithm>

#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"

SentNotes::SentNotes(TEnsemble& ensemble) : mEnsemble(ensemble) {
    constexpr size_t kUsualNotes = 4096;  // so that playing needs no memory
    mNotes.reserve(kUsualNotes);
}

void SentNotes::Add(const Note& note, EventContext ctx) {
    const EnsembleLock lock(mEnsemble, ctx);
    if (std::find(mNotes.begin(), mNotes.end(), note) == mNotes.end()) mNotes.push_back(note);
    Changed();
}

template <class Matches>
bool SentNotes::EndThose(const Matches& matches, EventContext ctx, float velocity) {
    if (!mHasNotes) return false;
    const EnsembleLock lock(mEnsemble, ctx);
    bool found = false;
    // What one end sets off may end others.
    for (auto at = mNotes.end(); (at = std::find_if(mNotes.begin(), mNotes.end(), matches)) != mNotes.end();) {
        const Note note = *at;
        mNotes.erase(at);
        Changed();
        SendEnd(note, ctx, velocity);
        found = true;
    }
    return found;
}

void SentNotes::SendEnd(const Note& note, EventContext ctx, float velocity) {
    switch (note.way) {
        case Note::kToPort:
            mEnsemble.SendMidiNoteOff(note.port, note.channel, note.number,
                                      static_cast<int32_t>(velocity * 127 + 0.5f));
            break;
        case Note::kToInstrument:
            note.receiver->HandleInternalMidi(kMidiNoteOff, note.number, velocity, note.sender->mpInstr, ctx);
            break;
        case Note::kToOsc:
            note.sender->mpInstr->mModule->mpParamX->SendTripleToOscTargets(
                kMidiNoteOff, static_cast<float>(note.number), velocity, ctx);
            break;
    }
}

bool SentNotes::End(const TSModul* sender, int32_t slot, EventContext ctx, float velocity) {
    return EndThose([=](const Note& note) { return note.sender == sender && note.slot == slot; }, ctx, velocity);
}

void SentNotes::EndAllOf(const TSModul* sender, EventContext ctx) {
    EndThose([=](const Note& note) { return note.sender == sender; }, ctx);
}

void SentNotes::EndOrphans(EventContext ctx) {
    const auto isOrphan = [](const Note& note) {
        const TSModul& sender = *note.sender;
        return sender.mStateBits & TSModul::kOff ||
               (sender.mType == ModuleType::kNoteOut && note.slot >= sender.mpMem->mNumVoices);
    };
    EndThose(isOrphan, ctx);
}

void SentNotes::EndAll(EventContext ctx) {
    EndThose([](const Note&) { return true; }, ctx);
}

void SentNotes::EndOsc(const TInstr* sender, EventContext ctx) {
    const auto matches = [=](const Note& note) { return note.way == Note::kToOsc && note.sender->mpInstr == sender; };
    EndThose(matches, ctx);
}

void SentNotes::Forget(const TInstr* receiver) {
    if (!mHasNotes) return;
    const EnsembleLock lock(mEnsemble, kGuiContext);
    std::erase_if(mNotes, [=](const Note& note) { return note.receiver == receiver; });
    Changed();
}

void SentNotes::Forget(const TSModul* sender) {
    if (!mHasNotes) return;
    const EnsembleLock lock(mEnsemble, kGuiContext);
    std::erase_if(mNotes, [=](const Note& note) { return note.sender == sender; });
    Changed();
}
