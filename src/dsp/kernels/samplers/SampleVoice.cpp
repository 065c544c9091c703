#include "dsp/kernels/samplers/SampleVoice.h"

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/Float4.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"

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

void SampleVoice::Attach(const TAudioFileMapEntry* entry, bool isOscillator, float secondsPerSample) {
    mEntry = entry;
    mIsOscillator = isOscillator;
    mSecondsPerSample = secondsPerSample;
    if (!entry) {
        mLength = mLoopEnd = 1;
        mFramesPerMs = 1;
        mPosition = mLoopStart = 0;
        mChannels[0] = mChannels[1] = SilenceBlock.mValues;
        Stop();
        return;
    }
    const TAudioBuf& buffer = *entry->sample->buffer;
    for (int c = 0; c < 2; ++c) {
        const int32_t channel = std::min(c, buffer.channelCount - 1);
        mChannels[c] = reinterpret_cast<const float*>(buffer.SampleAddress(0, channel));
    }
    mLength = std::max(buffer.length, 1);
    mFramesPerMs = static_cast<float>(buffer.sampleRate) * 0.001f;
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
    if (!mLoops || (mGate == 0 && !mLoopsInRelease)) {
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
    if (frames >= 0 ? mPosition >= mLoopEnd : mPosition < mLoopStart)
        ReachEnd(frames >= 0 ? mLoopEnd - 1 : mLoopStart, input);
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

// ---- The module's map

const TAudioFileMapEntry* FindSample(const TSModul* module, float key, float velocity) {
    const auto toGrid = [](float x) { return TruncToInt32(x == x ? std::clamp(std::fabs(x), 0.0f, 127.0f) : 0); };
    return module->mpSampleMap ? module->mpSampleMap->EntryForKeyVelocity(toGrid(key), toGrid(velocity)) : nullptr;
}

void SelectSample(ModuleRuntimeRecord* record, int32_t voice, const TAudioFileMapEntry* entry, EventContext ctx) {
    TSModul* module = record->mpModule;
    record->Voice<SampleVoice>(voice).Attach(entry, module->mOptionBits & TSModul::kOscillatorMode,
                                             record->mRateConstant);
    if (module->mpCurEntry != entry) {
        module->mpCurEntry = const_cast<TAudioFileMapEntry*>(entry);
        module->RefreshPanelViews(kRefreshContent);
    }
    if (!entry) return;
    module->mpSampleMap->lastPlayed = entry->listPosition;
    const TAudioBuf& buffer = *entry->sample->buffer;
    if (record->mNumEventOutputs > 0)
        EventVoice(record, voice, ctx)
            .Send(0, static_cast<float>(buffer.length) * 1000 / static_cast<float>(buffer.sampleRate));
}

void SampleVoices::Refresh() {
    ModuleRuntimeRecord* record = mModule->mpMem;
    if (!record || record->mpVoiceStates != this) return;
    for (int32_t i = 0; i < record->mNumVoices; ++i) {
        SampleVoice& voice = (*this)[i];
        const float key = voice.mKey >= 0 ? static_cast<float>(voice.mKey) : voice.mPitch;
        SelectSample(record, i, FindSample(mModule, key, static_cast<float>(std::max(voice.mVelocity, 0))),
                     kGuiContext);
    }
}
