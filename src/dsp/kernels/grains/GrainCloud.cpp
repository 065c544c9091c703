/*
 * Sets up the grains of a cloud voice and works out the places to show for them. When the list
 * finds a start due it calls StartGrain, which selects sample and pitch, places the grain in that
 * sample, gives the envelope the final length and returns the samples to the next start. A gate
 * only reschedules the list and leaves its velocity for later grains.
 */
#include "dsp/kernels/grains/GrainCloud.h"

#include <utility>

#include "media/samples/TAudioFileBuf.h"

// At another rate the grains would have other lengths and pitches: they start anew.
void GrainCloudState::Reinit(EventVoice v) {
    if (std::exchange(mGrainRate, v.Rate()) != v.Rate()) {
        mGrains.Clear();
        MarkReplaced();
    }
    mGrains.ForEachSounding([&](CloudGrain& grain) {
        if (grain.Replace(grain.mSelection.Find(v))) MarkReplaced();
    });
    AttachAndSendLength(v, mSelection.Find(v));
}

void GrainCloudState::SelectSampleAndPitch(EventVoice v) {
    const bool byFactor = Grains::HasFrequencyFactor(v);
    float pitch = mGrains.DrawPitchJitter(v);
    pitch += byFactor ? Grains::FactorInSemitones(v) : InputOr(v, Grains::kPitch, 60);
    // A factor is relative to the root key, known only once a sample is found, so without "Sel"
    // key 60 finds it. Factor 2 gives 12 semitones; root key 57 and tune 0 then make the pitch 69.
    mSelection.mKey = InputOr(v, kSelect, byFactor ? 60 : pitch);
    AttachAndSendLength(v, mSelection.Find(v));
    if (byFactor && mEntry) pitch += static_cast<float>(mEntry->rootKey) - mEntry->tune;
    SetPitch(pitch);
    if (std::exchange(mNotifyEditor, false)) ShowInMapEditor(v);
}

// With the sample's markers the length becomes that between two of them.
void GrainCloudState::PlaceGrain(EventVoice v, CloudGrain& grain, float& length) {
    const float jitter = IsWired(v, kPositionJitter) ? RandomBipolar(v.Input(kPositionJitter)) : 0;
    int32_t start = std::clamp(TruncToInt32((v.Input(kPosition) + jitter) * mFramesPerMs), 0, mLength - 1);
    grain = {};
    if (!mEntry) return;
    grain.mIsBackwards = Grains::IsBackwards(v);
    if (const TAudioAnalysis* analysis = mEntry->phaseAlign ? mEntry->sample->GetAnalysis() : nullptr) {
        // A backwards grain begins at its later end, but its span is snapped from the earlier one:
        // 5000 with length 1000 snaps 4000. If that gives 4100 and 800, it begins at 4900.
        if (grain.mIsBackwards) start -= TruncToInt32(length);
        analysis->SnapGrain(start, length);
        if (grain.mIsBackwards) start += TruncToInt32(length);
    }
    const float amplitude = DecibelsToGain(mEntry->gain) * InputOr(v, kAmplitude, 1) * mGrains.GetGainCorrection(v);
    const float pan = v.Input(kPan) + RandomBipolar(v.Input(kPanJitter)) + mEntry->pan;
    grain.Start(mEntry, start, 0, Stereo::Pan(pan, amplitude));
    grain.mSelection = mSelection;
    grain.mInc = mHertz * (grain.mIsBackwards ? -mBaseStep : mBaseStep);
    grain.mSlideStep = Grains::GetSlide(v, grain.mInc, length);
}

int32_t GrainCloudState::StartGrain(EventVoice v, CloudGrain& grain, GrainEnvelopeState& envelope) {
    // The envelope keeps the lengths of this node's last grain, by which the list puts the start
    // off. A node without any waits for a gate.
    if (mGrains.IsSuppressed()) return 0;
    v.Send(Grains::kGTr, 1, Grains::kGTr);
    SelectSampleAndPitch(v);
    const float msPerSample = v.Rate() * 1000;
    const float milliseconds = InputOr(v, kLength, 20) + RandomBipolar(v.Input(kLengthJitter));
    float length = LimitTo(milliseconds / msPerSample, 1, Grains::kLongest);
    PlaceGrain(v, grain, length);
    envelope.SetLengths(length, InputOr(v, kAttack, 0.2f), InputOr(v, kDecay, 0.2f));
    v.Send(Grains::kGLn, length * msPerSample, Grains::kGLn);
    // Whole frames of the sample, turned into output samples. At least 1, since the list takes 0
    // for a suppressed start.
    const float frames =
        std::trunc((InputOr(v, kDistance, 20) + RandomBipolar(v.Input(kDistanceJitter))) * mFramesPerMs);
    return TruncToInt32(LimitTo(frames / (msPerSample * mFramesPerMs), 1, Grains::kLongest));
}

void GrainCloudState::Gate(EventVoice v, float gate) {
    GrainCloudState& cloud = StateOf<GrainCloudState>(v);
    const bool isNews = !v.IsReplay();
    // A replayed 1 becomes 0, which still ends a suppression; -1 passes and begins one.
    cloud.mGrains.TakeGate(isNews ? gate : std::min(gate, 0.0f));  // what is told again starts no grain
    if (!(gate > 0)) return;
    cloud.mSelection.mVelocity = 127 * gate;
    cloud.mNotifyEditor |= isNews;
}

// The editor draws its current sample, whose rate may differ from that of the voice's.
static float ShownFramesPerMs(EventVoice v) {
    const TAudioFileMapEntry* shown = v.Module()->mpCurEntry;
    return shown ? static_cast<float>(shown->GetSampleRate()) * 0.001f : 0;
}

float GrainCloudState::GetPlayPosition(EventVoice v) const {
    const float framesPerMs = ShownFramesPerMs(v);
    return framesPerMs > 0 ? v.Input(kPosition) * framesPerMs : -1;
}

void GrainCloudState::GetPlayPositions(EventVoice v, float& end, float& second) const {
    const float framesPerMs = ShownFramesPerMs(v);
    if (framesPerMs == 0) return;
    const float length = Max(v.Input(kLength) * framesPerMs, 0);
    end = GetPlayPosition(v) + (Grains::IsBackwards(v) ? -length : length);
    second = VoiceStates::kNoPosition;
}

static const KernelRegistration grainCloudKernels{
    {ModuleType::kGrainCloud, {}, BoundVoices<GrainCloudState>::Make, ChooseBySamples<GrainCloud>}};
static const HandlerRegistration grainCloudHandlers{{HandlerId::kGrainCloudGate, VoiceHandler<GrainCloudState::Gate>}};
