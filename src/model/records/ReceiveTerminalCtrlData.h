#pragma once

#include <algorithm>
#include <vector>

#include "model/records/ControlViewData.h"
#include "model/records/CtrlData.h"

// The Sends that a Receive may listen to, each name once. Those in use and able to feed it are active: the panel
// offers them, and they are what the entries of ICtrlData count. An index out of range changes nothing.
class ReceiveTerminalCtrlData : public CtrlData<ReceiveTerminalViewData> {
public:
    using CtrlData::CtrlData;
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    int32_t GetEntryCount() const override { return CountActiveEntries(); }
    TStr GetEntryName(int32_t rank) const override { return GetActiveEntryName(rank); }

    int32_t CountSends() const { return static_cast<int32_t>(mEntries.size()); }
    TStr GetSendName(int32_t index) const { return Has(index) ? mEntries[index].mName : TStr(); }
    void AddEntry(int32_t use, const TStr& name, bool available);
    void InsertEntry(int32_t index, int32_t use, const TStr& name);
    void RemoveEntry(int32_t index);
    void SwapEntries(int32_t a, int32_t b);
    void SetEntryName(int32_t index, const TStr& name);
    bool HasEntryNamed(const TStr& name) const { return Find(name) >= 0; }
    int32_t FindEntryByName(const TStr& name) const { return std::max(Find(name), 0); }  // 0 also when there is none
    int32_t GetEntryUse(int32_t index) const { return Has(index) ? mEntries[index].mUse : 0; }
    void SetEntryUse(int32_t index, int32_t use);
    void SetEntryAvailable(int32_t index, bool available);
    bool IsEntryAvailable(int32_t index) const { return Has(index) && mEntries[index].mAvailable; }
    void UpdateAvailability();
    bool UsesSend(const TStr& name) const;
    std::vector<TSModul*> FindSendsInUse() const;

    bool IsEntryActive(int32_t index) const { return Has(index) && mEntries[index].mUse && mEntries[index].mAvailable; }
    int32_t CountActiveEntries() const;
    bool GetActiveEntryIndex(int32_t rank, int32_t& index) const;
    bool GetActiveRank(int32_t index, int32_t& rank) const;
    TStr GetActiveEntryName(int32_t rank) const;

private:
    struct Entry {
        int32_t mUse;
        TStr mName;
        bool mAvailable;
    };
    int32_t Find(const TStr& name) const;     // -1: there is none
    std::vector<TSModul*> FindSends() const;  // of each entry; null where it has gone
    bool Has(int32_t index) const { return index >= 0 && index < CountSends(); }

    std::vector<Entry> mEntries;
    mutable int32_t mLastFound = 0;
};

ReceiveTerminalCtrlData* EntriesOf(const TSModul* receive);  // null for other modules
