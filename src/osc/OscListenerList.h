#pragma once
#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

// Callbacks that are asked in the order in which they came, until one answers true. They run under the list's lock, so
// none runs any more when Remove has returned; they don't add or remove themselves.
template <class Argument>
class OscListenerList {
public:
    using Callback = bool (*)(void* context, const Argument&);

    void Add(Callback callback, void* context) {  // unless it is there
        std::lock_guard lock(mLock);
        if (!std::ranges::count(mListeners, std::pair(callback, context))) mListeners.emplace_back(callback, context);
    }
    void Remove(Callback callback, void* context) {
        std::lock_guard lock(mLock);
        std::erase(mListeners, std::pair(callback, context));
    }
    void Notify(const Argument& argument) {
        std::lock_guard lock(mLock);
        for (const auto& [callback, context] : mListeners)
            if (callback(context, argument)) return;
    }
    // For the audio thread: while it has this, Notify doesn't wait.
    std::unique_lock<std::recursive_mutex> TryLock() { return {mLock, std::try_to_lock}; }

private:
    std::recursive_mutex mLock;
    std::vector<std::pair<Callback, void*>> mListeners;
};
