#pragma once

#include "model/instruments/BaseCommand.h"

// Shows a module in the views of its structure that are open.
class ShowInVisibleViewsCommand : public BaseCommand {
public:
    explicit ShowInVisibleViewsCommand(TSModul* module) : BaseCommand(""), mpModule(module) {}
    void Do() override { Show(); }
    void Undo() override { Hide(); }

protected:
    void Show();
    void Hide();

private:
    TSModul* mpModule;
};

class RemoveFromVisibleViewsCommand : public ShowInVisibleViewsCommand {
public:
    using ShowInVisibleViewsCommand::ShowInVisibleViewsCommand;
    void Do() override { Hide(); }
    void Undo() override { Show(); }
};
