/*
 * Keeps a list's entries in order, edits them by index and stores them after the view records.
 * Edits work directly on mEntries, and the getters of ICtrlData read from the same vector.
 */
#include "model/records/ListCtrlData.h"

#include <algorithm>

#include "tools/TInOut.h"

void ListCtrlData::Read(TInOut& stream, int32_t fileVersion) {
    ReadRecords(stream, fileVersion);
    // Cleared before the version check, so an older format leaves an empty list instead of the
    // former entries.
    mEntries.clear();
    if (mFormatVersion < 2) return;
    const int32_t count = ReadCount(stream, 0, kMaxEntries, 8);
    // A failing stream ends the loop early, whatever count was announced.
    for (int32_t i = 0; i < count && stream.GetStorage()->IsGood(); ++i) {
        ListEntry& entry = mEntries.emplace_back();
        stream.ReadStr(entry.mLabel).ReadFloat(entry.mValue);
    }
}

void ListCtrlData::Write(TInOut& stream) {
    WriteRecords(stream);
    stream.WriteInt32(GetEntryCount());
    for (const ListEntry& entry : mEntries) stream.WriteStr(entry.mLabel).WriteFloat(entry.mValue);
}

static ListCtrlData::ListEntry MakeEntry(int32_t number) {
    return {TStr::ConstructFormatted("Entry %d", number), static_cast<float>(number)};
}

void ListCtrlData::NumberEntries() {
    // After later insertions and removals this number still tells where an entry stood; entries
    // made since then have -1.
    for (int32_t i = 0; i < GetEntryCount(); ++i) mEntries[i].mFormerIndex = i;
}

int32_t ListCtrlData::AppendEntry() {
    mEntries.push_back(MakeEntry(GetEntryCount() + 1));
    return GetEntryCount() - 1;
}

void ListCtrlData::SetEntryCount(int32_t count) {
    count = std::clamp(count, 0, kMaxEntries);
    while (GetEntryCount() < count) AppendEntry();
    mEntries.resize(count);
}

void ListCtrlData::InsertEntry(int32_t index) {
    // An index equal to the count appends. Inserting at 2 makes "Entry 3" and renames no other.
    if (index >= 0 && index <= GetEntryCount()) mEntries.insert(mEntries.begin() + index, MakeEntry(index + 1));
}

void ListCtrlData::RemoveEntry(int32_t index) {
    if (Has(index)) mEntries.erase(mEntries.begin() + index);
}

void ListCtrlData::SetEntryLabel(int32_t index, const TStr& text) {
    if (Has(index)) mEntries[index].mLabel = text;
}

void ListCtrlData::SetEntryValue(int32_t index, float value) {
    if (Has(index)) mEntries[index].mValue = value;
}
