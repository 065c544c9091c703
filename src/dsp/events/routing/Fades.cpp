/*
 * Mixes or pans event signals by a common position. Every input event is stored in the voice's
 * words, then the outputs are computed again from those words: all channels after a new position,
 * otherwise those up to the channel of the event. The Choose functions give no handler when the
 * module works on audio.
 */
#include "dsp/events/InputFamily.h"
#include "dsp/kernels/routing/Position.h"
#include "engine/GrowingPorts.h"
#include "engine/routines/Routines.h"
#include "model/graph/TSModul.h"

// Crossfade and Stereo Pan on events: one position for up to eight channels of three words each. An event at a channel
// sends all channels up to it.

constexpr int kMostChannels = 8;
// Channel i starts at word 1 + 3 * i, behind the position.
enum Word { kPosition, kFirstChannel, kWordsPerChannel = 3 };

static bool IsSine(EventVoice v) { return (v.Module()->mOptionBits & TSModul::kModeMask) == 1; }
// The division drops the position word: 25 words give 8 channels.
static int ChannelsOf(EventVoice v) { return v.Record()->mNumStateWords / kWordsPerChannel; }

// ---- Crossfade: the output, the first and the second input

static float Crossfade(EventVoice v, float first, float second) {
    const float x = v[kPosition];
    // The straight line is not limited: a position of 1.5 goes on beyond the second input. Only
    // the sine curve holds it within 0 to 1, with 0 for what is no number.
    if (!IsSine(v)) return first + (second - first) * x;
    const float held = x >= 0 ? Min(x, 1.0f) : 0;
    return first * SineCrossfadeGain(held) + second * SineCrossfadeGain(1 - held);
}
static void SendCrossfades(EventVoice v, int channels) {
    for (int i = 0; i < channels; ++i) {
        const int out = kFirstChannel + kWordsPerChannel * i;
        v.Send(out, Crossfade(v, v[out + 1], v[out + 2]), i);
    }
}
template <int input>  // 0 is the position
struct CrossfadeIn {
    static void Handle(EventVoice v, float x) {
        // Inputs come in pairs behind the position: input 4 is channel 1, side 1, and lands in
        // word 1 + 3 + 1 + 1 = 6. For input 0 both constants go unused.
        constexpr int channel = (input - 1) / 2, side = (input - 1) % 2;
        v[input ? kFirstChannel + kWordsPerChannel * channel + 1 + side : kPosition] = x;
        SendCrossfades(v, input ? channel + 1 : ChannelsOf(v));
    }
};

// ---- Stereo Pan: left, right, and the signal

static void SendPans(EventVoice v, int channels) {
    // As in Crossfade, only the sine curve uses the held position. The linear gains are 1 and 1 in
    // the middle and 0 and 2 at the right end.
    const float x = v[kPosition], held = x >= -1 ? Min(x, 1.0f) : -1;
    const float left = IsSine(v) ? SinePanGain(1 + held) : 1 - x, right = IsSine(v) ? SinePanGain(1 - held) : x + 1;
    for (int i = 0; i < channels; ++i) {
        const int out = kFirstChannel + kWordsPerChannel * i;
        const float signal = v[out + 2];
        // The right side is stored before the left one is sent, so both words belong to the same
        // signal by then.
        v[out + 1] = signal * right;
        v.Send(out, left * signal, 2 * i);
        v.SendOnly(v[out + 1], 2 * i + 1);
    }
}
template <int input>
struct PanIn {
    static void Handle(EventVoice v, float x) {
        // Input 0 is word 0, the position; input 2 is word 6, the signal of the second channel.
        v[input * kWordsPerChannel] = x;
        SendPans(v, input ? input : ChannelsOf(v));
    }
};

// One position and two inputs for each of eight channels make 17 handlers.
static EventHandler ChooseCrossfade(const TSModul* module, int32_t id) {
    const bool isAudio = module->mAdaptState == TSModul::kAudio;
    return isAudio ? nullptr : HandlerOfInput<CrossfadeIn, 2 * kMostChannels + 1>(id - HandlerId::kCrossfadePosition);
}
static EventHandler ChoosePan(const TSModul* module, int32_t id) {
    const bool isAudio = module->mAdaptState == TSModul::kAudio;
    return isAudio ? nullptr : HandlerOfInput<PanIn, kMostChannels + 1>(id - HandlerId::kStereoPanPosition);
}

static const HandlerChoice crossfade{ModuleType::kCrossfade, ChooseCrossfade};
static const HandlerChoice stereoPan{ModuleType::kStereoPan, ChoosePan};
static const RoutineRegistration routines{{.type = ModuleType::kCrossfade, .followPorts = HearAllInputs},
                                          {.type = ModuleType::kStereoPan, .followPorts = HearAllInputs}};
