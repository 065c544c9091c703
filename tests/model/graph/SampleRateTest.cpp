#include <gtest/gtest.h>

#include "media/samples/TAudioFileMap.h"
#include "media/samples/TDelayBuffer.h"
#include "media/samples/TRecordBuffer.h"
#include "support/sound/TestDocument.h"

namespace {

TEST(SampleRate, DelaysAndTapesKeepTheirTime) {
    TestDocument doc;
    doc.ensemble.SetSampleRate(44100, true);
    TSModul* delay = doc.Add("Single Delay");
    TSModul* tape = doc.Add(ModuleType::kMonoTape);
    EXPECT_EQ(delay->mpDelay->GetLength(), 2000);  // of events
    doc.Wire(doc.Add("Sawtooth"), 0, delay, 1);
    doc.Wire(delay, 0, doc.Add("Audio Out"), 0);
    doc.Play(1);
    EXPECT_EQ(delay->mpDelay->GetLength(), 44100);
    const int32_t tapeLength = tape->mpRecBuffer->buffer.length;

    doc.ensemble.SetSampleRate(88200, true);
    EXPECT_EQ(delay->mpDelay->GetLength(), 88200);
    EXPECT_EQ(tape->mpRecBuffer->buffer.length, 2 * tapeLength);
}

// A voice count that has just changed leaves the old records behind until the next edit.
TEST(SampleRate, DocumentClosesAfterAnyEdit) {
    TestDocument doc;
    TSModul* delay = doc.Add("Single Delay");
    doc.Wire(delay, 0, doc.Add("Audio Out"), 0);
    for (int32_t i = 0; i < 2; i++) {
        doc.Wire(doc.Add("Sawtooth"), 0, delay, 1);
        doc.Play(1);
        doc.Unwire(delay, 1);
        doc.Play(1);
    }
}

}  // namespace
