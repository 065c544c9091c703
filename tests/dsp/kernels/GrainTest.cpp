/*
 * Plays the modules that read samples or a delay memory in small patches and judges them by the
 * sound that comes out and by the values on their ports. A test makes a Media patch, gives it
 * samples, sets ports by label and plays a number of frames, so the order of Set and Play calls is
 * its time line. Sounds are built so that a level or a frequency tells which place, zone or beat
 * was read. Later tests also change the document while a module is off, feed in extreme values, or
 * edit zones while an audio thread plays.
 */
#include <gtest/gtest.h>

#include <limits>

#include "dsp/kernels/grains/Jitter.h"
#include "dsp/previews/CurvePreviews.h"
#include "model/graph/MuteCommands.h"
#include "model/instruments/CommandManager.h"
#include "support/sound/AudioThread.h"
#include "support/sound/MediaPatch.h"

namespace {

using Media = MediaPatch;

// Each frame tells where it lies: 1 at the end of a second.
Media::Sound SecondsRamp(int32_t frames) {
    // Frame 22050 has the value 0.5, so a level that is heard can be turned back into a place in
    // the sample.
    return Media::Make(frames, [](int32_t i) { return i / double{Media::kRate}; });
}

TEST(Resynth, PitchAndSpeedDontDependOnEachOther) {
    // Key 60 leaves the tone at 441 Hz, 72 doubles it, and 53 lies seven semitones lower: 441 *
    // 2^(-7/12) = 294.3. Half speed, full speed and standstill must not shift these.
    const struct { float pitch, speed, hertz; } cases[] = {{60, 0.5f, 441}, {72, 1, 882}, {53, 0, 294.3f}};
    for (const auto& c : cases) {
        Media patch(ModuleType::kResynth);
        patch.AddSample(Media::Tone(441, 44100));
        patch.Set({{"P", c.pitch}, {"Sp", c.speed}, {"Gr", 20}, {"St", 100}, {"G", 1}});
        const Media::Sound sound = patch.Play(8820);
        EXPECT_NEAR(Media::Strength(sound, c.hertz), 0.375, 0.02) << c.pitch;
        // A sine of amplitude 0.375 at 882 Hz moves by at most 0.047 a frame, so the limit leaves
        // room for the tone but not for a click.
        EXPECT_LT(Media::LargestStep(sound), 0.06f);
        // 8820 frames are 200 ms. At speed 0.5 the position gets from 100 to about 200 ms, at
        // speed 0 it stays near 100.
        EXPECT_NEAR(patch.Get("Pos"), 100 + 200 * c.speed - 5, 16);
        EXPECT_EQ(patch.Get("Len"), 1000);
    }
}

TEST(Resynth, FollowsItsZoneFromTheFirstNote) {
    for (const int32_t type : {ModuleType::kResynth, ModuleType::kPitchFormer}) {
        Media patch(type);
        TAudioFileMapEntry* zone = patch.AddSample(Media::Tone(441, 22050));
        // Key and velocity limits are plain fields, so wherever they change here a RebuildGrid
        // follows.
        zone->lowKey = 10;
        zone->map->RebuildGrid();
        zone->SetBackward(true);
        patch.Set({{"P", 60}, {"G", 1}});
        patch.Play(4410);
        // The sample lasts 500 ms and is read backwards from its end, so after 100 ms the position
        // is near 400.
        EXPECT_NEAR(patch.Get("Pos"), 400, 15) << type;
        EXPECT_EQ(zone->map->lastPlayed, 0);

        zone->SetBackward(false);
        zone->SetLoopInRelease(false);
        // The loop goes from 100 to 200 ms. After a second, twice the length of the sample, the
        // position must still lie in it; the tolerance is about as wide as the loop because the
        // exact phase doesn't matter.
        zone->SetLoop(4410, 8820);
        zone->SetLoopOn(true);
        patch.Set("G", 1);
        patch.Play(44100);
        EXPECT_NEAR(patch.Get("Pos"), 145, 60);
        float start, end;
        patch.module->GetPlayPositions(start, end);
        EXPECT_EQ(end - start, 4410);
        // The release may leave the loop, and 30000 frames (680 ms) are more than enough to reach
        // the end at 500 ms.
        patch.Set("G", 0);
        patch.Play(30000);
        EXPECT_GT(patch.Get("Pos"), 470);
        EXPECT_LT(Media::LargestStep(patch.Play(100)), 1e-5f) << "it has run out";

        zone->SetLoopOn(false);
        // A loop of length 0 at 50 ms holds the position there, though the zone's own loop is off.
        patch.Set({{"LS", 50}, {"LL", 0}, {"G", 1}});
        patch.Play(30000);
        EXPECT_NEAR(patch.Get("Pos"), 45, 10) << "frozen, " << type;
    }
}

TEST(Resynth, EndsWithItsKeyAlsoWhereThereIsNoSample) {
    Media patch(ModuleType::kResynth);
    TAudioFileMapEntry* zone = patch.AddSample(Media::Tone(441, 4410));
    zone->highKey = 70;
    zone->map->RebuildGrid();
    // The loop covers the whole sample, so that the note can outlast its 100 ms.
    zone->SetLoop(0, 4410);
    zone->SetLoopOn(true);
    patch.Set({{"P", 60}, {"G", 1}});
    patch.Play(4410);
    patch.Set("P", 71);  // bent too far
    // No zone has key 71, but the sounding note has to go on with the one it started in.
    EXPECT_GT(Media::Peak(patch.Play(44100)), 0.3f);
    // The release must work without a zone for the present pitch too, or the looped note would
    // never end. 10000 frames are more than two rounds of the loop.
    patch.Set("G", 0);
    patch.Play(10000);
    EXPECT_LT(Media::Peak(patch.Play(4410)), 1e-6f);
}

TEST(PitchFormer, SetsPitchAndFormantApart) {
    // Pulses at 100 Hz that ring at 1320 Hz.
    const Media::Sound vowel = Media::Make(22050, [](int32_t i) {
        // Each pulse falls by a factor of e in 80 frames, so after 441 frames only about 0.004 of
        // it is left when the next one begins.
        return std::exp(-(i % 441) / 80.0) * std::sin(i % 441 * 2 * std::numbers::pi * 1320 / 44100);
    });
    for (const float shift : {0.0f, 12.0f}) {
        Media patch(ModuleType::kPitchFormer);
        patch.AddSample(vowel);
        // Key 57 is 220 Hz, so the ringing at 1320 Hz falls on the 6th harmonic. A shift of 12
        // moves it to 2640 Hz, the 12th, while the harmonics stay 220 Hz apart.
        patch.Set({{"P", 57}, {"FS", shift}, {"Sm", 0.2f}, {"G", 1}});
        const Media::Sound sound = patch.Play(8820);
        int strongest = 1;
        for (int n = 2; n < 20; ++n)
            if (Media::Strength(sound, 220 * n) > Media::Strength(sound, 220 * strongest)) strongest = n;
        EXPECT_EQ(220 * strongest, shift ? 2640 : 1320);
        // Halfway between two harmonics there must be little sound; otherwise the output wouldn't
        // repeat 220 times a second.
        EXPECT_LT(Media::Strength(sound, 220 * strongest + 110), Media::Strength(sound, 220 * strongest) / 10);
    }
}

// A pulse on each 16th, louder each time.
static Media::Sound SixteenPulses(int32_t length) {
    // Pulse n has the level 0.05 * (1 + n), from 0.05 to 0.8, which tells the beat that is heard.
    // No test plays its 16ths exactly this long, so the beats have to follow the clock and not the
    // recording.
    constexpr int32_t kRecorded16th = 5000;
    return Media::Make(16 * kRecorded16th,
                       [=](int32_t i) { return i % kRecorded16th < length ? 0.05 * (1 + i / kRecorded16th) : 0; });
}

// Also on one that begins at half its speed.
TEST(BeatLoop, PutsEveryBeatOnTheClock) {
    // Six ticks make a 16th, so it lasts 3600 or 6000 frames, once shorter and once longer than
    // the recorded 5000.
    for (const int32_t tick : {600, 1000}) {
        Media patch(ModuleType::kBeatLoop);
        patch.AddSample(SixteenPulses(50));
        patch.Set({{"St", 4}, {"LL", 8}, {"Pan", -1}, {"Clk", 0}, {"Rst", 1}});
        // A restart alone makes no sound: the first beat waits for a tick.
        EXPECT_LT(Media::Peak(patch.Play(tick)), 1e-6f);
        // It starts at 16th 4 in a loop of 8, so 0 follows after 7.
        for (const int expected : {4, 5, 6, 7, 0, 1}) {
            for (int i = 0; i < 6; ++i) {
                patch.Set("Clk", 1);
                // The first two ticks take twice as long as the others, and still the second beat
                // has to fall on its tick.
                const Media::Sound sound = patch.Play(expected == 4 && i < 2 ? 2 * tick : tick);
                if (i == 0) {
                    // Frame 20 lies within the pulse of 50 frames, so a beat that comes more than
                    // 20 frames late is missed.
                    EXPECT_NEAR(sound[20], 0.05 * (1 + expected), 1e-3) << tick;
                    EXPECT_EQ(patch.Get("P16"), expected);
                }
            }
        }
        // The count begins at 0, so the sixth beat is number 5.
        EXPECT_EQ(patch.Get("Ct16"), 5);
        EXPECT_EQ(patch.Get("L16"), 16);
        // At either tempo 10000 frames would hold at least one more beat.
        patch.Play(2 * tick);
        EXPECT_LT(Media::Peak(patch.Play(10000)), 1e-6f) << "the clock has stopped";
    }
}

TEST(BeatLoop, ARestartChoosesTheSampleOfItsVelocity) {
    Media patch(ModuleType::kBeatLoop);
    // Both samples are constant, so the level alone tells which zone plays.
    TAudioFileMapEntry *soft = patch.AddSample(Media::Make(50000, [](int32_t) { return 0.1; })),
                       *loud = patch.AddSample(Media::Make(50000, [](int32_t) { return 0.5; }));
    soft->highVelocity = 63;
    loud->lowVelocity = 64;
    loud->highVelocity = 127;
    soft->map->RebuildGrid();
    // Of 127, 0.9 is about 114 and 0.2 about 25, on either side of the border at 64. The loud zone
    // comes twice to show that the choice can go back as well.
    for (const auto& [velocity, level] : {std::pair{0.9f, 0.5}, {0.2f, 0.1}, {0.9f, 0.5}}) {
        patch.Set({{"Pan", -1}, {"Clk", 0}, {"Rst", velocity}});
        for (int i = 0; i < 12; ++i) {
            patch.Set("Clk", 1);
            patch.Play(600);
        }
        EXPECT_NEAR(patch.Play(100)[50], level, 0.05) << velocity;
    }
}

// Wherever in a 16th it was stopped; and a restart just before the loop's first beat doesn't wait for that.
TEST(BeatLoop, HasItsNextBeatWhenTheClockGoesOn) {
    constexpr int32_t kTick = 800;
    for (int32_t stop = 1; stop <= 6; ++stop) {
        Media patch(ModuleType::kBeatLoop);
        patch.AddSample(SixteenPulses(1000));
        patch.Set({{"St", 0}, {"Pan", -1}, {"Clk", 0}, {"Rst", 1}});
        // Returns the sound of the last tick only, and an empty one for 0 ticks, which happens
        // when stop is 6.
        const auto playTicks = [&](int32_t ticks) {
            Media::Sound sound;
            for (int32_t i = 0; i < ticks; ++i) {
                patch.Set("Clk", 1);
                sound = patch.Play(kTick);
            }
            return sound;
        };
        playTicks(stop);
        // The clock rests for more than 37 ticks. Then the first 16th is completed: with stop = 2,
        // four more ticks make six, and the seventh brings beat 1 with the level 0.1.
        patch.Play(30000);
        playTicks(6 - stop);
        EXPECT_NEAR(playTicks(1)[20], 0.1, 1e-3) << stop;
        // Seven ticks and these 88 make 95. The next one, cut to a quarter, is the 96th and last
        // of the loop, so the restart falls just before the tick on which beat 0 is due anyway.
        playTicks(15 * 6 - 2);
        patch.Set("Clk", 1);
        patch.Play(kTick / 4);
        patch.Set("Rst", 1);
        const Media::Sound first = playTicks(1);
        // The level of beat 0 soon after the tick and again near its end shows that it starts at
        // once and isn't replaced.
        for (const int32_t i : {20, kTick - 50}) EXPECT_NEAR(first[i], 0.05, 1e-3) << stop;
    }
}

TEST(BeatLoop, HasTheBeatToWhichTheSongJumps) {
    // A tick lasts about 919 frames, so steps of 459 put the jump at varying moments, in a range
    // longer than a 16th.
    for (int32_t pause = 20000; pause < 26000; pause += 459) {
        Media patch(ModuleType::kBeatLoop);
        patch.AddSample(SixteenPulses(1000));
        patch.Set("Pan", -1);
        patch.Wire(patch.doc.Add(ModuleType::kClock), "Clk");
        AudioEngine& engine = *patch.doc.ensemble.mAudioEngine;
        engine.ClockRestart(kGuiContext);
        patch.Play(pause);
        // 48 ticks lead to 16th 8, whose pulse has the level 0.05 * 9 = 0.45.
        engine.SetSongPosition(8 * 6, true, kGuiContext);
        EXPECT_NEAR(patch.Play(1000)[900], 0.45, 0.05) << pause;
    }
}

TEST(BeatLoop, HasNoSeamWhereTheSongJumpsToTheBeatThatIsDue) {
    // 96 ticks last this long. 20 frames before the end of the bar the first beat is about to
    // come, and bars 0 and 4 both begin with that beat.
    constexpr int32_t kBar = 88200;
    for (const float bars : {0, 4}) {
        Media patch(ModuleType::kBeatLoop);
        patch.AddSample(Media::Make(kBar, [](int32_t) { return 0.1; }));
        patch.Set("Pan", -1);
        patch.Wire(patch.doc.Add(ModuleType::kClock), "Clk");
        AudioEngine& engine = *patch.doc.ensemble.mAudioEngine;
        engine.ClockRestart(kGuiContext);
        patch.Play(kBar - 20);
        engine.SetSongPosition(bars * 96, true, kGuiContext);
        // If the beat that is due and the jump both started a sound at full level, the two would
        // add up to about 0.2.
        EXPECT_LT(Media::Peak(patch.Play(1000)), 0.101f) << bars;
    }
}

// From its first beat on, at whatever moment between two ticks it was switched on. Its clock may be slower than the
// song.
TEST(BeatLoop, SoundsAfterAMuteAsIfItHadPlayedOn) {
    for (const int32_t ticks : {1, 3}) {
        for (int32_t pause = 20000; pause < 26000; pause += 459) {
            const auto play = [&](bool mutes) {
                Media patch(ModuleType::kBeatLoop);
                // The level rises by 0.01 in 1000 frames, so playing from a wrong place in the
                // loop shows as a wrong level.
                patch.AddSample(Media::Make(90000, [](int32_t i) { return 0.1 + i / 1e5; }));
                TSModul* const clock = patch.doc.Add(ModuleType::kSyncPulse);
                clock->mSyncA = ticks;
                clock->mSyncB = 1;
                patch.Wire(clock, "Clk");
                patch.doc.ensemble.mAudioEngine->ClockRestart(kGuiContext);
                // Durations grow with the length of a clock pulse, so both clocks give about as
                // many pulses.
                patch.Play(30000 * ticks);
                if (mutes) patch.out->SetMute(true), patch.doc.ensemble.UpdateModulesFull();
                patch.Play(pause * ticks);
                if (mutes) patch.out->SetMute(false), patch.doc.ensemble.UpdateModulesFull();
                return patch.Play(8000 * ticks);
            };
            const Media::Sound sound = play(true), whole = play(false);
            const auto begin =
                std::find_if(sound.begin(), sound.end(), [](float x) { return x > 0.01f; }) - sound.begin();
            // If nothing sounded, begin would be the size of the sound and the loop below would
            // compare nothing, so the test has to stop here.
            ASSERT_LT(begin, 4000 * ticks) << pause;
            // The first 400 frames, or 1200 on the slower clock, are left out because the sound
            // may still be fading in.
            for (size_t i = begin + 400 * ticks; i < sound.size(); ++i)
                ASSERT_NEAR(sound[i], whole[i], 0.01) << ticks << ", " << pause << ", " << i;
        }
    }
}

TEST(GrainCloud, PlaysGrainsInTheirEnvelopes) {
    Media patch(ModuleType::kGrainCloud);
    patch.AddSample(SecondsRamp(44100));
    // Position 500 ms holds the value 0.5. A grain lasts 10 ms, which is 441 frames, and the next
    // begins 4410 frames after it. The negative gate keeps them all back.
    patch.Set({{"Pos", 500}, {"Len", 10}, {"Dist", 100}, {"Pan", -1}, {"D/F", 2}, {"G", -1}});
    patch.Play(5000);
    EXPECT_LT(Media::Peak(patch.Play(5000)), 1e-6f);
    for (const float factor : {2.0f, -0.5f}) {
        patch.Set({{"D/F", factor}, {"G", 1}});
        const Media::Sound sound = patch.Play(4500);
        // Divides by what the ramp holds at that point of the grain, which leaves the envelope:
        // with factor 2, frame 220 reads 0.5 + 440 / 44100 = 0.51. The root of 0.5 is a gain that
        // KeepsToItsOverlap doesn't see, as it sets mGainCorrection to 0.
        const auto level = [&](int i) { return sound[i] / ((0.5 + factor * i / 44100) * std::sqrt(0.5)); };
        // Frame 44 is a tenth into the grain and half way up; 397 is as far from its end and half
        // way down.
        EXPECT_NEAR(level(44), 0.5, 0.01);
        EXPECT_NEAR(level(220), 1, 1e-4);
        EXPECT_NEAR(level(397), 0.5, 0.03);
        // Frame 4400 lies in the gap between the grains, 4420 is ten frames into the second one.
        EXPECT_NEAR(sound[4400], 0, 1e-6);
        EXPECT_GT(sound[4420], 0.02f);
        EXPECT_LT(Media::LargestStep(sound), 0.01f);
        // After 4500 frames the second grain still sounds; after 5500 it is over.
        EXPECT_EQ(patch.Get("GTr"), 1);
        EXPECT_NEAR(patch.Get("GLn"), 10, 1e-3);
        patch.Play(1000);
        EXPECT_EQ(patch.Get("GTr"), 0);
    }
}

TEST(GrainCloud, HearsWhatItsGateSaysAlready) {
    // A negative gate starts nothing. 0 still plays, in the zone that includes velocity 0, and 0.5
    // is above 60 of 127 and takes the louder zone.
    const struct { float gate, level; } cases[] = {{-1, 0}, {0, 0.25f}, {0.5f, 1}};
    for (const auto& c : cases) {
        Media patch(ModuleType::kGrainCloud);
        patch.AddSample(Media::Sound(44100, 0.25f))->highVelocity = 59;
        patch.AddSample(Media::Sound(44100, 1.0f))->lowVelocity = 60;
        patch.module->mpSampleMap->RebuildGrid();
        // The constant is there before the first frame and doesn't change later, so the module
        // can't wait for a change of its gate.
        patch.Wire(patch.Constant(c.gate), "G");
        EXPECT_NEAR(Media::Peak(patch.Play(4410)), c.level * 0.75 * std::sqrt(0.5), 1e-3) << c.gate;
    }
}

TEST(GrainCloud, KeepsToItsOverlap) {
    for (const int32_t overlap : {1, 8, 128}) {
        Media patch(ModuleType::kGrainCloud);
        patch.module->SetGrainCount(overlap);
        patch.module->mpGrainSettings->mGainCorrection = 0;
        patch.AddSample(Media::Sound(44100, 1.0f / 256));
        // 900 / 3 = 300 grains would overlap, more than each of the limits, so the limit alone
        // decides how many sound. Each adds 1/256.
        patch.Set({{"Len", 900}, {"Dist", 3}, {"Att", 0}, {"Dec", 0.1f}, {"Pan", -1}});
        // 128 grains start within 384 ms, so after these 500 ms the cloud is full.
        patch.Play(22050);
        const Media::Sound sound = patch.Play(1000);
        // The lowest frame counts, so a grain that is replaced may not leave a dip.
        EXPECT_NEAR(*std::min_element(sound.begin(), sound.end()) * 256, overlap, 0.01);
    }
}

TEST(GrainCloud, FadesGrainsThatMakeRoomForOthers) {
    Media patch(ModuleType::kGrainCloud);
    patch.AddSample(Media::Sound(44100, 1.0f));
    // 500 / 10 = 50 grains would overlap. The sample is constant, so a step can only come from a
    // grain that starts or ends abruptly.
    patch.Set({{"Len", 500}, {"Dist", 10}});
    patch.Play(44100);
    EXPECT_LT(Media::LargestStep(patch.Play(44100)), 0.01f);
}

TEST(GrainCloud, StaysInTuneThroughLongGrains) {
    Media patch(ModuleType::kGrainCloud);
    patch.module->SetInterpolation(2);
    patch.AddSample(Media::Tone(4410, 30 * Media::kRate));
    // Half a semitone gives a reading speed of about 1.0293, and any error in it adds up over the
    // 20 seconds before the measurement. The grain needs some 25.7 of the sample's 30 seconds.
    patch.Set({{"P", 60.5f}, {"Len", 25000}, {"Dist", 30000}});
    patch.Play(20 * Media::kRate);
    EXPECT_NEAR(Media::Strength(patch.Play(Media::kRate), 4410 * std::exp2(0.5 / 12)), 0.25, 0.03);
}

TEST(GrainCloud, EndsGrainsWhoseSampleHasGone) {
    Media patch(ModuleType::kGrainCloud);
    const Media::Sound loud(4410, 0.5f);
    patch.AddSample(loud);
    // The next grain is due after 2000 ms and the test plays only 220, so nothing may sound after
    // Clear, even once a new sample is there.
    patch.Set({{"P", 60}, {"Len", 1000}, {"Dist", 2000}, {"G", 1}});
    EXPECT_GT(Media::Peak(patch.Play(4410)), 0.1f);
    patch.module->mpSampleMap->Clear();
    patch.Play(441);
    patch.AddSample(loud);
    patch.Play(4410);
    EXPECT_LT(Media::Peak(patch.Play(441)), 1e-3f) << "a grain stands at the new one's start";
}

TEST(GrainClouds, SlideAsFarInLongGrains) {
    constexpr float kSlide = 0.3f, kHertz = 4410;
    for (const int32_t type : {ModuleType::kGrainCloud, ModuleType::kCloudDelay}) {
        Media patch(type);
        patch.module->SetInterpolation(2);
        if (type == ModuleType::kGrainCloud) {
            patch.AddSample(Media::Tone(kHertz, 6 * Media::kRate));
        } else {
            // The memory is first filled for 6 seconds, as far back as the delay reaches, so that
            // the grain finds sound from its start.
            patch.module->mpDelay->SetLength(12 * Media::kRate);
            patch.Wire(patch.Sine(69 + 12 * std::log2(kHertz / 440), 0.5f), "In");
            patch.Set("Dly", 6000);
            patch.Play(6 * Media::kRate);
        }
        patch.Set({{"P", type == ModuleType::kGrainCloud ? 60 : 0}, {"PS", kSlide}, {"Len", 5000}, {"Dist", 30000}});
        patch.Set({{"Att", 0}, {"Dec", 0}, {"G", 1}});
        patch.Play(Media::kRate * 22 / 5);
        const Media::Sound sound = patch.Play(Media::kRate / 5);  // nine tenths of the way
        // The window lies around 4.5 s of the 5 s grain, where the slide has made 0.27 semitones:
        // 4410 * 2^(0.27 / 12) = 4479 Hz.
        EXPECT_GT(Media::Strength(sound, kHertz * std::exp2(0.9 * kSlide / 12)), 0.24) << type;
    }
}

TEST(GrainCloud, GoesOnWhenItsOwnEventsStartGrains) {
    Media patch(ModuleType::kGrainCloud);
    patch.AddSample(Media::Sound(100, 0.5f));
    patch.Set("Len", 0);
    // GTr is 1 or 0, so with 1 added the gate gets 2 or 1, positive both times. Thus each of these
    // events asks for a new grain while the module is still sending it; what matters is that Play
    // comes back.
    TSModul* one = patch.doc.Add(ModuleType::kAdd);
    patch.doc.Wire(patch.module, patch.Output("GTr"), one, 0);
    patch.doc.Wire(patch.Constant(1), 0, one, 1);
    patch.Wire(one, "G");
    EXPECT_EQ(patch.Play(1000).size(), 1000u);
}

TEST(GrainCloud, StraysInSteps) {
    std::map<float, int> counts;
    for (int i = 0; i < 1000; ++i) ++counts[RandomSteps(1, 3)];
    // The steps are -1, -0.5, 0, 0.5 and 1. Their number is checked first because operator[] adds
    // a key that isn't there.
    EXPECT_EQ(counts.size(), 5u);
    EXPECT_GT(counts[0], 2 * counts[-1]);
    EXPECT_GT(counts[0.5f], counts[1]);
}

TEST(GrainDelays, DelayAndShiftThePitch) {
    for (const int32_t type : {ModuleType::kGrainDelay, ModuleType::kCloudDelay}) {
        for (const int32_t quality : {0, 1, 2}) {
            for (const float shift : {0.0f, 12.0f, -12.0f}) {
                Media patch(type);
                patch.module->SetInterpolation(quality);
                patch.Set({{"Dly", 100}, {"P", shift}, {"Pan", -1}});
                if (type == ModuleType::kGrainDelay) patch.Set("Gr", 50);
                // Grains outlast the start of the next by 12 ms, so they can fade into each other
                // without a gap.
                if (type == ModuleType::kCloudDelay) patch.Set({{"Dist", 50}, {"Len", 62}});
                patch.Wire(patch.Sine(69, 0.5f), "In");
                // 1500 frames are 34 ms, well below the delay of 100 ms.
                EXPECT_LT(Media::Peak(patch.Play(1500)), 1e-6f);
                patch.Play(44100);  // round the memory
                const Media::Sound sound = patch.Play(8820);
                EXPECT_GT(Media::Strength(sound, 440 * std::exp2(shift / 12)), 0.3) << type << " " << shift;
                // A sine of amplitude 0.5 at 880 Hz, the highest pitch here, moves by at most
                // 0.063 a frame.
                EXPECT_LT(Media::LargestStep(sound), 0.08f);
                EXPECT_NEAR(patch.Get("Dly"), 100, 0.05);
            }
        }
    }
}

TEST(GrainDelays, PassOnWhatComesInWhenTheDelayIs0) {
    for (const int32_t type : {ModuleType::kGrainDelay, ModuleType::kCloudDelay}) {
        for (const int32_t quality : {0, 1, 2}) {
            Media patch(type);
            patch.module->SetInterpolation(quality);
            // At delay 0 an interpolation that wants later frames than its position finds none
            // recorded yet, so every quality is tried.
            patch.Set({{"Dly", 0}, {"In", 0.5f}});
            EXPECT_GT(Media::Peak(patch.Play(2000)), 0.05f) << type << " " << quality;
        }
    }
}

TEST(GrainDelays, AFrozenCloudKeepsItsSoundAndItsPicture) {
    Media patch(ModuleType::kCloudDelay);
    patch.Set({{"Dly", 100}, {"D/F", -1}, {"Frz", 0}});
    patch.Wire(patch.Sine(69, 0.5f), "In");
    patch.Play(22050);
    patch.Set("Frz", 1);
    patch.doc.Unwire(patch.module, patch.Input("In"));
    patch.Play(50000);
    EXPECT_GT(Media::Peak(patch.Play(2000)), 0.2f);
    float points[100];
    // At a height of 101 the value 50 is the middle line, silence. Sound went in for half of the
    // memory, so the left half of the picture is flat and the right half shows the wave; the
    // points around the border are left out.
    PickCurvePreviewRoutine(patch.module)(patch.module->mpMem, points, 100, 101);
    EXPECT_EQ(std::count(points, points + 45, 50), 45);
    EXPECT_GT(*std::max_element(points + 55, points + 100), 60);
    float end, none;
    patch.module->GetPlayPositions(end, none);
    EXPECT_NEAR(patch.module->GetPlayPosition(), 0.1, 1e-3);
    EXPECT_NEAR(end, 0.13, 1e-3);
    patch.Set("Dly", 0);  // backwards from the newest sound
    patch.Play(5000);
    EXPECT_GT(Media::Peak(patch.Play(2000)), 0.2f);
    // Nothing is wired to In any more, so once recording goes on the memory fills with silence
    // from its newest end.
    patch.Set("Frz", 0);
    patch.Play(8820);
    EXPECT_LT(Media::Peak(patch.Play(2000)), 1e-6f);
}

// Its memory is half full: behind the place where it was frozen lies silence.
TEST(GrainDelays, AFrozenCloudOutlastsThatItIsOff) {
    const std::pair<const char*, std::function<void(Media&)>> ways[] = {
        {"deleted and given back",
         [](Media& patch) {
             patch.doc.Delete(patch.module);
             patch.Play(5000);
             patch.doc.Undo();
         }},
        {"muted for a moment",
         [](Media& patch) {
             for (const bool on : {true, false}) {
                 patch.doc.ensemble.mCommandManager->Execute(new SetMuteCmd(patch.module, on));
                 patch.Play(5000);
             }
         }},
        {"the audio is switched on",
         [](Media& patch) {
             MarkTreeForAudioStart(patch.doc.Root());
             patch.doc.ensemble.UpdateModulesFull();
         }},
    };
    for (const auto& [name, goAndComeBack] : ways) {
        for (const int32_t voices : {1, 3}) {
            Media patch(ModuleType::kCloudDelay, voices);
            patch.Wire(patch.Sine(69, 0.5f), "In");
            // The delay of 17640 frames leaves only 4410 recorded frames behind it, so a place
            // that shifts while the module is off soon reads silence.
            patch.Set({{"Dly", 400}, {"Frz", 0}});
            patch.Play(22050);
            patch.Set("Frz", 1);
            patch.Play(30000);
            const float peak = Media::Peak(patch.Play(5000));
            goAndComeBack(patch);
            patch.Play(2000);
            EXPECT_NEAR(Media::Peak(patch.Play(5000)), peak, 0.05 * peak) << name << ", " << voices;
            // Keeps the comparison above from passing with two silences.
            EXPECT_GT(peak, 0.3f);
            // Letting go must still work after the return: with no input and no delay the old
            // sound has to vanish.
            patch.Set({{"Frz", 0}, {"Dly", 0}});
            patch.doc.Unwire(patch.module, patch.Input("In"));
            patch.Play(5000);
            EXPECT_LT(Media::Peak(patch.Play(5000)), 1e-6f) << name;
        }
    }
}

// With or without a wire that says so.
TEST(GrainDelays, ACloudThatIsLetGoOfWhileItIsOffBeginsWithSilence) {
    for (const bool keepsWire : {true, false}) {
        Media patch(ModuleType::kCloudDelay);
        patch.Wire(patch.Sine(69, 0.5f), "In");
        patch.Set({{"Dly", 400}, {"Frz", 0}});
        patch.Play(30000);
        patch.Set("Frz", 1);
        patch.Play(1000);
        patch.doc.Unwire(patch.out, 0);
        patch.doc.Unwire(patch.module, patch.Input("In"));
        patch.Set("Frz", 0);
        if (!keepsWire) patch.doc.Unwire(patch.module, patch.Input("Frz"));
        patch.doc.Wire(patch.module, 0, patch.out, 0);
        // 30000 frames are 680 ms, longer than the delay of 400 ms, so anything left of the old
        // memory would be heard.
        EXPECT_EQ(Media::Peak(patch.Play(30000)), 0) << keepsWire;
    }
}

// Shared by the tests with random signals and with the audio thread. The latter uses mpSampleMap
// unchecked, so each type in this list needs a sample map.
constexpr int32_t kSamplePlayers[] = {ModuleType::kSampler,  ModuleType::kSamplerFM,   ModuleType::kSamplerLoop,
                                      ModuleType::kResynth,  ModuleType::kPitchFormer, ModuleType::kGrainCloud,
                                      ModuleType::kBeatLoop, ModuleType::kSampleLookup};

TEST(Grains, EachVoiceHasItsOwnNote) {
    for (const int32_t type : {ModuleType::kResynth, ModuleType::kGrainCloud}) {
        Media patch(type, 5);
        // Voices without a note have gate 0, which would still find a zone that includes velocity
        // 0. Starting at 1 keeps them silent.
        patch.AddSample(Media::Tone(441, 44100))->lowVelocity = 1;
        patch.module->mpSampleMap->RebuildGrid();
        patch.module->SampleMapChanged(true);
        patch.Wire(patch.doc.Add(ModuleType::kNotePitch, patch.instrument), "P");
        patch.Wire(patch.doc.Add(ModuleType::kGate, patch.instrument), "G");
        EXPECT_LT(Media::Peak(patch.Play(1000)), 1e-6f);
        for (const int note : {60, 72}) patch.instrument->mpInstr->NoteOn(note, 1, false, kGuiContext);
        const Media::Sound sound = patch.Play(882);
        EXPECT_GT(Media::Strength(sound, 441), 0.15) << type;
        EXPECT_GT(Media::Strength(sound, 882), 0.15) << type;
    }
}

// The sanitizers tell.
TEST(Grains, AnySignalStaysInsideSampleAndMemory) {
    constexpr float kInfinite = std::numeric_limits<float>::infinity();
    // draw(16) picks from these, so the number has to match the size of the array. 1 is there
    // twice and comes up more often.
    const float values[] = {0, 1, 1, -1, 0.01f, 3, 60, 127, -300, 300, 1e9f, -1e9f, 3e38f, kInfinite, -kInfinite, NAN};
    std::vector<int32_t> types(std::begin(kSamplePlayers), std::end(kSamplePlayers));
    types.insert(types.end(), {ModuleType::kGrainDelay, ModuleType::kCloudDelay, ModuleType::kScope,
                               ModuleType::kMonoTape, ModuleType::kMultiplex16});
    uint32_t chance = 1;
    // A fixed seed makes a failing run repeatable. The upper 16 bits are taken because the lower
    // ones of such a generator repeat after short periods.
    const auto draw = [&](uint32_t count) { return ((chance = chance * 1664525 + 1013904223) >> 16) % count; };
    for (const int32_t type : types) {
        for (const int32_t frames : {1, 5, 700}) {
            Media patch(type);
            if (!patch.module->mpRecBuffer) patch.module->SetInterpolation(2);
            if (patch.module->mpDelay) patch.module->mpDelay->SetLength(frames);
            TAudioFileMapEntry* zone =
                patch.module->mpSampleMap ? patch.AddSample(Media::Sound(frames, 0.5f)) : nullptr;
            // A second zone of another length lets a change of key move a voice between samples of
            // unequal size.
            if (zone) patch.AddSample(Media::Sound(2000, 0.5f))->lowKey = 100;
            if (zone) zone->map->RebuildGrid();
            for (int round = 0; round < 1500; ++round) {
                patch.Set(patch.module->mppInPort[draw(patch.module->mNumInPorts)]->mLabel.Text(), values[draw(16)]);
                if (zone && round % 50 == 0) {
                    // Both ends are drawn from 0 to frames inclusive, so loops can be empty,
                    // reversed or reach the very end.
                    zone->SetLoop(draw(frames + 1), draw(frames + 1));
                    zone->loopAlternate = draw(2);
                    zone->backward = draw(2);
                    zone->phaseAlign = draw(2);
                    zone->SetLoopOn(draw(2));
                }
                patch.Play(12);
                float points[8];
                if (const auto preview = PickCurvePreviewRoutine(patch.module))
                    preview(patch.module->mpMem, points, 8, 9);
            }
        }
    }
}

// Has no expectations of its own: a crash, a hang or a sanitizer's report is what makes it fail.
TEST(SampleMapThreads, ZonesChangeUnderSoundingVoices) {
    for (const int32_t type : kSamplePlayers) {
        Media patch(type, 3);
        TAudioFileMap& map = *patch.module->mpSampleMap;
        TAudioFileMapEntry* wide = patch.AddSample(Media::Tone(441, 20000));
        wide->SetLoop(15000, 19000);
        wide->SetLoopOn(true);
        patch.Set("A", 1);
        // Relies on the order of the module types: those numbered below kSamplerLoop are started
        // by Trig, the remaining ones by G.
        const char* start = type == ModuleType::kBeatLoop       ? "Clk"
                            : type == ModuleType::kSampleLookup ? "Pos"
                            : type < ModuleType::kSamplerLoop   ? "Trig"
                                                                : "G";
        if (type != ModuleType::kSampleLookup) patch.Set("P", 60);
        patch.Set(start, 1);
        int blocks = 0;
        // Declared after the patch and the counter, so it is destroyed before them. Its callback
        // starts notes anew on every third block, so voices keep sounding during the edits.
        AudioThread audio(patch.doc, [&] {
            if (++blocks % 3 == 0) patch.Set(start, 1, kAudioContext);
        });
        for (int round = 0; round < 12; ++round) {
            TAudioFileMapEntry* narrow = patch.AddSample(Media::Sound(3, 0.5f));
            audio.AwaitBlocks(2);
            // At first the short zone leaves out key 60 and the voices stay in the wide one;
            // further down it takes that key in.
            narrow->lowKey = 100;
            map.RebuildGrid();
            map.NotifyOwnerModule();
            // Round 0 gives an empty loop. In odd rounds the data below shrinks to 50 frames, so
            // the loop, 1000 to 1500 in round 1, then lies wholly behind the end.
            wide->SetLoop(round * 1000, round * 1500);
            wide->SetGain(static_cast<float>(-round));
            wide->SetBackward(round % 3 == 0);
            audio.AwaitBlocks(2);
            wide->sample->TakeData(Media::ToBuffer(Media::Tone(441, round % 2 ? 50 : 20000)),
                                   TAudioFileBuf::kInDocument);
            narrow->lowKey = 0;
            map.RebuildGrid();
            audio.AwaitBlocks(4);
            // Only the short zone is selected, for the wide one is used again in the next round.
            narrow->selected = true;
            map.RemoveSamples(true);
        }
    }
}

}  // namespace
