// An Event Table or Audio Table. Range and units belong to the table, which other modules may share.

#include <algorithm>
#include <cmath>

#include "engine/EngineHold.h"
#include "media/tables/TArrayModParams.h"
#include "media/tables/TRealArray.h"
#include "media/tables/TableStep.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/TextEditControl.h"
#include "resources/FormIds.h"
#include "views/properties/PageTable.h"
#include "views/tables/TableSizeForm.h"

namespace TablePage {

using namespace ZA::PVX;

enum ControlId : int32_t {
    kBackup = 2,
    kTickLength = 3,
    kInterpolation = 10,
    kClip = 11,
    kUnitsX = 12,
    kUnitsY = 13,
    kBeats = 19,
    kTempo = 20,
    kUnitLength = 21,
    kTicksPerBeat = 23,
    kFile = 26,
    kRelease = 28,
    kOpen = 29,
    kClients = 31,
    kSizeX = 34,
    kSizeY = 37,
    kSetSize = 38,
    kMax = 40,
    kMin = 42,
    kDefault = 44,
    kStepSize = 46,
    kStepCount = 48,
    kDisplay = 53,
};
using Units = TParamUnitsParams;

// ---- How the module reads

template <class T>
Setting ReadingSetting(const char* name, T TArrayModParams::*member, bool changesSound = true) {
    // Reads and writes one member of the module's own mpArrayParams, so other modules on the same
    // table keep their way of reading it. ApplyTableParams runs after the write, and is skipped
    // for settings such as the backup switch that do not change the sound.
    return ModuleSetting(
        name, [member](TSModul& module) { return module.mpArrayParams->*member; },
        [=](TSModul& module, T value) {
            module.mpArrayParams->*member = value;
            if (changesSound) module.ApplyTableParams(true);
        });
}

// ---- The table itself

Setting TableSetting(std::function<float(TRealArray&)> get, std::function<void(TRealArray&, float)> set) {
    // Turns a getter and a setter for the table into a setting of the module. Without a table the
    // getter gives 0 and a change does nothing. The change is made directly and no command is
    // returned; the TableStep stands in its place.
    const auto change = [set](TSModul* module, float value) -> BaseCommand* {
        TRealArray* const table = module->mpTable;
        if (!table) return nullptr;
        // Created while the table still has its old values, and alive until the function returns.
        // It must stay above the call of set.
        const TableStep step(*table, "Table Settings");
        {
            // The inner block limits the hold to the change and the notice to the clients. It ends
            // before the updates and the redrawing, which need not keep the engine waiting.
            const EngineHold hold(*module->mpEnsemble);
            set(*table, value);
            table->unsaved = true;
            table->NotifyClients();
        }
        module->mpEnsemble->mCommandManager->RunUpdates();
        // The table may be shared, so the panels of its other clients are redrawn too, not just
        // that of the selected module.
        for (TSModul* client : table->clients) client->RefreshPanelViews(kRefreshAllAndLayout);
        return nullptr;
    };
    return CommandSetting([get](TSModul& module) { return module.mpTable ? get(*module.mpTable) : 0; }, change);
}

ControlEventHandler BindTableField(int32_t id, std::function<float(TRealArray&)> get,
                                   std::function<void(TRealArray&, float)> set) {
    return BindField(id, TableSetting(get, set));
}

// A step always divides the range into a whole number of them.
float CountSteps(const TRealArray& table, float step) { return step > 0 ? std::round(table.GetRange() / step) : 0; }
// A step size of 0 means no steps and gives a count of 0.
float GetStepCount(const TRealArray& table) { return CountSteps(table, table.stepSize); }
// With a range of 10, a count of 4.4 is rounded to 4 and gives a step of 2.5. The limit of 0.5 is
// where std::round starts to return 1, so the division never meets a rounded count of 0; smaller
// counts switch the steps off.
void SetStepCount(TRealArray& table, float count) {
    table.stepSize = count >= 0.5f ? table.GetRange() / std::round(count) : 0;
}
// Bends the wanted size to the nearest one that fits. With a range of 10, a step of 3 gives 3.33,
// rounded to 3 steps of 3.33 each. A step of 25 is first cut to 10 and gives one step; without the
// cut, 10 / 25 would round to 0 and switch the steps off.
void SetStepSize(TRealArray& table, float step) {
    SetStepCount(table, CountSteps(table, std::min(step, table.GetRange())));
}

// Keeps the number of steps, not their size, so the count must be read before the limits change.
// If the range grows from 10 to 20 with a step of 2, the 5 steps remain and the step becomes 4.
void SetRange(TRealArray& table, float min, float max) {
    const float count = GetStepCount(table);
    table.minValue = min;
    table.maxValue = max;
    SetStepCount(table, count);
}

template <class Getter, class Setter>
ControlEventHandler BindUnitField(int32_t id, Getter get, Setter set) {
    using T = std::invoke_result_t<Getter, Units&>;
    // Works on the X units alone. Values travel as float and are cast back to the getter's return
    // type, so a whole-number type drops the fraction of what was typed.
    return BindTableField(
        id, [get](TRealArray& table) { return static_cast<float>((table.unitsX.*get)()); },
        [set](TRealArray& table, float value) { (table.unitsX.*set)(static_cast<T>(value)); });
}

// The pointer to member selects the X or Y units, so one function serves both menus.
ControlEventHandler BindUnitMenu(int32_t id, Units TRealArray::*units, const char* items) {
    return BindMenu(
        id,
        TableSetting(
            [units](TRealArray& table) { return static_cast<float>((table.*units).GetUnitKind()); },
            [units](TRealArray& table, float kind) { (table.*units).SetUnitKind(static_cast<int32_t>(kind)); }),
        items);
}

// Shows what is not bound to a setting and decides which controls are usable. It must cope with
// three states: a table, no table but a remembered missing file, and neither.
void ShowTable(PropertiesForm& page) {
    const TRealArray* const table = page.GetTarget()->mpTable;
    page.Get<LabelControl>(kSizeX).SetText(table ? std::to_string(table->sizeX) : "empty");
    page.Get<LabelControl>(kSizeY).SetText(table ? std::to_string(table->sizeY) : "empty");
    page.Get<LabelControl>(kClients).SetText(table ? std::to_string(table->clients.size()) : " - ");
    const ZA::GP::FileName missing = page.GetTarget()->mpArrayParams->missingFile;
    // The remembered path counts as missing only while no table is loaded.
    const bool isMissing = !table && !missing.GetPath().empty();
    page.Get<TextEditControl>(kFile).SetText(table       ? table->fileName.GetShownPath()
                                             : isMissing ? "missing: " + missing.GetShownPath()
                                                         : "<empty>");

    const auto enable = [&](std::initializer_list<int32_t> ids, bool on) {
        for (const int32_t id : ids) {
            page.Get(id).SetEnabled(on);
            // Without a table the getters return 0, which would look like a real value, so a dash
            // replaces it.
            if (!table) page.Get<TextPanelControl<Control>>(id).SetText(" - ");
        }
    };
    // With no table the unit counts as kInteger, which keeps the time fields below disabled.
    const int32_t unit = table ? table->unitsX.GetUnitKind() : Units::kInteger;
    // Stays enabled for a missing file, so that the module can also let go of a table it could not
    // load.
    page.Get(kRelease).SetEnabled(table || isMissing);
    enable({kMax, kMin, kDefault, kStepSize, kStepCount, kDisplay, kUnitsX, kUnitsY}, table);
    // Milliseconds need just the unit length; musical time opens this field and the four below.
    enable({kUnitLength}, unit == Units::kMilliseconds || unit == Units::kMusicalTime);
    enable({kTickLength, kTicksPerBeat, kTempo, kBeats}, unit == Units::kMusicalTime);
}

// A limit cannot pass the other one: in a range from 0 to 1, a minimum of 5 is cut to 1 and the
// range becomes empty. Pointers to members such as minValue serve as getters because std::function
// can call them with a table. The beats field has no value of its own to write: it shows the beats
// in total and sets the tempo from what is entered.
const PageTable kPages{
    {FormId::kFunctionTable,
     {BindSwitch(kBackup, ReadingSetting("Backup Data", &TArrayModParams::backupData, false)),
      BindMenu(kInterpolation, ReadingSetting("Table Interpolation", &TArrayModParams::interpolType)),
      BindMenu(kClip, ReadingSetting("Table ClipWrap", &TArrayModParams::clip)),
      BindButton(kOpen, [](PropertiesForm& page) { TRealArray::OpenForModule(page.GetTarget()); }),
      BindButton(kRelease, [](PropertiesForm& page) { page.GetTarget()->mpArrayParams->ReleaseTable(); }),
      BindButton(kSetSize, [](PropertiesForm& page) { TableSizeForm(*page.GetTarget()).Run(); }),
      BindTableField(
          kMin, &TRealArray::minValue,
          [](TRealArray& table, float min) { SetRange(table, std::min(min, table.maxValue), table.maxValue); }),
      BindTableField(
          kMax, &TRealArray::maxValue,
          [](TRealArray& table, float max) { SetRange(table, table.minValue, std::max(max, table.minValue)); }),
      BindTableField(kDefault, &TRealArray::defaultValue,
                     [](TRealArray& table, float value) { table.defaultValue = value; }),
      BindTableField(kStepSize, &TRealArray::stepSize, SetStepSize),
      BindTableField(kStepCount, GetStepCount, SetStepCount),
      BindMenu(kDisplay, TableSetting([](TRealArray& table) { return static_cast<float>(table.displayFormat); },
                                      [](TRealArray& table, float format) {
                                          table.displayFormat = static_cast<int32_t>(format);
                                      })),
      BindUnitMenu(kUnitsX, &TRealArray::unitsX, "Index,[0 ... 1],Milliseconds,Tempo Ticks"),
      BindUnitMenu(kUnitsY, &TRealArray::unitsY, "Index,[0 ... 1]"),
      BindUnitField(kUnitLength, &Units::GetUnitLength, &Units::SetUnitLength),
      BindUnitField(kTickLength, &Units::GetTickLength, &Units::SetTickLength),
      BindUnitField(kTempo, &Units::GetTempo, &Units::SetTempo),
      BindUnitField(kTicksPerBeat, &Units::GetTicksPerBeat, &Units::SetTicksPerBeat),
      BindUnitField(kBeats, &Units::GetBeatsInTotal, &Units::SetTempoFromBeats),
      {{kSizeX, kSizeY, kClients, kFile}, ShowTable}}},
};

}  // namespace TablePage
