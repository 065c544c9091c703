/*
 * Plays a sample per voice, with events and audio sharing one SamplerState. Trigger or Gate
 * selects the sample through Reinit and starts it through Start; Render then reads a frame, puts
 * it out and moves on, once per output sample. Steps that AdvanceInsideLoop refuses go to
 * AdvanceAnywhere, which looks up the loop inputs again.
 */
#pragma once

#include "dsp/kernels/samplers/SampleVoice.h"

// Sampler, Sampler FM and Sampler Loop: a sample at a pitch, from its start to its end or round its loop.
struct SamplerState : SampleVoice {
    int32_t mKey = 0;  // of a Sampler Loop's last selection; the others select by their pitch
    int32_t mVelocity = 0;

    // The number of inputs tells the module that has a loop start and length from those that end
    // before them.
    static bool HasLoopInputs(EventVoice v) { return v.Record()->mNumInputs > SamplerInput::kLoopLength; }
    static LoopInput LoopOf(EventVoice v) { return HasLoopInputs(v) ? LoopAtInputs(v) : LoopInput{}; }

    void Reinit(EventVoice v) {
        // Comes before Replace, since the plain end found there leaves room for these frames.
        mFramesAhead = FramesAhead(static_cast<Interpolation>(v.Module()->mOptionBits & TSModul::kModeMask));
        const float key = HasLoopInputs(v) ? static_cast<float>(mKey) : mPitch;
        Replace(v, FindSample(v.Module(), key, static_cast<float>(mVelocity)));
    }
    float GetPlayPosition(EventVoice) const { return static_cast<float>(mPosition); }

    [[gnu::noinline]] void AdvanceAnywhere(ModuleRuntimeRecord* record, int32_t index, float frames) {
        Advance(frames, LoopOf(EventVoice(record, index, kAudioContext)));
        // The sound has just ended. Marked as replaced, its last output fades out instead of
        // breaking off.
        if (mDirection == 0) MarkReplaced();
    }

    static void Pitch(EventVoice v, float pitch) { StateOf<SamplerState>(v).SetPitch(pitch); }

    // Every trigger chooses its sample by pitch and velocity.
    static void Trigger(EventVoice v, float gate) {
        if (!(gate > 0) || v.IsReplay()) return;
        SamplerState& voice = StateOf<SamplerState>(v);
        // Set before Reinit, which looks up the sample with it. A gate of 0.5 gives 63.
        voice.mVelocity = TruncToInt32(127 * gate);
        voice.Reinit(v);
        voice.Start(v, gate);
    }

    // The same key and velocity go on with the same sample.
    static void Gate(EventVoice v, float gate) {
        if (v.IsReplay()) return;
        SamplerState& voice = StateOf<SamplerState>(v);
        if (gate > 0) {
            const int32_t key = TruncToInt32(InputOr(v, SamplerInput::kSelect, voice.mPitch));
            const int32_t velocity = TruncToInt32(127 * gate);
            if (key != voice.mKey || velocity != voice.mVelocity) {
                voice.mKey = key;
                voice.mVelocity = velocity;
                voice.Reinit(v);
            }
            voice.Start(v, gate);
        } else if (voice.mEntry) {
            // The gate comes first: while it isn't 0 the loop still counts as running, and Release
            // would find the wrong plain end.
            voice.mGate = gate;
            voice.Release();
        }
    }

private:
    void Start(EventVoice v, float gate) {
        if (!mEntry) return;
        mGate = gate;
        // The order matters: the click is taken from the last output, the loop is laid with the
        // new gate, and StartAt compares the position with that loop.
        KeepClick();
        UpdateLoop(LoopOf(v), false);
        // The input is in milliseconds: 250 at 44100 frames per second is frame 11025.
        StartAt(v.Record()->mNumInputs > SamplerInput::kStart ? v.Input(SamplerInput::kStart) * mFramesPerMs : 0);
        ShowInMapEditor(v);
    }
};

template <Interpolation quality, bool hasFrequency, int outputs, bool stereo>
struct Sampler {
    static constexpr int kNumInputs = hasFrequency ? 2 : 1, kNumWords = SampleVoice::kNumWords;

    template <class Voice>
    static void Render(Voice v) {
        SamplerState& voice = StateOf<SamplerState>(v);
        const bool plays = voice.Plays();
        std::conditional_t<outputs == 2, Stereo, float> out{};
        float hertz = voice.mHertz;
        if (plays) {
            // Read before PutOut, so a voice that modulates itself hears its previous sample.
            if constexpr (hasFrequency) hertz += v.Input(SamplerInput::kFrequency);  // perhaps from its own output
            const float level = v.Input(SamplerInput::kAmplitude);
            const float left = level * voice.template Read<quality>(0);
            if constexpr (outputs == 2)
                out = {left, stereo ? level * voice.template Read<quality>(1) : left};
            else
                out = left;
        }
        // Also runs for a voice that stands, with silence, so that its click can fade.
        voice.PutOut(v, out);
        if (plays) {
            // A negative sum of frequencies turns the sign, and the voice runs the other way.
            const float frames = hertz * voice.mStepPerHertz;
            if (!voice.AdvanceInsideLoop(frames)) [[unlikely]]
                voice.AdvanceAnywhere(v.Record(), v.Index(), frames);
        }
    }
};

// These two fix the parameters that the kernel choosers don't pass.
template <Interpolation quality, bool hasFrequency>
using OneChannelSampler = Sampler<quality, hasFrequency, 1, false>;
template <Interpolation quality, bool stereo>
using SamplerLoop = Sampler<quality, true, 2, stereo>;
