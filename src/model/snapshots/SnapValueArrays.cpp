/*
 * Connects stored snapshot values with the modules that own them. CreateSnapArray picks the class
 * by module type: an ordinary control passes a recalled value to its parameter, while the two
 * value modules copy it into Current() and send it from their outputs. In the other direction
 * WriteElement puts incoming values into Current(), and CaptureInput stores that in a slot.
 * KeepValue and Apply mark the instrument's snapshot as modified, except during a replay or when
 * the parameter is isolated.
 */
#include "model/snapshots/SnapValueArrays.h"

#include <algorithm>

#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"

ISnapArray* CreateSnapArray(TSrcVar* parameter, int32_t entries, int32_t parameters) {
    // Counts below 1 are raised to 1, so a shape never holds zero numbers.
    const SnapShape shape{std::max(entries, 1), std::max(parameters, 1)};
    switch (parameter->module->mType) {
        case ModuleType::kSnapValue: return new SnapValueArray(parameter, {shape.entries, 1});
        case ModuleType::kSnapValueArray: return new SnapValueListArray(parameter, shape);
        // An ordinary control has one number only; when asked for more entries it gets null, which
        // the caller must expect.
        default: return shape.entries == 1 ? new ControlSnapArray(parameter, {}) : nullptr;
    }
}

// ---- Controls

bool ControlSnapArray::Apply(const float* values, EventContext ctx) {
    return owner->SetValue(ctx, *values, TSrcVar::kToAllButHost | TSrcVar::kAsSetting);
}

// Same as Apply but with the connections masked out, so they aren't sent the value again.
bool ControlSnapArray::ApplyAgain(const float* values, EventContext ctx) {
    return owner->SetValue(ctx, *values, (TSrcVar::kToAllButHost & ~TSrcVar::kToConnections) | TSrcVar::kAsSetting);
}

// ---- Both value modules

void ValueSnapArray::MarkModified(EventContext ctx) {
    if (!owner->snapIsolate && !owner->module->mpEnsemble->mReplayDepth)
        owner->module->mpInstr->MarkSnapshotChanged(ctx);
}

bool ValueSnapArray::KeepValue(int32_t entry, int32_t parameter, float value, EventContext ctx) {
    // Entries lie one after another with all their parameters: with 3 parameters, entry 2 and
    // parameter 1 are at index 7.
    float& current = Current()[entry * parameterCount + parameter];
    if (!(value < current || value > current)) return false;  // what isn't a number changes nothing
    current = value;
    MarkModified(ctx);
    return true;
}

float ValueSnapArray::Clip(float value, int32_t parameter) const {
    const float low = GetMin(parameter), high = GetMax(parameter);
    // Written so that a value that isn't a number fails the comparison and becomes the minimum.
    return value >= low ? std::min(value, high) : low;
}

void ValueSnapArray::Send(int32_t output, float value, EventContext ctx) const {
    if (ModuleRuntimeRecord* record = owner->module->GetRunningRecord())
        record->SetOutputAndSend(output, value, output, ctx);
}

// ---- Snap Value

void SnapValueArray::SendVoice(int32_t voice, float value, EventContext ctx) const {
    ModuleRuntimeRecord* record = owner->module->GetRunningRecord();
    // There may be more entries than running voices; the extra ones are kept but not sent.
    if (!record || voice >= record->mNumVoices) return;
    record->SetVoiceState(voice, 0, value);
    if (record->mNumEventOutputs > 0) record->mpOutputLists[0].SendToVoice(value, voice, ctx);
}

void SnapValueArray::SendVoices(const float* values, EventContext ctx) const {
    // A single entry isn't tied to a voice, so it goes through the ordinary output.
    if (entryCount == 1) {
        Send(0, *values, ctx);
        return;
    }
    for (int32_t voice = 0; voice < entryCount; ++voice) SendVoice(voice, values[voice], ctx);
}

// What "Events Thru" holds back stays back in an edit: the voices repeat what they have said. One that joins them with
// the value of the first says the same as that.
void SnapValueArray::SendCurrentValue(EventContext ctx) {
    const ModuleRuntimeRecord* record = owner->module->GetRunningRecord();
    // Works on a copy, because the held values must not change when an older output is repeated.
    std::copy_n(Current(), entryCount, mScratch.begin());
    if (record && record->mSettledVoices && owner->snapValueOption)
        for (int32_t voice = 0; voice < std::min(entryCount, record->mNumVoices); ++voice) {
            // With 2 settled voices out of 4, voices 0 and 1 look at themselves, 2 and 3 at voice
            // 0. Where the held values match, the output that voice last had is repeated;
            // otherwise the voice sends its own held value.
            const int32_t like = voice < record->mSettledVoices ? voice : 0;
            if (Current()[voice] == Current()[like]) mScratch[voice] = record->Word<float>(0)[like];
        }
    SendVoices(mScratch.data(), ctx);
}

std::vector<float> SnapValueArray::CopySaid() const {
    const ModuleRuntimeRecord* record = owner->module->GetRunningRecord();
    // An empty result means there is nothing to compare: no running record, "Events Thru" on, or
    // fewer voices than entries.
    if (!record || !owner->snapValueOption || record->mNumVoices < entryCount) return {};
    return {record->Word<float>(0), record->Word<float>(0) + entryCount};
}

void SnapValueArray::SayAgain(const std::vector<float>& said, EventContext ctx) {
    // Sends only if the outputs have changed since the copy was taken. If the sizes differ, or
    // both are empty, nothing goes out.
    if (const std::vector<float> now = CopySaid(); now.size() == said.size() && now != said)
        SendVoices(said.data(), ctx);
}

bool SnapValueArray::Apply(const float* values, EventContext ctx) {
    std::copy_n(values, entryCount, Current());
    // A muted module forgets what it last heard on its inputs; the recalled values are sent in
    // either case.
    if (owner->module->mStateBits & TSModul::kMuted) {
        for (Heard& heard : mHeard) heard.last = kAnything;
        LetStand();
    }
    SendVoices(values, ctx);
    MarkModified(ctx);
    return false;
}

// Without a running record or a wire at the first input, the values already held are stored.
void SnapValueArray::CaptureInput(int32_t snap, EventContext ctx) {
    const TSModul& module = *owner->module;
    const ModuleRuntimeRecord* record = module.GetRunningRecord();
    if (record && record->mppInputs && module.mNumInPorts > 0 && module.mppInPort[0]->mpWire) {
        // With 8 entries and 6 voices, entries 6 and 7 keep what they had.
        for (int32_t voice = 0; voice < std::min(entryCount, record->mNumVoices); ++voice) {
            const float input = record->mppInputs[0][voice];
            Current()[voice] = owner->IsValueClipping() ? Clip(input, 0) : input;
        }
    }
    StoreInCurrentArray(snap);
    if (owner->SendsEventAtStore()) SendVoices(Current(), ctx);
}

void SnapValueArray::WriteElement(float value, int32_t voice, int32_t, EventContext ctx) {
    if (voice >= entryCount) return;
    // The result is ignored on purpose: an event that repeats the held value is still passed on.
    // The output gets the held value, so an input that isn't a number never reaches it.
    KeepValue(voice, 0, value, ctx);
    if (owner->snapValueOption) return;  // "Events Thru" is off
    if (entryCount == 1)
        Send(0, *Current(), ctx);
    else
        SendVoice(voice, Current()[voice], ctx);
}

// ---- Snap Value []

void SnapValueListArray::SendElements(const float* values, int32_t first, int32_t end, int32_t firstParameter,
                                      int32_t endParameter, EventContext ctx) const {
    // Two elements with two parameters go out as busy 1, index 1, two values, index 2, two values,
    // busy 0. The index comes first so that a receiver knows where the values belong; both ranges
    // exclude their end.
    Send(kBusy, 1, ctx);
    for (int32_t element = first; element < end; ++element) {
        Send(kIndex, static_cast<float>(element + 1), ctx);
        for (int32_t p = firstParameter; p < endParameter; ++p)
            Send(kFirstValue + p, values[element * parameterCount + p], ctx);
    }
    Send(kBusy, 0, ctx);
}

bool SnapValueListArray::Apply(const float* values, EventContext ctx) {
    std::copy_n(values, GetShape().Count(), Current());
    SendCurrentValue(ctx);
    MarkModified(ctx);
    return false;
}

void SnapValueListArray::SendCurrentValue(EventContext ctx) {
    // Without self-iteration a recall sends nothing, and elements go out only when ReadElement
    // asks or WriteElement passes one on.
    if (selfIteration) SendElements(Current(), 0, entryCount, 0, parameterCount, ctx);
}

// Nothing is fetched from the inputs, since WriteElement has already put arriving values into
// Current().
void SnapValueListArray::CaptureInput(int32_t snap, EventContext) { StoreInCurrentArray(snap); }

void SnapValueListArray::WriteElement(float value, int32_t element, int32_t parameter, EventContext ctx) {
    if (element < 0 || element >= entryCount || parameter >= parameterCount) return;
    // Clipping comes before keeping, so the held value and the one sent are both within range.
    if (GetClipping(parameter) != 0) value = Clip(value, parameter);
    KeepValue(element, parameter, value, ctx);
    // Sends just the parameter that was written, framed by busy and index like a full pass.
    if (!owner->snapValueOption) SendElements(Current(), element, element + 1, parameter, parameter + 1, ctx);
}

// Answers whatever the settings for self-iteration and "Events Thru" are; an index outside the
// list gets no answer.
void SnapValueListArray::ReadElement(int32_t element, EventContext ctx) {
    if (element >= 0 && element < entryCount) SendElements(Current(), element, element + 1, 0, parameterCount, ctx);
}
