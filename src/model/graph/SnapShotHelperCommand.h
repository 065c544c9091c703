#pragma once

#include <array>
#include <memory>

#include "model/instruments/BaseCommand.h"

// An edit that shifts the positions a module's value and snapshots refer to. It keeps both, to give them back.
class SnapShotHelperCommand : public BaseCommand {
public:
    SnapShotHelperCommand(TSModul* module, std::string name);
    void Do() override { Restore(); }
    void Undo() override {}
    void Prepare() override;
    void Discard() override;

protected:
    void Restore();

    TSModul* mpModule;

private:
    using Slots = std::array<float, kNumSnapSlots>;

    int32_t mSavedPosition = -1;
    std::unique_ptr<Slots> mBankCopies[kNumSnapBanks];
    bool mCaptures;
};
