/*
 * Runs a module's box: it keeps port views, size and wires in step with the module and handles
 * clicks, keys and label editing. SyncPortViews is the centre: it collects the views wanted, drops
 * the rest, then lays out the box and refreshes the wires. The timer drives most updates by taking
 * the flags waiting in the module's mpStructView. One text editor is shared by all port labels,
 * and mpRenamedPort says whose text it holds.
 */
#include "views/structure/ModView.h"

#include <algorithm>
#include <utility>

#include "model/DocumentHost.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/ModViewData.h"
#include "pvx/controls/TextEditControl.h"
#include "resources/FontIds.h"
#include "uia/DragDrop.h"
#include "views/structure/InPortView.h"
#include "views/structure/OutPortView.h"
#include "views/structure/StructView.h"
#include "views/structure/WireView.h"

using namespace ZA::UIA;

// Only the box's place is set here; the port views come with the first SyncPortViews.
ModView::ModView(TSModul* module) : KalvoroViewContainerControl(module), mLayout(*module) {
    mSelectable = true;
    mNoSnap = true;
    SetRect(GetBoxRect(*module));
}

ModView::~ModView() {
    mPicture.Release(GetPictures());
    mMarker.Release(GetPictures());
}

void ModView::DetachFromForm() {
    // Another box may have taken this one's place by now, and its entry must survive.
    if (mpModule->mpStructView->mpBox == this) mpModule->mpStructView->ForgetView();
    // The pointers to child views are dropped before the children are cleared, so none is left
    // dangling.
    mpRenamedPort = nullptr;
    mPorts = mPlaceholders = {};
    ClearChildViews();
    KalvoroViewContainerControl::DetachFromForm();
}

// The cast is unchecked, so call this only while the box sits in a StructView.
StructView& ModView::GetStructView() const { return *static_cast<StructView*>(mContainer); }
bool ModView::IsProtected() const { return mpModule->mpEnsemble->IsProtected(); }

// ---- Ports and wires

std::vector<PortView*> ModView::CollectPortViews(bool inputs) {
    std::vector<PortView*> views;
    for (int32_t i = 0; i < (inputs ? mpModule->mNumInPorts : mpModule->mNumOutPorts); ++i) {
        PortView* view =
            inputs ? static_cast<PortView*>(mpModule->mppInPort[i]->mpView) : mpModule->mppOutPort[i]->mpView;
        if (!view) {
            view = inputs ? static_cast<PortView*>(new InPortView(*this, *mpModule->mppInPort[i]))
                          : new OutPortView(*this, *mpModule->mppOutPort[i]);
            AddView(view, false);
        }
        views.push_back(view);
    }
    if (const std::vector<PortView*>& pending = mPlaceholders[inputs]; !pending.empty())
        views.insert(views.begin() + std::min<ptrdiff_t>(GetPendingFirst(inputs), std::ssize(views)), pending.begin(),
                     pending.end());
    return views;
}

void ModView::SyncPortViews() {
    for (const bool inputs : {true, false}) {
        // The new list is complete before it replaces the old one, so the loop below can tell
        // which views are no longer wanted.
        const std::vector<PortView*> old = std::exchange(mPorts[inputs], CollectPortViews(inputs));
        for (PortView* view : old) {
            if (std::ranges::find(mPorts[inputs], view) != mPorts[inputs].end()) continue;
            // Otherwise further typing in the label editor would rename through a removed view.
            if (view == mpRenamedPort) mpRenamedPort = nullptr;
            view->ForgetPort();
            RemoveView(view, false);
        }
    }
    // The height depends on both sides, so this waits until both lists are final. Placeholders
    // count too: 2 inputs and 2 placeholders give a layout for 4.
    mLayout = BoxLayout(mpModule->mType, static_cast<int32_t>(mPorts[true].size()),
                        static_cast<int32_t>(mPorts[false].size()));
    for (const bool inputs : {true, false}) {
        int32_t index = 0;
        for (PortView* view : mPorts[inputs]) view->PlaceAt(mLayout.GetPortTop(inputs, index++), mLayout.width);
    }
    SetSize({mLayout.width, mLayout.height});
    OnGeometryChanged();
    UpdatePicture();
    Invalidate();
}

void ModView::UpdateBox(uint32_t flags) {
    // Other flags leave ports and layout alone and only bring the state up to date.
    if (flags & kRefreshPicture) SyncPortViews();
    FollowState();
    Invalidate();
}

void ModView::RefreshWireViews() const {
    mpModule->mpStructView->ForEachWire([](Wire& wire) {
        if (wire.mpView) wire.mpView->UpdateGeometry();
    });
}

void ModView::OnGeometryChanged() {
    RefreshWireViews();
    mpModule->mpStructView->SetRect(mRect, false);
}

void ModView::OnUserPictureChanged(uint32_t id) {
    // The kind is tested as well, since an id tells user pictures apart only among themselves.
    if (mPicture.GetKind() == ViewPictureHandle::kUser && mPicture.GetId() == id) UpdateBox(kRefreshPicture);
}

// ---- Events

void ModView::OnTick() {
    if (!IsDragActive()) CancelPendingGroup();  // a drag that Escape ends says nothing
    if (const uint32_t flags = mpModule->mpStructView->TakePendingUpdates()) UpdateBox(flags);
    FollowState();
    for (const std::vector<PortView*>& side : mPorts)
        for (PortView* view : side) view->FollowState();
}

// The events seen here still go on to the base class.
bool ModView::HandleEvent(int event, void* data) {
    if (event == kTimer) OnTick();
    if (event == kDragFinished) CancelPendingGroup();
    return KalvoroViewContainerControl::HandleEvent(event, data);
}

void ModView::BringContainerToFront() {
    constexpr uint32_t kRaisedLayer = 4;
    SetLayer(kRaisedLayer);
    BringToFront();
}

bool ModView::HitTest(int32_t /*part*/, TPoint point, bool isLocal) const {
    // The part asked for is ignored, so a hit anywhere on the box counts.
    return KalvoroViewControl::HitTest(kWholeView, point, isLocal);
}

void ModView::OnSelected() { mpModule->mpEnsemble->mApp->SelectModule(mpModule, false); }

bool ModView::OnLeftDouble(MouseButtonEventData& mouse) {
    // A double click on the label, or on a module without a structure, opens the properties. Alt
    // passes true, just as the menu's "Structure Window" does.
    if (mpModule->GetStructViewData() && !mLayout.label.Contains({mouse.x, mouse.y}))
        GetStructView().RequestOpenStructure(mpModule, mouse.modifiers & kAlt);
    else
        mpModule->OpenProperties();
    return true;
}

bool ModView::OnKeyDown(const KeyEventData& key) { return IsSelected() && !IsProtected() && MoveSelectionByKey(key); }

// ---- Labels of ports

// The field is as wide as the box allows: a port's own label has room for three letters.
void ModView::EditPortLabel(PortView& port) {
    using ZA::PVX::TextEditControl;
    // The editor is made on first use and then only moved, refilled and shown again.
    if (!mLabelEditor) {
        constexpr int32_t kEditorId = 1;
        mLabelEditor = new TextEditControl;
        mLabelEditor->SetId(kEditorId);
        mLabelEditor->SetLayer(port.GetLayer() + 1);
        mLabelEditor->SetBackgroundKind(ZA::PVX::DETAIL::PanelItem::kColour);
        mLabelEditor->SetBackgroundColour(0xFFFFFFFF);
        for (auto margin : {&TextEditControl::SetMarginLeft, &TextEditControl::SetMarginRight,
                            &TextEditControl::SetMarginTop, &TextEditControl::SetMarginBottom})
            (mLabelEditor->*margin)(0);
        mLabelEditor->AddListener(this);
        mSubForm->AddControl(mLabelEditor);
        mLabelEditor->SetFont(FontId::kName);
    }
    // Text still being edited must reach the port it was typed for, so this comes before
    // mpRenamedPort changes.
    mLabelEditor->CommitEdit();
    mpRenamedPort = &port;
    // In a box 80 wide the field runs from 7 to 73; a port from 20 to 32 gives it 22 to 31.
    const TRect field = {7, port.GetRect().top + 2, mLayout.width - 7, port.GetRect().bottom - 1};
    mLabelEditor->SetRect(field);
    mLabelEditor->SetText(port.GetLabel().Text());
    mLabelEditor->SetVisible(true);
    mLabelEditor->SetEnabled(true);
    mLabelEditor->StartEditingAt(field.GetTopLeft());
}

bool ModView::OnControlEvent(int32_t /*controlId*/, int32_t event, void* /*data*/) {
    // Each change goes to the port at once. Null means that the port's view has gone, and the text
    // is dropped.
    if (event == ZA::PVX::kChanged && mpRenamedPort) mpRenamedPort->Rename(mLabelEditor->GetText());
    // The editor is hidden and disabled but kept for the next label.
    if (event == ZA::PVX::kEditEnded) {
        mLabelEditor->SetVisible(false);
        mLabelEditor->SetEnabled(false);
    }
    return true;
}
