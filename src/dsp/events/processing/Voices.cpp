#include "dsp/events/EventHandlers.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"

// Select Max and Select Min, and Spread.

// Among the voices whose gate is open; among all when no gate is wired.
template <bool highest>
static void Select(EventVoice v) {
    enum { kSelected, kValue, kGate };
    const ModuleRuntimeRecord& record = *v.Record();
    const bool hasGate = v.Module()->mNumInPorts > 1 && v.Module()->mppInPort[1]->mpSource;
    bool found = false;
    float best = 0;
    for (int32_t i = 0; i < record.mNumVoices; ++i) {
        const float value = record.Word(kValue)[i];
        if (hasGate && !(record.Word(kGate)[i] > 0)) continue;
        if (!found || (highest ? value > best : value < best)) best = value;
        found = true;
    }
    if (found && (best != *record.Word(kSelected) || v.IsReplay())) v.SendToAll(kSelected, best);
}
template <bool highest, int word>
static void SetAndSelect(EventVoice v, float x) {
    v[word] = x;
    Select<highest>(v);
}

// Unison voices lie in turn above and below the first one.
static void Spread(EventVoice v, float amount) {
    enum { kOut, kUnisonIndex, kAmount };
    const int32_t index = static_cast<int32_t>(v[kUnisonIndex]);
    const auto steps = static_cast<float>((index + 1) / 2);
    v[kAmount] = amount;
    v.Send(kOut, index % 2 ? amount * steps : -amount * steps);
}

static const HandlerRegistration handlers{
    {HandlerId::kSelectMaxIn, VoiceHandler<SetAndSelect<true, 1>>},
    {HandlerId::kSelectMaxGate, VoiceHandler<SetAndSelect<true, 2>>},
    {HandlerId::kSelectMinIn, VoiceHandler<SetAndSelect<false, 1>>},
    {HandlerId::kSelectMinGate, VoiceHandler<SetAndSelect<false, 2>>},
    {HandlerId::kSpread, VoiceHandler<Spread>},
};
