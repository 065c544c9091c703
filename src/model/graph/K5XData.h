#pragma once

#include <memory>

#include "core/compiler/CompileQueue.h"
#include "core/model/Handles.h"
#include "gp/CriticalSection.h"
#include "model/Forward.h"

class K5XUndoManager;

// Ties a core cell to its instrument: the ports follow the pins, and compiled code finds its way into the engine.
// A block arrives with its gesture or on a tick, becomes pending when a module update reaches the cell, and current
// when that update is taken over. Until then the old block plays on, with the old record.
class K5XData : public ZA::SDI::Subscriber {
public:
    explicit K5XData(TSModul* module);
    ~K5XData() override;
    static ZA::SEC::CodeTargetConfig ConfigureCodeTarget();

    // One of the two follows the constructor. Reading and writing throw std::logic_error.
    void CreateEmpty();
    void ReadCoreStructure(TInOut& stream);
    void WriteCoreStructure(TInOut& stream);
    void AdoptReadPorts();  // throws when they aren't those of the pins
    void RefreshPortLabels();
    ZA::SDI::PropertySet GetProperties() const { return mInstrument.GetRootStructure().GetOwnerProperties(); }
    void ExpectCode();  // at the end of the step of the history that has just edited the structure

    // Any thread
    void TakeArrivedCode();
    void InstallPendingCode();
    bool IsWaiting() const;                             // for code that fits the structure to be installed
    const ZA::SEC::CompiledCodeBlock* GetCode() const;  // for a new record; null: silent and deaf
    EventHandler GetEventHandler(int32_t input, const ZA::SEC::CompiledCodeBlock* code) const;

    // While the ensemble starts: the cell starts, or learns what has changed, and an event cell tells its values.
    void CallEndInit(EventContext ctx);
    void ResendOutputs(EventContext ctx);

    bool Notify(const ZA::SDI::AnyHandle& sender, int32_t cookie, int32_t id, const ZA::SDI::Message& data) override;

    TSModul* const mpModule;
    ZA::SDI::Instrument mInstrument;
    std::unique_ptr<K5XUndoManager> mpUndoManager;

private:
    static int32_t OnEventOutput(ModuleRuntimeRecord* record, const ZA::SEC::OutputEvent* events, int32_t count,
                                 int32_t voice, EventContext ctx);
    void CreateInstrument();
    void CompleteSetup();
    void TakeResult(ZA::SEC::CompileResult& result);

    bool FollowPins(int32_t id, int32_t pinId);
    void AwaitNewCode();
    CommandManager* GetRecorder() const;
    bool HasPortForEveryPin() const;
    void AddPort(ZA::SD::PinRole side, int32_t index);
    void RemovePort(ZA::SD::PinRole side, int32_t index);
    void MovePort(ZA::SD::PinRole side, int32_t from, int32_t to);
    void AdaptInputKinds();

    ZA::SDI::Subscription mSubscription;
    int32_t mMovingPort = -1;  // between the message that a pin is going or moving and the one that it has

    mutable ZA::GP::CriticalSection mLock;  // for these four; nobody keeps it for more than a few assignments
    ZA::SEC::CodeHolder mpArrivedCode, mpPendingCode, mpCurrentCode;
    bool mWaiting = false;
};
