/*
 * Keeps the list of Sends that a Receive knows by name, and translates between two ways of
 * counting them. An index counts all entries, while a rank counts only the active ones, which are
 * both in use and available. Changing either flag can therefore renumber the ranks, so the setters
 * work out the affected rank under the ensemble's lock and have the module shift its switch
 * position to match. The Sends themselves are looked up by name whenever they are needed, and no
 * pointers to them are stored.
 */
#include "model/records/ReceiveTerminalCtrlData.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TInstr.h"
#include "tools/TInOut.h"

void ReceiveTerminalCtrlData::Read(TInOut& stream, int32_t fileVersion) {
    constexpr int32_t kFirstFileWithLists = 336;
    if (fileVersion < kFirstFileWithLists) return;
    ReadRecords(stream, fileVersion);
    mEntries.clear();
    // Below format 2 only the records are there, and the list stays empty.
    if (mFormatVersion < 2) return;
    const int32_t count = ReadCount(stream, 0, 65536, 8);
    for (int32_t i = 0; i < count && stream.GetStorage()->IsGood(); ++i) {
        int32_t use = 0, available = 1;
        TStr name;
        stream.ReadInt32(use).ReadStr(name);
        // Format 2 has no such word, so its entries count as available.
        if (mFormatVersion > 2) stream.ReadInt32(available);
        AddEntry(use, name, available);
    }
}

void ReceiveTerminalCtrlData::Write(TInOut& stream) {
    WriteRecords(stream);
    stream.WriteInt32(CountSends());
    for (const Entry& entry : mEntries)
        stream.WriteInt32(entry.mUse).WriteStr(entry.mName).WriteInt32(entry.mAvailable);
}

// ---- Names

// Who asks about many Sends does so in their order, so the search goes on behind the last one found.
int32_t ReceiveTerminalCtrlData::Find(const TStr& name) const {
    // With four entries and the last hit at 1, the order is 2, 3, 0, 1. A remembered index that
    // lies beyond a shortened list wraps to 0, so each entry is still tried once.
    for (int32_t i = 0, n = mLastFound + 1; i < CountSends(); ++i, ++n) {
        if (n >= CountSends()) n = 0;
        if (mEntries[n].mName == name) return mLastFound = n;
    }
    return -1;
}

void ReceiveTerminalCtrlData::AddEntry(int32_t use, const TStr& name, bool available) {
    if (!HasEntryNamed(name)) mEntries.push_back({use, name, available});
}

void ReceiveTerminalCtrlData::InsertEntry(int32_t index, int32_t use, const TStr& name) {
    // An index equal to the count appends.
    if (index >= 0 && index <= CountSends() && !HasEntryNamed(name))
        mEntries.insert(mEntries.begin() + index, {use, name, true});
}

void ReceiveTerminalCtrlData::RemoveEntry(int32_t index) {
    if (Has(index)) mEntries.erase(mEntries.begin() + index);
}

void ReceiveTerminalCtrlData::SwapEntries(int32_t a, int32_t b) {
    if (Has(a) && Has(b)) std::swap(mEntries[a], mEntries[b]);
}

void ReceiveTerminalCtrlData::SetEntryName(int32_t index, const TStr& name) {
    if (Has(index)) mEntries[index].mName = name;
}

// ---- Active entries

int32_t ReceiveTerminalCtrlData::CountActiveEntries() const {
    return static_cast<int32_t>(
        std::count_if(mEntries.begin(), mEntries.end(), [](const Entry& e) { return e.mUse && e.mAvailable; }));
}

bool ReceiveTerminalCtrlData::GetActiveEntryIndex(int32_t rank, int32_t& index) const {
    for (int32_t i = 0; i < CountSends(); ++i) {
        // The rank is used up by active entries only. With 0, 2 and 3 active, rank 1 passes 0,
        // skips 1 and stops at 2. A negative rank would stop at the first active entry, which is
        // why GetActiveEntryName tests for it.
        if (!IsEntryActive(i) || rank-- > 0) continue;
        index = i;
        return true;
    }
    return false;
}

bool ReceiveTerminalCtrlData::GetActiveRank(int32_t index, int32_t& rank) const {
    // An inactive entry leaves rank as it was, and SetEntryUse relies on that.
    if (!IsEntryActive(index)) return false;
    rank = 0;
    // With 0, 2 and 3 active, index 3 has rank 2.
    for (int32_t i = 0; i < index; ++i) rank += IsEntryActive(i);
    return true;
}

TStr ReceiveTerminalCtrlData::GetActiveEntryName(int32_t rank) const {
    int32_t index = 0;
    return rank >= 0 && GetActiveEntryIndex(rank, index) ? mEntries[index].mName : TStr();
}

// The Send that was chosen stays chosen while others become active or inactive.
void ReceiveTerminalCtrlData::SetEntryUse(int32_t index, int32_t use) {
    if (!Has(index) || mEntries[index].mUse == use) return;
    const EnsembleLock lock(*mpModule->mpEnsemble, kGuiContext);  // the audio thread counts the entries
    const int32_t position = mpModule->GetValuePosition();
    int32_t rank = 0;
    const bool wasActive = GetActiveRank(index, rank);
    mEntries[index].mUse = use;
    // An entry that became active gets its new rank here. One that became inactive keeps the rank
    // it had before the change, which is the place where the list lost it.
    const bool isActive = use && GetActiveRank(index, rank);
    mpModule->RefreshPanelViews(CtrlViewData::kLayout);
    // Nothing shifts if the use goes from one nonzero value to another, or if the entry is
    // unavailable.
    if (wasActive != isActive) mpModule->ShiftSwitchPosition(position, rank, CountActiveEntries(), isActive, true);
}

void ReceiveTerminalCtrlData::SetEntryAvailable(int32_t index, bool available) {
    if (!Has(index) || mEntries[index].mAvailable == available) return;
    const EnsembleLock lock(*mpModule->mpEnsemble, kGuiContext);
    const int32_t position = mpModule->GetValuePosition();
    int32_t rank = 0;
    GetActiveRank(index, rank);
    mEntries[index].mAvailable = available;
    if (available) GetActiveRank(index, rank);
    mpModule->RefreshPanelViews(CtrlViewData::kLayout);
    // Availability did change if we get here, so the entry became active or inactive exactly when
    // it is in use.
    if (mEntries[index].mUse) mpModule->ShiftSwitchPosition(position, rank, CountActiveEntries(), available, true);
}

std::vector<TSModul*> ReceiveTerminalCtrlData::FindSends() const {
    std::vector<TSModul*> sends;
    const TSModul* last = nullptr;
    for (const Entry& entry : mEntries) {
        // A Send that isn't found leaves a null, so the result matches mEntries index by index.
        // The callers depend on this.
        sends.push_back(mpModule->mpInstr->FindSendByName(entry.mName.Text(), last));
        if (sends.back()) last = sends.back();
    }
    return sends;
}

// An unknown name gives index -1, for which the use is 0.
bool ReceiveTerminalCtrlData::UsesSend(const TStr& name) const { return GetEntryUse(Find(name)); }

std::vector<TSModul*> ReceiveTerminalCtrlData::FindSendsInUse() const {
    std::vector<TSModul*> sends = FindSends(), used;
    for (int32_t i = 0; i < CountSends(); ++i)
        if (sends[i] && mEntries[i].mUse) used.push_back(sends[i]);
    return used;
}

void ReceiveTerminalCtrlData::UpdateAvailability() {
    const std::vector<TSModul*> sends = FindSends();
    for (int32_t i = 0; i < CountSends(); ++i)
        if (sends[i])
            SetEntryAvailable(i, sends[i]->mAdaptState != TSModul::kAudio || mpModule->mAdaptState != TSModul::kEvent);
}

ReceiveTerminalCtrlData* EntriesOf(const TSModul* receive) {
    return dynamic_cast<ReceiveTerminalCtrlData*>(receive->mpCtrlData);
}
