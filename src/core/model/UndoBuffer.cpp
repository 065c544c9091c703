#include "core/model/UndoBuffer.h"

#include <algorithm>

#include "core/model/Instrument.h"
#include "tools/Scopes.h"

namespace ZA::SD {

void UndoGroup::Apply(bool undo) {
    mBuffer.SwapAll(*this, undo);
    mBuffer.mNumDone = mBuffer.IndexOf(*this) + !undo;
}

void UndoGroup::Remove() {
    const size_t index = mBuffer.IndexOf(*this);
    if (index < mBuffer.mNumDone) --mBuffer.mNumDone;
    mBuffer.mGroups.erase(mBuffer.mGroups.begin() + index);
}

size_t UndoBuffer::IndexOf(const UndoGroup& group) const {
    return std::ranges::find(mGroups, &group, &std::unique_ptr<UndoGroup>::get) - mGroups.begin();
}

void UndoBuffer::SwapAll(const UndoGroup& group, bool undo) {
    const ChangeScope state(mState, kUndoing);
    const size_t count = group.mChanges.size();
    for (size_t i = 0; i < count; ++i) group.mChanges[undo ? count - 1 - i : i]->Swap();
}

void UndoBuffer::BeginTransaction() {
    if (mState == kRecording) ++mNesting;
    if (mState != kIdle) return;
    if (mIsRecording) mpOpenGroup = std::make_unique<UndoGroup>(*this);
    mInstrument.LockCompile();
    mState = kRecording;
    mNesting = 1;
}

UndoGroup* UndoBuffer::EndTransaction(const std::string& name) {
    if (mState != kRecording || --mNesting > 0) return nullptr;
    mInstrument.mRoot.RemoveUnusedHiddenModules();
    UndoGroup* group = mpOpenGroup.get();
    if (group) {
        group->mName = name.substr(0, kMaxName);
        mGroups.resize(mNumDone);
        mGroups.push_back(std::move(mpOpenGroup));
        if (mMaxDepth >= 0 && std::ssize(mGroups) > mMaxDepth) mGroups.erase(mGroups.begin());
        mNumDone = mGroups.size();
    }
    mState = kIdle;
    mInstrument.UnlockCompile();
    return mGroups.empty() ? nullptr : group;
}

void UndoBuffer::AbortTransaction() {
    if (mState != kRecording || --mNesting > 0) return;
    if (const std::unique_ptr<UndoGroup> group = std::move(mpOpenGroup)) SwapAll(*group, true);
    mState = kIdle;
    mInstrument.UnlockCompile();
}

void UndoBuffer::Undo() {
    if (mState != kIdle || !CanUndo()) return;
    const CompileLock lock(mInstrument);
    mGroups[mNumDone - 1]->Apply(true);
}

void UndoBuffer::Redo() {
    if (mState != kIdle || !CanRedo()) return;
    const CompileLock lock(mInstrument);
    mGroups[mNumDone]->Apply(false);
}

void UndoBuffer::ClearHistory() {
    mGroups.clear();
    mNumDone = 0;
}

void UndoBuffer::Suspend() {
    if (mState == kIdle) mState = kSuspended;
}

void UndoBuffer::Resume() {
    if (mState == kSuspended) mState = kIdle;
}

void UndoBuffer::SetMaxDepth(int32_t depth) {
    mMaxDepth = depth;
    ClearHistory();
}

}  // namespace ZA::SD
