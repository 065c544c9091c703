#include "dsp/kernels/memory/DelayRing.h"
#include "model/graph/TInPort.h"

// Single Delay for audio, and the Diffuser Delay: an allpass around a delay.

enum DelayInput { kIn, kTime };
enum DelayWord { kOut = 4, kPosition = 9, kMilliseconds, kDiffusion = 13 };

// The time comes at every sample, or as events.
template <bool timeIsAudio>
static float DelayInSamples(const ModuleRuntimeRecord* record, int32_t voice) {
    const float milliseconds = timeIsAudio ? record->mppInputs[kTime][voice] : record->Word(kMilliseconds)[voice];
    return milliseconds * record->mRateConstant;
}

template <DelayQuality quality, bool timeIsAudio>
struct SingleDelay {
    static void Run(ModuleRuntimeRecord* record) {
        for (int32_t voice = 0; voice < record->mNumVoices; ++voice) {
            DelayRing ring(record->mpModule, voice, record->Word<int32_t>(kPosition)[voice]);
            const float in = record->mppInputs[kIn][voice];
            float out = in;
            if (!ring.IsEmpty()) {
                ring.Write(in);
                out = ring.Read<quality>(DelayInSamples<timeIsAudio>(record, voice));
                ring.Advance();
            }
            record->Word(kOut)[voice] = KeepNormal(out);
        }
    }
};

template <DelayQuality quality, bool timeIsAudio>
struct DiffuserDelay {
    static void Run(ModuleRuntimeRecord* record) {
        for (int32_t voice = 0; voice < record->mNumVoices; ++voice) {
            DelayRing ring(record->mpModule, voice, record->Word<int32_t>(kPosition)[voice]);
            const float in = record->mppInputs[kIn][voice], diffusion = record->Word(kDiffusion)[voice];
            if (ring.IsEmpty()) {
                record->Word(kOut)[voice] = in;
                continue;
            }
            const float delayed = ring.Read<quality>(DelayInSamples<timeIsAudio>(record, voice));
            const float inner = -KeepNormal(delayed) * diffusion + in;
            ring.Advance();
            ring.Write(inner);
            record->Word(kOut)[voice] = delayed + diffusion * inner;
        }
    }
};

template <template <DelayQuality, bool> class Delay, bool timeIsAudio>
static KernelSet Choose(const TSModul* module) {
    static constexpr ModuleKernel kKernels[] = {Delay<DelayQuality::kWholeSamples, timeIsAudio>::Run,
                                                Delay<DelayQuality::kLinear, timeIsAudio>::Run,
                                                Delay<DelayQuality::kCubic, timeIsAudio>::Run, nullptr};
    const ModuleKernel kernel = kKernels[module->mOptionBits & TSModul::kModeMask];
    return {kernel, kernel};
}
template <template <DelayQuality, bool> class Delay>
static KernelSet ChooseByTime(const TSModul* module) {
    return module->mppInPort[0]->IsEvent() ? Choose<Delay, false>(module) : Choose<Delay, true>(module);
}

static void SetTime(EventVoice v, float milliseconds) {
    if (milliseconds == milliseconds) v[kMilliseconds] = milliseconds;
}
static void SetDiffusion(EventVoice v, float x) { v[kDiffusion] = x >= -1 ? std::min(x, 1.0f) : -1; }

// ---- Single Delay for events. They wait in the same memory, in the order in which they came.

namespace EventDelay {

struct Slot {
    uint32_t mStamp;
    float mValue;
};
enum Word { kOut, kDelay = 14, kClock, kFirst, kCount };

class Queue {
public:
    Queue(ModuleRuntimeRecord* record, int32_t voice)
        : mFirst(record->Word<int32_t>(kFirst)[voice]), mCount(record->Word<int32_t>(kCount)[voice]) {
        const TDelayBuffer* memory = record->mpModule->mpDelay;
        const TAudioBuf* buffer = memory && voice < memory->GetNumVoices() ? memory->GetVoice(voice) : nullptr;
        if (buffer && buffer->HasData()) {
            mSlots = reinterpret_cast<Slot*>(buffer->SampleAddress(0, 0));
            mCapacity = buffer->length / 2;
        }
        if (mFirst >= mCapacity || mCount > mCapacity) mFirst = mCount = 0;  // the memory is another one
    }
    bool IsEmpty() const { return mCount == 0; }
    const Slot& First() const { return mSlots[mFirst]; }
    void Drop() {
        mFirst = (mFirst + 1) % mCapacity;
        --mCount;
    }
    // Nothing is kept when there is no place. But the only place goes to the latest event.
    void Add(Slot slot) {
        if (mCapacity == 1) mCount = 0;
        if (mCount < mCapacity) mSlots[(mFirst + mCount++) % mCapacity] = slot;
    }

private:
    int32_t &mFirst, &mCount;
    Slot* mSlots = nullptr;
    int32_t mCapacity = 0;
};

static uint32_t ToSamples(float milliseconds, float samplesPerMs) {
    const float samples = milliseconds * samplesPerMs;
    return samples > 0 ? static_cast<uint32_t>(std::min(samples, 4e9f)) : 0;
}

template <bool timeIsAudio>
static void Run(ModuleRuntimeRecord* record) {
    for (int32_t voice = 0; voice < record->mNumVoices; ++voice) {
        uint32_t& clock = record->Word<uint32_t>(kClock)[voice];
        Queue queue(record, voice);
        while (!queue.IsEmpty()) {
            const uint32_t delay = timeIsAudio ? ToSamples(record->mppInputs[0][voice], record->mRateConstant)
                                               : record->Word<uint32_t>(kDelay)[voice];
            const Slot slot = queue.First();
            if (clock - slot.mStamp <= delay) break;
            queue.Drop();  // first: the event may come back
            EventVoice(record, voice, kAudioContext).Send(kOut, slot.mValue);
        }
        ++clock;
    }
}

static void SetTime(EventVoice v, float milliseconds) { v.Get<uint32_t>(kDelay) = ToSamples(milliseconds, v.Rate()); }
static void Arrive(EventVoice v, float value) {
    Queue(v.Record(), v.IsMono() ? 0 : v.Index()).Add({v.Get<uint32_t>(kClock), value});
}

}  // namespace EventDelay

// ---- The choice

static KernelSet ChooseSingleDelay(const TSModul* module) {
    if (module->mAdaptState == TSModul::kAudio) return ChooseByTime<SingleDelay>(module);
    const ModuleKernel kernel = module->mppInPort[0]->IsEvent() ? EventDelay::Run<false> : EventDelay::Run<true>;
    return {kernel, kernel};
}

static EventHandlerPair ChooseSingleDelayHandlers(const TSModul* module, int32_t id) {
    if (module->mAdaptState == TSModul::kAudio) return BothHandlers<SetTime>();
    if (id == HandlerId::kDelayTime) return BothHandlers<EventDelay::SetTime>();
    return id == HandlerId::kDelayIn ? BothHandlers<EventDelay::Arrive>() : EventHandlerPair{};
}
static const HandlerChoice singleDelay{ModuleType::kSingleDelay, ChooseSingleDelayHandlers};

static const KernelRegistration kernels{
    {ModuleType::kSingleDelay, {}, nullptr, ChooseSingleDelay},
    {ModuleType::kDiffuserDelay, {}, nullptr, ChooseByTime<DiffuserDelay>},
};
static const HandlerRegistration handlers{{HandlerId::kDelayTime, BothHandlers<SetTime>()},
                                          {HandlerId::kDiffusion, BothHandlers<SetDiffusion>()}};
