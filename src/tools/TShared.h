#pragma once

#include <memory>
#include <vector>

#include "tools/TSlot.h"

// A named subject that tells its clients, in the order they came, when its data change. It owns their slots.
// Clients may leave, and come, while they are being told.
class TShared {
public:
    explicit TShared(TStr name = {}) : mName(std::move(name)) {}
    virtual ~TShared() = default;
    TShared(const TShared&) = delete;
    TShared& operator=(const TShared&) = delete;

    const TStr& GetName() const { return mName; }

    // With notify the new slot is invoked before the call returns.
    void AddClient(std::unique_ptr<TSlot> slot, bool notify);
    void AddClientSilently(std::unique_ptr<TSlot> slot) { AddClient(std::move(slot), false); }
    void RemoveClient(const TNotified* client);
    void ClearClients() { mClients.clear(); }

    virtual void NotifyClient(TSlot* slot);
    // A null client tells everybody.
    void NotifyAllExcept(const TNotified* client);
    TSlot* FindSlot(const TNotified* client) const;

protected:
    TSlot* GetCurrentSlot() const { return mCurrentSlot; }

private:
    TStr mName;
    std::vector<std::shared_ptr<TSlot>> mClients;  // shared with a notification that is under way
    TSlot* mCurrentSlot = nullptr;
};
