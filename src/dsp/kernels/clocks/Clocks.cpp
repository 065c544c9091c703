/*
 * Ties the event senders of ClockOsc.h to their module types through three static tables: kernels
 * that run for each sample, handlers that answer events, and routines for occasions such as a
 * voice that joins. A type may need entries in several of them: the timer counts in its kernel,
 * sends from its handler and converts its count in a routine.
 */
#include "dsp/kernels/clocks/ClockOsc.h"
#include "engine/routines/Routines.h"
#include "model/graph/TSModul.h"

// With a rate per second, Start only sets the row up and Render sends its steps. Otherwise
// RunAtOnce sends the whole row inside the event, and no kernel is needed.
static KernelSet ChooseIteration(const TSModul* module) {
    return module->IsPerSecondOn() ? MonoAndPolyKernels<Iteration>() : KernelSet{};
}

// The step count also sets the inputs: 6 steps after clock, reset and gate level make 9.
static const KernelRegistration kernels{
    {ModuleType::kClockOsc, MonoAndPolyKernels<ClockOsc>()},
    {ModuleType::kSequencer6, MonoAndPolyKernels<StepSequencer<6>>(), VoiceStatesOf<SongPlace>::Make},
    {ModuleType::kSequencer8, MonoAndPolyKernels<StepSequencer<8>>(), VoiceStatesOf<SongPlace>::Make},
    {ModuleType::kSequencer12, MonoAndPolyKernels<StepSequencer<12>>(), VoiceStatesOf<SongPlace>::Make},
    {ModuleType::kSequencer16, MonoAndPolyKernels<StepSequencer<16>>(), VoiceStatesOf<SongPlace>::Make},
    {ModuleType::kIteration, {}, nullptr, ChooseIteration},
    {ModuleType::kTimer, MonoAndPolyKernels<Timer>()},
    {ModuleType::kAudioToEventTrig, MonoAndPolyKernels<TriggerToEvent>()},
    {ModuleType::kAudioToEventPerm, MonoAndPolyKernels<PermanentToEvent>()},
    {ModuleType::kAudioToGate, MonoAndPolyKernels<SignalToGate>()},
};

static const HandlerRegistration handlers{
    {HandlerId::kClockOscFrequency, VoiceHandler<ClockOsc::SetFrequency>},
    {HandlerId::kClockOscSync, VoiceHandler<ClockOsc::Sync>},
    {HandlerId::kTimerTrigger, VoiceHandler<Timer::Trigger>},
    {HandlerId::kIterationAtOnce, VoiceHandler<Iteration::RunAtOnce>},
    {HandlerId::kIterationPerSecond, VoiceHandler<Iteration::Start>},
};

// Signal watchers join as unseen, so a signal that is already high doesn't count as a rise. The
// timer's count is rescaled: 480 samples at 48 kHz become 960 at 96 kHz, still 10 ms.
static const RoutineRegistration routines{
    {.type = ModuleType::kClockOsc, .joinVoice = ClockOsc::JoinVoice},
    {.type = ModuleType::kSequencer6, .joinVoice = StepSequencer<6>::JoinVoice},
    {.type = ModuleType::kSequencer8, .joinVoice = StepSequencer<8>::JoinVoice},
    {.type = ModuleType::kSequencer12, .joinVoice = StepSequencer<12>::JoinVoice},
    {.type = ModuleType::kSequencer16, .joinVoice = StepSequencer<16>::JoinVoice},
    {.type = ModuleType::kAudioToEventTrig, .joinVoice = TriggerToEvent::JoinVoice},
    {.type = ModuleType::kAudioToGate, .joinVoice = SignalToGate::JoinVoice},
    {.type = ModuleType::kTimer, .followRate = Timer::FollowRate},
    {.type = ModuleType::kIteration,
     .reset = [](TSModul& module) { module.SetPerSecond(module.GetPerSecond()); },
     .followPorts = Iteration::FollowLimit,
     .start = VoiceHandler<Iteration::SendFirst>},
};
