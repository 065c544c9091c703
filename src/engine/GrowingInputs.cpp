/*
 * Brings the event outputs of a running module in line with its inputs after some have come or
 * gone. FollowInputs goes through the settled voices and either tells the module all its input
 * values again, through HearAllInputs, or leaves the choice to the routines for kMerge and
 * kRouter12. Where an output ends up with another value, MakeNews lowers the number of voices that
 * its listeners count as heard. RetellMovedInputs does the same to a module's own inputs when the
 * record stays.
 */
#include "engine/GrowingInputs.h"

#include <algorithm>
#include <optional>

#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"

// The count is only ever lowered: with 6 voices heard, news from voice 2 on leaves 2, and a later
// call with 4 changes nothing.
void MakeNews(const TOutPort& output, int32_t knownVoices) {
    for (const FeedingWireConnection* connection : *output.mpFeedingList)
        if (EventQueue* queue = connection->mpTarget->mpEventQueue)
            queue->heardVoices = std::min(queue->heardVoices, knownVoices);
}

// What an input says; nothing yet while its source is new.
static std::optional<float> ReadInput(const TInPort& input, int32_t voice) {
    // An input without a wire has a definite value, 0. The empty result below means that the value
    // is still to come.
    if (!input.IsFed()) return 0;
    const TOutPort& source = *input.GetFeedingOutput();
    const ModuleRuntimeRecord* record = source.mpModule->mpMem;
    if (!record || !record->mpState || source.mSlot < 0 || source.mSlot >= record->mNumStateWords) return {};
    // A source with one voice is read at voice 0 by all. Voices from mSettledVoices on have no
    // value yet that counts.
    const int32_t from = record->mNumVoices == 1 || !(source.mKind & 1) ? 0 : voice;
    if (from >= record->mSettledVoices) return {};
    return record->Word(source.mSlot)[from];
}

// These keep a value for each input. False: one of them will hear its value later, and all send the result then.
static bool HearAllInputs(const TSModul& module, int32_t voice, EventContext ctx) {
    bool isComplete = true;
    for (int32_t i = 0; i < module.mNumInPorts; ++i) {
        const TInPort& input = *module.mppInPort[i];
        if (!input.IsEvent()) continue;
        const std::optional<float> value = ReadInput(input, voice);
        isComplete &= value.has_value();
        // A missing value is heard as 0 for now, and the result turns false so that FollowInputs
        // won't take the outcome as final.
        PickEventHandler (*input.mpHandlerSlot)(module.mpMem, voice, value.value_or(0), ctx);
    }
    return isComplete;
}

// The comparison is exact, an input whose value is still to come never matches, and among equal
// ones the first is taken.
int32_t FindInputThatSays(const TSModul& module, int32_t voice, float value) {
    const int32_t first = module.mType == ModuleType::kRouter12;  // its control says nothing
    for (int32_t i = first; i < module.mNumInPorts; ++i)
        if (ReadInput(*module.mppInPort[i], voice) == value) return i;
    return -1;
}

static bool KeepsValueOfEachInput(const TSModul& module) {
    switch (module.mType) {
        case ModuleType::kAdd:
        case ModuleType::kMultiply:
        case ModuleType::kRelay:
        case ModuleType::kSelector:
        case ModuleType::kCrossfade:
        case ModuleType::kStereoPan:
        case ModuleType::kMixer:
        case ModuleType::kStereoMixer: return true;
        default: return false;
    }
}

void RetellMovedInputs(const TSModul& module) {
    if (!KeepsValueOfEachInput(module)) return;
    for (int32_t i = 0; i < module.mNumInPorts; ++i) {
        const TInPort& input = *module.mppInPort[i];
        // Another handler means another place. With no voice counted as heard, the input's value
        // is told again in full.
        if (input.IsEvent() && input.IsFed() && input.mpHandler != PickEventHandler(*input.mpHandlerSlot))
            input.mpEventQueue->heardVoices = 0;
    }
}

// Needs the new record with its state; modules that belong to neither group are left as they are.
void FollowInputs(TSModul& module, bool hasLost, EventContext ctx) {
    ModuleRuntimeRecord& record = *module.mpMem;
    void (*const followLast)(EventVoice, bool) = module.mType == ModuleType::kMerge      ? FollowMergedInputs
                                                 : module.mType == ModuleType::kRouter12 ? FollowRouterInputs
                                                                                         : nullptr;
    if (!record.mpState || (!followLast && !KeepsValueOfEachInput(module))) return;
    std::vector<const TOutPort*> outputs;
    for (int32_t i = 0; i < module.mNumOutPorts; ++i)
        if (module.mppOutPort[i]->IsEvent()) outputs.push_back(module.mppOutPort[i]);
    std::vector<float> before(outputs.size());
    for (int32_t voice = record.mSettledVoices - 1; voice >= 0; --voice) {
        const auto value = [&](size_t i) -> float& { return record.Word(outputs[i]->mSlot)[voice]; };
        for (size_t i = 0; i < outputs.size(); ++i) before[i] = value(i);
        const bool isComplete = followLast || HearAllInputs(module, voice, ctx);
        if (followLast) followLast(EventVoice(&record, voice, ctx), hasLost);
        for (size_t i = 0; i < outputs.size(); ++i) {
            // The old value goes back, since the missing input will bring the right result later;
            // sending now would let listeners hear a wrong one in between.
            if (!isComplete && outputs.size() == 1)  // several have an input each
                value(i) = before[i];
            else if (value(i) != before[i])
                MakeNews(*outputs[i], voice);
        }
    }
    // The words were written directly, so the copies for outputs that feed more voices have to be
    // renewed.
    record.CopyAllFanOut();
}
