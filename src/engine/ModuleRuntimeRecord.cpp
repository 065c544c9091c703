/*
 * Manages the memory of a module's run-time record and the passage of its values to a successor.
 * InitFromModule sets the counts, AllocateState turns them into blocks, CarryOverValues fills a
 * new record from the one it replaces, and Reset gives the blocks back. With one voice the state
 * is a plain row of words; with more it begins with a table of pointers, one for each word, to
 * rows of whole groups of four lanes. Caches for outputs that feed more voices follow in the same
 * block. mSettledVoices tells how many voices hold values that count.
 */
#include "engine/ModuleRuntimeRecord.h"

#include <utility>

#include "core/compiler/CellState.h"
#include "core/model/Instrument.h"
#include "dsp/kernels/KernelSet.h"
#include "dsp/tables/DspTables.h"
#include "engine/EngineHeap.h"
#include "engine/routines/Routines.h"
#include "model/catalogue/ModuleDefinition.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/K5XData.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "tools/NoNumbers.h"

static constexpr int32_t kLanes = 4;

// Rounds up: 5 voices need 2 groups, and none need 0.
static int32_t GroupsOf(int32_t voices) { return (voices + kLanes - 1) / kLanes; }

// The room for the words, in floats. The caches behind them begin where eight voices are read at once.
static size_t RoomForWords(const ModuleRuntimeRecord& record) {
    // With several voices mNumGroups must be set already: 3 words for 5 voices take 3 * 2 * 4 = 24
    // floats. With one voice, 3 words take 8 floats and 9 take 16.
    if (record.mNumVoices > 1) return size_t(record.mNumStateWords) * record.mNumGroups * kLanes;
    return (size_t(record.mNumStateWords) + 7) / 8 * 8;
}

// Many inputs share this block, so nobody may write through the pointer, though its type would
// allow it.
float* Silence() { return const_cast<float*>(SilenceBlock.mValues); }

template <class T>
static void FreeBlock(T*& block) {
    // The pointer is cleared along with the block, so a second Reset finds null, which may be
    // freed.
    FreeEngineBlock(std::exchange(block, nullptr));
}

// ---- Sending

void ModuleRuntimeRecord::SetOutputCache(int32_t output, float value) {
    if (output < mNumEventOutputs && mpOutputLists[output].outputCache)
        std::fill_n(mpOutputLists[output].outputCache, mCacheLength, value);
}

// Only the first voice of the word is written. The cache is filled before the sending, so that a
// listener which reads it at once finds the new value.
void ModuleRuntimeRecord::SetOutputAndSend(int32_t stateWord, float value, int32_t output, EventContext ctx) {
    if (mpState && stateWord < mNumStateWords) *Word(stateWord) = value;
    if (output >= mNumEventOutputs) return;
    SetOutputCache(output, value);
    mpOutputLists[output].SendToAllVoices(value, ctx);
}

// The voice isn't checked; it must lie within the lanes of the record.
void ModuleRuntimeRecord::SetVoiceState(int32_t voice, int32_t stateWord, float value) {
    if (mpState && stateWord < mNumStateWords) Word(stateWord)[voice] = value;
}

// ---- Building

// One list per event output.
int32_t ModuleRuntimeRecord::CountEventOutputs(const TSModul& module) {
    int32_t count = 0;
    for (int32_t i = 0; i < module.mNumOutPorts; ++i) count += module.mppOutPort[i]->IsEvent();
    // The descriptor may ask for more lists than there are event outputs: with 1 output and 2
    // lists asked for, 2 are made. Modules with adaptive ports get exactly as many as they have
    // now.
    return std::max(count, module.HasAdaptivePorts() ? 0 : module.mpDescriptor->CountEventOutputLists());
}

void ModuleRuntimeRecord::InitFromModule(TSModul* module) {
    *this = {};
    const ModuleDescriptor& descriptor = *module->mpDescriptor;
    mpModule = module;
    mpInstrument = module->mpInstr;
    mNumVoices = module->NumVoices();
    mNumInputs = descriptor.CountInputPointers();
    mNumStateWords = descriptor.mNumStateWords;
    // For these two types mTypeData holds the address of the engine; other types use the same
    // field for other things.
    if (module->mType == ModuleType::kAudioIn || module->mType == ModuleType::kAudioOut)
        mTypeData = reinterpret_cast<uintptr_t>(module->mpEnsemble->mAudioEngine);
    mNumEventOutputs = CountEventOutputs(*module);
    // The record owns this array. Reset only empties the lists; FreeEventOutputLists gives them
    // back.
    if (mNumEventOutputs) mpOutputLists = new OutputConnectionList[mNumEventOutputs];
}

void ModuleRuntimeRecord::ApplyDefinitionCounts() {
    if (mpModule->mpDefinition) mpModule->mpDefinition->ShapeRuntimeRecord(this);
}

void ModuleRuntimeRecord::FreeEventOutputLists() {
    delete[] mpOutputLists;
    mpOutputLists = nullptr;
    mNumEventOutputs = 0;
}

// Their words lie as their curve has it, which the record notes.
static bool IsRouting(int32_t type) {
    return type == ModuleType::kSelector || type == ModuleType::kDistributor || type == ModuleType::kRouterM1 ||
           type == ModuleType::kRouter1M;
}

// The order matters: the cache counts and groups determine the size of the state, the outputs can
// find their caches only once the state exists, and a core cell is told the addresses last.
// Inputs, state and core state that are there already are kept.
void ModuleRuntimeRecord::AllocateState() {
    mNumCachedOutputs = CountFanOutOutputs();
    mCacheLength = mNumCachedOutputs ? LargestFanOutVoices() : 0;
    mNumCacheGroups = GroupsOf(mCacheLength);
    mNumGroups = mNumVoices == 1 ? 0 : GroupsOf(mNumVoices);
    const int32_t lanes = mNumVoices == 1 ? 1 : mNumGroups * kLanes;
    if (mpModule->IsCoreCell()) {
        if (!GetCoreState()) AllocateCoreState();
    } else if (mNumVoices > 1) {
        // One copy of the rate for each lane, so that four voices can be loaded at once; a single
        // voice does without.
        mpLaneBlock = static_cast<float*>(NewEngineBlock(kLanes * sizeof(float)));
        std::fill_n(mpLaneBlock, kLanes, mRateConstant);
    }
    if (mNumInputs && !mppInputs) {
        mppInputs = static_cast<float**>(NewEngineBlock(mNumInputs * sizeof(float*)));
        // Each input can be read at once, even before anything is connected.
        std::fill_n(mppInputs, mNumInputs, Silence());
    }
    if (mNumStateWords && !mpState) {
        const size_t room =
            (RoomForWords(*this) + size_t(mNumCachedOutputs) * mNumCacheGroups * kLanes) * sizeof(float);
        if (mNumVoices == 1) {
            mpState = NewEngineBlock(room);
        } else {
            // The table is filled up to a multiple of 32 bytes, so that the rows behind it keep
            // the alignment of the block: 5 pointers of 8 bytes take 64 bytes instead of 40.
            const size_t table = (mNumStateWords * sizeof(float*) + 31) / 32 * 32;
            mpState = NewEngineBlock(table + room);
            auto* first = reinterpret_cast<float*>(static_cast<char*>(mpState) + table);
            // With 5 voices, hence 2 groups, word 2 begins 16 floats after word 0.
            for (int32_t k = 0; k < mNumStateWords; ++k)
                static_cast<float**>(mpState)[k] = first + size_t(k) * mNumGroups * kLanes;
        }
        mpVoiceStates = MakeVoiceStates(mpModule, lanes);
    }
    for (int32_t i = 0; i < mpModule->mNumOutPorts; ++i) {
        TOutPort* output = mpModule->mppOutPort[i];
        const int32_t list = output->IsEvent() ? output->GetConnectionListIndex(this) : -1;
        if (list < 0) continue;
        mpOutputLists[list].fanOutRank = FanOutRank(output);
        mpOutputLists[list].outputCache = FanOutBuffer(mpOutputLists[list].fanOutRank);
        output->MakeTimes(lanes);
        mpOutputLists[list].output = output;
        // Noted for later, when the ports have moved: ReadOutput then finds the value of this
        // output in the old record.
        mpOutputLists[list].outputWord = output->mSlot;
    }
    // CarryOverValues compares this mode between two records to see whether their words lie alike.
    if (IsRouting(mpModule->mType)) mTypeData = mpModule->mOptionBits & TSModul::kModeMask;
    if (mpModule->IsCoreCell()) {
        PublishCoreOutputs();
        PublishCoreInputs();
    }
}

void ModuleRuntimeRecord::SetRateConstant(float rate) {
    // Only a record that has run already can have a new rate, and only if its module has a kernel.
    // A fresh successor gets its first rate without this mark.
    if (rate != mRateConstant && mSettledVoices) mHasNewRate = ChooseModuleKernel(mpModule, false) != nullptr;
    mRateConstant = rate;
    // A rate of 0 is noted in the record, but the lanes keep the last one.
    if (rate != 0 && mpLaneBlock && !mpModule->IsCoreCell()) std::fill_n(mpLaneBlock, kLanes, rate);
}

void ModuleRuntimeRecord::Reset() {
    mSettledVoices = 0;
    // Must come before mpLaneBlock is freed: in a core cell that pointer is the cell state, which
    // has its own way to be destroyed. FreeCoreState leaves null behind, and the next line has
    // nothing to do.
    if (mpModule->IsCoreCell()) FreeCoreState();
    FreeBlock(mpLaneBlock);
    FreeBlock(mppInputs);
    FreeBlock(mpState);
    delete mpVoiceStates;
    mpVoiceStates = nullptr;
    mNumCachedOutputs = mCacheLength = mNumCacheGroups = 0;
    // The caches were part of the state block, so the lists may no longer point to them.
    for (int32_t i = 0; i < mNumEventOutputs; ++i) {
        mpOutputLists[i].connections.clear();
        mpOutputLists[i].fanOutRank = -1;
        mpOutputLists[i].outputCache = nullptr;
    }
}

// Starts the values afresh but keeps all memory, connections and pointers.
void ModuleRuntimeRecord::ResetValues() {
    mSettledVoices = 0;
    if (mpModule->IsCoreCell() && GetCoreState()) GetCoreState()->mRunState = ZA::SEC::CellState::kNew;
    if (!mpState) return;
    const size_t values = mNumVoices == 1 ? mNumStateWords : size_t(mNumStateWords) * mNumGroups * kLanes;
    std::fill_n(Word(0), values, 0.0f);
    // The caches lie one behind the other, so a single fill from the first covers them all.
    if (mNumCachedOutputs) std::fill_n(FanOutBuffer(0), size_t(mNumCachedOutputs) * mNumCacheGroups * kLanes, 0.0f);
    if (mpVoiceStates) mpVoiceStates->Reset();
}

void ModuleRuntimeRecord::Heal(int32_t frames) {
    if (!mpState) return;
    // A single voice is rounded up to whole groups too: 5 words are looked at as 8 floats, which
    // RoomForWords has reserved.
    const size_t groups = mNumVoices == 1 ? GroupsOf(mNumStateWords) : size_t(mNumStateWords) * mNumGroups;
    const bool isSick = ClearNoNumbers(Word<uint32_t>(0), kLanes * groups);
    // The voice states are called each time, with or without a finding; a core state only when
    // something was cleared.
    if (mpVoiceStates) mpVoiceStates->Heal(frames, isSick);
    if (isSick && mpModule->IsCoreCell() && GetCoreState()) GetCoreState()->Heal();
}

// ---- Outputs whose value several voices read

int32_t ModuleRuntimeRecord::CountFanOutOutputs() const {
    int32_t count = 0;
    for (int32_t i = 0; i < mpModule->mNumOutPorts; ++i)
        count += (mpModule->mppOutPort[i]->mFlags & TOutPort::kFeedsMoreVoices) != 0;
    return count;
}

int32_t ModuleRuntimeRecord::LargestFanOutVoices() const {
    int32_t voices = 0;
    for (int32_t i = 0; i < mpModule->mNumOutPorts; ++i) {
        const TOutPort* output = mpModule->mppOutPort[i];
        if (output->mFlags & TOutPort::kFeedsMoreVoices) voices = std::max(voices, output->mMaxDestVoices);
    }
    return voices;
}

// The rank counts the outputs before this one that have caches: if the first and third feed more
// voices, the third has rank 1. The output must belong to this module, or the search wouldn't end.
// One that got its flag after the allocation has no cache yet and gives -1.
int32_t ModuleRuntimeRecord::FanOutRank(const TOutPort* output) const {
    if (!(output->mFlags & TOutPort::kFeedsMoreVoices)) return -1;
    int32_t rank = 0;
    for (int32_t i = 0; mpModule->mppOutPort[i] != output; ++i)
        rank += (mpModule->mppOutPort[i]->mFlags & TOutPort::kFeedsMoreVoices) != 0;
    return rank < mNumCachedOutputs ? rank : -1;
}

float* ModuleRuntimeRecord::FanOutBuffer(int32_t rank) const {
    if (rank < 0 || !mpState) return nullptr;
    // For listeners with 6 voices a cache takes 2 groups, so rank 1 begins 8 floats after rank 0.
    return Word(0) + RoomForWords(*this) + size_t(rank) * mNumCacheGroups * kLanes;
}

// Spreads the value of the first voice over the whole cache. It is needed whenever words were
// written without SetOutputCache.
void ModuleRuntimeRecord::CopyAllFanOut() {
    for (int32_t i = 0; i < mpModule->mNumOutPorts; ++i) {
        const TOutPort* output = mpModule->mppOutPort[i];
        float* buffer = FanOutBuffer(FanOutRank(output));
        if (buffer && output->mSlot >= 0 && output->mSlot < mNumStateWords)
            std::fill_n(buffer, mCacheLength, *Word(output->mSlot));
    }
}

// Only growth counts; caches that are larger than needed stay in use.
bool ModuleRuntimeRecord::NeedsLargerOutputLists() const {
    return mpModule->mFanOutCount &&
           (mNumCachedOutputs < mpModule->mFanOutCount || mCacheLength < mpModule->mFanOutVoices);
}

// ---- A record that takes another's place

// A core cell whose live part stays the same goes on where it is.
static void CarryOverCoreCell(const ModuleRuntimeRecord& old, ModuleRuntimeRecord& successor) {
    ZA::SEC::CellState *const running = old.GetCoreState(), *const next = successor.GetCoreState();
    // If the state can't be taken over, the successor keeps its fresh one and no voice counts as
    // settled.
    if (!running || !next || !next->TakeOver(*running)) return;
    const std::vector<int32_t>&from = running->mpCode->mLiveOutputs, &to = next->mpCode->mLiveOutputs;
    // The live outputs of both codes correspond by their order, while the words they name may
    // differ.
    for (size_t i = 0; i < from.size(); ++i)
        if (from[i] < old.mNumStateWords && to[i] < successor.mNumStateWords)
            std::copy_n(old.Word(from[i]), std::min(old.mNumVoices, successor.mNumVoices), successor.Word(to[i]));
    successor.CopyAllFanOut();
    successor.mSettledVoices = std::min(old.mSettledVoices, successor.mNumVoices);
}

// The successor must be allocated already. What is not copied stays at the zeros it was made with,
// and an early return leaves it to start anew.
void ModuleRuntimeRecord::CarryOverValues(ModuleRuntimeRecord& successor) const {
    if (mpModule->IsCoreCell()) return CarryOverCoreCell(*this, successor);
    if (IsRouting(mpModule->mType)) {
        if (static_cast<uint32_t>(mTypeData) != static_cast<uint32_t>(successor.mTypeData)) {
            // Its words lie otherwise. FollowPorts finds them anew, and tells who listens what has changed.
            if (successor.mNumEventOutputs) successor.mSettledVoices = std::min(mSettledVoices, successor.mNumVoices);
            return;
        }
        const bool hasOtherWays = mNumStateWords != successor.mNumStateWords;  // events follow them: FollowPorts
        // Other words without event outputs, or another number of inputs, mean another layout that
        // can't be copied word by word.
        if ((hasOtherWays && !successor.mNumEventOutputs) || mNumInputs != successor.mNumInputs) return;
    } else {
        successor.mTypeData = mTypeData;
    }
    successor.SetRateConstant(mRateConstant);
    if (!mpState || !successor.mpState) return;
    const int32_t words = std::min(mNumStateWords, successor.mNumStateWords);
    for (int32_t k = 0; k < words; ++k) {
        // Voices that come new are silent until the values are sent again: else a held note would sound in all of them.
        std::copy_n(Word(k), std::min(mNumVoices, successor.mNumVoices), successor.Word(k));
    }
    // The last word of a mixer is its output, before it lie the levels of its channels.
    if (mpModule->mType == ModuleType::kMixer && mNumStateWords != successor.mNumStateWords) {
        // From 3 words to 4, words 2 and 3 are cleared, since the old output at 2 would now pass
        // for a level. From 4 to 3, word 2 is cleared, as it holds a level where the output
        // belongs.
        for (int32_t k = words - 1; k < successor.mNumStateWords; ++k)
            std::fill_n(successor.Word(k), successor.mNumVoices, 0.0f);
    }
    if (mpVoiceStates && successor.mpVoiceStates) successor.mpVoiceStates->CopyFrom(*mpVoiceStates);
    if (mSettledVoices) JoinVoices(successor, mNumVoices);
    // Comes after all changes to the words, because the caches are copied from them.
    successor.CopyAllFanOut();
    // Set last, and never to more voices than the successor has: 4 settled voices become 2 when
    // only 2 remain.
    successor.mSettledVoices = std::min(mSettledVoices, successor.mNumVoices);
}

// ---- Core cells

void ModuleRuntimeRecord::AllocateCoreState() {
    const ZA::SEC::CompiledCodeBlock* code = mpModule->mpK5XData->GetCode();
    // Without code the cell has no state, which is why the other methods here ask for it before
    // they use it.
    if (!code) return;
    TEnsemble& ensemble = *mpModule->mpEnsemble;
    // The module's own record, not this one: a successor hands its contents over and is freed.
    ZA::SEC::CellState* state = ZA::SEC::CellState::Create(*code, mNumVoices, static_cast<float>(ensemble.mSampleRate),
                                                           mpModule->mpMem, &ensemble.mReplayDepth);
    mpLaneBlock = reinterpret_cast<float*>(state);
    mTypeData = state ? reinterpret_cast<uintptr_t>(state->Group(0)) : 0;
    if (!state) ensemble.mCoreCompileError = "Core Cell \"" + mpModule->mName.Text() + "\": not enough memory.";
    // Only a record that is to replace the running one prepares this; CarryOverCoreCell completes
    // it with TakeOver.
    if (state && mpModule->mpMem != this && mpModule->mpMem->GetCoreState())
        state->PrepareTakeover(*mpModule->mpMem->GetCoreState());
    ensemble.NotifyCoreCellState(mpModule, state);
}

void ModuleRuntimeRecord::FreeCoreState() {
    if (!GetCoreState()) return;
    // The instrument has to forget the state before it is destroyed, or it would hold on to freed
    // memory.
    mpModule->mpK5XData->mInstrument.Get()->ForgetRuntimeState(GetCoreState());
    ZA::SEC::CellState::Destroy(GetCoreState());
    mpLaneBlock = nullptr;
    mTypeData = 0;
}

// The core state is told where each word lies, so this has to follow whenever the words get new
// memory.
void ModuleRuntimeRecord::PublishCoreOutputs() {
    for (int32_t i = 0; GetCoreState() && i < mNumStateWords; ++i) GetCoreState()->PublishOutput(i, Word(i));
}

// Passes on the pointers as they are now; once an entry of mppInputs changes, it must be called
// again.
void ModuleRuntimeRecord::PublishCoreInputs() {
    for (int32_t i = 0; GetCoreState() && i < mNumInputs; ++i) GetCoreState()->PublishInput(i, mppInputs[i]);
}

// The start looks at the inputs that have lost their feed and at those for which a value waits.
void ModuleRuntimeRecord::PublishCoreEventFlags() {
    for (int32_t i = 0; i < mpModule->mNumInPorts; ++i) {
        TInPort& input = *mpModule->mppInPort[i];
        if (!input.IsEvent()) continue;
        const bool isUnfed = !input.IsFed();
        input.mFlags &= ~TInPort::kRebind;
        for (int32_t voice = 0; EventQueue::Entry & entry : input.mpEventQueue->entries) {
            // The voice only advances while there is a state and a voice for it, yet the waiting
            // mark is cleared in all entries, even in those beyond the last voice.
            if (GetCoreState() && voice < mNumVoices)
                GetCoreState()->SetEventFlag(i, voice++, isUnfed || entry.pending);
            entry.pending = false;
        }
    }
}
