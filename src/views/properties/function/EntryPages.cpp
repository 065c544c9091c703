// The entries of a List, the texts of a Multi Text, and the Sends that a Receive offers.

#include <algorithm>

#include "model/parameters/TSrcVar.h"
#include "model/records/EntryCommands.h"
#include "model/records/ReceiveTerminalCtrlData.h"
#include "platform/Text.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FormIds.h"
#include "views/properties/PageLists.h"
#include "views/properties/PageTable.h"

namespace {

using namespace ZA::PVX;

// The table, the count field and the buttons change the module's entries through a ListCommand.
// The Min, Step and Max fields belong to the page alone: typing there only recalculates the other
// fields, and the entries change when Generate is pressed.
class PrpFuncListForm : public PropertiesForm {
    enum ControlId : int32_t {
        kCount = 1,
        kMin = 4,
        kStep = 7,
        kMax = 9,
        kDelete = 16,
        kInsert = 17,
        kAppend = 18,
        kEntries = 31,
        kGenerate = 36
    };
    enum Column : int32_t { kNumberColumn, kLabelColumn, kValueColumn };

    // Rows are numbered from 1 for the reader, while entries are counted from 0, so row 0 shows
    // "1".
    static ListRows GetRows(TSModul& module) {
        const ICtrlData& list = *module.mpCtrlData;
        ListRows rows;
        for (int32_t i = 0; i < list.GetEntryCount(); ++i)
            rows.push_back(
                {std::to_string(i + 1), list.GetEntryName(i).Text(), FormatCellNumber(list.GetEntryValue(i))});
        return rows;
    }

    // Called with the row and column of the edited cell. The lambdas capture by copy, so the
    // command holds its own text and value and doesn't depend on the reference passed in here. A
    // label always makes a command, even when it hasn't changed.
    static void EditCell(PropertiesForm& page, int32_t row, int32_t column, const std::string& text) {
        TSModul* const module = page.GetTarget();
        if (column == kLabelColumn)
            return page.Execute(new ListCommand("Change List entry label", module,
                                                [=](ListCtrlData& list) { list.SetEntryLabel(row, text.c_str()); }));
        // Text that doesn't parse as a number leaves the entry alone, and a value equal to the
        // present one makes no command.
        const std::optional<float> value = platform::ParseFloat(text);
        if (value && *value != module->mpCtrlData->GetEntryValue(row))
            page.Execute(new ListCommand("Change List entry value", module,
                                         [=](ListCtrlData& list) { list.SetEntryValue(row, *value); }));
    }

    void BindAll() override {
        Bind(BindList(kEntries, {{"#", 28}, {"Label", 0, true}, {"Value", 48, true}}, GetRows, EditCell));
        // The count is set by a command of its own instead of a plain setter, so that it goes the
        // same way as the other changes to the entries.
        Bind(BindField(kCount, CommandSetting([](TSModul& module) { return module.mpCtrlData->GetEntryCount(); },
                                              [](TSModul* module, int32_t count) {
                                                  return new ListCommand(
                                                      "Set number of List entries", module,
                                                      [count](ListCtrlData& list) { list.SetEntryCount(count); });
                                              })));
        // The table and the count field are left out because their bindings above handle them. The
        // buttons and the generator fields have no binding and arrive in OnControlEvent.
        Listen({kMin, kStep, kMax, kDelete, kInsert, kAppend, kGenerate});
    }

    // By default the generator numbers the entries.
    void Refresh() override {
        // The generator fields are filled again only when the module or its number of entries
        // differs from the last time. Any other refresh keeps what the user has typed there.
        const std::pair shown(mpTarget->mId, CountEntries());
        // The exchange stores the new pair even when it returns early, so the comparison is always
        // with the latest refresh.
        if (std::exchange(mGeneratorIsFor, shown) == shown) return;
        SetField(kMin, 0);
        // With 5 entries the range is 0 to 4 in steps of 1. An empty list would give -1, so it is
        // held at 0.
        SetField(kMax, static_cast<float>(std::max(CountEntries() - 1, 0)));
        SetField(kStep, 1);
    }

    // Each id matches at most one of the actions below, apart from Min and Max, which share one.
    // The row and the gaps are therefore read once, before any edit can change them.
    bool OnControlEvent(int32_t id, int32_t event, void* /*data*/) override {
        if (event != kChanged) return false;
        const int32_t row = Get<ListControl2>(kEntries).GetSingleSelectedRow();
        // The steps between the entries: 4 for 5 entries, 0 for a single entry and -1 for an empty
        // list. The conditions below rely on these values.
        const auto gaps = static_cast<float>(CountEntries() - 1);
        // Append needs no selection, but like Insert it stops at kMaxEntries.
        if (id == kAppend && CountEntries() < ListCtrlData::kMaxEntries)
            Edit("Add List entry", [](ListCtrlData& list) { list.AppendEntry(); });
        if (id == kInsert && row >= 0 && CountEntries() < ListCtrlData::kMaxEntries)
            Edit("Insert List entry", [row](ListCtrlData& list) { list.InsertEntry(row); });
        if (id == kDelete && row >= 0) Edit("Remove List entry", [row](ListCtrlData& list) { list.RemoveEntry(row); });
        // Keeps the three fields consistent by adapting the step: 5 entries from 0 to 10 give 10 /
        // 4 = 2.5. A single entry has no gaps and would divide by zero, so it is left out.
        if ((id == kMin || id == kMax) && gaps > 0) SetField(kStep, (GetField(kMax) - GetField(kMin)) / gaps);
        // The other way round, a typed step moves the maximum: from 0 with 4 gaps of 2.5 it
        // becomes 10. With a single entry the maximum becomes the minimum.
        if (id == kStep && gaps >= 0) SetField(kMax, GetField(kMin) + gaps * GetField(kStep));
        if (id == kGenerate && gaps >= 0) Generate();
        return true;
    }

    // The fields are read while the lambda is built, so the command keeps these numbers even if
    // the fields change afterwards.
    void Generate() {
        Edit("Generate List values",
             [min = GetField(kMin), max = GetField(kMax), step = GetField(kStep)](ListCtrlData& list) {
                 // The last entry gets the maximum itself, not the sum of the steps, so rounding
                 // can't make it miss the end. From 0 to 10 in steps of 2.5, five entries get 0,
                 // 2.5, 5, 7.5 and 10. A single entry is also the last and gets the maximum.
                 const int32_t last = list.GetEntryCount() - 1;
                 for (int32_t i = 0; i <= last; ++i)
                     list.SetEntryValue(i, i == last ? max : min + static_cast<float>(i) * step);
             });
    }

    void Edit(const char* name, ListCommand::Edit edit) { Execute(new ListCommand(name, mpTarget, std::move(edit))); }
    int32_t CountEntries() const { return mpTarget->mpCtrlData->GetEntryCount(); }
    float GetField(int32_t id) const { return Get<ValueEditControl>(id).GetValue().AsFloat(); }
    void SetField(int32_t id, float value) { Get<ValueEditControl>(id).SetValue(ControlValue::FromFloat(value)); }

    std::pair<int32_t, int32_t> mGeneratorIsFor{-1, 0};  // a module's id, and its number of entries
};

// Shows one text at a time, the one at mIndex. An event first commits what is being typed, then
// changes the texts or mIndex, and at the end refreshes, which brings the number field and the
// text field back in line.
class PrpFuncMultiTextForm : public PropertiesForm {
    enum ControlId : int32_t { kNumber = 1, kAppend = 2, kInsert = 3, kDelete = 6, kText = 7 };

    void BindAll() override { Listen({kNumber, kAppend, kInsert, kDelete, kText}); }

    void Refresh() override {
        const int32_t count = GetTexts().GetEntryCount();
        // Another module starts at its first text, while a refresh for the same module keeps the
        // place.
        if (std::exchange(mShownId, mpTarget->mId) != mpTarget->mId) mIndex = 0;
        // The number of texts may have shrunk since the last refresh. If the last of 3 was shown
        // and removed, mIndex goes from 2 to 1. With no texts it stays 0.
        mIndex = std::clamp(mIndex, 0, std::max(count - 1, 0));
        ValueEditControl& number = Get<ValueEditControl>(kNumber);
        // The number field counts from 1, but its minimum drops to 0 when there are no texts, so
        // that it doesn't exceed the maximum.
        number.SetMinimum(ControlValue::FromInt(std::min(count, 1)));
        number.SetMaximum(ControlValue::FromInt(count));
        number.SetValue(ControlValue::FromInt(mIndex + 1));
        // Append stays enabled, since it is the way out of an empty list.
        for (const int32_t id : {kInsert, kDelete, kText}) Get(id).SetEnabled(count > 0);
        Get<TextEditControl>(kText).UpdateText(GetTexts().GetText(mIndex).Text());
    }

    bool OnControlEvent(int32_t id, int32_t event, void* data) override {
        if (event != kChanged) return false;
        if (id != kText) Get<TextEditControl>(kText).CommitEdit();  // into the text that it was typed for
        // The steps below all need the module, so a page that has none after the commit stops
        // here.
        if (!mpTarget) return true;
        // Must come after the commit, which still needs the old mIndex. The field counts from 1,
        // so a typed 3 selects index 2.
        if (id == kNumber) mIndex = static_cast<const ValueEventData*>(data)->value.AsInt() - 1;
        // The lambdas take this copy instead of mIndex, so a command goes on meaning the same text
        // when another one is shown later.
        const int32_t index = mIndex;
        if (id == kAppend) {
            Edit("Add Multi Text string", [](TextCtrlData& texts) { texts.AppendString(); });
            // Appending moves on to the new text, which is the last one. Inserting and deleting
            // leave mIndex alone, and Refresh clamps it if it has become too large.
            mIndex = GetTexts().GetEntryCount() - 1;
        }
        if (id == kInsert)
            Edit("Insert Multi Text string", [index](TextCtrlData& texts) { texts.InsertString(index); });
        if (id == kDelete)
            Edit("Remove Multi Text string", [index](TextCtrlData& texts) { texts.RemoveString(index); });
        if (id == kText) {
            // A copy, because the command has to keep the text after the event's data is gone. An
            // unchanged text makes no command.
            const TStr text = static_cast<const TextEventData*>(data)->text;
            if (text.Text() != GetTexts().GetText(index).Text())
                Edit("Change Multi Text string", [=](TextCtrlData& texts) { texts.SetString(index, text); });
        }
        // The field must show the text at the new index before editing starts in it, so the
        // refresh comes first.
        RefreshAll();
        if (id == kAppend || id == kInsert) {
            TextEditControl& field = Get<TextEditControl>(kText);
            field.StartEditingAt(field.GetRect().GetTopLeft());
        }
        return true;
    }

    void Edit(const char* name, MultiTextCommand::Edit edit) {
        Execute(new MultiTextCommand(name, mpTarget, std::move(edit)));
    }
    // The cast isn't checked: this page is only for modules whose mpCtrlData is a TextCtrlData.
    const TextCtrlData& GetTexts() const { return *static_cast<TextCtrlData*>(mpTarget->mpCtrlData); }

    // mIndex counts from 0. mShownId tells Refresh whether the page has moved on to another
    // module.
    int32_t mShownId = -1, mIndex = 0;
};

// The list shows every Send with its state and use, and the menu connects to one of the active
// ones. Rows count all Sends from 0, while the menu counts only the active entries, so the two
// numbers mustn't be mixed.
class PrpFuncReceiveTerminalForm : public PropertiesForm {
    enum ControlId : int32_t { kConnect = 10, kDown = 16, kUp = 17, kSends = 31 };
    // Has to match the place of "Use" among the columns in BindAll and among the cells in GetRows.
    static constexpr int32_t kUseColumn = 3;

    static const ReceiveTerminalCtrlData& GetSends(const TSModul& module) {
        return *static_cast<ReceiveTerminalCtrlData*>(module.mpCtrlData);
    }

    static ListRows GetRows(TSModul& module) {
        const ReceiveTerminalCtrlData& sends = GetSends(module);
        ListRows rows;
        for (int32_t i = 0; i < sends.CountSends(); ++i)
            rows.push_back({std::to_string(i + 1), sends.GetSendName(i).Text(), sends.IsEntryAvailable(i) ? "OK" : "",
                            sends.GetEntryUse(i) ? "X" : ""});
        return rows;
    }

    // The list is listened to as well as bound, because its binding has no edit function and the
    // clicks on the Use column are handled in OnControlEvent.
    void BindAll() override {
        Bind(BindList(kSends, {{"#", 22}, {"Label", 0}, {"State", 34}, {"Use", 28}}, GetRows));
        Listen({kConnect, kDown, kUp, kSends});
    }

    // Positions count from the last active entry; 0 is none.
    void Refresh() override {
        const ReceiveTerminalCtrlData& sends = GetSends(*mpTarget);
        ButtonMenuControl& button = Get<ButtonMenuControl>(kConnect);
        PopupMenu& menu = button.GetMenu();
        // An open menu is left as it is, so that its items don't change while the user is
        // choosing.
        if (menu.IsOpen()) return;
        menu.RemoveAllItems();
        const int32_t count = sends.CountActiveEntries();
        for (int32_t rank = 0; rank < count; ++rank) menu.AppendItem(sends.GetActiveEntryName(rank).Text(), rank);
        // "Off" takes the value after the last rank, which OnControlEvent turns into position 0.
        if (mpTarget->mpParamX->HasSingleEntry()) menu.AppendItem("Off", count);
        // The menu runs opposite to the positions. With 4 active entries, position 4 is the first
        // item, position 1 is the fourth, and position 0 gives 4, which is past the entries and so
        // reads "Off".
        const int32_t rank = count - mpTarget->GetValuePosition();
        button.SetSelectedIndex(rank);
        button.SetText(rank >= 0 && rank < count ? sends.GetActiveEntryName(rank).Text() : "Off");
    }

    bool OnControlEvent(int32_t id, int32_t event, void* data) override {
        const ReceiveTerminalCtrlData& sends = GetSends(*mpTarget);
        // A click on a Use cell toggles that Send. The row is checked because a click need not hit
        // a Send. The event then goes on to the next test, which returns false for the list.
        if (id == kSends && event == kCellClicked) {
            const auto& cell = *static_cast<const DETAIL::ListEventData*>(data);
            if (cell.column == kUseColumn && cell.row >= 0 && cell.row < sends.CountSends())
                ChangeReceiveUse(*mpTarget, cell.row, !sends.GetEntryUse(cell.row));
        }
        if (event != kChanged || id == kSends) return false;
        if (id == kConnect) {
            // The reverse of the sum in Refresh: with 4 active entries, item 0 gives position 4
            // and "Off" gives 0. A negative result, from an item beyond the present count, is
            // ignored.
            const int32_t position = sends.CountActiveEntries() - static_cast<const SwitchEventData*>(data)->value;
            if (position >= 0) mpTarget->SetControlPosition(position, true, true);
        } else {
            Move(id == kUp ? -1 : 1);
        }
        RefreshAll();
        return true;
    }

    // Way is -1 for up and 1 for down. Nothing happens without a selected row or when the Send
    // would leave the list at either end.
    void Move(int32_t way) {
        ListControl2& list = Get<ListControl2>(kSends);
        const int32_t row = list.GetSingleSelectedRow();
        if (row < 0 || row + way < 0 || row + way >= list.GetRowCount()) return;
        Execute(new ReceiveTerminalUpDownCommand(mpTarget, row, row + way));
        // The selection follows the Send to its new row, so that pressing the button again moves
        // the same one further.
        list.SelectRow(row, false, false);
        list.SelectRow(row + way, true, false);
    }
};

const PageTable kEntryPages{
    {FormId::kFunctionList, MakeForm<PrpFuncListForm>},
    {FormId::kFunctionMultiText, MakeForm<PrpFuncMultiTextForm>},
    {FormId::kFunctionReceive, MakeForm<PrpFuncReceiveTerminalForm>},
};

}  // namespace
