#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "dsp/kernels/samplers/SampleVoice.h"
#include "media/samples/TAudioFileMap.h"
#include "model/graph/TSModul.h"

// Sampler, Sampler FM, Sampler Loop, and Lookup, which reads a sample as a curve.

enum SamplerInput { kLevel, kFrequency, kStart, kSelect, kLoopStart, kLoopLength };
enum SamplerWord { kLeft = 16, kRight };
enum class SampleQuality { kNone, kLinear, kCubic };

// The cubic curve lies one frame later: it needs one before it.
template <SampleQuality quality>
static float ReadSample(const float* channel, int32_t frame, float part) {
    if constexpr (quality == SampleQuality::kNone) return channel[frame];
    if constexpr (quality == SampleQuality::kLinear)
        return channel[frame] + (channel[frame + 1] - channel[frame]) * part;
    return CubicInterpolate(channel, frame, part);
}

static const float* WiredInput(const ModuleRuntimeRecord* record, int input, int32_t voice) {
    const float* values = record->mppInputs[input];
    return values == SilenceBlock.mValues ? nullptr : values + voice;
}

// Only the Sampler Loop has inputs for its loop. It leaves out the last frame.
static SampleVoice::LoopInput LoopInputOf(const ModuleRuntimeRecord* record, int32_t voice) {
    if (record->mNumInputs <= kLoopLength) return {};
    return {WiredInput(record, kLoopStart, voice), WiredInput(record, kLoopLength, voice), 1};
}

template <SampleQuality quality, bool stereo, bool hasFrequency>
static void RunSampler(ModuleRuntimeRecord* record) {
    constexpr float kDecay = 0.998f;
    for (int32_t i = 0; i < record->mNumVoices; ++i) {
        SampleVoice& voice = record->Voice<SampleVoice>(i);
        for (float& click : voice.mClick) click = KeepNormal(click * kDecay);
        std::copy_n(voice.mClick, 2, voice.mOut);
        if (voice.mDirection) {
            for (int c = 0; c < (stereo ? 2 : 1); ++c)
                voice.mOut[c] += record->mppInputs[kLevel][i] *
                                 ReadSample<quality>(voice.mChannels[c], voice.mPosition, voice.mPart);
            if (!stereo) voice.mOut[1] = voice.mOut[0];
            const float hertz = voice.mHertz + (hasFrequency ? record->mppInputs[kFrequency][i] : 0);
            voice.Advance(hertz * voice.mStepPerHertz, LoopInputOf(record, i));
        }
        record->Word(kLeft)[i] = voice.mOut[0];
        record->Word(kRight)[i] = voice.mOut[1];
    }
}

template <SampleQuality quality, bool stereo>
static void RunLookup(ModuleRuntimeRecord* record) {
    enum { kAmplitude, kPosition };
    for (int32_t i = 0; i < record->mNumVoices; ++i) {
        const SampleVoice& voice = record->Voice<SampleVoice>(i);
        const float frames = voice.mFramesPerMs * record->mppInputs[kPosition][i];
        const int32_t whole = TruncToInt32(frames);
        const float part = std::fabs(frames) < 0x1p30f ? frames - static_cast<float>(whole) : 0;
        const int32_t frame = std::clamp(whole, 0, voice.mLength - 1);
        const auto read = [&](int c) {
            return ReadSample<quality>(voice.mChannels[c], frame, part) * record->mppInputs[kAmplitude][i];
        };
        record->Word(kLeft)[i] = read(0);
        record->Word(kRight)[i] = stereo ? read(1) : record->Word(kLeft)[i];
    }
}

// ---- The choice: by quality, by whether anything in the map is stereo

template <bool stereo, bool hasFrequency>
static KernelSet ChooseSampler(const TSModul* module) {
    static constexpr ModuleKernel kKernels[] = {RunSampler<SampleQuality::kNone, stereo, hasFrequency>,
                                                RunSampler<SampleQuality::kLinear, stereo, hasFrequency>,
                                                RunSampler<SampleQuality::kCubic, stereo, hasFrequency>, nullptr};
    const ModuleKernel kernel = kKernels[module->mOptionBits & TSModul::kModeMask];
    return {kernel, kernel};
}
static bool IsStereo(const TSModul* module) {
    return module->mpSampleMap && !module->mpSampleMap->IsMono() && module->mpSampleMap->HasMultiChannelSample();
}
static KernelSet ChooseSamplerLoop(const TSModul* module) {
    return IsStereo(module) ? ChooseSampler<true, true>(module) : ChooseSampler<false, true>(module);
}
static KernelSet ChooseLookup(const TSModul* module) {
    static constexpr ModuleKernel kKernels[][2] = {
        {RunLookup<SampleQuality::kNone, false>, RunLookup<SampleQuality::kNone, true>},
        {RunLookup<SampleQuality::kLinear, false>, RunLookup<SampleQuality::kLinear, true>},
        {RunLookup<SampleQuality::kCubic, false>, RunLookup<SampleQuality::kCubic, true>},
        {},
    };
    const ModuleKernel kernel = kKernels[module->mOptionBits & TSModul::kModeMask][IsStereo(module)];
    return {kernel, kernel};
}

static VoiceStates* MakeVoices(TSModul* module, int32_t voices) { return new SampleVoices(module, voices); }

static const KernelRegistration kernels{
    {ModuleType::kSampler, {}, MakeVoices, ChooseSampler<false, false>},
    {ModuleType::kSamplerFM, {}, MakeVoices, ChooseSampler<false, true>},
    {ModuleType::kSamplerLoop, {}, MakeVoices, ChooseSamplerLoop},
    {ModuleType::kSampleLookup, {}, MakeVoices, ChooseLookup},
};

// ---- Events

static SampleVoice& VoiceOf(EventVoice v) { return v.Record()->Voice<SampleVoice>(v.IsMono() ? 0 : v.Index()); }

static void SetPitch(EventVoice v, float pitch) { VoiceOf(v).SetPitch(pitch); }

static void StartSound(EventVoice v, float gate) {
    SampleVoice& voice = VoiceOf(v);
    const int32_t index = v.IsMono() ? 0 : v.Index();
    voice.mGate = gate;
    voice.KeepClick();
    voice.UpdateLoop(LoopInputOf(v.Record(), index), false);
    voice.StartAt(v.Record()->mNumInputs > kStart ? v.Input(kStart) * voice.mFramesPerMs : 0);
}

// Every trigger chooses its sample by pitch and velocity.
static void Trigger(EventVoice v, float gate) {
    if (!(gate > 0) || v.IsReplay()) return;
    SampleVoice& voice = VoiceOf(v);
    voice.mVelocity = TruncToInt32(127 * gate);
    const TAudioFileMapEntry* sample = FindSample(v.Module(), voice.mPitch, static_cast<float>(voice.mVelocity));
    SelectSample(v.Record(), v.IsMono() ? 0 : v.Index(), sample, v.Context());
    if (sample) StartSound(v, gate);
}

// The same key and velocity go on with the same sample.
static void Gate(EventVoice v, float gate) {
    if (v.IsReplay()) return;
    SampleVoice& voice = VoiceOf(v);
    const int32_t index = v.IsMono() ? 0 : v.Index();
    if (gate > 0) {
        const float* select = WiredInput(v.Record(), kSelect, index);
        const int32_t key = TruncToInt32(select ? *select : voice.mPitch), velocity = TruncToInt32(127 * gate);
        if (key != voice.mKey || velocity != voice.mVelocity) {
            voice.mKey = key;
            voice.mVelocity = velocity;
            const auto* sample = FindSample(v.Module(), static_cast<float>(key), static_cast<float>(velocity));
            SelectSample(v.Record(), index, sample, v.Context());
        }
    }
    if (!voice.mEntry) return;
    if (gate > 0) return StartSound(v, gate);
    voice.mGate = gate;
    voice.Release();
}

static const HandlerRegistration handlers{
    {HandlerId::kSamplerPitch, BothHandlers<SetPitch>()},
    {HandlerId::kSamplerTrigger, BothHandlers<Trigger>()},
    {HandlerId::kSamplerFMTrigger, BothHandlers<Trigger>()},
    {HandlerId::kSamplerLoopGate, BothHandlers<Gate>()},
};
