#pragma once

#include <array>
#include <utility>

#include "dsp/events/EventHandlers.h"

// Inputs that come in any number share one handler, a class with the input's index built in:
//
//     template <int input> struct MergeIn { static void Handle (EventVoice v, float x); };
template <template <int> class Handler, int count>
EventHandler HandlerOfInput(int32_t input) {
    static constexpr auto kHandlers = []<int... k>(std::integer_sequence<int, k...>) {
        return std::array<EventHandler, count>{VoiceHandler<Handler<k>::Handle>...};
    }
    (std::make_integer_sequence<int, count>());
    return input >= 0 && input < count ? kHandlers[input] : nullptr;
}

// Announces them for the ids from the first one on.
template <template <int> class Handler, int count>
void RegisterInputs(int32_t firstId) {
    for (int32_t i = 0; i < count; ++i) HandlerRegistration{{firstId + i, HandlerOfInput<Handler, count>(i)}};
}
