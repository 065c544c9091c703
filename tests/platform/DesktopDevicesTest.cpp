/*
 * Starts a PulseAudio server with two outputs and a microphone in a child process and checks what
 * the device list reports. The environment leads both processes to a socket in a temporary folder,
 * so it has to be set before the fork. The server is then stopped and resumed by signals, to see
 * how the list copes with one that doesn't answer, and the findings are judged once it has been
 * killed.
 */
#include "platform/wave/DesktopDevices.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "support/TestFolder.h"

static std::vector<std::string> DescribeDevices(const std::vector<platform::DesktopDevices::Device>& devices) {
    std::vector<std::string> texts;
    for (const auto& [id, description] : devices) texts.push_back(id + "=" + description);
    return texts;
}

// With a server of its own, where the program is installed: installing it would change the sound of the desktop.
TEST(DesktopDevices, ListsWhatTheServerHasWithoutTheEchoesOfItsOutputs) {
    const TestFolder folder;
    const std::string socket = folder.native + "/socket";
    const std::string protocol = "module-native-protocol-unix auth-anonymous=1 socket=" + socket;
    const std::pair<const char*, std::string> variables[] = {{"PULSE_SERVER", "unix:" + socket},
                                                             {"PULSE_COOKIE", folder.native + "/cookie"}};
    for (const auto& [name, value] : variables) setenv(name, value.c_str(), 1);
    EXPECT_TRUE(platform::ListDesktopDevices().outputs.empty());

    const pid_t server = fork();
    ASSERT_GE(server, 0);
    if (server == 0) {
        for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR"}) setenv(name, folder.native.c_str(), 1);
        setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
        execlp("pulseaudio", "pulseaudio", "-n", "--log-target=null", "--exit-idle-time=60", "-L",
               "module-null-sink sink_name=a sink_properties=device.description=Studio", "-L",
               "module-null-sink sink_name=b sink_properties=device.description=Stage", "-L",
               "module-null-source source_name=c description=Microphone", "-L", protocol.c_str(), nullptr);
        // Reached only if the program can't be run; the child must not go on with the test.
        _exit(1);
    }
    platform::DesktopDevices devices;
    bool runs = true;
    // Waits up to about 30 seconds, but no longer than the server lives.
    for (int tries = 0; runs && devices.inputs.empty() && tries < 3000; ++tries) {
        usleep(10000);
        devices = platform::ListDesktopDevices();
        // 0 means that the child still runs; otherwise it has been reaped and its number must not
        // be signalled any more.
        runs = waitpid(server, nullptr, WNOHANG) == 0;
    }
    const bool isStuck = runs && kill(server, SIGSTOP) == 0 && platform::ListDesktopDevices().isStuck;
    bool isFound = false;  // though it is never quick enough for who waits
    // The server is stopped during each call, so the list can be completed only by what it did in
    // the 10 ms between two calls.
    for (int tries = 0; runs && !isFound && tries < 100; ++tries) {
        kill(server, SIGCONT);
        usleep(10000);
        kill(server, SIGSTOP);
        isFound = !platform::ListDesktopDevices().isStuck;
    }
    for (const auto& [name, value] : variables) unsetenv(name);
    if (!runs) GTEST_SKIP() << "PulseAudio can't be started here";
    kill(server, SIGKILL);
    waitpid(server, nullptr, 0);
    EXPECT_TRUE(isFound) << "A slow network is no reason to stay silent.";
    EXPECT_TRUE(isStuck) << "Whoever opens a device shall not wait for a server that has stopped.";
    EXPECT_THAT(DescribeDevices(devices.outputs), testing::ElementsAre("a=Studio", "b=Stage"));
    EXPECT_THAT(DescribeDevices(devices.inputs), testing::ElementsAre("c=Microphone"));
}
