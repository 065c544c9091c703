#pragma once

#include "views/tables/TableDialogForm.h"

// Adds to, scales and rotates the selected cells of a module's table, and sets the value that colour fields are drawn
// with.
class TableProcessingForm : public TableDialogForm {
public:
    enum ControlId : int32_t {
        kUnlinked = 3,
        kAddValue = 22,
        kStartFactor = 24,
        kEndFactor = 25,
        kAdd = 26,
        kScale = 27,
        kRotateX = 30,
        kRotateY = 32,
        kRotate = 34,
        kDrawValue = 35,
        kClose = 37,
    };

    explicit TableProcessingForm(TSModul& module);  // that has a table
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

private:
    float Read(ControlId field) const { return GetField(field).GetValue().AsFloat(); }
    void Show(ControlId field, float value) { GetField(field).SetValue(ZA::PVX::ControlValue::FromFloat(value)); }
    void Process(int32_t button);
};
