/*
 * Sets a module's name and can restore it; for a constant, Undo also puts back the noted value and
 * sends it to the outputs.
 */
#include "views/base/SetLabelCmd.h"

#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"

SetLabelCmd::SetLabelCmd(TSModul* module, const TStr& label)
    : BaseCommand("Label"), mpModule(module), mOld(module->mName), mNew(label), mOldValue(module->GetRangeMin()) {}

void SetLabelCmd::Do() { mpModule->SetName(mNew); }
void SetLabelCmd::Undo() {
    mpModule->SetName(mOld);
    if (mpModule->mType != ModuleType::kConstant) return;
    mpModule->mpParamX->rangeMin = mOldValue;
    mpModule->SendOutputValues(kGuiContext);
}
