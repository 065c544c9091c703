/*
 * Plays known frames through the sampler kernels and tells from the output which frame was read.
 * SamplerBench steps a single module and fills its map by hand, while the later tests let
 * MediaPatch play a whole patch. The frames hold their own number or a value that differs clearly
 * from their neighbours. The sample, its keys and its loop are set up before a trigger or gate
 * starts the voice that is checked.
 */
#include <cmath>

#include "SoundBench.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "model/graph/TypeData.h"
#include "support/sound/MediaPatch.h"

// A sampler whose map has one sample for all keys: the numbers 1, 2, 3 ... as frames. At pitch 60 it plays as recorded.
struct SamplerBench : SoundBench {
    explicit SamplerBench(int32_t type, int32_t frames = 100) : SoundBench(type, 1) {
        CreateTypeData(Module());
        Module().mOptionBits = 1;  // straight lines between the frames
        TAudioFileMap& map = *Module().mpSampleMap;
        auto zone = std::make_unique<TAudioFileMapEntry>(&map);
        ZA::GP::FileName name;
        name.SetPath("C:\\numbers.wav");
        zone->sample = TAudioFileBuf::GetOrCreate(zone.get(), name, Module().mpEnsemble);
        auto samples = std::make_unique<TAudioBuf>(true, false, 32, 1, 44100, frames, 4);
        for (int i = 0; i < frames; ++i) samples->SetSample(i, static_cast<float>(i + 1), 0);
        zone->sample->TakeData(std::move(samples), TAudioFileBuf::kInDocument);
        // The map takes over the zone here, and entry is the way to reach it from now on. Its keys
        // are widened before RebuildGrid, so that the grid is made from the full range.
        entry = map.AddEntry(std::move(zone));
        entry->highKey = 127;
        entry->Refresh();
        map.RebuildGrid();
        if (type != ModuleType::kSampleLookup) Set("P", 60.001f);  // hardly faster, so that no frame counts twice
        Set("A", 1);
    }
    std::vector<float> Play(int count, const char* output) {
        std::vector<float> out;
        for (int i = 0; i < count; ++i) {
            Step();
            // At pitch 60.001 the reading position runs ahead by about 0.00006 frames a sample.
            // Rounding to hundredths takes that out again, so results can be compared exactly.
            out.push_back(std::round(Out(output) * 100) / 100);
        }
        return out;
    }
    TAudioFileMapEntry* entry;
};

TEST(Sampler, PlaysToTheEndAndStops) {
    SamplerBench bench(ModuleType::kSampler, 5);
    EXPECT_EQ(bench.Play(1, "Out")[0], 0);
    bench.Set("Trig", 1);
    EXPECT_EQ(bench.Play(5, "Out"), (std::vector<float>{1, 2, 3, 4, 5}));
    EXPECT_LT(bench.Play(5000, "Out").back(), 0.01f);  // without a click
    bench.entry->SetBackward(true);
    // Another 1 is a new event and starts the sample again, without a 0 in between.
    bench.Set("Trig", 1);
    EXPECT_EQ(bench.Play(3, "Out"), (std::vector<float>{5, 4, 3}));
}

TEST(Sampler, LoopsWhileTheGateIsOpen) {
    SamplerBench bench(ModuleType::kSamplerLoop, 20);
    bench.entry->loopOn = true;
    bench.entry->loopInRelease = false;
    bench.entry->loopStart = 2;
    // The end lies behind the last frame of the loop: frames 2, 3 and 4 are played, which hold 3,
    // 4 and 5.
    bench.entry->loopEnd = 5;
    bench.Set("G", 1);
    // The length of the sample in milliseconds, sent with the gate before a step is made: 20 /
    // 44.1 = 0.453515.
    EXPECT_EQ(bench.TakeEventsSent(), "0:0.453515 ");
    EXPECT_EQ(bench.Play(9, "L"), (std::vector<float>{1, 2, 3, 4, 5, 3, 4, 5, 3}));
    bench.Set("G", 0);
    EXPECT_EQ(bench.Play(4, "R"), (std::vector<float>{4, 5, 6, 7}));
    bench.Play(6000, "L");  // to the end and until it is silent
    bench.entry->loopAlternate = true;
    bench.Set("Sel", 10);  // another key, the same sample with its new loop
    bench.Set("G", 1);
    // The frames where the loop turns are heard once a turn, so 5, 4, 3, 4 comes round after 4
    // samples and not after 6.
    EXPECT_EQ(bench.Play(10, "L"), (std::vector<float>{1, 2, 3, 4, 5, 4, 3, 4, 5, 4}));
}

TEST(Sampler, PlaysFrameByFrameAtItsRootKey) {
    // From frame to frame this falls by 153 / 1009 or rises by 856 / 1009. Frame 89999 holds 0.976
    // and its neighbours 0.128 and 0.825, so a voice that has drifted by one frame after 90000
    // samples misses the limit of 0.02 by far.
    const MediaPatch::Sound noise = MediaPatch::Make(100000, [](int32_t i) { return i * 7919 % 1009 / 1009.0; });
    for (int32_t type = ModuleType::kSampler; type <= ModuleType::kSamplerLoop; ++type) {
        for (const int32_t key : {0, 60, 61, 127}) {
            MediaPatch patch(type);
            patch.module->SetInterpolation(1);
            patch.AddSample(noise)->SetRootKey(key);
            patch.Set({{"A", 1}, {"P", key}, {type == ModuleType::kSamplerLoop ? "G" : "Trig", 1}});
            EXPECT_NEAR(patch.Play(90000).back(), noise[89999], 0.02f) << type << ", key " << key;
        }
    }
}

TEST(Sampler, HearsItselfASampleLater) {
    MediaPatch patch(ModuleType::kSamplerFM);
    patch.module->SetInterpolation(1);
    patch.AddSample({1, 2, 3, 4, 5, 6, 7, 8})->SetRootKey(69);
    TSModul* const way = patch.doc.Add(ModuleType::kSwitch);
    patch.doc.Wire(patch.module, 0, way, 0);
    patch.doc.Wire(way, 0, patch.module, patch.Input("F"));
    way->SetControlPosition(1, true, false);
    constexpr float kHertz = 440;
    patch.Set({{"P", 69}, {"A", kHertz}, {"Trig", 1}});
    const MediaPatch::Sound sound = patch.Play(3);
    // The level of 440 makes a frame's number count as that many times 440 Hz at F. Sample 0 reads
    // frame 0, which holds 1, and sample 1 reads frame 1, which holds 2. By then F has the 1 of
    // sample 0, so the voice moves on by 1 + 1 frames to frame 3, which holds 4.
    for (int32_t i = 0; i < 3; ++i) EXPECT_NEAR(sound[i] / kHertz, 1 << i, 0.01f) << i;
}

TEST(Sampler, LookupTakesTheZoneOfVelocity1AndTellsItsLengthAtTheStart) {
    MediaPatch patch(ModuleType::kSampleLookup);
    patch.AddSample(MediaPatch::Make(441, [](int32_t i) { return i / 1000.0; }))->lowVelocity = 1;
    patch.module->mpSampleMap->RebuildGrid();
    patch.module->mpSampleMap->NotifyOwnerModule();
    patch.Set({{"A", 1}, {"Pos", 1}});
    // 1 ms is frame 44.1, and a straight line between 0.044 and 0.045 gives 0.0441.
    EXPECT_NEAR(patch.Play(2)[1], 0.0441, 1e-6);
    EXPECT_EQ(patch.module->GetPlayPosition(), 44);

    TSModul* product = patch.doc.Add(ModuleType::kMultiply);
    patch.doc.Wire(patch.module, patch.Output("Len"), product, 0);
    patch.doc.Wire(patch.Constant(0.01f), 0, product, 1);
    patch.doc.Wire(product, 0, patch.out, 1);
    EXPECT_FLOAT_EQ(patch.doc.Play(2, 1)[1], 0.1f);
}
