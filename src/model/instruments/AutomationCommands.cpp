/*
 * Except for the swap, each command makes one change in both directions, with the new value for Do
 * and the old one for Undo. Old values are passed in or read by the constructor, so a command must
 * be built before the change it makes. Swapping stores no value, as doing it again reverses it.
 */
#include "model/instruments/AutomationCommands.h"

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"

ChangeAutomationIdCmd::ChangeAutomationIdCmd(TSModul* module, int32_t id, bool notifyHost)
    : BaseCommand("Change Automation Id"),
      mModule(module),
      mOldId(module->mpParamX->automationId),
      mOldSecond(module->mType == ModuleType::kXY ? module->mpParamY->automationId : -1),
      mNewId(id),
      mNotifyHost(notifyHost) {}

// An XY takes two ids in a row, so 12 gives 12 and 13; its old pair needn't have been adjacent and
// is put back from two stored values.
void ChangeAutomationIdCmd::Do() { Apply(mNewId, mNewId + 1); }
void ChangeAutomationIdCmd::Undo() { Apply(mOldId, mOldSecond); }

void ChangeAutomationIdCmd::Apply(int32_t id, int32_t second) {
    const bool hasTwo = mModule->mType == ModuleType::kXY;
    mModule->SetAutomationId(id, false);
    if (hasTwo) mModule->SetAutomationId(second, true);
    if (mNotifyHost) mModule->mpEnsemble->mApp->NotifyHostParametersChanged();
}

SetLastAutomationIdCmd::SetLastAutomationIdCmd(TSModul* module, int32_t oldId, int32_t newId)
    : BaseCommand("Set Highest Used Automation Id"), mModule(module), mOldId(oldId), mNewId(newId) {}

void SetLastAutomationIdCmd::Do() { mModule->mpInstr->mLastAutomationId = mNewId; }
void SetLastAutomationIdCmd::Undo() { mModule->mpInstr->mLastAutomationId = mOldId; }

SetMaxNumAutomationParametersCmd::SetMaxNumAutomationParametersCmd(TInstr* instrument, int32_t oldMax, int32_t newMax)
    : BaseCommand("Max Automation Parameter Id"), mInstrument(instrument), mOldMax(oldMax), mNewMax(newMax) {}

void SetMaxNumAutomationParametersCmd::Do() { mInstrument->SetMaxAutomationId(mNewMax); }
void SetMaxNumAutomationParametersCmd::Undo() { mInstrument->SetMaxAutomationId(mOldMax); }

SetBaseAutomationIdCmd::SetBaseAutomationIdCmd(TInstr* instrument, int32_t base)
    : mInstrument(instrument), mOldBase(instrument->mAutomationBase), mNewBase(base) {}

void SetBaseAutomationIdCmd::Apply(int32_t base) {
    mInstrument->SetAutomationBase(base);
    // Repacking runs in both directions, as the command stores only the base and no ids of other
    // instruments.
    mInstrument->mEnsemble->RepackAutomationIdsAfter(mInstrument, true);
}

void SwapAutomationInstrCmd::Do() { mInstrument->mEnsemble->SwapAutomationOrder(mInstrument, mOther); }
