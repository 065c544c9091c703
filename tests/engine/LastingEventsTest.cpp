#include <gtest/gtest.h>

#include <set>

#include "engine/AudioEngine.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/MuteCommands.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/VoiceCommands.h"
#include "support/sound/HeardDocument.h"

namespace {

// A module between the gates of four voices and the place where the events of all voices meet.
class GatedModule {
public:
    // One of its inputs gets the gate, the others stand still.
    GatedModule(int32_t type, int32_t gated, bool legacy) {
        mDoc.ensemble.mLegacyModeOff = !legacy;
        mDoc.host.busy = true;  // one update is enough
        mDoc.host.numOutputs = 16;
        mDoc.ensemble.mAudioEngine->UpdateAudioPorts();
        instrument = mDoc.Instrument(4);
        gate = mDoc.Add(ModuleType::kGate, instrument);
        module = mDoc.Add(type, instrument);
        if (type == ModuleType::kIteration) {
            module->SetLimitSpeed(true);
            module->SetPerSecond(20);
        }
        for (int32_t i = 0; i < module->mNumInPorts; ++i) {
            const InputPortEntry& entry = *module->mppInPort[i]->GetDescriptorEntry();
            const float still = type == ModuleType::kIteration ? 0  // its row is the gate itself
                                : entry.mMin < 0               ? 0.5f
                                                               : entry.mMin + (entry.mMax - entry.mMin) / 10;
            mDoc.Wire(i == gated ? gate : mDoc.Constant(still, instrument), 0, module, i);
        }
        for (int32_t i = 0; i < module->mNumOutPorts; ++i) {
            TSModul* const all = mDoc.Add(ModuleType::kEventVoiceCombiner, instrument);
            if (!mDoc.Wire(module, i, all, 0)) continue;
            mDoc.Hear(all, 0, i);
            mMeetings.push_back(all);
        }
        mDoc.host.busy = false;
        mDoc.ensemble.UpdateModulesFull();
        Play({60, 61}, true, 100);
        Play({60, 61}, false, 20000);
    }

    bool Speaks() const { return !mMeetings.empty(); }
    void Play(std::initializer_list<int32_t> keys, bool down, int32_t frames) {
        for (const int32_t key : keys)
            mDoc.ensemble.DispatchMidiIn(0, down ? kMidiNoteOn : kMidiNoteOff, 0, key, down ? 127 : 0, kGuiContext);
        mDoc.Play(frames);
    }
    void Do(BaseCommand* command) { mDoc.ensemble.mCommandManager->Execute(command); }
    void Delete(TSModul* other) { mDoc.Delete(other); }
    void Undo() {
        mDoc.Play(64);
        mDoc.Undo();
    }
    // Which outputs are still on when all keys are up.
    std::vector<bool> FindLasting() {
        std::vector<bool> lasting(mMeetings.size(), true);
        for (int32_t i = 0; i < 60; ++i) {
            mDoc.Play(61 + 37 * i);  // clocks are seen in all their phases
            for (size_t k = 0; k < lasting.size(); ++k)
                if (!(mMeetings[k]->GetOutputValue(0, 0) > 0)) lasting[k] = false;
        }
        return lasting;
    }

    // The outputs that come above 0 from now on.
    std::vector<bool> FindRising() {
        std::vector<bool> rising(mMeetings.size());
        for (int32_t i = 0; i < 200; ++i) {
            mDoc.Play(32);
            for (size_t k = 0; k < rising.size(); ++k) rising[k] = rising[k] || mMeetings[k]->GetOutputValue(0, 0) > 0;
        }
        return rising;
    }

    TSModul *instrument, *gate, *module;

private:
    HeardDocument mDoc;
    std::vector<TSModul*> mMeetings;
};

using Edit = void (*)(GatedModule&);

// Walks all types with a gate at each of their inputs, in both modes. The first edit is none, and after the others no
// more outputs may be up than after that.
void ExpectNoMoreAfterEdits(const std::set<int32_t>& unlike, const std::vector<std::pair<const char*, Edit>>& edits,
                            std::vector<bool> (*play)(GatedModule&, Edit)) {
    for (int32_t type = ModuleType::kReceive + 1; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* descriptor = GetModuleDescriptor(type);
        if (!descriptor || unlike.count(type)) continue;
        for (int32_t way = 0; way < 2 * std::min(descriptor->mInPorts.Count(), 3); ++way) {
            const int32_t gated = way / 2;
            const bool legacy = way % 2;
            std::vector<bool> expected;
            for (const auto& [name, edit] : edits) {
                GatedModule m(type, gated, legacy);
                if (!m.Speaks()) break;
                const std::vector<bool> up = play(m, edit);
                if (expected.empty()) expected = up;
                for (size_t i = 0; i < up.size(); ++i)
                    EXPECT_LE(up[i], expected[i]) << type << " " << descriptor->mName << ", gate at input " << gated
                                                  << ", output " << i << ": " << name << (legacy ? ", legacy" : "");
            }
        }
    }
}

}  // namespace

// Only its own voice, or what it listens to, would have ended it.
TEST(EveryType, EndsWhatItHoldsWhenAVoiceOrItsGateGoes) {
    const std::set<int32_t> unlike = {ModuleType::kGIOPTest,
                                      ModuleType::kAudioToEventTrig};  // it keeps what it measured
    ExpectNoMoreAfterEdits(
        unlike,
        {{"nothing", [](GatedModule&) {}},
         {"fewer voices", [](GatedModule& m) { m.Do(new SetNumVoicesUndoCmd(m.instrument->mpInstr, 4, 2)); }},
         {"mono", [](GatedModule& m) { m.Do(new SetMonoCmd(m.module, true)); }},
         {"mono while its first voice plays alone",
          [](GatedModule& m) {
              m.Play({62, 63}, false, 500);
              m.Play({64}, true, 500);
              m.Do(new SetMonoCmd(m.module, true));
          }},
         {"no gate", [](GatedModule& m) { m.Delete(m.gate); }}},
        [](GatedModule& m, Edit edit) {
            m.Play({62, 63}, true, 500);
            edit(m);
            m.Play({62, 63, 64}, false, 20000);
            return m.FindLasting();
        });
}

TEST(EveryType, StartsNothingWhenItsGateGoesOrComesBackAtRest) {
    const std::set<int32_t> unlike = {// what runs all the time, or by chance
                                      ModuleType::kLFO,          ModuleType::kSlowRandom, ModuleType::kRandomizer,
                                      ModuleType::kGrainCloud,   ModuleType::kCloudDelay, ModuleType::kAudioToEventTrig,
                                      ModuleType::kGIOPTest,
                                      ModuleType::kCounter,       // it counts from its start again
                                      ModuleType::kMultiPicture,  // tells where the mouse would start
                                      ModuleType::kMouseArea};    // likewise
    ExpectNoMoreAfterEdits(unlike,
                           {{"nothing", [](GatedModule&) {}},
                            {"mono", [](GatedModule& m) { m.Do(new SetMonoCmd(m.module, true)); }},
                            {"muted gate", [](GatedModule& m) { m.Do(new SetMuteCmd(m.gate, true)); }},
                            {"no gate", [](GatedModule& m) { m.Delete(m.gate); }},
                            {"the gate deleted and back",
                             [](GatedModule& m) {
                                 m.Delete(m.gate);
                                 m.Undo();
                             }},
                            {"all muted and back",
                             [](GatedModule& m) {
                                 m.Do(new SetMuteCmd(m.instrument, true));
                                 m.Undo();
                             }}},
                           [](GatedModule& m, Edit edit) {
                               edit(m);
                               return m.FindRising();
                           });
}
