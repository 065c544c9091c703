#pragma once

#include "model/instruments/BaseCommand.h"

// Makes or breaks a link of a module's first parameter with a peer that it sends to (End is OscTarget*) or an address
// that it follows (std::string). Undo reverts only what Do has changed.
template <class End>
class OscLinkCommand : public BaseCommand {
public:
    void Do() override { mChanged = SetLinked(mConnects); }
    void Undo() override {
        if (mChanged) SetLinked(!mConnects);
    }

protected:
    OscLinkCommand(const char* name, TSModul* module, End end, bool connects)
        : BaseCommand(name), mpModule(module), mEnd(std::move(end)), mConnects(connects) {}

    TSModul* mpModule;
    End mEnd;

private:
    bool SetLinked(bool on);

    bool mConnects, mChanged = false;
};
template <>
bool OscLinkCommand<OscTarget*>::SetLinked(bool on);
template <>
bool OscLinkCommand<std::string>::SetLinked(bool on);

class ConnectOscTargetCommand : public OscLinkCommand<OscTarget*> {
public:
    ConnectOscTargetCommand(TSModul* module, OscTarget* target)
        : OscLinkCommand("Connect to OSC Target", module, target, true) {}
};

class DisconnectOscTargetCommand : public OscLinkCommand<OscTarget*> {
public:
    DisconnectOscTargetCommand(TSModul* module, OscTarget* target)
        : OscLinkCommand("Disconnect OSC Target", module, target, false) {}
};

class ConnectOscSourceCommand : public OscLinkCommand<std::string> {
public:
    ConnectOscSourceCommand(TSModul* module, std::string address)
        : OscLinkCommand("Connect to OSC Source", module, std::move(address), true) {}
    void Prepare() override;
};

class DisconnectOscSourceCommand : public OscLinkCommand<std::string> {
public:
    DisconnectOscSourceCommand(TSModul* module, std::string address)
        : OscLinkCommand("Disconnect OSC Source", module, std::move(address), false) {}
};

// For a module that is deleted. Without a manager it can't be undone.
void DisconnectOscSources(TSModul* module, CommandManager* manager);
