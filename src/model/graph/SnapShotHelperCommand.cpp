/*
 * Carries a module's control position and snapshot values across an edit. Prepare saves the
 * position and copies the banks, Restore writes them back and Discard frees the copies. Without a
 * Prepare the saved position stays -1 and Restore does nothing.
 */
#include "model/graph/SnapShotHelperCommand.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/ISnapArray.h"

// Modules without a snapshot value and the two snap value types capture nothing, so Prepare and
// Restore pass them by.
SnapShotHelperCommand::SnapShotHelperCommand(TSModul* module, std::string name)
    : BaseCommand(std::move(name)),
      mpModule(module),
      mCaptures(module->HasSnapshotValue() && module->mType != ModuleType::kSnapValue &&
                module->mType != ModuleType::kSnapValueArray) {
    if (module->mType == ModuleType::kSwitch || module->mType == ModuleType::kReceive) mUpdateFlags |= kUpdateModules;
}

void SnapShotHelperCommand::Prepare() {
    const TSrcVar* parameter = mCaptures ? mpModule->mpParamX : nullptr;
    if (!parameter) return;
    mSavedPosition = parameter->ValueToPosition(parameter->value);
    ISnapArray* storage = parameter->snapStorage;
    for (int32_t bank = 0; storage && bank < kNumSnapBanks; ++bank) {
        const float* values = storage->HasArray(bank) ? storage->GetValues(bank) : nullptr;
        // A bank without values gets no copy, and Restore later skips it.
        if (!values) continue;
        mBankCopies[bank] = std::make_unique<Slots>();
        std::copy_n(values, kNumSnapSlots, mBankCopies[bank]->begin());
    }
}

void SnapShotHelperCommand::Restore() {
    const TSrcVar* parameter = mCaptures ? mpModule->mpParamX : nullptr;
    if (!parameter || mSavedPosition < 0) return;
    mpModule->SetControlPosition(mSavedPosition, false, true);
    ISnapArray* storage = parameter->snapStorage;
    for (int32_t bank = 0; storage && bank < kNumSnapBanks; ++bank) {
        float* values = mBankCopies[bank] && storage->HasArray(bank) ? storage->GetValues(bank) : nullptr;
        // Only slots that held a value are written back: a saved 0.5, -1 over a present 0.2, 0.7
        // gives 0.5, 0.7.
        for (int32_t slot = 0; values && slot < kNumSnapSlots; ++slot)
            if (const float old = (*mBankCopies[bank])[slot]; old >= 0) values[slot] = old;  // others are newer
    }
}

void SnapShotHelperCommand::Discard() {
    for (auto& copy : mBankCopies) copy.reset();
}
