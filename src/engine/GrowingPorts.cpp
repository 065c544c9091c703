/*
 * Keeps a running module's outputs right when its inputs or outputs have changed places.
 * HavePortsMoved tells before an update whether a new record is needed; afterwards FollowPorts
 * puts the old output values at their new places, lets the routine of the module's type work on
 * them, and reports each output that differs through MakeNews. The other functions serve those
 * routines: they read what an input says now, tell it to the module, or find where an input has
 * gone.
 */
#include "engine/GrowingPorts.h"

#include <algorithm>
#include <array>
#include <limits>
#include <span>

#include "engine/GateRelease.h"
#include "engine/ModuleRuntimeRecord.h"
#include "engine/routines/Routines.h"
#include "model/graph/EventQueue.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"

void MakeNews(const TOutPort& output, int32_t knownVoices) {
    for (const FeedingWireConnection* connection : *output.mpFeedingList)
        if (EventQueue* queue = connection->mpTarget->mpEventQueue)
            queue->heardVoices = std::min(queue->heardVoices, knownVoices);
}

static std::optional<float> ReadInput(const TInPort& input, int32_t voice) {
    if (!input.IsFed()) return 0;
    const SourceValues source = input.ReadSource();
    const int32_t from = source.PlaceOf(voice);
    // Only settled voices have a value that counts; for the others the source may still be new.
    if (from < source.settled) return source.values[from];
    const TOutPort& output = *input.GetFeedingOutput();
    if (IsGate(output) && !output.mpModule->mSendsValues) return 0;  // a new gate is closed and says nothing
    return {};
}
// A place past the last input reads as 0, just like an input without a wire.
std::optional<float> ReadInput(EventVoice v, int32_t input) {
    const TSModul& module = *v.Module();
    return input < module.mNumInPorts ? ReadInput(*module.mppInPort[input], v.Index()) : 0;
}

static void Hear(EventVoice v, const TInPort& input, float value) {
    if (input.IsEvent()) input.PickHandler()(v.Record(), v.Index(), value, v.Context());
}
// When the value is still to come, nothing is told, and the module hears it later by the usual
// way.
void HearControl(EventVoice v) {
    if (const std::optional<float> value = ReadInput(v, 0)) Hear(v, *v.Module()->mppInPort[0], *value);
}

// heardPlace is where the input was when it last heard something. If input 0 leaves, the one that
// heard at 2 now sits at 1, and asking for 2 gives 1.
int32_t FindMovedInput(const TSModul& module, int32_t before) {
    for (int32_t i = 0; i < module.mNumInPorts; ++i)
        if (const EventQueue* queue = module.mppInPort[i]->mpEventQueue; queue && queue->heardPlace == before) return i;
    return -1;
}

// Compares what was noted for the old places with what the present ones call for: the handler of
// each fed event input, and the output noted in each connection list. This also finds a swap that
// leaves the counts alike.
bool HavePortsMoved(const TSModul& module) {
    if (!RoutinesOf(module.mType).followPorts) return false;
    for (int32_t i = 0; i < module.mNumInPorts; ++i) {
        const TInPort& input = *module.mppInPort[i];
        if (input.IsEvent() && input.IsFed() && input.mpHandler != input.PickHandler()) return true;
    }
    for (int32_t i = 0; i < module.mNumOutPorts; ++i) {
        const TOutPort& output = *module.mppOutPort[i];
        const int32_t list = output.IsEvent() ? output.GetConnectionListIndex() : -1;
        if (list >= 0 && module.mpMem->mpOutputLists[list].output != &output) return true;
    }
    return false;
}

// What an output has said so far, wherever its place was.
static float ReadOutput(const ModuleRuntimeRecord& record, const TOutPort& output, int32_t voice) {
    for (int32_t i = 0; i < record.mNumEventOutputs; ++i)
        if (const OutputConnectionList& list = record.mpOutputLists[i]; list.output == &output)
            return record.Word(list.outputWord)[voice];
    return 0;
}

// All of a module's outputs, or none: they are of one kind.
static std::span<TOutPort* const> EventOutputs(const TSModul& module) {
    const bool sends = module.mNumOutPorts > 0 && module.mppOutPort[0]->IsEvent();
    return {module.mppOutPort, static_cast<size_t>(sends ? module.mNumOutPorts : 0)};
}

// What depends on an input that will hear its value later, and then sends it, stays as it was.
void HearAllInputs(EventVoice v, const ModuleRuntimeRecord& old) {
    const TSModul& module = *v.Module();
    const auto outputs = EventOutputs(module);
    // Words may still hold what belonged to other places, so all start from 0 before the inputs
    // are heard.
    for (int32_t k = 0; !outputs.empty() && k < v.Record()->mNumStateWords; ++k) v[k] = 0;
    bool isComplete = true;
    const auto hearAll = [&](float valueOfNew) {
        for (int32_t i = 0; i < module.mNumInPorts; ++i) {
            const std::optional<float> value = ReadInput(v, i);
            isComplete &= value.has_value();
            Hear(v, *module.mppInPort[i], value.value_or(valueOfNew));
        }
    };
    // A missing value goes in as NaN, which spreads through the arithmetic and so marks the
    // outputs that depend on it. Without event outputs there is nothing to mark, and 0 is used.
    hearAll(outputs.empty() ? 0 : std::numeric_limits<float>::quiet_NaN());
    if (isComplete || outputs.empty()) return;
    const bool hasPosition = ReadInput(v, 0).has_value();
    std::array<float, kMaxGrowingPorts> values;
    for (size_t i = 0; i < outputs.size(); ++i) {
        const float value = v[outputs[i]->mSlot];
        // Only NaN differs from itself. If an output adds 0.5 and a missing input, it is NaN here
        // and keeps its old value, say 0.7. Without a value at the first input, all outputs keep
        // theirs.
        values[i] = hasPosition && value == value ? value : ReadOutput(old, *outputs[i], v.Index());
    }
    // The second round replaces each NaN left in the module's words by 0. It also overwrites the
    // outputs, which is why they were saved before and are put back after.
    hearAll(0);
    for (size_t i = 0; i < outputs.size(); ++i) v[outputs[i]->mSlot] = values[i];
}

// Both records need their state: the old one still supplies the values that were last said.
void FollowPorts(TSModul& module, const ModuleRuntimeRecord& old, EventContext ctx) {
    ModuleRuntimeRecord& record = *module.mpMem;
    const auto follow = RoutinesOf(module.mType).followPorts;
    if (!record.mpState || !old.mpState || !follow) return;
    const auto outputs = EventOutputs(module);
    for (int32_t voice = record.mSettledVoices - 1; voice >= 0; --voice) {
        const EventVoice v(&record, voice, ctx);
        // Done before the routine runs, so that an output it doesn't touch keeps its value and
        // makes no news.
        for (const TOutPort* output : outputs) v[output->mSlot] = ReadOutput(old, *output, voice);
        follow(v, old);
        // A new output is compared with 0, hence it makes news only when it starts with something
        // else.
        for (const TOutPort* output : outputs)
            if (v[output->mSlot] != ReadOutput(old, *output, voice)) MakeNews(*output, voice);
    }
    record.CopyAllFanOut();
}
