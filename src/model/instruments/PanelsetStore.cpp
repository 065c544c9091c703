/*
 * Keeps the ensemble's panel layouts in slots, where a set's number is its index. Deleting a set
 * empties its slot, so the numbers of the others hold until Compact closes the gaps. Recall and
 * solo go through the document views, which capture the panel into a Panelset and apply one to it,
 * while mRecallDepth keeps a recall from starting inside another. Read and Write handle the
 * current file format; entries of old files wait in mLegacyEntries until RemapAfterLoad.
 */
#include "model/instruments/PanelsetStore.h"

#include <algorithm>
#include <utility>

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/DocumentViews.h"
#include "model/records/InstrData.h"
#include "tools/Scopes.h"
#include "tools/TInOut.h"

// Entries are keyed by module id, so the instrument needs its final id first. An entry that exists
// is replaced.
void Panelset::SetEntry(const TSModul* instrument, const PanelsetEntry& entry) { entries[instrument->mId] = entry; }
void Panelset::RemoveEntry(const TSModul* instrument) { entries.erase(instrument->mId); }

const PanelsetEntry* Panelset::FindEntry(const TSModul* instrument) const {
    const auto found = entries.find(instrument->mId);
    return found == entries.end() ? nullptr : &found->second;
}

// ---- Edits

void PanelsetStore::MarkModified() { mEnsemble->MarkChanged(); }
void PanelsetStore::RefreshLists() { mEnsemble->mApp->RefreshPanelsets(); }

// Compares layout mode and entries only; name and number don't count.
bool PanelsetStore::IsPanelAs(const Panelset& set) const {
    Panelset panel;
    GetDocumentViews().CapturePanelset(*mEnsemble, panel);
    return panel.automaticLayout == set.automaticLayout && panel.entries == set.entries;
}

// Compares with the panel as captured after the recall, not with the stored set, since applying a
// set may not reproduce it exactly. Without a current set the panel counts as dirty.
bool PanelsetStore::IsDirty() const { return !GetPanelset(mCurrent) || !IsPanelAs(mCurrentPanel); }

// Null for an emptied slot as well as for a number out of range, so -1 can be passed for no set.
Panelset* PanelsetStore::GetPanelset(int32_t slot) const {
    return slot >= 0 && slot < static_cast<int32_t>(mSlots.size()) ? mSlots[slot].get() : nullptr;
}

int32_t PanelsetStore::CreatePanelset(const std::string& name) {
    auto set = std::make_unique<Panelset>();
    set->name = name;
    // The set goes to the end, even if there are empty slots, so its number equals its index. It
    // has no entries until StorePanelset captures the panel.
    set->number = static_cast<int32_t>(mSlots.size());
    mSlots.push_back(std::move(set));
    MarkModified();
    return mSlots.back()->number;
}

void PanelsetStore::DeletePanelset(int32_t slot) {
    if (!GetPanelset(slot)) return;
    mSlots[slot].reset();
    if (slot == mCurrent) mCurrent = -1;
    MarkModified();
}

void PanelsetStore::RenamePanelset(int32_t slot, const std::string& name) {
    Panelset* set = GetPanelset(slot);
    if (!set) return;
    set->name = name;
    MarkModified();
}

void PanelsetStore::StorePanelset(int32_t slot) {
    Panelset* set = GetPanelset(slot);
    if (!set) return;
    GetDocumentViews().CapturePanelset(*mEnsemble, *set);
    // The panel now matches the set by definition, so IsDirty must compare with this capture from
    // here on.
    if (slot == mCurrent) mCurrentPanel = *set;
    MarkModified();
}

void PanelsetStore::RecallPanelset(int32_t slot) {
    const Panelset* set = GetPanelset(slot);
    // While a recall or solo is changing the views, a recall that they trigger is ignored.
    if (mRecallDepth > 0 || !set) return;
    CountScope depth(mRecallDepth);
    mCurrent = slot;
    Panelset before;
    GetDocumentViews().CapturePanelset(*mEnsemble, before);
    GetDocumentViews().ApplyPanelset(*mEnsemble, *set);
    // A recall replaces the solo view, so the backup is dropped without being applied.
    EndSolo(false);
    // Captured after the set is applied: this is what the views made of it, and what IsDirty
    // compares with.
    GetDocumentViews().CapturePanelset(*mEnsemble, mCurrentPanel);
    // Recalling a layout that the panel already shows doesn't mark the document as changed.
    if (!IsPanelAs(before)) MarkModified();
    RefreshLists();
}

void PanelsetStore::SoloInstrument(TSModul* instrument) {
    // Only the first solo takes a backup. Going from one solo instrument straight to another keeps
    // the layout from before both.
    if (!mSoloBackup) {
        mSoloBackup = std::make_unique<Panelset>();
        mSoloBackup->name = "prev";
        GetDocumentViews().CapturePanelset(*mEnsemble, *mSoloBackup);
    }
    const CountScope depth(mRecallDepth);
    GetDocumentViews().ShowOnlyInstrument(*mEnsemble, *instrument);
    instrument->SelectAlone();
    MarkModified();
    RefreshLists();
}

void PanelsetStore::EndSolo(bool apply) {
    const CountScope depth(mRecallDepth);
    // Moved out first, so IsSolo is already false while the backup is applied.
    const std::unique_ptr<Panelset> backup = std::move(mSoloBackup);
    if (backup && apply) {
        GetDocumentViews().ApplyPanelset(*mEnsemble, *backup);
        MarkModified();
    }
    RefreshLists();
}

// ---- Order

std::vector<Panelset*> PanelsetStore::CollectPanelsets() const {
    std::vector<Panelset*> sets;
    for (const auto& set : mSlots)
        if (set) sets.push_back(set.get());
    return sets;
}

// Here n counts existing sets only: with slot 1 empty, n = 1 gives the number 2.
int32_t PanelsetStore::GetPanelsetNumber(int32_t n) const {
    const std::vector<Panelset*> sets = CollectPanelsets();
    return n >= 0 && n < static_cast<int32_t>(sets.size()) ? sets[n]->number : -1;
}

void PanelsetStore::Compact() {
    // The pointer outlives the erase because only the unique_ptrs move, not the sets. With sets in
    // slots 0 and 2 and the latter current, it is renumbered to 1 and mCurrent follows.
    const Panelset* current = GetPanelset(mCurrent);
    std::erase(mSlots, nullptr);
    for (size_t i = 0; i < mSlots.size(); ++i) mSlots[i]->number = static_cast<int32_t>(i);
    mCurrent = current ? current->number : -1;
}

void PanelsetStore::Clear() {
    // These entries point into the sets, so they must not outlast them.
    mLegacyEntries.clear();
    mSlots.clear();
    mCurrent = -1;
}

void PanelsetStore::Reset() {
    EndSolo(false);
    Clear();
}

// ---- Files

void PanelsetStore::Read(TInOut& stream) {
    // The least bytes that a set and an entry take up, for ReadCount. An entry is its id, x, y and
    // panel word: 16 bytes.
    constexpr int32_t kShortestSet = 2 * sizeof(int32_t), kEntrySize = 4 * sizeof(int32_t);
    Clear();
    int32_t version = 0;
    stream.ReadInt32(version);
    const int32_t count = ReadCount(stream, INT32_MIN, INT32_MAX, kShortestSet);
    for (int32_t i = 0; i < count; ++i) {
        auto set = std::make_unique<Panelset>();
        TStr name;
        stream.ReadStr(name);
        set->name = name.c_str();
        set->number = i;
        const int32_t entries = ReadCount(stream, INT32_MIN, INT32_MAX, kEntrySize);
        for (int32_t n = 0; n < entries; ++n) {
            int32_t id = 0;
            PanelsetEntry entry;
            stream.ReadInt32(id).ReadInt32(entry.x).ReadInt32(entry.y).ReadInt32(entry.panelWord);
            constexpr int32_t kFarthest = 1000000;  // far from where sums overflow
            for (int32_t* place : {&entry.x, &entry.y}) *place = std::clamp(*place, -kFarthest, kFarthest);
            // If an id occurs twice in a set, the first entry stays.
            set->entries.emplace(id, entry);
        }
        int8_t automatic = 0;
        // Sets before version 2 have no such byte and are read as not automatic.
        if (version >= 2) stream.ReadInt8(automatic);
        set->automaticLayout = automatic != 0;
        mSlots.push_back(std::move(set));
    }
}

void PanelsetStore::Write(TInOut& stream) const {
    constexpr int32_t kVersion = 2;
    // Empty slots aren't written, so after reading the sets are numbered without gaps.
    const std::vector<Panelset*> sets = CollectPanelsets();
    stream.WriteInt32(kVersion).WriteInt32(static_cast<int32_t>(sets.size()));
    for (const Panelset* set : sets) {
        stream.WriteStr(set->name).WriteInt32(static_cast<int32_t>(set->entries.size()));
        for (const auto& [id, entry] : set->entries)
            stream.WriteInt32(id).WriteInt32(entry.x).WriteInt32(entry.y).WriteInt32(entry.panelWord);
        stream.WriteInt8(set->automaticLayout);
    }
}

void PanelsetStore::ImportLegacyEntry(TSModul* instrument, int32_t group, int32_t index, int32_t entriesPerGroup,
                                      const ToolWindowLayout& old) {
    static constexpr const char* kPrefixes[] = {"K4-", "K4Plug-", "Light-", "LightPlug-"};
    if (group < 0 || group >= std::ssize(kPrefixes) || index < 0 || index >= entriesPerGroup) return;
    // Each group has its own run of slots. With 16 entries per group, group 1 and index 2 give
    // slot 18, named "K4Plug-3". The caller has to pass the same entriesPerGroup each time, or
    // groups would overlap.
    const int32_t slot = index + group * entriesPerGroup;
    // May leave empty slots in between, which Compact removes after loading. Sets already made
    // stay where they are, so the pointers in mLegacyEntries remain valid.
    if (slot >= std::ssize(mSlots)) mSlots.resize(slot + 1);
    const bool isAutomatic = old.mOldWordA != 0;
    if (!mSlots[slot])
        mSlots[slot].reset(new Panelset{{}, kPrefixes[group] + std::to_string(index + 1), slot, isAutomatic});
    constexpr int32_t kFarthest = 100000;
    // The old layout holds two places: the first pair for free placement, the second for automatic
    // layout.
    const int32_t* place = old.mOldPairs + (isAutomatic ? 2 : 0);
    // Of the low two bits only the value 2 is kept as 2; 0, 1 and 3 become 1. The minimised bit is
    // carried over.
    const int32_t panelWord = ((old.mOldWordB & 3) == 2 ? 2 : 1) | (old.mOldWordB & InstrViewData::kMinimized);
    mLegacyEntries.push_back(
        {mSlots[slot].get(),
         instrument,
         {std::clamp(place[0], -kFarthest, kFarthest), std::clamp(place[1], -kFarthest, kFarthest), panelWord}});
}

void PanelsetStore::RemapAfterLoad() {
    if (mLegacyEntries.empty()) return;
    // The list is emptied by the exchange, so a second call does nothing. Instruments not shown on
    // the panel get no entry and thus are hidden by the set.
    for (const auto& [set, instrument, entry] : std::exchange(mLegacyEntries, {})) {
        if (instrument->IsShownOnPanel(1)) set->SetEntry(instrument, entry);
    }
    const CtrlViewData& root = *mEnsemble->mRoot->mpCtrlData->GetViewData(1);
    for (Panelset* set : CollectPanelsets()) {
        // Adds the root's place only where the old file gave it no entry.
        if (root.IsVisible())
            set->entries.try_emplace(mEnsemble->mRoot->mId, PanelsetEntry{root.mRect.left, root.mRect.top, 1});
    }
    Compact();
    RefreshLists();
}
