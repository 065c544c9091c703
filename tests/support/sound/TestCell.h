/*
 * Compiles a flat list and runs the generated code on a bare runtime record, with its state in
 * memory that ends at a fence. A test fills mIn, calls EndInit, then calls Sample or Event, and
 * reads the results from mOut and mSent. The generated code finds its state through the record
 * fields named in Target and reports events through Receive. At the end of the header are a
 * synthesizer voice as text and the function that sets its three inputs.
 */
#pragma once
#include <sys/mman.h>

#include <algorithm>
#include <stdexcept>
#include <vector>

#include "core/compiler/CellState.h"
#include "core/compiler/Compiler.h"
#include "core/compiler/Primitives.h"
#include "core/compiler/TextForm.h"
#include "engine/ModuleRuntimeRecord.h"

// Memory that ends at a page which nobody may touch: the sanitizers don't see into generated code.
class FencedMemory {
public:
    // The size is rounded up to whole pages, plus one for the fence. 5000 bytes need 8192 + 4096 =
    // 12288, and mpData lies 3192 bytes in, so that byte 5000 is the first of the fence. As the
    // end is what lies on a page boundary, mpData is only as aligned as the size is.
    explicit FencedMemory(size_t size) : mMapped((size + kPage - 1) / kPage * kPage + kPage) {
        mpStart =
            static_cast<uint8_t*>(mmap(nullptr, mMapped, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
        // Any read or write here now stops the program at the very instruction that does it.
        mprotect(mpStart + mMapped - kPage, kPage, PROT_NONE);
        mpData = mpStart + mMapped - kPage - size;
    }
    ~FencedMemory() { munmap(mpStart, mMapped); }
    // A copy would unmap the same pages a second time.
    FencedMemory(const FencedMemory&) = delete;

    void* mpData;

private:
    // mprotect takes only addresses on a page boundary, so this has to be a multiple of the
    // system's page size.
    static constexpr size_t kPage = 4096;
    size_t mMapped;
    uint8_t* mpStart;
};

// A compiled cell on a bench, without a document around it.
class TestCell : public ModuleRuntimeRecord {
public:
    struct Sent {
        int32_t voice, output;
        float value;
    };

    // The constructor must fill the same two fields that are named here, as the generated code
    // reads them at these offsets.
    static ZA::SEC::CodeTargetConfig Target() {
        return {offsetof(ModuleRuntimeRecord, mpLaneBlock), offsetof(ModuleRuntimeRecord, mTypeData), &Receive};
    }

    // Members are set up in the order of their declaration, and each needs those before it: the
    // size comes from the code, and the state needs both the memory and the address of
    // mReplayDepth.
    TestCell(const ZA::SEC::FlatList& list, int32_t voices, const ZA::SEC::CompileOptions& options = {})
        : ModuleRuntimeRecord{},
          mCode(CompileOrThrow(list, options)),
          mMemory(ZA::SEC::CellState::SizeFor(*mCode, voices)),
          mState(*new (mMemory.mpData) ZA::SEC::CellState(*mCode, voices, 44100, this, &mReplayDepth)) {
        mpLaneBlock = reinterpret_cast<float*>(&mState);
        mTypeData = reinterpret_cast<uintptr_t>(mState.Group(0));
        // Several voices are rounded up to whole groups of four: 5 voices get 8 values, while a
        // single one gets just 1.
        const std::vector<float> values(voices == 1 ? 1 : (voices + 3) / 4 * 4);
        mIn.assign(mCode->mInputs.size(), values);
        mOut.assign(mCode->mOutputAddresses.size(), values);
        // The state is given the addresses of these buffers, so the vectors must not be resized
        // from here on.
        for (size_t port = 0; port < mIn.size(); ++port) mState.PublishInput(int32_t(port), mIn[port].data());
        for (size_t port = 0; port < mOut.size(); ++port) mState.PublishOutput(int32_t(port), mOut[port].data());
    }
    ~TestCell() {
        // The state was built by placement new, so nothing else destroys it. The code goes next,
        // and only then is there released code to free.
        mState.~CellState();
        mCode.reset();
        ZA::SEC::FreeReleasedCode();
    }

    void EndInit() { mCode->mEndInit(this, kAudioContext); }
    void Sample() { mCode->mProcessAudio(this); }
    // For cells with at least one input and one output; only the first voice of the first port is
    // set and read.
    float Sample(float in) {
        mIn[0][0] = in;
        Sample();
        return mOut[0][0];
    }
    void Event(int32_t port, float value, int32_t voice = 0) {
        // Only inputs with a flag of 0 or more have an event handler, so the port number has to be
        // turned into a handler number. With flags -1, 0, 1, port 2 has one such input before it
        // and uses handler 1. The port itself must have a handler too.
        const auto before = std::count_if(mCode->mInputs.begin(), mCode->mInputs.begin() + port,
                                          [](const auto& input) { return input.flag >= 0; });
        mIn[port][voice] = value;
        mCode->mProcessEventIn[before](this, voice, value, kAudioContext);
    }

    ZA::SEC::FlushToZero mFlush;
    ZA::SEC::CodeHolder mCode;
    FencedMemory mMemory;
    int32_t mReplayDepth = 0;
    ZA::SEC::CellState& mState;
    std::vector<std::vector<float>> mIn, mOut;  // by port and voice
    // In the order of arrival; nothing here empties it between calls.
    std::vector<Sent> mSent;

private:
    static ZA::SEC::CodeHolder CompileOrThrow(const ZA::SEC::FlatList& list, const ZA::SEC::CompileOptions& options) {
        ZA::SEC::Compiled compiled = ZA::SEC::Compile(list, "Test", Target(), options);
        if (!compiled.code) throw std::logic_error(compiled.error);
        // Returning a member of a local doesn't move it by itself, hence the explicit move.
        return std::move(compiled.code);
    }
    static int32_t Receive(ModuleRuntimeRecord* record, const ZA::SEC::OutputEvent* events, int32_t count,
                           int32_t voice, EventContext ctx) {
        // The frame address shows whether the generated code kept the stack aligned to 16 bytes
        // for its call. An exception would have to pass through generated frames, so this aborts
        // instead.
        if (ctx != kAudioContext || reinterpret_cast<uintptr_t>(__builtin_frame_address(0)) % 16 != 0) std::abort();
        for (int32_t i = 0; i < count; ++i)
            static_cast<TestCell*>(record)->mSent.push_back({voice, events[i].output, events[i].value});
        return count;
    }
};

// Two smoothed saws, a saturating four-pole filter and an envelope. Its event inputs: F, Cut, G.
constexpr const char* kSynthVoiceText = R"(
    f = In ("F"; Event)    cut = In ("Cut"; Event)    gate = In ("G"; Event)    f2 = Multiply (f, 1.007)

    t1 = Add (Unit Delay (p1), Divide (f, SR.R))    r1 = Router (t1, Compare (t1, 1; >=))
    p1 = Merge (r1.0, Subtract (r1.1, 1))           n1 = Divide (SR.R, f)
    a1 = Maximum (Subtract (1, Multiply (p1, n1)), 0)
    b1 = Maximum (Add (1, Multiply (Subtract (p1, 1), n1)), 0)
    saw1 = Subtract (Add (Subtract (Add (p1, p1), 1), Multiply (a1, a1)), Multiply (b1, b1))

    t2 = Add (Unit Delay (p2), Divide (f2, SR.R))   r2 = Router (t2, Compare (t2, 1; >=))
    p2 = Merge (r2.0, Subtract (r2.1, 1))           n2 = Divide (SR.R, f2)
    a2 = Maximum (Subtract (1, Multiply (p2, n2)), 0)
    b2 = Maximum (Add (1, Multiply (Subtract (p2, 1), n2)), 0)
    saw2 = Subtract (Add (Subtract (Add (p2, p2), 1), Multiply (a2, a2)), Multiply (b2, b2))

    o = Unit Delay (e)    e = Add (o, Multiply (Subtract (gate, o), Select (0.0005, 0.01, Compare (gate, 0; >))))
    g = Add (Multiply (Divide (Multiply (cut, 6.2831855), SR.R), e), 0.01)
    x = Minimum (Maximum (Subtract (Multiply (Add (saw1, saw2), 0.5), Multiply (3, z4)), -3), 3)
    q = Multiply (x, x)   y0 = Divide (Multiply (x, Add (27, q)), Add (27, Multiply (9, q)))
    z1 = Unit Delay (y1)  y1 = Add (z1, Multiply (Subtract (y0, z1), g))
    z2 = Unit Delay (y2)  y2 = Add (z2, Multiply (Subtract (y1, z2), g))
    z3 = Unit Delay (y3)  y3 = Add (z3, Multiply (Subtract (y2, z3), g))
    z4 = Unit Delay (y4)  y4 = Add (z4, Multiply (Subtract (y3, z4), g))
    Out (Multiply (y4, e)))";

// The ports follow the order in the text: F, Cut, G. Voice 0 gets 50 and 400, voice 3 gets 89 and
// 550, so no two voices compute the same. The inputs are set before EndInit, so that its first run
// already sees them.
inline void StartSynthVoices(TestCell& cell) {
    for (int32_t voice = 0; voice < cell.mState.mVoices; ++voice) {
        cell.mIn[0][voice] = float(50 + 13 * voice);
        cell.mIn[1][voice] = float(400 + 50 * voice);
        cell.mIn[2][voice] = 1;
    }
    cell.EndInit();
}
