/*
 * Computes logic gates on events. Each input event is stored and the operation is worked out anew
 * from both stored words, then SendResult sends it and its opposite.
 */
#include <functional>

#include "dsp/events/EventHandlers.h"

// AND, OR, EXOR and NOT. What is above 0 is true. The opposite goes to the second output.

enum { kResult, kOpposite, kFirst, kSecond };

// The opposite is stored before the first Send, so both words agree when the result goes out.
static void SendResult(EventVoice v, bool result) {
    v[kOpposite] = result ? 0 : 1;
    v.Send(kResult, result ? 1 : 0, 0);
    v.SendOnly(v[kOpposite], 1);
}

// Comparing with 0 first makes not_equal_to an EXOR: 3 and 5 are both true and give 0.
template <class Operation, int input>
static void Combine(EventVoice v, float x) {
    v[kFirst + input] = x;
    SendResult(v, Operation()(v[kFirst] > 0, v[kSecond] > 0));
}
// What is no number counts as false, so it gives 1.
static void Not(EventVoice v, float x) { SendResult(v, !(x > 0)); }

static const HandlerRegistration handlers{
    {HandlerId::kAndA, VoiceHandler<Combine<std::logical_and<>, 0>>},
    {HandlerId::kAndB, VoiceHandler<Combine<std::logical_and<>, 1>>},
    {HandlerId::kOrA, VoiceHandler<Combine<std::logical_or<>, 0>>},
    {HandlerId::kOrB, VoiceHandler<Combine<std::logical_or<>, 1>>},
    {HandlerId::kExorA, VoiceHandler<Combine<std::not_equal_to<>, 0>>},
    {HandlerId::kExorB, VoiceHandler<Combine<std::not_equal_to<>, 1>>},
    {HandlerId::kNot, VoiceHandler<Not>},
};
