/*
 * Keeps a control's record and its view in step: a change is stored in the record first, and a
 * view, if there is one, is then told through GetDocumentViews. Views are made from the outside
 * in, as CreateViewIn makes one for its own record and CreateChildViews goes on to the children.
 * Read and Write have to agree field by field, because CopyViewData copies a record by writing it
 * to memory and reading it back into the other. Off the GUI thread, Update leaves marks in
 * mPendingUpdates instead of touching the view.
 */
#include "model/records/CtrlViewData.h"

#include <algorithm>
#include <new>
#include <utility>

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/CtrlViewDataCommands.h"
#include "model/records/DocumentViews.h"
#include "model/records/MacroData.h"
#include "model/records/PanelLayout.h"
#include "model/records/UserPictures.h"
#include "platform/Threads.h"
#include "tools/MemoryFile.h"

// The static is filled once, by the first thread that calls, and keeps that value while the
// program runs. A worker that asked before the first record was made would be taken for the GUI
// thread from then on.
bool IsGuiThread() {
    static const uint32_t gui = platform::CurrentThreadId();
    return platform::CurrentThreadId() == gui;
}

void CtrlViewData::SetCtrlSize(int32_t width, int32_t height) {
    // An unchanged size returns early and so causes no new layout. mRect is not adjusted here.
    if (width == mCtrlWidth && height == mCtrlHeight) return;
    mCtrlWidth = width;
    mCtrlHeight = height;
    Update(kLayout);
}

void CtrlViewData::SetRect(const TRect& rect, bool moveView) {
    // The record changes even if moveView is false; ReadOldPlacement uses that while it loads.
    mRect = rect;
    if (moveView && mpView) GetDocumentViews().MovePanelView(mpView, mRect, true);
}

void CtrlViewData::SetPosition(const TPoint& point, bool moveView) {
    // Moving by the difference keeps width and height: a rect of 10, 20, 50, 40 sent to 30, 20
    // moves by 20, 0 and becomes 30, 20, 70, 40.
    mRect.Offset(point - mRect.GetTopLeft());
    if (moveView && mpView) GetDocumentViews().MovePanelView(mpView, mRect, false);
}

void CtrlViewData::SetOwner(TSModul* module, int32_t panel) {
    IsGuiThread();  // remembers this thread, if it is the first to ask
    mpModule = module;
    mPanel = panel;
}

void CtrlViewData::SetVisible(bool on) {
    if (on == IsVisible()) return;
    // The test above makes sure that the bit differs, so flipping it sets the wanted state. It has
    // to flip before ShowInParentPanel, which does nothing for a record still marked hidden.
    mFlags ^= kHidden;
    if (on)
        ShowInParentPanel();
    else
        DestroyView();
    if (mpModule && mpModule->mType == ModuleType::kInstrument) mpModule->mpEnsemble->mApp->RefreshPanelsets();
}

static void TellOfChange(CtrlViewData& record, int32_t mask) {
    record.OnFlagsChanged(mask);
    // The box of a Fader shows whether it is a knob.
    if (mask & CtrlViewData::kStyle && record.mpModule) record.mpModule->RefreshStructView(kRefreshPicture);
}

void CtrlViewData::TakeFlags(int32_t flags) {
    // Built before the new flags are stored and destroyed after, so its lifetime spans the change.
    // Margins can depend on the flags; storing them first would hide the former state from it.
    const MarginsChange margins(*this);
    mFlags = flags;
}

void CtrlViewData::SetFlags(int32_t flags) {
    const int32_t changed = mFlags ^ flags;
    if (!changed) return;
    // With kHidden in the new flags the view goes first, then the remaining bits are stored
    // without a call of OnFlagsChanged.
    if (flags & kHidden) {
        SetVisible(false);
        TakeFlags(flags);
        return;
    }
    TakeFlags(flags);
    TellOfChange(*this, changed);
}

void CtrlViewData::ChangeFlags(int32_t mask, int32_t value, int32_t told) {
    // Bits outside the mask stay, and stray bits of value are dropped: flags 0x88 with mask 0x38
    // and value 0x10 give 0x90. What is told can be wider than the mask, as SetFrameShown changes
    // one bit but reports the whole frame style.
    const int32_t flags = (mFlags & ~mask) | (value & mask);
    if (flags == mFlags) return;
    TakeFlags(flags);
    TellOfChange(*this, told);
}

// ---- Views

CtrlView* CtrlViewData::CreateView() { return GetDocumentViews().CreatePanelView(*this); }

void CtrlViewData::DestroyView() {
    if (!mpView) return;
    // mpView is null before the view is destroyed, so code that runs meanwhile and looks at this
    // record finds no view.
    GetDocumentViews().DestroyPanelView(std::exchange(mpView, nullptr));
}

void CtrlViewData::Update(uint32_t flags) {
    if (!IsGuiThread())
        mPendingUpdates |= flags;
    else if (mpView)
        GetDocumentViews().UpdatePanelView(mpView, flags);
}

void CtrlViewData::ShowInParentPanel() {
    const TSModul* parent = mpModule ? mpModule->mpParent : nullptr;
    if (!IsVisible() || !parent || !parent->mpCtrlData) return;
    if (parent->mType != ModuleType::kInstrument) return parent->mpCtrlData->GetViewData(mPanel)->AddChildView(this);
    CtrlViewData* instrument = parent->mpCtrlData->GetViewData(1);  // shows one of the two panels
    // An instrument's first record names in mPanel the panel on show. While that is 1, a record
    // for panel 2 gets no view here.
    if (instrument->mPanel == mPanel) instrument->AddChildView(this);
}

void CtrlViewData::CreateViewIn(ViewContainer* container, int32_t panel) {
    // It is there already when its instrument was opened on the way, to be like the others of its row.
    if (mpView || !IsVisible()) return;
    const TSModul* parent = mpModule->mpParent;
    if (mpModule->mType == ModuleType::kMacro && parent && parent->mType == ModuleType::kStackedMacro) {
        const auto* stack = dynamic_cast<const StackedMacroData*>(parent->mpCtrlData);
        // Of the macros in a stack just the selected one gets a view; the others leave here before
        // anything is created.
        if (!stack || stack->GetSelectedMacro() != mpModule) return;
        GetDocumentViews().ReplaceStackedMacro(parent->mpCtrlData->GetViewData(panel)->mpView);
    }
    // Cleared before the view is made, not after: earlier marks are covered by building from the
    // current record, while marks set by another thread during the building stay for the next
    // tick.
    mPendingUpdates = 0;
    mpView = CreateView();
    // Children go into the container that comes back from placing this view. Without a view they
    // go into the one passed in. FinishPanelView comes last, when the children have been through.
    if (mpView) container = GetDocumentViews().PlacePanelView(*this, container);
    CreateChildViews(container, panel);
    if (mpView) GetDocumentViews().FinishPanelView(*this);
}

void CtrlViewData::CreateChildViews(ViewContainer* container, int32_t panel) {
    const bool isStack = mpModule->mType == ModuleType::kStackedMacro;
    for (int32_t i = 0; i < mpModule->mNumChildren; ++i) {
        const TSModul* child = mpModule->mppChild[i];
        // Instruments are left out, and so are the macros of a stack. Other children of a stack
        // are still created.
        if (!child->mpCtrlData || child->mType == ModuleType::kInstrument ||
            (isStack && child->mType == ModuleType::kMacro))
            continue;
        child->mpCtrlData->GetViewData(panel)->CreateViewIn(container, panel);
    }
}

// ---- Files

void CtrlViewData::Read(TInOut& stream, int32_t fileVersion) {
    // Nothing is read and a new record's mVersion stays 0, which sends derived classes to their
    // branches for early layouts.
    if (fileVersion <= kLastFileWithoutRecords) return;
    stream.ReadInt32(mVersion).ReadInt32(mFlags).ReadRect(mRect).ReadInt32(mCtrlWidth).ReadInt32(mCtrlHeight);
    constexpr int32_t kLargest = 16384;  // pictures are made in this size
    mCtrlWidth = std::clamp(mCtrlWidth, 0, kLargest);
    mCtrlHeight = std::clamp(mCtrlHeight, 0, kLargest);
    constexpr int32_t kFarthest = 1000000;  // far from where sums overflow
    for (int32_t* edge : {&mRect.left, &mRect.top, &mRect.right, &mRect.bottom})
        *edge = std::clamp(*edge, -kFarthest, kFarthest);

    const TEnsemble* ensemble = mpModule->mpEnsemble;
    // Just the direct children of the paste target are shifted; what lies deeper keeps its place
    // relative to its parent. With mPasteCount at 3 the shift is 12 each way.
    if (!ensemble->mPasteTarget || ensemble->mPasteTarget != mpModule->mpParent) return;
    const int32_t shift = 4 * ensemble->mPasteCount;  // repeated pastes don't hide each other
    mRect.Offset({shift, shift});
}

void CtrlViewData::Write(TInOut& stream) {
    // The version written is that of the current layout, not the mVersion that was read, so a
    // record from an early file is saved in the new form.
    stream.WriteInt32(GetRecordVersion())
        .WriteInt32(mFlags)
        .WriteRect(mRect)
        .WriteInt32(mCtrlWidth)
        .WriteInt32(mCtrlHeight);
}

// ---- The controls of a whole structure

void CopyViewData(CtrlViewData& target, CtrlViewData& source, bool withPosition) {
    // Has to lie above kLastFileWithoutRecords, or Read would return without taking anything from
    // the stream.
    constexpr int32_t kCurrentFile = 426;
    const TPoint position = target.mRect.GetTopLeft();
    // While this is above zero, derived Read methods leave out what should not pass between
    // panels, such as the scrollbars of a waveform.
    ++target.mCopyDepth;
    MemoryFile stream;
    if (!stream.Create(ZA::GP::IStorage::kReadWrite, 1024, 1.0f)) throw std::bad_alloc();
    // Reset before writing and again before reading, so that both passes start from the same state
    // of the picture table.
    GetUserPictures().ResetStreamTable();
    source.Write(stream);
    stream.Seek(0);
    GetUserPictures().ResetStreamTable();
    target.Read(stream, kCurrentFile);
    // Read has replaced the whole rect. This brings back the corner but keeps the source's extent:
    // a target at 10, 10 that took 50, 20, 80, 30 ends as 10, 10, 40, 20.
    if (!withPosition) target.mRect.Offset(position - target.mRect.GetTopLeft());
    --target.mCopyDepth;
}

template <class Operation>
static void ForControls(const TSModul* holder, const Operation& operation) {
    // Visits direct children that have records, without instruments; going deeper is left to the
    // operation.
    for (int32_t i = 0; i < holder->mNumChildren; ++i) {
        TSModul* child = holder->mppChild[i];
        if (child->mType != ModuleType::kInstrument && child->mpCtrlData) operation(child);
    }
}

void CopyChildPanelLayouts(TSModul* holder, int32_t sourcePanel, int32_t targetPanel, bool byCommands) {
    ForControls(holder, [=](TSModul* child) {
        if (byCommands)
            child->mpEnsemble->mCommandManager->Execute(new CtrlDataCopyCmd(child, sourcePanel, targetPanel, true));
        else
            CopyViewData(*child->mpCtrlData->GetViewData(targetPanel), *child->mpCtrlData->GetViewData(sourcePanel),
                         true);
        // Macros are entered because their controls belong to the same panel copy.
        if (child->IsMacro()) CopyChildPanelLayouts(child, sourcePanel, targetPanel, byCommands);
    });
}
