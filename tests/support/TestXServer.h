#pragma once
#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

extern char** environ;

// A screen of the test's own, for what needs the real desktop. Its number is free on this machine, so test programs
// run side by side.
class TestXServer {
public:
    TestXServer() {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) != 0) return;
        posix_spawn_file_actions_t actions;
        posix_spawn_file_actions_init(&actions);
        posix_spawn_file_actions_adddup2(&actions, ends[1], 3);
        posix_spawn_file_actions_addopen(&actions, 2, "/dev/null", O_WRONLY, 0);
        // It would begin anew when its last client goes, and take along one that comes at that moment.
        const char* const arguments[] = {"Xvfb",        "-displayfd", "3",   "-screen",  "0",
                                         "1280x800x24", "-nolisten",  "tcp", "-noreset", nullptr};
        if (posix_spawnp(&mProcess, "Xvfb", &actions, nullptr, const_cast<char**>(arguments), environ) != 0)
            mProcess = 0;
        posix_spawn_file_actions_destroy(&actions);
        close(ends[1]);
        std::string number = ":";
        for (char c; mProcess && read(ends[0], &c, 1) == 1 && c != '\n';) number += c;
        close(ends[0]);
        mIsRunning = number.size() > 1;
        setenv("DISPLAY", number.c_str(), 1);
    }
    ~TestXServer() {
        unsetenv("DISPLAY");
        if (!mProcess) return;
        kill(mProcess, SIGTERM);
        waitpid(mProcess, nullptr, 0);
    }
    TestXServer(const TestXServer&) = delete;
    TestXServer& operator=(const TestXServer&) = delete;

    bool IsRunning() const { return mIsRunning; }

private:
    pid_t mProcess = 0;
    bool mIsRunning = false;
};
