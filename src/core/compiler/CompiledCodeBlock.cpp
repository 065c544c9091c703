/*
 * Code blocks whose last user has gone are pushed on a lock-free list, which FreeReleasedCode
 * later takes whole and deletes.
 */
#include "core/compiler/CompiledCodeBlock.h"

#include <utility>

namespace ZA::SEC {

static std::atomic<const CompiledCodeBlock*> gReleasedCode = nullptr;

void ReleaseCompiledCode(const CompiledCodeBlock* code) {
    if (!code || --code->mUsers > 0) return;
    const CompiledCodeBlock* first = gReleasedCode.load();
    do {
        // A failed exchange puts the new head into first, so the link is set anew before each try.
        code->mpNextReleased = first;
    } while (!gReleasedCode.compare_exchange_weak(first, code));
}

void FreeReleasedCode() {
    for (const CompiledCodeBlock* code = gReleasedCode.exchange(nullptr); code;)
        delete std::exchange(code, code->mpNextReleased);
}

}  // namespace ZA::SEC
