#include "engine/AudioLoop.h"

#include <emmintrin.h>
#include <xbyak/xbyak.h>

#include <utility>

#include "dsp/kernels/filters/OnePole.h"
#include "engine/CallOrder.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"

// Writes one value into every float of a cache slot.
static void Broadcast(const float* value, float* slot, int32_t groups) {
    const __m128 x = _mm_set1_ps(*value);
    for (int32_t i = 0; i < groups; ++i) _mm_store_ps(slot + 4 * i, x);
}

namespace {

using namespace Xbyak::util;

// What is written out in place of a call takes at most so many instructions, each with an address of its own.
constexpr int32_t kMostInstructions = 10;
constexpr size_t kBytesPerInstruction = 14;
constexpr size_t kBytesPerCall = kMostInstructions * kBytesPerInstruction;
constexpr size_t kBytesPerBroadcast = 4 * kBytesPerInstruction;
constexpr size_t kBytesAround = 32;

bool IsWidened(const TOutPort& output) { return output.mFlags & TOutPort::kFeedsMoreVoices && !output.IsEvent(); }

class Generator : public Xbyak::CodeGenerator {
public:
    Generator(platform::CodeMemory& memory, const void* middle)
        : CodeGenerator(memory.Size(), memory.Data()), mMiddle(reinterpret_cast<intptr_t>(middle)) {
        push(rbx);  // calls want the stack aligned
        mov(rbx, mMiddle);
    }

    void Add(const AudioLoop::Call& call) {
        const ModuleRuntimeRecord& record = *call.record;
        if (!AddArithmetic(record)) {
            mov(rdi, reinterpret_cast<size_t>(call.record));
            Call(reinterpret_cast<const void*>(call.kernel));
        }
        if (!record.mNumCachedOutputs) return;
        for (int32_t i = 0; i < record.mpModule->mNumOutPorts; ++i) {
            const TOutPort& output = *record.mpModule->mppOutPort[i];
            float* slot = IsWidened(output) ? record.FanOutBuffer(record.FanOutRank(&output)) : nullptr;
            if (!slot || output.mSlot < 0 || output.mSlot >= record.mNumStateWords) continue;
            AddBroadcast(record.Word(output.mSlot), slot, record.mNumCacheGroups);
        }
    }

    void Finish() {
        pop(rbx);
        ret();
    }

private:
    // Short sums, differences and products and the simplest filter: a call takes longer than they do. They compute as
    // their kernels do, to the last bit.
    bool AddArithmetic(const ModuleRuntimeRecord& record) {
#ifdef SANITIZED  // a sanitizer sees nothing in here
        return false;
#endif
        switch (record.mpModule->mType) {
            case ModuleType::kAdd: return AddChain(record, &Generator::addss, &Generator::addps);
            case ModuleType::kSubtract: return AddChain(record, &Generator::subss, &Generator::subps);
            case ModuleType::kMultiply: return AddChain(record, &Generator::mulss, &Generator::mulps);
            case ModuleType::kOnePole: return record.mNumVoices == 1 && AddOnePole(record);
            default: return false;
        }
    }

    // All inputs, from the first one on.
    using Operation = void (Generator::*)(const Xbyak::Xmm&, const Xbyak::Operand&);
    bool AddChain(const ModuleRuntimeRecord& record, Operation single, Operation fourfold) {
        const bool isSingle = record.mNumVoices == 1;
        const int32_t groups = isSingle ? 1 : record.mNumGroups;
        if (groups * (record.mNumInputs + 1) > kMostInstructions) return false;
        for (int32_t group = 0; group < groups; ++group) {
            Load(record.mppInputs[0] + 4 * group, isSingle);
            for (int32_t i = 1; i < record.mNumInputs; ++i)
                (this->*(isSingle ? single : fourfold))(xmm0, At(record.mppInputs[i] + 4 * group));
            Store(record.Word(0) + 4 * group, isSingle);
        }
        return true;
    }

    bool AddOnePole(const ModuleRuntimeRecord& record) {
        static const float kTiny = KeepNormal(0.0f);
        const float* const low = record.Word(OnePole::kLow);
        Load(record.mppInputs[OnePole::kIn]);
        movss(xmm1, At(low));
        subss(xmm0, xmm1);
        movaps(xmm2, xmm0);
        mulss(xmm2, At(record.Word(OnePole::kCutoff)));
        addss(xmm1, At(&kTiny));
        addss(xmm1, xmm2);
        movss(At(low), xmm1);
        Store(record.Word(OnePole::kHigh));
        return true;
    }

    void AddBroadcast(const float* value, const float* slot, int32_t groups) {
        if (groups > 2) {
            mov(rdi, reinterpret_cast<size_t>(value));
            mov(rsi, reinterpret_cast<size_t>(slot));
            mov(edx, groups);
            return Call(reinterpret_cast<const void*>(Broadcast));
        }
        Load(value);
        shufps(xmm0, xmm0, 0);
        for (int32_t i = 0; i < groups; ++i) movaps(At(slot + 4 * i), xmm0);
    }

    // The result just stored needn't be fetched again.
    void Load(const float* values, bool isSingle = true) {
        if (std::exchange(mResult, nullptr) == values && isSingle) return;
        isSingle ? movss(xmm0, At(values)) : movaps(xmm0, At(values));
    }
    void Store(const float* values, bool isSingle = true) {
        isSingle ? movss(At(values), xmm0) : movaps(At(values), xmm0);
        mResult = values;  // of which xmm0 holds at least the first
    }
    void Call(const void* function) {
        call(function);
        mResult = nullptr;
    }

    // Most of what is allocated lies within 2 GB.
    Xbyak::Address At(const float* value) {
        const auto address = reinterpret_cast<intptr_t>(value), distance = address - mMiddle;
        if (address == static_cast<int32_t>(address)) return ptr[Xbyak::RegExp(address)];
        if (distance == static_cast<int32_t>(distance)) return ptr[rbx + static_cast<size_t>(distance)];
        mov(rax, address);
        return ptr[rax];
    }

    const intptr_t mMiddle;
    const float* mResult = nullptr;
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
    Generator code(mMemory, calls[0].record);
    for (const Call& call : ArrangeCalls(calls)) code.Add(call);
    code.Finish();
    mMemory.Seal();
    mCode = code.getCode<void (*)()>();
}
