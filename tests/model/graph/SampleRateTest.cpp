/*
 * Checks that a change of the ensemble's sample rate, also in the middle of playing, leaves times
 * and pitches as they were. The tests build a small patch, play it and switch between 44100 and
 * 88200, after which the same number of samples lasts half as long. Results are read from buffer
 * lengths, counted zero crossings or the last value heard. Two tests look at side effects instead:
 * edits that change a delay's input, and modules that must not take the new rate for an event.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "media/samples/TAudioFileMap.h"
#include "media/samples/TDelayBuffer.h"
#include "media/samples/TRecordBuffer.h"
#include "model/instruments/LegacyMode.h"
#include "model/instruments/MidiKind.h"
#include "support/sound/HeardDocument.h"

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
    // Now fed with sound, the delay holds 44100 samples, one second at this rate, and has to hold
    // twice as many at twice the rate.
    EXPECT_EQ(delay->mpDelay->GetLength(), 44100);
    const int32_t tapeLength = tape->mpRecBuffer->buffer.length;

    doc.ensemble.SetSampleRate(88200, true);
    EXPECT_EQ(delay->mpDelay->GetLength(), 88200);
    EXPECT_EQ(tape->mpRecBuffer->buffer.length, 2 * tapeLength);
}

TEST(SampleRate, AnOscillatorWithoutAWireKeepsItsPitch) {
    for (const bool legacy : {false, true}) {
        HeardDocument doc;
        SetLegacyMode(doc.ensemble, legacy);
        TSModul* const sine = doc.Add(ModuleType::kSine);
        doc.Wire(doc.Constant(1), 0, sine, 1);
        doc.Hear(sine);
        for (const int32_t rate : {44100, 88200}) {
            doc.ensemble.SetSampleRate(rate, true);
            const std::vector<float> sound = doc.Play(rate);
            int32_t periods = 0;
            // Counts the rises through zero. Playing as many samples as the rate makes one second,
            // so the count is the frequency: 8 matches MIDI note 0, 440 * 2^(-69/12) = 8.18 Hz.
            for (size_t i = 1; i < sound.size(); ++i) periods += sound[i - 1] < 0 && sound[i] >= 0;
            EXPECT_EQ(periods, 8) << legacy << rate;
        }
    }
}

TEST(SampleRate, ATimerMeasuresAcrossAChange) {
    for (const int32_t voices : {1, 4}) {
        HeardDocument doc;
        doc.ensemble.SetSampleRate(44100, true);
        TSModul *const instrument = doc.Instrument(voices), *const timer = doc.Add("Timer", instrument);
        doc.Wire(doc.Add("Gate", instrument), 0, timer, 0);
        doc.Hear(timer, 1);
        const auto play = [&] {
            doc.ensemble.DispatchMidiIn(0, kMidiNoteOn, 0, 60, 100, kGuiContext);
            doc.ensemble.DispatchMidiIn(0, kMidiNoteOff, 0, 60, 0, kGuiContext);
        };
        // Plays as many notes as there are voices, so the last note finds an earlier gate to
        // measure from in whichever voice it lands.
        for (int32_t voice = 0; voice < voices; ++voice) play();
        doc.Play(22050);
        doc.ensemble.SetSampleRate(88200, true);
        doc.Play(22050);
        play();
        // 22050 samples last 500 ms at 44100 and 250 ms at 88200, together 750 ms.
        EXPECT_NEAR(doc.Heard(), 750, 1) << voices;
    }
}

TEST(SampleRate, WhatWaitsInADelayComesInTime) {
    HeardDocument doc;
    doc.ensemble.SetSampleRate(44100, true);
    TSModul *const instrument = doc.Instrument(1), *const delay = doc.Add("Single Delay", instrument);
    doc.Wire(doc.Constant(1000, instrument), 0, delay, 0);
    doc.Wire(doc.Add("Gate", instrument), 0, delay, 1);
    doc.Hear(delay);
    doc.Play(64);
    doc.ensemble.DispatchMidiIn(0, kMidiNoteOn, 0, 60, 100, kGuiContext);
    doc.Play(22050);
    doc.ensemble.SetSampleRate(88200, true);
    const std::vector<float> sound = doc.Play(88200);
    const auto silent = std::find_if(sound.begin(), sound.end(), [](float x) { return x != 0; }) - sound.begin();
    // Half of the 1000 ms has passed before the switch; the other 500 ms are 44100 samples at the
    // new rate. With no sound at all, silent would be 88200 and fail.
    EXPECT_NEAR(silent, 44100, 100);
}

// A voice count that has just changed leaves the old records behind until the next edit.
TEST(SampleRate, DocumentClosesAfterAnyEdit) {
    TestDocument doc;
    TSModul* delay = doc.Add("Single Delay");
    doc.Wire(delay, 0, doc.Add("Audio Out"), 0);
    // Nothing is compared here: the test passes if both rounds and the closing of the document at
    // the end run through.
    for (int32_t i = 0; i < 2; i++) {
        doc.Wire(doc.Add("Sawtooth"), 0, delay, 1);
        doc.Play(1);
        doc.Unwire(delay, 1);
        doc.Play(1);
    }
}

// The rest would take it for a new event: another voice would speak last, and what has heard nothing yet would begin.
TEST(SampleRate, IsNewsToTimesAndPitchesOnly) {
    for (const bool legacy : {false, true}) {
        SCOPED_TRACE(legacy ? "legacy mode" : "");
        HeardDocument doc;
        SetLegacyMode(doc.ensemble, legacy);
        doc.ensemble.SetSampleRate(44100, true);
        TSModul *const instrument = doc.Instrument(4), *const last = doc.Add("E }", instrument),
                       *const tone = doc.Add("Sawtooth", instrument), *const rests = doc.Add("NOT", instrument);
        doc.Wire(doc.Add("NotePitch", instrument), 0, last, 0);
        doc.Wire(last, 0, tone, 0);
        doc.Wire(doc.Constant(1, instrument), 0, tone, 1);
        doc.Wire(doc.Add("Hold", instrument), 0, rests, 0);
        doc.Hear(tone);
        doc.Hear(rests, 0, 1);
        // From here on the modules are those of the opened document, so the pointers above are no
        // longer used.
        doc.Open(doc.Save());
        const auto play = [&](int32_t kind, int32_t key) {
            doc.ensemble.DispatchMidiIn(0, kind, 0, key, 100, kGuiContext);
        };
        // Four keys fill the four voices; releasing 60 frees the first one for 72, so the voice
        // that spoke last is not the last in order. 72 is 440 * 2^(3/12) = 523 Hz, while 69 in the
        // fourth voice would give 440.
        for (const int32_t key : {60, 64, 67, 69}) play(kMidiNoteOn, key);
        play(kMidiNoteOff, 60);
        play(kMidiNoteOn, 72);  // in the first voice
        const auto countPeriods = [&](int32_t second) {
            const std::vector<float> sound = doc.Play(second);
            int32_t count = 0;
            for (size_t i = 1; i < sound.size(); ++i) count += sound[i - 1] > 0 && sound[i] <= 0;
            return count;
        };
        EXPECT_NEAR(countPeriods(44100), 523, 1);
        ASSERT_EQ(doc.Heard(1), 0);
        doc.ensemble.SetSampleRate(88200, true);
        EXPECT_NEAR(countPeriods(88200), 523, 1);
        EXPECT_EQ(doc.Heard(1), 0);
    }
}

}  // namespace
