/*
 * Drives MmeDevice with a simulated card, from properties and block lengths to unplugging and
 * ports. BlockPlayer fills the blocks the device asks for, and card.Play makes the card consume
 * them and collects the result in card.played. Tests that need sound acquire the device, set the
 * lengths, prime it, play, and stop it before they read what was played.
 */
#include "ab/drivers/MmeDevice.h"

#include <gmock/gmock.h>

#include <cstring>
#include <thread>

#include "ab/drivers/DeviceTesting.h"
#include "support/MessageBoxes.h"
#include "support/TestWaves.h"

namespace {

using testing::ElementsAre;

// Plays its input, and a ramp that tells the blocks apart on the second channel.
struct BlockPlayer {
    static int32_t OnBlock(DeviceBlock* block, int32_t, void* player, void*) {
        auto& self = *static_cast<BlockPlayer*>(player);
        self.blocks++;
        for (int32_t i = 0; i < block->frameCount; i++) {
            // Without an input the value lies beyond full scale, which lets a test see the
            // limiting.
            block->output.buffers[0][i] = block->input.channelCount ? block->input.buffers[0][i] : 2.0f;
            block->output.buffers[1][i] = static_cast<float>(self.blocks) / 100;
        }
        return 0;
    }
    std::atomic<int32_t> blocks = 0;
};

class MmeDeviceThreads : public testing::Test {
protected:
    MmeDeviceThreads() {
        device.mBlockCallback = BlockPlayer::OnBlock;
        device.mpUserA = &player;
        device.SetNotifier(&notifier);
    }

    TestWaves card;
    BlockPlayer player;
    Notifier notifier;
    // Declared last and so destroyed first, while the card, player and notifier it points to still
    // exist.
    MmeDevice device{0, "Card"};
};

TEST_F(MmeDeviceThreads, LengthsFollowTheRate) {
    EXPECT_EQ(device.Prime(true), kDevErrNotAvailable);
    int32_t size = 4, latency = 0;
    EXPECT_EQ(device.GetProperty("Latency", &latency, size), kDevErrNotAvailable);
    // Names of properties are compared with case, so this one is unknown rather than unavailable.
    EXPECT_EQ(device.GetProperty("latency", &latency, size), kDevErrUnknownProperty);

    ASSERT_EQ(device.Acquire(true), 0);
    EXPECT_EQ(Get(device, "Latency"), 92);
    Set(device, "Latency", 50);
    // 50 ms at 44100 frames a second are 2205 frames.
    EXPECT_EQ(Get(device, "BufferSize"), 2205);
    Set(device, "BufferSize", 0);
    EXPECT_EQ(Get(device, "BufferSize"), 1);
    Set(device, "SampleRate", 47000);
    EXPECT_EQ(Get(device, "SampleRate"), 48000);  // the nearest one the card has
}

TEST_F(MmeDeviceThreads, PlaysBlockAfterBlock) {
    device.Acquire(true);
    Set(device, "BufferSize", 64);
    ASSERT_EQ(device.Prime(true), 0);
    for (int32_t i = 0; i < 4; i++) card.Play(64);
    device.Prime(false);
    ASSERT_EQ(card.played.size(), 4u * 64 * 2);
    EXPECT_EQ(player.blocks, 4);
    EXPECT_EQ(card.played[0], 32767);  // limited
    // Each block holds 64 frames of two channels, 128 values. Index 3 * 128 + 1 is the second
    // channel at the start of the fourth block, where the ramp stands at 4 / 100.
    EXPECT_EQ(card.played[3 * 128 + 1], static_cast<int16_t>(0.04f * 32767));

    // A new rate doesn't stop the sound.
    ASSERT_EQ(device.Prime(true), 0);
    ASSERT_EQ(Set(device, "SampleRate", 48000), 0);
    EXPECT_TRUE(device.IsPrimed());
    EXPECT_EQ(card.format.rate, 48000);
}

TEST_F(MmeDeviceThreads, AMinuteOfShortBlocksIsWhole) {
    device.Acquire(true);
    InputDeviceEntry microphone{0, ""};
    ASSERT_EQ(device.SetProperty("AudioInDevice", &microphone, sizeof microphone), 0);
    int32_t size = sizeof microphone;
    device.GetProperty("ActiveAudioInDevice", &microphone, size);
    EXPECT_STREQ(microphone.name, "MME Microphone");

    Set(device, "BufferSize", 64);
    // 100 input frames against 64 output frames: neither divides the other, so the device has to
    // carry remainders from block to block.
    Set(device, "InBufferSize", 100);
    device.Prime(true);
    // 2646000 / 64 gives 41343 whole blocks.
    for (int32_t i = 0; i < 60 * 44100 / 64; i++) card.Play(64);
    device.Prime(false);
    // After a moment of silence every frame comes once, in its order.
    std::vector<int16_t> heard;
    for (size_t i = 0; i < card.played.size(); i += 2)
        if (card.played[i] || !heard.empty()) heard.push_back(card.played[i]);
    ASSERT_GT(heard.size(), 59u * 44100);
    // The cast keeps the low 16 bits of the difference, so the wrapping ramp still fits: at i =
    // 40000 the sample is about -25535, and -25535 - 40000 - 1 = -65536 becomes 0.
    for (size_t i = 0; i < heard.size(); i++) ASSERT_LE(std::abs(static_cast<int16_t>(heard[i] - i - 1)), 2) << i;

    microphone.device = 7;
    EXPECT_EQ(device.SetProperty("AudioInDevice", &microphone, sizeof microphone), kDevErrNoInputDevice);
}

TEST_F(MmeDeviceThreads, PlaysAgainWhenTheCardIsBack) {
    device.Acquire(true);
    device.Prime(true);
    card.Unplug();
    // The loss is noticed on another thread; this waits for it at most 2.5 seconds or so.
    for (int32_t i = 0; i < 500 && !notifier.lost; i++) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_TRUE(notifier.lost);
    EXPECT_FALSE(device.IsPrimed());
    EXPECT_FALSE(device.IsPresent());
    {
        MessageBoxes boxes({0});
        // Priming tries to open the card again, and the failure is shown to the user in a message
        // box, which this scope catches.
        EXPECT_EQ(device.Prime(true), kDevErrNotAvailable);
        EXPECT_EQ(boxes.LastText(), "Could not open MME output device !\nUnplugged.");
    }
    card.Unplug(false);
    EXPECT_TRUE(device.IsPresent());
    // The device still counts as acquired, so priming alone brings the sound back.
    EXPECT_EQ(device.Prime(true), 0);
    card.Play(4096);
    EXPECT_GT(player.blocks, 0);
}

TEST_F(MmeDeviceThreads, PortsAreToldAndSet) {
    card.outputs = 4;
    device.Acquire(true);
    int32_t size = 0, isWritable = 0;
    ASSERT_EQ(device.GetPropertyInfo("PortDescription", size, isWritable), 0);
    // A count of four bytes and four descriptors of 80 bytes, 324 in all.
    EXPECT_EQ(size, 4 * 80 + 4);
    std::vector<char> list(size);
    ASSERT_EQ(device.GetProperty("PortDescription", list.data(), size), 0);
    PortDescriptor ports[4];
    std::memcpy(ports, list.data() + 4, sizeof ports);
    EXPECT_STREQ(ports[2].name, "MME Card 3");
    EXPECT_THAT((std::vector<int>{ports[0].isActive, ports[1].isActive, ports[2].isActive}), ElementsAre(1, 1, 0));

    struct {
        int32_t count = 1;
        PortDescriptor port;
    } one;
    one.port = ports[2];
    one.port.isActive = one.port.isEnabled = 1;
    ASSERT_EQ(device.SetProperty("PortDescription", &one, sizeof one), 0);
    // Cleared so that the 1 read back below has to come from the device.
    one.port.isActive = 0;
    size = sizeof one;
    ASSERT_EQ(device.GetProperty("PortDescription", &one, size), 0);
    EXPECT_EQ(one.port.isActive, 1);
    // The port asked for is named in the list handed in, and a card with four outputs has no port
    // 9.
    one.port.port = 9;
    size = sizeof one;
    EXPECT_EQ(device.GetProperty("PortDescription", &one, size), kDevErrNotAvailable);
}

}  // namespace
