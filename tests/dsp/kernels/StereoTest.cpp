/*
 * Runs each module type with an "R" output, except the stereo tape, through the audio engine and
 * compares its two channels sample by sample. Types with a sample map play a stereo sound whose
 * channels differ in sign and level, the others get a sine that is panned. Either way a mixed-up
 * channel breaks a fixed relation between left and right.
 */
#include <gtest/gtest.h>

#include "engine/AudioEngine.h"
#include "support/sound/MediaPatch.h"

// A sound has its second channel turned over and twice as loud; what is panned lies on the right.
TEST(Stereo, EveryTypeKeepsItsChannelsApart) {
    constexpr int32_t kFrames = 44100, kBlock = 64;
    const auto has = [](const auto& ports, const std::string& label) {
        return std::ranges::any_of(ports, [&](const auto& port) { return port.mLabel == label; });
    };
    int32_t seen = 0;
    for (int32_t type = 0; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* const model = GetModuleDescriptor(type);
        if (!model || !has(model->mOutPorts, "R") || type == ModuleType::kStereoTape) continue;  // that one records
        SCOPED_TRACE(model->mName);
        ++seen;

        MediaPatch patch(type);
        patch.doc.Wire(patch.module, patch.Output("L"), patch.out, 0);
        patch.doc.Wire(patch.module, patch.Output("R"), patch.out, 1);
        const bool plays = patch.module->mpSampleMap;
        if (plays) {
            const MediaPatch::Sound tone = MediaPatch::Tone(220.5, kFrames);
            auto sound = std::make_unique<TAudioBuf>(true, false, 32, 2, MediaPatch::kRate, kFrames, 4);
            for (int32_t i = 0; i < kFrames; ++i) {
                // Left is half the tone and right the whole tone turned over, so left must be
                // -right / 2: a tone of 0.8 gives 0.4 and -0.8.
                sound->SetSample(i, tone[i] / 2, 0);
                sound->SetSample(i, -tone[i], 1);
            }
            patch.AddSample(tone)->sample->TakeData(std::move(sound), TAudioFileBuf::kInDocument);
        } else {
            patch.Wire(patch.Sine(69, 0.5f), "In");
        }
        const std::pair<const char*, float> settings[] = {{"A", 1},     {"P", plays ? 60 : 0}, {"Pan", plays ? 0 : 1},
                                                          {"G", 1},     {"Len", 30},           {"Gr", 20},
                                                          {"Dist", 20}, {"Dly", 10},           {"LL", 16},
                                                          {"Pos", 10}};
        // No type needs to have all of these inputs, so the missing ones are passed over.
        for (const auto& [label, value] : settings)
            if (has(model->mInPorts, label)) patch.Set(label, value);

        float loudest = 0;
        for (int32_t i = 0; i < 100; ++i) {
            // Clocked types get a new trigger every 12 blocks, which is 768 frames.
            if (i % 12 == 0 && has(model->mInPorts, "Clk")) patch.Set("Clk", 1);
            float left[kBlock], right[kBlock], *outputs[] = {left, right};
            patch.doc.ensemble.mAudioEngine->ProcessBlock(nullptr, outputs, 0, 2, kBlock);
            for (int32_t k = 0; k < kBlock; ++k) {
                ASSERT_NEAR(left[k], plays ? -right[k] / 2 : 0, 1e-5);
                loudest = std::max(loudest, std::fabs(right[k]));
            }
        }
        // Silence on both sides would pass the comparison above.
        EXPECT_GT(loudest, 0.1f);
    }
    // A type that gains or loses its "R" output changes this number.
    EXPECT_EQ(seen, 10);
}
