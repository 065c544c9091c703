/*
 * Ties a module's record to its box in the parent's structure and stores the record in files.
 * Boxes appear in two ways, through AttachStructureView for the children of a structure that gets
 * a window, and through ShowInParent for a single module; both end in AddChildView, which sets
 * mpBox. While mpBox is null the calls meant for the box do nothing, though UpdateView off the GUI
 * thread still gathers marks. When a box goes, the views of its wires go first.
 */
#include "model/records/ModViewData.h"

#include <algorithm>

#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/WindowLayouts.h"
#include "model/records/BoxLayout.h"
#include "model/records/CtrlViewData.h"
#include "model/records/DocumentViews.h"
#include "tools/TInOut.h"

void ModViewData::SetRect(const TRect& rect, bool moveBox) {
    mRect = rect;
    if (moveBox && mpBox) GetDocumentViews().MoveBox(mpBox, mRect.GetTopLeft());
}

void ModViewData::ShowInParent() {
    // A module's mpStructView is its record; the field of the same name in
    // ModViewWithStructureData is the window. AddChildView does nothing until that window is set.
    if (mVisible && mpModule->mpParent && mpModule->mpParent->mpStructView)
        mpModule->mpParent->mpStructView->AddChildView(this);
}

// The operation runs while the port arrays are walked, so it must not add or remove wires. A wire
// from the module to itself is met at both ends and gets two calls.
void ModViewData::ForEachWire(const std::function<void(Wire&)>& operation) const {
    const TSModul& module = *mpModule;
    for (int32_t i = 0; i < module.mNumInPorts; ++i)
        if (Wire* wire = module.mppInPort[i]->mpWire) operation(*wire);
    for (int32_t i = 0; i < module.mNumOutPorts; ++i)
        for (int32_t w = 0; w < module.mppOutPort[i]->mNumWires; ++w) operation(*module.mppOutPort[i]->mppWire[w]);
}

void ModViewData::ForgetView() {
    if (!mpBox) return;
    ForEachWire([](Wire& wire) { wire.DestroyView(); });
    mpBox = nullptr;
}

void ModViewData::DestroyBox() {
    if (!mpBox) return;
    // Copied because ForgetView clears mpBox. By the time the box is destroyed the record no
    // longer points to it, so a further ForgetView returns at once.
    ModView* box = mpBox;
    ForgetView();
    GetDocumentViews().DestroyBox(box);
}

void ModViewData::SyncBox() {
    if (mpBox && mVisible) GetDocumentViews().SyncPorts(mpBox);
}

void ModViewData::UpdateView(uint32_t flags) {
    if (!IsGuiThread())
        mPendingUpdates |= flags;
    else if (mpBox)
        GetDocumentViews().UpdateBox(mpBox, flags);
}

void ModViewData::RaiseView() {
    if (mpBox) GetDocumentViews().RaiseBox(mpBox);
}

// ---- Files

constexpr int32_t kRecordVersion = 7;

void ModViewData::Read(TInOut& stream, int32_t /*moduleVersion*/) {
    int32_t visible = 1;
    stream.ReadInt32(mVersion).ReadInt32(visible).ReadRect(mRect);
    mVisible = visible;
    constexpr int32_t kFarthest = 100000;
    // Each edge is limited by itself, so widths and heights stay within 200000 and sums of
    // coordinates can't overflow after a damaged file.
    for (int32_t* edge : {&mRect.left, &mRect.top, &mRect.right, &mRect.bottom})
        *edge = std::clamp(*edge, -kFarthest, kFarthest);
}

void ModViewData::Write(TInOut& stream) {
    stream.WriteInt32(kRecordVersion).WriteInt32(mVisible).WriteRect(GetBoxRect(*mpModule));
}

// ---- Modules with a structure of their own

void ModViewWithStructureData::AddChildView(ModViewData* child) {
    // The test of mpBox makes repeated calls harmless: a child that has a box gets no second one.
    if (mpStructView && child->mVisible && child->mpModule->mType != ModuleType::kVoiceSpreader && !child->mpBox)
        child->mpBox = GetDocumentViews().CreateBox(*child, mpStructView);
}

void ModViewWithStructureData::AttachStructureView(StructView* window) {
    if (mLocked) return;
    mpStructView = window;
    // Children that were added before the window existed get their boxes here.
    for (int32_t i = 0; i < mpModule->mNumChildren; ++i)
        if (mpModule->mppChild[i]->mpStructView) AddChildView(mpModule->mppChild[i]->mpStructView);
}

void ModViewWithStructureData::SetStructIcon(int32_t picture) {
    if (mStructIcon.Set(picture)) mpModule->RefreshStructView(kRefreshPicture);
}

void ModViewWithStructureData::Read(TInOut& stream, int32_t moduleVersion) {
    ModViewData::Read(stream, moduleVersion);
    if (!mpModule->IsStructureHolder()) return;  // core cells keep the short form
    stream.ReadInt32(mStructVersion);
    // These window states stand before the icon, so they are read through even though at most the
    // first is kept. Before version 3 there is one layout and no count for it.
    if (mStructVersion < 7) {
        const int32_t layouts = mStructVersion < 3 ? 1 : ReadCount(stream, 0, 64), perLayout = ReadCount(stream, 0, 64);
        for (int32_t i = 0; i < layouts * perLayout && stream.GetStorage()->IsGood(); ++i) {
            WindowStateRecord window;
            ReadLegacyWindowState(stream, window);
            if (i == 0 && window.layer) mpModule->mpEnsemble->AddStructureWindowLayout(mpModule, window);
        }
    }
    // The stream's order is not the order of the version numbers: a record of version 5 has the
    // frame and the lock but no picture before them.
    if (mStructVersion >= 6) mStructIcon.Take(ReadPictureRef(stream));
    if (mStructVersion >= 2) stream.ReadInt32(mStructIconFrame);
    if (mStructVersion >= 4) stream.ReadInt32(mLocked);
    mStructIconFrame = std::max(mStructIconFrame, 0);
}

void ModViewWithStructureData::Write(TInOut& stream) {
    ModViewData::Write(stream);
    if (!mpModule->IsStructureHolder()) return;
    stream.WriteInt32(kRecordVersion);
    WritePictureRef(stream, mStructIcon.GetId());
    stream.WriteInt32(mStructIconFrame).WriteInt32(mLocked);
}

ModViewData* CreateModViewData(TSModul* module) {
    if (!module) return nullptr;
    // These three kinds can show a structure of their own, so they get the record that can take
    // child boxes.
    switch (module->mpDescriptor->mPanelViewKind) {
        case kMacroView:
        case kInstrumentView:
        case kCoreCellView: return new ModViewWithStructureData(module);
        default: return new ModViewData(module);
    }
}
