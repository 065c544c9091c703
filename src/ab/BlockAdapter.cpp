/*
 * Takes the device's audio blocks and has the client fill them, at another sample rate or in
 * another block size where needed. ProcessAudioBlock tries the lock and hands the block to
 * RunClient, directly or through Convert, which brings the input to the engine's rate, runs the
 * client and brings the output back. RunClient calls the client or collects blocks of the fixed
 * size first. Carried samples, phases and queued MIDI live on from block to block, so blocks must
 * come in order. Changes of rate or block size hold the lock and end in Rebuild, which drops all
 * of that and sizes the buffers anew.
 */
#include "ab/BlockAdapter.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <new>
#include <numeric>

#include "ab/ImpBase.h"
#include "gp/Timing.h"

namespace ZA::AB {
namespace {

// Rebuild reserves this many messages, and QueueMidi drops what goes beyond, so that the audio
// thread never allocates for them.
constexpr size_t kMidiQueueSize = 4096;

// The next multiple of step, for counts from 0 up: 512 in steps of 6 gives 516, and 0 stays 0.
int32_t RoundUp(int32_t count, int32_t step) { return (count + step - 1) / step * step; }

// What isn't a number is silent, not the loudest value there is.
void Clip(float* samples, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        const float x = samples[i];
        // NaN fails both comparisons and then x == x, which only NaN does. Infinities are caught
        // before that and become 1 or -1. Floating-point options that assume there is no NaN would
        // defeat the last test.
        samples[i] = x > 1 ? 1 : x < -1 ? -1 : x == x ? x : 0;
    }
}

}  // namespace

// One allocation holds all channels, each length samples after the one before. The extra sample
// keeps the request above zero bytes when length is 0, for which calloc may return null and look
// like a failure.
void BlockAdapter::Buffers::Allocate(int32_t length) {
    // Zeros from the system cost nothing until they are used.
    samples.reset(static_cast<float*>(std::calloc(size_t{kNumSlots} * static_cast<size_t>(length) + 1, sizeof(float))));
    if (!samples) throw std::bad_alloc();
    for (int32_t i = 0; i < kNumSlots; ++i) channels[i] = samples.get() + size_t{1} * i * length;
}

void BlockAdapter::Block::Silence(int32_t from) const {
    for (int32_t i = 0; i < numOutputs; ++i) std::fill(outputs[i] + from, outputs[i] + frames, 0.0f);
}

BlockAdapter::BlockAdapter(ImpBase* client) : mpClient(client) { mLock.Create(); }

void BlockAdapter::ForgetClient() {
    // The audio thread holds the lock for a whole block, so once this has it, no call of the
    // client is under way. Later blocks stop at mRunning, which SetSampleRate can't set again
    // without a client.
    const Locked locked(*this);
    mRunning = false;
    mpClient = nullptr;
}

void BlockAdapter::SetConversionEnabled(bool on) {
    const Locked locked(*this);
    mConversionEnabled = on;
    // Switching off while the rates differ stops the audio. Switching on again doesn't start it;
    // SetSampleRate does.
    Rebuild();
}

void BlockAdapter::SetFixedBlockSize(bool on, int32_t size, bool allowSeveral) {
    // A size below 1 counts as off, so RunFixedBlocks never divides by zero.
    on = on && size > 0;
    // Unchanged settings return before the lock, since Rebuild would drop the samples on their
    // way.
    if (on == mFixedBlocks && size == mFixedSize && allowSeveral == mAllowSeveral) return;
    const Locked locked(*this);
    mFixedBlocks = on;
    mFixedSize = size;
    mAllowSeveral = allowSeveral;
    Rebuild();
}

void BlockAdapter::SetMute(bool mute) {
    const Locked locked(*this);
    // Two mutes need two unmutes. One unmute too many stays at 0 and doesn't swallow the next
    // mute.
    mMuteCount = std::max(mMuteCount + (mute ? 1 : -1), 0);
}

void BlockAdapter::SetOverloadGuard(bool on, int32_t percent) {
    // The limit is stored before the switch, because no lock is taken here: whoever sees the guard
    // go on sees its limit too.
    mOverloadPercent = percent;
    mOverloadGuard = on;
}

// Divisor 1 and multiplier 2 run the engine at 96000 on a 48000 device. The inner braces release
// the lock before SetSampleRate takes it for itself. Switching off only forgets the factor; the
// rate follows with the next SetSampleRate.
void BlockAdapter::SetRateFactor(bool on, int32_t divisor, int32_t multiplier) {
    {
        const Locked locked(*this);
        mConversionEnabled = true;
        mRateFactorOn = on;
        if (!on) {
            mFactor = {};
            return;
        }
        if (divisor < 1 || multiplier < 1 || (mFactor.numerator == multiplier && mFactor.denominator == divisor))
            return;
        mFactor = {multiplier, divisor};
    }
    SetSampleRate(mDeviceRate);
}

void BlockAdapter::SetRatio(int32_t numerator, int32_t denominator) {
    // Reducing 2/4 to 1/2 keeps the groups small, and with them the carried samples, whose number
    // is numerator times denominator. Both must be at least 1.
    const int32_t common = std::gcd(numerator, denominator);
    mRatio = {numerator / common, denominator / common};
    mHasRatio = true;
    mInputResampler.Configure(mRatio.denominator, mRatio.numerator, true);
    mOutputResampler.Configure(mRatio.numerator, mRatio.denominator, true);
    mInputResampler.Reset();
    mOutputResampler.Reset();
}

// The first accepted ratio wins, so lower engine rates are preferred to higher ones. For a 96000
// device and a client that takes 48000 but not 96000, 1/1 fails and 1/2 is chosen. When none fits,
// the result is 0 and ratio is left as it was.
int32_t BlockAdapter::FindEngineRate(int32_t rate, Ratio& ratio) const {
    for (const Ratio& tried :
         {Ratio{1, 1}, {1, 2}, {2, 3}, {3, 4}, {1, 3}, {1, 4}, {2, 1}, {3, 2}, {4, 3}, {3, 1}, {4, 1}}) {
        const float factor = static_cast<float>(tried.numerator) / static_cast<float>(tried.denominator);
        const int32_t candidate = static_cast<int32_t>(factor * static_cast<float>(rate));
        if (!mpClient->AcceptsSampleRate(static_cast<float>(candidate))) continue;
        ratio = tried;
        return candidate;
    }
    return 0;
}

// The other one of the two usual rates, when the client accepts it; else 0.
int32_t BlockAdapter::FindOtherRate(int32_t rate) const {
    // These two are 147 to 160, which isn't among the ratios above, so SetSampleRate leaves them
    // to ConvertFreely.
    const int32_t other = rate == 48000 ? 44100 : rate == 44100 ? 48000 : 0;
    return other && mpClient->AcceptsSampleRate(static_cast<float>(other)) ? other : 0;
}

bool BlockAdapter::IsSampleRateUsable(int32_t rate) const {
    if (!mpClient) return false;
    Ratio ratio;
    return mpClient->AcceptsSampleRate(static_cast<float>(rate)) ||
           (mConversionEnabled && (FindEngineRate(rate, ratio) || FindOtherRate(rate)));
}

void BlockAdapter::SetSampleRate(int32_t rate) {
    const Locked locked(*this);
    // Cleared first, so that each early return below leaves the audio silent.
    mRunning = false;
    if (!mpClient || rate < 1) return;
    mDeviceRate = rate;
    int32_t engineRate = rate;
    Ratio ratio;
    if (mpClient->AcceptsSampleRate(static_cast<float>(rate))) {
        if (mRateFactorOn) ratio = mFactor;
        // In 64 bits, since rate times multiplier can exceed 32.
        engineRate = static_cast<int32_t>(int64_t{rate} * ratio.numerator / ratio.denominator);
        SetRatio(ratio.numerator, ratio.denominator);
    } else if ((engineRate = FindEngineRate(rate, ratio))) {
        SetRatio(ratio.numerator, ratio.denominator);
    } else if ((engineRate = FindOtherRate(rate))) {
        mHasRatio = false;
        // A ratio of 1/1 keeps the products of its two numbers, in Rebuild and Convert, at 1.
        mRatio = {};
    } else {
        return;
    }
    mEngineRate = engineRate;
    mpClient->SetSampleRate(static_cast<float>(engineRate));
    // Before Rebuild, which may clear it again when conversion is off.
    mRunning = true;
    Rebuild();
}

// Needs the lock held, because it replaces buffers that the audio thread uses.
void BlockAdapter::Rebuild() {
    const bool converts = mEngineRate != mDeviceRate;
    if (converts && !mConversionEnabled) mRunning = false;
    // A second at the higher rate plus one group: 96000 to 48000 is 1/2 and gives 96002. Without
    // conversion the buffers shrink to nothing.
    mBufferLength =
        converts && mConversionEnabled ? std::max(mEngineRate, mDeviceRate) + mRatio.numerator * mRatio.denominator : 0;
    for (Buffers* buffers : {&mEngineInputs, &mEngineOutputs, &mInputCarry, &mOutputCarry}) {
        buffers->Allocate(mBufferLength);
    }
    mInputCarried = mHasRatio ? mRatio.numerator * mRatio.denominator : 2;  // silence, so that no block lacks input
    mOutputCarried = mOutputCarryStart = 0;
    mCarriesInput = false;
    mInputPhase = {mDeviceRate, mEngineRate};
    mOutputPhase = {mEngineRate, mDeviceRate};
    mInputConverters = {};
    mOutputConverters = {};

    mFixedFill = 0;
    mFixedIdle = true;
    for (Buffers* buffers : {&mFixedInputs, &mFixedOutputs}) buffers->Allocate(mFixedBlocks ? mFixedSize : 0);
    mMidiQueue.clear();
    mMidiQueue.reserve(mFixedBlocks ? kMidiQueueSize : 0);
    mMidiRead = 0;
}

// Frames still waiting in the output carry need no engine frames. At 2/3 with 4 carried, 512
// device frames give 508 * 2 / 3 = 338. This rounds down, while ConvertByRatio takes whole groups
// and may run a few more.
int32_t BlockAdapter::EngineFramesFor(int32_t deviceFrames) const {
    if (mEngineRate == mDeviceRate) return deviceFrames;
    const int64_t frames = std::max(deviceFrames - mOutputCarried, 0);
    if (mHasRatio) return static_cast<int32_t>(frames * mRatio.numerator / mRatio.denominator);
    return static_cast<int32_t>(frames * mEngineRate / mDeviceRate);
}

bool BlockAdapter::ProcessAudioBlock(float** inputs, float** outputs, int32_t numInputs, int32_t numOutputs,
                                     int32_t frames) {
    if (frames <= 0) return true;
    const Block block{inputs, outputs, std::min(numInputs, kNumSlots), std::min(numOutputs, kNumSlots), frames};
    std::unique_lock lock(mLock, std::defer_lock);
    // Not even tried while another thread wants the lock, or block after block could keep that
    // thread out. mRunning is tested again below because it may change before the lock is held.
    if (mRunning && mLockWanted == 0) (void)lock.try_lock();
    // IsOverloaded comes last because it counts blocks and may call the client, which needs the
    // lock and a running adapter.
    if (!lock || !mRunning || mMuteCount > 0 || IsOverloaded(frames)) {
        block.Silence();
        return false;
    }
    const int64_t start = ReadPerformanceCounter();
    if (mEngineRate != mDeviceRate) {
        Convert(block);
    } else {
        RunClient(block);
    }
    if (mClipOutputs) {
        // After the conversion, so that peaks added by the filters are limited too.
        for (int32_t i = 0; i < block.numOutputs; ++i) Clip(outputs[i], frames);
    }
    MeasureLoad(start, ReadPerformanceCounter(), frames);
    return true;
}

// After two blocks in a row that were too much, a second of silence lets the machine recover.
bool BlockAdapter::IsOverloaded(int32_t frames) {
    const bool isTooMuch = mOverloadGuard && mAverageLoad >= static_cast<float>(mOverloadPercent);
    mOverloads = isTooMuch ? mOverloads + 1 : 0;
    if (mOverloads < 2) return false;
    if (mOverloadCountdown <= 0) {
        mOverloadCountdown = mDeviceRate;
        if (mpClient->StopOnOverload()) {
            // The mute lasts until SetMute(false) is called once.
            mMuteCount = 1;
            mAverageLoad = 0;
            mOverloadCountdown = 0;
            return true;
        }
        // Nothing is measured during the silence, so the average must stay at the limit for the
        // countdown to go on. It is no higher, so that one lighter block ends the overload: at a
        // limit of 80, a load of 70 gives 0.3 * 70 + 0.7 * 80 = 77.
        mAverageLoad = static_cast<float>(mOverloadPercent);
    }
    mOverloadCountdown -= frames;
    return mOverloadCountdown > 0;
}

// 100 percent are 91 percent of the time that there is.
void BlockAdapter::MeasureLoad(int64_t start, int64_t end, int32_t frames) {
    const uint32_t ticks = CounterDifference32(start, end);
    if (ticks == 0) return;
    const float scale = static_cast<float>(mDeviceRate) * 110.0f / static_cast<float>(GetPerformanceFrequency());
    // 480 frames at 48000 last 10 ms; a block that took 5 ms counts as 55 percent.
    const float load = static_cast<float>(ticks) / static_cast<float>(frames) * scale;
    mLastLoad = std::min(load, 100.0f);
    mAverageLoad = std::min(0.3f * load + 0.7f * mAverageLoad, 100.0f);
}

void BlockAdapter::RunClient(const Block& block) {
    block.Silence();  // a channel that the client has no use for
    if (mFixedBlocks) return RunFixedBlocks(block);
    mpClient->Process(block.inputs, block.outputs, block.numInputs, block.numOutputs, block.frames);
}

void BlockAdapter::RunFixedBlocks(const Block& block) {
    const bool fits = mAllowSeveral ? block.frames % mFixedSize == 0 : block.frames == mFixedSize;
    if (mFixedIdle && fits) {
        mpClient->Process(block.inputs, block.outputs, block.numInputs, block.numOutputs, block.frames);
        return;
    }
    // Stays false until Rebuild, even if later blocks fit, as going back would break the delay
    // that has begun.
    mFixedIdle = false;
    UpdateTimeInfo(mTimeInfo);
    for (int32_t done = 0; done < block.frames;) {
        // With a size of 256 and blocks of 100, the third block adds 56, runs the client and
        // leaves 44 for the next.
        const int32_t count = std::min(block.frames - done, mFixedSize - mFixedFill);
        for (int32_t i = 0; i < block.numInputs; ++i) {
            float* target = mFixedInputs.channels[i] + mFixedFill;
            if (block.inputs[i]) {
                std::copy_n(block.inputs[i] + done, count, target);
            } else {
                std::fill_n(target, count, 0.0f);
            }
        }
        for (int32_t i = 0; i < block.numOutputs; ++i) {
            // These are results of the previous client block at the same position, zeros at first.
            // That makes the delay exactly mFixedSize, and they must be copied before Process
            // overwrites them.
            std::copy_n(mFixedOutputs.channels[i] + mFixedFill, count, block.outputs[i] + done);
        }
        // Must come before mFixedFill moves on, since the offsets are counted from it.
        QueueMidi(done, done + count);
        done += count;
        mFixedFill += count;
        if (mFixedFill < mFixedSize) continue;
        mMidiRead = 0;
        mpClient->Process(mFixedInputs.channels, mFixedOutputs.channels, block.numInputs, block.numOutputs, mFixedSize);
        mMidiQueue.clear();
        mMidiRead = 0;
        mFixedFill = 0;
    }
}

// Messages go into the block that their samples go into.
void BlockAdapter::QueueMidi(int32_t from, int32_t to) {
    BridgeMidiEvent event;
    for (int32_t at = from, next; at >= 0 && at < to; at = next) {
        while (GetNextDeviceMidiEvent(at, event, BridgeMidiEvent::kAny, next)) {
            // With 200 frames already there, a message 30 frames into this piece gets offset 230.
            event.offset = at - from + mFixedFill;
            if (mMidiQueue.size() < mMidiQueue.capacity()) mMidiQueue.push_back(event);
        }
    }
}

bool BlockAdapter::GetMidiEvent(int32_t offset, BridgeMidiEvent& event, int32_t kind, int32_t* next) {
    int32_t found = -1;
    bool isHere = false;
    if (!mFixedBlocks || mFixedIdle) {
        isHere = GetNextDeviceMidiEvent(offset, event, kind, found);
    } else {
        // Messages of other kinds are passed over for good, until RewindMidiEvents.
        while (mMidiRead < mMidiQueue.size() && kind != BridgeMidiEvent::kAny && mMidiQueue[mMidiRead].kind != kind) {
            ++mMidiRead;
        }
        if (mMidiRead < mMidiQueue.size()) {
            // A message at another offset stays in the queue, and next tells the caller where it
            // is.
            found = mMidiQueue[mMidiRead].offset;
            isHere = found == offset;
            if (isHere) event = mMidiQueue[mMidiRead++];
        }
    }
    if (next) *next = found;
    return isHere;
}

void BlockAdapter::RewindMidiEvents() {
    mMidiRead = 0;
    if (!mFixedBlocks || mFixedIdle) RewindDeviceMidi();
}

void BlockAdapter::Convert(const Block& block) {
    // A block longer than a second can't be held.
    if (block.frames > mBufferLength - 2 * mRatio.numerator * mRatio.denominator) return block.Silence();
    if (mHasRatio) {
        ConvertByRatio(block);
    } else {
        ConvertFreely(block);
    }
}

// The block's input behind what is left of those before.
const float* BlockAdapter::CarryInput(const Block& block, int32_t channel) {
    // mInputCarried isn't moved here, as every channel must append at the same place. The callers
    // update it once, after the last channel.
    float* carry = mInputCarry.channels[channel];
    if (block.inputs[channel]) {
        std::copy_n(block.inputs[channel], block.frames, carry + mInputCarried);
    } else {
        std::fill_n(carry + mInputCarried, block.frames, 0.0f);
    }
    return carry;
}

void BlockAdapter::DropInput(int32_t channel, int32_t taken, int32_t added) {
    float* carry = mInputCarry.channels[channel];
    // The two ranges may overlap, hence memmove. With 6 carried, 512 added and 516 taken, the last
    // 2 move to the front.
    std::memmove(carry, carry + taken, sizeof(float) * static_cast<size_t>(mInputCarried + added - taken));
}

// The filters take whole groups. What a block has less or more is carried over, on the way in and on the way out.
void BlockAdapter::ConvertByRatio(const Block& block) {
    const auto [numerator, denominator] = mRatio;
    const int32_t carried = std::min(mOutputCarried, block.frames);
    for (int32_t i = 0; i < block.numOutputs; ++i) {
        std::copy_n(mOutputCarry.channels[i] + mOutputCarryStart, carried, block.outputs[i]);
    }
    mOutputCarried -= carried;
    mOutputCarryStart += carried;
    const int32_t wanted = block.frames - carried;
    // Once a block has carried input, later ones do too, until Rebuild. At 2/3, a block of 480
    // passes directly. One of 512 takes 516, leaving 4 frames of output and 2 of input; the two
    // carries add up to one group of 6, so the input never runs short.
    const bool isWhole = !mCarriesInput && wanted % denominator == 0;
    const int32_t taken = isWhole ? wanted : RoundUp(wanted, numerator * denominator);
    const int32_t engineFrames = taken / denominator * numerator;
    // Matters when the engine is faster: from 48000 to 96000, a block of 60000 would need 120000
    // frames, more than the 96002 there are.
    if (engineFrames > mBufferLength) return block.Silence();

    mCarriesInput = !isWhole;
    for (int32_t i = 0; i < block.numInputs; ++i) {
        const float* source = mCarriesInput ? CarryInput(block, i) : block.inputs[i];
        if (source) mInputResampler.Convert(source, mEngineInputs.channels[i], taken, i);
        if (mCarriesInput) DropInput(i, taken, block.frames);
    }
    if (mCarriesInput) mInputCarried += block.frames - taken;
    // The output carry filled the whole block, and what is left of it must not be overwritten.
    if (taken == 0) return;

    RunClient({mEngineInputs.channels, mEngineOutputs.channels, block.numInputs, block.numOutputs, engineFrames});
    for (int32_t i = 0; i < block.numOutputs; ++i) {
        // The carry can be written from its start, because a block that wants more frames has used
        // it up.
        float* target = taken == wanted ? block.outputs[i] + carried : mOutputCarry.channels[i];
        mOutputResampler.Convert(mEngineOutputs.channels[i], target, engineFrames, i);
        if (taken != wanted) std::copy_n(target, wanted, block.outputs[i] + carried);
    }
    mOutputCarryStart = wanted;
    mOutputCarried = taken - wanted;
}

// The engine makes what the device's frames need, and gets as much as it makes; a sample or two wait in between.
void BlockAdapter::ConvertFreely(const Block& block) {
    // Counted backwards from the output: 480 frames at 48000 need about 441 at 44100. Both counts
    // must be made before the phases advance, as the converters start from the same positions.
    const int32_t engineFrames = mOutputPhase.CountInputs(block.frames);
    const int32_t taken = mInputPhase.CountInputs(engineFrames);
    for (int32_t i = 0; i < block.numInputs; ++i) {
        mInputConverters[i].Convert(CarryInput(block, i), mEngineInputs.channels[i], engineFrames, mInputPhase);
        DropInput(i, taken, block.frames);
    }
    mInputCarried += block.frames - taken;
    // Only after the loop, so that all channels are converted from the same phase.
    mInputPhase.Advance(engineFrames);
    // A very short block may need no new engine frame; the client isn't called then.
    if (engineFrames > 0) {
        RunClient({mEngineInputs.channels, mEngineOutputs.channels, block.numInputs, block.numOutputs, engineFrames});
    }
    for (int32_t i = 0; i < block.numOutputs; ++i) {
        mOutputConverters[i].Convert(mEngineOutputs.channels[i], block.outputs[i], block.frames, mOutputPhase);
    }
    mOutputPhase.Advance(block.frames);
}

}  // namespace ZA::AB
