#pragma once

#include "model/records/CtrlData.h"
#include "model/records/SkinableViewData.h"

// The frame of a macro, stacked macro or core cell.
class MacroViewData : public SkinableBorderedViewData {
public:
    MacroViewData();
    void SetPictureBorders(const TRect& borders, bool update) override;  // in steps of 4
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    void AddChildView(CtrlViewData* child) override;
    void SetIncludesFrame(bool on);
    TRect GetMargins() const override;

    bool mIncludesFrame = true;
};

bool FillsStack(const TSModul& module);  // a stacked macro around it shows it as one of its pages

class MacroData : public CtrlData<MacroViewData> {
public:
    using CtrlData::CtrlData;
    void Read(TInOut& stream, int32_t fileVersion) override;
};

// Shows one of its macros.
class StackedMacroData : public CtrlData<MacroViewData> {
public:
    using CtrlData::CtrlData;
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    const TSModul* GetSelectedMacro() const;        // null when it holds none
    int32_t GetNumber(const TSModul* macro) const;  // by which it is chosen; 0 for null
    void Choose(int32_t macro);

    int32_t mSelected = 0;  // counts its macros only
};
