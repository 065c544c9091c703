#pragma once

#include <vector>

#include "model/instruments/BaseCommand.h"
#include "tools/TPoint.h"

// Moves controls on panels and boxes in structures. A drag has happened when it is recorded: the history gets a
// ModulMoveRedoCommand, which redoes it, and then this, which undoes it.
class ModulMoveCommand : public BaseCommand {
public:
    enum ViewKind : int32_t { kPanelView = 0, kStructureBox = 2 };

    ModulMoveCommand() : BaseCommand("Move Module") {}
    void Do() override {}
    void Undo() override { Apply(true); }

    void AddModule(TSModul* module, ViewKind kind, int32_t panel, const TPoint& oldPosition);  // panel 0: the structure
    void SetNewPosition(TSModul* module, const TPoint& position);
    void AddOffset(int32_t x, int32_t y);  // the contents of the view were shifted meanwhile
    void Apply(bool useOldPositions);
    const TPoint& GetOffset() const { return mOffset; }

    struct Entry {
        TSModul* mpModule;
        TPoint mOld, mNew;
        ViewKind mKind;
        int32_t mPanel;
        bool mNewIsSet;
    };
    const std::vector<Entry>& GetEntries() const { return mEntries; }

protected:
    std::vector<Entry> mEntries;
    TPoint mOffset;
};

class ModulMoveRedoCommand : public ModulMoveCommand {
public:
    explicit ModulMoveRedoCommand(const ModulMoveCommand& move);
    void Do() override { Apply(false); }
    void Undo() override {}
};
