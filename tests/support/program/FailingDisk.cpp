/*
 * Defines six file functions of the C library anew, so that calls in this program can fail or hang
 * on demand. Each wrapper finds the real function once and asks Fails whether this call is the one
 * to break. FailingDisk arms a counter for its own thread, while SilentDisk raises a flag on which
 * fwrite waits in other threads.
 */
#include "support/program/FailingDisk.h"

#include <dlfcn.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>

static thread_local bool isWatching = false;
// Kept for each thread, so file calls of other threads neither count nor fail.
static thread_local int32_t numCalls = 0, failingCall = 0;

FailingDisk::FailingDisk(int32_t call) {
    numCalls = 0;
    failingCall = call;
    isWatching = true;
}

FailingDisk::~FailingDisk() { isWatching = false; }

int32_t FailingDisk::CountCalls() const { return numCalls; }

static std::atomic<bool> isSilent = false;
static thread_local bool isHeard = false;

SilentDisk::SilentDisk() { isSilent = isHeard = true; }

SilentDisk::~SilentDisk() {
    isSilent = isHeard = false;
    isSilent.notify_all();
}

static bool Fails() {
    // Calls count only while watched. With failingCall 3, two calls succeed, the third fails and
    // the fourth succeeds again; 0 doesn't match, as counting starts at 1.
    if (!isWatching || ++numCalls != failingCall) return false;
    errno = EIO;
    return true;
}

template <class Function>
static Function* GetReal(const char* name, Function*) {
    // RTLD_NEXT passes over the wrapper itself, which would otherwise call itself without end. The
    // second parameter only supplies the type.
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

// They stand before those of the C library, for everything that this program is linked from.
extern "C" {

FILE* fopen(const char* path, const char* mode) {
    static auto* const real = GetReal("fopen", &fopen);
    return Fails() ? nullptr : real(path, mode);
}

size_t fread(void* data, size_t size, size_t count, FILE* file) {
    static auto* const real = GetReal("fread", &fread);
    if (!Fails()) return real(data, size, count, file);
    // Sets glibc's error flag, so that ferror reports the failure.
    file->_flags |= _IO_ERR_SEEN;
    return 0;
}

size_t fwrite(const void* data, size_t size, size_t count, FILE* file) {
    static auto* const real = GetReal("fwrite", &fwrite);
    if (!isHeard) isSilent.wait(true);
    if (!Fails()) return real(data, size, count, file);
    file->_flags |= _IO_ERR_SEEN;
    return 0;
}

int fsync(int file) {
    static auto* const real = GetReal("fsync", &fsync);
    return Fails() ? -1 : real(file);
}

int fclose(FILE* file) {
    static auto* const real = GetReal("fclose", &fclose);
    const bool fails = Fails();
    // The file is really closed even when failure is reported, so no descriptor is left open.
    const int result = real(file);
    return fails ? EOF : result;
}

int rename(const char* from, const char* to) noexcept {
    static auto* const real = GetReal("rename", &rename);
    return Fails() ? -1 : real(from, to);
}

}  // extern "C"
