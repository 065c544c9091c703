/*
 * Edits the selected cells of a module's table and sets its draw value. The buttons lead to
 * Process, which reads fields and selection afresh and changes the table within a TableStep;
 * changed factors and draw values are dealt with in OnControlEvent itself. The selection and the
 * draw value live in the module's view parameters, not in the form.
 */
#include "views/tables/TableProcessingForm.h"

#include "media/tables/TRealArray.h"
#include "media/tables/TableStep.h"
#include "model/graph/TSModul.h"
#include "model/records/TArrayViewParams.h"
#include "pvx/controls/SwitchControl.h"
#include "resources/FormIds.h"

TableProcessingForm::TableProcessingForm(TSModul& module)
    : TableDialogForm(module, FormId::kTableProcessing, "Processing Table Data") {
    const TRealArray& table = *module.mpTable;
    for (const ControlId field : {kAddValue, kRotateX, kRotateY}) Show(field, 0);
    Show(kStartFactor, 1);
    Show(kEndFactor, 1);
    ZA::PVX::ValueEditControl& drawValue = GetField(kDrawValue);
    // The table's minValue may be the greater one, so the two are put in order first.
    drawValue.SetMinimum(ZA::PVX::ControlValue::FromFloat(std::min(table.minValue, table.maxValue)));
    drawValue.SetMaximum(ZA::PVX::ControlValue::FromFloat(std::max(table.minValue, table.maxValue)));
    if (table.stepSize > 0) drawValue.dragStep = table.stepSize;
    Show(kDrawValue, module.mpArrayViewParams->m2DDrawValue);
}

void TableProcessingForm::Process(int32_t button) {
    TRealArray& table = *mModule.mpTable;
    const TableSpan x = mModule.mpArrayViewParams->mSelX, y = mModule.mpArrayViewParams->mSelY;
    // The casts cut towards zero: a shift of 0.9 becomes 0 and counts as no change.
    const auto shiftX = static_cast<int32_t>(Read(kRotateX)), shiftY = static_cast<int32_t>(Read(kRotateY));
    const bool changes = button == kAdd     ? Read(kAddValue) != 0
                         : button == kScale ? Read(kStartFactor) != 1 || Read(kEndFactor) != 1
                                            : shiftX != 0 || shiftY != 0;
    // Leaves before a step is made if the input is neutral, such as adding 0, or the selection is
    // empty.
    if (!changes || x.length <= 0 || y.length <= 0) return;
    const TableStep step(table, "Process Table");
    if (button == kAdd) table.AddValue(Read(kAddValue), x.start, x.length, y.start, y.length);
    if (button == kScale) table.ScaleRamp(Read(kStartFactor), Read(kEndFactor), x.start, x.length, y.start, y.length);
    if (button == kRotate) table.Rotate(x.start, x.length, shiftX, y.start, y.length, shiftY);
}

bool TableProcessingForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != ZA::PVX::kChanged) return false;
    switch (controlId) {
        case kAdd:
        case kScale:
        case kRotate: Process(controlId); break;
        case kStartFactor:
        case kEndFactor:
            // While linked, a factor is copied to its partner: 0.5 as the start makes the end 0.5
            // too.
            if (GetControlAs<ZA::PVX::SwitchControl>(kUnlinked)->GetValue() == 0)
                Show(controlId == kStartFactor ? kEndFactor : kStartFactor, Read(static_cast<ControlId>(controlId)));
            break;
        case kDrawValue:
            // Values that aren't final yet leave the stored draw value alone.
            if (!static_cast<ZA::PVX::ValueEventData*>(data)->final) break;
            Show(kDrawValue, mModule.mpArrayViewParams->m2DDrawValue = mModule.mpTable->Quantize(Read(kDrawValue)));
            break;
        case kClose: Close(); break;
    }
    return true;
}
