/*
 * Handlers for events that reach modules with many inputs, registered when the program starts. The
 * sum and product handlers store the new value in the state words, combine the words of all inputs
 * and send the result on. The mixer handlers send nothing: they turn levels and pans into gains
 * kept in the state.
 */
#include <functional>

#include "dsp/events/InputFamily.h"
#include "dsp/tables/DspTables.h"
#include "engine/GrowingPorts.h"
#include "engine/routines/Routines.h"

// Modules that join any number of signals: "+", "X", and the levels of mixers.

// Each input keeps its last value, and every event sends the result of all.
template <class Operation>
struct Combined {
    enum { kResult, kFirst };

    template <int input>
    struct In {
        static void Handle(EventVoice v, float x) {
            v[kFirst + input] = x;
            float result = v[kFirst];
            // The number of state words sets how many inputs count, so the inputs' words must come
            // last. With 2, 3 and 4 stored, "+" sends 9 and "X" 24.
            for (int k = kFirst + 1; k < v.Record()->mNumStateWords; ++k) result = Operation()(result, v[k]);
            v.Send(kResult, result);
        }
    };
};

template <int channel>
struct MixerLevel {
    static void Handle(EventVoice v, float decibels) { v[channel] = DecibelsToGain(decibels); }
};

// Each channel has the gain to both sides, and the pan and level that they come from.
template <int channel>
struct StereoMixerChannel {
    // Channel 0 has words 2 to 5, channel 1 words 6 to 9.
    enum { kLeft = 2 + 4 * channel, kRight, kPan, kLevel };

    static void SetLevel(EventVoice v, float decibels) {
        v[kLevel] = DecibelsToGain(decibels);
        Update(v);
    }
    static void SetPan(EventVoice v, float pan) {
        v[kPan] = pan;
        Update(v);
    }
    // Must follow each change of pan or level. Pan 0 gives both sides the level itself; pan -1
    // gives the left twice the level and the right 0.
    static void Update(EventVoice v) {
        v[kLeft] = (1 - v[kPan]) * v[kLevel];
        v[kRight] = (1 + v[kPan]) * v[kLevel];
    }
};
template <int channel>
struct StereoMixerLevel {
    static constexpr auto Handle = StereoMixerChannel<channel>::SetLevel;
};
template <int channel>
struct StereoMixerPan {
    static constexpr auto Handle = StereoMixerChannel<channel>::SetPan;
};

static const RoutineRegistration routines{{.type = ModuleType::kAdd, .followPorts = HearAllInputs},
                                          {.type = ModuleType::kMultiply, .followPorts = HearAllInputs},
                                          {.type = ModuleType::kMixer, .followPorts = HearAllInputs},
                                          {.type = ModuleType::kStereoMixer, .followPorts = HearAllInputs}};

static const bool registered = [] {
    // The input is a template argument, so handlers must exist beforehand for as many inputs as a
    // module can grow.
    RegisterInputs<Combined<std::plus<float>>::In, kMaxGrowingPorts>(HandlerId::kFirstAddIn);
    RegisterInputs<Combined<std::multiplies<float>>::In, kMaxGrowingPorts>(HandlerId::kFirstMultiplyIn);
    RegisterInputs<MixerLevel, kMaxGrowingPorts / 2>(HandlerId::kFirstMixerLevel);
    RegisterInputs<StereoMixerLevel, kMaxGrowingPorts / 3>(HandlerId::kFirstStereoMixerLevel);
    RegisterInputs<StereoMixerPan, kMaxGrowingPorts / 3>(HandlerId::kFirstStereoMixerPan);
    return true;
}();
