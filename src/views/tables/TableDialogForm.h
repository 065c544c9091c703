/*
 * Holds the module by reference for the dialogs derived from it, so the module must outlive the
 * form.
 */
#pragma once

#include "model/Forward.h"
#include "views/base/DialogForm.h"

// A dialog about a module's table.
class TableDialogForm : public DialogForm {
protected:
    TableDialogForm(TSModul& module, int32_t formId, const char* title, int32_t returnButton = 0)
        : DialogForm(formId, title, returnButton), mModule(module) {}

    TSModul& mModule;
};
