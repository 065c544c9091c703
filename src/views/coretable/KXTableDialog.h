#pragma once

#include "core/model/Handles.h"
#include "pvx/forms/Dialog.h"

// Edits a copy of a core module's table: its type, size and values. "OK" and "Apply !" write it back, as one step each.
class KXTableDialog : public ZA::PVX::Dialog {
public:
    KXTableDialog();

    // Once; returns when the dialog is closed. The history may be null.
    void Run(ZA::UIA::WindowBase* owner, const ZA::SDI::Property& property, ZA::SDE::UndoManager* history);
};
