#pragma once

#include <cstdint>

#include "model/Forward.h"
#include "tools/TPoint.h"

// Before modules had records for their panels, a control's looks were a code, a variant and some bits of the module's
// flag word. This reads them and makes the records say the same.
class OldPanelSettings {
public:
    enum WordBits : uint32_t {
        kNoLabel = 1 << 6,
        kNoValue = 1 << 7,
        kNoPicture = 1 << 9,
        kSmall = 1 << 23,
        kOnA = 1 << 24,
        kOnB = 1 << 25,
    };

    OldPanelSettings(TInOut& stream, TSModul& module);

    void Read();                  // behind the module's texts
    void ReadStructurePicture();  // macros and instruments keep it there for a while longer
    void Apply();                 // when the whole record is read

    uint32_t mWord = 0;

private:
    bool HasDisplayWord() const;
    void NormalizeCode();
    void ReadByType();
    void ReadWaveform();
    void ReadGraph();
    void ReadOwnRecord();
    void ReadViewParams();
    void ApplyCode(CtrlViewData& record);
    void ApplyVariant(CtrlViewData& record, bool isShown) const;
    void Set(uint32_t bits, bool on) { mWord = on ? mWord | bits : mWord & ~bits; }
    int32_t CountPanels() const;

    TInOut& mStream;
    TSModul& mModule;
    int32_t mVersion;
    int32_t mCode = 0, mVariant = 0;
    TPoint mSize;
    TPoint mPlaces[2] = {{0, 0}, {8, 8}};  // on panels A and B
    bool mIsPlaced = false;                // by a record of its own
};
