/*
 * Checks the table of markers that TAudioAnalysis derives from a sample, in which entries a fixed
 * hop apart point to the starts of periods and the last one to the sample's end. Create builds it,
 * FindMarker and SnapGrain look positions up in it, and Write and Read carry it through a stream.
 */
#include "media/samples/TAudioAnalysis.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "media/samples/TAudioBuf.h"
#include "tools/MemoryFile.h"

namespace {

std::unique_ptr<TAudioAnalysis> Analyse(int32_t frames, int32_t rate, int32_t period = 0) {
    TAudioBuf samples(true, false, 32, 1, rate, frames, 0);
    // Period 0 means silence, and testing it also keeps the loop from standing still.
    for (int i = 0; period && i < frames; i += period) samples.SetSample(i, 1, 0);
    return TAudioAnalysis::Create(samples);
}

TEST(TAudioAnalysis, MarksEveryPeriod) {
    const auto analysis = Analyse(44100, 44100, 300);
    EXPECT_EQ(analysis->GetHopFrames(), 220);
    EXPECT_EQ(analysis->GetLength(), 202);
    EXPECT_EQ(analysis->GetMarkers().front(), 0);
    EXPECT_EQ(analysis->GetMarkers().back(), 44100);
    for (int i = 0; i < 190; ++i) EXPECT_EQ(analysis->GetMarkers()[i] % 300, 0) << i;
}

// Grains reach the end of a loop in its phase.
TEST(TAudioAnalysis, MarksAWaveUpToItsEnd) {
    constexpr int kPeriod = 100;
    for (const int periods : {7, 20, 441}) {
        TAudioBuf samples(true, false, 32, 1, 44100, periods * kPeriod, 0);
        for (int i = 0; i < samples.length; ++i) {
            const float turn = 2 * std::numbers::pi_v<float> * (i % kPeriod) / kPeriod;
            // The wave is 2 where a period starts and peaks at about 2.78 seven frames later, so
            // markers drawn to the peak would fail.
            samples.SetSample(i, 2 * std::cos(turn) + std::sin(3 * turn), 0);
        }
        const auto analysis = TAudioAnalysis::Create(samples);
        for (const int32_t marker : analysis->GetMarkers()) EXPECT_EQ(marker % kPeriod, 0);
    }
}

TEST(TAudioAnalysis, HasATableForAnyLengthAndRate) {
    const struct {
        // The hop is rate / 200 rounded down but at least 1, and the table has frames / hop + 2
        // entries: 1000 frames at 48000 give a hop of 240 and 4 + 2 = 6 entries.
        int frames, rate, hop, entries;
    } cases[] = {{44000, 44100, 220, 202}, {100, 44100, 220, 2}, {1000, 48000, 240, 6}, {50, 100, 1, 52}, {1, 1, 1, 3}};
    for (const auto& c : cases) {
        const auto analysis = Analyse(c.frames, c.rate);
        EXPECT_EQ(analysis->GetHopFrames(), c.hop);
        EXPECT_EQ(analysis->GetLength(), c.entries);
        EXPECT_EQ(analysis->GetMarkers().front(), 0);
        EXPECT_EQ(analysis->GetMarkers().back(), c.frames);
    }
    const auto analysis = Analyse(44000, 44100);
    const auto& markers = analysis->GetMarkers();
    // 200 hops of 220 end exactly at frame 44000, so the extra entry repeats it.
    EXPECT_EQ(std::vector<int32_t>(markers.end() - 2, markers.end()), (std::vector{44000, 44000}));
}

TEST(TAudioAnalysis, SnapsGrainsToMarkers) {
    const auto analysis = Analyse(44100, 44100, 300);
    // Positions outside the sample are clamped, and 1000 / 220 rounds down to entry 4. FindMarker
    // also moves the position it is given.
    for (const auto& [from, to, entry] :
         {std::tuple{-5, 0, 0}, {0, 0, 0}, {50000, 44100, 201}, {1000, analysis->GetMarkers()[4], 4}}) {
        int32_t position = from;
        EXPECT_EQ(analysis->FindMarker(position), entry);
        EXPECT_EQ(position, to);
    }
    int32_t start = 1000;
    float length = 3;
    analysis->SnapGrain(start, length);
    EXPECT_EQ(length, 300) << "up to the next marker";
    // Behind the last marker there is no next one, so whatever length comes in, NaN included,
    // becomes 5.
    for (const float odd : {0.0f, -1e30f, 1e30f, std::nanf("")}) {
        start = 44100;
        length = odd;
        analysis->SnapGrain(start, length);
        EXPECT_EQ(length, 5);
    }
}

TEST(TAudioAnalysis, IsReadOnlyForItsSample) {
    const auto analysis = Analyse(44100, 44100, 300);
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 100, 1.0f);
    analysis->Write(file);
    const auto read = [&](int32_t frames, int32_t rate) {
        file.Seek(0);
        return TAudioAnalysis::Read(file, frames, rate);
    };
    ASSERT_TRUE(read(44100, 44100));
    EXPECT_EQ(read(44100, 44100)->GetMarkers(), analysis->GetMarkers());
    EXPECT_FALSE(read(44101, 44100));
    EXPECT_FALSE(read(44100, 48000));
    file.Seek(24);
    file.WriteInt32(7'000'000);
    EXPECT_FALSE(read(44100, 44100));
}

}  // namespace
