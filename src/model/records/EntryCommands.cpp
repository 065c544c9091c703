#include "model/records/EntryCommands.h"

#include "engine/EngineHold.h"
#include "model/graph/SnapShotHelperCommand.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ReceiveTerminalCtrlData.h"
#include "model/snapshots/ISnapArray.h"
#include "tools/Scopes.h"

// ---- List

void ListCommand::Do() {
    const ICtrlData& list = *mpModule->mpCtrlData;
    mOld.clear();
    for (int32_t i = 0; i < list.GetEntryCount(); ++i) mOld.push_back({list.GetEntryName(i), list.GetEntryValue(i)});
    Apply(mEdit);
}

void ListCommand::Undo() {
    Apply([this](ListCtrlData& list) {
        list.SetEntryCount(static_cast<int32_t>(mOld.size()));
        for (int32_t i = 0; i < std::ssize(mOld); ++i) {
            list.SetEntryLabel(i, mOld[i].mLabel);
            list.SetEntryValue(i, mOld[i].mValue);
        }
    });
}

void ListCommand::Apply(const Edit& edit) {
    const EngineHold hold(*mpModule->mpEnsemble);
    const float heard = mpModule->mpParamX->GetCurrentOutputValue();
    edit(*static_cast<ListCtrlData*>(mpModule->mpCtrlData));
    if (mpModule->mpParamX->GetCurrentOutputValue() != heard) mpModule->SendOutputValues(kGuiContext);
    mpModule->RefreshPanelViews(kRefreshAllAndLayout);
}

// ---- Multi Text

void MultiTextCommand::Do() {
    const ICtrlData& texts = *mpModule->mpCtrlData;
    mOld.clear();
    for (int32_t i = 0; i < texts.GetEntryCount(); ++i) mOld.push_back(texts.GetEntryName(i));
    Apply(mEdit);
}

void MultiTextCommand::Undo() {
    Apply([this](TextCtrlData& texts) {
        texts.ClearStrings();
        for (const TStr& text : mOld) texts.SetString(texts.AppendString(), text);
    });
}

void MultiTextCommand::Apply(const Edit& edit) {
    const EngineHold hold(*mpModule->mpEnsemble);
    edit(*static_cast<TextCtrlData*>(mpModule->mpCtrlData));
    mpModule->RefreshPanelViews(kRefreshValue);
}

// ---- Receive

static ReceiveTerminalCtrlData& GetSendEntries(const TSModul* receive) {
    return *static_cast<ReceiveTerminalCtrlData*>(receive->mpCtrlData);
}

// Positions count from the last active entry.
static void ExchangePositions(TSModul& receive, int32_t first, int32_t second) {
    TSrcVar& parameter = *receive.mpParamX;
    const auto exchanged = [=](int32_t position) {
        return position == first ? second : position == second ? first : position;
    };
    const ChangeScope<int32_t> notLearning(receive.mpEnsemble->mEnsCom->learnMode, TEnsCom::kNotLearning);
    receive.SetControlPosition(exchanged(receive.GetValuePosition()), false, true);
    for (int32_t bank = 0; parameter.snapStorage && bank < kNumSnapBanks; ++bank) {
        float* const values = parameter.snapStorage->HasArray(bank) ? parameter.snapStorage->GetValues(bank) : nullptr;
        for (int32_t i = 0; values && i < kNumSnapSlots; ++i) {
            if (!(values[i] >= 0)) continue;  // an empty slot
            const int32_t position = parameter.ValueToPosition(values[i]);
            if (exchanged(position) != position) values[i] = parameter.PositionToValue(exchanged(position));
        }
    }
}

void ReceiveTerminalUpDownCommand::Do() {
    const EngineHold hold(*mpModule->mpEnsemble);
    ReceiveTerminalCtrlData& sends = GetSendEntries(mpModule);
    int32_t from = 0, to = 0;
    const bool bothActive = sends.GetActiveRank(mFrom, from) && sends.GetActiveRank(mTo, to);
    sends.SwapEntries(mFrom, mTo);
    if (bothActive) ExchangePositions(*mpModule, sends.CountActiveEntries() - from, sends.CountActiveEntries() - to);
    mpModule->RefreshPanelViews(kRefreshAllAndLayout);
}

namespace {

class ReceiveTerminalUseCommand : public SnapShotHelperCommand {
public:
    ReceiveTerminalUseCommand(TSModul* module, int32_t index, bool use)
        : SnapShotHelperCommand(module, ""),
          mIndex(index),
          mUse(use),
          mOldUse(GetSendEntries(module).GetEntryUse(index)) {}

    void Do() override { GetSendEntries(mpModule).SetEntryUse(mIndex, mUse); }
    void Undo() override {
        GetSendEntries(mpModule).SetEntryUse(mIndex, mOldUse);
        Restore();
    }

private:
    int32_t mIndex, mUse, mOldUse;
};

}  // namespace

void ChangeReceiveUse(TSModul& receive, int32_t index, bool use) {
    CommandManager& history = *receive.mpEnsemble->mCommandManager;
    RunGroup(history, "Change Use Send Terminal value", [&] {
        const EngineHold hold(*receive.mpEnsemble);
        history.Execute(new ReceiveTerminalUseCommand(&receive, index, use));
        TOutPort& output = *receive.mppOutPort[0];
        if (use) return output.UpdateFeedingConnections(&history);
        for (int32_t i = 0; i < output.mNumWires; ++i) output.mppDest[i]->UpdateFeedingConnections(&history);
    });
}
