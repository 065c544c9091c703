#pragma once

#include <algorithm>
#include <vector>

#include "dsp/events/EventHandlers.h"

// Modules that work at control rate, or follow the clock or the tempo, instead of being computed every sample. Each
// is written for one voice.
//
//     void TickHold (EventVoice v, float);

template <void (*tick)(EventVoice, float)>
void RunAllVoices(ModuleRuntimeRecord* record, float value, EventContext ctx) {
    for (int32_t voice = 0; voice < record->mNumVoices; ++voice) tick(EventVoice(record, voice, ctx), value);
}

// Before a step a voice notes what it has heard and said. When the step is undone, it says that again, or what it has
// heard after the step.
struct Past {
    void (*note)(EventVoice, std::vector<float>&) = nullptr;
    void (*sayAgain)(EventVoice, const float* noted, int64_t stepTime) = nullptr;
};

// What a type does besides computing samples and handling events. It announces this beside its sound; any may be
// missing. They are called for modules that have a run-time record.
//
//     static const RoutineRegistration routines{{.type = ModuleType::kHold, .control = RunAllVoices<Hold::Tick>}};
struct TypeRoutines {
    int32_t type = ModuleType::kNone;
    ControlRoutine control = nullptr;            // at control rate
    ControlRoutine clock = nullptr;              // at every clock tick
    ControlRoutine clockRest = nullptr;          // when the clock stops or jumps: what it has opened ends
    ControlRoutine tempo = nullptr;              // when the tempo changes
    void (*reset)(TSModul&) = nullptr;           // brings its state words to a defined start
    void (*joinVoice)(EventVoice) = nullptr;     // one that comes new beside voices that play; else all is 0
    void (*keepTriggers)(EventVoice) = nullptr;  // before an edit: those that were pulled start it afterwards
    void (*seeTriggers)(EventVoice) = nullptr;   // after it: the others that are high now start nothing
    void (*leaveVoice)(EventVoice) = nullptr;    // one that goes sends what it would have sent later
    void (*followPorts)(EventVoice, const ModuleRuntimeRecord& old) = nullptr;  // some have come or gone (FollowPorts)
    Past past = {};                                                             // if what it says depends on that
    int32_t songClock = 0;                                  // if it has a SongPlace: the input for its clock
    int32_t (*ticksPerPulse)(const TSModul&) = nullptr;     // if it is a clock that runs with the song
    void (*followRate)(TSModul&, float) = nullptr;          // after its rate constant was set; what that was before
    void (*sendValues)(TSModul&, EventContext) = nullptr;   // what it keeps; at the start, if its row has kSendsValues
    void (*sendDerived)(TSModul&, EventContext) = nullptr;  // sizes and counts, which go out before all other values
    EventHandler start = nullptr;  // of its first input while values are told again; its own follows at the end
    bool tellsGates = false;       // to peers, which hear their ends too (TInPort::mHearsGates)
    bool notesTime = false;        // in edits, as not every input counts (TOutPort::mSpokenAt)
    bool choosesWay = false;       // a gate that closes ends what it has started on another one (EventVoice::EndsGate)
};
struct RoutineRegistration {
    RoutineRegistration(std::initializer_list<TypeRoutines> list);
};
const TypeRoutines& RoutinesOf(int32_t type);

void JoinVoices(ModuleRuntimeRecord& record, int32_t from);  // this one and all behind it come new
void FollowSong(TSModul& module);                            // when it has been switched on or wired

// Stores the value in the state word of the output's number, and sends it to all voices.
void SendOutput(TSModul& module, int32_t output, float value, EventContext ctx);
