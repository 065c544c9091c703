#include "views/base/SetLabelCmd.h"

#include "model/graph/TSModul.h"

SetLabelCmd::SetLabelCmd(TSModul* module, const TStr& label)
    : BaseCommand("Label"), mpModule(module), mOld(module->mName), mNew(label) {}

void SetLabelCmd::Do() { mpModule->SetName(mNew); }
void SetLabelCmd::Undo() { mpModule->SetName(mOld); }
