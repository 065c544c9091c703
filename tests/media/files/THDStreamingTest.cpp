/*
 * Plays and records real files in a temporary folder and compares what comes back frame by frame.
 * The sounds are built so that a value tells its frame, which makes a lost or displaced frame show
 * at once. Playback goes from Ramp through StartPlayback to Play, recording from StartRecording
 * through WriteClipped to StopRecording and back through a reader. With false as its last argument
 * StartPlayback leaves its command waiting until RunCommands is called.
 */
#include "media/files/THDStreaming.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>

#include "media/files/TAudioFile.h"
#include "model/records/CtrlViewData.h"
#include "platform/Files.h"
#include "support/FullDisk.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"

namespace {

struct DiskStream : testing::Test {
    DiskStream() { RegisterStandardFileKinds(); }

    // Each frame tells its number.
    ZA::GP::FileName Ramp(int32_t frames) const {
        TAudioBuf samples(true, false, 32, 1, 44100, frames, 0);
        // The ramp restarts after 31999 and so stays below full scale. Frame 100 is written as
        // 100/32767 and comes back as 100/32768, which Play scales to 100.
        for (int i = 0; i < frames; ++i) samples.SetSample(i, static_cast<float>(i % 32000) / 32767, 0);
        const ZA::GP::FileName name(folder.Path("ramp.wav"));
        TAudioFile::Save(name, samples);
        return name;
    }
    // The frames heard from here on, up to the end or a number of them.
    std::vector<float> Play(double step, int32_t count) {
        std::vector<float> heard;
        float value;
        double position = 0;
        // The count ends a loop that would never run out, and a false from the stream ends a plain
        // file. value is used only after a successful read, so it needs no start value.
        while (count-- && stream.ReadInterpolated(value, position, 0)) {
            heard.push_back(value * 32768);
            position += step;
        }
        return heard;
    }

    TestFolder folder;
    // Declared after the folder and so destroyed before it, while the files it may still hold
    // exist.
    THDStreaming stream;
};

TEST_F(DiskStream, PlaysShortAndLongFilesToTheirLastFrame) {
    for (const int frames : {500, 4096, 300'000}) {
        // The last ramp must be let go before Ramp writes over the same file name.
        stream.CloseJob(true);
        stream.StartPlayback(Ramp(frames), 2, false, true);
        ASSERT_EQ(stream.GetLengthFrames(), frames);
        for (int round = 0; round < 2; ++round) {
            // 400,000 exceeds the longest file, so the size tells where the stream itself stopped.
            // The second round starts at 0 again after the end was reached.
            const auto heard = Play(1, 400'000);
            ASSERT_EQ(heard.size(), static_cast<size_t>(frames));
            for (int i = 0; i < frames; ++i) ASSERT_NEAR(heard[i], i % 32000, 0.01) << frames;
        }
    }
}

TEST_F(DiskStream, PlaysAtAnyRateAndLoops) {
    stream.StartPlayback(Ramp(5000), 2, false, true);
    const auto slow = Play(0.25, 4000);
    for (int i = 0; i < 4000; ++i) ASSERT_NEAR(slow[i], i * 0.25, 0.01);
    stream.SetLoop(true);
    const auto looped = Play(1, 12'000);
    ASSERT_EQ(looped.size(), 12'000u);
    // The last 128 frames of each pass are blended into the start. Spread over them, the fall from
    // 4999 to 0 is about 39 a frame, hence the limit of 70 below.
    for (int i = 0; i < 12'000; ++i) ASSERT_NEAR(looped[i], i % 5000, i % 5000 < 4872 ? 0.01 : 5000) << i;
    for (int i = 1; i < 12'000; ++i) ASSERT_LT(looped[i - 1] - looped[i], 70) << "leads over to the start " << i;
}

TEST_F(DiskStream, RecordsEveryFrame) {
    const ZA::GP::FileName name(folder.Path("take.wav"));
    std::vector<float> left(40'000, 0.5f), right(40'000, -7.0f);
    // NaN has to be stored as 0, and the -7 on the right as -1.
    left[0] = std::numeric_limits<float>::quiet_NaN();
    for (const int frames : {100, 40'000}) {  // shorter and longer than what is held back
        stream.StartRecording(name, 16, 2, 44100, true);
        for (int at = 0; at < frames; at += 100) stream.WriteClipped(100, left.data(), right.data(), at);
        stream.StopRecording(true);
        const auto file = TAudioFile::OpenForRead(name);
        EXPECT_EQ(file->frameCount, frames);
        TAudioBuf take(true, false, 32, 2, 44100, frames, 0);
        file->LoadInto(take);
        EXPECT_EQ(take.GetSample(0, 0), 0);
        EXPECT_NEAR(take.GetSample(frames - 1, 0), 0.5f, 1e-4);
        EXPECT_NEAR(take.GetSample(frames - 1, 1), -1, 1e-4);
        // Differs from the recording's name only in case. The recording without frames after the
        // loop must leave it alone.
        folder.Write("Take.wav", "another's");
    }
    stream.StartRecording(name, 16, 2, 44100, true);
    stream.StopRecording(true);
    EXPECT_EQ(folder.Read("Take.wav"), "another's");
}

// Before the file's header is written, and behind it.
TEST_F(DiskStream, AFullDiskLeavesNoEmptyFile) {
    for (const int32_t room : {10, 113}) {
        const MessageBoxes boxes;
        const ZA::GP::FileName name(folder.Path("take.wav"));
        const FullDisk disk(room);
        stream.StartRecording(name, 16, 2, 44100, true);
        stream.StopRecording(true);
        ASSERT_EQ(boxes.shown.size(), 1u) << room;
        EXPECT_NE(boxes.LastText().find("Not enough space"), std::string::npos) << boxes.LastText();
        EXPECT_FALSE(name.Exists());
    }
}

TEST_F(DiskStream, GivesSilenceWhileCommandsWait) {
    const ZA::GP::FileName name = Ramp(500);
    stream.StartPlayback(name, 2, false, false);
    EXPECT_TRUE(stream.IsCommandPending());
    float value = 1;
    double position = 0;
    EXPECT_FALSE(stream.ReadInterpolated(value, position, 0));
    stream.RunCommands();
    position = 100;
    EXPECT_TRUE(stream.ReadInterpolated(value, position, 0));
    EXPECT_NEAR(value * 32768, 100, 0.01);
    stream.CloseJob(false);
    position = 100;
    // A waiting close gives true and silence, whereas the waiting start above gave false.
    EXPECT_TRUE(stream.ReadInterpolated(value, position, 0));
    EXPECT_EQ(value, 0);
}

// Another thread than the GUI's never waits for the disk: it finds what the job's thread has read or will write.
using DiskStreamThreads = DiskStream;
TEST_F(DiskStreamThreads, RecordsAndPlaysMoreThanLiesInMemory) {
    constexpr int32_t kFrames = 1'500'000;
    const ZA::GP::FileName name(folder.Path("take.wav"));
    ASSERT_TRUE(IsGuiThread());
    stream.StartRecording(name, 16, 2, 44100, true);
    std::thread([&] {
        for (int32_t at = 0; at < kFrames; at += 100) {
            float left[100], right[100] = {};
            // The values run from 1 to 30000 and leave out 0, so that a 0 heard later means data
            // that are not read yet.
            for (int i = 0; i < 100; ++i) left[i] = static_cast<float>((at + i) % 30000 + 1) / 32767;
            stream.WriteClipped(100, left, right, 0);
            // Halfway, 750,100 frames of 4 bytes have been handed over, 3,000,400 bytes. Waiting
            // for 2,900,000 of them shows that another thread writes while the recording goes on.
            while (at == kFrames / 2 && std::filesystem::file_size(platform::ToNative(name.GetPath())) < 2'900'000)
                std::this_thread::yield();
        }
    }).join();
    stream.StopRecording(true);
    stream.StartPlayback(name, 2, false, true);
    ASSERT_EQ(stream.GetLengthFrames(), kFrames);
    std::thread([&] {
        float value;
        for (double position = 0; stream.ReadInterpolated(value, position, 0);) {
            // position stays, so the same frame is asked for again until it is there.
            if (value == 0) continue;  // this thread is faster than any sound card
            ASSERT_NEAR(value * 32768, std::fmod(position, 30000) + 1, 1.01) << position;
            position += 7;
        }
    }).join();
}

}  // namespace
