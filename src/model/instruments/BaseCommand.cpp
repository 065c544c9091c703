/*
 * Names a command and builds its two error texts from that same name.
 */
#include "model/instruments/BaseCommand.h"

BaseCommand::BaseCommand(std::string name, uint32_t updateFlags) : mUpdateFlags(updateFlags) {
    BaseCommand::SetName(name);
}

void BaseCommand::SetName(const std::string& name) {
    mName = name;
    mDoErrorText = "Could not do : " + name;
    mUndoErrorText = "Could not undo : " + name;
}
