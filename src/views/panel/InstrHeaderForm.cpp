/*
 * Fills the strip's controls from the instrument and turns the user's choices into changes of it.
 * Initialize notes where the form places its controls, listens to them and subscribes to the
 * instrument's notifier. A notification sets a flag, and the next timer event does the Refresh, so
 * several changes between two ticks cost one. Layout ends with a Refresh as well, because what may
 * be enabled depends on what is visible. Control events arrive in OnControlEvent, which hands
 * connections to HeaderConnections and voice counts to commands of the ensemble's command manager.
 */
#include "views/panel/InstrHeaderForm.h"

#include <algorithm>

#include "model/DocumentHost.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/instruments/VoiceCommands.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FontIds.h"
#include "uia/Events.h"
#include "views/panel/InstrView.h"

using namespace ZA::PVX;

// mConnections receives mpModule, so it has to stay declared after it: members are initialised in
// the order of their declaration.
InstrHeaderForm::InstrHeaderForm(InstrView* view)
    : mView(view), mpModule(view->GetModule()), mIsEnsemble(view->IsRoot()), mConnections(mpModule) {
    constexpr Size kSmallest = {10, 23};
    SetMinimumSize(true, kSmallest);
}

// When Uninitialize has already run, mBound is false and nothing is detached a second time.
InstrHeaderForm::~InstrHeaderForm() { InstrHeaderForm::Uninitialize(); }

// Goes through mpModule and not through the view, because Uninitialize needs the instrument when
// the view is already being destroyed.
TInstr& InstrHeaderForm::GetInstr() const { return *mpModule->mpInstr; }

void InstrHeaderForm::Initialize() {
    Form::Initialize();
    // Without the name control the form stays unbound, and then Refresh, the layout and the timer
    // skip their work.
    if (mBound || !GetControl(kName)) return;
    mBound = true;
    // Has to come before the first ArrangeControls, which moves the controls by these rectangles.
    // The id is the index into mDrawn, so a control added to the form needs an id below 32.
    for (const Control* control : GetControls()) mDrawn[control->GetId()] = control->GetRect();
    for (int32_t id :
         {kProtect, kProtectEdge, kPanelA, kPanelB, kMinimize, kSnapshots, kInMenu, kOutMenu, kVoices, kUnison})
        GetControl(id)->AddListener(this);
    for (int32_t id : {kPanelA, kPanelB, kMinimize, kProtect, kProtectEdge}) Get<SwitchControl>(id)->SetToggle(false);
    for (int32_t id : {kSnapshots, kInMenu, kOutMenu}) Get<ButtonMenuControl>(id)->SetCaptionFromChoice(false);
    GetInstr().GetNotifier().AddClientSilently(
        std::make_unique<Slot<InstrHeaderForm>>(this, &InstrHeaderForm::RequestRefresh));
    // Needs both mBound and mDrawn, and ends with the first Refresh.
    ArrangeControls({GetWidth(), GetHeight()});
}

void InstrHeaderForm::Uninitialize() {
    if (mBound) Detach(&GetInstr().GetNotifier());
    mBound = false;
    Form::Uninitialize();
}

void InstrHeaderForm::DrawBackgroundRect(ZA::UIA::Picture& picture, const TRect& formRect, const TRect& clipRect) {
    // Forces the top byte to 255 whatever the stored colour holds: 0x00204060 becomes 0xFF204060.
    const uint32_t colour = *GetInstr().mColors[kPanelColour] | 0xFF000000;
    picture.FillRect(clipRect.left, clipRect.top, clipRect.GetWidth(), clipRect.GetHeight(), colour);
    Form::DrawBackgroundRect(picture, formRect, clipRect);
}

// ---- What the strip shows

void InstrHeaderForm::Refresh() {
    if (!mBound) return;
    const TSModul* module = mView->GetModule();
    const bool isSilent = module->mStateBits & TSModul::kOff && !(module->mFlags & TSModul::kHoldsReached);
    auto* name = Get<LabelControl>(kName);
    if (isSilent)
        name->SetFont(module->mSelected ? FontId::kInstrumentPlayingSelected : FontId::kInstrumentPlaying);
    else
        name->SetFont(module->mSelected ? FontId::kInstrumentSelected : FontId::kInstrument);
    name->SetText(module->mName.Text());
    RefreshSnapshots();
    if (!mIsEnsemble) {
        const bool isEnsembleOpen = !module->mpEnsemble->IsProtected();
        // Both switches get the same state, since the layout decides which of the two is visible.
        // A hidden one must stay disabled, hence the test of IsVisible.
        for (int32_t id : {kProtect, kProtectEdge}) {
            auto* protect = Get<SwitchControl>(id);
            protect->SetEnabled(isEnsembleOpen && protect->IsVisible());
            protect->SetValue(!GetInstr().IsProtected());
        }
        RefreshVoices();
        // Bit 1 stands for panel A and bit 2 for panel B; a negative value is a minimised view.
        // With 2 only B is lit; minimised, neither A nor B is, whatever panel is remembered.
        const int32_t shown = mView->GetRecord().mPanel;
        Get<SwitchControl>(kPanelA)->SetValue(shown >= 0 && shown & 1);
        Get<SwitchControl>(kPanelB)->SetValue(shown >= 0 && shown & 2);
        Get<SwitchControl>(kMinimize)->SetValue(shown < 0);
    }
    RefreshLamps();
}

// Decides for the fields and also for SetVoices and SetUnison, so a change that arrives while the
// voices are locked is dropped. A voices slave without a master can still be edited.
bool InstrHeaderForm::AreVoicesEditable() const {
    const TInstr& instrument = GetInstr();
    const bool isSlave = instrument.mVoicesSlave && instrument.mVoicesSlave->mpMaster;
    return !instrument.mEnsemble->IsProtected() && !instrument.mLockVoices && !isSlave;
}

void InstrHeaderForm::RefreshVoices() {
    auto *voices = Get<ValueEditControl>(kVoices), *unison = Get<ValueEditControl>(kUnison);
    // A field that is being edited or has the focus keeps its text; otherwise a refresh would
    // overwrite what the user is typing.
    if (!voices->IsEditing() && !voices->HasFocus()) voices->SetValue(ControlValue::FromInt(GetInstr().GetVoices()));
    if (!unison->IsEditing() && !unison->HasFocus())
        unison->SetValue(ControlValue::FromInt(GetInstr().mVoiceAllocator.mNumUnison));
    for (ValueEditControl* field : {voices, unison}) field->SetEnabled(AreVoicesEditable() && field->IsVisible());
}

void InstrHeaderForm::RefreshSnapshots() {
    const TInstr& instrument = GetInstr();
    const int32_t selected = instrument.mSelectedBank;
    // The selected bank may have no entry; the current bank then supplies the caption.
    const int32_t bank = instrument.mBanks[selected] ? selected : instrument.GetCurrentBankNumber();
    const int32_t snapshot = instrument.GetSelectedSnapshot();
    auto* menu = Get<ButtonMenuControl>(kSnapshots);
    menu->SetEnabled(menu->IsVisible() && instrument.LastUsedSnapshot() >= 0);
    std::string caption = instrument.GetSnapshotLabel(bank, snapshot).Text();
    // The asterisk tells that the instrument no longer matches the snapshot.
    if (instrument.DiffersFromSnapshot(bank, snapshot)) caption += " *";
    menu->SetText(caption);
}

// A lamp stays lit for a few ticks after the last message.
void InstrHeaderForm::RefreshLamps() {
    constexpr int32_t kLitTicks = 5;
    TInstr& instrument = GetInstr();
    TEnsemble* ensemble = instrument.mEnsemble;
    // The order has to match isInUse and mLamps: external in, internal in, external out, internal
    // out. The ensemble's strip has no lamps for output, so the last two are false there.
    const bool active[] = {
        mIsEnsemble ? ensemble->TakeMidiInActivity(TEnsemble::kHeaderLamp) : instrument.TakeMidiInActivity(),
        instrument.TakeInternalMidiInActivity(), !mIsEnsemble && instrument.TakeMidiOutActivity(),
        !mIsEnsemble && instrument.TakeInternalMidiOutActivity()};
    const bool isRunning = ensemble->mApp->IsAudioRunning();
    const TSrcVar* links = mView->GetModule()->mpParamX;
    // External lamps need running audio and active MIDI; internal ones need at least one connected
    // peer. The module may have no links at all.
    const bool isInUse[] = {
        isRunning && instrument.mMidiInActive, links && links->receiver && !links->receiver->peers.empty(),
        isRunning && instrument.mMidiOutActive, links && links->sender && !links->sender->peers.empty()};
    for (size_t i = 0; i < std::size(mLamps); ++i) {
        Lamp& lamp = mLamps[i];
        // A message sets the countdown to 5. This pass shows the lamp lit and leaves 4, the fifth
        // pass leaves 0, and the sixth shows it dark unless another message came.
        if (active[i]) lamp.countdown = kLitTicks;
        auto* light = Get<SwitchControl>(lamp.id);
        if (const bool enabled = isInUse[i] && light->IsVisible(); enabled != light->IsEnabled())
            light->SetEnabled(enabled);
        light->SetValue(lamp.countdown > 0);
        if (lamp.countdown > 0) --lamp.countdown;
    }
}

bool InstrHeaderForm::HandleEvent(int event, void* data) {
    if (event == ZA::UIA::kTimer && mBound) {
        RefreshLamps();
        if (mRefreshRequested) {
            // Cleared before the Refresh, so that a request made during it is kept for the next
            // tick.
            mRefreshRequested = false;
            Refresh();
        }
    }
    if (event == kHintQuery && mBound) {
        auto& query = *static_cast<HintQueryData*>(data);
        const Control* name = GetControl(kName);
        const TSModul* module = mView->GetModule();
        if (name->IsVisible() && name->GetRect().Contains({query.x, query.y})) {
            query.text = module->mInfo.IsEmpty() ? module->mName.Text() + ":\n<no info>" : module->mInfo.Text();
            return true;
        }
    }
    return Form::HandleEvent(event, data);
}

// ---- What the user does

void InstrHeaderForm::SelectInstrument() { mView->GetModule()->SelectAlone(); }

void InstrHeaderForm::FillSnapshotMenu() {
    PopupMenu& menu = Get<ButtonMenuControl>(kSnapshots)->GetMenu();
    // The menu is built anew at each opening. An item's id is its row in the list, which
    // RecallSnapshot translates back into a slot.
    menu.RemoveAllItems();
    int32_t selected = -1, row = 0;
    for (const TStr& label : GetInstr().ListSnapshots(selected)) menu.AppendItem(label.Text(), row++);
    menu.SetSelectedIndex(selected);
    menu.SetMinimumWidth(GetControl(kSnapshots)->GetRect().GetWidth());
}

void InstrHeaderForm::RecallSnapshot(int32_t row) {
    TInstr& instrument = GetInstr();
    // The row counts list entries, not slots. A negative slot recalls nothing, but the instrument
    // is selected all the same.
    const int32_t slot = instrument.SnapshotAtListPosition(instrument.GetCurrentBankNumber(), row);
    SelectInstrument();
    if (slot >= 0) instrument.RecallSnapshot(slot, kGuiContext);
    Refresh();
}

// Changes the view's record, from which Refresh later reads the state of the switches.
void InstrHeaderForm::ShowPanel(int32_t panel) { mView->GetRecord().SetShownPanel(panel); }

void InstrHeaderForm::SetVoices(int32_t count) {
    TInstr& instrument = GetInstr();
    // An unchanged count makes no command, so leaving the field untouched adds no undo step.
    if (AreVoicesEditable() && count != instrument.GetVoices())
        instrument.mEnsemble->mCommandManager->Execute(
            new SetNumVoicesUndoCmd(&instrument, instrument.GetVoices(), count));
    SelectInstrument();
}

void InstrHeaderForm::SetUnison(int32_t count) {
    TInstr& instrument = GetInstr();
    // Unison cannot exceed the number of voices: with 4 voices a typed 8 becomes 4.
    const int32_t limited = std::min(count, instrument.GetVoices()), current = instrument.mVoiceAllocator.mNumUnison;
    if (AreVoicesEditable() && limited != current)
        instrument.mEnsemble->mCommandManager->Execute(new SetNumUnisonUndoCmd(&instrument, current, limited));
    SelectInstrument();
    // If 4 was already set, no command ran and the field still holds the typed 8, so the strip is
    // refreshed explicitly.
    if (limited != count) Refresh();
}

bool InstrHeaderForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event == kMenuOpens) {
        if (controlId == kSnapshots) FillSnapshotMenu();
        if (controlId == kInMenu) mConnections.BuildInMenu(Get<ButtonMenuControl>(kInMenu)->GetMenu());
        if (controlId == kOutMenu) mConnections.BuildOutMenu(Get<ButtonMenuControl>(kOutMenu)->GetMenu());
        return true;
    }
    if (event != kChanged) return false;
    switch (controlId) {
        case kSnapshots: RecallSnapshot(static_cast<SwitchEventData*>(data)->value); return true;
        case kInMenu:
        case kOutMenu: {
            // The chosen item may lie in a submenu, so it is looked up in the menu that the event
            // names. Its id then picks the action that HeaderConnections stored when it built the
            // menu.
            const auto* choice = static_cast<const MenuEventData*>(static_cast<const SwitchEventData*>(data)->data);
            const MenuItem* item = choice && choice->menu ? choice->menu->GetItem(choice->index) : nullptr;
            if (item) mConnections.Choose(item->id);
            return true;
        }
        case kPanelA: ShowPanel(1); return true;
        case kPanelB: ShowPanel(2); return true;
        // Flips the minimised bit alone, so the panel shown before comes back when the view is
        // opened again.
        case kMinimize: ShowPanel(mView->GetRecord().mPanel ^ InstrViewData::kMinimized); return true;
        case kProtect:
        case kProtectEdge:
            if (mIsEnsemble) return true;
            SelectInstrument();
            GetInstr().SetProtected(!GetInstr().IsProtected());
            GetInstr().mEnsemble->mApp->RefreshProperties(mView->GetModule());
            return true;
        case kVoices:
        case kUnison: {
            const auto& change = *static_cast<ValueEventData*>(data);
            // Intermediate values during an edit are ignored; otherwise each would become a
            // command of its own.
            if (!change.final) return false;
            if (controlId == kVoices)
                SetVoices(change.value.AsInt());
            else
                SetUnison(change.value.AsInt());
            return false;
        }
        default: return false;
    }
}
