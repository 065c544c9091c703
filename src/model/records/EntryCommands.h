#pragma once

#include <functional>
#include <map>
#include <vector>

#include "model/instruments/BaseCommand.h"
#include "model/records/ListCtrlData.h"
#include "model/records/TextCtrlData.h"

// Any edit of a List's entries. The List, its default and its snapshots stay with the entries that they have chosen;
// those of a removed entry get a neighbour until Undo brings it back.
class ListCommand : public BaseCommand {
public:
    using Edit = std::function<void(ListCtrlData&)>;

    ListCommand(std::string name, TSModul* module, Edit edit)
        : BaseCommand(std::move(name)), mpModule(module), mEdit(std::move(edit)) {}
    void Do() override;
    void Undo() override;

private:
    struct Choice {
        float before, after;
    };

    void Follow(const std::vector<int32_t>& newIndices, float heard);

    TSModul* mpModule;
    Edit mEdit;
    std::vector<ListCtrlData::ListEntry> mOld;
    std::vector<int32_t> mFormerIndices;  // of the entries after the edit
    std::map<int32_t, Choice> mChoices;   // what was changed last, by place
};

// The same for the texts of a Multi Text.
class MultiTextCommand : public BaseCommand {
public:
    using Edit = std::function<void(TextCtrlData&)>;

    MultiTextCommand(std::string name, TSModul* module, Edit edit)
        : BaseCommand(std::move(name)), mpModule(module), mEdit(std::move(edit)) {}
    void Do() override;
    void Undo() override;

private:
    void Apply(const Edit& edit);

    TSModul* mpModule;
    Edit mEdit;
    std::vector<TStr> mOld;
};

// Exchanges two neighbours among a Receive's Sends. It goes on hearing the same one, in its snapshots too.
class ReceiveTerminalUpDownCommand : public BaseCommand {
public:
    ReceiveTerminalUpDownCommand(TSModul* module, int32_t from, int32_t to)
        : BaseCommand(to < from ? "Move Entry Up" : "Move Entry Down"), mpModule(module), mFrom(from), mTo(to) {}
    void Do() override;
    void Undo() override { Do(); }

private:
    TSModul* mpModule;
    int32_t mFrom, mTo;
};

// Whether a Receive offers one of the Sends; one step, with the connections that follow.
void ChangeReceiveUse(TSModul& receive, int32_t index, bool use);
