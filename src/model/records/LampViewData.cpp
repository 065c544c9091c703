/*
 * Holds the size and colours of lamps and meters and stores them in files. The size style has no
 * field: it is found by comparing width and height with a table picked by module type. The upper
 * half of the style picks the colours: 0 to 3 take a fixed pair, 4 derives one from the
 * instrument, and higher values leave the stored pair alone. A change of style or lamp count
 * passes through OnFlagsChanged, which sets the colours before it asks for a new layout.
 */
#include "model/records/LampViewData.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"
#include "model/records/ControlViewData.h"
#include "tools/TInOut.h"

static constexpr ControlSize kLampSizes[] = {{15, 15}, {9, 9}, {5, 5}};  // styles 0, 2, 4
static constexpr ControlSize kMeterSizes[] = {{5, 10}, {2, 10}, {2, 6}};

static const ControlSize* SizesFor(const TSModul* module) {
    // Without a module the lamp sizes apply.
    const bool isMeter = module && (module->mType == ModuleType::kMeter || module->mType == ModuleType::kLevelMeter);
    return isMeter ? kMeterSizes : kLampSizes;
}

LampViewBaseData::LampViewBaseData() {
    mFlags = kValueHidden | kFrameShown;
    mCtrlWidth = mCtrlHeight = 9;
}

int32_t LampViewBaseData::GetSizeStyle() const {
    const ControlSize* sizes = SizesFor(mpModule);
    for (int32_t i = 0; i < 3; ++i)
        if (mCtrlWidth == sizes[i].width && mCtrlHeight == sizes[i].height) return 2 * i;
    // No preset matches: the size was chosen freely.
    return 6;
}

void LampViewBaseData::SetSizeStyle(int32_t style) {
    // Style 4 gives preset 2. Style 6 gives 3, which is beyond the table, so the present size
    // stays.
    const int32_t preset = (style & 6) / 2;
    if (preset < 3) SetCtrlSize(SizesFor(mpModule)[preset].width, SizesFor(mpModule)[preset].height);
    Update(kLayout);
}

void LampViewBaseData::Read(TInOut& stream, int32_t fileVersion) {
    SkinableViewData::Read(stream, fileVersion);
    if (mVersion < 5 && mpModule->mpDescriptor->mPanelViewKind != kMeterView) SetValueHidden(true);
}

// ---- Colours

struct LampColours {
    uint32_t on, off;
};
static constexpr LampColours kLampColours[] = {
    {0xFFFF4645, 0xFF451E1D}, {0xFF46F032, 0xFF1E441D}, {0xFF50AAFF, 0xFF1E3144}, {0xFFF5A032, 0xFF453C1C}};
constexpr int32_t kInstrumentColours = 4;
constexpr int32_t kIndicatorColour = 9;  // among the instrument's

LampBiViewData::LampBiViewData() : mOnColour(kLampColours[0].on), mOffColour(kLampColours[0].off) {}

void LampBiViewData::RefreshDerivedColours() {
    const uint32_t* indicator = mpModule && mpModule->mpInstr ? mpModule->mpInstr->mColors[kIndicatorColour] : nullptr;
    // Without an instrument or an indicator colour, the present pair is kept.
    if (GetStyle() >> 16 != kInstrumentColours || !indicator) return;
    mOnColour = *indicator;
    mOffColour = 0xFF000000;
    // Each channel drops to a fifth, rounded down, so 255 becomes 51. The loop ends before the
    // alpha byte, which stays opaque.
    for (int32_t shift = 0; shift < 24; shift += 8)
        mOffColour |= static_cast<uint32_t>((mOnColour >> shift & 0xFF) * 0.2) << shift;
}

void LampBiViewData::OnFlagsChanged(int32_t mask) {
    const int32_t design = GetStyle() >> 16;
    if ((mask & kStyle) && design < kInstrumentColours) {
        mOnColour = kLampColours[design].on;
        mOffColour = kLampColours[design].off;
    }
    if (mask & kStyle) RefreshDerivedColours();
    Update(kLayout);
}

void LampBiViewData::Read(TInOut& stream, int32_t fileVersion) {
    LampViewBaseData::Read(stream, fileVersion);
    // Records up to version 3 end before the colours; reading on would take bytes that belong to
    // what follows.
    if (mVersion <= 3) return;
    int32_t on = 0, off = 0;
    stream.ReadInt32(on).ReadInt32(off);
    mOnColour = static_cast<uint32_t>(on);
    mOffColour = static_cast<uint32_t>(off);
}

void LampBiViewData::Write(TInOut& stream) {
    LampViewBaseData::Write(stream);
    stream.WriteInt32(static_cast<int32_t>(mOnColour)).WriteInt32(static_cast<int32_t>(mOffColour));
}

// ---- Meters

MeterViewData::MeterViewData() {
    // The middle preset, 2 by 10, which a meter reports as size style 2.
    mCtrlWidth = kMeterSizes[1].width;
    mCtrlHeight = kMeterSizes[1].height;
}

void MeterViewData::SetLampCount(int32_t count) {
    count = std::max(count, 1);
    if (count == mLampCount) return;
    mLampCount = count;
    // Passing kStyle applies the colours again and ends in a layout update, which the new count
    // needs.
    OnFlagsChanged(kStyle);
}

void MeterViewData::Read(TInOut& stream, int32_t fileVersion) {
    LampBiViewData::Read(stream, fileVersion);
    if (mVersion > 2) stream.ReadInt32(mLampCount);
}

void MeterViewData::Write(TInOut& stream) {
    LampBiViewData::Write(stream);
    stream.WriteInt32(mLampCount);
}
