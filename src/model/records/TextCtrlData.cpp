/*
 * Keeps the texts of a control behind the base class's records and edits them by index, where an
 * append returns the new text's index; only a Multi Text stores them.
 */
#include "model/records/TextCtrlData.h"

#include "model/graph/TSModul.h"
#include "tools/TInOut.h"

void TextCtrlData::Read(TInOut& stream, int32_t fileVersion) {
    ReadRecords(stream, fileVersion);
    mTexts.clear();
    if (mFormatVersion < 2 || mpModule->mType != ModuleType::kMultiText) return;
    const int32_t count = ReadCount(stream, 0, 65536, 4);
    // A stream that fails midway ends the loop, and the texts read until then are kept, so the
    // list can be shorter than its count.
    for (int32_t i = 0; i < count && stream.GetStorage()->IsGood(); ++i) stream.ReadStr(mTexts.emplace_back());
}

void TextCtrlData::Write(TInOut& stream) {
    WriteRecords(stream);
    if (mpModule->mType != ModuleType::kMultiText) return;
    stream.WriteInt32(GetEntryCount());
    for (const TStr& text : mTexts) stream.WriteStr(text);
}

int32_t TextCtrlData::AppendString() {
    mTexts.emplace_back();
    return GetEntryCount() - 1;
}

void TextCtrlData::InsertString(int32_t index) {
    if (index >= 0 && index <= GetEntryCount()) mTexts.insert(mTexts.begin() + index, TStr());
}

void TextCtrlData::SetString(int32_t index, const TStr& text) {
    if (Has(index)) mTexts[index] = text;
}

void TextCtrlData::RemoveString(int32_t index) {
    if (Has(index)) mTexts.erase(mTexts.begin() + index);
}
