#include "engine/AudioLoop.h"

#include <emmintrin.h>
#include <xbyak/xbyak.h>

#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"

// Writes one value into every float of a cache slot.
static void BroadcastToFourLanes(const float* value, float* slot) { _mm_store_ps(slot, _mm_set1_ps(*value)); }

static void BroadcastToEightLanes(const float* value, float* slot) {
    const __m128 x = _mm_set1_ps(*value);
    _mm_store_ps(slot, x);
    _mm_store_ps(slot + 4, x);
}

static void BroadcastToLaneGroups(const float* value, float* slot, int32_t groups) {
    const __m128 x = _mm_set1_ps(*value);
    for (int32_t i = 0; i < groups; ++i) _mm_store_ps(slot + 4 * i, x);
}

namespace {

using namespace Xbyak::util;

// 13 bytes for a record's address, 5 for a call, and a few more around: room for the longest form of each.
constexpr size_t kBytesPerCall = 24;
constexpr size_t kBytesPerBroadcast = 48;
constexpr size_t kBytesAround = 16;

bool IsWidened(const TOutPort& output) { return output.mFlags & TOutPort::kFeedsMoreVoices && !output.IsEvent(); }

class Generator : public Xbyak::CodeGenerator {
public:
    explicit Generator(platform::CodeMemory& memory) : CodeGenerator(memory.Size(), memory.Data()) {
        sub(rsp, 8);  // calls want the stack aligned
    }

    void Add(const AudioLoop::Call& call) {
        const ModuleRuntimeRecord& record = *call.record;
        mov(rdi, reinterpret_cast<size_t>(call.record));
        this->call(reinterpret_cast<const void*>(call.kernel));
        if (!record.mNumCachedOutputs) return;
        for (int32_t i = 0; i < record.mpModule->mNumOutPorts; ++i) {
            const TOutPort& output = *record.mpModule->mppOutPort[i];
            float* slot = IsWidened(output) ? record.FanOutBuffer(record.FanOutRank(&output)) : nullptr;
            if (!slot || output.mSlot < 0 || output.mSlot >= record.mNumStateWords) continue;
            mov(rdi, reinterpret_cast<size_t>(record.Word(output.mSlot)));
            mov(rsi, reinterpret_cast<size_t>(slot));
            if (record.mNumCacheGroups == 1) {
                this->call(reinterpret_cast<const void*>(BroadcastToFourLanes));
            } else if (record.mNumCacheGroups == 2) {
                this->call(reinterpret_cast<const void*>(BroadcastToEightLanes));
            } else {
                mov(edx, record.mNumCacheGroups);
                this->call(reinterpret_cast<const void*>(BroadcastToLaneGroups));
            }
        }
    }

    void Finish() {
        add(rsp, 8);
        ret();
    }
};

}  // namespace

size_t AudioLoop::CodeSize(size_t calls, size_t widenedOutputs) {
    return kBytesAround + calls * kBytesPerCall + widenedOutputs * kBytesPerBroadcast;
}

AudioLoop::AudioLoop(const std::vector<Call>& calls, platform::CodeMemory& spare) {
    if (calls.empty()) return;
    size_t widened = 0;
    for (const Call& call : calls) widened += call.record->mNumCachedOutputs;
    const size_t size = CodeSize(calls.size(), widened);
    mMemory = spare.Size() >= size ? std::move(spare) : platform::CodeMemory(size);
    Generator code(mMemory);
    for (const Call& call : calls) code.Add(call);
    code.Finish();
    mMemory.Seal();
    mCode = code.getCode<void (*)()>();
}
