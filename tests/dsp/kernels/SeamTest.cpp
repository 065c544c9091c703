/*
 * Looks for clicks, holes and foreign sound where a player jumps in its sample: at the ends of
 * loops, between grains and beats, at new gates, edits and the end of a sound. Many tests play a
 * sine and let RoughestPlace find the breaks in it; LargestStep and Peak serve where the sound is
 * another or its level matters. Frames that must not be heard are often filled with 9, far above
 * the sine's 0.5, so that reading them shows at once. Blocks from successive calls of Play follow
 * each other without a gap and can be joined.
 */
#include <gtest/gtest.h>

#include "support/sound/MediaPatch.h"

namespace {

using Sound = MediaPatch::Sound;

constexpr int32_t kPeriod = 100;  // frames of the sines

// The cosine has a crest of 0.5 at frame start and at each whole period from there, and the tests
// place the ends of their loops by that.
Sound Wave(int32_t frames, int32_t start = 0) {
    return MediaPatch::Make(
        frames, [=](int32_t i) { return 0.5 * std::cos(2 * std::numbers::pi * (i - start) / double{kPeriod}); });
}

// How far a sound is from a sine of so many samples, at its worst place.
float RoughestPlace(const Sound& sound, double period) {
    // In a sine of this period, whatever its level and phase, x[i] + x[i - 2] equals 2 * cos(2 *
    // pi / period) * x[i - 1]. What is left over is about as large as a jump in the wave, or shows
    // a wrong period. Silence gives 0 as well, so the result doesn't tell whether there is sound.
    const double turn = 2 * std::cos(2 * std::numbers::pi / period);
    double worst = 0;
    for (size_t i = 2; i < sound.size(); ++i)
        worst = std::max(worst, std::fabs(sound[i] + sound[i - 2] - turn * sound[i - 1]));
    return static_cast<float>(worst);
}

// The order matters, since several tests count from kForwards to kBackAndForth and leave out the
// oscillator.
enum Way { kForwards, kBackwards, kBackAndForth, kAsOscillator, kNumWays };

struct Player {
    int32_t type;
    const char* gate;
    float pitch;
};
constexpr Player kPlayers[] = {{ModuleType::kSampler, "Trig", 57.3f},
                               {ModuleType::kSamplerFM, "Trig", 64.1f},
                               {ModuleType::kSamplerLoop, "G", 57.3f},
                               {ModuleType::kResynth, "G", 60},
                               {ModuleType::kPitchFormer, "G", 69.0393f}};

// A player on a loop that the sine fits. It turns on a crest where it goes back and forth.
struct LoopedSine : MediaPatch {
    explicit LoopedSine(const Player& player, int32_t quality = 1, int32_t way = kForwards) : MediaPatch(player.type) {
        module->SetInterpolation(quality);
        if (way == kAsOscillator) module->mOptionBits |= TSModul::kOscillatorMode;
        // The loop holds 20 whole periods, and an oscillator's just one. Back and forth takes a
        // frame more because the end is exclusive: the last frame of the loop is then the crest
        // 2000 frames behind the first one.
        const int32_t frames = way == kAsOscillator ? kPeriod : 20 * kPeriod + (way == kBackAndForth);
        // With grains the loop is the whole sample, and the two fills below write nothing.
        const int32_t around = PlaysGrains() ? 0 : frames;  // loud frames, which must not be heard
        Sound sample = Wave(frames + 2 * around, around);
        std::fill_n(sample.begin(), around, 9.0f);
        std::fill_n(sample.rbegin(), around, 9.0f);
        zone = AddSample(sample);
        zone->SetLoop(around, around + frames);
        zone->loopAlternate = way == kBackAndForth;
        zone->SetBackward(way == kBackwards);
        zone->SetLoopOn(true);
        if (!PlaysGrains()) Set("A", 1);
        Set({{"P", player.pitch}, {player.gate, 1}});
        // Goes past the attack, so that the tests begin with a steady sound.
        Play(5000);
        const double hertz = 440 * std::exp2((player.pitch - 69) / 12);
        const bool setsPeriod = way == kAsOscillator || player.type == ModuleType::kPitchFormer;
        // An oscillator and kPitchFormer get their period from the pitch alone, the others by
        // reading the sample faster or slower. Pitch 57.3 makes 44100 / 223.8 = 197 samples the
        // first way and 100 * 2^(2.7 / 12) = 116.9 the second way.
        period = setsPeriod ? kRate / hertz : kPeriod * std::exp2((60 - player.pitch) / 12);
    }
    // Relies on the order of the module types, where the players of grains start at kResynth.
    bool PlaysGrains() const { return module->mType >= ModuleType::kResynth; }

    TAudioFileMapEntry* zone;
    double period;  // of what is heard, in samples
};

TEST(Seams, OfLoopsAreAsSmoothAsTheRest) {
    constexpr float kRoughness[] = {0.032f, 6e-4f, 1e-5f};  // of a sine that is read so, without any loop
    for (const Player& player : kPlayers) {
        for (int32_t quality = 0; quality < 3; ++quality) {
            for (int32_t way = 0; way < kNumWays; ++way) {
                LoopedSine patch(player, quality, way);
                const Sound sound = patch.Play(10000);
                EXPECT_GT(MediaPatch::Peak(sound), 0.3f);
                // The limit for a sampler depends on its quality, while the players of grains have
                // the same one at each quality.
                EXPECT_LT(RoughestPlace(sound, patch.period), patch.PlaysGrains() ? 0.01f : kRoughness[quality])
                    << player.type << ", quality " << quality << ", way " << way;
            }
        }
    }
}

// A loop whose ends meet is heard without what lies beside it. Where they don't, the grains hide that, unless what
// follows is worse.
TEST(Seams, OfLoopsInsideASoundAreNotHeardInItsGrains) {
    constexpr int32_t kStart = 20 * kPeriod, kLoop = 40 * kPeriod;
    const auto test = [](int32_t type, bool meets, int32_t way, int32_t start, int32_t beyond = 0) {
        MediaPatch patch(type);
        patch.module->SetInterpolation(1);
        // A loop that meets its start spans 40 whole periods, with one more frame if it turns. The
        // other one is 33 frames longer, a third of a period, so the wave would jump from its end
        // to its start. The frames behind the end become 9 just in the first case; in the second
        // the grains may use them to hide the jump.
        const int32_t end = kStart + kLoop + (meets ? way == kBackAndForth : kPeriod / 3) + beyond;
        Sound sample = Wave(100 * kPeriod);
        if (meets) std::fill(sample.begin() + end, sample.end(), 9.0f);
        TAudioFileMapEntry* zone = patch.AddSample(sample);
        zone->SetLoop(start, end);
        zone->loopAlternate = way == kBackAndForth;
        zone->SetBackward(way == kBackwards);
        zone->SetLoopOn(true);
        patch.Set({{"P", type == ModuleType::kResynth ? 60 : 69.0393f}, {"G", 1}});
        patch.Play(5000);
        // The sine itself moves by up to 0.5 * 2 * pi / 100 = 0.031 a sample, so this allows for
        // about twice as much.
        EXPECT_LT(MediaPatch::LargestStep(patch.Play(20000)), 0.06f)
            << type << ", meets " << meets << ", way " << way << ", from " << start;
    };
    for (const int32_t type : {ModuleType::kResynth, ModuleType::kPitchFormer}) {
        for (const bool meets : {true, false})
            for (int32_t way = kForwards; way <= kBackAndForth; ++way) test(type, meets, way, kStart);
        // Short loops with a turn beside a crest. The first goes from 5975, where the wave is 0,
        // to the crest at 6000. The second goes from the trough at 5950 over that crest to 6025,
        // where the wave is 0 again.
        test(type, true, kBackAndForth, kStart + kLoop - kPeriod / 4);
        test(type, true, kBackAndForth, kStart + kLoop - kPeriod / 2, kPeriod / 4);
    }
}

// Grains that are aligned in phase stay so where the loop comes round, and hear nothing beside it.
TEST(Seams, OfLoopsAreInPhase) {
    constexpr int32_t kStart = 20 * kPeriod;
    const auto test = [](int32_t type, int32_t frames, int32_t way, float speed, float smoothness) {
        MediaPatch patch(type);
        patch.module->SetInterpolation(1);
        const int32_t end = kStart + frames + (way == kBackAndForth);
        Sound sample = Wave(80 * kPeriod);
        std::fill_n(sample.begin(), kStart, 9.0f);
        std::fill(sample.begin() + end, sample.end(), 9.0f);
        TAudioFileMapEntry* zone = patch.AddSample(sample);
        zone->SetLoop(kStart, end);
        zone->loopAlternate = way == kBackAndForth;
        zone->SetBackward(way == kBackwards);
        zone->SetLoopOn(true);
        zone->SetPhaseAlign(true);
        // Pitch 60 plays the sample as recorded in kResynth, and 69.0393 is 441 Hz in
        // kPitchFormer. Both give a period of 100 samples, so one yardstick does for the two.
        patch.Set({{"P", type == ModuleType::kResynth ? 60 : 69.0393f}, {"St", 50}});
        patch.Set({{"Sp", speed}, {"Sm", smoothness}, {"G", 1}});
        patch.Play(5000);
        const Sound sound = patch.Play(20000);
        EXPECT_GT(MediaPatch::Peak(sound), 0.3f);
        EXPECT_LT(RoughestPlace(sound, kPeriod), 1e-4f)
            << type << ", " << frames << " frames, way " << way << ", speed " << speed << ", smoothness " << smoothness;
    };
    // Lengths of 337 and 4037 frames are no whole number of periods. Their ends don't meet, and
    // the sine stays whole only if the grains are placed in phase across the jump.
    for (const int32_t type : {ModuleType::kResynth, ModuleType::kPitchFormer})
        for (const int32_t frames : {kPeriod, 3 * kPeriod + 37, 40 * kPeriod, 40 * kPeriod + 37})
            for (int32_t way = kForwards; way <= kBackAndForth; ++way)
                for (const float speed : {1.0f, 0.3f})
                    for (const float smoothness : {0.1f, 1.0f}) test(type, frames, way, speed, smoothness);
}

// Grains in a loop, aligned in phase.
struct AlignedGrains : MediaPatch {
    // The gate stays closed, so that a test can set its loop and other inputs before it opens it.
    // Pitch 60 keeps the period of the recorded sound.
    explicit AlignedGrains(const Sound& sound = Wave(200 * kPeriod)) : MediaPatch(ModuleType::kResynth) {
        module->SetInterpolation(1);
        zone = AddSample(sound);
        zone->SetLoopOn(true);
        zone->SetPhaseAlign(true);
        Set({{"P", 60}, {"St", 50}});
    }

    TAudioFileMapEntry* zone;
};

// Round its crest a sine is nearly the same after any time, which is no period. A loop that goes back and forth has two
// turns, and both count: one on a crest and one beside it.
TEST(Seams, OfLoopsThatTurnBesideACrestAreInPhase) {
    const struct {
        int32_t frames;
        bool goesBack;
    } loops[] = {{44, false}, {2 * kPeriod + 66, true}, {30 * kPeriod + 66, true}};
    for (const auto& loop : loops) {
        AlignedGrains patch;
        // The loops begin 35 frames behind a crest. Those that go back have 266 and 3066 frames,
        // so their last ones are 2300 and 5100, both on a crest: one turn is easy to mistake, the
        // other isn't. The short one, from 2035 to 2079, holds less than half a period.
        patch.zone->SetLoop(20 * kPeriod + 35, 20 * kPeriod + 35 + loop.frames);
        patch.zone->loopAlternate = loop.goesBack;
        patch.Set("G", 1);
        patch.Play(5000);
        const Sound sound = patch.Play(20000);
        EXPECT_GT(MediaPatch::Peak(sound), 0.3f);
        EXPECT_LT(RoughestPlace(sound, kPeriod), 1e-4f) << loop.frames << " frames";
    }
}

// A wave may jump where its cycle begins. The next one isn't another sound, and nothing follows a whole sample.
TEST(Seams, OfSingleCyclesBelongToTheWave) {
    for (const int32_t cycles : {1, 80}) {
        AlignedGrains patch(
            MediaPatch::Make(cycles * kPeriod, [](int32_t i) { return 0.6 * std::exp(-0.1 * (i % kPeriod)); }));
        // For a single cycle 1 / 2 is 0, and the loop is the entire sample. Of 80 cycles it takes
        // the one at frame 4000, which has equal ones on both sides.
        const int32_t start = cycles / 2 * kPeriod;
        patch.zone->SetLoop(start, start + kPeriod);
        patch.Set("G", 1);
        patch.Play(5000);
        const Sound sound = patch.Play(5000);
        EXPECT_GT(MediaPatch::Peak(sound), 0.3f);
        // The wave itself jumps by about 0.6 where a cycle begins, so the size of a step tells
        // nothing here. Instead each sample must be equal to the one a period before it.
        for (size_t i = kPeriod; i < sound.size(); ++i)
            ASSERT_NEAR(sound[i], sound[i - kPeriod], 1e-4f) << cycles << " cycles, sample " << i;
    }
}

// Not the next hit of a drum, nor a step, also where the loop ends just behind its start, or long before it while the
// grains are long. A deep drum begins smoothly.
TEST(Seams, OfLoopsBeforeAHitLetNothingThrough) {
    constexpr int32_t kHit = 100 * kPeriod;
    const struct {
        int32_t frames, period;
    } loops[] = {{380, kPeriod}, {1230, kPeriod}, {700, 5 * kPeriod}, {1600, 5 * kPeriod}};
    for (const auto& [frames, period] : loops) {
        // The level falls to 0.6 * exp(-4) = 0.011 until the next hit at frame 10000 brings it
        // back to 0.6, some fifty times as loud. Both periods divide 10000, so a hit begins where
        // the sine is 0.
        const Sound drum = MediaPatch::Make(2 * kHit, [period = period](int32_t i) {
            return 0.6 * std::exp(-4e-4 * (i % kHit)) * std::sin(2 * std::numbers::pi * i / period);
        });
        for (const int32_t late : {0, 5, -3000}) {
            for (const bool isAligned : {true, false}) {
                AlignedGrains patch(drum);
                // The loop ends right at the hit, 5 frames into it or 3000 frames before it.
                const int32_t end = kHit + late;
                patch.zone->SetLoop(end - frames, end);
                patch.zone->SetPhaseAlign(isAligned);
                patch.Set({{"St", (end - frames) / 44.1f}, {"Gr", late < 0 ? 100 : 5}, {"G", 1}});
                patch.Play(5000);
                // The second of these is the loop as it was recorded, and the limits follow from
                // it. What is played may hardly be louder than that and may step just a little
                // further, or else some of the hit has come through.
                const Sound sound = patch.Play(10000), loop(drum.begin() + end - frames, drum.begin() + end);
                SCOPED_TRACE(testing::Message() << frames << " frames, period " << period << ", late " << late
                                                << ", aligned " << isAligned);
                EXPECT_GT(MediaPatch::Peak(sound), 0.005f);
                EXPECT_LT(MediaPatch::Peak(sound), 1.05f * MediaPatch::Peak(loop));
                EXPECT_LT(MediaPatch::LargestStep(sound), std::max(0.001f, 1.3f * MediaPatch::LargestStep(loop)));
            }
        }
    }
}

// What follows a short loop in a deep tone is the same tone, however little of its wave lies in the loop.
TEST(Seams, OfLoopsShorterThanAPeriodKeepTheTone) {
    constexpr int32_t kDeep = 8 * kPeriod;
    const Sound bass = MediaPatch::Make(20 * kDeep, [](int32_t i) {
        const double phase = 2 * std::numbers::pi * i / kDeep;
        return 0.5 * std::sin(phase) + 0.15 * std::sin(2 * phase + 1);
    });
    for (const int32_t frames : {66, 132}) {
        for (const bool isAligned : {true, false}) {
            AlignedGrains patch(bass);
            // The loop begins in the middle of a period and holds a twelfth or a sixth of one. In
            // the shorter one the wave goes just from 0.13 to -0.11, so a peak above 0.3 can come
            // only from grains that read on beyond the loop.
            const int32_t start = 10 * kDeep + kDeep / 2;
            patch.zone->SetLoop(start, start + frames);
            patch.zone->SetPhaseAlign(isAligned);
            patch.Set({{"St", 200}, {"G", 1}});
            patch.Play(5000);
            const Sound sound = patch.Play(10000);
            EXPECT_GT(MediaPatch::Peak(sound), 0.3f) << frames << " frames, aligned " << isAligned;
            EXPECT_LT(MediaPatch::LargestStep(sound), 0.05f) << frames << " frames, aligned " << isAligned;
        }
    }
}

// From either side, also when the voice comes near in small steps.
TEST(Seams, OfShortLoopsThatAreEnteredAreInPhase) {
    for (const int32_t start : {40 * kPeriod + 35, 42 * kPeriod + 50}) {
        for (const float speed : {0.1f, 0.37f, 0.5f, 2.0f, -0.37f, -1.0f}) {
            AlignedGrains patch;
            patch.zone->SetLoop(start, start + 4 * kPeriod + 30);
            // The voice starts outside the loop and runs into it: 80 ms are frame 3528, before
            // both loops, and 120 ms are frame 5292, behind both. At speed 0.1 the 507 frames to
            // the nearer loop take about 5070 samples, so the entry falls into the part that is
            // measured.
            patch.Set({{"St", speed > 0 ? 80 : 120}, {"Sp", speed}, {"G", 1}});
            patch.Play(1000);
            EXPECT_LT(RoughestPlace(patch.Play(15000), kPeriod), 0.001f) << "loop at " << start << ", speed " << speed;
        }
    }
}

TEST(Seams, OfShortLoopsThatAreMovedAreSoft) {
    for (const bool movesStart : {true, false}) {
        AlignedGrains patch;
        patch.Set({{"LS", 50}, {"LL", 8}, {"G", 1}});
        patch.Play(5000);
        Sound sound;
        for (int i = 0; i < 40; ++i) {
            // Either the start creeps on by 0.7 with each block, or the length jumps between 50
            // and 8. The first block already differs from the length set above, as i = 0 gives 50.
            if (movesStart)
                patch.Set("LS", 50 + 0.7f * i);
            else
                patch.Set("LL", i % 2 ? 8 : 50);
            std::ranges::copy(patch.Play(1500), std::back_inserter(sound));
        }
        EXPECT_GT(MediaPatch::Peak(sound), 0.3f);
        EXPECT_LT(RoughestPlace(sound, kPeriod), 0.006f) << "moves start: " << movesStart;
    }
}

TEST(Seams, OfNewGatesAndEditedMapsAreFaded) {
    for (const Player& player : kPlayers) {
        LoopedSine patch(player);
        // The steady sound gives the yardstick for the edited one, since the players differ in
        // pitch and so in their own steps.
        const float step = MediaPatch::LargestStep(patch.Play(5000));
        // One sample from before the first edit, so that the step into the edit is measured too.
        Sound sound = patch.Play(1);
        for (int i = 0; i < 100; ++i) {
            if (player.type == ModuleType::kPitchFormer) patch.Set("G", 1);  // the others start with an attack
            // The gain changes by just 0.01, which makes an edit of the map but hardly a change of
            // level.
            patch.zone->SetGain(i % 2 ? 0 : 0.01f);
            // The edits follow each other after 1 to 50 samples, so that some may come while an
            // earlier one is still being faded. After every fourth the sound gets 300 samples.
            const Sound more = patch.Play(i % 4 ? 1 + i * 7 % 50 : 300);
            sound.insert(sound.end(), more.begin(), more.end());
        }
        EXPECT_LT(MediaPatch::LargestStep(sound), 1.2f * step) << player.type;
    }
}

// A sound that is replaced goes over into the new one; one that isn't goes on, whatever is edited beside it.
TEST(Seams, OfReplacedSoundsAreFaded) {
    for (int32_t type = ModuleType::kSampler; type <= ModuleType::kSampleLookup; ++type) {
        MediaPatch patch(type);
        TAudioFileMapEntry *zone = patch.AddSample(Wave(20 * kPeriod)), *other = patch.AddSample(Wave(kPeriod));
        // The other zone begins above the key that is played, so edits to it must leave the sound
        // alone.
        other->lowKey = 100;
        zone->SetLoop(0, 20 * kPeriod);
        zone->SetLoopOn(true);
        zone->map->RebuildGrid();
        zone->map->NotifyOwnerModule();
        patch.Set("A", 1);
        patch.Play(1000);
        // Each type is started in its own way. The lookup is put on frame 1000, a crest, and stays
        // there, so its output is level while the others play the sine.
        switch (type) {
            case ModuleType::kSampleLookup: patch.Set("Pos", 10 * kPeriod * 1000.0f / MediaPatch::kRate); break;
            case ModuleType::kBeatLoop: patch.Set({{"Rst", 1}, {"Clk", 1}}); break;
            case ModuleType::kGrainCloud: patch.Set({{"Len", 1000}, {"Dist", 2000}, {"Att", 0}, {"G", 1}}); break;
            default: patch.Set({{"P", 60}, {type <= ModuleType::kSamplerFM ? "Trig" : "G", 1}});
        }
        patch.Play(10 * kPeriod);
        const float peak = MediaPatch::Peak(patch.Play(kPeriod));
        EXPECT_GT(peak, 0.2f) << type;
        other->SetGain(1);
        EXPECT_NEAR(MediaPatch::Peak(patch.Play(kPeriod)), peak, 0.03f) << type;
        Sound sound = patch.Play(1);
        // The new wave is half a period later, so a crest becomes a trough. Without a fade the
        // sound could jump by as much as 1.
        zone->sample->TakeData(MediaPatch::ToBuffer(Wave(20 * kPeriod, kPeriod / 2)), TAudioFileBuf::kInDocument);
        const auto playOn = [&] {
            const Sound after = patch.Play(kPeriod);
            sound.insert(sound.end(), after.begin(), after.end());
        };
        playOn();
        zone->map->Clear();
        // Clear takes away the entry that zone pointed to, so the pointer gets the new one before
        // it is used again. This wave is shifted by a quarter of a period.
        zone = patch.AddSample(Wave(20 * kPeriod, kPeriod / 4));
        zone->SetLoop(0, 20 * kPeriod);
        zone->SetLoopOn(true);  // also after its key: the samplers begin anew
        playOn();
        // The sine's own steps reach 0.031, which leaves little room for a cut. The peak shows
        // that the old sound and the new one don't add up to more than one of them while they are
        // faded.
        EXPECT_LT(MediaPatch::LargestStep(sound), 0.04f) << type;
        EXPECT_LT(MediaPatch::Peak(sound), 0.51f) << type;
    }
}

// However it is played, and also when it has left its loop. In a sound that stays the same only the end can fall.
TEST(Seams, OfSoundsThatEndLoudAreNotHeard) {
    const auto test = [](int32_t type, int32_t quality, int32_t frames, int32_t way, bool loops) {
        MediaPatch patch(type);
        patch.module->SetInterpolation(quality);
        // The sample is 0.5 throughout and has no fade of its own, so a fall in the output comes
        // from the way the player ends it.
        TAudioFileMapEntry* zone = patch.AddSample(Sound(frames, 0.5f));
        zone->loopInRelease = false;
        zone->loopAlternate = way == kBackAndForth;
        zone->SetLoop(0, frames);
        zone->SetBackward(way == kBackwards);
        zone->SetLoopOn(loops);
        patch.Set("A", 1);
        patch.Play(1000);
        Sound sound;
        const auto play = [&](int32_t samples) { std::ranges::copy(patch.Play(samples), std::back_inserter(sound)); };
        if (type == ModuleType::kSampleLookup) {
            for (int32_t i = 0; i < 2 * frames; ++i) {
                // The position moves by 0.7 frames a sample. Forwards it gets to 1.4 times the
                // length and so leaves the sample at its end; the other way it comes down from 0.7
                // times the length and leaves at the beginning.
                patch.Set("Pos", (way == kBackwards ? frames - i : i) * 700.0f / MediaPatch::kRate);
                play(1);
            }
        } else {
            const char* const gate = type <= ModuleType::kSamplerFM  ? "Trig"
                                     : type == ModuleType::kBeatLoop ? "Clk"
                                                                     : "G";
            patch.Set({{"P", 55}, {gate, 1}});
            // At pitch 55 a sampler moves by about 0.75 frames a sample, so this is long enough to
            // pass the end of a sample without a loop. With one the voice goes on until the gate
            // is 0; as loopInRelease is off, it then leaves the loop and ends in the second
            // stretch.
            play(2 * frames + 60);
            patch.Set(gate, 0);
            play(2 * frames + 60);
        }
        float fall = 0;
        for (size_t i = 1; i < sound.size(); ++i) fall = std::max(fall, sound[i - 1] - sound[i]);
        const bool overshoots = quality == 2 && way == kBackwards && !loops;  // the curve, where the sound begins
        SCOPED_TRACE(testing::Message() << type << ", quality " << quality << ", " << frames << " frames, way " << way
                                        << ", loops " << loops);
        EXPECT_GT(MediaPatch::Peak(sound), 0.15f);
        // At 0.002 a sample the fall from 0.5 to silence takes at least 250 samples.
        EXPECT_LT(fall, overshoots ? 0.04f : 0.002f);
    };
    for (int32_t type = ModuleType::kSampler; type <= ModuleType::kSampleLookup; ++type)
        for (int32_t quality = 0; quality < 3; ++quality)
            for (const int32_t frames : {2, 5, 100, 101, 102})
                for (int32_t way = kForwards; way <= kBackAndForth; ++way)
                    for (const bool loops : {false, true}) test(type, quality, frames, way, loops);
}

TEST(Seams, OfOscillatorsKeepTheirPitchWhileTheMapIsEdited) {
    for (const Player& player : kPlayers) {
        // The players of grains have no part in this, and the type order puts them behind
        // kSamplerLoop.
        if (player.type > ModuleType::kSamplerLoop) continue;
        LoopedSine patch(player, 2, kAsOscillator);
        patch.zone->SetGain(1);
        // Listens to just the first 100 samples after the edit, where a voice that began again
        // with another period would spoil the sine.
        EXPECT_LT(RoughestPlace(patch.Play(kPeriod), patch.period), 1e-5f) << player.type;
    }
}

// Grains that read the memory of a delay come to its newest or its oldest frame, where they can't read on.
TEST(Seams, OfDelayedGrainsThatCantReadOnAreSoft) {
    using Settings = std::initializer_list<std::pair<std::string, float>>;
    // Each case plays 50000 samples with the first settings, so that the memory has filled with
    // sound, and then changes to the later ones. An empty list changes nothing and just lets the
    // grains go on.
    const struct {
        int32_t type;
        Settings atFirst, later;
    } grains[] = {
        {ModuleType::kGrainDelay, {{"P", 10}, {"Gr", 5}, {"Sm", 0.9f}}, {{"Gr", 70}}},
        {ModuleType::kCloudDelay, {{"P", 7}, {"Dly", 10}, {"Len", 60}, {"Dist", 60}}, {}},
        {ModuleType::kCloudDelay, {{"P", 0.3f}, {"Dly", 0.5f}, {"Len", 60}, {"Dist", 60}}, {}},
        {ModuleType::kCloudDelay, {{"P", 0.03f}, {"Len", 60}, {"Dist", 60}}, {}},  // begins at the newest frame
        {ModuleType::kCloudDelay, {{"P", -5}, {"Dly", 10}, {"Len", 60}, {"Dist", 60}}, {{"Frz", 1}}},
        {ModuleType::kCloudDelay, {{"P", -5}, {"Len", 60}, {"Dist", 60}}, {{"Frz", 1}}},
        {ModuleType::kCloudDelay, {{"P", -5}, {"Dly", 990}, {"Len", 60}, {"Dist", 60}}, {}},
        {ModuleType::kCloudDelay, {{"Len", 200}, {"Dist", 200}}, {{"Frz", 1}}},
        {ModuleType::kCloudDelay, {{"Dly", 50}, {"Frz", 1}}, {{"Frz", 0}}},  // over the end of what was frozen
        {ModuleType::kCloudDelay, {{"P", -5}, {"Len", 59.2f}, {"Dist", 59.2f}, {"Frz", 1}}, {{"Frz", 0}}},
    };
    for (const auto& grain : grains) {
        for (const int32_t quality : {1, 2}) {
            MediaPatch patch(grain.type);
            patch.module->SetInterpolation(quality);
            patch.Wire(patch.Sine(45.07f, 0.5f), "In");  // its oldest and newest frames differ
            patch.Set(grain.atFirst);
            patch.Play(50000);
            // The sample before the change, so that the step into it counts as well.
            Sound sound = patch.Play(1);
            patch.Set(grain.later);
            std::ranges::copy(patch.Play(10000), std::back_inserter(sound));
            // The difference of the pointers is the number of the case in the table.
            EXPECT_GT(MediaPatch::Peak(sound), 0.1f) << &grain - grains << ", quality " << quality;
            EXPECT_LT(MediaPatch::LargestStep(sound), 0.025f) << &grain - grains << ", quality " << quality;
        }
    }
}

// Long grains that have come to the end of what was frozen, or gone on to its oldest sound.
TEST(Seams, OfACloudThatIsLetGoOfAreNoHoles) {
    const struct { float pitch, delay; } grains[] = {{0, 0}, {0, 50}, {2, 100}, {-5, 0}, {-12, 5}};
    for (const auto& [pitch, delay] : grains) {
        MediaPatch patch(ModuleType::kCloudDelay);
        patch.module->SetInterpolation(1);
        patch.Wire(patch.Sine(57, 0.5f), "In");
        // The grains are 400 ms long, which is 17640 samples, and so the 18000 samples below
        // outlast one of them.
        patch.Set({{"P", pitch}, {"Dly", delay}, {"Len", 400}, {"Dist", 400}});
        patch.Play(60000);
        patch.Set("Frz", 1);
        patch.Play(18000);  // the next grain has begun
        patch.Set("Frz", 0);
        // The peak is taken for each 500 samples on their own, as a hole would not show in the
        // peak of the whole stretch.
        for (int i = 0; i < 13; ++i)
            EXPECT_GT(MediaPatch::Peak(patch.Play(500)), 0.15f) << pitch << ", " << delay << ", part " << i;
    }
}

// From the last beat to the first, at the clock's end, and where a reset cuts off what sounds.
TEST(Seams, OfBeatsCantBeHeard) {
    constexpr int32_t kTick = 800;
    for (int32_t quality = 0; quality < 3; ++quality) {
        MediaPatch patch(ModuleType::kBeatLoop);
        patch.module->SetInterpolation(quality);
        // The sample has 16 beats of 6 ticks, and a tick of 800 samples plays it at the speed at
        // which it was recorded. It holds 768 whole periods, so the sine also goes on from the
        // last beat to the first.
        patch.AddSample(Wave(16 * 6 * kTick, kPeriod / 4));  // from 0
        patch.Set("Rst", 0);
        Sound sound;
        const auto play = [&](int32_t frames) {
            const Sound more = patch.Play(frames);
            sound.insert(sound.end(), more.begin(), more.end());
        };
        const auto playTicks = [&](int32_t ticks) {
            for (int i = 0; i < ticks; ++i) {
                patch.Set("Clk", 1);
                play(kTick);
            }
        };
        // Twice through the sample, so that the way from the last beat to the first is heard.
        playTicks(2 * 16 * 6);
        EXPECT_LT(RoughestPlace(sound, kPeriod), 0.01f) << quality;
        play(kPeriod / 4);  // to a crest
        patch.Set("Rst", 1);
        playTicks(10);
        // No tick comes in these 3200 samples. The player has to notice that the clock has stopped
        // and fade out, and the last check finds it quiet.
        play(4 * kTick);
        EXPECT_LT(MediaPatch::LargestStep(sound), 0.05f) << quality;
        EXPECT_LT(MediaPatch::Peak(patch.Play(2000)), 0.1f);
    }
}

// As a song does that sets its loop right with every bar.
TEST(Seams, OfAResetToTheBeatThatComesAnywayCantBeHeard) {
    constexpr int32_t kTick = 800, kTicksPerBar = 16 * 6;
    MediaPatch patch(ModuleType::kBeatLoop);
    patch.AddSample(Wave(kTicksPerBar * kTick));
    patch.Set({{"P", 60}, {"St", 0}});
    Sound sound;
    for (int i = 0; i < 3 * kTicksPerBar; ++i) {
        // At ticks 96 and 192 the player would go to the first beat by itself, and the reset sends
        // it to the same place. It has to come before the tick that starts the bar.
        if (i % kTicksPerBar == 0) patch.Set("Rst", 1);
        patch.Set("Clk", 1);
        const Sound more = patch.Play(kTick);
        // The first tick is left out, since the sample begins on a crest and the sound has to rise
        // to it from silence.
        if (i) sound.insert(sound.end(), more.begin(), more.end());
    }
    EXPECT_GT(MediaPatch::Peak(sound), 0.3f);
    EXPECT_LT(MediaPatch::LargestStep(sound), 0.05f);
}

// What leads to a loop's first beat is its last one.
TEST(Seams, OfLoopedBeatsLetNothingThroughFromBesideTheLoop) {
    constexpr int32_t kTick = 800, kBeat = 6 * kTick;
    const struct { int32_t start, length; } loops[] = {{0, 8}, {4, 1}, {5, 3}, {12, 4}};
    for (const auto& loop : loops) {
        // At 600 samples a tick the clock is faster than the recording, and of the 4800 frames of
        // a beat just 3600 fit in. Both are whole numbers of periods, so the sine can stay
        // unbroken at either speed if the beats are joined in place.
        for (const int32_t tick : {kTick, kTick * 3 / 4}) {
            MediaPatch patch(ModuleType::kBeatLoop);
            patch.module->SetInterpolation(1);
            const int32_t first = loop.start * kBeat, end = first + loop.length * kBeat;
            Sound sample = Wave(16 * kBeat, kPeriod / 4);
            std::fill_n(sample.begin(), first, 9.0f);
            std::fill(sample.begin() + end, sample.end(), 9.0f);
            patch.AddSample(sample);
            patch.Set({{"St", loop.start}, {"LS", loop.start}, {"LL", loop.length}, {"Rst", 1}});
            Sound sound;
            // 20 beats, so that even the loop of 8 comes round twice.
            for (int i = 0; i < 20 * 6; ++i) {
                patch.Set("Clk", 1);
                const Sound more = patch.Play(tick);
                sound.insert(sound.end(), more.begin(), more.end());
            }
            EXPECT_GT(MediaPatch::Peak(sound), 0.3f);
            EXPECT_LT(RoughestPlace(sound, kPeriod), 0.01f) << loop.start << ", " << loop.length << ", tick " << tick;
        }
    }
}

}  // namespace
