#include "dsp/Floats.h"
#include "engine/AudioEngine.h"
#include "engine/routines/Routines.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"

// A slow oscillator: a skewed triangle, the rounded form of it, and a pulse. Its phase runs over [-1, 1].
namespace Lfo {
enum Input { kFrequency, kAmplitude, kWidth, kSync, kSyncPhase };
enum Word { kSine, kTriangle, kPulse, kPhase, kPulseHigh, kSynced };

static float PhaseAfterSync(float ph) {
    if (ph > 0) return ph < 2 ? ph - 1 : -1;
    return ph > -2 ? ph + 1 : -1;
}

static void Tick(EventVoice v, float) {
    const float step = Min(std::fabs(v.Input(kFrequency) * v.Rate()), 1.0f);
    const float amplitude = v.Input(kAmplitude);
    float phase = v[kPhase] + step;
    if (phase > 1) phase -= 2;

    int32_t& synced = v.Get<int32_t>(kSynced);
    if (v.Input(kSync) > 0) {
        if (!synced) phase = PhaseAfterSync(v.Input(kSyncPhase));
        synced = 1;
    } else {
        synced = 0;
    }
    v[kPhase] = phase;

    const float w = v.Input(kWidth);
    const float edge = w > 1 - step ? 1 - step : Max(w, step - 1);
    int32_t& high = v.Get<int32_t>(kPulseHigh);
    if (high && phase >= edge) {
        v[kPulse] = -amplitude;
        high = 0;
    } else if (!high && phase < edge) {
        v[kPulse] = amplitude;
        high = 1;
    }

    // The triangle's slopes meet at the turn; a turn at the very end of the period leaves one slope.
    const float turn = edge * 0.5f - 0.5f;
    const float rest = turn + 1;
    float ramp;
    if (phase >= 0)
        ramp = phase >= -turn && rest != 0 ? (phase - 1) / rest : phase / turn;
    else
        ramp = phase >= turn || rest == 0 ? phase / turn : (phase + 1) / rest;
    if (ramp != ramp) ramp = 0;
    const float triangle = amplitude * ramp;
    v.Send(kSine, triangle * (phase >= 0 ? 2 + ramp : 2 - ramp), 0);
    v.Send(kTriangle, triangle, 1);
    v.Send(kPulse, v[kPulse], 2);
}

// In step with the others.
static void JoinVoice(EventVoice v) {
    for (int word = kSine; word <= kSynced; ++word) v.Get<int32_t>(word) = *v.Record()->Word<int32_t>(word);
}
}  // namespace Lfo

// Noise that drifts, smoothed to a cutoff in Hz. All Slow Random modules of an instrument share one generator.
namespace SlowRandom {
enum Input { kFrequency, kAmplitude };
enum Word { kOut, kGain, kSmoothed };

static void Tick(EventVoice v, float) {
    uint32_t& seed = v.Record()->mpInstrument->mRandomSeed;
    const uint32_t noise = seed ^ (seed >> 6) ^ (seed >> 13);
    const float random = static_cast<float>(noise & 0xFFFF) * 3.0518e-5f - 1;
    seed = (seed >> 1) | (noise << 31);

    const float cutoff = std::fabs(v.Input(kFrequency) * v.Rate());
    const float amplitude = v.Input(kAmplitude);
    float out = 0;
    if (cutoff > 1) {
        out = amplitude * random;
    } else if (cutoff != 0) {
        float &smoothed = v[kSmoothed], &gain = v[kGain];
        smoothed += (random - smoothed) * cutoff;
        // What is slower is smaller and needs more gain. After a change of speed both glide, the larger one first.
        const float wanted = 0.07f / (cutoff + 0.0025f) + 0.93f;
        if (gain == 0) gain = wanted;
        gain += (wanted - gain) * std::min(wanted < gain ? 2 * cutoff : 0.5f * cutoff, 1.0f);
        out = amplitude * std::clamp(smoothed * gain, -1.0f, 1.0f);
    }
    v.Send(kOut, out);
}
}  // namespace SlowRandom

// Holds a trigger's value for a time in milliseconds.
namespace Hold {
enum Input { kTime };
enum Word { kValue, kElapsed };

static void Trigger(EventVoice v, float value) {
    if (!(value > 0) || v.IsEdit()) return;
    v[kElapsed] = 0;
    v.Send(kValue, value);
}

static void Tick(EventVoice v, float) {
    if (!(v[kValue] > 0)) return;
    v[kElapsed] += v.Rate();
    if (!(v[kElapsed] > v.Input(kTime) * 0.001f)) return;
    v[kElapsed] = 0;
    v.Send(kValue, 0);
}
}  // namespace Hold

// An audio signal as events, one every tick.
static void TickAudioToEvent(EventVoice v, float) { v.Send(0, v.Input(0)); }
static void LeaveAudioToEvent(EventVoice v) {
    if (v[0] != v.Input(0)) v.Send(0, v.Input(0));
}

// Follows its input in straight ramps that take a set time. Snapshots and loading set it at once.
namespace Smoother {
enum Word { kCurrent, kStep, kTarget };

static void Tick(EventVoice v, float) {
    const TSrcVar& settings = *v.Module()->mpParamX;  // minimum 0: no smoothing; maximum: time in milliseconds
    const bool jump = v.Module()->mpEnsemble->mReplayDepth > 0;
    const float input = v.Input(0);
    if (input != v[kTarget] || jump) {
        v[kTarget] = input;
        if (settings.rangeMin == 0 || jump) {
            v[kStep] = 0;
            v.Send(kCurrent, input);
        } else {
            const float step = (input - v[kCurrent]) * v.Rate() / (0.001f * settings.rangeMax);
            v[kStep] = step == step ? step : 0;
        }
    }
    if (v[kStep] == 0) return;
    float current = v[kCurrent] + v[kStep];
    if ((current - v[kTarget]) * v[kStep] > 0) {
        v[kStep] = 0;
        current = v[kTarget];
    }
    v.Send(kCurrent, current);
}

static void LeaveVoice(EventVoice v) {
    const float input = v.Input(0);
    if (v[kCurrent] != input) v.Send(kCurrent, input);
}
}  // namespace Smoother

static void SendSmoothedValue(TSModul& module, EventContext ctx) {
    // The others are on their way.
    for (int32_t voice = module.mpMem->mSettledVoices; module.mpMem->mpState && voice < module.mpMem->mNumVoices;
         ++voice)
        Smoother::Tick(EventVoice(module.mpMem, voice, ctx), 0);
}

static void SendSystemInfo(TSModul& module, EventContext ctx) {
    SendOutput(module, 0, static_cast<float>(module.mpEnsemble->mSampleRate), ctx);
    SendOutput(module, 1, static_cast<float>(module.mpEnsemble->mAudioEngine->mControlRate), ctx);
    SendOutput(module, 2, 0, ctx);
    SendOutput(module, 3, 0, ctx);
}

// Tells the control rate and the processor's load.
static void TickSystemInfo(ModuleRuntimeRecord* record, float, EventContext ctx) {
    const AudioEngine& engine = *record->mpModule->mpEnsemble->mAudioEngine;
    record->SetOutputAndSend(1, static_cast<float>(engine.mControlRate), 1, ctx);
    record->SetOutputAndSend(3, engine.mAverageLoad, 3, ctx);
}

// The taps of a Multi-Tap Delay without interpolation move at control rate, in whole samples.
static void TickMultiTap(EventVoice v, float) {
    if (v.Module()->mOptionBits & TSModul::kModeMask) return;
    const float longest = v[12];
    for (int tap = 1; tap <= 8; ++tap) {
        const float delay = v.Input(tap) * v.Rate();
        v.Get<int32_t>(12 + tap) = delay >= 0 ? TruncToInt32(Min(delay, longest)) : 0;
    }
}

static const RoutineRegistration controlRateRoutines{
    {.type = ModuleType::kLFO, .control = RunAllVoices<Lfo::Tick>, .joinVoice = Lfo::JoinVoice},
    {.type = ModuleType::kSlowRandom, .control = RunAllVoices<SlowRandom::Tick>},
    {.type = ModuleType::kMultiTapDelay, .control = RunAllVoices<TickMultiTap>},
    {.type = ModuleType::kHold, .control = RunAllVoices<Hold::Tick>},
    {.type = ModuleType::kAudioToEvent, .control = RunAllVoices<TickAudioToEvent>, .leaveVoice = LeaveAudioToEvent},
    {.type = ModuleType::kEventSmoother,
     .control = RunAllVoices<Smoother::Tick>,
     .leaveVoice = Smoother::LeaveVoice,
     .sendValues = SendSmoothedValue},
    {.type = ModuleType::kSystemInfo, .control = TickSystemInfo, .sendValues = SendSystemInfo},
};

static const HandlerRegistration handlers{{HandlerId::kHoldTrigger, VoiceHandler<Hold::Trigger>}};
