/*
 * Checks how a Receive picks one of several Sends and keeps that choice through saving, undo,
 * duplication and control from the audio thread. TwoSends wires the constants 2 and 3 into two
 * Sends and leads the Receive through an Invert, so a heard -2 or -3 tells which Send is
 * connected, and 0 that none is.
 */
#include <gtest/gtest.h>

#include "model/parameters/TSrcVar.h"
#include "support/sound/AudioThread.h"
#include "support/sound/HeardDocument.h"

namespace {

// A Receive that can choose between a 2 and a 3. Its highest position is the first Send.
struct TwoSends {
    explicit TwoSends(bool legacy = false) {
        doc.ensemble.mLegacyModeOff = !legacy;
        instrument = doc.Instrument(1);
        for (const float value : {2.0f, 3.0f})
            doc.Wire(doc.Constant(value, instrument), 0, doc.Add(ModuleType::kSend, instrument), 0);
        receive = doc.Add(ModuleType::kReceive, instrument);
        invert = doc.Add(ModuleType::kInvert, instrument);
        doc.Wire(receive, 0, invert, 0);
        doc.Hear(invert);
    }
    float Choose(int32_t position) {
        // Found by type and not through receive, so it also works after doc.Open has loaded the
        // modules anew.
        doc.Root()->FindByType(ModuleType::kReceive)->SetControlPosition(position, true, false);
        return -doc.Heard();
    }

    HeardDocument doc;
    TSModul *instrument, *receive, *invert;
};

}  // namespace

TEST(SendAndReceive, TheChosenSendIsHeardAlsoAfterOpening) {
    for (const bool legacy : {false, true}) {
        TwoSends sends(legacy);
        sends.receive->SetName("Source");
        for (int round = 0; round < 2; ++round) {
            EXPECT_EQ(sends.Choose(2), 2);
            EXPECT_EQ(sends.Choose(0), 0);
            EXPECT_EQ(sends.Choose(1), 3);
            // Position 1 was chosen last, so the opened document has to give -3 before its control
            // is touched.
            sends.doc.Open(sends.doc.Save());
            EXPECT_EQ(sends.doc.Heard(), -3);
        }
        EXPECT_EQ(sends.doc.Root()->FindByType(ModuleType::kReceive)->mName.Text(), "Source");
    }
}

TEST(SendAndReceive, ASendThatIsLeftAloneOpensAsItWas) {
    HeardDocument doc;
    TSModul* const sends[] = {doc.Add(ModuleType::kSend), doc.Add(ModuleType::kSend)};
    doc.Wire(doc.Add(ModuleType::kSawtooth), 0, sends[0], 0);  // sound, while the other one takes events
    TSModul* const receive = doc.Add(ModuleType::kReceive);
    for (const int32_t position : {1, 0, 2, 0}) {
        receive->SetControlPosition(position, true, false);
        const std::string bytes = doc.Save();
        HeardDocument opened;
        opened.Open(bytes);
        EXPECT_TRUE(opened.Save() == bytes) << position;
    }
}

TEST(SendAndReceive, ADuplicateHearsTheSendsThatWereThere) {
    TwoSends sends;
    sends.Choose(2);
    const std::vector<TSModul*> both{sends.receive, sends.invert};
    sends.instrument->DuplicateSelected(&both);
    sends.doc.Undo();
    sends.doc.Redo();
    // The last child is the copy of the Invert, heard on a channel of its own beside the original.
    sends.doc.Hear(sends.instrument->mppChild[sends.instrument->mNumChildren - 1], 0, 1);
    EXPECT_EQ(sends.doc.Heard(1), -2);
}

TEST(SendAndReceive, OneThatFeedsAnEventInputOffersNoAudio) {
    TwoSends sends;
    sends.Choose(1);
    TSModul* merge = sends.doc.Add(ModuleType::kMerge, sends.instrument);
    ASSERT_TRUE(sends.doc.Wire(sends.receive, 0, merge, 0));
    TSModul* first = sends.instrument->FindByType(ModuleType::kSend);
    // Noise replaces the constant 2 with audio, which the Merge can't take, so the first Send
    // drops out of the list until the undo.
    ASSERT_TRUE(sends.doc.Wire(sends.doc.Add(ModuleType::kNoise, sends.instrument), 0, first, 0));
    EXPECT_EQ(sends.receive->mpParamX->GetEntryCount(), 1);
    EXPECT_EQ(sends.doc.Heard(), -3);
    sends.doc.Undo();
    EXPECT_EQ(sends.Choose(2), 2);
}

TEST(SendAndReceiveThreads, MidiChoosesOnTheAudioThread) {
    TwoSends sends;
    // The top of the controller's range chooses the highest position, the first Send; the bottom
    // chooses position 1 and not the 0 that connects nothing.
    for (const auto& [controller, heard] : {std::pair{1.0f, -2.0f}, {0.0f, -3.0f}}) {
        {
            const AudioThread audio(sends.doc, [&, x = controller] {
                sends.receive->mpParamX->SetNormalizedValue(x, TSrcVar::kToEngine, kAudioContext);
            });
            // Waits until the callback has had its turn; the inner scope then ends the thread
            // before the result is read.
            audio.AwaitBlocks(2);
            sends.doc.ensemble.OnIdle();
        }
        EXPECT_EQ(sends.doc.Heard(), heard);
    }
}
