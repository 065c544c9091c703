#pragma once

#include <sys/resource.h>

#include <csignal>

// While one exists, no file grows beyond a size, as on a disk that is full then.
class FullDisk {
public:
    explicit FullDisk(rlim_t bytes = 10) : mHandler(std::signal(SIGXFSZ, SIG_IGN)) {
        getrlimit(RLIMIT_FSIZE, &mBefore);
        const rlimit small = {bytes, mBefore.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &mBefore);
        std::signal(SIGXFSZ, mHandler);
    }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    void (*mHandler)(int);
    rlimit mBefore;
};
