/*
 * Edits documents whose sound is running and checks that it neither breaks off nor hangs on. Some
 * tests use an AudioThread, which plays at the same time as this thread edits; the others edit and
 * play in turn, so that they can look at exact values. Legacy mode is switched in several of them,
 * because it changes which wires between modules with different numbers of voices are heard.
 */
#include <gtest/gtest.h>

#include <random>

#include "engine/AudioEngine.h"
#include "model/instruments/LegacyMode.h"
#include "model/instruments/VoiceCommands.h"
#include "support/sound/AudioThread.h"
#include "support/sound/HeardDocument.h"

// Mostly a test that nothing crashes or locks up while both threads work. The picks are the same
// in each run, but where the blocks fall between them is not. The number of blocks at the end
// shows that the sound kept going.
TEST(EngineThreads, ModulesAndWiresComeAndGoWhileItPlays) {
    TestDocument doc;
    TSModul* out = doc.Add("Audio Out");
    std::vector<TSModul*> sounds;
    std::mt19937 random(7);
    const auto pick = [&](size_t n) { return std::uniform_int_distribution<size_t>(0, n - 1)(random); };
    doc.ensemble.UpdateModulesFull();
    AudioThread audio(doc);

    for (int edit = 0; edit < 300; ++edit) {
        // With fewer than three modules it only adds, so the wiring below finds something to
        // choose from.
        switch (sounds.size() < 3 ? 0 : pick(4)) {
            case 0: {
                const char* const names[] = {"Sawtooth", "+", "T", "X", "Mixer"};
                sounds.push_back(doc.Add(names[pick(5)]));
                break;
            }
            case 1: {
                // Two wires in three go to a module, which may be the source itself, and one goes
                // to Audio Out. Only the first two inputs are used.
                TSModul* to = pick(3) ? sounds[pick(sounds.size())] : out;
                doc.Wire(sounds[pick(sounds.size())], 0, to, static_cast<int32_t>(pick(std::min(to->mNumInPorts, 2))));
                break;
            }
            case 2: doc.Undo(); break;
            case 3: doc.Redo(); break;
        }
        // Undo may have taken modules away.
        std::erase_if(sounds, [&](TSModul* module) { return doc.Root()->IndexOfChild(module) < 0; });
    }
    EXPECT_GT(audio.Blocks(), 100);
}

// Also when something stands between the gate and its envelope, and when its wire goes to a module that says nothing
// yet.
TEST(EditWhilePlaying, ANoteEndsWhenItsGateLosesAWire) {
    enum Way { kAtGate, kAtEnvelope, kToNewModule, kNumWays };
    for (const char* const name : {"DSR - Env", "ADSR - Env", "AHDSR - Env", "DBDSR - Env", "ADBDSR-Env"}) {
        // Runs each way twice: an even i is without legacy mode and an odd one with it, so 5 is
        // kToNewModule in legacy mode.
        for (int32_t i = 0; i < 2 * kNumWays; ++i) {
            const int32_t way = i / 2;
            const bool legacy = i % 2;
            SCOPED_TRACE(std::string(name) + ", way " + std::to_string(way) + (legacy ? ", legacy" : ""));
            HeardDocument doc;
            SetLegacyMode(doc.ensemble, legacy);
            TSModul *gate = doc.Add("Gate"), *sum = doc.Add("+"), *envelope = doc.Add(name);
            doc.Wire(gate, 0, sum, 0);
            doc.Wire(sum, 0, envelope, 0);
            // Inputs labelled S or B are held at 1, so that the envelope stays near 1 for as long
            // as the key is down. The check before the edit relies on this.
            for (int32_t k = 1; k < envelope->mNumInPorts; ++k)
                if (envelope->mppInPort[k]->mLabel.Text() == "S" || envelope->mppInPort[k]->mLabel.Text() == "B")
                    doc.Wire(doc.Constant(1), 0, envelope, k);
            doc.Hear(envelope);
            doc.Root()->mpInstr->NoteOn(60, 1, false, kGuiContext);
            doc.Play(4410);
            EXPECT_GT(doc.Heard(), 0.9f);
            // The key isn't released in any of the ways. The envelope can only end because the
            // edit has taken its gate away.
            if (way == kToNewModule)
                doc.Wire(doc.Add("Hold"), 0, envelope, 0);
            else
                doc.Unwire(way == kAtEnvelope ? envelope : sum, 0);
            doc.Play(4410);
            EXPECT_LT(doc.Heard(), 0.01f);
        }
    }
}

// A lamp has one voice, so in legacy mode it hears nothing of several.
TEST(EditWhilePlaying, LegacyModeStopsWhatNothingHearsAnyMore) {
    HeardDocument doc;
    TSModul *const instrument = doc.Instrument(4), *const lamp = doc.Add("RGB Lamp", instrument),
                   *const source = doc.Add(ModuleType::kAudioToEvent, instrument);
    lamp->mAlwaysActive = true;
    doc.Wire(source, 0, lamp, 1);
    doc.Play(64);
    SetLegacyMode(doc.ensemble, true);
    doc.Delete(source);
    // Looks into the engine's list, since a lamp makes no sound by which one could tell.
    EXPECT_TRUE(doc.ensemble.mAudioEngine->mControlRoutines.empty());
}

TEST(EditWhilePlaying, WireThatFitsAfterLegacyModeIsHeard) {
    HeardDocument doc;
    TSModul *const instrument = doc.Instrument(4), *const sum = doc.Add(ModuleType::kAdd, instrument);
    doc.Wire(doc.Constant(3, instrument), 0, sum, 0);
    doc.Wire(sum, 0, doc.Add(ModuleType::kOut, instrument), 0);
    doc.Wire(instrument, 0, doc.Root()->FindByType(ModuleType::kAudioOut), 0);
    // Switches legacy mode on and off again, so the wires have gone through both updates before
    // they are tested.
    for (const bool legacy : {true, false}) SetLegacyMode(doc.ensemble, legacy);
    EXPECT_EQ(doc.Heard(), 0);  // nothing sums the voices
    // With one voice there is nothing to sum, so the constant 3 gets through the Out. The old
    // number, 4, is what Undo returns to, and with it comes the silence.
    doc.ensemble.mCommandManager->Execute(new SetNumVoicesUndoCmd(instrument->mpInstr, 4, 1));
    EXPECT_EQ(doc.Heard(), 3);
    doc.Undo();
    EXPECT_EQ(doc.Heard(), 0);
}

// Holds one note and makes edits around its path, none of which cuts it. After each, the sound
// plays on for some blocks, and in the end not one of them may have been silent.
TEST(EngineThreads, NoEditLeavesASilentBlockInAHeldNote) {
    TestDocument doc;
    TSModul* instrument = doc.Add(ModuleType::kInstrument);
    instrument->mpInstr->SetVoices(4);
    const auto add = [&](const char* name) { return doc.Add(name, instrument); };
    TSModul *pitch = add("NotePitch"), *gate = add("Gate"), *saw = add("Sawtooth"), *sum = add("+"), *voices = add("}");
    doc.Wire(pitch, 0, saw, 0);
    doc.Wire(gate, 0, saw, 1);
    doc.Wire(saw, 0, sum, 0);
    doc.Wire(sum, 0, voices, 0);
    doc.Wire(voices, 0, doc.Add(ModuleType::kOut, instrument), 0);
    doc.Wire(instrument, 0, doc.Add(ModuleType::kAudioOut), 0);
    instrument->mpInstr->NoteOn(60, 1, false, kGuiContext);
    // Undo must stop at the patch built so far. Otherwise the rounds below would take the sounding
    // path itself apart.
    doc.ensemble.mCommandManager->ClearHistory();

    TSModul* second = nullptr;
    // The order matters: the first edit sets second, which later ones wire, duplicate and delete.
    const std::function<void()> edits[] = {
        [&] { second = add("Sawtooth"); },     [&] { doc.Wire(pitch, 0, second, 0); },
        [&] { doc.Wire(gate, 0, second, 1); }, [&] { doc.Wire(second, 0, sum, 1); },
        [&] { doc.Duplicate(second); },        [&] { doc.ensemble.PasteFromClipboard(instrument, true); },
        [&] { doc.Duplicate(instrument); },    [&] { doc.Delete(doc.Root()->mppChild[doc.Root()->mNumChildren - 1]); },
        [&] { doc.Delete(second); },
    };
    constexpr int32_t kController = 3;
    // Sends a controller from the audio side as well, so MIDI keeps arriving while modules come
    // and go.
    AudioThread audio(doc, [&] { doc.ensemble.DispatchMidiIn(0, kController, 0, 1, 64, kAudioContext); });
    const auto heard = [&](const std::function<void()>& edit) {
        edit();
        audio.AwaitBlocks(2);
    };
    const std::string before = doc.Describe();
    for (const auto& edit : edits) heard(edit);
    const std::string after = doc.Describe();
    // Undoes and redoes the whole history three times. The descriptions have to match at both
    // ends, so nothing may be lost or added on the way.
    for (int round = 0; round < 3; ++round) {
        while (doc.ensemble.CanUndo()) heard([&] { doc.Undo(); });
        EXPECT_EQ(doc.Describe(), before);
        while (doc.ensemble.CanRedo()) heard([&] { doc.Redo(); });
        EXPECT_EQ(doc.Describe(), after);
    }
    EXPECT_EQ(audio.SilentBlocks(), 0);
}
