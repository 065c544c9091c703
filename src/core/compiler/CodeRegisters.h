#pragma once
#include <array>
#include <vector>

#include "core/compiler/Assembler.h"

namespace ZA::SEC {

// Where the values of one routine are while its code is written: in an XMM register, at a home in memory, or both.
// Constants and loads start at home and cost nothing until they are used. When the registers run out, the value that
// is needed last gives up its own.
class CodeRegisters {
public:
    static constexpr int32_t kCount = 14;  // the other two are scratch

    CodeRegisters(Assembler& assembler, const Routine& routine, bool isWide, int32_t frameEnd);

    // A value's registers are safe from Begin to End. Every value that the step uses is named in Begin.
    void Begin(int32_t a, int32_t b);
    void End();

    bool CanOverwrite(int32_t value) const;  // it is in a register and this step is its last
    bool IsInRegister(int32_t value) const { return mValues[value].reg >= 0; }
    Xbyak::Xmm InRegister(int32_t value);
    Xbyak::Xmm NewResult(int32_t result, int32_t operand = -1);  // the operand's own if that may be overwritten
    Xbyak::Xmm CopyAsResult(int32_t result, int32_t operand);

    // Calls `use` with a register or, where all 16 bytes may be read there, an address.
    template <class Use>
    void WithOperand(int32_t value, Use use) {
        if (IsInRegister(value) || !IsWholeAtHome(value))
            use(InRegister(value));
        else
            use(HomeOf(value));
    }
    void Prepare(int32_t value) {
        WithOperand(value, [](const Xbyak::Operand&) {});
    }

    void Store(int32_t word, Signal signal, int32_t value);

    // Around steps that may be jumped over.
    void BeforeJump(int32_t end);
    void AfterJump();

    int32_t FrameEnd() const { return mFrameEnd; }

private:
    enum class Home : uint8_t { kNone, kConstant, kWord, kFrame };
    struct Value {
        int32_t reg = -1;
        Home home = Home::kNone;
        Signal signal = Signal::kFloat;
        int32_t madeInJump = 0;
        int32_t offset = 0;
        int32_t nextUse = 0, usesEnd = 0;  // in mUses
    };

    void ListUses(const Routine& routine);
    bool IsDead(int32_t value) const { return mValues[value].nextUse == mValues[value].usesEnd; }
    bool IsWholeAtHome(int32_t value) const { return mIsWide || mValues[value].home != Home::kWord; }
    Xbyak::Address HomeOf(int32_t value) const;
    Xbyak::Address WordAt(int32_t offset, Signal signal) const;
    void Fetch(const Xbyak::Xmm& reg, int32_t value);
    void GiveHome(int32_t value);
    int32_t FreeRegister();
    Xbyak::Xmm Assign(int32_t reg, int32_t value);
    void Forget(int32_t reg);

    Assembler& x;
    const bool mIsWide;
    int32_t mFrameEnd;
    std::vector<Value> mValues;
    std::vector<int32_t> mUses;  // positions among the steps, value by value
    std::vector<int32_t> mFreeSlots;
    std::vector<std::pair<int32_t, int32_t>> mLoads;  // word and value, sorted
    std::array<int32_t, kCount> mHeld, mHeldAtJump;
    std::array<int32_t, 2> mOperands = {-1, -1};
    int32_t mResult = -1;
    int32_t mJump = 0;  // the end of the one that is open
};

}  // namespace ZA::SEC
