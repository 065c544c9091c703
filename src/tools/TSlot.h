#pragma once

#include "tools/TNotified.h"
#include "tools/TStr.h"

// One client's subscription to a subject.
class TSlot {
public:
    virtual ~TSlot() = default;

    virtual void Invoke() = 0;
    virtual TNotified* GetTarget() const = 0;
    virtual const TStr& GetName() const = 0;
};

// Calls a member function of the client: new Slot<Header>(this, &Header::OnInstrumentChanged).
template <class Client>
class Slot : public TSlot {
public:
    Slot(Client* client, void (Client::*call)(), TStr name = {})
        : mClient(client), mCall(call), mName(std::move(name)) {}

    void Invoke() override { (mClient->*mCall)(); }
    TNotified* GetTarget() const override { return mClient; }
    const TStr& GetName() const override { return mName; }

private:
    Client* mClient;
    void (Client::*mCall)();
    TStr mName;
};
