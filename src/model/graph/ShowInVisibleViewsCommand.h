#pragma once

#include "model/graph/ModulMoveCommand.h"

// Shows a module in the views of its structure that are open; with positions it also keeps everything else in place
// when the view grows to the left or upwards.
class ShowInVisibleViewsCommand : public BaseCommand {
public:
    ShowInVisibleViewsCommand(TSModul* module, bool withPositions, bool show);
    void Do() override { Show(); }
    void Undo() override { Hide(); }
    void Prepare() override;

protected:
    void Show();
    void Hide();

private:
    void ApplyMoves(bool useOldPositions);

    ModulMoveCommand mMoves[3];  // panel A, panel B, structure
    TSModul* mpModule;
    bool mWithPositions;
    bool mWasVisible[2] = {};
    bool mShow;  // the visibility that Show establishes
};

class RemoveFromVisibleViewsCommand : public ShowInVisibleViewsCommand {
public:
    RemoveFromVisibleViewsCommand(TSModul* module, bool withPositions)
        : ShowInVisibleViewsCommand(module, withPositions, false) {}
    void Do() override { Hide(); }
    void Undo() override { Show(); }
};
