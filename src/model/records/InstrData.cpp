/*
 * Keeps an instrument's look and place on the ensemble's panel and moves them to and from files.
 * The two view records come first in the stream, followed by what InstrData adds. The shown panel
 * and the minimized state share one integer, mPanel, so a user's change of either goes through
 * SetShownPanel, which marks the ensemble changed before the view follows; reading sets the field
 * directly. Reading also spreads or moves values between the records of panels A and B, because
 * older files kept them in other places.
 */
#include "model/records/InstrData.h"

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/DocumentViews.h"
#include "tools/TInOut.h"

void InstrViewData::SetOwner(TSModul* module, int32_t panel) {
    SkinableBorderedViewData::SetOwner(module, panel);
    if (module->IsEnsembleRoot()) mRect = {4, 4, 304, 27};
}

void InstrViewData::ShowInParentPanel() {
    if (ViewContainer* ensemblePanel = IsVisible() ? GetDocumentViews().GetEnsemblePanel() : nullptr)
        CreateViewIn(ensemblePanel, mPanel);
}

void InstrViewData::Update(uint32_t flags) {
    // Panel B's record has no view, so its updates go to panel A's record. The comparison with
    // this ends the forwarding there; without it A would call itself endlessly.
    CtrlViewData* shown = mpModule->mpCtrlData ? mpModule->mpCtrlData->GetViewData(1) : this;
    if (shown == this)
        SkinableBorderedViewData::Update(flags);
    else
        shown->Update(flags);
}

void InstrViewData::AddChildView(CtrlViewData* child) {
    if (mpView) child->CreateViewIn(GetDocumentViews().GetPanelContainer(mpView), mPanel);
}

void InstrViewData::CreateChildViews(ViewContainer* container, int32_t /*panel*/) {
    if (!(mPanel & kMinimized)) SkinableBorderedViewData::CreateChildViews(container, mPanel);
}

void InstrViewData::SetPictureBorders(const TRect& borders, bool update) {
    // Clearing the two low bits rounds down to a multiple of 4, for negative numbers too: 10
    // becomes 8 and -3 becomes -4.
    SkinableBorderedViewData::SetPictureBorders(
        {borders.left & ~3, borders.top & ~3, borders.right & ~3, borders.bottom & ~3}, update);
}

TRect InstrViewData::GetMargins() const {
    constexpr int32_t kMargin = 8;
    // The root ensemble ignores its picture borders. Without borders the margins are 8, 27, 8 and
    // 8, the 27 being the header and 4 more.
    const TRect borders = mpModule->IsEnsembleRoot() ? TRect{} : mBorders;
    return {borders.left + kMargin, borders.top + kHeaderHeight + 4, borders.right + kMargin, borders.bottom + kMargin};
}

TPoint InstrViewData::SnapPoint(TPoint point) const {
    const int32_t top = mBorders.top + kHeaderHeight;
    // The vertical grid starts below the border and header, not at 0. With a top border of 0, y =
    // 40 gives 17 / 4 * 4 + 23 = 39.
    return {point.x / 4 * 4, (point.y - top) / 4 * 4 + top};
}

void InstrViewData::SetShownPanel(int32_t panel) {
    // Compares the flag along with the number, so minimizing counts as a change though the panel
    // stays the same.
    if (panel == mPanel) return;
    mPanel = panel;
    mpModule->mpEnsemble->MarkChanged();
    if (mpView) GetDocumentViews().ShowInstrumentPanel(mpView);
}

void InstrViewData::SetAvailableInPanelset(bool on) {
    if (on == mAvailableInPanelset) return;
    mAvailableInPanelset = on;
    DocumentHost* app = mpModule->mpEnsemble->mApp;
    if (!app->GetFileOperation()) app->RefreshPanelsets();
}

constexpr int32_t kMinimizedInFiles = 1000;  // added to the panel's number

void InstrViewData::Read(TInOut& stream, int32_t fileVersion) {
    SkinableBorderedViewData::Read(stream, fileVersion);
    if (mVersion >= 2) {
        int32_t word = 1;
        stream.ReadInt32(word);
        const bool minimized = word >= kMinimizedInFiles;
        // 1002 gives panel 2, minimized. Any remainder other than 1 counts as panel 2, so a
        // damaged number still names a panel.
        mPanel = (word % kMinimizedInFiles == 1 ? 1 : 2) | (minimized ? kMinimized : 0);
    }
    int8_t available = 1;
    if (mVersion >= 7) stream.ReadInt8(available);
    mAvailableInPanelset = available;
}

void InstrViewData::Write(TInOut& stream) {
    SkinableBorderedViewData::Write(stream);
    // In memory the flag is the sign bit; files add 1000 instead, so a minimized panel 1 is
    // written as 1001.
    stream.WriteInt32((mPanel & ~kMinimized) + (mPanel & kMinimized ? kMinimizedInFiles : 0))
        .WriteInt8(mAvailableInPanelset);
}

void InstrData::SetMinimized(bool on) {
    // The number is kept under the flag, so restoring brings back the panel shown before.
    const int32_t panel = mRecords[0].mPanel & ~InstrViewData::kMinimized;
    mRecords[0].SetShownPanel(on ? panel | InstrViewData::kMinimized : panel);
}

void InstrData::Read(TInOut& stream, int32_t fileVersion) {
    ReadRecords(stream, fileVersion);
    InstrViewData &a = mRecords[0], &b = mRecords[1];
    if (fileVersion >= 414 && fileVersion <= 421) {
        b.mPictureIndex = a.mPictureIndex;
        b.mBorders = a.mBorders;
    }
    // This index follows the records in the stream and serves both panels, so it must be read
    // before the layouts.
    if (mFormatVersion < 6) {
        stream.ReadInt32(a.mPictureIndex);
        b.mPictureIndex = a.mPictureIndex;
    }
    if (fileVersion < 414) {  // the instrument's place was kept with panel B
        a.mPanel = b.mPanel;
        a.mRect = b.mRect;
        a.mCtrlWidth = b.mCtrlWidth;
        a.mCtrlHeight = b.mCtrlHeight;
        a.mFlags = b.mFlags;
    }
    if (mFormatVersion < 7) ReadLegacyLayouts(stream, fileVersion);
    if (mFormatVersion > 1) stream.ReadInt32(mColumn).ReadInt32(mRow);
}

// Old files keep a place for each panel set here; the first one of the top instrument is the panel window's.
void InstrData::ReadLegacyLayouts(TInOut& stream, int32_t fileVersion) {
    const int32_t groups = mFormatVersion > 2 ? ReadCount(stream, 0, 64) : 1, entries = ReadCount(stream, 0, 64);
    TEnsemble& ensemble = *mpModule->mpEnsemble;
    // With 5 entries, i = 7 is group 1 and index 1, and the first entry of a group has index -1.
    // When entries is 0 the loop doesn't run, so the divisions below are never by zero.
    for (int32_t i = 0; i < groups * entries; ++i) {
        ToolWindowLayout layout;
        layout.ReadLegacy(stream);
        // The layout has been read by now even if it is dropped; skipping it sooner would leave
        // the stream in the wrong place for column and row.
        if (ensemble.mApp->GetFileOperation() != kReadingEnsemble) continue;
        if (i == 0 && mpModule->IsEnsembleRoot()) ensemble.StorePanelWindowLayout(layout);
        if (layout.mOpen && fileVersion >= 346)
            ensemble.mPanelsetStore->ImportLegacyEntry(mpModule, i / entries, i % entries - 1, entries - 1, layout);
    }
}

void InstrData::Write(TInOut& stream) {
    WriteRecords(stream);
    stream.WriteInt32(mColumn).WriteInt32(mRow);
}
