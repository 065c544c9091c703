#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "dsp/kernels/voices/AudioSmoother.h"
#include "dsp/kernels/voices/VoiceShift.h"
#include "engine/routines/Routines.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"

// Ways between the voices of an instrument. These kernels see all voices at once.

// ---- "}" adds all voices, "{" gives one signal to all of them

static void Pass(ModuleRuntimeRecord* record) { *record->Word(0) = *record->mppInputs[0]; }

static void Combine(ModuleRuntimeRecord* record) {
    const float* in = record->mppInputs[0];
    float sum = 0;
    for (int32_t i = 0; i < record->mNumVoices; ++i) sum += in[i];
    *record->Word(0) = sum;
}

// The same, four voices at a time. The order of the additions is part of the sound.
static void CombineGroups(ModuleRuntimeRecord* record) {
    const float* in = record->mppInputs[0];
    const float* const end = in + record->mNumVoices;
    float sum = 0;
    if (record->mNumVoices >= 4) {
        Float4 groups(0.0f);
        for (; end - in >= 4; in += 4) groups += _mm_load_ps(in);
        sum = groups.v[0] + (groups.v[1] + (groups.v[2] + groups.v[3]));
    }
    for (; in != end; ++in) sum += *in;
    *record->Word(0) = sum;
}

static void Spread(ModuleRuntimeRecord* record) {
    std::fill_n(record->Word(0), record->mNumVoices, *record->mppInputs[0]);
}

// One event of any voice goes to all.
static void SpreadEvent(EventVoice v, float value) {
    if (v.Index() > 0) return;  // the same value comes for every voice
    std::fill_n(v.Record()->Word(0), v.Record()->mNumVoices, value);
    v.SendToAll(0, value);
}

// A voice that goes ends its gates. Behind an inverter that would begin a note, which no voice that stays would end.
static bool BeginsWhileLeaving(EventVoice v, float value) {
    const int32_t stay = v.Module()->NumVoices();
    if (!v.IsEdit() || v.Index() < stay || value == 0 || *v.Record()->Word(0) != 0) return false;
    const TOutPort* source = v.Module()->mppInPort[0]->GetFeedingOutput();
    for (int32_t voice = 0; source && voice < stay; ++voice)
        if (source->mpModule->GetOutputValue(voice, source->GetIndex()) == value) return false;
    return true;
}

static void CombineEvent(EventVoice v, float value) {
    if (BeginsWhileLeaving(v, value)) return;
    const int32_t settled = v.Record()->mSettledVoices;
    if (v.IsReplay() && settled && v.Index() >= settled) return;  // a voice that comes new ends no other's note
    v.SendToAll(0, value);
}

// ---- To Voice and From Voice: the number of a voice, counted from 1. A gate ends what it has started, whatever the
// number is by now.

static int32_t NumberedVoice(const ModuleRuntimeRecord* record) { return TruncToInt32(*record->mppInputs[0]) - 1; }

static void ToVoice(ModuleRuntimeRecord* record) {
    const int32_t voice = NumberedVoice(record);
    std::fill_n(record->Word(0), record->mNumVoices, 0.0f);
    if (voice >= 0 && voice < record->mNumVoices) record->Word(0)[voice] = *record->mppInputs[1];
}
static void FromVoice(ModuleRuntimeRecord* record) {
    const int32_t voice = NumberedVoice(record);
    *record->Word(0) = voice >= 0 && voice < record->mNumVoices ? record->mppInputs[1][voice] : 0;
}

static void EventToVoice(EventVoice v, float value) {
    if (v.Index() > 0) return;
    const int32_t chosen = NumberedVoice(v.Record());
    const bool endsGate = v.EndsGate(value, 1);
    for (int32_t voice = 0; voice < v.Record()->mNumVoices; ++voice) {
        const EventVoice to(v.Record(), voice, v.Context());
        if (voice == chosen || (endsGate && to[0] != 0)) to.Send(0, value);
    }
}
static void EventFromVoice(EventVoice v, float value) {
    enum { kOut, kLast };
    int32_t& last = *v.Record()->Word<int32_t>(kLast);  // the voice that was heard last
    if (v.Index() != NumberedVoice(v.Record()) &&
        (last != v.Index() || *v.Record()->Word(kOut) == 0 || !v.EndsGate(value, 1)))
        return;
    last = v.Index();
    v.SendToAll(kOut, value);
}

static const KernelRegistration kernels{
    {ModuleType::kAudioVoiceCombiner, {Pass, Combine, CombineGroups, CombineGroups, CombineGroups, CombineGroups}},
    {ModuleType::kToVoice, {ToVoice, ToVoice}},
    {ModuleType::kFromVoice, {FromVoice, FromVoice}},
    {ModuleType::kAudioSmoother, AllKernels<AudioSmoother>()},
    {ModuleType::kVoiceSpreader, {Pass, Spread}},
    {ModuleType::kVoiceShift, {}, nullptr, VoiceShift::Choose},
};

static const RoutineRegistration routines{{.type = ModuleType::kToVoice, .choosesWay = true},
                                          {.type = ModuleType::kFromVoice, .choosesWay = true}};

static const HandlerRegistration handlers{
    {HandlerId::kEventVoiceCombiner, VoiceHandler<CombineEvent>},
    {HandlerId::kAudioSmoother, VoiceHandler<AudioSmoother::SetTarget>},
    {HandlerId::kToVoice, VoiceHandler<EventToVoice>},
    {HandlerId::kFromVoice, VoiceHandler<EventFromVoice>},
    {HandlerId::kVoiceSpreader, VoiceHandler<SpreadEvent>},
    {HandlerId::kVoiceShiftWrap, VoiceHandler<VoiceShift::SetWrap>},
    {HandlerId::kVoiceShift, VoiceHandler<VoiceShift::SetShift>},
};
