/*
 * Gives the control a button whose menu has a row for each instrument and, under it, the
 * parameters that can receive. BuildSendMenu() fills the menu as it opens; a choice comes back
 * through OnControlEvent() to ToggleConnection(), which connects or disconnects the module's
 * mpParamX. In between, a receiver is known by its address, kept as the item's id. Both steps list
 * instruments and receivers afresh.
 */
#include "views/controls/IntcomView.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/ICSendTargets.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "views/controls/PanelWidgets.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<IntcomViewData, IntcomView> gIntcomMaker;

IntcomView::IntcomView(IntcomViewData& record) : CtrlView(record.mpModule), mRecord(record) {
    constexpr uint32_t kLayer = 4;
    SetLayer(kLayer);
    mHasValue = false;
    mLaidOutLate = true;  // its button needs the form inside
}

void IntcomView::CloseEditors() {
    CtrlView::CloseEditors();
    // Without the form inside there is nothing to hold the menu. It is made once; later calls just
    // renew its skin, state and place.
    if (!mSubForm) return;
    if (!mMenu) {
        mMenu = new KalvoroPanelMenu(this, kMenuId);
        mMenu->AddListener(this);
        mMenu->SetCaptionFromChoice(false);
        mSubForm->AddControl(mMenu);
    }
    mMenu->SetSkin(GetColour(kPanelColour), GetColour(kIndicator));
    mMenu->SetEnabled(IsProtected());
    mMenu->SetText("Send to ..");
    mMenu->SetRect(mControlArea);  // a new text or skin gives it the picture's height
}

std::vector<TSModul*> IntcomView::ListInstruments() const {
    std::vector<TSModul*> instruments;
    CollectInstrumentsTree(mpModule->mpEnsemble->mRoot, instruments);
    // The ensemble's own root may be among the modules collected, but it is not offered as an
    // instrument.
    std::erase_if(instruments, [](const TSModul* module) { return module->IsEnsembleRoot(); });
    std::ranges::stable_sort(instruments, CompareModulesByName);
    return instruments;
}

static std::vector<ICSendTarget> ListReceivers(const TSModul& instrument) {
    std::vector<ICSendTarget> targets;
    CollectICSendTargets(targets, instrument.mppChild, instrument.mNumChildren, "");
    std::ranges::stable_sort(targets, CompareICSendTargets);
    return targets;
}

bool IntcomView::Feeds(const TSrcVar* receiver) const {
    const SenderSrcVarConnection* sender = mpModule->mpParamX->sender;
    return sender &&
           std::ranges::any_of(sender->peers, [=](const SrcVarConnection* end) { return end->owner == receiver; });
}

void IntcomView::BuildSendMenu() {
    ZA::PVX::PopupMenu& menu = mMenu->GetMenu();
    // Rows from the last opening would otherwise stay and appear twice.
    menu.RemoveAllItems();
    for (const TSModul* instrument : ListInstruments()) {
        auto* receivers = new ZA::PVX::PopupMenu;
        for (const ICSendTarget& target : ListReceivers(*instrument)) {
            // The mark shows an existing connection, which choosing the row removes.
            const int32_t row = receivers->AppendItem(target.label, reinterpret_cast<intptr_t>(target.parameter));
            if (Feeds(target.parameter)) receivers->SetItemState(row, ZA::PVX::kMarked);
        }
        const char* note = instrument->mpInstr == mpModule->mpInstr ? " <self>" : "";
        // An instrument without receivers still gets its row, with an empty submenu.
        menu.SetSubmenu(menu.AppendItem(instrument->mName.Text() + note, 0), receivers);
    }
}

// The control is looked for again: it may have gone while the menu was open.
void IntcomView::ToggleConnection(intptr_t itemId) {
    // The id is compared and not followed as a pointer; if it is in none of the current lists,
    // receiver stays null and nothing changes.
    TSrcVar* receiver = nullptr;
    for (const TSModul* instrument : ListInstruments())
        for (const ICSendTarget& target : ListReceivers(*instrument))
            if (reinterpret_cast<intptr_t>(target.parameter) == itemId) receiver = target.parameter;
    if (!receiver) return;
    // Settled before the change, so that the group's label and its action agree.
    const bool isFed = Feeds(receiver);
    RunGroup(*mpModule->mpEnsemble->mCommandManager,
             isFed ? "Delete Internal Midi Connection" : "Add Internal Midi Connection",
             [&] { (isFed ? DisconnectParams : ConnectParams)(mpModule->mpParamX, receiver, true); });
}

bool IntcomView::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (controlId != kMenuId) return CtrlView::OnControlEvent(controlId, event, data);
    if (event == ZA::PVX::kMenuOpens) BuildSendMenu();
    if (event == ZA::PVX::kChanged) {
        // The records are nested: the switch's event carries the menu's, which tells the menu and
        // the row chosen.
        const auto* choice = static_cast<ZA::PVX::MenuEventData*>(static_cast<ZA::PVX::SwitchEventData*>(data)->data);
        if (const ZA::PVX::MenuItem* item = choice->menu->GetItem(choice->index)) ToggleConnection(item->id);
    }
    return true;
}
