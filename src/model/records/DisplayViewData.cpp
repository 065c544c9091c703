/*
 * Sets the first sizes of display-like controls and reads and writes what their records hold
 * beyond the common part. A Read method begins with CtrlViewData::Read, then goes by mVersion and
 * the file's version to find the layout that follows. Early layouts describe a module once, not
 * per panel, so the record of panel A reads them and B is filled from A's values. For that, A has
 * to be read before B, with the module's mpCtrlData already set. Numbers no longer used are still
 * read, since the stream has to stand at the right place for what comes next.
 */
#include "model/records/DisplayViewData.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TParamUnitsParams.h"
#include "model/records/ICtrlData.h"
#include "model/records/PanelStyles.h"
#include "tools/TInOut.h"

GraphViewData::GraphViewData() {
    mCtrlWidth = 100;
    mCtrlHeight = 52;
}

void GraphViewData::SetOwner(TSModul* module, int32_t panel) {
    CtrlViewData::SetOwner(module, panel);
    // Just a scope starts with its graph on the panel; for other modules it starts hidden. This
    // needs the module, so it can't be done in the constructor.
    if (module->mType != ModuleType::kScope) SetVisible(false);
}

DelayGraphViewData::DelayGraphViewData() {
    mCtrlWidth = 100;
    mCtrlHeight = 52;
}

IntcomViewData::IntcomViewData() {
    mCtrlWidth = 74;
    mCtrlHeight = 16;
}

static bool ReadFlag(TInOut& stream) {
    int32_t value = 0;
    // Takes four bytes where ReadByteFlag takes one. Swapping the two would shift everything read
    // after it.
    stream.ReadInt32(value);
    return value;
}

static bool ReadByteFlag(TInOut& stream) {
    int8_t value = 0;
    stream.ReadInt8(value);
    return value;
}

TPoint ReadOldPoint(TInOut& stream) {
    constexpr int32_t kFarthest = 100000;  // far from where sums overflow
    TPoint point;
    stream.ReadPoint(point);
    return {std::clamp(point.x, -kFarthest, kFarthest), std::clamp(point.y, -kFarthest, kFarthest)};
}

// Records of the first files begin with the size of the control and its places on both panels.
void ReadOldPlacement(TInOut& stream, TSModul* module) {
    // The items of a braced list are evaluated from left to right, so the stream is read as size,
    // place on A, place on B. As arguments of a function call, their order would not be
    // guaranteed.
    const TPoint size = ReadOldPoint(stream), places[] = {ReadOldPoint(stream), ReadOldPoint(stream)};
    // An instrument takes just the first place, though both have been read from the stream.
    for (int32_t panel = 1; panel <= (module->mType == ModuleType::kInstrument ? 1 : 2); ++panel) {
        CtrlViewData* record = module->mpCtrlData->GetViewData(panel);
        const TPoint place = places[panel - 1];
        record->SetCtrlSize(std::clamp(size.x, 0, 16384), std::clamp(size.y, 0, 16384));
        // The rect starts empty at its corner; the size is held by the record's control size.
        record->SetRect({place.x, place.y, place.x, place.y}, false);
    }
}

// ---- Texts

TextViewData::TextViewData() {
    mFlags = int32_t{kFrameShown} | TextStyle::kCentred;
    mCtrlWidth = 128;
    mCtrlHeight = 12;
}

void TextViewData::Read(TInOut& stream, int32_t fileVersion) {
    CtrlViewData::Read(stream, fileVersion);
    // Later versions keep these settings in the common flags. Only panel A goes on, as it sets
    // both panels below; a copy between panels stops here too, since its stream has no such tail.
    if (mVersion > 2 || mPanel != 1 || mCopyDepth > 0 || !mpModule->mpCtrlData) return;
    if (fileVersion > kLastFileWithoutRecords) {
        SkipInts(stream, 4);
    } else {
        ReadOldPlacement(stream, mpModule);
        // File 310 has four more numbers here and an alignment later on; file 300 has neither, so
        // its alignment stays 1.
        if (fileVersion >= 308) SkipInts(stream, 4);
    }
    int32_t frame = 0, alignment = 1;
    stream.ReadInt32(frame);
    if (fileVersion >= 308) {
        stream.ReadInt32(alignment);
        SkipInts(stream, 2);
    }
    for (int32_t panel = 1; panel <= 2; ++panel) {
        CtrlViewData* record = mpModule->mpCtrlData->GetViewData(panel);
        // Clamping before the shift keeps a bad number from spilling into other flags. Frame 2
        // becomes 0x10, within kFrameStyle, and alignment 1 becomes 0x10000, within kStyle.
        record->SetFrameStyle(std::clamp(frame, 0, 2) << 3);
        record->SetStyle(std::clamp(alignment, 0, 2) << 16);
    }
}

// ---- Waveforms

WaveformViewData::WaveformViewData() {
    mCtrlWidth = 200;
    mCtrlHeight = 104;
}

void WaveformViewData::SetOwner(TSModul* module, int32_t panel) {
    CtrlViewData::SetOwner(module, panel);
    // Set here because the constructor doesn't know the module yet.
    if (module->mpDescriptor->mPanelViewKind == kTapeDeckView) mShowPosition2 = true;
}

void WaveformViewData::Read(TInOut& stream, int32_t fileVersion) {
    CtrlViewData::Read(stream, fileVersion);
    if (mCopyDepth > 0) return;  // these stay as they are on each panel
    if (mVersion <= 6) {
        const auto* first =
            mpModule->mpCtrlData ? dynamic_cast<WaveformViewData*>(mpModule->mpCtrlData->GetViewData(1)) : nullptr;
        // A's record reads the one layout in the stream; B's reads nothing more and takes A's
        // values below. If A's record can't be found as a waveform, B keeps what it has.
        if (mPanel == 1) return ReadOldLayout(stream, fileVersion);
        if (!first) return;
        mHorizontalScrollbar = first->mHorizontalScrollbar;
        mVerticalScrollbar = first->mVerticalScrollbar;
        mStoredZoom = first->mStoredZoom;
        mStoredPosition = first->mStoredPosition;
        mShowLoopMarkers = first->mShowLoopMarkers;
        mShowPosition1 = first->mShowPosition1;
        mShowPosition2 = first->mShowPosition2;
        return;
    }
    mHorizontalScrollbar = ReadByteFlag(stream);
    mVerticalScrollbar = ReadByteFlag(stream);
    stream.ReadInt32(mStoredZoom).ReadInt32(mStoredPosition);
    // Versions 7 and 8 end after the zoom and position, so the three options below keep their
    // present values.
    if (mVersion <= 8) return;
    mShowLoopMarkers = ReadByteFlag(stream);
    mShowPosition1 = ReadByteFlag(stream);
    mShowPosition2 = ReadByteFlag(stream);
}

void WaveformViewData::Toggle(bool WaveformViewData::*option) {
    // The member pointer lets one method serve the different options. It marks the document as
    // changed but asks for no view update.
    this->*option = !(this->*option);
    mpModule->mpEnsemble->MarkChanged();
}

void WaveformViewData::ReadOldLayout(TInOut& stream, int32_t fileVersion) {
    if (fileVersion <= kLastFileWithoutRecords) {
        ReadOldPlacement(stream, mpModule);
        if (fileVersion >= 308) SkipInts(stream, 4);
    } else {
        SkipInts(stream, 4);
    }
    mShowPosition1 = ReadFlag(stream);
    mShowPosition2 = ReadFlag(stream);
    // From 265 on the options are separate numbers. Before that they share one: 5 turns on the
    // loop markers and the vertical scrollbar and leaves the horizontal one off.
    if (fileVersion >= 265) {
        mShowLoopMarkers = ReadFlag(stream);
        mHorizontalScrollbar = ReadFlag(stream);
        mVerticalScrollbar = ReadFlag(stream);
        if (fileVersion >= 309) SkipInts(stream, 5);
    } else {
        int32_t bits = 0;
        stream.ReadInt32(bits);
        mShowLoopMarkers = bits & 1;
        mHorizontalScrollbar = bits & 2;
        mVerticalScrollbar = bits & 4;
    }
    SkipInts(stream, 3);
    // Read into a temporary that is dropped at once, just to move the stream past it.
    TParamUnitsParams().Read(stream);
    constexpr int32_t kGridHead = 4, kAxisRange = 6;
    for (int32_t grid = 0; grid < 2; ++grid) {
        SkipInts(stream, kGridHead - 1);
        // The head of a grid ends with a count, and that many numbers follow. With a count of 2, a
        // grid is three skipped numbers, the count and two more.
        SkipInts(stream, ReadCount(stream, 0, 4));
    }
    SkipInts(stream, 2 * kAxisRange);
}

void WaveformViewData::Write(TInOut& stream) {
    CtrlViewData::Write(stream);
    // Order and widths match the branch of Read for versions above 8; a new field has to be added
    // in both places, with a new version.
    stream.WriteInt8(mHorizontalScrollbar)
        .WriteInt8(mVerticalScrollbar)
        .WriteInt32(mStoredZoom)
        .WriteInt32(mStoredPosition);
    stream.WriteInt8(mShowLoopMarkers).WriteInt8(mShowPosition1).WriteInt8(mShowPosition2);
}

// ---- Mouse areas

MouseareaViewData::MouseareaViewData() {
    mFlags = kLabelHidden;
    mCtrlWidth = mCtrlHeight = 150;
}

void MouseareaViewData::Read(TInOut& stream, int32_t fileVersion) {
    CtrlViewData::Read(stream, fileVersion);
    int32_t active = 0, inactive = 0;
    int8_t bytes[4] = {};
    if (mVersion >= 7) {
        stream.ReadInt32(active).ReadInt32(inactive);
        for (int8_t& byte : bytes) stream.ReadInt8(byte);
        mOffsetX = bytes[0];
        mOffsetY = bytes[1];
        mOutline = bytes[2];
        mActiveState = bytes[3];
    } else if (fileVersion > kLastFileWithoutRecords) {
        TPoint offset, ignored;
        // This layout has a colour, two flags and an offset for the active state and again for the
        // inactive one. Of the second group just the colour is kept.
        stream.ReadInt32(active).ReadInt8(bytes[0]).ReadInt8(bytes[1]).ReadPoint(offset);
        stream.ReadInt32(inactive).ReadInt8(bytes[2]).ReadInt8(bytes[3]).ReadPoint(ignored);
        // Two flags become one value: first flag off gives 0, first on gives 1, both on give 2.
        mOutline = !bytes[0] ? 0 : bytes[1] ? 2 : 1;
        mActiveState = 1;
        // Offsets above 3 are cut to 3, so 5 becomes 3.
        mOffsetX = std::min(offset.x, 3);
        mOffsetY = std::min(offset.y, 3);
    }
    mActiveColour = static_cast<uint32_t>(active);
    mInactiveColour = static_cast<uint32_t>(inactive);
}

void MouseareaViewData::Write(TInOut& stream) {
    CtrlViewData::Write(stream);
    stream.WriteInt32(static_cast<int32_t>(mActiveColour)).WriteInt32(static_cast<int32_t>(mInactiveColour));
    // Written in the order in which Read fills bytes. A value gets one signed byte, so it has to
    // lie between -128 and 127 to come back unchanged.
    for (int32_t value : {mOffsetX, mOffsetY, mOutline, mActiveState}) stream.WriteInt8(static_cast<int8_t>(value));
}
