/*
 * Marks the module's ensemble as changed; mpEnsemble must be set.
 */
#include "views/tables/TableDialogForm.h"

#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

void TableDialogForm::MarkDocumentChanged() { mModule.mpEnsemble->MarkChanged(); }
