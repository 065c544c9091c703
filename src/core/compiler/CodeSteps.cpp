/*
 * Turns the steps of a routine into SSE instructions. Write goes through the steps in order and
 * puts a test and a forward jump around each guarded range, and WriteStep picks the code for one
 * step. CodeRegisters says where operands and results are; it follows the whole routine, so
 * registers are asked for between Begin and End. EAX, ECX, RDX and the two scratch registers carry
 * nothing from one step to the next. Work that no packed instruction can do goes lane by lane
 * through kLanesA and kLanesB in the frame.
 */
#include "core/compiler/CodeSteps.h"

#include <cstddef>

#include "core/compiler/CellState.h"
#include "core/compiler/CodeRegisters.h"

namespace ZA::SEC {
namespace {

using Xbyak::Operand;
using Xbyak::Xmm;
using Instruction = void (Xbyak::CodeGenerator::*)(const Xmm&, const Operand&);

struct InstructionRow {
    std::array<Instruction, 3> bySignal{};  // float, double, integer; IntegerBinary has the missing ones
    bool commutes = false;
};

// The column is chosen by the signal of the operands, as the conversions show: kToFloat has
// cvtpd2ps under double. Minimum and maximum don't commute, because the instructions answer with
// the second operand when one is NaN or both are zeros.
InstructionRow InstructionsOf(Code code) {
    using X = Xbyak::CodeGenerator;
    switch (code) {
        case Code::kAdd: return {{&X::addps, &X::addpd}, true};
        case Code::kSubtract: return {{&X::subps, &X::subpd}};
        case Code::kMultiply: return {{&X::mulps, &X::mulpd}, true};
        case Code::kDivide: return {{&X::divps, &X::divpd}};
        case Code::kMinimum: return {{&X::minps, &X::minpd}};
        case Code::kMaximum: return {{&X::maxps, &X::maxpd}};
        case Code::kSquareRoot: return {{&X::sqrtps, &X::sqrtpd}};
        case Code::kLess: return {{&X::cmpltps, &X::cmpltpd}};
        case Code::kLessOrEqual: return {{&X::cmpleps, &X::cmplepd}};
        case Code::kEqual: return {{&X::cmpeqps, &X::cmpeqpd}, true};
        case Code::kNotEqual: return {{&X::cmpneqps, &X::cmpneqpd}, true};
        case Code::kAnd: return {{&X::andps, &X::andps, &X::andps}, true};
        case Code::kAndNot: return {{&X::andnps, &X::andnps, &X::andnps}};
        case Code::kOr: return {{&X::orps, &X::orps, &X::orps}, true};
        case Code::kXor: return {{&X::xorps, &X::xorps, &X::xorps}, true};
        case Code::kToFloat: return {{nullptr, &X::cvtpd2ps, &X::cvtdq2ps}};
        case Code::kToDouble: return {{&X::cvtps2pd, nullptr, &X::cvtdq2pd}};
        case Code::kToInt: return {{&X::cvttps2dq, &X::cvttpd2dq}};
        default: return {};
    }
}

// For pshufd: the lane that each lane is taken from.
constexpr uint8_t FromLanes(int a, int b, int c, int d) { return uint8_t(a | b << 2 | c << 4 | d << 6); }

class StepWriter {
public:
    StepWriter(Assembler& assembler, const Routine& routine, bool isWide, int32_t frameEnd)
        : x(assembler),
          mRoutine(routine),
          mList(*routine.primitives),
          mIsWide(isWide),
          mEventsOffset(frameEnd),
          mRegisters(assembler, routine, isWide, frameEnd) {}

    // Jumps have to be sorted and must not overlap, as one pass over the steps serves them all.
    int32_t Write() {
        int32_t position = 0;
        for (const Routine::Jump& jump : mRoutine.jumps) {
            for (; position < jump.begin; ++position) WriteStep(mRoutine.steps[position]);
            Xbyak::Label behind;
            const int32_t guard = mList[mRoutine.steps[position]].guard;
            mRegisters.Begin(guard, -1);
            x.movmskps(x.eax, mRegisters.InRegister(guard));
            mRegisters.End();
            mRegisters.BeforeJump(jump.end);
            // A wide range is skipped only if no lane wants it: a mask set in lane 2 alone gives
            // 4, and 4 & 15 isn't zero. Narrow code looks at lane 0 alone.
            x.test(x.al, mIsWide ? 15 : 1);
            x.jz(behind, x.T_NEAR);
            for (; position < jump.end; ++position) WriteStep(mRoutine.steps[position]);
            x.L(behind);
            mRegisters.AfterJump();
        }
        for (; position < int32_t(mRoutine.steps.size()); ++position) WriteStep(mRoutine.steps[position]);
        return mRegisters.FrameEnd();
    }

private:
    void WriteStep(int32_t step) {
        const Primitive& p = mList[step];
        if (p.code == Code::kConst || p.code == Code::kLoad) return;
        mRegisters.Begin(p.a, p.b);
        switch (p.code) {
            case Code::kShiftLeft:
            case Code::kShiftRight:
            case Code::kShiftSigned: Shift(step, p); break;
            case Code::kWidenMask: {
                // Doubling lane 0 makes a mask of 64 bits from one of 32. The way back needs no
                // instruction, since the lower half is already the narrow mask.
                const Xmm mask = mRegisters.CopyAsResult(step, p.a);
                x.unpcklps(mask, mask);
                break;
            }
            case Code::kNarrowMask: mRegisters.CopyAsResult(step, p.a); break;
            case Code::kInput: Input(mRegisters.NewResult(step), p.index); break;
            case Code::kOutput: Output(mRegisters.InRegister(p.a), p.index); break;
            case Code::kEventValue: x.movss(mRegisters.NewResult(step), x.ptr[x.rbp + x.kSavedValue]); break;
            case Code::kSampleRate:
                x.movss(mRegisters.NewResult(step), x.ptr[x.mState + offsetof(CellState, mSampleRate)]);
                break;
            case Code::kReadElement: ReadElement(step, p); break;
            case Code::kWriteElement: WriteElement(p); break;
            case Code::kStore: mRegisters.Store(p.index, p.signal, p.a); break;
            case Code::kSend: Send(p); break;
            default: p.b < 0 ? Unary(step, p) : Binary(step, p);
        }
        mRegisters.End();
    }

    void Unary(int32_t step, const Primitive& p) {
        // A narrow word is fetched first, so that the result can take over its register if this is
        // the last use. An operand that can be read in place stays in memory.
        mRegisters.Prepare(p.a);
        const Xmm result = mRegisters.NewResult(step, p.a);
        const Instruction instruction = InstructionsOf(p.code).bySignal[size_t(p.signal)];
        mRegisters.WithOperand(p.a, [&](const Operand& a) { (x.*instruction)(result, a); });
    }

    // An instruction overwrites its first operand: best one that isn't needed again, else one that must be fetched.
    void Binary(int32_t step, const Primitive& p) {
        const InstructionRow row = InstructionsOf(p.code);
        // Ranks what it costs to have the operand in the result's register: 2 is nothing, 1 a
        // fetch, 0 an extra move between registers. If a is needed later and b is not, a + b is
        // computed as b += a.
        const auto fitness = [&](int32_t value) {
            return mRegisters.CanOverwrite(value) ? 2 : mRegisters.IsInRegister(value) ? 0 : 1;
        };
        const bool swaps = row.commutes && fitness(p.b) > fitness(p.a);
        const int32_t first = swaps ? p.b : p.a, second = swaps ? p.a : p.b;
        mRegisters.Prepare(second);
        const Xmm result = mRegisters.CopyAsResult(step, first);
        mRegisters.WithOperand(second, [&](const Operand& b) {
            if (const Instruction instruction = row.bySignal[size_t(p.signal)])
                (x.*instruction)(result, b);
            else
                IntegerBinary(p.code, result, b);
        });
    }

    // The default takes whatever has no case of its own, so a new integer operation needs one here
    // or it is written as a division.
    void IntegerBinary(Code code, const Xmm& a, const Operand& b) {
        switch (code) {
            case Code::kAdd: return x.paddd(a, b);
            case Code::kSubtract: return x.psubd(a, b);
            case Code::kEqual: return x.pcmpeqd(a, b);
            case Code::kGreater: return x.pcmpgtd(a, b);
            case Code::kMultiply: return MultiplyIntegers(a, b);
            default: return DivideIntegers(a, b);
        }
    }

    // One instruction multiplies lanes 0 and 2.
    void MultiplyIntegers(const Xmm& a, const Operand& b) {
        if (!mIsWide) return x.pmuludq(a, b);
        // Lanes 1 and 3 move to 0 and 2 for a second multiplication. After shufps the products are
        // in the order 0, 2, 1, 3, and the last pshufd sorts them. The low 32 bits of an unsigned
        // product are right for signed values too.
        x.pshufd(mScratch, a, FromLanes(1, 1, 3, 3));
        x.pshufd(mScratch2, b, FromLanes(1, 1, 3, 3));
        x.pmuludq(a, b);
        x.pmuludq(mScratch, mScratch2);
        x.shufps(a, mScratch, FromLanes(0, 2, 0, 2));
        x.pshufd(a, a, FromLanes(0, 2, 1, 3));
    }

    // Through doubles, two lanes at a time: that is exact and never traps.
    void DivideIntegers(const Xmm& a, const Operand& b) {
        const auto divideLowLanes = [&](const Xmm& dividend, const Operand& divisor) {
            // The divisor is converted first, since x / x may have both operands in the same
            // register.
            x.cvtdq2pd(mScratch2, divisor);
            x.cvtdq2pd(dividend, dividend);
            x.divpd(dividend, mScratch2);
            x.cvttpd2dq(dividend, dividend);
        };
        if (!mIsWide) return divideLowLanes(a, b);
        x.pshufd(mScratch, a, FromLanes(2, 3, 2, 3));
        x.pshufd(mScratch2, b, FromLanes(2, 3, 2, 3));
        // The upper lanes go first, because dividing the lower ones overwrites all of a.
        divideLowLanes(mScratch, mScratch2);
        divideLowLanes(a, b);
        x.punpcklqdq(a, mScratch);
    }

    void Shift(int32_t step, const Primitive& p) {
        const bool left = p.code == Code::kShiftLeft, isSigned = p.code == Code::kShiftSigned;
        if (mList[p.b].code == Code::kConst) {
            const Xmm value = mRegisters.CopyAsResult(step, p.a);
            // A packed shift by 32 or more pushes out every bit, while a shift by CL counts modulo
            // 32. The remainder makes both ways agree: 33 shifts by 1.
            const int count = int(mList[p.b].bits % 32);
            return left ? x.pslld(value, count) : isSigned ? x.psrad(value, count) : x.psrld(value, count);
        }
        // Packed shifts have one count for all lanes, so counts that may differ go through CL.
        // Both operands are in the frame before the result may take over a register.
        x.movaps(x.ptr[x.rbp + x.kLanesA], mRegisters.InRegister(p.a));
        x.movaps(x.ptr[x.rbp + x.kLanesB], mRegisters.InRegister(p.b));
        Gather(mRegisters.NewResult(step, p.a), [&](const Xmm& into, int32_t lane) {
            x.mov(x.eax, x.ptr[x.rbp + (x.kLanesA + 4 * lane)]);
            x.mov(x.ecx, x.ptr[x.rbp + (x.kLanesB + 4 * lane)]);
            left ? x.shl(x.eax, x.cl) : isSigned ? x.sar(x.eax, x.cl) : x.shr(x.eax, x.cl);
            x.movd(into, x.eax);
        });
    }

    // Lanes are written from 0 upward, which Element relies on. The callback may change general
    // registers and the register it is given, but no other: the rest hold lanes that are already
    // done.
    template <class WriteLane>
    void Gather(const Xmm& result, WriteLane writeLane) {
        writeLane(result, 0);
        if (!mIsWide) return;
        writeLane(mScratch, 1);
        x.unpcklps(result, mScratch);
        writeLane(mScratch, 2);
        writeLane(mScratch2, 3);
        x.unpcklps(mScratch, mScratch2);
        x.movlhps(result, mScratch);
    }

    // Takes a lane's index from kLanesA and ECX in place of one outside the array. The limit is set here, beside the
    // access, since any value may be junk after a jump.
    Xbyak::Address Element(int32_t array, int32_t lane) {
        const Table& table = x.mPlan.graph.arrays[array].table;
        x.mov(x.eax, x.ptr[x.rbp + (x.kLanesA + 4 * lane)]);
        x.cmp(x.eax, table.count);
        // The comparison is unsigned, so a negative index is outside as well: with a count of 8,
        // -1 is 0xFFFFFFFF and ECX takes its place.
        x.cmovae(x.eax, x.ecx);
        const Xbyak::RegExp element = x.rax * int(SizeOf(table.element));
        const int32_t offset = x.mPlan.arrayOffsets[array];
        if (offset < 0) {
            // The address becomes part of the code, so the data must stay in place as long as the
            // code may run. RDX then serves the later lanes, which is why lane 0 must come first.
            if (lane == 0) x.mov(x.rdx, reinterpret_cast<uintptr_t>(table.data.get()));
            return x.ptr[x.rdx + element];
        }
        if (!mIsWide) return x.ptr[x.mLaneArrays + element + offset];
        return x.ptr[x.mGroup + element + (x.mBlock.mArraysOffset + lane * x.mBlock.mLaneArraysSize + offset)];
    }

    void ReadElement(int32_t step, const Primitive& p) {
        x.movaps(x.ptr[x.rbp + x.kLanesA], mRegisters.InRegister(p.a));
        // An index outside the array reads element 0.
        x.xor_(x.ecx, x.ecx);
        Gather(mRegisters.NewResult(step, p.a), [&](const Xmm& into, int32_t lane) {
            const Xbyak::Address element = Element(p.index, lane);
            p.signal == Signal::kDouble ? x.movsd(into, element) : x.movss(into, element);
        });
    }

    void WriteElement(const Primitive& p) {
        x.movaps(x.ptr[x.rbp + x.kLanesA], mRegisters.InRegister(p.a));
        if (mRoutine.cause.kind == Cause::kEvent) {
            // Zero leaves the index as it is; a value with all bits set turns it into -1, which
            // Element replaces by the count. This changes lane 0 alone and must come before
            // Element reads it.
            x.mov(x.eax, x.ptr[x.mState + offsetof(CellState, mWritesNowhere)]);
            x.or_(x.ptr[x.rbp + x.kLanesA], x.eax);
        }
        const Xmm values = mRegisters.InRegister(p.b);
        // An index outside writes just behind the last element, so an array that is written needs
        // room for one element more than its count.
        x.mov(x.ecx, x.mPlan.graph.arrays[p.index].table.count);
        for (int32_t lane = 0; lane < (mIsWide ? CellState::kLanes : 1); ++lane) {
            if (lane > 0) x.pshufd(mScratch, values, FromLanes(lane, 0, 0, 0));
            const Xbyak::Address element = Element(p.index, lane);
            p.signal == Signal::kDouble ? x.movsd(element, values) : x.movss(element, lane > 0 ? mScratch : values);
        }
    }

    void Input(const Xmm& value, int32_t port) {
        // The group holds the address of the port's buffer. Narrow code reads four bytes at its
        // lane's place, so lane 2 reads at 8.
        x.mov(x.rax, x.ptr[x.mGroup + x.mBlock.mInputs[port].address]);
        mIsWide ? x.movups(value, x.ptr[x.rax]) : x.movss(value, x.ptr[x.rax + x.mLane * 4]);
    }

    void Output(const Xmm& value, int32_t port) {
        x.mov(x.rax, x.ptr[x.mGroup + x.mBlock.mOutputAddresses[port]]);
        mIsWide ? x.movups(x.ptr[x.rax], value) : x.movss(x.ptr[x.rax + x.mLane * 4], value);
    }

    // The event is always written; it is counted when the mask is set.
    void Send(const Primitive& p) {
        const Xbyak::RegExp event = x.rbp + x.mCount * sizeof(OutputEvent) + mEventsOffset;
        x.mov(x.dword[event + offsetof(OutputEvent, output)], p.index);
        x.movss(x.ptr[event + offsetof(OutputEvent, value)], mRegisters.InRegister(p.a));
        x.movd(x.eax, mRegisters.InRegister(p.b));
        // A set mask adds 1, a clear one 0. If the count is 0 and the first of two events has a
        // clear mask, the second overwrites it and the count ends at 1.
        x.and_(x.eax, 1);
        x.add(x.mCount, x.rax);
    }

    Assembler& x;
    const Routine& mRoutine;
    const std::pmr::vector<Primitive>& mList;
    const bool mIsWide;
    const int32_t mEventsOffset;
    CodeRegisters mRegisters;
    const Xmm mScratch{CodeRegisters::kCount}, mScratch2{CodeRegisters::kCount + 1};
};

}  // namespace

int32_t WriteSteps(Assembler& assembler, const Routine& routine, bool isWide, int32_t frameEnd) {
    return StepWriter(assembler, routine, isWide, frameEnd).Write();
}

}  // namespace ZA::SEC
