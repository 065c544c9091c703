/*
 * Lets a patch come to rest and then checks what an edit does to it. RestingDocument builds a row
 * of modules, each fed by the one before, and plays a second so that whatever the building set off
 * can die down. The first test taps keys, waits for silence, edits and expects to hear nothing.
 * The second is its counterpart: a key pressed right before the edit, with no block in between,
 * must still be heard.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/AudioEngine.h"
#include "model/graph/MuteCommands.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/VoiceCommands.h"
#include "support/sound/HeardDocument.h"

namespace {

// Modules in a row, each wired to an input of the next.
class RestingDocument : public HeardDocument {
public:
    // For example {kSingleDelay, 1, 0, {10}} takes output 0 of the module before it at input 1 and
    // a constant 10 at input 0. For the first link of a row, input and output connect nothing.
    struct Link {
        int32_t type, input = 0, output = 0;  // of the one before it
        std::vector<float> stills = {};       // for its other inputs, from the first on
    };
    RestingDocument(bool legacy, int32_t voices, const std::vector<Link>& links) {
        ensemble.mLegacyModeOff = !legacy;
        instrument = Instrument(voices);
        for (const Link& link : links) {
            TSModul* const module = Add(link.type, instrument);
            if (link.type == ModuleType::kIteration) module->SetLimitSpeed(true);
            if (link.type == ModuleType::kConstant) module->SetRangeMin(1);
            if (!row.empty()) Wire(row.back(), link.output, module, link.input);
            int32_t input = 0;
            for (const float still : link.stills) {
                // Steps over the input that belongs to the row. With input 2 and the stills {2, 0}
                // nothing is skipped; with input 0 and {1, 20} they go to inputs 1 and 2.
                if (input == link.input) ++input;
                Wire(Constant(still, instrument), 0, module, input++);
            }
            row.push_back(module);
        }
        // The comparison serves as the output's index: an Iteration is heard at output 1, its
        // gate, and other modules at output 0. The gate tells whether a row of events is running,
        // whatever values it sends.
        Hear(row.back(), row.back()->mType == ModuleType::kIteration);
        ensemble.UpdateModulesFull();
        Play(44100);
    }
    void Key(int32_t key, bool down) {
        ensemble.DispatchMidiIn(0, down ? kMidiNoteOn : kMidiNoteOff, 0, key, down ? 127 : 0, kGuiContext);
    }
    // Plays a block after each half, so the key's way down and its way up are both heard by the
    // modules.
    void Tap(int32_t key) {
        for (const bool down : {true, false}) {
            Key(key, down);
            Play(64);
        }
    }
    void Do(BaseCommand* command) { ensemble.mCommandManager->Execute(command); }
    void SetVoices(int32_t voices) {
        Do(new SetNumVoicesUndoCmd(instrument->mpInstr, instrument->mpInstr->GetVoices(), voices));
    }
    // The highest sample, not the largest magnitude. There must be at least one frame, as the
    // maximum of an empty range can't be read.
    float Loudest(int32_t frames = 22050) {
        const std::vector<float> heard = Play(frames);
        return *std::max_element(heard.begin(), heard.end());
    }

    TSModul* instrument;
    std::vector<TSModul*> row;
};

}  // namespace

TEST(EditAtRest, StartsNothingBehindWhatAnswersIt) {
    namespace M = ModuleType;
    const RestingDocument::Link latch{M::kEventDivider, 2, 0, {2, 0}};  // up after one tap, down after two
    // The edits are plain function pointers, so they can't capture anything and find their modules
    // through the document's row.
    const struct {
        const char* name;
        int32_t voices;
        std::vector<RestingDocument::Link> links;
        void (*edit)(RestingDocument&);
    } cases[] = {
        {"an envelope behind an OR hears another voice of its source",
         3,
         {{M::kGate}, {M::kCounter, 1}, {M::kOr}, {M::kEnvelopeH, 0, 0, {1, 20}}},
         [](RestingDocument& doc) {
             doc.Tap(61);
             doc.Play(44100);
             doc.Do(new SetMonoCmd(doc.row[1], true));
         }},
        {"an Iteration behind a delay gets more voices",
         1,
         {{M::kConstant}, {M::kSingleDelay, 1, 0, {10}}, {M::kIteration, 0, 0, {1, 5}}},
         [](RestingDocument& doc) { doc.SetVoices(3); }},
        {"an Iteration behind a smoother comes back",
         1,
         {{M::kEventSmoother}, {M::kIteration, 0, 0, {1, 5}}},
         [](RestingDocument& doc) {
             // The block between muting and undoing lets the sound go on without the instrument,
             // so that it really comes back and doesn't just stay.
             doc.Do(new SetMuteCmd(doc.instrument, true));
             doc.Play(64);
             doc.Undo();
         }},
        {"voices go whose latch is up before an inverter",
         2,
         {{M::kGate}, latch, {M::kOr}, {M::kEventVoiceCombiner, 0, 1}},
         [](RestingDocument& doc) {
             // A second key besides 60, which was tapped before the edit, so that both voices have
             // been used when one is taken away.
             doc.Tap(61);
             doc.SetVoices(1);
         }},
    };
    for (const auto& [name, voices, links, edit] : cases) {
        for (const bool legacy : {false, true}) {
            RestingDocument doc(legacy, voices, links);
            if (links[0].type == M::kEventSmoother) {  // in the tree it comes before what it listens to
                doc.Wire(doc.Constant(1, doc.instrument), 0, doc.row[0], 0);
                doc.Play(44100);
            }
            // The tap and the second after it come before the edit in all cases. What is heard
            // afterwards can then only come from the edit.
            doc.Tap(60);
            doc.Play(44100);
            edit(doc);
            EXPECT_EQ(doc.Loudest(), 0) << name << (legacy ? ", legacy" : "");
        }
    }
}

TEST(EditAtRest, LosesNoKeyThatGoesDownJustBefore) {
    for (const int32_t type :
         {ModuleType::kEnvelopeH, ModuleType::kEnvelopeHR, ModuleType::kEnvelopeD, ModuleType::kEnvelopeAD}) {
        RestingDocument doc(false, 2, {{ModuleType::kGate}, {type, 0, 0, {1, 20}}});
        // Nothing is played between the key and the new number of voices, so the update meets a
        // gate that the envelope hasn't yet turned into sound.
        doc.Key(60, true);
        doc.SetVoices(3);
        EXPECT_GT(doc.Loudest(), 0.1f) << type;
    }
}
