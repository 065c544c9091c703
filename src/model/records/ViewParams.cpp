/*
 * Holds the settings that both panel records of a control share, tells the views of changes, and
 * reads the layouts of many file versions. An object enters itself in its module when made and
 * leaves it when destroyed; through that pointer the second panel's record finds it and makes none
 * of its own. The XY settings derive further colours from the stored ones and refresh them after
 * changes. The picture settings hold one reference to a picture and size the controls by it.
 * Reading must consume precisely the fields of the file's version, or all that follows is shifted.
 */
#include "model/records/ViewParams.h"

#include <algorithm>
#include <bit>

#include "engine/AudioEngine.h"
#include "model/RefreshFlags.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ICtrlData.h"
#include "tools/TInOut.h"

void ReadOldPlacement(TInOut& stream, TSModul* module);

std::shared_ptr<TCtrlViewParams> GetViewParams(const TSModul* module) {
    // The constructor sets the pointer before a shared_ptr owns the object, so a call from within
    // construction would throw std::bad_weak_ptr.
    return module->mpCtrlViewParams ? module->mpCtrlViewParams->shared_from_this() : nullptr;
}

TCtrlViewParams::TCtrlViewParams(TSModul* module) : mModule(module) { module->mpCtrlViewParams = this; }
TCtrlViewParams::~TCtrlViewParams() { mModule->mpCtrlViewParams = nullptr; }

void TCtrlViewParams::MarkChanged() const { mModule->mpEnsemble->MarkChanged(); }
void TCtrlViewParams::NotifyViews(uint32_t flags) const { mModule->RefreshPanelViews(flags); }

const uint32_t* TCtrlViewParams::GetInstrumentColour(int32_t index) const {
    constexpr int32_t kGraphLine = 25;  // then Graph Fill and Graph BG
    // The indices 0 to 2 pick the instrument's colours 25 to 27; kFill, for one, is 1 and gives
    // 26.
    return mModule->mpInstr && index >= kLine && index <= kBack ? mModule->mpInstr->mColors[kGraphLine + index]
                                                                : nullptr;
}

void TCtrlViewParams::TakeInstrumentColours() {
    for (int32_t i = kLine; i <= kBack; ++i)
        if (const uint32_t* colour = GetInstrumentColour(i)) mColours[i] = *colour;
}

void TCtrlViewParams::SetText(const TStr& text) {
    if (mText.Text() == text.Text()) return;
    mText = text;
    NotifyViews(kRefreshValue);
}

void TCtrlViewParams::SetColour(int32_t index, uint32_t colour) {
    if (index < kLine || index > kBack || mColours[index] == colour) return;
    mColours[index] = colour;
    NotifyViews(kRefreshContent);
}

// Files hold red and blue exchanged; colours come back opaque.
static uint32_t ExchangeRedAndBlue(uint32_t c) { return (c & 0xFF00FF00) | (c & 0xFF) << 16 | (c >> 16 & 0xFF); }

static void ReadColours(TInOut& stream, uint32_t (&colours)[3]) {
    for (uint32_t& colour : colours) {
        int32_t word = 0;
        stream.ReadInt32(word);
        // A word 0x00112233 becomes 0xFF332211. The exchange undoes itself, so Write uses the same
        // function.
        colour = ExchangeRedAndBlue(static_cast<uint32_t>(word)) | 0xFF000000;
    }
}

void TCtrlViewParams::Write(TInOut& stream) {
    for (uint32_t colour : mColours) stream.WriteInt32(static_cast<int32_t>(ExchangeRedAndBlue(colour)));
    stream.WriteInt32(mStyle);
}

void TCtrlViewParams::Read(TInOut& stream, int32_t fileVersion) {
    if (fileVersion <= 312) ReadOldPlacement(stream, mModule);
    // Older records have no colours or style at this place; an XY reads its colours later, in its
    // own Read.
    if (fileVersion < 308) return;
    ReadColours(stream, mColours);
    stream.ReadInt32(mStyle);
}

// ---- XY

TXYViewParams::TXYViewParams(TSModul* module) : TCtrlViewParams(module) {
    if (module->mpParamX && module->mpParamY) {
        const float ranges[] = {module->mpParamX->rangeMin, module->mpParamX->rangeMax, module->mpParamY->rangeMin,
                                module->mpParamY->rangeMax};
        // The floats are kept bit for bit in integer words 2 to 5, while words 0 and 1 stay 0.
        for (int32_t i = 0; i < 4; ++i) mSavedWords[2 + i] = std::bit_cast<int32_t>(ranges[i]);
    }
    TakeInstrumentColours();
    RecomputeColours();
}

uint32_t TXYViewParams::GetLineColour() const {
    return mObjectType == kShadowedBar ? 0xFFC0C0C0 : TCtrlViewParams::GetLineColour();
}

void TXYViewParams::SetBackColour(uint32_t colour) {
    TCtrlViewParams::SetBackColour(colour);
    RecomputeColours();
}

void TXYViewParams::SetColour(int32_t index, uint32_t colour) {
    TCtrlViewParams::SetColour(index, colour);
    RecomputeColours();
}

void TXYViewParams::RecomputeColours() {
    // A fade of 0 gives alpha 255, 50 gives 127 and 100 gives 0. Beyond 100 the signed result
    // would be negative and wrap, so the fade must be clamped before.
    const uint32_t alpha = (25500 - 255 * mFade) / 100;
    mColours[kBack] = (mColours[kBack] & 0xFFFFFF) | alpha << 24;
    mObjectColour = GetLineColour() | 0xFF000000;
    mLightColour = mDarkColour = 0xFF000000;
    for (int32_t shift = 0; shift < 24; shift += 8) {
        const uint32_t channel = mObjectColour >> shift & 0xFF;
        // Each channel goes halfway to white and halfway to black: 192 becomes 223 in the light
        // colour and 96 in the dark one.
        mLightColour |= (channel + 255) / 2 << shift;
        mDarkColour |= channel / 2 << shift;
    }
}

void TXYViewParams::SetObjectType(int32_t type) {
    mObjectType = type >= 0 && type < 12 ? type : 0;
    // The shadowed bar has a fixed line colour, so the derived colours change when this type is
    // entered or left.
    RecomputeColours();
    if (AudioEngine* engine = mModule->mpEnsemble->mAudioEngine; engine && mModule->mpMem)
        engine->UpdateModuleKernel(mModule, true);
}

void TXYViewParams::SetCursorType(int32_t type) {
    static constexpr int32_t kSizes[] = {1, 3, 10, 20, 1000};
    mCursorType = type;
    // Type 3 makes a cursor of 10 by 10. A type outside 1 to 5 is stored too, but leaves the size
    // alone.
    if (type >= 1 && type <= 5) mCursorWidth = mCursorHeight = kSizes[type - 1];
}

void TXYViewParams::SetFade(int32_t percent) {
    mFade = std::clamp(percent, 0, 100);
    RecomputeColours();
}

void TXYViewParams::SetXLabel(const TStr& text) {
    mXLabel = text;
    NotifyViews(kRefreshValue);  // it stands before the value
}

void TXYViewParams::SetYLabel(const TStr& text) {
    mYLabel = text;
    NotifyViews(kRefreshValue);  // it stands before the value
}

bool TXYViewParams::IsAnyParamConnected() const {
    // Only the first four inputs count, and a module with fewer is searched as far as it goes.
    for (int32_t i = 0; i < 4 && i < mModule->mNumInPorts; ++i)
        if (mModule->mppInPort[i]->mpWire) return true;
    return false;
}

void TXYViewParams::Write(TInOut& stream) {
    TCtrlViewParams::Write(stream);
    stream.WriteInt32(mObjectType).WriteInt32(mCursorType).WriteInt32(mCursorWidth).WriteInt32(mCursorHeight);
    for (int32_t word : mSavedWords) stream.WriteInt32(word);
    stream.WriteInt32(0).WriteStr(mXLabel).WriteStr(mYLabel).WriteInt32(mFade).WriteInt32(mIncremental);
}

void TXYViewParams::Read(TInOut& stream, int32_t fileVersion) {
    TCtrlViewParams::Read(stream, fileVersion);
    stream.ReadInt32(mObjectType).ReadInt32(mCursorType).ReadInt32(mCursorWidth).ReadInt32(mCursorHeight);
    if (fileVersion < 308) {
        // Files before 308 number the types from 7 up one lower, so their 7 is kScope, which is 8
        // here.
        if (mObjectType >= 7) ++mObjectType;
        SkipInts(stream, 1);
        ReadColours(stream, mColours);
        if (mObjectType == kShadowedBar) mColours[kFill] = 0xFFC0C0C0;
    }
    if (mObjectType < 0 || mObjectType > 11) mObjectType = 0;
    mCursorWidth = std::clamp(mCursorWidth, 0, 1000);
    mCursorHeight = std::clamp(mCursorHeight, 0, 1000);
    for (int32_t& word : mSavedWords) stream.ReadInt32(word);
    // Passes over the 0 that Write puts before the labels.
    SkipInts(stream, 1);
    const auto dropOldPicture = [&] {
        // An XY has no use for the picture, but it must be read to reach the fields behind it.
        // Reading takes a reference, which is given back at once.
        if (fileVersion <= 360) ReleaseUserPicture(ReadLegacyPictureRef(stream, fileVersion));
    };
    if (fileVersion >= 265) {
        stream.ReadStr(mXLabel).ReadStr(mYLabel);
        dropOldPicture();
    }
    if (fileVersion >= 308) {
        stream.ReadInt32(mFade);
        if (fileVersion <= 360) SkipInts(stream, 2);
        if (fileVersion >= 309) {
            dropOldPicture();
            stream.ReadInt32(mIncremental);
        }
    } else if (fileVersion >= 305) {
        mFade = (25500 - 100 * static_cast<int32_t>(mColours[kBack] >> 24)) / 255;
    }
    mFade = std::clamp(mFade, 0, 100);
    // The colours were read as opaque, so the background gets its alpha back from the fade here.
    RecomputeColours();
}

// ---- Pictures

TBitmapCtrlViewParams::TBitmapCtrlViewParams(TSModul* module) : TCtrlViewParams(module) {
    // Write stores this value, and Read takes a nonzero style as a frame to show on both panels,
    // so the base's 3 must not remain.
    mStyle = 0;
    module->mpBitmapParams = this;
}

TBitmapCtrlViewParams::~TBitmapCtrlViewParams() { mModule->mpBitmapParams = nullptr; }

void TBitmapCtrlViewParams::SetPictureId(int32_t id) {
    if (!mPicture.Set(id)) return;
    // The new picture must be set by now, because TakePictureSize looks it up by the current
    // number. For a number without a picture the controls keep their size.
    for (int32_t panel : {1, 2}) TakePictureSize(*mModule->mpCtrlData->GetViewData(panel));
}

void TBitmapCtrlViewParams::TakePictureSize(CtrlViewData& control) const {
    const UserPictures::Entry* const entry = GetUserPictures().Find(GetPictureId());
    if (!entry) return;
    const ZA::UIA::Picture& picture = *entry->picture;
    const int32_t width = std::max(1, picture.GetFrameWidth()), height = std::max(1, picture.GetFrameHeight());
    // A side that stretches keeps the control's own length; the other takes that of one frame, at
    // least 1.
    control.SetCtrlSize(picture.options & picture.kResizeHorizontally ? control.mCtrlWidth : width,
                        picture.options & picture.kResizeVertically ? control.mCtrlHeight : height);
}

void TBitmapCtrlViewParams::SetPictureIndex(int32_t index) {
    if (index == mPictureIndex) return;
    mPictureIndex = index;
    NotifyViews(kRefreshPicture);
}

void TBitmapCtrlViewParams::SetIncremental(bool on) {
    if (on == mIncremental) return;
    mIncremental = on;
    NotifyViews(CtrlViewData::kLayout);
}

void TBitmapCtrlViewParams::Write(TInOut& stream) {
    TCtrlViewParams::Write(stream);
    stream.WriteInt32(mPictureIndex).WriteInt32(mIncremental).WriteInt32(0);
    WritePictureRef(stream, mPicture.GetId());
}

void TBitmapCtrlViewParams::Read(TInOut& stream, int32_t fileVersion) {
    TCtrlViewParams::Read(stream, fileVersion);
    if (fileVersion < 332) {
        // The picture index and the incremental setting keep their initial values for these files.
        SkipInts(stream, 3);
    } else {
        int32_t incremental = 0;
        stream.ReadInt32(mPictureIndex).ReadInt32(incremental);
        SkipInts(stream, 1);
        mIncremental = incremental;
        for (int32_t panel = 1; mStyle && mModule->mpCtrlData && panel <= 2; ++panel)  // once the frame was kept here
            mModule->mpCtrlData->GetViewData(panel)->SetFrameShown(true);
    }
    mStyle = 0;
    // The reference that comes back is already held, so Take and not Set, which would count it
    // twice.
    mPicture.Take(fileVersion >= 400 ? ReadPictureRef(stream) : ReadLegacyPictureRef(stream, fileVersion));
    // These versions store a second picture, read only to get past it.
    if (fileVersion >= 304 && fileVersion <= 331) ReleaseUserPicture(ReadLegacyPictureRef(stream, fileVersion));
}

void BitmapViewData::Read(TInOut& stream, int32_t fileVersion) {
    // This has to come first: for panel 1 it also reads the shared settings, and with them the
    // picture whose size may be taken below.
    CtrlViewWithParamsData::Read(stream, fileVersion);
    if (fileVersion <= 330) mRect.Offset({4, 4});
    // Once a control took its picture's size only where it was shown.
    const auto hasFirstSize = [](const CtrlViewData& x) { return x.mCtrlWidth == kSize && x.mCtrlHeight == kSize; };
    const bool isChosen = mPanel == 2 && hasFirstSize(*mpModule->mpCtrlData->GetViewData(1));  // for both panels
    // Only an empty rectangle with the initial 32 by 32 takes the picture's size. When panel 2
    // finds panel 1 still at 32 by 32, that size counts as meant and stays.
    if (mRect.IsEmpty() && hasFirstSize(*this) && !isChosen) mpParams->TakePictureSize(*this);
}
