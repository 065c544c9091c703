#include <malloc.h>
#include <xmmintrin.h>
#include <csignal>

#include "app/MainModule.h"
#include "uia/Application.h"

int main(int count, char** arguments) {
    // Sound fades into numbers so small that the processor slows down over them: they count as zero, here and in every
    // thread that starts from this one.
    constexpr uint32_t kFlushToZero = 0x8000, kDenormalsAreZero = 0x40;
    _mm_setcsr(_mm_getcsr() | kFlushToZero | kDenormalsAreZero);
    // Long delays and samples come from the system, zeroed without cost, and go back to it with their document. Left to
    // itself the heap would keep them after the first that goes.
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
    std::signal(SIGXFSZ, SIG_IGN);  // a limit on the size of files fails the save, and leaves the document open
    std::signal(SIGPIPE, SIG_IGN);  // so does nobody who reads what sound libraries say, once the terminal is closed
    ZA::UIA::Application::SetArguments(count, arguments);
    MainModule module;  // not static: a library that calls exit must not run the shut-down from where it stands
    return ZA::UIA::RunMain();
}
