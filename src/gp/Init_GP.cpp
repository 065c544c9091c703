/*
 * Starts and stops the library's shared state and gathers facts about the machine.
 * InitGeneralLibrary checks that the caller was compiled against the same numbers, fills the one
 * SystemInfo, installs the handler for failed allocations, then sets up the lock pool, main thread
 * and file kinds. A standard exception on the way leads through ShutdownGeneralLibrary, which
 * takes that state down again. ReserveEmergencyMemory sets aside the block that the handler gives
 * up when an allocation fails.
 */
#include "gp/Init_GP.h"

#include <cpuid.h>

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <mutex>
#include <new>
#include <stdexcept>

#include "gp/CriticalSection.h"
#include "gp/FileKind.h"
#include "gp/Messages.h"
#include "gp/Settings.h"
#include "gp/Thread.h"
#include "platform/System.h"

namespace {

constexpr const char* kThisFile = "gp/src/Common/Init_GP";

// Taken with exchange wherever it is freed, so that two threads running out of memory at once
// can't free the same block.
std::atomic<void*> sReserve = nullptr;
bool sHandlesOutOfMemory = false;
std::new_handler sPreviousHandler = nullptr;
bool sStarted = false;
std::unique_ptr<ZA::GP::MainThread> sMainThread;

SystemInfo& Info() {
    static SystemInfo info;
    return info;
}

// The allocator calls it until there is memory or an exception.
void HandleOutOfMemory() {
    // Returning makes operator new try again. The reserve is gone after the first time, so the
    // next failure throws unless it was reserved anew.
    if (!ReleaseEmergencyMemory()) throw std::bad_alloc();
}

int32_t ClassifySystem(const platform::SystemRecord& system) {
    switch (system.platform) {
        case 0: return 1;
        // Version 4.0 gives 2, 4.10 gives 3 and 4.90 gives 4.
        case 1: return system.majorVersion != 4 || system.minorVersion >= 90 ? 4 : system.minorVersion >= 10 ? 3 : 2;
        case 2: return system.majorVersion < 5 ? 5 : system.minorVersion == 0 ? 6 : 7;
        default: return 0;
    }
}

int32_t ClassifyLanguage(int32_t language) {
    // The position is the class that SystemInfo lists: 7 stands third and gives 2, German.
    constexpr int32_t kLanguages[] = {9, 12, 7, 17, 10};
    for (int32_t i = 0; i < 5; ++i) {
        if (kLanguages[i] == language) return i;
    }
    return 5;
}

int32_t ClassifyProcessor(int32_t level, int32_t revision) {
    // The low four bits of the second byte: revision 0x0D08 gives 13, which makes level 6 class 6
    // instead of 4.
    const int32_t model = (revision >> 8) & 15;
    switch (level) {
        case 0:
        case 1:
        case 2: return 0;
        case 3: return 1;
        case 4: return 2;
        case 5: return 3;
        case 6: return model == 9 || model == 13 ? 6 : 4;
        case 15: return 5;
        default: return 4;
    }
}

}  // namespace

bool InitGeneralLibrary(uint32_t build, uint32_t configuration) {
    if (sStarted) FatalError(kThisFile, 51);
    CheckLibraryBuild(build, configuration);
    try {
        ReadSystemInfo();
        if (!sHandlesOutOfMemory) {
            sPreviousHandler = std::set_new_handler(HandleOutOfMemory);
            sHandlesOutOfMemory = true;
        }
        ZA::GP::CriticalSection().Create();  // starts the pool
        if (sMainThread) throw std::logic_error("The main thread is taken.");
        // A main thread object that exists already is used as it is and stays out of sMainThread,
        // so shutdown doesn't destroy it.
        if (!ZA::GP::MainThread::Current()) sMainThread = std::make_unique<ZA::GP::MainThread>();
        RegisterStandardFileKinds();
        sStarted = true;
    } catch (const std::exception&) {
        ShutdownGeneralLibrary();
    }
    return sStarted;
}

bool ShutdownGeneralLibrary() {
    DestroySettingsStore();
    UnregisterFileKinds();
    sMainThread.reset();
    {
        ZA::GP::LockedBlockPool& pool = ZA::GP::LockPool();
        const std::lock_guard guard(pool.Guard());
        if (pool.CountUsedBlocks() == 0) pool.ReleaseAll();  // a lock that is still held by its owner stays good
    }
    ReserveEmergencyMemory(0);
    if (sHandlesOutOfMemory) std::set_new_handler(sPreviousHandler);
    sHandlesOutOfMemory = false;
    sStarted = false;
    return true;
}

void CheckLibraryBuild(uint32_t build, uint32_t configuration) {
    if (build != kLibraryBuild) FatalError(kThisFile, 121);
    // The halves of the configuration are compared apart so that each reports its own number:
    // 0x00060031 splits into 0x0031 and 0x0006.
    if ((configuration & 0xFFFF) != (kLibraryConfiguration & 0xFFFF)) FatalError(kThisFile, 124);
    if (configuration >> 16 != kLibraryConfiguration >> 16) FatalError(kThisFile, 127);
}

void ReserveEmergencyMemory(int32_t kilobytes) {
    std::free(sReserve.exchange(nullptr));
    // malloc doesn't call the new handler, so a reservation that fails just leaves no reserve.
    if (kilobytes > 0) sReserve = std::malloc(size_t{1024} * static_cast<size_t>(kilobytes));
}

int32_t ReleaseEmergencyMemory() {
    void* reserve = sReserve.exchange(nullptr);
    std::free(reserve);
    return reserve ? 1 : 0;
}

bool ReadSystemInfo() {
    SystemInfo& info = Info();
    const platform::SystemRecord system = platform::GetSystemRecord();
    info.mSystemClass = ClassifySystem(system);
    info.mMajorVersion = system.majorVersion;
    info.mMinorVersion = system.minorVersion;
    info.mLanguage = ClassifyLanguage(system.language);
    info.mProcessorClass = ClassifyProcessor(system.processorLevel, system.processorRevision);
    info.mProcessorRevision = system.processorRevision;
    info.mNumProcessors = system.numProcessors;
    ReadCpuFeatures(info.mFeatures, info.mMoreFeatures, info.mProcessorName);
    return true;
}

const SystemInfo& GetSystemInfo() { return Info(); }

void ReadCpuFeatures(uint32_t& features, uint32_t& moreFeatures, std::string& name) {
    struct Registers {
        uint32_t a = 0, b = 0, c = 0, d = 0;
        // A leaf that the processor lacks leaves the registers untouched, so the zeros above make
        // its features read as absent.
        explicit Registers(uint32_t leaf) { __get_cpuid(leaf, &a, &b, &c, &d); }
    };
    const auto bit = [](uint32_t word, int n, uint32_t feature) { return (word >> n) & 1 ? feature : 0; };

    const Registers vendor(0), basic(1), extended(0x80000001);
    char text[49] = {};
    std::memcpy(text, &vendor.b, 4);
    std::memcpy(text + 4, &vendor.d, 4);
    std::memcpy(text + 8, &vendor.c, 4);
    name = text;
    const bool isIntel = name == "GenuineIntel";
    features = bit(basic.d, 23, kMmx) | bit(basic.d, 25, kSse) | bit(basic.d, 26, kSse2) | bit(basic.c, 0, kSse3) |
               (isIntel ? 0 : bit(extended.d, 31, k3DNow));
    moreFeatures = bit(basic.d, 28, kHyperThreading) | bit(extended.d, 29, k64Bit) | bit(extended.d, 20, kNoExecute);

    for (uint32_t i = 0; i < 3; ++i) {
        // Three leaves of 16 bytes fill 48 of the 49; the last stays zero and ends the text. The
        // copy relies on a, b, c and d lying in that order.
        const Registers brand(0x80000002 + i);
        std::memcpy(text + 16 * i, &brand, 16);
    }
    const char* brand = text + std::strspn(text, " ");
    // Without the brand leaves the text is all zeros, and the vendor name from above stays.
    if (*brand) name = brand;
    if (name.empty()) name = "<Unkown>";
}

void BeepDefault() { platform::Beep(); }
