/*
 * Keeps the memory of a running core cell and decides how its compiled code begins. Voices lie in
 * groups of four lanes, and the generated code reaches ports through addresses that are published
 * into each group. StartCoreCell starts a cell that hasn't run, joins one that took its memory
 * from a predecessor, and otherwise only catches up with a changed sample rate or flagged inputs.
 * For a takeover, PrepareTakeover must have named the same running state before TakeOver copies
 * from it.
 */
#include "core/compiler/CellState.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <new>
#include <utility>

#include "core/compiler/Primitives.h"
#include "tools/NoNumbers.h"

namespace ZA::SEC {
namespace {

constexpr int32_t kNoReplay = 0;

// Rounds up: 5 voices give (5 + 3) / 4 = 2 groups.
int32_t GroupCount(int32_t voices) { return (voices + CellState::kLanes - 1) / CellState::kLanes; }

// The offset is in bytes from the group's start; the caller vouches for the type that lies there.
template <class T>
T& InGroup(CellState& state, int32_t group, int32_t offset) {
    return *reinterpret_cast<T*>(state.Group(group) + offset);
}

// The four lanes of a word lie side by side: voice 6 is the third word, 8 bytes behind the offset,
// in group 1.
uint32_t& WordOf(CellState& state, int32_t voice, int32_t offset) {
    return (&InGroup<uint32_t>(state, voice / CellState::kLanes, offset))[voice % CellState::kLanes];
}

// Without values, every group gets the same stand-in.
void PublishAddress(CellState& state, int32_t offset, const float* values, const float* standIn) {
    // A negative offset is skipped. Each group points to its own four values: group 2 gets values
    // + 8, for voices 8 to 11.
    for (int32_t group = 0; offset >= 0 && group < GroupCount(state.mVoices); ++group)
        InGroup<const float*>(state, group, offset) = values ? values + CellState::kLanes * group : standIn;
}

// Gives one voice its own copy of the tables that the code writes. Voice 6 has the third set of
// arrays in group 1.
void FillArrays(CellState& state, int32_t voice) {
    const CompiledCodeBlock& code = *state.mpCode;
    uint8_t* const arrays = state.Group(voice / CellState::kLanes) + code.mArraysOffset +
                            size_t(voice % CellState::kLanes) * code.mLaneArraysSize;
    for (const auto& [table, offset] : code.mWrittenArrays)
        std::memcpy(arrays + offset, code.mTables[table].data.get(), code.mTables[table].Bytes());
}

void StartVoices(ModuleRuntimeRecord* record, CellState& state, EventContext ctx) {
    const CompiledCodeBlock& code = *state.mpCode;
    for (int32_t voice = 0; voice < state.mVoices; ++voice) {
        uint8_t* group = state.Group(voice / CellState::kLanes);
        // Cleared once for each group, at its first lane. What lies before mWordsOffset stays as
        // it is.
        if (voice % CellState::kLanes == 0) std::fill(group + code.mWordsOffset, group + code.mArraysOffset, 0);
        if (state.mRunState == CellState::kNew) FillArrays(state, voice);  // a start writes no array
    }
    state.mSeenRate = state.mSampleRate;
    // Set before the runs, because the generated code refuses a state that is still kNew. It stays
    // kStarted until an audio or event run, so another StartCoreCell before that starts everything
    // anew.
    state.mRunState = CellState::kStarted;
    for (int32_t voice = 0; voice < state.mVoices; ++voice) code.mStartRun(record, voice, 0, ctx);
}

// Brings a cell that goes on up to date: first the rate run if the sample rate has changed, then
// the event handlers for flagged inputs whose value is new.
void CatchUp(ModuleRuntimeRecord* record, CellState& state, EventContext ctx) {
    const CompiledCodeBlock& code = *state.mpCode;
    if (std::exchange(state.mSeenRate, state.mSampleRate) != state.mSampleRate)
        for (int32_t voice = 0; voice < state.mVoices; ++voice) code.mRateRun(record, voice, 0, ctx);
    // Handlers exist only for inputs with a flag, so this moves on only past those. With an audio
    // input before two event inputs, the first handler belongs to input 1.
    auto handler = code.mProcessEventIn.begin();
    for (const CompiledCodeBlock::Input& input : code.mInputs) {
        if (input.flag < 0) continue;
        for (int32_t voice = 0; voice < state.mVoices; ++voice) {
            // The flag is cleared even when the value turns out to be the old one.
            if (!std::exchange(WordOf(state, voice, input.flag), 0)) continue;
            const float value =
                InGroup<const float*>(state, voice / CellState::kLanes, input.address)[voice % CellState::kLanes];
            // Compared as bits, so 0 and -0 differ, while a NaN equals itself.
            if (BitsOf(value) != WordOf(state, voice, input.lastValue)) (*handler)(record, voice, value, ctx);
        }
        ++handler;
    }
}

}  // namespace

size_t CellState::SizeFor(const CompiledCodeBlock& code, int32_t voices) {
    // A single voice gets one lane of arrays and not four, so nothing may touch the other three
    // lanes' arrays when mVoices is 1. Two voices already take a whole group.
    const size_t oneVoice = size_t(code.mArraysOffset) + code.mLaneArraysSize;
    return sizeof(CellState) + (voices == 1 ? oneVoice : GroupCount(voices) * code.GroupSize());
}

CellState* CellState::Create(const CompiledCodeBlock& code, int32_t voices, float sampleRate,
                             ModuleRuntimeRecord* record, const int32_t* replayDepth) {
    static_assert(alignof(CellState) <= alignof(std::max_align_t));
    if (voices < 1 || SizeFor(code, voices) > kMaxSize) return nullptr;
    // The zeros matter: the constructor doesn't clear the groups.
    void* memory = std::calloc(1, SizeFor(code, voices));
    // The audio thread would wait long for pages that nobody has touched.
    constexpr size_t kPage = 4096;
    // Volatile keeps these writes from being dropped as needless after calloc.
    for (size_t i = 0; memory && i < SizeFor(code, voices); i += kPage) static_cast<volatile uint8_t*>(memory)[i] = 0;
    return memory ? new (memory) CellState(code, voices, sampleRate, record, replayDepth) : nullptr;
}

// Only for states from Create; one built in the caller's memory is ended by its destructor.
void CellState::Destroy(CellState* state) {
    if (state) state->~CellState();
    std::free(state);
}

CellState::CellState(const CompiledCodeBlock& code, int32_t voices, float sampleRate, ModuleRuntimeRecord* record,
                     const int32_t* replayDepth)
    : mpCode(&code),
      mpReplayDepth(replayDepth ? replayDepth : &kNoReplay),
      mpRecord(record),
      mSampleRate(sampleRate),
      mVoices(voices) {
    // Matched by ReleaseCompiledCode in the destructor.
    ++code.mUsers;
    for (int32_t port = 0; port < kMaxPorts; ++port) {
        PublishInput(port, nullptr);
        PublishOutput(port, nullptr);
    }
}

CellState::~CellState() { ReleaseCompiledCode(mpCode); }

void CellState::PublishInput(int32_t port, const float* values) {
    // A negative port becomes a huge size_t and fails this test too.
    if (size_t(port) < mpCode->mInputs.size()) PublishAddress(*this, mpCode->mInputs[port].address, values, mSilence);
}

void CellState::PublishOutput(int32_t port, float* values) {
    if (size_t(port) < mpCode->mOutputAddresses.size())
        PublishAddress(*this, mpCode->mOutputAddresses[port], values, mNowhere);
}

void CellState::SetEventFlag(int32_t port, int32_t voice, bool set) {
    if (size_t(port) < mpCode->mInputs.size() && mpCode->mInputs[port].flag >= 0 && voice >= 0 && voice < mVoices)
        WordOf(*this, voice, mpCode->mInputs[port].flag) = set;
}

void CellState::PrepareTakeover(const CellState& running) {
    const bool soundsTheSame = mpCode == running.mpCode || mpCode->mLivePart == running.mpCode->mLivePart;
    // The pointer is only compared in TakeOver, never followed, so it does no harm if that state
    // is gone by then.
    mpPredecessor = soundsTheSame ? &running : nullptr;
}

bool CellState::TakeOver(const CellState& running) {
    // Relies on the order of RunState: a state that is new or merely started has nothing worth
    // taking.
    if (mpPredecessor != &running || running.mRunState < kHasRun) return false;
    // Pieces are paired by index, so both lists must be in the same order; one that either code
    // lacks is skipped. Words lie lane by lane: a 4-byte piece at 64 is at 72 for lane 2. For
    // arrays the caller has already added the lane and passes 0.
    const auto copy = [](uint8_t* to, const uint8_t* from, size_t lane, const auto& pieces, const auto& oldPieces) {
        for (size_t i = 0; i < pieces.size(); ++i)
            if (pieces[i].offset >= 0 && oldPieces[i].offset >= 0)
                std::memcpy(to + pieces[i].offset + lane * pieces[i].bytes,
                            from + oldPieces[i].offset + lane * pieces[i].bytes, pieces[i].bytes);
    };
    const CompiledCodeBlock &code = *mpCode, &old = *running.mpCode;
    // From 4 voices to 6, four are copied and StartCoreCell starts the last two.
    mVoicesTaken = std::min(mVoices, running.mVoices);
    for (int32_t voice = 0; voice < mVoicesTaken; ++voice) {
        uint8_t* group = Group(voice / kLanes);
        const uint8_t* oldGroup = running.Group(voice / kLanes);
        const size_t lane = voice % kLanes;
        copy(group, oldGroup, lane, code.mLiveWords, old.mLiveWords);
        copy(group + code.mArraysOffset + lane * code.mLaneArraysSize,
             oldGroup + old.mArraysOffset + lane * old.mLaneArraysSize, 0, code.mLiveArrays, old.mLiveArrays);
    }
    // The old rate is kept, so CatchUp runs the rate code if the new state has another one.
    mSeenRate = running.mSeenRate;
    mRunState = kTakesOver;
    return true;
}

CellState::Trial::Trial(CellState& state, ModuleRuntimeRecord* record)
    : mState(state),
      mpRecord(state.mpRecord),
      mRunState(state.mRunState),
      mWritesNowhere(state.mWritesNowhere),
      mGroups(size_t(GroupCount(state.mVoices)) * state.mpCode->mArraysOffset) {
    const int32_t size = state.mpCode->mArraysOffset;
    for (int32_t group = 0; group < GroupCount(state.mVoices); ++group)
        std::copy_n(state.Group(group), size, &mGroups[size_t(group) * size]);
    state.mpRecord = record;
    state.mWritesNowhere = -1;
}

CellState::Trial::~Trial() {
    const int32_t size = mState.mpCode->mArraysOffset;
    for (int32_t group = 0; group < GroupCount(mState.mVoices); ++group)
        std::copy_n(&mGroups[size_t(group) * size], size, mState.Group(group));
    mState.mpRecord = mpRecord;
    // An event run during the trial sets kHasRun, which would keep a cell that was only started
    // from starting again.
    mState.mRunState = RunState(mRunState);
    mState.mWritesNowhere = mWritesNowhere;
}

void CellState::Heal() {
    constexpr size_t kPart = 1 << 16;
    const size_t arrays = 4 * size_t(mpCode->mLaneArraysSize), parts = (arrays + kPart - 1) / kPart;
    // Takes the 64 KiB parts in turn. Lane arrays of 50000 bytes make 200000 in a group, thus four
    // parts, starting at 0, 65536, 131072 and 196608. A single voice has only the first 50000
    // bytes, so there three calls of four clear no array.
    const size_t start = parts ? mHealedParts++ % parts * kPart : 0;
    const size_t inOneVoice = mVoices == 1 ? mpCode->mLaneArraysSize : arrays;
    for (int32_t group = 0; group < GroupCount(mVoices); ++group) {
        const auto clear = [&](size_t from, size_t bytes) {
            ClearNoNumbers(reinterpret_cast<uint32_t*>(Group(group) + from), bytes / sizeof(uint32_t));
        };
        clear(mpCode->mWordsOffset, mpCode->mArraysOffset - mpCode->mWordsOffset);
        auto* doubles = reinterpret_cast<uint64_t*>(Group(group) + mpCode->mWordsOffset);
        // The mask leaves out the sign and the top fraction bit, so this finds both infinities and
        // the NaN 0x7FF80000'00000000 with either sign.
        std::replace_if(
            doubles, reinterpret_cast<uint64_t*>(Group(group) + mpCode->mArraysOffset),
            [](uint64_t bits) { return (bits & 0x7FF7FFFF'FFFFFFFF) == 0x7FF00000'00000000; }, 0);
        if (start < inOneVoice) clear(mpCode->mArraysOffset + start, std::min(kPart, inOneVoice - start));
    }
}

std::string CellState::ValueText(Source output) {
    using Shown = CompiledCodeBlock::Shown;
    if (size_t(output.entry) >= mpCode->mShown.size() || size_t(output.output) > 1) return {};
    const Shown& shown = mpCode->mShown[output.entry][output.output];
    if (shown.kind == Shown::kNothing) return {};
    double value = shown.value;
    if (shown.kind == Shown::kWord) {
        // A double fills eight bytes and is read whole; the other signals are one 32-bit word.
        const bool isDouble = shown.signal == Signal::kDouble;
        value =
            NumberOf(shown.signal, isDouble ? InGroup<Bits>(*this, 0, shown.offset) : WordOf(*this, 0, shown.offset));
    }
    char text[32];
    std::snprintf(text, sizeof text, shown.signal == Signal::kInt ? "%.0f" : "%g", value);
    return text;
}

int32_t StartCoreCell(ModuleRuntimeRecord* record, EventContext ctx, const CompiledCodeBlock* code) {
    CellState* state = *reinterpret_cast<CellState**>(reinterpret_cast<uint8_t*>(record) + code->mBlockOffset);
    // No state, or one that belongs to other code, is left alone and answered with 0.
    if (!state || state->mpCode != code) return 0;
    if (state->mRunState < CellState::kHasRun) {
        StartVoices(record, *state, ctx);
        return 1;
    }
    if (std::exchange(state->mRunState, CellState::kHasRun) == CellState::kTakesOver) {
        // Voices beyond those taken still have zeroed words, so only their arrays need filling
        // before the start run.
        for (int32_t voice = state->mVoicesTaken; voice < state->mVoices; ++voice) FillArrays(*state, voice);
        for (int32_t voice = 0; voice < state->mVoices; ++voice)
            (voice < state->mVoicesTaken ? code->mJoinRun : code->mStartRun)(record, voice, 0, ctx);
    }
    CatchUp(record, *state, ctx);
    return 1;
}

}  // namespace ZA::SEC
