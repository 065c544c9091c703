/*
 * Decides, while a routine's code is written, which values sit in XMM registers and which are read
 * from memory, and writes the moves this takes. The constructor lists the positions at which
 * values are used. Begin steps past the uses of the current step, so a value whose list is used up
 * dies with that step, and End gives back its register and frame slot. Steps must therefore be
 * written in the order in which they were listed. When no register is free, the value with the
 * farthest next use loses its own, after a copy to the frame if it has no home yet.
 */
#include "core/compiler/CodeRegisters.h"

#include <algorithm>
#include <new>
#include <utility>

namespace ZA::SEC {

// Room for 16,000 values at once, and a small part of the stack of any thread that runs cells.
static constexpr int32_t kLargestFrame = 256 << 10;

CodeRegisters::CodeRegisters(Assembler& assembler, const Routine& routine, bool isWide, int32_t frameEnd)
    : x(assembler), mIsWide(isWide), mFrameEnd(frameEnd), mValues(routine.primitives->size()) {
    mHeld.fill(-1);
    for (int32_t step : routine.steps) {
        const Primitive& primitive = (*routine.primitives)[step];
        Value& value = mValues[step];
        value.signal = primitive.Result();
        if (primitive.code == Code::kConst) {
            value.home = Home::kConstant;
            value.offset = x.PlaceOfConstant(primitive);
        } else if (primitive.code == Code::kLoad) {
            value.home = Home::kWord;
            value.offset = x.mPlan.wordOffsets[primitive.index];
            mLoads.emplace_back(primitive.index, step);
        }
    }
    std::ranges::sort(mLoads);
    ListUses(routine);
}

// Counts first, then fills, so that all lists share one array. Between the passes usesEnd is where
// a value's list begins, and the second pass moves it to the end: with 2 uses of one value and 1
// of the next, the lists begin at 0 and 2 and end at 2 and 3. An operand named twice in a step
// counts once, as in Begin.
void CodeRegisters::ListUses(const Routine& routine) {
    const auto forEachUse = [&](auto visit) {
        auto jump = routine.jumps.begin();
        for (int32_t position = 0; position < int32_t(routine.steps.size()); ++position) {
            const Primitive& primitive = (*routine.primitives)[routine.steps[position]];
            // The guard is read just before the first step of its jump, so its use comes ahead of
            // that step's operands.
            if (jump != routine.jumps.end() && jump->begin == position) {
                visit(mValues[primitive.guard], position);
                ++jump;
            }
            if (primitive.a >= 0) visit(mValues[primitive.a], position);
            if (primitive.b >= 0 && primitive.b != primitive.a) visit(mValues[primitive.b], position);
        }
    };
    forEachUse([](Value& value, int32_t) { ++value.usesEnd; });
    int32_t total = 0;
    for (Value& value : mValues) {
        value.nextUse = total;
        total += std::exchange(value.usesEnd, total);
    }
    mUses.resize(total);
    forEachUse([&](Value& value, int32_t position) { mUses[value.usesEnd++] = position; });
}

void CodeRegisters::Begin(int32_t a, int32_t b) {
    mOperands = {a, b == a ? -1 : b};
    for (int32_t operand : mOperands)
        if (operand >= 0) ++mValues[operand].nextUse;
}

void CodeRegisters::End() {
    for (int32_t used : {mOperands[0], mOperands[1], mResult}) {
        if (used < 0 || !IsDead(used)) continue;
        // A dead operand may have passed its register to the result; mHeld then names the result,
        // and the register stays taken.
        if (IsInRegister(used) && mHeld[mValues[used].reg] == used) Forget(mValues[used].reg);
        if (mValues[used].home == Home::kFrame) mFreeSlots.push_back(mValues[used].offset);
    }
    mOperands = {-1, -1};
    mResult = -1;
}

bool CodeRegisters::CanOverwrite(int32_t value) const { return IsInRegister(value) && IsDead(value); }

Xbyak::Xmm CodeRegisters::InRegister(int32_t value) {
    if (IsInRegister(value)) return Xbyak::Xmm(mValues[value].reg);
    const int32_t reg = FreeRegister();
    Fetch(Xbyak::Xmm(reg), value);
    return Assign(reg, value);
}

// The operand may still be named in this step: it keeps the register's number until End.
Xbyak::Xmm CodeRegisters::NewResult(int32_t result, int32_t operand) {
    const int32_t reg = operand >= 0 && CanOverwrite(operand) ? mValues[operand].reg : FreeRegister();
    mResult = result;
    mValues[result].madeInJump = mJump;
    return Assign(reg, result);
}

Xbyak::Xmm CodeRegisters::CopyAsResult(int32_t result, int32_t operand) {
    const Xbyak::Xmm reg = NewResult(result, operand);
    if (!IsInRegister(operand))
        Fetch(reg, operand);
    else if (mValues[operand].reg != reg.getIdx())
        x.movaps(reg, Xbyak::Xmm(mValues[operand].reg));
    return reg;
}

void CodeRegisters::Store(int32_t word, Signal signal, int32_t value) {
    const Xbyak::Xmm reg = InRegister(value);
    const auto load = std::ranges::lower_bound(mLoads, std::pair(word, 0));
    if (load != mLoads.end() && load->first == word && !IsDead(load->second)) {
        InRegister(load->second);  // what the word held is still needed
        // The word is about to change, so a later eviction has to save this value in the frame
        // instead of counting on the word.
        mValues[load->second].home = Home::kNone;
    }
    const int32_t offset = x.mPlan.wordOffsets[word];
    if (mIsWide)
        x.movaps(WordAt(offset, signal), reg);
    else if (signal == Signal::kDouble)
        x.movsd(WordAt(offset, signal), reg);
    else
        x.movss(WordAt(offset, signal), reg);
    // From now on the value can be fetched from this word, so losing its register costs no spill.
    if (mValues[value].home == Home::kNone) {
        mValues[value].home = Home::kWord;
        mValues[value].offset = offset;
    }
}

// Writes the spills ahead of the branch, where both paths pass. A spill inside would be skipped
// with the steps, and a use at or after the end would read a slot that was not filled.
void CodeRegisters::BeforeJump(int32_t end) {
    for (int32_t value : mHeld)
        if (value >= 0 && !IsDead(value) && mUses[mValues[value].usesEnd - 1] >= end) GiveHome(value);
    mHeldAtJump = mHeld;
    mJump = end;
}

// What was made inside is junk after a jump, and nobody minds. What was fetched inside isn't there.
void CodeRegisters::AfterJump() {
    // A register that holds the same value as at the jump is good on both paths, even if it was
    // lent out in between.
    for (int32_t reg = 0; reg < kCount; ++reg)
        if (mHeld[reg] >= 0 && mHeld[reg] != mHeldAtJump[reg] && mValues[mHeld[reg]].madeInJump != mJump) Forget(reg);
    mJump = 0;
}

Xbyak::Address CodeRegisters::WordAt(int32_t offset, Signal signal) const {
    return mIsWide ? x.ptr[x.mGroup + offset] : x.ptr[x.mGroup + x.mLane * int(SizeOf(signal)) + offset];
}

Xbyak::Address CodeRegisters::HomeOf(int32_t index) const {
    const Value& value = mValues[index];
    if (value.home == Home::kConstant) return x.ptr[x.rip + static_cast<const void*>(x.getCode() + value.offset)];
    return value.home == Home::kWord ? WordAt(value.offset, value.signal) : x.ptr[x.rbp + value.offset];
}

void CodeRegisters::Fetch(const Xbyak::Xmm& reg, int32_t value) {
    if (IsWholeAtHome(value))
        x.movaps(reg, HomeOf(value));
    else if (mValues[value].signal == Signal::kDouble)
        x.movsd(reg, HomeOf(value));
    else
        x.movss(reg, HomeOf(value));
}

void CodeRegisters::GiveHome(int32_t index) {
    Value& value = mValues[index];
    if (value.home != Home::kNone) return;
    // A slot keeps all 16 bytes of a register, and freed slots are used again before the frame
    // grows. From -256 it grows to -272, which is also the new slot's offset.
    if (mFreeSlots.empty()) mFreeSlots.push_back(mFrameEnd -= 16);
    if (-mFrameEnd > kLargestFrame) throw std::bad_alloc();
    value.home = Home::kFrame;
    value.offset = mFreeSlots.back();
    mFreeSlots.pop_back();
    x.movaps(HomeOf(index), Xbyak::Xmm(value.reg));
}

int32_t CodeRegisters::FreeRegister() {
    if (const auto free = std::ranges::find(mHeld, -1); free != mHeld.end()) return int32_t(free - mHeld.begin());
    const auto nextUse = [&](int32_t value) {
        // The operands and the result are at most three of 14 registers, so ranking them at -1
        // still leaves one to evict. With next uses at positions 9, 30 and 12, the value used at
        // 30 goes.
        const bool isBusy = value == mOperands[0] || value == mOperands[1] || value == mResult;
        return isBusy ? -1 : mUses[mValues[value].nextUse];
    };
    const auto reg = int32_t(std::ranges::max_element(mHeld, {}, nextUse) - mHeld.begin());
    GiveHome(mHeld[reg]);
    Forget(reg);
    return reg;
}

Xbyak::Xmm CodeRegisters::Assign(int32_t reg, int32_t value) {
    mHeld[reg] = value;
    mValues[value].reg = reg;
    return Xbyak::Xmm(reg);
}

void CodeRegisters::Forget(int32_t reg) { mValues[std::exchange(mHeld[reg], -1)].reg = -1; }

}  // namespace ZA::SEC
