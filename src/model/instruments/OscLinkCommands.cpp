/*
 * Switches the two kinds of OSC link that a module has, to a peer that it sends to and to an
 * address that it follows. SetLinked tells whether anything changed, so a link that was there
 * already or couldn't be made gives false.
 */
#include "model/instruments/OscLinkCommands.h"

#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"

template <>
bool OscLinkCommand<OscTarget*>::SetLinked(bool on) {
    TSrcVar* parameter = mpModule->mpParamX;
    if (!parameter || !mEnd) return false;
    return on ? OscTargetList::Of(*parameter).Add(mEnd) : parameter->oscRecord && parameter->oscRecord->Remove(mEnd);
}

template <>
bool OscLinkCommand<std::string>::SetLinked(bool on) {
    TEnsCom& connections = *mpModule->mpEnsemble->mEnsCom;
    if (!on) return connections.RemoveOscSource(mpModule, mEnd);
    // The record isn't made here; Prepare has to have done that.
    if (!mpModule->mpParamX || !connections.oscAddressMap.contains(mEnd)) return false;
    OscTargetList::Of(*mpModule->mpParamX);  // the addresses are saved with it
    return connections.AddOscSource(mpModule, mEnd);
}

// When there is no room the user is told here, once, and not while a redo holds the sound.
void ConnectOscSourceCommand::Prepare() { mpModule->mpEnsemble->mEnsCom->GetOrCreateOscEntry(1, mEnd); }

void DisconnectOscSources(TSModul* module, CommandManager* manager) {
    std::vector<OscConnection*> sources;
    module->mpEnsemble->mEnsCom->FindOscConnectionsOfModule(module, sources);
    // The records are collected first, since each command changes what the search looks at.
    for (const OscConnection* source : sources)
        RunCommand(std::make_unique<DisconnectOscSourceCommand>(module, source->GetAddress()), manager);
}
