// What the snapshot window shows.

#include <utility>

#include "app/controller/TKalvoro.h"
#include "app/snapshots/SnapshotMainForm.h"
#include "engine/EngineHold.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/snapshots/InstrSnapBank.h"
#include "model/snapshots/SnapshotSlots.h"
#include "tools/Scopes.h"
#include "views/lists/SnapshotsListControl.h"

using namespace ZA::PVX;

// Only gathers bits; nothing is drawn until a later ShowChanges or UpdateControls takes them. A
// null instrument means the change concerns whichever one is shown, while a change to an
// instrument not on display is dropped.
void SnapshotMainForm::MarkDirty(const TInstr* instrument, uint32_t parts) {
    if (!instrument || instrument == GetInstrument()) mDirtyParts |= parts;
}

// The tick count for the morph stands still while its slider has the focus. A change of protection
// redraws everything, since the bank menu and the enabled states depend on it; UpdateControls
// collects the waiting parts too, so ShowChanges isn't needed after it.
void SnapshotMainForm::OnProgramTick() {
    if (mMorphTicks > 0 && !GetControlAs<SelectorControl>(kMorph)->HasFocus()) --mMorphTicks;
    const bool isProtected = mApp.GetEnsemble()->IsProtected();
    if (std::exchange(mShowsProtected, isProtected) != isProtected) return UpdateControls(kEverything);
    ShowChanges();
}

// While a name is typed everything waits.
void SnapshotMainForm::ShowChanges() {
    if (mDirtyParts && !mNaming) UpdateControls(mDirtyParts);
}

void SnapshotMainForm::UpdateControls(uint32_t parts) {
    // What can't be drawn now is kept in mDirtyParts, and the following ticks try again through
    // ShowChanges.
    if (mUpdateLock > 0 || !IsOpen() || !IsDocumentWhole()) {
        mDirtyParts |= parts;
        return;
    }
    // While this count is up, a call that comes back here from one of the controls ends at the
    // test above and only leaves its parts behind.
    const CountScope lock(mUpdateLock);
    EndNaming(false);
    SetInstrument(nullptr);
    // The order of the operands matters: the flag is cleared only when there is an instrument, so
    // it outlives an update without one.
    if (GetInstrument() && std::exchange(mIsNewInstrument, false)) TakeSelectedAsSource();
    // Taking and clearing is one step, so a bit set afterwards stays for the next update. It comes
    // after the lines above so that parts they mark are drawn in this pass.
    parts |= mDirtyParts.exchange(0);
    if (!GetInstrument()) return ClearControls();
    // An equality, not a bit test: the instrument menu is rebuilt only when every part is due.
    if (parts == kEverything) ShowInstruments();
    if (parts & (kBanksPart | kCurrentBankPart | kSnapshotListPart)) ShowBanks();
    if (parts & (kCurrentBankPart | kSnapshotListPart | kAllParts)) {
        ShowRows(GetInstrument()->mCurrentBank);
        // ShowRows drops the selection and may give rows to other snapshots, so the selection has
        // to be restored after it.
        SyncSelection();
    }
    // From here on the state is cheap to show and belongs to no part, so it is refreshed on every
    // pass.
    ShowMorph();
    Switch(kCompare).SetValue(GetInstrument()->mCompareOn != 0);
    Switch(kLinked).SetValue(mApp.GetSnapshotWindowFollows());
}

// The state without an instrument. It must not go through SyncSelection or ShowMorph, which
// dereference the instrument.
void SnapshotMainForm::ClearControls() {
    for (const ControlId id : {kInstrumentMenu, kBankMenu})
        GetControlAs<ButtonMenuControl>(id)->GetMenu().RemoveAllItems();
    Switch(kInstrumentMenu).SetText("");
    Switch(kBankMenu).SetText("<empty>");
    Text(kBankName).SetText("");
    for (const ControlId id : {kNameA, kNameB}) Text(id).SetText("none");
    GetControlAs<SelectorControl>(kMorph)->SetValue(0);
    GetControlAs<ValueEditControl>(kRandomAmount)->SetValue(ControlValue::FromFloat(0));
    ShowRows(nullptr);
}

// Nothing is recalled by it: looking at an instrument mustn't change its sound.
void SnapshotMainForm::TakeSelectedAsSource() {
    TInstr& instrument = *GetInstrument();
    const EngineHold hold(*instrument.mEnsemble);
    const int32_t slot = instrument.GetSelectedSnapshot();
    // The slot is checked first because it then serves as an index into the bank's arrays.
    if (!IsUserSlot(slot) || !instrument.mCurrentBank->mUsed[slot]) return;
    instrument.mSnapshotName = instrument.mCurrentBank->mNames[slot];
    // A negative mSnapshotA means that no source is set; one that was chosen before is kept.
    if (instrument.mSnapshotA < 0) instrument.SetSnapshotA(instrument.GetCurrentBankNumber(), slot, false, kGuiContext);
}

void SnapshotMainForm::ShowInstruments() {
    ButtonMenuControl& button = *GetControlAs<ButtonMenuControl>(kInstrumentMenu);
    button.SetText(GetInstrument()->mModule->mName.Text());
    // An open menu isn't rebuilt under the user's hand; the button's own text is already up to
    // date by then.
    if (button.GetMenu().IsOpen()) return;
    button.GetMenu().RemoveAllItems();
    for (const TInstr* instrument : CollectInstruments())
        button.GetMenu().AppendItem(instrument->mModule->mName.Text(), instrument->mModule->mId);
    button.GetMenu().SelectById(GetInstrumentId());
}

void SnapshotMainForm::ShowBanks() {
    const TInstr& instrument = *GetInstrument();
    // The number appears only when there are several banks: bank 0 named "Lead" reads "Lead"
    // alone, but "1: Lead" beside a second one.
    const auto getLabel = [&](const InstrSnapBank& bank) {
        return (instrument.mNumBanks < 2 ? "" : std::to_string(bank.mNumber + 1) + ": ") + bank.mName.Text();
    };
    const std::string name = instrument.GetCurrentBankName().Text();
    Text(kBankName).UpdateText(name);
    ButtonMenuControl& button = *GetControlAs<ButtonMenuControl>(kBankMenu);
    button.SetText(getLabel(*instrument.mCurrentBank));
    PopupMenu& menu = button.GetMenu();
    if (menu.IsOpen()) return;
    menu.RemoveAllItems();
    // The array may have gaps. The bank's number serves as the item's id, so SelectById finds it
    // whatever its position in the menu.
    for (const InstrSnapBank* bank : instrument.mBanks)
        if (bank) menu.AppendItem(getLabel(*bank), bank->mNumber);
    menu.SelectById(instrument.GetCurrentBankNumber());
    // A protected ensemble gets the list of banks only, without the commands that edit them.
    if (instrument.mEnsemble->IsProtected()) return;
    menu.AppendSeparator();
    menu.AppendItem("New Bank", kNewBank);
    // These commands act as ids in the same menu as the bank numbers, so the two ranges must stay
    // apart.
    for (const auto& [verb, command] : {std::pair{"Renumber ", kRenumber},
                                        {"Init ", kInitBank},
                                        {"Clone ", kCloneBank},
                                        {"Save ", kSaveBank},
                                        {"Load ", kLoadBank},
                                        {"Delete ", kDeleteBank}})
        menu.AppendItem(verb + name, command);
}

// The rows are used again, so that the list stays where it was scrolled to.
void SnapshotMainForm::ShowRows(const InstrSnapBank* bank) {
    // Only used slots get a row: with slots 0, 2 and 5 in use, row 1 shows slot 2. A row is
    // therefore no slot number, and SyncSelection has to go through FindRow. A null bank gives no
    // rows.
    SnapshotsListControl& list = List();
    list.DeselectAllRows(false);
    std::vector<int32_t> slots;
    for (int32_t slot = 0; bank && slot < kNumSnapshots; ++slot)
        if (bank->mUsed[slot]) slots.push_back(slot);
    list.SetRowCount(static_cast<int32_t>(slots.size()), true);
    for (int32_t row = 0; row < list.GetRowCount(); ++row)
        list.SetRow(row, slots[row], bank->mNames[slots[row]].Text());
    // The rows were filled in slot order, which need not be the order the list is sorted by.
    list.Resort();
}

void SnapshotMainForm::ShowMorph() {
    const TInstr& instrument = *GetInstrument();
    for (const auto& [id, source] : {std::pair{kNameA, instrument.mSnapshotA}, {kNameB, instrument.mSnapshotB}}) {
        // A source is one number that stands for bank and slot together; one that decodes to no
        // place is shown as "default".
        const SnapPlace place = instrument.DecodePlace(source);
        Text(id).SetText(place ? instrument.GetSnapshotLabel(place.bank, place.slot).Text() : "default");
    }
    Switch(kEndA).SetValue(instrument.mRecallSide == TInstr::kAtA);
    Switch(kEndB).SetValue(instrument.mRecallSide == TInstr::kAtB);
    // The handle stands where the morph is going. What the user holds is left alone.
    SelectorControl& slider = *GetControlAs<SelectorControl>(kMorph);
    if (!slider.HasFocus()) slider.SetValue(instrument.mMorphTarget);
    // The random amount is kept as a fraction and shown in percent, so 0.25 reads 25. A field in
    // use isn't overwritten.
    for (const auto& [id, value] :
         {std::pair{kMorphTime, instrument.GetMorphTime()}, {kRandomAmount, instrument.mRandomAmount * 100}}) {
        ValueEditControl& field = *GetControlAs<ValueEditControl>(id);
        if (!field.HasFocus() && !field.IsEditing()) field.SetValue(ControlValue::FromFloat(value));
    }
}

// While a source is being picked nothing is selected, so that a click on any row picks it.
void SnapshotMainForm::SyncSelection() {
    const TInstr& instrument = *GetInstrument();
    SnapshotsListControl& list = List();
    list.DeselectAllRows(false);
    const bool isPicking = Switch(kSelectA).GetValue() || Switch(kSelectB).GetValue();
    // The rows belong to the current bank. Without comparing the banks, a selection made in
    // another one would mark whatever has the same slot number here.
    if (!isPicking && instrument.mSelectedBank == instrument.GetCurrentBankNumber())
        list.SelectRow(list.FindRow(instrument.GetSelectedSnapshot()), true, false);
    list.ShowFirstSelected();
    list.Invalidate();
    // Comes last because the buttons depend on how many rows are selected.
    UpdateSelectionButtons();
}

void SnapshotMainForm::UpdateSelectionButtons() {
    const bool isEditable = !mApp.GetEnsemble()->IsProtected();
    const int32_t count = List().CountSelected();
    for (const ControlId id : {kAppend, kInsert, kBankName}) GetControl(id)->SetEnabled(isEditable);
    Switch(kOverwrite).SetEnabled(isEditable && count == 1);
    Switch(kDelete).SetEnabled(isEditable && count > 0);
    // Comparing must remain possible to switch off, even after the selection has gone.
    Switch(kCompare).SetEnabled(count > 0 || GetInstrument()->mCompareOn);
    List().SetColumnEditKind(SnapshotsListControl::kName, isEditable ? DETAIL::kTextEditor : DETAIL::kNoEditor);
}
