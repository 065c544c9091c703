/*
 * Checks that a delay buffer holds its length in milliseconds when the sample rate changes, and
 * that saving writes one voice. The second test writes a sample straight into a voice, saves, and
 * reads the file back.
 */
#include "media/samples/TDelayBuffer.h"

#include <gtest/gtest.h>

#include "media/files/TAudioFile.h"
#include "support/TestFolder.h"
#include "support/sound/TestDocument.h"

namespace {

TEST(TDelayBuffer, KeepsItsTimeAtAnotherRate) {
    TestDocument doc;
    doc.ensemble.mSampleRate = 44100;
    TDelayBuffer delay(doc.Add("Single Delay"), 5, 7, true);
    EXPECT_EQ(delay.GetNumVoices(), 8);  // four are computed at once
    for (int32_t rate : {48000, 192000, 44100}) {
        doc.ensemble.mSampleRate = rate;
        delay.ApplySampleRate();
        // Part frames round up: 7 ms at 44100 is 308.7 frames, so 309 are expected.
        EXPECT_EQ(delay.GetLength(), (rate * 7 + 999) / 1000);
    }
    delay.SetLengthMs(0);
    EXPECT_GE(delay.GetVoice(7)->length, 2);  // delays write into it without asking
}

TEST(TDelayBuffer, SavesTheSelectedVoice) {
    TestDocument doc;
    TestFolder folder;
    RegisterStandardFileKinds();
    TDelayBuffer delay(doc.Add("Single Delay"), 4, 10, false);
    delay.GetVoice(2)->SetSample(9, 0.5f, 0);
    // Selection counts from one while GetVoice counts from zero, so 3 picks the voice written
    // above.
    delay.SetSelectedVoice(3);
    delay.SetSelectedVoice(9);  // there is none
    const ZA::GP::FileName name(folder.Path("delay.wav"));
    delay.SaveToFile(name);
    const auto file = TAudioFile::OpenForRead(name, 2);
    ASSERT_EQ(file->frameCount, 10);
    TAudioBuf loaded(true, false, 32, 1, file->sampleRate, 10, 1);
    file->LoadInto(loaded);
    EXPECT_NEAR(loaded.GetSample(9, 0), 0.5f, 1e-4f);  // 16 bits
    UnregisterFileKinds();
}

}  // namespace
