#pragma once

#include "model/instruments/BaseCommand.h"

// A step in which controls or boxes were moved: the history itself keeps the places (DocumentPlaces).
class ModulMoveCommand : public BaseCommand {
public:
    ModulMoveCommand() : BaseCommand("Move Module") {}
    void Do() override {}
    void Undo() override {}
};
