#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

// What the audio thread wants done to instruments and leaves to the next idle tick. Asking allocates nothing. All but
// IsEmpty need the document's lock.
template <class Request>
class RequestList {
public:
    bool IsEmpty() const { return mCount == 0; }

    // Dropped when an equal one waits, or there is no room.
    void Add(const Request& request) {
        for (int32_t i = 0; i < mCount; ++i)
            if (mRequests[i] == request) return;
        if (mCount < kRoom) mRequests[mCount++] = request;
    }

    std::vector<Request> Take() { return {mRequests, mRequests + mCount.exchange(0)}; }

    void Forget(const void* instrument) {
        for (const Request& request : Take())
            if (request.instrument != instrument) Add(request);
    }

private:
    static constexpr int32_t kRoom = 32;  // one event may reach every instrument of a channel

    Request mRequests[kRoom];
    std::atomic<int32_t> mCount{0};
};
