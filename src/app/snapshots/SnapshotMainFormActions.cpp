// What the user does in the snapshot window.

#include "app/controller/TKalvoro.h"
#include "app/snapshots/SnapshotMainForm.h"
#include "engine/EngineHold.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/SettingCommands.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/snapshots/InstrSnapBank.h"
#include "model/snapshots/InstrSnapCommands.h"
#include "model/snapshots/SoundStep.h"
#include "tools/Scopes.h"
#include "uia/Events.h"
#include "uia/Keys.h"
#include "views/lists/SnapshotsListControl.h"

using namespace ZA::PVX;
using namespace ZA::UIA;

namespace {

// Changes the window's instrument as a command, by way of GetInstrumentId and SetInstrumentById.
// It works with the id of the module instead of a pointer, so if that instrument is gone when the
// setter runs, the id matches nothing and the window stays as it is.
class SelInstrumentCommand : public Cmd<int32_t> {
public:
    SelInstrumentCommand(SnapshotMainForm* window, int32_t moduleId)
        : Cmd("Select Snapshots for Instrument", window, &SnapshotMainForm::GetInstrumentId,
              &SnapshotMainForm::SetInstrumentById, moduleId, kUpdateSnapshotWindow) {}
};

// The cause's data is a mouse event only if its event is kMouseButton. With another cause, such as
// a key, the result is 0 and the control acts as if without Alt.
uint32_t GetClickModifiers(const void* data) {
    const auto& cause = *static_cast<const ControlEventData*>(data);
    return cause.event == kMouseButton ? static_cast<const MouseEventData*>(cause.data)->modifiers : 0;
}

int32_t GetChosenId(ButtonMenuControl& button) {
    return static_cast<int32_t>(button.GetMenu().GetItem(button.GetSelectedIndex())->id);
}

}  // namespace

void SnapshotMainForm::UpdateIf(bool changed) {
    if (changed) mApp.GetEnsemble()->RequestModuleUpdate();
}

int32_t SnapshotMainForm::GetSelectedSlot() const {
    for (int32_t row = 0; row < List().GetRowCount(); ++row)
        if (List().IsRowSelected(row)) return List().GetSlot(row);
    return 0;
}

// While a name is being typed, left presses and double clicks go to OnClickWhileNaming first, and
// those it returns true for get no further. Keys reach OnKey only when nothing is being named, so
// that Delete and the arrows don't act on snapshots during typing.
bool SnapshotMainForm::HandleEvent(int event, void* data) {
    if (event == kMouseButton && mNaming) {
        const auto& click = *static_cast<MouseButtonEventData*>(data);
        if (click.button == kLeftButton && click.action != kRelease && OnClickWhileNaming(click)) return true;
    }
    if (event == kKeyDown && GetInstrument() && !mNaming && OnKey(static_cast<KeyEventData*>(data)->key)) return true;
    return HelperWindowForm::HandleEvent(event, data);
}

bool SnapshotMainForm::OnKey(uint32_t key) {
    TInstr& instrument = *GetInstrument();
    key &= 0xFFFF;
    if (key == kKeyDelete) {
        if (Switch(kDelete).IsEnabled()) DeleteSelected();
        return true;
    }
    if (key != kKeyArrowUp && key != kKeyArrowDown) return false;
    const int32_t step = key == kKeyArrowUp ? -1 : 1;
    // If the selection lies in another bank, the search starts just outside this one: Down goes
    // from -1 to slot 0, Up from kNumSnapshots to the last slot. Unused slots are then stepped
    // over; with 0 and 3 in use, Down from 0 ends at 3.
    const int32_t fromOutside = step < 0 ? kNumSnapshots : -1;
    const bool isInBank = instrument.mSelectedBank == instrument.GetCurrentBankNumber();
    const auto& isUsed = instrument.mCurrentBank->mUsed;
    int32_t slot = (isInBank ? instrument.GetSelectedSnapshot() : fromOutside) + step;
    while (slot >= 0 && slot < kNumSnapshots && !isUsed[slot]) slot += step;
    instrument.RecallSnapshot(slot, kGuiContext);
    return true;
}

bool SnapshotMainForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (!GetInstrument()) return false;
    if (controlId == kList) return OnListEvent(event, data);
    if (event != kChanged) return false;
    TInstr& instrument = *GetInstrument();
    CommandManager& commands = *instrument.mEnsemble->mCommandManager;
    const auto id = static_cast<ControlId>(controlId);
    // Cases that break have everything marked for redrawing by the MarkDirty below. Those that
    // return skip it; StartNaming, for one, has just opened an editor in the list.
    switch (id) {
        case kAppend:
        case kOverwrite:
        case kInsert: StartNaming(id, GetSelectedSlot()); return true;
        case kSelectA:
        case kSelectB: StartPicking(id == kSelectA); return true;
        case kRandomAmount:
        case kMorphTime:
        case kMorph: OnSettingChanged(id, data); return true;
        case kEndA:
        case kEndB: GoToEnd(id == kEndA); break;
        case kDelete: DeleteSelected(); break;
        case kDefault:
            // With Alt the click works the other way: the defaults aren't recalled, the current
            // values become the defaults.
            if (!(GetClickModifiers(data) & kAlt)) {
                UpdateIf(instrument.RecallDefaults(false));
                break;
            }
            instrument.SetDefaultsFromCurrent();
            break;
        case kRandomize: UpdateIf(instrument.Randomize(false, kGuiContext)); break;
        case kRandomMerge: UpdateIf(instrument.RandomizeAB(false, kGuiContext)); break;
        case kCompare: UpdateIf(instrument.SetCompare(Switch(kCompare).GetValue())); break;
        case kLinked:
            mApp.SetSnapshotWindowFollows(Switch(kLinked).GetValue());
            // Switched on, the window goes to the current instrument at once. Switched off, this
            // call does nothing, as the flag has just been cleared.
            OnCurrentInstrumentChanged(mApp.GetCurrentInstrument());
            break;
        case kBankMenu: RunBankCommand(GetChosenId(*GetControlAs<ButtonMenuControl>(id))); break;
        case kBankName:
            if (const TStr name(Text(id).GetText()); name.Text() != instrument.GetCurrentBankName().Text())
                commands.Execute(new SetBankNameCmd(&instrument, instrument.GetCurrentBankNumber(), name));
            break;
        case kInstrumentMenu:
            if (const int32_t module = GetChosenId(*GetControlAs<ButtonMenuControl>(id)); module != GetInstrumentId())
                commands.Execute(new SelInstrumentCommand(this, module));
            break;
        default: return false;
    }
    MarkDirty(nullptr, kEverything);
    return true;
}

void SnapshotMainForm::OnSettingChanged(int32_t controlId, void* data) {
    TInstr& instrument = *GetInstrument();
    if (controlId == kMorph) return OnMorphMoved(*static_cast<SelectorEventData*>(data));
    const auto& edit = *static_cast<ValueEventData*>(data);
    // The morph time follows each change while it is being edited, the random amount waits for the
    // final value.
    if (controlId == kMorphTime) {
        const EngineHold hold(*instrument.mEnsemble);
        instrument.SetMorphTime(edit.value.AsFloat(), kGuiContext);
    } else if (edit.final) {
        instrument.SetRandomAmount(edit.value.AsInt(), false, kGuiContext);
    }
}

// A drag is one step, and so are turns of the wheel that follow each other.
void SnapshotMainForm::OnMorphMoved(const SelectorEventData& move) {
    TInstr& instrument = *GetInstrument();
    if (move.event == kMouseButton) mMorphTicks = 0;
    if (move.value == instrument.mMorphTarget) return;
    // Reads the old count and starts it anew. The first move finds 0 and makes a recall step; a
    // second one that finds, say, 3 left makes none, and the count is back at 5, so a steady
    // series stays one step however long it lasts.
    const bool goesOn = std::exchange(mMorphTicks, kMorphTicks) > 0;
    const SoundStep step(instrument, "Morph", kGuiContext, goesOn ? SoundStep::kNoStep : SoundStep::kRecall);
    instrument.SetMorph(move.value, false, kGuiContext);
}

void SnapshotMainForm::RunBankCommand(int32_t command) {
    TInstr& instrument = *GetInstrument();
    EndNaming(false);
    switch (command) {
        case kNewBank: instrument.CreateNewSnapBank(kGuiContext); break;
        case kCloneBank: instrument.CloneSnapBank(); break;
        case kDeleteBank: instrument.DeleteSnapBank(instrument.mCurrentBank); break;
        case kRenumber: instrument.CompressSnapshots(); break;
        case kInitBank: instrument.InitSnapshots(); break;
        case kLoadBank:
        case kSaveBank: mApp.SnapBankFileCommand(&instrument, command == kSaveBank); break;
        default:
            // The negative ids are dealt with above, so this is an index into mBanks. An empty
            // place or the current bank changes nothing.
            if (InstrSnapBank* bank = instrument.mBanks[command]; bank && bank != instrument.mCurrentBank)
                instrument.SelectSnapBank(bank, true, kGuiContext);
    }
}

void SnapshotMainForm::DeleteSelected() {
    TInstr& instrument = *GetInstrument();
    // The slots are collected before the first deletion, so the loop below doesn't depend on rows
    // that may change with the bank. The deletions run as one group under one name.
    std::vector<int32_t> slots;
    for (int32_t row = 0; row < List().GetRowCount(); ++row)
        if (List().IsRowSelected(row)) slots.push_back(List().GetSlot(row));
    RunGroup(*instrument.mEnsemble->mCommandManager, "Delete Snapshots", [&] {
        for (const int32_t slot : slots) instrument.DeleteSnapshot(instrument.GetCurrentBankNumber(), slot);
    });
    instrument.NotifyClients();
}

// ---- Morph

void SnapshotMainForm::StartPicking(bool forA) {
    // Only one end is picked at a time. The switch that stays on makes OnRowSelected store the
    // next row as that end instead of recalling it.
    Switch(forA ? kSelectB : kSelectA).SetValue(false);
    UpdateControls(kEverything);
}

void SnapshotMainForm::GoToEnd(bool isA) {
    TInstr& instrument = *GetInstrument();
    // The switch has its new value already. Turned on, it recalls that end; turned off, it recalls
    // nothing and only notes in mRecallSide which end has been left.
    if (Switch(isA ? kEndA : kEndB).GetValue()) return UpdateIf(instrument.RecallSnapshotAB(false, isA, kGuiContext));
    const EngineHold hold(*instrument.mEnsemble);
    instrument.mRecallSide = isA ? TInstr::kLeftA : TInstr::kLeftB;
    instrument.mEnsemble->MarkChanged();
}

// ---- The list

bool SnapshotMainForm::OnListEvent(int32_t event, void* data) {
    if (event == kKeyboardFocusChanged || event == kPointReported) return false;
    const auto& cell = *static_cast<DETAIL::ListEventData*>(data);
    switch (event) {
        case kListButton: OnCellPressed(cell.row, cell.column, GetClickModifiers(data)); return true;
        case kRowSelected:
            // With several rows selected nothing is recalled, so a selection can be widened
            // without changing the sound.
            if (List().CountSelected() == 1) OnRowSelected(List().GetSlot(cell.row));
            [[fallthrough]];
        case kRowDeselected: UpdateSelectionButtons(); return true;
        case kCellEditorOpened:
            mpNameEditor = dynamic_cast<TextEditControl*>(static_cast<DETAIL::CellEditorEventData*>(data)->editor);
            // Empty only if StartNaming didn't open the editor: the user is renaming a stored
            // snapshot, which kList stands for.
            if (!mNaming)
                mNaming = {kList, cell.row, List().GetSlot(cell.row), GetInstrument()->GetCurrentBankNumber()};
            return true;
        case kCellEditCancelled: EndNaming(false); return true;
        case kCellEdited:
            // However the edit ended, the name counts, unless the cause was Escape. The data is
            // read as a key only if the cause was one.
            EndNaming(cell.event != kKeyDown || (static_cast<KeyEventData*>(cell.data)->key & 0xFFFF) != kKeyEscape);
            if (cell.event == kTextWanted) UpdateControls(kEverything);  // the list opens the stored name again
            return true;
        default: return false;
    }
}

// A click on the selected snapshot recalls it again if it has been changed; else it opens the name, beside the number.
// With Alt, whatever is recalled is morphed to. One of several is recalled when the button goes up.
void SnapshotMainForm::OnCellPressed(int32_t row, int32_t column, uint32_t modifiers) {
    // Nothing is recalled in this method. It only prepares for the kRowSelected that the list
    // sends when it selects the row, which leads to OnRowSelected; a row that is selected already
    // has to be deselected for that.
    TInstr& instrument = *GetInstrument();
    const bool isSelected = List().IsRowSelected(row) && List().CountSelected() == 1;
    const bool isChanged = instrument.mSnapshotModified ||
                           instrument.DiffersFromSnapshot(instrument.GetCurrentBankNumber(), List().GetSlot(row));
    const bool opensName = isSelected && !isChanged && column != SnapshotsListControl::kNumber;
    if (modifiers & (kCtrl | kShift) || opensName) return;
    if (Switch(kSelectA).GetValue() || Switch(kSelectB).GetValue()) return;
    if (modifiers & kAlt) instrument.RequestRecallFromWindow();
    if (isSelected) List().DeselectAllRows(false);  // the click selects it anew
}

void SnapshotMainForm::OnRowSelected(int32_t slot) {
    TInstr& instrument = *GetInstrument();
    const bool picksA = Switch(kSelectA).GetValue();
    if (!picksA && !Switch(kSelectB).GetValue()) return instrument.RecallSnapshot(slot, kGuiContext);
    const int32_t bank = instrument.GetCurrentBankNumber();
    UpdateIf(picksA ? instrument.SetSnapshotA(bank, slot, true, kGuiContext)
                    : instrument.SetSnapshotB(bank, slot, true, kGuiContext));
    Switch(picksA ? kSelectA : kSelectB).SetValue(false);
    MarkDirty(nullptr, kEverything);
}

// ---- Naming

// Opens the name of the row that the snapshot will have. Nothing is stored until the name is confirmed.
void SnapshotMainForm::StartNaming(ControlId store, int32_t slot, std::optional<std::string> name) {
    TInstr& instrument = *GetInstrument();
    SnapshotsListControl& list = List();
    // Append searches from the start of the bank, the others from the given slot on. With slots 0
    // to 2 in use Append gets 3; a result of kNumSnapshots or more means that nothing is free
    // there.
    const int32_t firstFree = instrument.mCurrentBank->FindFreeSnapshot(store == kAppend ? 0 : slot);
    const bool isFull = firstFree >= kNumSnapshots;
    int32_t agreed = firstFree;
    // Off for now, so that giving up in the next line leaves the switch off. It goes on again when
    // the row is ready.
    Switch(store).SetValue(false);
    if (store != kOverwrite && !instrument.FindFreeSnapshot(agreed, store == kInsert)) return;

    int32_t row = -1;
    if (store == kAppend) slot = agreed;
    if (store == kAppend && isFull) ShowRows(instrument.FindBankWithFreeSlot());
    if (store == kInsert && isFull) row = list.FindRow(kNumSnapshots - 1);
    if (store == kOverwrite) row = list.FindRow(slot);
    if (!name) {
        const EngineHold hold(*instrument.mEnsemble);
        name =
            (store == kOverwrite && row >= 0 ? instrument.GetSnapshotName(slot) : instrument.NextSnapshotName()).Text();
    }
    if (row < 0) row = list.InsertRow();
    list.SetRow(row, slot, *name);
    list.DeselectAllRows(false);
    list.SelectRow(row, true, false);
    Switch(store).SetValue(true);
    // Set before the editor opens, because OnListEvent would otherwise take the opening for a
    // renaming. If the editor can't be opened, EndNaming clears it and the switches.
    mNaming = {store, row, slot, instrument.GetCurrentBankNumber(), store == kAppend && isFull};
    if (!list.BeginCellEdit(row, SnapshotsListControl::kName)) EndNaming(false);
}

// Any click beside the name confirms it, also one on the switch that has opened it, but not the rest of a double click.
// Who has typed nothing yet and presses another switch has changed his mind.
bool SnapshotMainForm::OnClickWhileNaming(const MouseButtonEventData& click) {
    const TPoint point = {click.x, click.y};
    const Control* const control = GetControlAt(point);
    const int32_t id = control && control->IsEnabled() ? control->GetId() : 0;
    if (id == mNaming->store && id != kList) {
        // The press confirms. The second half of a double click is swallowed too, or the switch
        // would begin another naming.
        if (click.action == kPress) mpNameEditor->CommitEdit();
        return true;
    }
    const bool isStore = id == kAppend || id == kOverwrite || id == kInsert;
    const bool isTyped = mpNameEditor->GetText() != List().GetCellText(mNaming->row, SnapshotsListControl::kName);
    if (id != kDelete && (!isStore || isTyped)) return MoveNaming(point);
    // Delete gives up a snapshot that isn't stored yet, and the click goes no further. In a
    // renaming the result is false, so the switch still gets the click and deletes; another store
    // switch gets it as well and starts anew.
    const bool givesUpOnly = id == kDelete && mNaming->store != kList;
    UpdateControls(kEverything);
    return givesUpOnly;
}

// A click on another row takes what was typed there: to overwrite that snapshot, or to be inserted before it.
bool SnapshotMainForm::MoveNaming(TPoint point) {
    SnapshotsListControl& list = List();
    if (!list.GetViewRect().Contains(point) || list.GetHeaderRect().Contains(point)) return false;
    int32_t row = -1, column = -1;
    list.GetCellAt(point, row, column);
    // Copied, like the slot and the text below, before the update and StartNaming replace the rows
    // and mNaming.
    const Naming naming = *mNaming;
    const bool isOtherRow = row >= 0 && row < list.GetRowCount() && row != naming.row;
    if (naming.store == kList || naming.showsOtherBank || !isOtherRow) return false;
    const int32_t slot = list.GetSlot(row);
    const std::string typed = mpNameEditor->GetText();
    UpdateControls(kEverything);
    // Append becomes an insertion: typed for slot 7 and clicked on the row of slot 2, the name
    // goes in before slot 2.
    StartNaming(naming.store == kOverwrite ? kOverwrite : kInsert, slot, typed);
    return true;
}

static void RenameIn(TInstr& instrument, int32_t bank, int32_t slot, const TStr& name) {
    const EngineHold hold(*instrument.mEnsemble);
    if (instrument.mBanks[bank]->mNames[slot].Text() != name.Text())
        instrument.mEnsemble->mCommandManager->Execute(new RenameSnapCommand(&instrument, bank, slot, name));
}

void SnapshotMainForm::EndNaming(bool commit) {
    if (!mNaming) return;
    // Cleared at once, so that a further EndNaming caused by closing the editor finds nothing to
    // do.
    const Naming naming = *std::exchange(mNaming, std::nullopt);
    const TStr name = List().GetCellText(naming.row, SnapshotsListControl::kName);
    const CountScope lock(mUpdateLock);
    List().CancelCellEdit(true);
    for (const ControlId id : {kAppend, kOverwrite, kInsert}) Switch(id).SetValue(false);
    MarkDirty(nullptr, kEverything);
    if (!commit) return;
    TInstr& instrument = *GetInstrument();
    // The bank from the beginning of the naming, which needn't be the current one any more. If it
    // has been deleted since, nothing is stored.
    InstrSnapBank* const bank = instrument.mBanks[naming.bank];
    if (!bank) return;
    // MIDI may have chosen another bank since. What is stored goes where its name was typed.
    if (naming.store != kList && bank != instrument.mCurrentBank) instrument.SelectSnapBank(bank, false, kGuiContext);
    constexpr int32_t kChildrenKeepTheirSlot = 0;
    int32_t slot = naming.slot;
    switch (naming.store) {
        case kAppend:
            if (!naming.showsOtherBank && instrument.mCurrentBank->mUsed[slot]) {  // a module has stored there since
                // Another free slot is looked for instead, and if FindFreeSnapshot refuses, the
                // name is dropped and nothing is stored.
                slot = instrument.FirstFreeSnapshot();
                if (!instrument.FindFreeSnapshot(slot, false)) break;
            }
            instrument.AppendSnapshot(slot, name, kGuiContext);
            break;
        case kInsert: instrument.InsertSnapshot(naming.slot, name, kGuiContext); break;
        case kOverwrite: instrument.StoreSnapshot(naming.slot, name, true, kChildrenKeepTheirSlot, kGuiContext); break;
        // A renaming, with kList. It reaches the bank by its number and needs no change of the
        // current one.
        default: RenameIn(instrument, naming.bank, naming.slot, name);
    }
}
