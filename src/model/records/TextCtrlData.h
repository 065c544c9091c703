#pragma once

#include <vector>

#include "model/records/CtrlData.h"
#include "model/records/DisplayViewData.h"

// The texts of a Multi Text; a Text shows its module's info and has none. An index out of range changes nothing.
class TextCtrlData : public CtrlData<TextViewData> {
public:
    using CtrlData::CtrlData;
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    int32_t GetEntryCount() const override { return static_cast<int32_t>(mTexts.size()); }
    float GetEntryValue(int32_t index) const override { return static_cast<float>(index); }
    TStr GetEntryName(int32_t index) const override { return GetText(index); }

    int32_t AppendString();
    void InsertString(int32_t index);
    void SetString(int32_t index, const TStr& text);
    void RemoveString(int32_t index);
    void ClearStrings() { mTexts.clear(); }
    TStr GetText(int32_t index) const { return Has(index) ? mTexts[index] : TStr(); }

private:
    bool Has(int32_t index) const { return index >= 0 && index < GetEntryCount(); }

    std::vector<TStr> mTexts;
};
