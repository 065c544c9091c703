/*
 * Checks that editing wires leaves the engine as a compilation of the whole ensemble would.
 * DescribeCompiled writes the chain, the states of the modules and the connections as text, and
 * the first test compares that text before and after a full update, following random edits. The
 * other tests look at single cases: who still gets events, what an input reads when its source is
 * off, and whether each voice gets its value.
 */
#include <gtest/gtest.h>

#include <random>
#include <sstream>

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/FeedingWireConnection.h"
#include "support/sound/HeardDocument.h"

// What the engine runs, and where each input reads.
static std::string DescribeCompiled(TestDocument& doc) {
    // The text contains addresses, so it can only be compared with another one of the same
    // document in the same run.
    std::ostringstream out;
    for (const AudioEngine::Entry& entry : doc.ensemble.mAudioEngine->mChainModules)
        out << entry.record->mpModule->mId << " " << reinterpret_cast<void*>(entry.kernel) << "\n";
    // Goes through the direct children of the root, not into instruments.
    for (int32_t k = 0; k < doc.Root()->mNumChildren; ++k) {
        const TSModul& module = *doc.Root()->mppChild[k];
        out << module.mId << " state " << int{module.mStateBits} << " adapts " << module.mAdaptState;
        for (int32_t i = 0; i < module.mNumInPorts; ++i) {
            const TInPort& input = *module.mppInPort[i];
            const TOutPort* source = input.GetFeedingOutput();
            out << " | " << input.mKind << " from " << (source ? source->mpModule->mId : -1) << " flags "
                << (input.mFlags & (TInPort::kRebind | TInPort::kImplicitDelay));
            // An input for audio reads through a pointer, which is written down if the module has
            // memory and the index lies within it. Event inputs are seen from the other side, in
            // the lists of the outputs.
            const bool reads = !input.IsEvent() && module.mpMem && module.mpMem->mppInputs &&
                               input.mHandlerId < module.mpMem->mNumInputs;
            if (reads) out << " reads " << module.mpMem->mppInputs[input.mHandlerId];
        }
        for (int32_t i = 0; i < module.mNumOutPorts; ++i) {
            const TOutPort& output = *module.mppOutPort[i];
            out << " > " << output.mKind;
            if (!output.IsEvent() || module.mStateBits & TSModul::kOff) continue;
            out << " sent " << module.GetOutputValue(0, i) << " to";
            const OutputConnectionList& list = module.mpMem->mpOutputLists[output.GetConnectionListIndex()];
            // The order of the listeners is part of the text, so a list with the same entries in
            // another order counts as a difference.
            for (const OutputConnectionEntry& to : list.connections)
                out << " " << to.mpPort << "/" << reinterpret_cast<void*>(to.mHandler);
        }
        out << "\n";
    }
    return out.str();
}

// An edited ensemble plays the same chain as one that is compiled anew.
TEST(WireUpdate, LeavesWhatAWholeUpdateWould) {
    for (uint32_t seed = 0; seed < 6; ++seed) {
        std::mt19937 random(seed);
        // The remainder gives the same edits with every standard library, which the distributions
        // of <random> don't promise. The count must not be 0, hence the test for ports before
        // ports are picked.
        const auto pick = [&](int32_t count) { return static_cast<int32_t>(random() % count); };
        TestDocument doc;
        const char* types[] = {"Sawtooth", "X+",      "2-Pole Filter", "Clipper", "T",        "Meter", "Fader",
                               "+",        "Compare", "ADSR - Env",    "Value",   "Selector", "XY"};
        std::vector<TSModul*> modules{doc.Add("Audio Out"), doc.Add(ModuleType::kConstant),
                                      doc.Add(ModuleType::kConstant)};
        for (int i = 0; i < 24; ++i) {
            modules.push_back(doc.Add(types[i % std::size(types)]));
            // These outputs aren't put into the list, so no later edit picks them as its target.
            if (modules.back()->mNumOutPorts && i % 4) doc.Wire(modules.back(), 0, doc.Add("Audio Out"), 0);
        }
        // Otherwise Undo could take back the adding of modules to which the list still points.
        doc.ensemble.mCommandManager->ClearHistory();  // the modules stay
        for (int edit = 0; edit < 300; ++edit) {
            TSModul* to = modules[pick(static_cast<int32_t>(modules.size()))];
            TSModul* from = modules[pick(static_cast<int32_t>(modules.size()))];
            // Of ten edits about two undo, one redoes, two unwire and five wire. Both ends may be
            // the same module, and loops can come about.
            const int32_t action = pick(10);
            if (action < 2)
                doc.Undo();
            else if (action == 2)
                doc.Redo();
            else if (!to->mNumInPorts || !from->mNumOutPorts)
                continue;
            else if (action < 5)
                doc.Unwire(to, pick(to->mNumInPorts));
            else
                doc.Wire(from, pick(from->mNumOutPorts), to, pick(to->mNumInPorts));
            // Taken before the full update, which then gives the text to compare with. As that
            // update follows each edit that gets here, the next one starts from a complete chain,
            // and a failure names the very edit that caused it.
            const std::string edited = DescribeCompiled(doc);
            doc.ensemble.UpdateModulesFull();
            ASSERT_EQ(edited, DescribeCompiled(doc)) << "seed " << seed << ", edit " << edit;
            if (edit % 50 == 0) doc.Play(64);
        }
    }
}

TEST(WireUpdate, ModulesThatAreOffGetNoEvents) {
    TestDocument doc;
    TSModul *knob = doc.Add("Fader"), *gain = doc.Add("Exp"), *saw = doc.Add("Sawtooth"), *out = doc.Add("Audio Out");
    doc.Wire(knob, 0, gain, 0);
    doc.Wire(gain, 0, saw, 0);
    doc.Wire(saw, 0, out, 0);
    // Looks the memory up anew at each call, since an update may have replaced it.
    const auto countListeners = [&] { return knob->mpMem->mpOutputLists[0].connections.size(); };
    EXPECT_EQ(countListeners(), 1u);
    // The last way to the audio output is gone, so the saw and the modules before it needn't run,
    // and the fader must forget its listener. Undo has to bring it back.
    doc.Unwire(out, 0);
    EXPECT_EQ(countListeners(), 0u);
    doc.Undo();
    EXPECT_EQ(countListeners(), 1u);
}

TEST(WireUpdate, AControlThatNothingHearsReadsNobodysMemory) {
    TestDocument doc;
    TSModul *value = doc.Add(ModuleType::kConstant), *source = doc.Add("T"), *xy = doc.Add("XY"),
            *out = doc.Add("Audio Out");
    value->SetRangeMin(0.5f);
    doc.Wire(value, 0, source, 0);
    doc.Wire(source, 0, xy, 0);
    doc.Wire(xy, 0, out, 0);
    doc.Play(64);
    EXPECT_EQ(xy->GetInputValue(0, 0), 0.5f);
    // The source is switched off with its last result still 0.5. The input of the XY must then
    // give 0 instead of that old value.
    doc.Unwire(out, 0);
    doc.Play(64);
    EXPECT_TRUE(source->mStateBits & TSModul::kOff);
    EXPECT_EQ(xy->GetInputValue(0, 0), 0);
}

// It has one copy for each voice while several listen.
TEST(WireUpdate, TheSongPositionIsThereForAllVoicesAgain) {
    HeardDocument doc;
    TSModul *instrument = doc.Instrument(4), *song = doc.Add(ModuleType::kSongPosition, instrument),
            *sum = doc.Add(ModuleType::kAdd, instrument), *out = doc.Add(ModuleType::kOut, instrument);
    doc.Wire(doc.Add(ModuleType::kSawtooth, instrument), 0, sum, 1);
    doc.Hear(sum);
    doc.Wire(song, 1, out, 0);
    doc.Wire(instrument, 0, doc.Root()->FindByType(ModuleType::kAudioOut), 1);
    // Not 0, so that a voice whose copy is missing is told from one that reads the position.
    doc.ensemble.mAudioEngine->mSongPosition = 7;
    // The wire to the instrument's output stays all the time. The second round starts from a chain
    // that was compiled without the sum as a listener, and there all four voices must get their
    // value once more.
    for (int round = 0; round < 2; ++round) {
        doc.Wire(song, 1, sum, 0);
        doc.Play(64);
        for (int32_t voice = 0; voice < 4; ++voice)
            EXPECT_EQ(sum->GetInputValue(voice, 0), doc.ensemble.mAudioEngine->mSongPosition) << voice;
        doc.Unwire(sum, 0);
        doc.ensemble.UpdateModulesFull();
    }
}
