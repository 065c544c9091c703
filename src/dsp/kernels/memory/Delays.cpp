/*
 * Holds a signal, or events, back for a time, with one ring for each voice. For audio, a kernel
 * writes a sample into the ring and reads an older one. Events are kept in the same memory as a
 * queue, where Arrive adds at the end and Run takes from the front once their time is over. Which
 * of the two the memory holds depends on mAdaptState, so code that works on the queue must not
 * take samples for events. The stamps of Arrive are times of the clock that Run counts, and
 * FollowRate rewrites them when the rate changes.
 */
#include <cmath>

#include "dsp/kernels/memory/DelayRing.h"
#include "engine/routines/Routines.h"
#include "model/graph/TInPort.h"

namespace {

struct DelayLineState {
    // As large as two floats, which is why CapacityOf halves the length: a ring of 1000 samples
    // has 500 places.
    struct Slot {
        uint32_t mStamp;
        float mValue;
    };

    DelayRing mRing;
    int32_t mFirstEvent = 0, mNumEvents = 0;  // that wait in the ring of a Single Delay

    static Slot* SlotsOf(const DelayRing& ring) { return reinterpret_cast<Slot*>(ring.Frames()); }
    static int32_t CapacityOf(const DelayRing& ring) { return ring.Length() / 2; }

    // A capacity of 8 gives 7 and one of 1 gives 1. Without memory it is 0, which Arrive takes as
    // nowhere to wait.
    int32_t Room() const {  // one place stays free when there are several
        return std::max(CapacityOf(mRing) - 1, std::min(CapacityOf(mRing), 1));
    }

    // The events that wait move into new memory, or the latest of them.
    void Reinit(EventVoice v) {
        // The copy still points to the old memory, from which the loop below reads after Bind has
        // replaced the pointer.
        const DelayRing before = mRing;
        if (!mRing.Bind(v)) return;
        // With 5 events waiting and room for 3, the copy starts at the third, so the two oldest
        // are lost. For audio the memory holds samples, and nothing is moved.
        const int32_t moved = v.Module()->mAdaptState == TSModul::kAudio ? 0 : std::min(mNumEvents, Room());
        for (int32_t i = 0; i < moved; ++i)
            SlotsOf(mRing)[i] = SlotsOf(before)[(mFirstEvent + mNumEvents - moved + i) % CapacityOf(before)];
        mFirstEvent = 0;
        mNumEvents = moved;
    }
    // While events wait, the memory holds stamps too. Their bits, read as floats, could pass for
    // runaways, and clearing them would spoil the queue.
    void Heal(int32_t frames, bool) {
        if (!mNumEvents) mRing.Heal(frames);
    }
};

// The time comes at every sample, or as events.
template <bool timeIsAudio>
struct AudioDelay {
    enum Input { kIn, kTime };
    enum Word { kOut = 4, kMilliseconds = 10, kDiffusion = 13 };
    static constexpr int kNumInputs = timeIsAudio ? 2 : 1;

    template <class Voice>
    static float DelayInSamples(Voice v) {
        if constexpr (timeIsAudio) return v.Input(kTime) * v.Rate();
        return v[kMilliseconds] * v.Rate();
    }
    static void SetTime(EventVoice v, float milliseconds) {
        // NaN is not equal to itself, so it leaves the time as it was.
        if (milliseconds == milliseconds) v[kMilliseconds] = milliseconds;
    }
    // NaN fails the comparison and becomes -1, as do values below the range.
    static void SetDiffusion(EventVoice v, float x) { v[kDiffusion] = x >= -1 ? std::min(x, 1.0f) : -1; }
};

// Single Delay for audio.
template <Interpolation quality, bool timeIsAudio>
struct SingleDelay : AudioDelay<timeIsAudio> {
    using Base = AudioDelay<timeIsAudio>;
    static constexpr int kNumWords = Base::kMilliseconds + 1;

    template <class Voice>
    static void Render(Voice v) {
        DelayRing& ring = StateOf<DelayLineState>(v).mRing;
        float out = v.Input(Base::kIn);
        if (!ring.IsEmpty()) {
            // Written before it is read, so a time of 0 returns the sample that has just come in.
            ring.Write(out);
            out = ring.Read<quality>(Base::DelayInSamples(v));
            ring.Advance();
        }
        v[Base::kOut] = KeepNormal(out);
    }
};

// An allpass around a delay.
template <Interpolation quality, bool timeIsAudio>
struct DiffuserDelay : AudioDelay<timeIsAudio> {
    using Base = AudioDelay<timeIsAudio>;
    static constexpr int kNumWords = Base::kDiffusion + 1;

    template <class Voice>
    static void Render(Voice v) {
        DelayRing& ring = StateOf<DelayLineState>(v).mRing;
        const float in = v.Input(Base::kIn), diffusion = v[Base::kDiffusion];
        if (ring.IsEmpty()) {
            v[Base::kOut] = in;
            return;
        }
        // Here the position is still at the value written last time, since the new one depends on
        // what is read. With a diffusion of 0.5, an input of 1 and 0.2 from the ring, inner is 0.9
        // and the output 0.65.
        const float delayed = ring.Read<quality>(Base::DelayInSamples(v));
        const float inner = -KeepNormal(delayed) * diffusion + in;
        ring.Advance();
        ring.Write(inner);
        v[Base::kOut] = delayed + diffusion * inner;
    }
};

// ---- Single Delay for events. They wait in the same memory, in the order in which they came.

struct EventDelay {
    // The time lies where audio has it: so it stays when the signal becomes the other kind.
    enum Word { kOut, kMilliseconds = AudioDelay<false>::kMilliseconds, kClock = 15 };

    // Rounds down. NaN and negative times become 0. The limit lies below 2^32, because converting
    // a larger float to uint32_t is undefined.
    static uint32_t ToSamples(float milliseconds, float samplesPerMs) {
        const float samples = milliseconds * samplesPerMs;
        return samples > 0 ? static_cast<uint32_t>(std::min(samples, 4e9f)) : 0;
    }

    template <bool timeIsAudio>
    static void Run(ModuleRuntimeRecord* record) {
        for (int32_t voice = 0; voice < record->mNumVoices; ++voice) {
            uint32_t& clock = record->Word<uint32_t>(kClock)[voice];
            DelayLineState& line = record->Voice<DelayLineState>(voice);
            while (line.mNumEvents) {
                // Read again for each event, so a new time also holds for those that already wait.
                const float ms = timeIsAudio ? record->mppInputs[0][voice] : record->Word(kMilliseconds)[voice];
                // A copy, because the place is given free before Send, and an event that comes
                // back may take it.
                const DelayLineState::Slot slot = DelayLineState::SlotsOf(line.mRing)[line.mFirstEvent];
                // The unsigned difference stays right when the clock wraps: 2 less 4294967295 is
                // 3. At a time of 3 samples the event stays up to a difference of 3 and leaves at
                // 4. One that comes back during Send has a difference of 0 and stays, so the loop
                // ends even at a time of 0.
                if (clock - slot.mStamp <= ToSamples(ms, record->mRateConstant)) break;
                // First: the event may come back.
                line.mFirstEvent = (line.mFirstEvent + 1) % DelayLineState::CapacityOf(line.mRing);
                --line.mNumEvents;
                EventVoice(record, voice, kAudioContext).Send(kOut, slot.mValue);
            }
            ++clock;
        }
    }

    // The latest event takes the place of the one before it when there is no other: it may end a note. What an edit
    // tells again is nothing new, so it isn't late either.
    static void Arrive(EventVoice v, float value) {
        DelayLineState& line = StateOf<DelayLineState>(v);
        // With others waiting, even an edit joins the queue, or it would overtake them.
        if (v.IsEdit() && !line.mNumEvents) return v.Send(kOut, value);
        const int32_t room = line.Room();
        if (!room) return;
        // When 7 of 7 places are taken, the count falls to 6 and the new event is written over the
        // latest. The older ones keep their turn.
        line.mNumEvents = std::min(line.mNumEvents, room - 1);
        const int32_t place = (line.mFirstEvent + line.mNumEvents++) % DelayLineState::CapacityOf(line.mRing);
        DelayLineState::SlotsOf(line.mRing)[place] = {v.Get<uint32_t>(kClock), std::isfinite(value) ? value : 0};
    }

    // Sends the last value that waits, at once, and drops those before it. The count is cleared
    // first, so that an event that Send brings back starts a new queue.
    static void LeaveVoice(EventVoice v) {
        DelayLineState& line = StateOf<DelayLineState>(v);
        if (!line.mNumEvents) return;
        const int32_t last = (line.mFirstEvent + line.mNumEvents - 1) % DelayLineState::CapacityOf(line.mRing);
        line.mNumEvents = 0;
        v.Send(kOut, DelayLineState::SlotsOf(line.mRing)[last].mValue);
    }

    // What waits has waited as long in other samples.
    static void FollowRate(TSModul& module, float before) {
        const ModuleRuntimeRecord& record = *module.mpMem;
        if (module.mAdaptState == TSModul::kAudio || !record.mpVoiceStates) return;
        for (int32_t voice = 0; voice < record.mNumVoices; ++voice) {
            const DelayLineState& line = record.Voice<DelayLineState>(voice);
            for (int32_t i = 0; i < line.mNumEvents; ++i) {
                const int32_t place = (line.mFirstEvent + i) % DelayLineState::CapacityOf(line.mRing);
                const uint32_t clock = record.Word<uint32_t>(kClock)[voice];
                uint32_t& stamp = DelayLineState::SlotsOf(line.mRing)[place].mStamp;
                // An age of 441 samples at a rate of 44.1 becomes 882 at 88.2. The record must
                // already hold the new rate, while before is the old one. The double keeps large
                // ages exact that a float would round.
                stamp = clock -
                        static_cast<uint32_t>(std::llround((clock - stamp) * double{record.mRateConstant} / before));
            }
        }
    }
};

// ---- The choice

template <template <Interpolation, bool> class Delay>
KernelSet ChooseByTime(const TSModul* module) {
    // With an event port the kernel takes the time from the word that SetTime writes, otherwise
    // from the input at each sample.
    return module->mppInPort[0]->IsEvent() ? ChooseByInterpolation<Delay, false>(module)
                                           : ChooseByInterpolation<Delay, true>(module);
}

KernelSet ChooseSingleDelay(const TSModul* module) {
    if (module->mAdaptState == TSModul::kAudio) return ChooseByTime<SingleDelay>(module);
    // Run goes through the voices by itself, so both places of the set can hold the same kernel.
    const ModuleKernel kernel = module->mppInPort[0]->IsEvent() ? EventDelay::Run<false> : EventDelay::Run<true>;
    return {kernel, kernel};
}

const KernelRegistration delayKernels{
    {ModuleType::kSingleDelay, {}, BoundVoices<DelayLineState>::Make, ChooseSingleDelay},
    {ModuleType::kDiffuserDelay, {}, BoundVoices<DelayLineState>::Make, ChooseByTime<DiffuserDelay>},
};
// These two act on the queue of events, which the kernels of the diffuser never read.
const RoutineRegistration delayRoutines{
    {.type = ModuleType::kSingleDelay, .leaveVoice = EventDelay::LeaveVoice, .followRate = EventDelay::FollowRate}};
// SetTime comes from the variant for events, but the word lies at the same place in both.
const HandlerRegistration delayHandlers{
    {HandlerId::kDelayTime, VoiceHandler<AudioDelay<false>::SetTime>},
    {HandlerId::kDelayIn, VoiceHandler<EventDelay::Arrive>},
    {HandlerId::kDiffusion, VoiceHandler<AudioDelay<false>::SetDiffusion>},
};

}  // namespace
