/*
 * Stores the frame settings of macros and, for a stacked macro, which of its macros is chosen. The
 * choice is a number that counts children of type kMacro and skips the others. GetNumber turns a
 * child into that number, Choose keeps it, and GetSelectedMacro walks the children to turn it
 * back. Since a number is kept and not a pointer, adding, removing or reordering macros can change
 * which one it means.
 */
#include "model/records/MacroData.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/DocumentViews.h"
#include "model/records/PanelStyles.h"
#include "tools/TInOut.h"

MacroViewData::MacroViewData() {
    mCtrlWidth = 200;
    mCtrlHeight = 150;
}

void MacroViewData::SetPictureBorders(const TRect& borders, bool update) {
    SkinableBorderedViewData::SetPictureBorders(
        {borders.left & ~3, borders.top & ~3, borders.right & ~3, borders.bottom & ~3}, update);
}

void MacroViewData::Read(TInOut& stream, int32_t fileVersion) {
    SkinableBorderedViewData::Read(stream, fileVersion);
    // Older records lack the flag. For formats 2 to 5 MacroData::Read sets it once both records
    // are read.
    if (mVersion <= 5) return;
    int32_t includesFrame = 0;
    stream.ReadInt32(includesFrame);
    mIncludesFrame = includesFrame;
}

void MacroViewData::Write(TInOut& stream) {
    SkinableBorderedViewData::Write(stream);
    stream.WriteInt32(mIncludesFrame);
}

void MacroViewData::AddChildView(CtrlViewData* child) {
    if (mpView) child->CreateViewIn(GetDocumentViews().GetPanelContainer(mpView), mPanel);
}

void MacroViewData::SetIncludesFrame(bool on) {
    if (on == mIncludesFrame) return;
    mIncludesFrame = on;
    Update(kEverything);
}

bool FillsStack(const TSModul& module) {
    const TSModul* const parent = module.mpParent;
    // The parent needs control data as well as the right type, since the choice of page is kept
    // there.
    return parent && parent->mType == ModuleType::kStackedMacro && parent->mpCtrlData;
}

TRect MacroViewData::GetMargins() const {
    const int32_t style = GetStyle();
    // A macro that fills a stack gets no room for a frame, whatever its style. Otherwise, with no
    // picture borders, a 3D frame gives margins of 8, 16, 8 and 8, and a line frame has 12 at the
    // top.
    const bool hasFrame = !FillsStack(*mpModule) && (style == FrameStyle::kLineFrame || style == FrameStyle::k3DFrame);
    if (!hasFrame) return mBorders;
    return {mBorders.left + 8, mBorders.top + (style == FrameStyle::k3DFrame ? 16 : 12), mBorders.right + 8,
            mBorders.bottom + 8};
}

void MacroData::Read(TInOut& stream, int32_t fileVersion) {
    ReadRecords(stream, fileVersion);
    // Formats 2 to 5 keep one picture, index and frame flag behind the records, and both panels
    // receive them.
    if (mFormatVersion < 2 || mFormatVersion > 5) return;
    int32_t index = 0, includesFrame = 0;
    mRecords[0].ReadLegacyPictureRef(stream, fileVersion);
    mRecords[1].SetPictureId(mRecords[0].GetPictureId());
    stream.ReadInt32(index).ReadInt32(includesFrame);
    for (MacroViewData& record : mRecords) {
        record.SetPictureIndex(index);
        record.SetIncludesFrame(includesFrame);
    }
}

void StackedMacroData::Read(TInOut& stream, int32_t fileVersion) {
    ReadRecords(stream, fileVersion);
    mSelected = 0;
    // Files up to 415 hold no choice, so the first macro is taken.
    if (fileVersion > 415) stream.ReadInt32(mSelected);
    mSelected = std::max(mSelected, 0);
}

void StackedMacroData::Write(TInOut& stream) {
    WriteRecords(stream);
    stream.WriteInt32(mSelected);
}

void StackedMacroData::Choose(int32_t macro) {
    if (macro == mSelected) return;
    mSelected = macro;
    mpModule->mpEnsemble->MarkChanged();
}

const TSModul* StackedMacroData::GetSelectedMacro() const {
    const TSModul* selected = nullptr;
    int32_t n = 0;
    // With mSelected = 1 and the children knob, macro, macro, the walk ends at the third child,
    // once n is 2.
    for (int32_t i = 0; i < mpModule->mNumChildren && n <= std::max(mSelected, 0); ++i) {
        if (mpModule->mppChild[i]->mType != ModuleType::kMacro) continue;
        selected = mpModule->mppChild[i];  // the last one, when there are fewer
        ++n;
    }
    return selected;
}

int32_t StackedMacroData::GetNumber(const TSModul* macro) const {
    // Counts the macros that stand before this one. A negative index is raised to 0, which makes
    // the range empty and the number 0.
    const auto end = mpModule->mppChild + std::max(mpModule->IndexOfChild(macro), 0);
    return static_cast<int32_t>(std::count_if(mpModule->mppChild, end,
                                              [](const TSModul* child) { return child->mType == ModuleType::kMacro; }));
}
