/*
 * Checks AsioDevice against two kinds of driver. With TestDriver the test runs each block by hand
 * and reads the result at once. With JACK a server process calls OnBlock from outside the test's
 * thread, so the block counter is atomic and the tests poll with WaitFor. In both, the device has
 * to be acquired before it can be primed, and channels are switched through the EnableAudioPort
 * property.
 */
#include "ab/drivers/AsioDevice.h"
#include "ab/drivers/DeviceTesting.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <thread>

namespace {

void Enable(DriverDevice& device, int32_t port, bool isOutput) {
    // The property takes a count followed by that many descriptors in one piece of memory, which
    // this struct imitates for one port.
    struct {
        int32_t count = 1;
        PortDescriptor port;
    } list;
    list.port.port = port;
    list.port.isOutput = isOutput;
    list.port.isEnabled = 1;
    EXPECT_EQ(device.SetProperty("EnableAudioPort", &list, sizeof list), 0);
}

// Writes each channel's number and what came in.
int32_t OnBlock(DeviceBlock* block, int32_t, void* blocks, void*) {
    // The index i runs over the enabled channels only, while channelNumbers holds their numbers on
    // the card: with 1 and 3 enabled, i is 0 and 1. Just the first frame is written, as Run looks
    // at no other.
    for (int32_t i = 0; i < block->output.channelCount; i++)
        block->output.buffers[i][0] = static_cast<float>(block->output.channelNumbers[i]) +
                                      (block->input.channelCount ? block->input.buffers[0][0] : 0);
    ++*static_cast<std::atomic<int32_t>*>(blocks);
    return 0;
}

TEST(AsioDevice, DeliversTheChannelsThatAreUsed) {
    AsioDevice device(
        {"Test", [](platform::StreamDriverClient& client) { return std::make_unique<TestDriver>(client); }});
    Notifier notifier;
    std::atomic<int32_t> blocks = 0;
    device.SetNotifier(&notifier);
    device.mBlockCallback = OnBlock;
    device.mpUserA = &blocks;
    int32_t value = 0, size = 4;
    EXPECT_EQ(device.GetProperty("Latency", &value, size), kDevErrNotAvailable);
    EXPECT_EQ(device.Prime(true), kDevErrNotAvailable);

    ASSERT_EQ(device.Acquire(true), 0);
    size = 4;
    EXPECT_EQ(device.GetProperty("Latency", &value, size), 0);
    // The driver tells 960 frames at 96000 a second, which are 10 ms.
    EXPECT_EQ(value, 10);
    value = 44100;
    EXPECT_NE(device.SetProperty("SampleRate", &value, 4), 0);

    Enable(device, 1, true);
    Enable(device, 3, true);
    ASSERT_EQ(device.Prime(true), 0);
    EXPECT_EQ(TestDriver::current->Run(64), (std::vector<float>{0, 1, 0, 3}));
    // TestDriver passes input 0 on only if Start named it, so the added 0.25 shows that the driver
    // was started again with the new list.
    Enable(device, 0, false);  // while it plays
    EXPECT_EQ(TestDriver::current->Run(64), (std::vector<float>{0, 1.25f, 0, 3.25f}));

    EXPECT_EQ(TestDriver::current->Run(128), (std::vector<float>{0, 1.25f, 0, 3.25f})) << "longer blocks from now on";
}

// The real thing: a server of its own that plays into the void.
class JackServer {
public:
    JackServer() {
        const std::string name = "kalvoro-test-" + std::to_string(getpid());
        // Set before the fork, so that the server and the client in this process agree on the
        // name; the process number keeps parallel runs apart.
        setenv("JACK_DEFAULT_SERVER", name.c_str(), 1);
        setenv("JACK_NO_AUDIO_RESERVATION", "1", 1);
        mProcess = fork();
        if (mProcess == 0) {
            if (!freopen("/dev/null", "w", stdout) || !freopen("/dev/null", "w", stderr)) _exit(1);
            execlp("jackd", "jackd", "-n", name.c_str(), "-r", "-d", "dummy", "-r", "48000", "-p", "256", nullptr);
            // Reached only if jackd can't be run. _exit leaves out the exit handlers and stream
            // buffers copied from the parent.
            _exit(1);
        }
    }
    ~JackServer() { End(); }
    // A hung server has to be woken before End: a stopped process doesn't act on SIGTERM, and
    // waitpid would wait for it.
    void Hang(bool hangs) { kill(mProcess, hangs ? SIGSTOP : SIGCONT); }
    void End() {
        // Covers a second call and a failed fork; kill with 0 or -1 would reach whole groups of
        // processes.
        if (mProcess <= 0) return;
        kill(mProcess, SIGTERM);
        waitpid(mProcess, nullptr, 0);
        mProcess = 0;
    }

private:
    pid_t mProcess;
};

// Gives up after 1000 waits of 10 ms, about ten seconds.
bool WaitFor(const std::function<bool()>& condition) {
    for (int32_t i = 0; i < 1000; i++) {
        if (condition()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return false;
}

TEST(JackThreads, PlaysUntilTheServerEnds) {
    AsioDevice device({"JACK", platform::OpenJack});
    JackServer server;
    ASSERT_TRUE(WaitFor([&] { return device.IsPresent(); }));
    Notifier notifier;
    std::atomic<int32_t> blocks = 0;
    device.SetNotifier(&notifier);
    device.mBlockCallback = OnBlock;
    device.mpUserA = &blocks;
    ASSERT_EQ(device.Acquire(true), 0);
    Enable(device, 0, true);
    Enable(device, 1, true);
    int32_t value = 0, size = 4;
    device.GetProperty("BufferSize", &value, size);
    EXPECT_EQ(value, 256);
    ASSERT_EQ(device.Prime(true), 0);
    EXPECT_TRUE(WaitFor([&] { return blocks > 20; }));
    device.Prime(false);
    const int32_t stopped = blocks;
    // Long enough for about nine blocks of 256 frames at 48000 a second, if any still came.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_EQ(blocks, stopped);

    server.Hang(true);
    device.Acquire(false);
    EXPECT_EQ(device.Acquire(true), -1000);
    server.Hang(false);
    EXPECT_TRUE(WaitFor([&] { return device.Acquire(true) == 0; }));

    device.Prime(true);
    server.End();
    EXPECT_TRUE(WaitFor([&] { return notifier.lost.load(); }));
    EXPECT_FALSE(device.IsPrimed());
    EXPECT_FALSE(device.IsPresent());
    EXPECT_EQ(device.Prime(true), kDevErrNotAvailable);
    device.Acquire(false);
    EXPECT_EQ(device.Acquire(true), -1000);
}

}  // namespace
