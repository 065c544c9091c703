/*
 * Records what a transaction does to one instrument and plays it back in either direction. Between
 * the outermost BeginTransaction and its end, changes gather in an open group, which then joins
 * the history. A change swaps its kept state with the model's, so the same group serves undo and
 * redo, and mNumDone marks the border between the two.
 */
#include "core/model/UndoBuffer.h"

#include <algorithm>

#include "core/model/Instrument.h"
#include "tools/Scopes.h"

namespace ZA::SD {

static constexpr int32_t kBox = -1;

static void CollectSelected(const Structure& structure, CoreSelection& selected) {
    for (const auto& module : structure.mModules) {
        if (module->mIsSelected) selected.emplace(module.get(), kBox);
        if (module->mpInner) CollectSelected(*module->mpInner, selected);
    }
    for (const End& input : structure.GetWiredInputs())
        if (InputAt(input).isSelected) selected.emplace(input.module, input.index);
}

static CoreSelection GetSelected(const Instrument& instrument) {
    CoreSelection selected;
    CollectSelected(instrument.mRoot, selected);
    return selected;
}

static void SelectOnly(Structure& structure, const CoreSelection& selected) {
    for (const auto& module : structure.mModules) {
        module->SetSelected(selected.contains({module.get(), kBox}));
        if (module->mpInner) SelectOnly(*module->mpInner, selected);
    }
    for (const End& input : structure.GetWiredInputs())
        structure.SetWireSelected(input, selected.contains({input.module, input.index}));
}

void UndoGroup::Apply(bool undo) {
    mBuffer.SwapAll(*this, undo);
    // The border lands before the group on undo and behind it on redo: for index 2, mNumDone
    // becomes 2 or 3.
    mBuffer.mNumDone = mBuffer.IndexOf(*this) + !undo;
}

void UndoGroup::Remove() {
    const size_t index = mBuffer.IndexOf(*this);
    // Removing a done group moves the later ones down by one, and the border with them.
    if (index < mBuffer.mNumDone) --mBuffer.mNumDone;
    mBuffer.mGroups.erase(mBuffer.mGroups.begin() + index);
}

size_t UndoBuffer::IndexOf(const UndoGroup& group) const {
    return std::ranges::find(mGroups, &group, &std::unique_ptr<UndoGroup>::get) - mGroups.begin();
}

void UndoBuffer::SwapAll(UndoGroup& group, bool undo) {
    const ChangeScope state(mState, kUndoing);
    CoreSelection present = GetSelected(mInstrument);
    const size_t count = group.mChanges.size();
    // Undo goes backwards, because a later change may build on what an earlier one made.
    for (size_t i = 0; i < count; ++i) group.mChanges[undo ? count - 1 - i : i]->Swap();
    // Without a stored selection, the one from before the swaps is put back.
    SelectOnly(mInstrument.mRoot, group.mSelection.value_or(present));
    if (group.mSelection) group.mSelection = std::move(present);
}

void UndoBuffer::BeginTransaction() {
    if (mState == kRecording) ++mNesting;
    // During an undo or redo a transaction opens nothing, and EndTransaction then returns null.
    if (mState != kIdle) return;
    if (mIsRecording) {
        mpOpenGroup = std::make_unique<UndoGroup>(*this);
        mpOpenGroup->mSelection = GetSelected(mInstrument);
    }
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
        // An unchanged selection isn't kept, so undoing this group leaves the selection of that
        // moment alone.
        if (group->mSelection == GetSelected(mInstrument)) group->mSelection.reset();
        // A new step discards what could still be redone.
        mGroups.resize(mNumDone);
        mGroups.push_back(std::move(mpOpenGroup));
        // With a maximum of 0 this erases the group just added. The history is then empty, and the
        // return gives null instead of a dangling pointer.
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

void UndoBuffer::SetMaxDepth(int32_t depth) {
    mMaxDepth = depth;
    ClearHistory();
}

}  // namespace ZA::SD
