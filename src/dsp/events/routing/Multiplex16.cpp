#include "dsp/Floats.h"
#include "dsp/kernels/BoundVoices.h"

// Multiplex 16: a step sequencer whose position comes from outside. It tells step and bar, then the step's value.
static void Multiplex16Position(EventVoice v, float position) {
    enum Input { kLength, kStep1 };
    enum Word { kStep, kBar, kOut };
    const int32_t length = std::clamp(TruncToInt32(InputOr(v, kLength, 16)), 1, 16);
    const int32_t count = std::max(TruncateToInt(position), 0);
    v.Send(kStep, static_cast<float>(count % length), kStep);
    v.Send(kBar, static_cast<float>(count / length), kBar);
    v.Send(kOut, v.Input(kStep1 + count % length), kOut);
}

static const HandlerRegistration multiplexHandlers{{HandlerId::kMultiplexPosition, VoiceHandler<Multiplex16Position>}};
