/*
 * Writes the x86-64 entries of a compiled cell with Xbyak and puts their addresses into the code
 * block. Each run finds the CellState through the record and returns at once if there is none, if
 * it belongs to other code or if it was never started. Voice runs work on one lane and hand their
 * events to the callback at the end; the audio entry loops over the voices, four at a time where
 * it can. Constants and code go into a temporary buffer first, then as a whole into code memory,
 * which is sealed before use.
 */
#include "core/compiler/CodeEntries.h"

#include <algorithm>
#include <cstddef>

#include "core/compiler/CellState.h"
#include "core/compiler/CodeSteps.h"
#include "platform/LargePages.h"

namespace ZA::SEC {
namespace {

using Xbyak::Label;

// Each function writes one entry and answers where it begins. The record comes in RDI.
class EntryWriter {
public:
    EntryWriter(Assembler& assembler, const CodeTargetConfig& target)
        : x(assembler), mBlock(assembler.mBlock), mTarget(target) {}

    size_t EndInit() {
        const size_t entry = Begin();
        // The record and context stay in their argument registers, and the block becomes the third
        // argument. Its address is fixed in the code, so the block mustn't move afterwards.
        x.mov(x.rdx, reinterpret_cast<uintptr_t>(&mBlock));
        x.mov(x.rax, reinterpret_cast<uintptr_t>(&StartCoreCell));
        // A jump, not a call: StartCoreCell returns straight to this entry's caller.
        x.jmp(x.rax);
        return entry;
    }

    size_t ProcessAudio(bool allowWide) {
        const size_t entry = Begin();
        Label refuse, watched;
        FindState(refuse);
        x.mov(Field(offsetof(CellState, mRunState)), CellState::kHasRun);
        x.mov(x.mCount.cvt32(), Field(offsetof(CellState, mVoices)));
        x.cmp(Field(offsetof(CellState, mWatch)), 0);
        x.jne(watched, x.T_NEAR);
        // Both loops end in their own return, so the code behind them is reached only through its
        // label.
        SampleLoops(x.mPlan.sample, allowWide);
        x.L(watched);
        SampleLoops(x.mPlan.watchedSample, allowWide);
        x.L(refuse);
        x.ret();
        return entry;
    }

    // For one voice, which comes in ESI; the value in XMM0, the context in EDX.
    size_t VoiceRun(const Routine& routine) {
        const size_t entry = Begin();
        Label refuse;
        FindState(refuse);
        x.cmp(x.esi, Field(offsetof(CellState, mVoices)));
        // An unsigned comparison, so a negative voice is refused too.
        x.jae(refuse, x.T_NEAR);
        FindVoice();
        if (routine.cause.kind == Cause::kEvent) {
            RefuseReplayedValue(routine.cause.port, refuse);
            // Only events mark the cell as run. Start, join and rate runs leave the state to
            // StartCoreCell, which calls them.
            x.mov(Field(offsetof(CellState, mRunState)), CellState::kHasRun);
        }
        const auto sends = int32_t(std::ranges::count(routine.steps, Code::kSend,
                                                      [&](int32_t step) { return (*routine.primitives)[step].code; }));
        // Room for each send step, rounded down to a multiple of 16: 40 bytes of events give -48 -
        // 40 = -88, thus -96.
        const int32_t events = (x.kFrameHead - sends * int32_t(sizeof(OutputEvent))) & ~15;
        const size_t frame = OpenFrame();
        x.movss(x.ptr[x.rbp + x.kSavedValue], x.xmm0);
        if (sends > 0) {
            // ESI changes its meaning here, from the voice to the count of events sent, so the
            // voice is saved for the callback.
            x.mov(x.ptr[x.rbp + x.kSavedVoice], x.esi);
            x.mov(x.ptr[x.rbp + x.kSavedContext], x.edx);
            x.xor_(x.esi, x.esi);
        }
        SetFrameEnd(frame, WriteSteps(x, routine, false, events));
        if (sends > 0 && mTarget.onEventOutput) SendEvents(events);
        x.leave();
        // The refusals jump here from before the frame was opened, so they must land behind the
        // leave.
        x.L(refuse);
        x.ret();
        return entry;
    }

private:
    Xbyak::Address Field(size_t offset) const { return x.dword[x.mState + offset]; }

    size_t Begin() {
        x.align(16);
        return x.getSize();
    }

    // Leaves the state in mState and the first group, whose address the record holds, in mGroup.
    // RAX is overwritten.
    void FindState(Label& refuse) {
        x.mov(x.mState, x.ptr[x.rdi + mTarget.blockOffset]);
        x.test(x.mState, x.mState);
        x.jz(refuse, x.T_NEAR);
        x.mov(x.rax, reinterpret_cast<uintptr_t>(&mBlock));
        x.cmp(x.rax, x.ptr[x.mState + offsetof(CellState, mpCode)]);
        x.jne(refuse, x.T_NEAR);
        x.cmp(Field(offsetof(CellState, mRunState)), CellState::kNew);
        x.je(refuse, x.T_NEAR);
        x.mov(x.mGroup, x.ptr[x.rdi + mTarget.groupOffset]);
    }

    // Splits the voice in ESI: voice 6 gives group 6 >> 2 = 1 and lane 6 & 3 = 2.
    void FindVoice() {
        x.mov(x.eax, x.esi);
        x.shr(x.eax, 2);
        x.imul(x.rax, x.rax, int32_t(mBlock.GroupSize()));
        x.add(x.mGroup, x.rax);
        x.mov(x.mLane.cvt32(), x.esi);
        x.and_(x.mLane.cvt32(), CellState::kLanes - 1);
        FindLaneArrays();
    }

    void FindLaneArrays() {
        if (mBlock.mLaneArraysSize == 0) return;
        x.imul(x.rax, x.mLane, mBlock.mLaneArraysSize);
        x.lea(x.mLaneArrays, x.ptr[x.mGroup + x.rax + mBlock.mArraysOffset]);
    }

    // While the ensemble replays, a value with the same bits as the input's last one is dropped.
    // Needs mGroup and mLane, so FindVoice comes first.
    void RefuseReplayedValue(int32_t port, Label& refuse) {
        Label live;
        x.mov(x.rax, x.ptr[x.mState + offsetof(CellState, mpReplayDepth)]);
        x.cmp(x.dword[x.rax], 0);
        x.jle(live);
        x.movd(x.eax, x.xmm0);
        x.cmp(x.eax, x.ptr[x.mGroup + x.mLane * 4 + mBlock.mInputs[port].lastValue]);
        x.je(refuse, x.T_NEAR);
        x.L(live);
    }

    // Its size is known only after the steps: answers the place for SetFrameEnd.
    size_t OpenFrame() {
        x.push(x.rbp);
        x.mov(x.rbp, x.rsp);
        // The large number forces a 32-bit operand, whose four bytes end the instruction and can
        // be rewritten later; a small one would be encoded in a single byte.
        x.sub(x.rsp, INT32_MAX);
        return x.getSize() - sizeof(int32_t);
    }
    void SetFrameEnd(size_t place, int32_t frameEnd) { x.rewrite(place, uint32_t(-frameEnd), sizeof(int32_t)); }

    // The spills are given back first: deliveries may nest thousands deep.
    void SendEvents(int32_t events) {
        Label none;
        x.test(x.esi, x.esi);
        x.jz(none);
        // Events lie at a multiple of 16 below RBP, so the stack is also aligned as the call needs
        // it.
        x.lea(x.rsp, x.ptr[x.rbp + events]);
        // The state's record, not the one in RDI, so that a Trial gets the events. It must be read
        // before R8, which is mState, takes the context.
        x.mov(x.rdi, x.ptr[x.mState + offsetof(CellState, mpRecord)]);
        // The count leaves ESI before RSI takes the address of the events.
        x.mov(x.edx, x.esi);
        x.mov(x.rsi, x.rsp);
        x.mov(x.ecx, x.ptr[x.rbp + x.kSavedVoice]);
        x.mov(x.r8d, x.ptr[x.rbp + x.kSavedContext]);
        x.mov(x.rax, reinterpret_cast<uintptr_t>(mTarget.onEventOutput));
        x.call(x.rax);
        x.L(none);
    }

    void SampleLoops(const Routine& routine, bool allowWide) {
        Label narrow;
        // Routines with doubles have only the narrow loop. A single voice takes it as well, since
        // its memory has just one lane of arrays.
        if (allowWide && !routine.hasDoubles) {
            x.cmp(x.esi, 1);
            x.je(narrow, x.T_NEAR);
            SampleLoop(routine, true);
        }
        x.L(narrow);
        SampleLoop(routine, false);
    }

    void SampleLoop(const Routine& routine, bool isWide) {
        Label next, done;
        const size_t frame = OpenFrame();
        if (!isWide) x.xor_(x.mLane.cvt32(), x.mLane.cvt32());
        x.align(16);
        x.L(next);
        if (!isWide) FindLaneArrays();
        SetFrameEnd(frame, WriteSteps(x, routine, isWide, x.kFrameHead));
        // Six voices take two wide passes, 6 - 4 = 2 and 2 - 4 = -2. The second also works on two
        // lanes without a voice, which is why the port arrays are padded to four.
        x.sub(x.esi, isWide ? CellState::kLanes : 1);
        x.jle(done);
        if (!isWide) {
            x.inc(x.mLane.cvt32());
            // After lane 3 the count wraps to 0, and only then does the loop go on to the next
            // group.
            x.and_(x.mLane.cvt32(), CellState::kLanes - 1);
            x.jnz(next, x.T_NEAR);
        }
        x.add(x.mGroup, uint32_t(mBlock.GroupSize()));
        x.jmp(next, x.T_NEAR);
        x.L(done);
        x.leave();
        x.ret();
    }

    Assembler& x;
    const CompiledCodeBlock& mBlock;
    const CodeTargetConfig& mTarget;
};

}  // namespace

void WriteEntries(const Plan& plan, const CodeTargetConfig& target, bool allowWide, CompiledCodeBlock& block) {
    std::vector<const Routine*> routines = {&plan.start, &plan.join, &plan.rate, &plan.sample, &plan.watchedSample};
    for (const Routine& routine : plan.events) routines.push_back(&routine);

    // More than any step or entry takes in both widths together. Pages that aren't written cost nothing.
    constexpr size_t kRoomPerStep = 384, kRoomPerEntry = 1024;
    size_t room = 0;
    // A routine of 10 steps gets 1024 + 3840 = 4864 bytes. The buffer can't grow: Xbyak throws
    // when a caller's buffer is full.
    for (const Routine* routine : routines) room += kRoomPerEntry + kRoomPerStep * routine->steps.size();
    std::pmr::monotonic_buffer_resource memory(platform::GetLargePageMemory());
    auto* const buffer = static_cast<uint8_t*>(memory.allocate(room));
    Assembler assembler(buffer, room, plan, block);
    // The steps look their constants up by place, so all routines' constants must be in before the
    // first entry.
    for (const Routine* routine : routines) assembler.AddConstants(*routine);

    EntryWriter writer(assembler, target);
    const size_t audio = plan.graph.isAudio ? writer.ProcessAudio(allowWide) : 0;
    std::vector<size_t> events;
    // The order of plan.events is kept down to mProcessEventIn, where CatchUp counts on it.
    for (const Routine& routine : plan.events) events.push_back(writer.VoiceRun(routine));
    const size_t start = writer.VoiceRun(plan.start), join = writer.VoiceRun(plan.join),
                 rate = writer.VoiceRun(plan.rate), endInit = writer.EndInit();

    block.mMemory = platform::CodeMemory(assembler.getSize());
    uint8_t* code = block.mMemory.Data();
    std::copy_n(buffer, assembler.getSize(), code);
    block.mMemory.Seal();
    block.mBlockOffset = target.blockOffset;
    // Entries were noted as offsets in the buffer, so they hold from the new start as well.
    block.mEndInit = reinterpret_cast<decltype(block.mEndInit)>(code + endInit);
    block.mStartRun = reinterpret_cast<CompiledCodeBlock::Run>(code + start);
    block.mJoinRun = reinterpret_cast<CompiledCodeBlock::Run>(code + join);
    block.mRateRun = reinterpret_cast<CompiledCodeBlock::Run>(code + rate);
    if (plan.graph.isAudio) block.mProcessAudio = reinterpret_cast<ModuleKernel>(code + audio);
    for (size_t event : events) block.mProcessEventIn.push_back(reinterpret_cast<EventHandler>(code + event));
}

}  // namespace ZA::SEC
