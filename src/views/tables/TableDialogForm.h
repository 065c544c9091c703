#pragma once

#include "model/Forward.h"
#include "views/base/DialogForm.h"

// A dialog about a module's table.
class TableDialogForm : public DialogForm {
protected:
    TableDialogForm(TSModul& module, int32_t formId, const char* title) : DialogForm(formId, title), mModule(module) {}

    TSModul& mModule;
};
