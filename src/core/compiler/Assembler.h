#pragma once
#include <xbyak/xbyak.h>

#include <memory>
#include <unordered_map>

#include "core/compiler/Plan.h"

namespace ZA::SEC {

// Writes a cell's code into a plain buffer, behind its constants. The code may be moved as a whole.
class Assembler : public Xbyak::CodeGenerator {
public:
    Assembler(uint8_t* buffer, size_t size, const Plan& plan, const CompiledCodeBlock& block)
        : CodeGenerator(size, buffer), mPlan(plan), mBlock(block) {}

    // Before any code.
    void AddConstants(const Routine& routine) {
        for (int32_t step : routine.steps) {
            const Primitive& primitive = (*routine.primitives)[step];
            if (primitive.code != Code::kConst || !mConstants.emplace(Repeated(primitive), getSize()).second) continue;
            dq(Repeated(primitive));
            dq(Repeated(primitive));
        }
    }
    int32_t PlaceOfConstant(const Primitive& primitive) const { return int32_t(mConstants.at(Repeated(primitive))); }

    const Plan& mPlan;
    const CompiledCodeBlock& mBlock;

    // What the registers hold in a routine. RAX, RCX and RDX are for anybody.
    const Xbyak::Reg64 mState = r8;
    const Xbyak::Reg64 mGroup = r9;
    const Xbyak::Reg64 mLane = r10;        // narrow code
    const Xbyak::Reg64 mLaneArrays = r11;  // narrow code
    const Xbyak::Reg64 mCount = rsi;       // in a sample the voices to go, else the events to send

    // The frame, downwards from RBP. Below kFrameHead lie the events to send, below them the spilled values.
    static constexpr int32_t kSavedVoice = -4, kSavedContext = -8, kSavedValue = -12;
    static constexpr int32_t kLanesA = -32, kLanesB = -48;  // for work that goes lane by lane
    static constexpr int32_t kFrameHead = -48;

private:
    static Bits Repeated(const Primitive& constant) {
        return constant.signal == Signal::kDouble ? constant.bits : constant.bits << 32 | constant.bits;
    }

    std::unordered_map<Bits, size_t> mConstants;
};

}  // namespace ZA::SEC
