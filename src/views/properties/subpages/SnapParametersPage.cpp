// The list of a Snap Value []'s parameters. Each has an input, an output and a column of the snapshot storage.

#include "engine/EngineHold.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/Wire.h"
#include "model/instruments/CommandManager.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/ISnapArray.h"
#include "platform/Text.h"
#include "resources/FormIds.h"
#include "views/base/PortLabelCmd.h"
#include "views/properties/PageLists.h"
#include "views/properties/PageTable.h"
#include "views/properties/subpages/SharedSettings.h"

namespace SnapParametersPage {

enum ControlId : int32_t { kDelete = 16, kInsert = 17, kAppend = 18, kParameters = 31 };
// The order is that of the cells in GetRows and of the columns in the page table below, so all
// three must be changed together.
enum Column : int32_t { kNumber, kLabel, kDefault, kMin, kMax, kClipping };
using Definition = ISnapArray::Definition;

// Nothing is checked here: the module must have a parameter object with snapshot storage. The
// page's other functions rely on this.
ISnapArray& StorageOf(const TSModul& module) { return *module.mpParamX->snapStorage; }
const GIOPModuleDefinition& PortsOf(const TSModul& module) {
    return static_cast<const GIOPModuleDefinition&>(*module.mpDefinition);
}
// Rows count from 0 and the growing ports start at mFirst, so with mFirst at 3 row 2 is port 5.
// OutputOf does the same for the outputs, which may start elsewhere.
int32_t InputOf(const TSModul& module, int32_t row) { return PortsOf(module).GrowingInputs().mFirst + row; }
int32_t OutputOf(const TSModul& module, int32_t row) { return PortsOf(module).GrowingOutputs().mFirst + row; }

ListRows GetRows(TSModul& module) {
    const ISnapArray& storage = StorageOf(module);
    ListRows rows;
    // The loop stops at whichever ends first, the parameters or the inputs, so no label is read
    // beyond the module's ports.
    for (int32_t i = 0; i < storage.parameterCount && InputOf(module, i) < module.mNumInPorts; ++i)
        rows.push_back({std::to_string(i + 1), module.mppInPort[InputOf(module, i)]->mLabel.Text(),
                        FormatCellNumber(storage.GetDefault(i)), FormatCellNumber(storage.GetMin(i)),
                        FormatCellNumber(storage.GetMax(i)), storage.GetClipping(i) != 0 ? "X" : ""});
    return rows;
}

// One function serves all four numbers, because the member pointer tells which field of the
// definition to change. Clipping is a float too and is passed as 1 or 0.
void Define(TSModul& module, const char* name, float Definition::*field, float value, int32_t row) {
    RunGroup(HistoryOf(module), name,
             [&] { HistoryOf(module).Execute(new ISnapArray::ParamDefChanges(module.mpParamX, field, value, row)); });
}

// A label is the name of the row's input port and is changed there, not in the storage. For the
// other columns, text that isn't a number is dropped and the old value stays.
void EditCell(PropertiesForm& page, int32_t row, int32_t column, const std::string& text) {
    TSModul& module = *page.GetTarget();
    if (column == kLabel) {
        RunGroup(page.GetHistory(), "Rename Parameter",
                 [&] { page.Execute(new PortLabelCmd(module.mppInPort[InputOf(module, row)], text.c_str())); });
    } else if (const std::optional<float> value = platform::ParseFloat(text)) {
        const ISnapArray& storage = StorageOf(module);
        // Comparing with the stored value first keeps an edit that changes nothing out of the undo
        // history.
        if (column == kDefault && value != storage.GetDefault(row))
            Define(module, "Set Default", &Definition::defaultValue, *value, row);
        if (column == kMin && value != storage.GetMin(row)) Define(module, "Set Min", &Definition::min, *value, row);
        if (column == kMax && value != storage.GetMax(row)) Define(module, "Set Max", &Definition::max, *value, row);
    }
}

void ToggleClipping(PropertiesForm& page, int32_t, int32_t event, void* data) {
    if (event != ZA::PVX::kCellClicked) return;
    const auto& cell = *static_cast<const ZA::PVX::DETAIL::ListEventData*>(data);
    const ISnapArray& storage = StorageOf(*page.GetTarget());
    // The row is checked because a click may lie outside the filled rows. The comparison with 0
    // flips the state: a stored 0 becomes 1, another value becomes 0.
    if (cell.column == kClipping && cell.row >= 0 && cell.row < storage.parameterCount)
        Define(*page.GetTarget(), "Set Clipping", &Definition::clipping, storage.GetClipping(cell.row) == 0, cell.row);
}

// The new one is a copy of the row that it pushes down, or of the last.
void Insert(TSModul& module, int32_t row) {
    const ISnapArray& storage = StorageOf(module);
    const GIOPModuleDefinition& ports = PortsOf(module);
    // A negative row inserts nothing, and neither does a module that already has its maximum
    // number of port blocks.
    if (row < 0 || storage.parameterCount >= ports.MaxBlocks(&module)) return;
    // With three parameters, appending passes row 3, which is cut to 2, the last one. Inserting at
    // row 1 copies row 1, which then moves to 2.
    const int32_t model = std::min(row, storage.parameterCount - 1);
    RunGroup(HistoryOf(module), "Insert Parameter", [&] {
        // The hold lasts to the end of the lambda, so ports and storage change within the same
        // hold.
        const EngineHold hold(*module.mpEnsemble);
        // The storage grows only after the ports did. If the block can't be added, the number of
        // parameters stays in step with the number of ports.
        if (module.AddPortBlock(InputOf(module, row), &ports.GrowingInputs(), OutputOf(module, row),
                                &ports.GrowingOutputs()))
            InsertSnapValueParam(module.mpParamX, row, storage.GetDefault(model), storage.GetMin(model),
                                 storage.GetMax(model), storage.GetClipping(model), true);
    });
}

void Delete(TSModul& module, int32_t row) {
    // The last remaining parameter can't be deleted, so Insert has a row to copy from.
    if (row < 0 || StorageOf(module).parameterCount < 2) return;
    RunGroup(HistoryOf(module), "Delete Parameter", [&] {
        const EngineHold hold(*module.mpEnsemble);
        TInPort* const input = module.mppInPort[InputOf(module, row)];
        TOutPort* const output = module.mppOutPort[OutputOf(module, row)];
        // The wires are taken off before their ports go. The output's wires are removed from the
        // end of the array, and the loop counts on RemoveWire lowering mNumWires.
        RemoveWire(input, input->mpSource, true, true);
        while (output->mNumWires > 0) RemoveWire(output->mppDest[output->mNumWires - 1], output, true, false);
        // Throwing here leaves the storage row in place, so a block that wasn't removed keeps its
        // parameter.
        if (!module.RemovePortBlock(InputOf(module, row), true, true)) throw BadDoCmdException();
        DeleteSnapValueParam(module.mpParamX, row, true);
    });
}

// Append passes the row count, one past the last row, and the other buttons pass the selected row.
// That lets Append and Insert share one function.
ControlEventHandler BindRowButton(int32_t id, void (*act)(TSModul&, int32_t row)) {
    return BindButton(id, [=](PropertiesForm& page) {
        const auto& list = page.Get<ZA::PVX::ListControl2>(kParameters);
        act(*page.GetTarget(), id == kAppend ? list.GetRowCount() : list.GetSingleSelectedRow());
    });
}

// The list is bound twice: BindList fills it and takes edited text, and the second binding has no
// update and just listens for clicks on the clipping column.
const PageTable kPage{{"SubSnapValueParam",
                       FormId::kSnapParameters,
                       {BindList(kParameters,
                                 {{"#", 13},
                                  {"Label", 0, true},
                                  {"Default", 39, true},
                                  {"Min", 25, true},
                                  {"Max", 25, true},
                                  {"Clipping", 40}},
                                 GetRows, EditCell),
                        {{kParameters}, {}, ToggleClipping},
                        BindRowButton(kAppend, Insert),
                        BindRowButton(kInsert, Insert),
                        BindRowButton(kDelete, Delete)}}};

}  // namespace SnapParametersPage
