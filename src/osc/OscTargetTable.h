#pragma once
#include <atomic>
#include <future>
#include <list>
#include <string>
#include <vector>

#include "osc/OscListenerList.h"
#include "osc/OscNetAddress.h"

// Where a peer is, as the user has named it: "localhost" has another address tomorrow.
struct OscPlace {
    std::string host;
    int32_t port = 0;

    bool IsKnown() const { return !host.empty() || port != 0; }
};

// A peer. It lives as long as its table, so links keep pointers to it. Any thread may ask it.
class OscTarget {
public:
    explicit OscTarget(std::string identifier) : mIdentifier(std::move(identifier)) {}

    const std::string& GetIdentifier() const { return mIdentifier; }
    bool IsActive() const { return mActive; }              // false when the user has deleted it
    OscNetAddress GetAddress() const { return mAddress; }  // not usable until it is known
    OscPlace GetPlace() const;                             // GUI thread only

private:
    friend class OscTargetTable;
    const std::string mIdentifier;
    OscPlace mEntered;  // unless it was found elsewhere since
    std::atomic<bool> mActive{false};
    std::atomic<OscNetAddress> mAddress;
    std::atomic<OscTarget*> mpNext{nullptr};
    std::future<OscNetAddress> mLookUp;  // of its host's name, while that goes on
};

// The peers by identifier. The GUI thread changes it; it only grows at its end, so others walk it without a lock.
class OscTargetTable {
public:
    // With address and port it fits a setting of 255 characters.
    static constexpr size_t kMaxIdentifier = 233;
    static std::string CleanIdentifier(std::string_view text);  // cut, and "_" for the "|" that settings use

    OscTarget* Set(std::string_view identifier, const OscNetAddress& address);
    // A name is looked up in the background; the target has no address until FinishLookUps finds it done.
    void SetHost(std::string_view identifier, const std::string& host, int32_t port);
    void FinishLookUps();
    void Deactivate(std::string_view identifier);

    OscTarget* Find(std::string_view identifier) const;  // an active one
    std::vector<OscTarget*> CollectActive() const;
    size_t CountRecords() const { return mRecords.size(); }

    template <class Visit>
    void ForEachActive(Visit visit) const {  // any thread
        for (OscTarget* target = mpFirst; target; target = target->mpNext)
            if (target->IsActive()) visit(target);
    }

    OscListenerList<OscTargetTable> mChangeListeners;  // told of every Set

private:
    OscTarget* FindRecord(const std::string& identifier) const;

    std::list<OscTarget> mRecords;
    std::atomic<OscTarget*> mpFirst{nullptr};
};
