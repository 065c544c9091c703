#pragma once
#include "core/model/UndoBuffer.h"
#include "model/instruments/BaseCommand.h"

// A gesture in a core cell, which has happened when it enters the history.
class K5XCommand : public BaseCommand {
public:
    K5XCommand(TSModul* cell, ZA::SD::UndoGroup* group, const std::string& name);  // the group may be null

    void Do() override;
    void Undo() override { Apply(true); }
    void Discard() override;

private:
    void Apply(bool undo);
    void TellCell();

    TSModul* mpCellModule;
    ZA::SDI::Handle<ZA::SD::UndoGroup> mCoreUndoGroup;
    bool mDoneOnce = false;
};
