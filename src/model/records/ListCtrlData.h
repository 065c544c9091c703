#pragma once

#include <vector>

#include "model/records/ControlViewData.h"
#include "model/records/CtrlData.h"

// The entries of a List: a text to show and the value to send. An index out of range changes nothing.
class ListCtrlData : public CtrlData<ListViewData> {
public:
    struct ListEntry {
        TStr mLabel;
        float mValue = 0;
        int32_t mFormerIndex = -1;  // while an edit is made; -1 new
    };
    static constexpr int32_t kMaxEntries = 65536;

    using CtrlData::CtrlData;
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    int32_t GetEntryCount() const override { return static_cast<int32_t>(mEntries.size()); }
    float GetEntryValue(int32_t index) const override { return Has(index) ? mEntries[index].mValue : 0; }
    TStr GetEntryName(int32_t index) const override { return Has(index) ? mEntries[index].mLabel : TStr(); }

    const std::vector<ListEntry>& GetEntries() const { return mEntries; }
    void SetEntries(const std::vector<ListEntry>& entries) { mEntries = entries; }
    void NumberEntries();
    int32_t AppendEntry();  // its index
    void SetEntryCount(int32_t count);
    void InsertEntry(int32_t index);
    void RemoveEntry(int32_t index);
    void SetEntryLabel(int32_t index, const TStr& text);
    void SetEntryValue(int32_t index, float value);

private:
    bool Has(int32_t index) const { return index >= 0 && index < GetEntryCount(); }

    std::vector<ListEntry> mEntries;
};
