#pragma once
#include <atomic>
#include <memory>
#include <vector>

#include "core/compiler/LivePart.h"
#include "model/Forward.h"
#include "platform/CodeMemory.h"

namespace ZA::SEC {

struct CellState;

struct OutputEvent {
    int32_t output;
    float value;
};

// How generated code finds its state in a record, and whom it gives its events. The callback throws nothing.
struct CodeTargetConfig {
    int32_t blockOffset = 0;  // of the record's pointer to the CellState
    int32_t groupOffset = 0;  // of its pointer to CellState::Group (0)
    int32_t (*onEventOutput)(ModuleRuntimeRecord*, const OutputEvent*, int32_t count, int32_t voice,
                             EventContext) = nullptr;
};

// The machine code of one cell, and the layout of the state that it works on. Its entries return at once when the
// record has no state or that of other code; all but mEndInit also before the start.
struct CompiledCodeBlock {
    // The first calls start every voice. Once the cell has run, it only learns of a new rate and of flagged event
    // inputs whose value has changed.
    int32_t (*mEndInit)(ModuleRuntimeRecord*, EventContext) = nullptr;
    ModuleKernel mProcessAudio = nullptr;       // null in an event cell
    std::vector<EventHandler> mProcessEventIn;  // one per event input, in the order of the pins

    std::vector<LoopMark> mLoopMarks;

    // The rest is the compiler's own. Offsets count from the start of a group of four voices; -1: there is none.
    struct Input {
        int32_t address = -1;
        int32_t flag = -1;  // event inputs: a word each
        int32_t lastValue = -1;
    };
    struct WrittenArray {
        int32_t table;
        int32_t offset;  // among the arrays of one voice
    };
    struct Shown {  // where Debug Mode finds the value of an output
        enum Kind : uint8_t { kNothing, kWord, kFixed } kind = kNothing;
        Signal signal = Signal::kFloat;
        int32_t offset = -1;
        double value = 0;
    };
    struct Piece {  // of the memory; it has no bytes when the offset is -1
        int32_t offset;
        int32_t bytes;
    };
    using Run = void (*)(ModuleRuntimeRecord*, int32_t voice, float unused, EventContext);

    std::vector<Input> mInputs;
    std::vector<int32_t> mOutputAddresses;
    int32_t mWordsOffset = 0;  // what a start clears: from here to the arrays
    int32_t mArraysOffset = 0;
    int32_t mLaneArraysSize = 0;  // the written arrays of one voice
    std::vector<Table> mTables;
    std::vector<WrittenArray> mWrittenArrays;
    std::vector<std::array<Shown, 2>> mShown;  // per entry of the list
    Run mStartRun = nullptr;
    Run mJoinRun = nullptr;  // in place of a start, once the memories of the live part are there
    Run mRateRun = nullptr;
    int32_t mBlockOffset = 0;

    // Equal live parts have these in the same order.
    LivePart mLivePart;
    std::vector<Piece> mLiveWords;      // of a group, with the bytes of one voice
    std::vector<Piece> mLiveArrays;     // of a voice's arrays
    std::vector<int32_t> mLiveOutputs;  // ports
    platform::CodeMemory mMemory;

    size_t GroupSize() const { return size_t(mArraysOffset) + 4 * size_t(mLaneArraysSize); }

    mutable std::atomic<int32_t> mUsers = 1;  // its owner, and every state made for it
    mutable const CompiledCodeBlock* mpNextReleased = nullptr;
};

// Any thread, without a lock: a block that nobody uses any more waits for FreeReleasedCode. Null is let pass.
void ReleaseCompiledCode(const CompiledCodeBlock* code);
void FreeReleasedCode();  // the GUI thread; the compile queue calls it with every delivery

struct CodeReleaser {
    void operator()(const CompiledCodeBlock* code) const { ReleaseCompiledCode(code); }
};
using CodeHolder = std::unique_ptr<CompiledCodeBlock, CodeReleaser>;

}  // namespace ZA::SEC
