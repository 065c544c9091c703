#pragma once

#include "model/Forward.h"

// What the MIDI source modules do with a message that their instrument hands them: turn it into a value of their
// range, keep it and send it on. All have the same arguments (see MidiListener) and use those that they need.

void NotePitchSource(TSModul* module, int32_t note, float velocity, int32_t voice, int32_t unison, EventContext ctx);
void SpreadSource(TSModul* module, int32_t note, float velocity, int32_t voice, int32_t unison, EventContext ctx);
void GateSource(TSModul* module, int32_t note, float velocity, int32_t voice, int32_t unison, EventContext ctx);
void SingleTriggerGateSource(TSModul* module, int32_t note, float velocity, int32_t voice, int32_t unison,
                             EventContext ctx);
void SelectedGateSource(TSModul* module, int32_t note, float velocity, int32_t voice, int32_t unison, EventContext ctx);
void OnVelocitySource(TSModul* module, int32_t note, float velocity, int32_t voice, int32_t unison, EventContext ctx);
void OffVelocitySource(TSModul* module, int32_t note, float velocity, int32_t voice, int32_t unison, EventContext ctx);
void PolyAftertouchSource(TSModul* module, int32_t note, float value, int32_t voice, int32_t unison, EventContext ctx);
void ControllerSource(TSModul* module, int32_t number, float value, int32_t voice, int32_t unison, EventContext ctx);

void PitchBendSource(TSModul* module, float value, EventContext ctx);
void ChannelAftertouchSource(TSModul* module, float value, EventContext ctx);
void ProgramChangeSource(TSModul* module, int32_t program, EventContext ctx);
void ChanMessageSource(TSModul* module, int32_t kind, int32_t channel, int32_t number, float value, EventContext ctx);
void StartStopSource(TSModul* module, int32_t event, EventContext ctx);  // 1 start, 2 continue, 0 stop

void ReleaseControl(TSrcVar& parameter, EventContext ctx);  // the key that has pressed it came up
// A module that is switched on takes what its instrument has heard before. One whose voices become one, or many, says
// what it would have said so all along.
void CatchUpWithMidi(TSModul& module);
