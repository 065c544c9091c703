#pragma once

#include <optional>
#include <vector>

#include "model/graph/SnapShotHelperCommand.h"
#include "tools/TPoint.h"
#include "tools/TStr.h"

// For a module that was just inserted: a Send is offered to the instrument's Receives, a Receive gets all its Sends.
void ConnectSendsAndReceives(TSModul* module);

// Offers a Send in the list of a Receive.
class EnQueueSendTerminalCommand : public SnapShotHelperCommand {
public:
    EnQueueSendTerminalCommand(TSModul* receive, TSModul* send, int32_t index, int32_t use);
    void Do() override { Add(); }
    void Undo() override { Remove(); }

protected:
    void Add();
    void Remove();

    TSModul* mpSend;
    int32_t mEntryIndex;  // -1: none
    int32_t mEntryUse;
};

class DeQueueSendTerminalCommand : public EnQueueSendTerminalCommand {
public:
    DeQueueSendTerminalCommand(TSModul* receive, TSModul* send);
    void Do() override;
    void Undo() override;
};

// Renames a Send, and its entry in every Receive of its instrument.
class RenameSendTerminalLabelCommand : public BaseCommand {
public:
    RenameSendTerminalLabelCommand(TSModul* send, const TStr& label);
    void Do() override { Rename(mOldLabel, mNewLabel); }
    void Undo() override { Rename(mNewLabel, mOldLabel); }

private:
    void Rename(const TStr& from, const TStr& to);

    TStr mOldLabel, mNewLabel;
    TSModul* mpSend;
    std::vector<TSModul*> mReceives;
};

class AutomaticLayoutCommand : public BaseCommand {
public:
    AutomaticLayoutCommand(TEnsemble* ensemble, bool on);
    void Do() override { Set(mOn); }
    void Undo() override { Set(!mOn); }

private:
    void Set(bool on);

    TEnsemble* mpEnsemble;
    bool mOn;
    std::optional<TPoint> mScroll;  // of the panel, when it had the other layout
};

// Makes an instrument the one whose snapshots the ensemble shows and the host sees.
class SnapMasterCommand : public BaseCommand {
public:
    explicit SnapMasterCommand(TInstr* instrument);
    void Do() override { Set(mpInstrument); }
    void Undo() override { Set(mpPrevious); }

private:
    void Set(TInstr* instrument);

    TInstr* mpInstrument;
    TInstr* mpPrevious;
    DocumentHost* mpApp;
};
