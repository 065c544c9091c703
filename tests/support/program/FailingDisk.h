#pragma once

#include <cstdint>

// While one exists, a call of this thread on a file fails as on a broken disk: fopen, fread, fwrite, fsync, fclose or
// rename.
//
//     const FailingDisk disk(3);  // the third from now on
class FailingDisk {
public:
    explicit FailingDisk(int32_t call);  // 0: none does
    ~FailingDisk();
    FailingDisk(const FailingDisk&) = delete;
    FailingDisk& operator=(const FailingDisk&) = delete;

    int32_t CountCalls() const;
};

// While one exists, other threads that write wait, as for a share whose server is gone.
class SilentDisk {
public:
    SilentDisk();
    ~SilentDisk();
    SilentDisk(const SilentDisk&) = delete;
    SilentDisk& operator=(const SilentDisk&) = delete;
};
