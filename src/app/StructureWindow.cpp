/*
 * Shows one structure at a time in a document window, with one view for primary structures and
 * another for core cells. ShowStructure makes a view the first time its kind is needed, swaps it
 * in for the other and hands it the structure; title, scroll position, preferred size and the two
 * marks are then read through mpShown. ShowStructure has to succeed before Open, which uses
 * mpShown unchecked. The marks lie in the ensemble, so all structure windows share them.
 */
#include "app/StructureWindow.h"

#include <algorithm>
#include <utility>

#include "app/controller/TKalvoro.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "resources/FormIds.h"
#include "resources/IconIds.h"
#include "sde/KXStructView.h"
#include "uia/Events.h"
#include "views/structure/StructView.h"

using namespace ZA::UIA;

StructureWindow::StructureWindow(TKalvoro* app) : KalvoroWindow(app), mToolbar(app, *this) {
    AddToolbar(mToolbar, FormId::kStructureTools);
}

StructureWindow::~StructureWindow() = default;

std::unique_ptr<StructureWindowView> StructureWindow::MakeView(bool ofCoreCell) {
    if (ofCoreCell) {
        auto board = std::make_unique<KXStructView>(this);
        AddViewForm(*board, false);
        board->Load(FormId::kCoreStructure);
        return board;
    }
    auto view = std::make_unique<StructView>(this);
    AddViewForm(*view, false);
    return view;
}

bool StructureWindow::ShowStructure(const StructureProxy& structure) {
    // The flag is the index: false picks slot 0 for primary structures, true slot 1 for core ones.
    // A view stays in its slot after it is replaced, so switching back makes no new one.
    std::unique_ptr<StructureWindowView>& view = mViews[structure.mIsCoreCell];
    if (!view) view = MakeView(structure.mIsCoreCell);
    if (!view) return false;
    if (view.get() != mpShown) {
        // The old view is detached and its form switched off before the new one takes over, all
        // inside one rearrangement.
        RearrangeForms([&] {
            if (mpShown) {
                mpShown->Detach();
                GetFormManager()->SetFormActive(&mpShown->GetScrollableForm(), false);
            }
            mpShown = view.get();
            GetFormManager()->SetFormActive(&view->GetScrollableForm(), true);
        });
    }
    // Also reached when the view stays the same, since the structure in it may be another.
    view->SetStructure(structure);
    UpdateTitle();
    return true;
}

void StructureWindow::Open(const StructureWindowStateRecord& record) {
    SetAutoDelete(true);
    ShowToolbar(record.mFlag);
    OpenAt(record, mpShown->GetTitle().c_str(), IconId::kStructure);
    // The stored scroll position belongs to one module's structure, so it is used only if that
    // module is the one on show.
    if (record.mStructure.mModuleId == GetProxy().mModuleId)
        mpShown->GetScrollableForm().SetScrollPosition(static_cast<int32_t>(record.mWordA),
                                                       static_cast<int32_t>(record.mWordB));
}

void StructureWindow::UpdateTitle() {
    if (mpShown) SetTitle(mpShown->GetTitle().c_str());
}

StructureWindowStateRecord StructureWindow::GetRecord() const {
    StructureWindowStateRecord record;
    GetState(record);
    record.mFlag = IsToolbarShown();
    if (!mpShown) return record;
    record.mStructure = GetProxy();
    record.mStructure.mpModule = nullptr;  // the record outlives the module
    const TPoint scroll = mpShown->GetScrollableForm().GetScrollPosition();
    // Negative positions survive the trip through the unsigned words: -5 is stored as 4294967291
    // and Open casts it back to -5.
    record.mWordA = static_cast<uint32_t>(scroll.x);
    record.mWordB = static_cast<uint32_t>(scroll.y);
    return record;
}

// All of the structure, and room to build in.
Size StructureWindow::GetPreferredSize() {
    constexpr Size kRoom = {760, 460};
    const Size content = mpShown ? mpShown->GetScrollableForm().GetContentSize() : Size();
    // Each side grows on its own: content of 300 x 900 gives 760 x 900, plus the toolbar's height.
    return {std::max(content.width, kRoom.width), std::max(content.height, kRoom.height) + GetToolbarHeight()};
}

void StructureWindow::OnDestroy() {
    // Told first, while mpShown is still set, so that GetProxy and GetRecord still answer for the
    // structure during this call.
    mpApp->OnStructureWindowClosed(this);
    if (StructureWindowView* view = std::exchange(mpShown, nullptr)) view->Detach();
}

void StructureWindow::Mark() {
    TEnsemble& ensemble = *mpApp->GetEnsemble();
    // With A as the current mark, marking B makes B current and A second; the older second mark is
    // dropped.
    ensemble.mSecondStructure = std::exchange(ensemble.mCurrentStructure, GetProxy());
}

void StructureWindow::JumpToMark() {
    TEnsemble& ensemble = *mpApp->GetEnsemble();
    // On the current mark itself the jump goes to the second one and leaves both marks alone, so
    // that the next jump returns.
    if (ensemble.mCurrentStructure == GetProxy()) {
        mpApp->OpenStructure(ensemble.mSecondStructure, this);
        return;
    }
    // Taken before the jump, which may change what this window shows. It becomes the second mark
    // only if the jump succeeds: from C to the mark A, the next jump leads back to C.
    const StructureProxy here = GetProxy();
    if (mpApp->OpenStructure(ensemble.mCurrentStructure, this)) ensemble.mSecondStructure = here;
}

bool StructureWindow::HandleEvent(int event, void* data) {
    bool handled = KalvoroWindow::HandleEvent(event, data);
    if (!mpShown) return handled;
    // Drags that nothing in the window took are treated as drops on the main window, but only
    // where the ensemble's root is shown.
    if (!handled && (event == kDragOver || event == kDrop) && GetProxy().mpModule == mpApp->GetEnsemble()->mRoot)
        handled = mpApp->HandleMainWindowDrop(event, data);
    // What the hand moves doesn't wait for the next tick.
    if (event == kMouseButton || event == kDragOver || event == kDragFinished || (event == kMouseMove && handled))
        GetFormManager()->Paint(true);
    return handled;
}
