/*
 * Runs the edits of one core cell and keeps its compiled code in step. A live edit comes from
 * Perform to Record, which makes it, hands it to an open undo group and, if it may sound, holds a
 * compile lock around it. The last unlock flattens the cell and requests a compile only when
 * needed; TakeResult takes what comes back.
 */
#include "core/model/Instrument.h"

#include "core/compiler/CellState.h"
#include "core/model/Flatten.h"
#include "core/model/Messages.h"
#include "core/model/Studio.h"

namespace ZA::SD {

Instrument::Instrument(Studio& studio, bool isAudio)
    : mStudio(studio), mIsAudio(isAudio), mSerial(studio.NewSerial()), mRoot(*this, nullptr), mUndoBuffer(*this) {
    mSettings.name = isAudio ? "Audio Core Cell" : "Event Core Cell";
}

Instrument::~Instrument() {
    // From here nothing is live, so whatever listeners do on kGoing is neither recorded nor
    // compiled.
    mIsSetUp = false;
    mStudio.CancelCompile(*this);
    std::vector<Object*> objects = {this, &mUndoBuffer};
    mRoot.CollectObjects(objects);
    Retire(objects);
}

void Instrument::PublishChange(PropertyId changed) { Publish(SDI::kNameChanged, {.state = changed}); }

void Instrument::Record(Effect effect, std::unique_ptr<Change> change) {
    if (mUndoBuffer.IsUndoing()) return;  // a view's answer to a message: the step holds what it answered at first
    // Released on return, after the swap, so the flattening sees the change.
    std::optional<CompileLock> lock;
    if (effect == kMaySound) lock.emplace(*this);
    Change& made = *change;
    if (UndoGroup* group = mUndoBuffer.GetOpenGroup())
        group->mChanges.push_back(std::move(change));  // before those that its messages bring about
    else if (effect == kMaySound)
        mUndoBuffer.ClearHistory();  // its steps wouldn't fit the structure any more
    made.Swap();
}

// ---- Compiling

void Instrument::LockCompile() {
    if (mCompileLocks++ == 0) mStudio.CancelCompile(*this);
}

void Instrument::UnlockCompile() {
    if (--mCompileLocks > 0 || !mIsSetUp) return;
    SEC::FlatList list = Flatten(*this);
    // An equal list isn't enough: mIsCompiled is also false after a cancelled compile or a port
    // change.
    if (mIsCompiled && list == *mpList) return SetCompileMarks(*this, mLoopMarks);  // wires may take other ways
    mpList = std::make_shared<const SEC::FlatList>(std::move(list));
    mIsCompiled = false;
    Publish(SDI::kCompileRequested);
    mStudio.RequestCompile(*this, mpList);
}

void Instrument::TakeResult(SEC::CompileResult& result) {
    mIsCompiled = true;
    // Copied before publishing, since a receiver may take the code.
    mLoopMarks = result.code ? result.code->mLoopMarks : std::vector<SEC::LoopMark>();
    SetCompileMarks(*this, mLoopMarks);
    Publish(SDI::kCompiled, {.result = &result});
}

// ---- Debug Mode

void Instrument::SetRuntimeState(SEC::CellState* state) {
    mpRuntimeState = state;
    if (state) state->Watch(mpValueRecord);
}

void Instrument::SetValueRecord(const SDI::RuntimeValueRecord* record) {
    mpValueRecord = record;
    if (SEC::CellState* state = mpRuntimeState) state->Watch(record);
}

std::string Instrument::GetValueText(const End& output) const {
    // Read once, so that the test and the call use the same pointer.
    SEC::CellState* state = mpRuntimeState;
    const SEC::Source source = FindFlatSource(output);
    return state && mIsCompiled && !mCompileLocks && source.IsConnected() ? state->ValueText(source) : "";
}

}  // namespace ZA::SD
