/*
 * Lets threads wait for a flag that is guarded by a mutex and a condition variable in shared
 * state. A Set without a waiter is remembered, and before Create both Set and Wait do nothing.
 */
#include "gp/Event.h"

namespace ZA::GP {

bool Event::Create(bool manualReset) {
    mpState = std::make_shared<State>();
    mpState->manualReset = manualReset;
    return true;
}

void Event::Wait() {
    const std::shared_ptr<State> state = mpState;  // who is woken may find the event closed
    if (!state) return;
    std::unique_lock guard(state->lock);
    state->changed.wait(guard, [&] { return state->signalled; });
    // Cleared under the lock, so one Set lets one waiter pass; two Sets before a Wait count as
    // one.
    if (!state->manualReset) state->signalled = false;
}

void Event::Set() {
    if (!mpState) return;
    const std::lock_guard guard(mpState->lock);
    mpState->signalled = true;
    if (mpState->manualReset) {
        mpState->changed.notify_all();
    } else {
        mpState->changed.notify_one();
    }
}

void Event::Reset() {
    if (!mpState) return;
    const std::lock_guard guard(mpState->lock);
    mpState->signalled = false;
}

void Event::Close() { mpState.reset(); }

}  // namespace ZA::GP
