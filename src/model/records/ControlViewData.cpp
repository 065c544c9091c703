/*
 * Sets the sizes of fader and switch records and reads or writes what faders add to the stored
 * data. Both Read methods let the base class read first, because mVersion decides what follows.
 */
#include "model/records/ControlViewData.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/records/PanelStyles.h"
#include "tools/TInOut.h"

// ---- Faders

void FaderViewData::SetCtrlSize(int32_t width, int32_t height) {
    // Rounds down to a multiple of 6 plus 1: 91 stays, and 95 becomes 91 as well.
    SkinableViewData::SetCtrlSize((width - 1) / 6 * 6 + 1, height);
}

void FaderViewData::SetOwner(TSModul* module, int32_t panel) {
    SkinableViewData::SetOwner(module, panel);
    if (module->mType == ModuleType::kFader) SetStyle(FaderStyle::kFader);
}

constexpr uint32_t kHideScaleBit = 0x80000000, kHideGrooveBit = 0x40000000;

void FaderViewData::Read(TInOut& stream, int32_t fileVersion) {
    SkinableViewData::Read(stream, fileVersion);
    // Records up to version 5 have no such word, and the fields keep their values.
    if (mVersion <= 5) return;
    int32_t word = 0;
    stream.ReadInt32(word);
    mHideScale = word & kHideScaleBit;
    mHideGroove = word & kHideGrooveBit;
    mHeadSize = word & 0xFFFF;
}

void FaderViewData::Write(TInOut& stream) {
    SkinableViewData::Write(stream);
    // The two flags take the top bits and the head size the lower 16, just as Read takes them
    // apart.
    const uint32_t word = (mHeadSize & 0xFFFF) | (mHideScale ? kHideScaleBit : 0) | (mHideGroove ? kHideGrooveBit : 0);
    stream.WriteInt32(static_cast<int32_t>(word));
}

// ---- Switches and lists

static constexpr ControlSize kSwitchSizes[] = {{96, 64}, {64, 48}, {48, 38}};  // styles 0, 2, 4

SwitchViewData::SwitchViewData() : SwitchViewData(kSwitchSizes[0].width, kSwitchSizes[0].height, 0) {}

SwitchViewData::SwitchViewData(int32_t width, int32_t height, int32_t style) {
    mFlags = kValueHidden | style;
    mCtrlWidth = width;
    mCtrlHeight = height;
}

int32_t SwitchViewData::GetSizeStyle() const {
    for (int32_t i = 0; i < 3; ++i)
        if (mCtrlWidth == kSwitchSizes[i].width && mCtrlHeight == kSwitchSizes[i].height) return 2 * i;
    // 6 means a size that matches no preset.
    return 6;
}

void SwitchViewData::SetSizeStyle(int32_t style) {
    const int32_t preset = (style & 6) / 2;
    // Style 4 gives preset 2, which is 48 by 38. Style 6 gives 3 and leaves the size alone.
    if (preset < 3) SetCtrlSize(kSwitchSizes[preset].width, kSwitchSizes[preset].height);
    Update(kLayout);
}

void SwitchViewData::Read(TInOut& stream, int32_t fileVersion) {
    SkinableViewData::Read(stream, fileVersion);
    // Older records with style 0 get a fixed size by their label flag; other styles handle that
    // flag as if it had just changed.
    if (mVersion >= 3) return;
    if (GetStyle())
        OnFlagsChanged(kLabelValueSize);
    else if (GetLabelValueSize())
        SetCtrlSize(38, 12);
    else
        SetCtrlSize(48, 16);
}
