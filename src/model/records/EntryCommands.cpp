/*
 * Commands that change the entries of a List, a Multi Text or a Receive and can take that back. A
 * value that chooses an entry is really a position counted from the end, so changing the entries
 * would make it mean another one. ListCommand and ReceiveTerminalUpDownCommand therefore rewrite
 * the control's value and its snapshots right after the entries, while an EngineHold is in place.
 */
#include "model/records/EntryCommands.h"

#include <algorithm>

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
    const EngineHold hold(*mpModule->mpEnsemble);
    ListCtrlData& list = *static_cast<ListCtrlData*>(mpModule->mpCtrlData);
    // Read before the edit, so that Follow can tell whether the output has changed.
    const float heard = mpModule->mpParamX->GetCurrentOutputValue();
    mOld = list.GetEntries();
    list.NumberEntries();
    mEdit(list);
    mFormerIndices.clear();
    // Maps old indices to new ones, with -1 for removed entries, while mFormerIndices maps the
    // other way for Undo. Removing B from A, B, C gives 0, -1, 1 here and 0, 2 there.
    std::vector<int32_t> newIndices(mOld.size(), -1);
    for (const ListCtrlData::ListEntry& entry : list.GetEntries()) {
        if (entry.mFormerIndex >= 0) newIndices[entry.mFormerIndex] = static_cast<int32_t>(mFormerIndices.size());
        mFormerIndices.push_back(entry.mFormerIndex);
    }
    // Forgotten, so that redo works out each choice anew from the indices.
    mChoices.clear();
    Follow(newIndices, heard);
}

void ListCommand::Undo() {
    const EngineHold hold(*mpModule->mpEnsemble);
    const float heard = mpModule->mpParamX->GetCurrentOutputValue();
    // The entries must be back before Follow, which takes the new count from the parameter.
    static_cast<ListCtrlData*>(mpModule->mpCtrlData)->SetEntries(mOld);
    Follow(mFormerIndices, heard);
}

// Everything that chooses an entry: the List itself, its default and its snapshots, each with a number of its own.
template <class Operation>
static void ForEachChoice(TSrcVar& parameter, const Operation& operation) {
    operation(-1, parameter.value);
    operation(-2, parameter.defaultValue);
    for (int32_t bank = 0; parameter.snapStorage && bank < kNumSnapBanks; ++bank) {
        float* const values = parameter.snapStorage->GetValues(bank);
        for (int32_t slot = 0; values && slot < kNumSnapSlots; ++slot)
            if (values[slot] >= 0) operation(bank * 256 + slot, values[slot]);
    }
}

// Values count the entries from the last one; 0 is none.
void ListCommand::Follow(const std::vector<int32_t>& newIndices, float heard) {
    TSrcVar& parameter = *mpModule->mpParamX;
    const auto oldCount = static_cast<int32_t>(newIndices.size());
    const int32_t newCount = parameter.GetEntryCount();
    std::map<int32_t, Choice> choices;
    ForEachChoice(parameter, [&](int32_t place, float& value) {
        const float before = value;
        const auto last = mChoices.find(place);
        // A value still as the last run left it gets back exactly what it had. This is how Undo
        // returns to a removed entry, which the indices alone couldn't tell.
        if (last != mChoices.end() && last->second.after == value) {
            value = last->second.before;
        } else if (const int32_t position = static_cast<int32_t>(value * oldCount + 0.5f); position > 0) {
            // A removed entry passes its choice to the next one that is left, or to the last of
            // all. With B chosen among A, B, C, the value 2/3 gives position 2 and index 1;
            // without B the search stops at C, whose new index 1 of 2 entries makes position 1.
            int32_t index = std::max(oldCount - position, 0);
            while (index < oldCount && newIndices[index] < 0) ++index;
            value = parameter.PositionToValue(newCount - (index < oldCount ? newIndices[index] : newCount - 1));
        }
        choices[place] = {before, value};
    });
    mChoices = std::move(choices);
    if (parameter.GetCurrentOutputValue() != heard) mpModule->SendOutputValues(kGuiContext);
    mpModule->RefreshPanelViews(kRefreshAllAndLayout);
}

// ---- Multi Text

void MultiTextCommand::Do() {
    const ICtrlData& texts = *mpModule->mpCtrlData;
    // Redo comes here again, so the texts of the first run must go.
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
    // Holds for the rest of the method, so that the position below isn't set in learn mode.
    const ChangeScope<int32_t> notLearning(receive.mpEnsemble->mEnsCom->learnMode, TEnsCom::kNotLearning);
    receive.SetControlPosition(exchanged(receive.GetValuePosition()), false, true);
    for (int32_t bank = 0; parameter.snapStorage && bank < kNumSnapBanks; ++bank) {
        float* const values = parameter.snapStorage->HasArray(bank) ? parameter.snapStorage->GetValues(bank) : nullptr;
        for (int32_t i = 0; values && i < kNumSnapSlots; ++i) {
            if (!(values[i] >= 0)) continue;  // an empty slot
            const int32_t position = parameter.ValueToPosition(values[i]);
            // Only the two positions are rewritten; other snapshots keep their exact value.
            if (exchanged(position) != position) values[i] = parameter.PositionToValue(exchanged(position));
        }
    }
}

void ReceiveTerminalUpDownCommand::Do() {
    const EngineHold hold(*mpModule->mpEnsemble);
    ReceiveTerminalCtrlData& sends = GetSendEntries(mpModule);
    int32_t from = 0, to = 0;
    // The ranks are taken before the swap. If either entry is inactive, the order of the active
    // ones stays the same and no position changes. With 4 active entries, ranks 1 and 2 exchange
    // positions 3 and 2. Doing this twice restores everything, so Undo is the same as Do.
    const bool bothActive = sends.GetActiveRank(mFrom, from) && sends.GetActiveRank(mTo, to);
    sends.SwapEntries(mFrom, mTo);
    if (bothActive) ExchangePositions(*mpModule, sends.CountActiveEntries() - from, sends.CountActiveEntries() - to);
    mpModule->RefreshPanelViews(kRefreshAllAndLayout);
}

namespace {

class ReceiveTerminalUseCommand : public SnapShotHelperCommand {
public:
    // The old use is read here, so the command must be created before the use changes.
    ReceiveTerminalUseCommand(TSModul* module, int32_t index, bool use)
        : SnapShotHelperCommand(module, ""),
          mIndex(index),
          mUse(use),
          mOldUse(GetSendEntries(module).GetEntryUse(index)) {}

    void Do() override { GetSendEntries(mpModule).SetEntryUse(mIndex, mUse); }
    // Restore runs once the entry has its old use again.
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
        // The use changes first, then the connections. These get the history too, so that their
        // changes belong to the same group.
        history.Execute(new ReceiveTerminalUseCommand(&receive, index, use));
        TOutPort& output = *receive.mppOutPort[0];
        if (use) return output.UpdateFeedingConnections(&history);
        for (int32_t i = 0; i < output.mNumWires; ++i) output.mppDest[i]->UpdateFeedingConnections(&history);
    });
}
