/*
 * Turns the packed display code, variant and flag bits of old files into the view records of a
 * module's panels. Read takes the values from the stream, translates the oldest codes into later
 * ones, reads what the module's type adds, and puts size, style and frame into each panel's
 * record. Apply comes afterwards and sets what hangs on mWord and the places: hidden parts,
 * visibility and position. The caller has to fill mWord before Read, because its bits steer the
 * translation, and Read changes some of them for Apply.
 */
#include "model/files/OldPanelSettings.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/records/DisplayViewData.h"
#include "model/records/ICtrlData.h"
#include "model/records/SkinableViewData.h"
#include "model/records/ViewParams.h"
#include "tools/TInOut.h"

namespace {

// The first four families have a large, a medium and a small member: the code, and the next two.
enum DisplayCode : int32_t {
    kCodeNone = 0,
    kCodeFirstFader = 1,
    kCodeFirstKnob = 2,
    kCodeFirstTrigger = 3,
    kCodeFirstToggle = 4,
    kCodeFirstGate = 5,
    kCodeKnob = 10,
    kCodeUprightFader = 20,
    kCodeLyingFader = 30,
    kCodeButton = 40,
    kCodeSwitch = 50,
    kCodeSmallSwitch = 51,
    kCodeMacro = 100,
    kCodeInstrument = 110,
    kCodeFirstSwitch = 200,
    kCodeRedLamp = 300,
    kCodeGreenLamp = 301,
    kCodeBlueLamp = 302,
    kCodeYellowLamp = 303,
    kCodeLamp = 350,
    kCodeFirstMeter = 400,
    kCodeUprightMeter = 450,  // and a small one
    kCodeLyingMeter = 452,    // and a small one
    kCodeSampleName = 500,
    kCodeGraph = 600,
    kCodeWaveform = 700,
    kCodeXY = 800,
    kCodeTable = 900,
    kCodePicture = 901,
};

// Below these, a variant is the mode of a button.
enum DisplayVariant : int32_t {
    kVariantFramed = 5,
    kVariantRed,
    kVariantYellow,
    kVariantGreen,
    kVariantBlue,
    kVariantInstrumentColour,
    kVariantOneButton,
    kVariantOneFramedButton,
};

// The distance from a family's first code to its small member: the small knob is 10 + 2 = 12.
constexpr int32_t kSmallMember = 2;
constexpr TPoint kSmallSize = {43, 43}, kLargeSize = {91, 91};

// The look is kept in the upper half of a style, so StyleBits(2) is 0x20000.
constexpr int32_t StyleBits(int32_t style) { return style << 16; }

bool IsOfFamily(int32_t code, int32_t family) { return code >= family && code <= family + kSmallMember; }

bool ShowsWaveform(const TSModul& module) {
    return module.IsSampler() || module.mType == ModuleType::kMonoTape || module.mType == ModuleType::kStereoTape;
}

bool IsSwitch(const TSModul& module) {
    return module.mType == ModuleType::kSwitch || module.mType == ModuleType::kSwitch2x2;
}

}  // namespace

// The version is copied here, so the module needs its mFileVersion before this object is made.
OldPanelSettings::OldPanelSettings(TInOut& stream, TSModul& module)
    : mStream(stream), mModule(module), mVersion(module.mFileVersion) {}

// Panels count from 1. Without control data the result is 0 and the loops in Read and Apply do
// nothing; an instrument has one record.
int32_t OldPanelSettings::CountPanels() const {
    return !mModule.mpCtrlData ? 0 : mModule.mType == ModuleType::kInstrument ? 1 : 2;
}

// ---- Reading

void OldPanelSettings::Read() {
    if (HasDisplayWord()) {
        // The variant is in the upper 16 bits and the code in the lower ones: 0x00050028 is
        // variant 5, framed, with code 40, a button.
        const int32_t word = ReadInt(mStream);
        mVariant = word >> 16;
        mCode = word & 0xFFFF;
    } else if (mModule.mType == ModuleType::kDeco) {
        SkipInts(mStream, 1);
    }
    if (mVersion >= 250) mSize = ReadOldPoint(mStream);
    // This must follow the reading of the size, because the first faders, knobs and meters put a
    // fixed size over it, and precede ReadByType, which compares translated codes.
    NormalizeCode();
    ReadByType();
    for (int32_t panel = 1; panel <= CountPanels(); ++panel) {
        CtrlViewData& record = *mModule.mpCtrlData->GetViewData(panel);
        ApplyCode(record);
        ApplyVariant(record, mWord & (panel == 1 ? kOnA : kOnB));
        // ApplyCode has set the direction by now. A control of the fader view that isn't
        // horizontal takes its height as its width too.
        if (mModule.mpDescriptor->mPanelViewKind == kFaderView && !record.GetHorizontal()) mSize.x = mSize.y;
        // A size of zero leaves the control size in the record as it is.
        if (mSize != TPoint{}) record.SetCtrlSize(std::clamp(mSize.x, 0, 16384), std::clamp(mSize.y, 0, 16384));
    }
    // Variants 5 to 12 describe looks, so they leave the module in mode 0. Others pass through: a
    // first toggle, code 4, ends up with mode 2.
    mModule.mMode = mVariant >= kVariantFramed && mVariant <= kVariantOneFramedButton ? 0 : mVariant;
}

// Types got their displays one after another.
bool OldPanelSettings::HasDisplayWord() const {
    // The answer must match the file exactly, or all later reads are shifted. The special groups
    // are asked before the general rule of version 120: a graph of a type before kOvix9 has the
    // word from version 193 on, a later type from 198 on.
    const int32_t type = mModule.mType, view = mModule.mpDescriptor->mPanelViewKind;
    if (view == kNoPanelView) return false;
    if (mModule.IsStructureHolder()) return mVersion >= 122;
    if (ShowsWaveform(mModule) || type == ModuleType::kCloudDelay) return mVersion >= 140;
    if (view == kGraphView && type != ModuleType::kScope) return mVersion >= (type < ModuleType::kOvix9 ? 193 : 198);
    return mVersion >= 120;
}

void OldPanelSettings::NormalizeCode() {
    const bool isSmall = mWord & kSmall;
    // For a plain switch this depends on mNumInPortsRead, which must be set before Read is called.
    const bool hasTwoWays = mModule.mType == ModuleType::kSwitch2x2 ||
                            (mModule.mType == ModuleType::kSwitch && mModule.mNumInPortsRead == 2);
    const auto become = [this](int32_t code, int32_t variant) {
        mCode = code;
        mVariant = variant;
    };
    switch (mCode) {
        case kCodeSwitch:
            if (mVersion < 302 && mVariant == kVariantFramed && hasTwoWays) mVariant = kVariantOneFramedButton;
            break;
        case kCodeFirstSwitch:
            become(kCodeSwitch, !isSmall ? mVariant : hasTwoWays ? kVariantOneFramedButton : kVariantFramed);
            break;
        case kCodeFirstFader:
        case kCodeFirstKnob:
            // A small first knob, code 2, becomes code 12 with 43 by 43; a large first fader
            // becomes code 20 with 91 by 91.
            mSize = isSmall ? kSmallSize : kLargeSize;
            mCode = (mCode == kCodeFirstFader ? kCodeUprightFader : kCodeKnob) + (isSmall ? kSmallMember : 0);
            break;
        case kCodeFirstTrigger:
        case kCodeFirstToggle:
        // Codes 3, 4 and 5 become the button variants 1, 2 and 3. Both arguments are worked out
        // before the call, so the variant still comes from the old mCode.
        case kCodeFirstGate: become(kCodeButton + (isSmall ? kSmallMember : 0), mCode - kCodeFirstTrigger + 1); break;
        case kCodeRedLamp: become(kCodeLamp, kVariantRed); break;
        case kCodeYellowLamp: become(kCodeLamp, kVariantYellow); break;
        case kCodeGreenLamp: become(kCodeLamp, kVariantGreen); break;
        case kCodeBlueLamp: become(kCodeLamp, kVariantBlue); break;
        case kCodeFirstMeter:
            mSize = kLargeSize;
            become(kCodeUprightMeter, mModule.mType == ModuleType::kMeter ? kVariantBlue : kVariantGreen);
            if (mVersion < 250) mWord |= kNoValue;
            break;
    }
}

void OldPanelSettings::ReadByType() {
    const bool hasOnePanel = mVersion < 190;  // the ensemble's own controls stood on what became panel B
    switch (mModule.mType) {
        case ModuleType::kFader:
        case ModuleType::kButton:
        case ModuleType::kSwitch:
        case ModuleType::kSwitch2x2:
            if (hasOnePanel) mWord |= kOnA;
            break;
        case ModuleType::kMacro:
            // Before version 140 the code and not the bit tells whether panel A shows the macro.
            // This has to be settled before the next line fills in the missing code.
            if (mCode == kCodeNone || mVersion < 140) Set(kOnA, mCode != kCodeNone);
            if (mCode == kCodeNone) mCode = kCodeMacro;
            if (mVersion < 250) mVariant = kVariantFramed;
            if (mVersion >= 262) ReadStructurePicture();
            break;
        case ModuleType::kInstrument:
            mCode = kCodeInstrument;
            if (mVersion >= 262) ReadStructurePicture();
            // The cases that return skip the last line of the method, so their bit for panel B
            // stays as it was.
            return;
        case ModuleType::kText: return ReadOwnRecord();
        case ModuleType::kSnapshot: return ReadViewParams();
        case ModuleType::kPicture:
        case ModuleType::kMultiPicture: return mCode == kCodePicture ? ReadViewParams() : void();
        case ModuleType::kEventTable:
        case ModuleType::kAudioTable: return mCode == kCodeTable ? ReadViewParams() : void();
        case ModuleType::kXY: return mCode == kCodeXY ? ReadViewParams() : void();
        case ModuleType::kDeco: return SkipInts(mStream, mVersion < 250 ? 6 : 4);  // it is removed after the load
        default:
            if (mModule.mpDescriptor->mPanelViewKind == kGraphView) return ReadGraph();
            if (!ShowsWaveform(mModule)) return;
            ReadWaveform();
    }
    // Faders, buttons, switches, macros and modules with a waveform get here. In a file before
    // version 190, panel B shows them just when they are at ensemble level.
    if (hasOnePanel) Set(kOnB, mModule.IsAtEnsembleLevel());
}

void OldPanelSettings::ReadWaveform() {
    // The chain tests the code as it was read. A sample name that becomes a waveform here
    // therefore doesn't go on to read a record of its own.
    if (mCode == kCodeNone) {
        mCode = kCodeSampleName;
        Set(kNoLabel | kOnA, false);
    } else if (mCode == kCodeSampleName) {
        mSize = {88, 52};
        mCode = kCodeWaveform;
        mWord |= kNoPicture;
    } else if (mCode == kCodeWaveform) {
        ReadOwnRecord();
    }
    // The places follow whatever the code was. Before version 190 the one on panel B keeps its
    // default of 8, 8.
    if (mVersion >= 141) mPlaces[0] = ReadOldPoint(mStream);
    if (mVersion >= 190) mPlaces[1] = ReadOldPoint(mStream);
}

void OldPanelSettings::ReadGraph() {
    if (mCode == kCodeNone) {
        mCode = kCodeGraph;
        Set(kNoLabel | kOnA | kOnB, false);
        mSize = {100, 52};
        // Without a code the stream holds neither size nor places for the graph, so nothing may be
        // read.
        return;
    }
    // From version 250 on Read has already taken the size.
    if (mVersion < 250) mSize = ReadOldPoint(mStream);
    if (mVersion < 194) return;
    for (TPoint& place : mPlaces) place = ReadOldPoint(mStream);
}

void OldPanelSettings::ReadOwnRecord() {
    mModule.mpCtrlData->Read(mStream, mVersion);
    // Keeps Apply from putting a default place over the rectangle of the record.
    mIsPlaced = true;
}

void OldPanelSettings::ReadViewParams() {
    // If the module has no parameters, a temporary object reads them, so that the stream still
    // moves past them.
    if (const auto params = GetViewParams(&mModule))
        params->Read(mStream, mVersion);
    else
        TCtrlViewParams(&mModule).Read(mStream, mVersion);
    mIsPlaced = true;
}

void OldPanelSettings::ReadStructurePicture() {
    // The cast is unchecked: the module needs control data whose first record is a
    // SkinableViewData.
    static_cast<SkinableViewData*>(mModule.mpCtrlData->GetViewData(1))->ReadLegacyPictureRef(mStream, mVersion);
}

// ---- The records

void OldPanelSettings::ApplyCode(CtrlViewData& record) {
    enum Size : int32_t { kLarge = 0, kMedium = 2, kLittle = 4 };
    const bool isMeter = mCode >= kCodeUprightMeter && mCode <= kCodeLyingMeter + 1;
    // The distance from the family's first code, 0, 1 or 2, becomes size 0, 2 or 4, so the small
    // button, code 42, gets 4.
    for (const int32_t family : {kCodeKnob, kCodeUprightFader, kCodeLyingFader, kCodeButton})
        if (IsOfFamily(mCode, family)) record.SetLabelValueSize((mCode - family) * kMedium);
    // Meters have no medium member; the odd codes 451 and 453 are the small ones.
    if (isMeter) record.SetLabelValueSize(mCode % 2 ? kLittle : kLarge);
    if (mCode == kCodeSwitch || mCode == kCodeSmallSwitch) {
        record.SetLabelValueSize(mCode == kCodeSwitch ? kLarge : kMedium);
        mSize = mCode == kCodeSwitch ? TPoint{48, 16} : TPoint{38, 12};
    }
    const bool isBar = IsOfFamily(mCode, kCodeUprightFader) || IsOfFamily(mCode, kCodeLyingFader);
    if (mModule.mType == ModuleType::kFader && (isBar || IsOfFamily(mCode, kCodeKnob)))
        record.SetStyle(StyleBits(isBar));
    // Pictures and tables pass the second test too, but the result is used for bars and meters
    // alone.
    const bool lies = IsOfFamily(mCode, kCodeLyingFader) || mCode >= kCodeLyingMeter;
    if (isBar || isMeter) record.SetHorizontal(lies ? CtrlViewData::kHorizontal : 0);
}

void OldPanelSettings::ApplyVariant(CtrlViewData& record, bool isShown) const {
    // Counted from red: yellow is variant 7, which gives index 1 and look 3.
    constexpr int32_t kColourStyles[] = {0, 3, 1, 2, 4}, kOneButton = 0x10;
    const int32_t view = mModule.mpDescriptor->mPanelViewKind;
    if (mVariant == kVariantFramed && view == kMacroView) {
        // Apply skips the style of a macro that is shown and framed, so this 0 lasts.
        if (isShown) record.SetStyle(0);
    } else if (mVariant == kVariantFramed || mVariant == kVariantOneFramedButton) {
        record.SetFrameShown(true);
    }
    if (mVariant == kVariantOneButton || mVariant == kVariantOneFramedButton)
        record.SetFrameStyle(record.GetFrameStyle() | kOneButton);
    if (mVariant >= kVariantRed && mVariant <= kVariantInstrumentColour && (view == kLampView || view == kMeterView))
        record.SetStyle(StyleBits(kColourStyles[mVariant - kVariantRed]));
}

void OldPanelSettings::Apply() {
    constexpr int32_t kNoFrame = StyleBits(1), kRaisedFrame = StyleBits(2);
    const int32_t view = mModule.mpDescriptor->mPanelViewKind;
    for (int32_t panel = 1; panel <= CountPanels(); ++panel) {
        CtrlViewData& record = *mModule.mpCtrlData->GetViewData(panel);
        const bool isShown = mWord & (panel == 1 ? kOnA : kOnB);
        record.SetLabelHidden(mWord & kNoLabel);
        if (!IsSwitch(mModule)) {
            record.SetValueHidden((mWord & kNoValue) || view == kLampView);
            // For an XY module the bit counts only from version 310 on.
            record.SetPictureHidden((mWord & kNoPicture) && !(mModule.mType == ModuleType::kXY && mVersion < 310));
        }
        if (view == kMacroView) {
            if (!isShown || mVariant != kVariantFramed) record.SetStyle(isShown ? kRaisedFrame : kNoFrame);
        } else if (view != kInstrumentView) {  // which stands on the ensemble's panel in any case
            record.SetVisible(isShown);
        }
        const TPoint place = mPlaces[panel - 1];
        // Only a corner is known, so the rectangle begins without any extent.
        if (!mIsPlaced) record.SetRect({place.x, place.y, place.x, place.y}, false);
    }
}
