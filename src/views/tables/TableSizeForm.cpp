/*
 * Reads a size from two fields and gives it to the module's table, which is resized or newly made.
 * OnControlEvent closes the form once Apply succeeds; otherwise it stays open with what was typed.
 */
#include "views/tables/TableSizeForm.h"

#include <memory>

#include "media/tables/TRealArray.h"
#include "media/tables/TableStep.h"
#include "model/graph/TSModul.h"
#include "resources/FormIds.h"
#include "tools/TMessageText.h"

TableSizeForm::TableSizeForm(TSModul& module) : TableDialogForm(module, FormId::kTableSize, "Table Size", kApply) {
    // Without a table this shows 0 by 0, which Apply refuses.
    GetField(kColumns).SetValue(ZA::PVX::ControlValue::FromInt(module.mpTable ? module.mpTable->sizeX : 0));
    GetField(kRows).SetValue(ZA::PVX::ControlValue::FromInt(module.mpTable ? module.mpTable->sizeY : 0));
}

static bool RefuseSize(const char* reason) {
    ShowTextMessageOk(reason);
    return false;
}

bool TableSizeForm::Apply() {
    const int32_t columns = GetField(kColumns).GetValue().AsInt(), rows = GetField(kRows).GetValue().AsInt();
    if (columns < 1 || rows < 1) return RefuseSize("Invalid size! Dimensions must be greater than 0!");
    // Multiplied in 64 bits, as 65536 by 65536 would not fit in 32.
    if (int64_t{columns} * rows > TRealArray::kMaxCells) return RefuseSize("Unable to create table!");
    if (TRealArray* table = mModule.mpTable) {
        // An unchanged size counts as success, without a step.
        if (columns == table->sizeX && rows == table->sizeY) return true;
        const TableStep step(*table, "Table Size");
        if (!table->ResizeKeep(columns, rows)) return false;
    } else {
        auto made = std::make_unique<TRealArray>(mModule.mpEnsemble);
        if (!made->Resize(columns, rows)) return RefuseSize("Unable to create table!");
        // Released only after Resize succeeded; until then the pointer frees the new table on the
        // way out.
        made.release()->AttachTo(&mModule, "Table Size");
    }
    return true;
}

bool TableSizeForm::OnControlEvent(int32_t controlId, int32_t event, void* /*data*/) {
    if (event != ZA::PVX::kChanged) return false;
    if (controlId == kCancel || (controlId == kApply && Apply())) Close();
    return true;
}
