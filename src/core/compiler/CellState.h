#pragma once
#include <atomic>
#include <string>
#include <vector>

#include "core/compiler/CompiledCodeBlock.h"

namespace ZA::SEC {

// The memory of a running cell: this head, and behind it one group for every four voices. It keeps its code alive.
struct alignas(16) CellState {
    enum RunState : int32_t { kNew, kStarted, kHasRun, kTakesOver };
    static constexpr int32_t kLanes = 4;
    static constexpr size_t kMaxSize = size_t{1} << 30;

    // Null when there is not enough memory. Until they are published, inputs read 0 and outputs go nowhere.
    // The record is the one that the callback gets; the counter is above 0 while the ensemble replays its values.
    static CellState* Create(const CompiledCodeBlock& code, int32_t voices, float sampleRate,
                             ModuleRuntimeRecord* record, const int32_t* replayDepth);
    static void Destroy(CellState* state);  // null is let pass

    // The same in zeroed memory of the caller's, which the destructor leaves alone.
    static size_t SizeFor(const CompiledCodeBlock& code, int32_t voices);
    CellState(const CompiledCodeBlock& code, int32_t voices, float sampleRate, ModuleRuntimeRecord* record,
              const int32_t* replayDepth);
    ~CellState();

    uint8_t* Group(int32_t group) { return reinterpret_cast<uint8_t*>(this + 1) + group * mpCode->GroupSize(); }
    const uint8_t* Group(int32_t group) const { return const_cast<CellState*>(this)->Group(group); }

    // One value for one voice, else an array padded to groups of four. Ports that the code doesn't have are let pass.
    void PublishInput(int32_t port, const float* values);      // event inputs too: the start reads them there
    void PublishOutput(int32_t port, float* values);           // audio outputs
    void SetEventFlag(int32_t port, int32_t voice, bool set);  // the next mEndInit looks at the input, and clears it

    // A cell whose code is replaced goes on where it stands when what is heard of it stays the same. The new state
    // finds that out while the old one runs, and takes the memories over between two samples; false: it starts anew.
    void PrepareTakeover(const CellState& running);
    bool TakeOver(const CellState& running);

    // What the cell would send on an event. Meanwhile it answers to another record and its events write no array, so
    // that large ones needn't be copied; afterwards it is as before.
    class Trial {
    public:
        Trial(CellState& state, ModuleRuntimeRecord* record);
        ~Trial();
        Trial(const Trial&) = delete;
        Trial& operator=(const Trial&) = delete;

    private:
        CellState& mState;
        ModuleRuntimeRecord* const mpRecord;
        const int32_t mRunState, mWritesNowhere;
        std::vector<uint8_t> mGroups;  // without their arrays
    };

    // Clears what isn't a number: of the arrays one part each time.
    void Heal();

    // Debug Mode, from any thread. While a cell is watched its sample run keeps the value of every output.
    void Watch(bool watch) { mWatch.store(watch, std::memory_order_relaxed); }
    std::string ValueText(Source output);  // in the first voice; of an array its size; empty when there is none

    const CompiledCodeBlock* mpCode;
    const int32_t* mpReplayDepth;
    ModuleRuntimeRecord* mpRecord;
    float mSampleRate;  // write it, then call mEndInit
    float mSeenRate = 0;
    int32_t mVoices;
    RunState mRunState = kNew;
    int32_t mWritesNowhere = 0;  // -1 during a trial: an index that no array has
    std::atomic<int32_t> mWatch = 0;
    uint32_t mHealedParts = 0;
    const CellState* mpPredecessor = nullptr;  // only to know it again
    int32_t mVoicesTaken = 0;                  // from it; the others start
    alignas(16) float mSilence[kLanes] = {};
    float mNowhere[kLanes] = {};
};

// The body of every mEndInit.
int32_t StartCoreCell(ModuleRuntimeRecord* record, EventContext ctx, const CompiledCodeBlock* code);

}  // namespace ZA::SEC
