/*
 * Turns a chain of kernel calls into one x86-64 function that computes a sample. The constructor
 * reckons the room the code may need, takes the spare memory or its own, has the generator write
 * the calls in the order that ArrangeCalls gives, and seals the memory before the function can be
 * run. For each call the generator writes arithmetic in place or a real call, then copies widened
 * outputs to their cache slots. It keeps track of which result still lies in xmm0 or ymm0, so a
 * step that changes that register has to keep mResult true.
 */
#include "engine/AudioLoop.h"

#include <emmintrin.h>
#include <xbyak/xbyak.h>

#include <utility>

#include "dsp/kernels/filters/OnePole.h"
#include "engine/CallOrder.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"

// Writes one value into every float of a cache slot.
static void Broadcast(const float* value, float* slot, int32_t groups) {
    // The slot has to be aligned to 16 bytes, which _mm_store_ps demands; a group is four floats.
    const __m128 x = _mm_set1_ps(*value);
    for (int32_t i = 0; i < groups; ++i) _mm_store_ps(slot + 4 * i, x);
}

namespace {

using namespace Xbyak::util;

// What is written out in place of a call takes at most so many instructions, each with an address of its own.
constexpr int32_t kMostInstructions = 10;
// Room for the longest case of At: up to ten bytes to load a 64-bit address, and the rest for the
// instruction that uses it.
constexpr size_t kBytesPerInstruction = 14;
constexpr size_t kBytesPerCall = (kMostInstructions + 1) * kBytesPerInstruction;
constexpr size_t kBytesPerBroadcast = 4 * kBytesPerInstruction;
constexpr size_t kBytesAround = 32;

bool IsWidened(const TOutPort& output) { return output.mFlags & TOutPort::kFeedsMoreVoices && !output.IsEvent(); }

class Generator : public Xbyak::CodeGenerator {
public:
    Generator(platform::CodeMemory& memory, const void* middle)
        : CodeGenerator(memory.Size(), memory.Data()), mMiddle(reinterpret_cast<intptr_t>(middle)) {
        push(rbx);  // calls want the stack aligned
        // rbx stays the base for At through the whole function, since called functions have to
        // preserve it. The push above keeps the caller's value.
        mov(rbx, mMiddle);
    }

    void Add(const AudioLoop::Call& call) {
        const ModuleRuntimeRecord& record = *call.record;
        if (!AddArithmetic(record)) AddKernel(call);
        if (!record.mNumCachedOutputs) return;
        for (int32_t i = 0; i < record.mpModule->mNumOutPorts; ++i) {
            const TOutPort& output = *record.mpModule->mppOutPort[i];
            float* slot = IsWidened(output) ? record.FanOutBuffer(record.FanOutRank(&output)) : nullptr;
            if (!slot || output.mSlot < 0 || output.mSlot >= record.mNumStateWords) continue;
            AddBroadcast(record.Word(output.mSlot), slot, record.mNumCacheGroups);
        }
    }

    void Finish() {
        LeaveWide();
        pop(rbx);
        ret();
    }

private:
    void AddKernel(const AudioLoop::Call& call) {
        const int32_t restWord = call.record->mNumVoices == 1 ? call.record->mpModule->mpDescriptor->mRestWord : -1;
        Xbyak::Label end;
        if (restWord >= 0) {
            // Has to come before the jump: Call would otherwise put vzeroupper only on the path
            // that isn't skipped, while mResultLanes would count it as done on both.
            LeaveWide();
            mov(eax, At(call.record->Word(restWord)));
            add(eax, eax);  // without its sign
            jz(end);
        }
        mov(rdi, reinterpret_cast<size_t>(call.record));
        Call(reinterpret_cast<const void*>(call.kernel));
        L(end);
    }

    // Short sums, differences and products and the simplest filter: a call takes longer than they do. They compute as
    // their kernels do, to the last bit.
    bool AddArithmetic(const ModuleRuntimeRecord& record) {
#ifdef SANITIZED  // a sanitizer sees nothing in here
        return false;
#endif
        // False has to mean that nothing was written yet, because Add then writes the kernel call
        // instead.
        switch (record.mpModule->mType) {
            case ModuleType::kAdd: return AddChain(record, &Generator::addss, &Generator::addps, &Generator::vaddps);
            case ModuleType::kSubtract:
                return AddChain(record, &Generator::subss, &Generator::subps, &Generator::vsubps);
            case ModuleType::kMultiply:
                return AddChain(record, &Generator::mulss, &Generator::mulps, &Generator::vmulps);
            case ModuleType::kOnePole: return record.mNumVoices == 1 && AddOnePole(record);
            default: return false;
        }
    }

    // All inputs, from the first one on.
    using Operation = void (Generator::*)(const Xbyak::Xmm&, const Xbyak::Operand&);
    using WideOperation = void (Generator::*)(const Xbyak::Xmm&, const Xbyak::Operand&, const Xbyak::Operand&);
    bool AddChain(const ModuleRuntimeRecord& record, Operation single, Operation fourfold, WideOperation eightfold) {
        const int32_t voices = std::max(4 * record.mNumGroups, 1);
        const int32_t lanes = IsWide(record.mNumGroups) ? 8 : std::min(voices, 4);
        // Each pass takes one load, one store and an operation per further input. Eight voices by
        // fours with 4 inputs make 2 * 5 = 10 and fit; with 5 inputs they make 12 and are called.
        if (voices / lanes * (record.mNumInputs + 1) > kMostInstructions) return false;
        for (int32_t voice = 0; voice < voices; voice += lanes) {
            Load(record.mppInputs[0] + voice, lanes);
            for (int32_t i = 1; i < record.mNumInputs; ++i) {
                const Xbyak::Address input = At(record.mppInputs[i] + voice);
                if (lanes == 8)
                    (this->*eightfold)(ymm0, ymm0, input);
                else
                    (this->*(lanes == 1 ? single : fourfold))(xmm0, input);
            }
            Store(record.Word(0) + voice, lanes);
        }
        return true;
    }

    bool AddOnePole(const ModuleRuntimeRecord& record) {
        // Static, because the finished code reads it by its address.
        static const float kTiny = KeepNormal(0.0f);
        const float* const low = record.Word(OnePole::kLow);
        Load(record.mppInputs[OnePole::kIn], 1);
        // The high output is the input less the old low, which then moves by cutoff times that:
        // input 1, low 0.2 and cutoff 0.5 give high 0.8 and low 0.6, apart from kTiny.
        movss(xmm1, At(low));
        subss(xmm0, xmm1);
        movaps(xmm2, xmm0);
        mulss(xmm2, At(record.Word(OnePole::kCutoff)));
        addss(xmm1, At(&kTiny));
        addss(xmm1, xmm2);
        movss(At(low), xmm1);
        Store(record.Word(OnePole::kHigh), 1);
        return true;
    }

    void AddBroadcast(const float* value, const float* slot, int32_t groups) {
        if (groups > 2) {
            mov(rdi, reinterpret_cast<size_t>(value));
            mov(rsi, reinterpret_cast<size_t>(slot));
            mov(edx, groups);
            return Call(reinterpret_cast<const void*>(Broadcast));
        }
        if (IsWide(groups)) {
            vbroadcastss(ymm0, At(value));
            return Store(slot, 8);
        }
        Load(value, 1);
        shufps(xmm0, xmm0, 0);
        for (int32_t i = 0; i < groups; ++i) movaps(At(slot + 4 * i), xmm0);
    }

    // What is read by eight has to be written by eight: two halves that have just been stored can't be loaded as one.
    static bool IsWide(int32_t groups) { return groups == 2 && HasEightLanes(); }

    // The result just stored needn't be fetched again.
    void Load(const float* values, int32_t lanes) {
        if (lanes < 8) LeaveWide();
        // The result is forgotten even when it is reused, since callers go on to change the
        // register. One stored lane can't stand in for four, but four can for one.
        if (std::exchange(mResult, nullptr) == values && lanes <= mResultLanes) return;
        lanes == 1 ? movss(xmm0, At(values)) : lanes == 4 ? movaps(xmm0, At(values)) : vmovups(ymm0, At(values));
    }
    void Store(const float* values, int32_t lanes) {
        lanes == 1 ? movss(At(values), xmm0) : lanes == 4 ? movaps(At(values), xmm0) : vmovups(At(values), ymm0);
        mResult = values;
        mResultLanes = lanes;
    }
    void Call(const void* function) {
        LeaveWide();
        call(function);
        // The called function may overwrite any xmm register.
        mResult = nullptr;
    }
    // Other code would be slow while the upper halves of the registers are in use.
    void LeaveWide() {
        if (mResultLanes == 8) vzeroupper();
        // vzeroupper spares the lower halves, so up to four lanes of the result can still be
        // reused.
        mResultLanes = std::min(mResultLanes, 4);
    }

    // Most of what is allocated lies within 2 GB.
    Xbyak::Address At(const float* value) {
        const auto address = reinterpret_cast<intptr_t>(value), distance = address - mMiddle;
        if (address == static_cast<int32_t>(address)) return ptr[Xbyak::RegExp(address)];
        if (distance == static_cast<int32_t>(distance)) return ptr[rbx + static_cast<size_t>(distance)];
        // This writes an instruction and overwrites rax, so an address has to be used before At is
        // called again.
        mov(rax, address);
        return ptr[rax];
    }

    const intptr_t mMiddle;
    const float* mResult = nullptr;
    int32_t mResultLanes = 0;
};

}  // namespace

size_t AudioLoop::CodeSize(size_t calls, size_t widenedOutputs) {
    // 10 calls and 3 widened outputs: 32 + 10 * 154 + 3 * 56 = 1740 bytes.
    return kBytesAround + calls * kBytesPerCall + widenedOutputs * kBytesPerBroadcast;
}

AudioLoop::AudioLoop(const std::vector<Call>& calls, platform::CodeMemory& spare) {
    // mCode keeps its empty function, so Run still works.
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
