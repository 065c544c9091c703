#include <functional>
#include <utility>

#include "dsp/events/EventHandlers.h"

// "+" and "X" on events: each input keeps its last value, and every event sends the result of all.

template <class Operation, int input>
static void Combine(EventVoice v, float x) {
    enum { kResult, kFirst };
    v[kFirst + input] = x;
    float result = v[kFirst];
    for (int k = kFirst + 1; k < v.Record()->mNumStateWords; ++k) result = Operation()(result, v[k]);
    v.Send(kResult, result);
}

template <class Operation, int... input>
static HandlerRegistration InputsFrom(int32_t id, std::integer_sequence<int, input...>) {
    return HandlerRegistration{{id + input, BothHandlers<Combine<Operation, input>>()}...};
}

static constexpr auto kInputs = std::make_integer_sequence<int, kMaxGrowingPorts>();
static const HandlerRegistration adder = InputsFrom<std::plus<float>>(500, kInputs);
static const HandlerRegistration multiplier = InputsFrom<std::multiplies<float>>(564, kInputs);
