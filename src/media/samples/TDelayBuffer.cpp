/*
 * Allocates the voice buffers of a delay module and replaces them as a set when the length, voice
 * count or sample rate changes. The new set is complete before Install takes the lock and swaps it
 * in, so a lack of memory shows while the old one is still whole. SetLength and ApplySampleRate
 * then restore their numbers, while SetNumVoices ends without voices. TakeOver instead exchanges
 * single voices with another buffer, to keep what they hold.
 */
#include "media/samples/TDelayBuffer.h"

#include <algorithm>
#include <cmath>
#include <exception>

#include "media/files/TAudioFile.h"
#include "media/samples/MediaLock.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "platform/System.h"
#include "tools/TMessageText.h"

namespace {

constexpr int32_t kDelayMargin = 3;
constexpr int32_t kShortest = 2;    // delay kernels write before they look at the length
constexpr int32_t kVoiceGroup = 4;  // so many voices are computed at once

// Above one voice, counts go up to whole groups: 5 becomes (5 + 3) / 4 * 4 = 8. 0 and 1 stay, and
// negative counts become 0.
int32_t RoundVoices(int32_t count) {
    if (count <= 1) return std::max(count, 0);
    return std::min((count + kVoiceGroup - 1) / kVoiceGroup * kVoiceGroup, kMaxVoices);
}

}  // namespace

TDelayBuffer::TDelayBuffer(TSModul* owner, int32_t voices, int32_t length, bool isInMs)
    : mOwner(owner), mSampleRate(owner->mpEnsemble->mSampleRate) {
    mLength = isInMs ? MsToSamples(length) : length;
    mVoices = MakeVoices(RoundVoices(voices));
}

int32_t TDelayBuffer::MsToSamples(int32_t ms) const {
    // Rounds up so that the delay never falls short: 1 ms at 44100 Hz is 44.1, so 45 frames. The
    // limit keeps the conversion to an integer in range.
    const float frames = std::ceil(static_cast<float>(mSampleRate) * static_cast<float>(ms) / 1000);
    return static_cast<int32_t>(std::clamp(frames, 0.0f, 1073741824.0f));
}

// The system grants more than it has, and would only find out when the audio thread first writes there.
TDelayBuffer::Voices TDelayBuffer::MakeVoices(int32_t count) const {
    if (int64_t{count} * mLength * int64_t{sizeof(float)} > platform::GetMemorySize() / 2) throw std::bad_alloc();
    Voices voices(count);
    for (auto& voice : voices) {
        voice.mMemory =
            std::make_unique<TAudioBuf>(true, false, 32, 1, mSampleRate, std::max(mLength, kShortest), kDelayMargin);
    }
    return voices;
}

// The audio thread must not be inside a kernel while the module's records learn the new addresses. The old buffers
// go when it can't see them any more.
void TDelayBuffer::Install(Voices voices) {
    const MediaLock lock(mOwner->mpEnsemble);
    mVoices.swap(voices);
    // The records belong to the buffer the module is using; another one must not touch them.
    if (mOwner->mpDelay == this) mOwner->ResizeDelayState(false);
}

void TDelayBuffer::SetLength(int32_t frames) {
    const int32_t before = mLength;
    mLength = frames;
    try {
        Install(MakeVoices(GetNumVoices()));
    } catch (const std::exception& error) {
        mLength = before;
        ShowTextMessageOk(TStr("Couldn't change maximum Delay Time!\n") + error.what());
    }
}

void TDelayBuffer::SetNumVoices(int32_t count) {
    count = RoundVoices(count);
    if (count == GetNumVoices()) return;
    try {
        Voices voices = MakeVoices(count);
        // 0 stands for no voice. Going from 8 voices to 4 moves a selected 6 to 4, and a 0 returns
        // to 1 once there are voices again.
        mSelectedVoice = std::min(count, std::max(mSelectedVoice, 1));
        Install(std::move(voices));
    } catch (...) {
        mSelectedVoice = 0;
        Install({});
        throw;
    }
}

void TDelayBuffer::TakeOver(TDelayBuffer& old, int32_t voices, bool onlyFrozen) {
    // Voices are swapped, not converted, so both sides must agree in length and rate. The frozen
    // position travels along.
    if (old.mLength != mLength || old.mSampleRate != mSampleRate) return;
    const int32_t count = std::min({voices, GetNumVoices(), old.GetNumVoices()});
    for (int32_t i = 0; i < count; ++i)
        if (!onlyFrozen || old.mVoices[i].mFrozenAt != kNotFrozen) std::swap(mVoices[i], old.mVoices[i]);
}

void TDelayBuffer::ApplySampleRate() {
    const int32_t rate = mOwner->mpEnsemble->mSampleRate;
    if (rate == mSampleRate) return;
    const int32_t oldRate = mSampleRate, oldLength = mLength;
    const float ms = static_cast<float>(mLength) / static_cast<float>(mSampleRate) * 1000;
    // MsToSamples uses mSampleRate, so the new rate must be set first. 44100 frames at 44100 Hz
    // are 1000 ms, which gives 48000 frames at 48000 Hz.
    mSampleRate = rate;
    mLength = MsToSamples(static_cast<int32_t>(ms));
    try {
        Install(MakeVoices(GetNumVoices()));
    } catch (const std::exception& error) {
        mSampleRate = oldRate;
        mLength = oldLength;
        ThrowError(TStr("A DelayBuffer couldn't be adjusted to the new Samplerate. ") + error.what());
    }
}

void TDelayBuffer::SetSelectedVoice(int32_t number) {
    if (number >= 1 && number <= GetNumVoices()) mSelectedVoice = number;
}

void TDelayBuffer::SaveToFile(const ZA::GP::FileName& target) const {
    try {
        // With no voice selected the index is -1; at() throws, and the user gets the message
        // below.
        TAudioFile::Save(target, *mVoices.at(mSelectedVoice - 1).mMemory, {.loopEnd = mLength - 1}, nullptr, mLength);
    } catch (const std::exception& error) {
        ShowTextMessageOk(TStr("Couldn't save audio data to file ") + target.GetFileName() + "!\n" + error.what());
    }
}
