#include "dsp/kernels/samplers/SampleVoice.h"

#include "media/samples/TAudioFileBuf.h"
#include "model/RefreshFlags.h"

SampleFrames::SampleFrames(const TAudioFileMapEntry* entry) {
    if (!entry || !entry->sample->buffer->HasData()) return;
    const TAudioBuf& buffer = *entry->sample->buffer;
    for (int c = 0; c < 2; ++c)
        mChannels[c] = reinterpret_cast<const float*>(buffer.SampleAddress(0, std::min(c, buffer.channelCount - 1)));
    mLength = buffer.length;
}

void SampleVoice::SetDirection(int32_t direction) {
    mDirection = direction;
    mStepPerHertz = static_cast<float>(direction) * mBaseStep;
}

void SampleVoice::SetPitch(float pitch) {
    mPitch = pitch;
    mHertz = PitchToHz(pitch);
}

void SampleVoice::Stop() {
    SetDirection(0);
    mPart = 0;
    KeepClick();
}

static void MakeCurrentEntry(TSModul& module, const TAudioFileMapEntry* entry) {
    if (module.mpCurEntry == entry) return;
    module.mpCurEntry = const_cast<TAudioFileMapEntry*>(entry);
    module.RefreshPanelViews(kRefreshContent);
}

void SampleVoice::Attach(EventVoice v, const TAudioFileMapEntry* entry) {
    TSModul& module = *v.Module();
    MakeCurrentEntry(module, entry);
    static_cast<SampleFrames&>(*this) = SampleFrames(entry);
    mEntry = entry;
    mIsOscillator = module.mOptionBits & TSModul::kOscillatorMode;
    mSecondsPerSample = v.Rate();
    if (!entry) {
        mFramesPerMs = 1;
        mPosition = mLoopStart = 0;
        mLoopEnd = 1;
        Stop();
        return;
    }
    mFramesPerMs = static_cast<float>(entry->GetSampleRate()) * 0.001f;
    mBaseStep = entry->pitchFactor;
    mLoops = entry->loopOn;
    mMirrors = entry->loopAlternate;
    mLoopsInRelease = entry->loopInRelease;
    mLoopEnd = std::min(mLoopEnd, mLength);
    mLoopStart = std::min(mLoopStart, mLoopEnd);
    mPosition = std::clamp(mPosition, 0, mLength - 1);
    const bool soundsByItself = mLoops && mLoopsInRelease && mDirection == 0;
    SetDirection(soundsByItself ? (entry->backward ? -1 : 1) : mDirection);
}

void SampleVoice::ReportLength(EventVoice v) const {
    if (mEntry) v.Send(kLen, static_cast<float>(mLength) * 1000 / static_cast<float>(mEntry->GetSampleRate()));
}

void SampleVoice::ShowInMapEditor(EventVoice v) const {
    if (!mEntry) return;
    mEntry->map->lastPlayed = mEntry->listPosition;
    MakeCurrentEntry(*v.Module(), mEntry);  // another voice may have chosen since this one did
    v.Module()->NotifySampleMapEdited();
}

// These modules leave out the last frame.
SampleVoice::LoopInput SampleVoice::LoopAtInputs(EventVoice v) {
    const auto wired = [&](int input) {
        return IsWired(v, input) ? v.Record()->mppInputs[input] + v.Index() : nullptr;
    };
    return {wired(SamplerInput::kLoopStart), wired(SamplerInput::kLoopLength), 1};
}

void SampleVoice::UpdateLoop(const LoopInput& input, bool wrap) {
    if (!mEntry) {
        mPosition = 0;
        mPart = 0;
        return;
    }
    if (!mLoops) {
        mLoopStart = 0;
        mLoopEnd = std::max(mLength - input.mUnusedFrames, 0);
        return;
    }
    const auto toFrames = [this](const float* ms) { return TruncToInt32(*ms * mFramesPerMs); };
    int32_t start = input.mStart ? toFrames(input.mStart) : mEntry->loopStart;
    int32_t length = input.mLength ? toFrames(input.mLength) : mEntry->loopEnd - mEntry->loopStart;
    length = std::clamp(length, 0, mLength);
    start = std::clamp(start, 0, mLength - length);
    if (mIsOscillator && length > 0) start = start / length * length;
    mLoopStart = start;
    mLoopEnd = start + length;
    if (wrap && length == 0) {
        mPosition = start;
        return;
    }
    if (wrap) {  // what went beyond the end comes behind the start
        const int32_t phase = (mPosition - start) % length;
        mPosition = start + (phase < 0 ? phase + length : phase);
    }
    if (mIsOscillator && mBaseStep != 0) {
        mBaseStep = mSecondsPerSample * static_cast<float>(std::max(length, 1));
        SetDirection(mDirection);
    }
}

void SampleVoice::ReachEnd(int32_t lastPosition, const LoopInput& input) {
    if (!mLoops || !KeepsLooping()) {
        mPosition = std::clamp(lastPosition, 0, mLength - 1);
        Stop();
        return;
    }
    UpdateLoop(input, true);
    if (!mMirrors) return;
    SetDirection(-mDirection);
    mPosition = std::clamp(mLoopStart + mLoopEnd - mPosition, 0, mLength - 1);
}

void SampleVoice::Advance(float frames, const LoopInput& input) {
    mPart += frames;
    const int32_t whole = TruncToInt32(std::floor(mPart));
    mPart -= static_cast<float>(whole);
    if (!(mPart >= 0 && mPart <= 1)) mPart = 0;
    mPosition += whole;
    const bool forwards = frames == 0 ? mDirection >= 0 : frames > 0;
    if (forwards ? mPosition >= mLoopEnd : mPosition < mLoopStart)
        ReachEnd(forwards ? mLoopEnd - 1 : mLoopStart, input);
}

void SampleVoice::StartAt(float frames) {
    mPosition = TruncToInt32(frames);
    mPart = frames - static_cast<float>(mPosition);
    if (!(mPart >= 0 && mPart < 1)) mPart = 0;
    if (mEntry->backward) {
        if (mPosition <= mLoopStart) mPosition = mLoopEnd;
        mPosition = std::clamp(mPosition, 0, mLength - 1);
        SetDirection(-1);
    } else {
        if (mPosition > mLoopEnd) mPosition = mLoopStart;
        mPosition = std::clamp(mPosition, 0, mLength - 1);
        SetDirection(1);
    }
}

// A loop that ends with the gate lets the rest of the sample sound.
void SampleVoice::Release() {
    if (mLoops && mLoopsInRelease) return;
    mLoopStart = 0;
    mLoopEnd = mLength - 1;
}

void SampleVoice::GetPlayPositions(EventVoice, float& start, float& end) const {
    const auto marker = [this](int32_t frame) {
        return static_cast<float>(frame >= 0 && frame < mLength ? frame : -1);
    };
    start = marker(mLoopStart);
    end = marker(mLoopEnd);
}

const TAudioFileMapEntry* FindSample(const TSModul* module, float key, float velocity) {
    const auto toGrid = [](float x) { return TruncToInt32(x == x ? std::clamp(std::fabs(x), 0.0f, 127.0f) : 0); };
    return module->mpSampleMap ? module->mpSampleMap->EntryForKeyVelocity(toGrid(key), toGrid(velocity)) : nullptr;
}
