#pragma once
#include <array>
#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <vector>

#include "ab/BridgeMidiEvent.h"
#include "ab/CubicConverter.h"
#include "ab/RationalResampler.h"
#include "ab/TransportTimeInfo.h"
#include "gp/CriticalSection.h"
#include "gp/PostponedMessages.h"

namespace ZA::AB {

class ImpBase;

// One block on its way between a device and the client: other rates, blocks of a fixed size, load, overload and mute.
// Whatever changes the adapter takes its lock; the audio thread only tries it and is silent for a block when it can't.
class BlockAdapter {
public:
    static constexpr int32_t kNumSlots = 32;

    explicit BlockAdapter(ImpBase* client);
    virtual ~BlockAdapter() = default;
    BlockAdapter(const BlockAdapter&) = delete;
    BlockAdapter& operator=(const BlockAdapter&) = delete;

    int32_t GetDeviceRate() const { return mDeviceRate; }
    int32_t GetEngineRate() const { return mEngineRate; }
    void SetSampleRate(int32_t deviceRate);  // chooses the engine's
    bool IsSampleRateUsable(int32_t rate) const;
    void SetConversionEnabled(bool on);
    bool IsConversionEnabled() const { return mConversionEnabled; }
    // The engine runs at the device's rate times multiplier / divisor.
    void SetRateFactor(bool on, int32_t divisor, int32_t multiplier);
    // The client gets blocks of this size only, one block late; or multiples of it, when several are allowed.
    void SetFixedBlockSize(bool on, int32_t size, bool allowSeveral);

    void SetMute(bool mute);  // counted
    void SetClipOutputs(bool on) { mClipOutputs = on; }
    void SetOverloadGuard(bool on, int32_t percent);
    virtual bool IsAudioRunning() const { return mRunning && mMuteCount == 0; }
    float GetLastLoad() const { return mLastLoad; }  // percent

    // next is the offset of the message that was found or is the next, or -1.
    bool GetMidiEvent(int32_t offset, BridgeMidiEvent& event, int32_t kind, int32_t* next);
    void RewindMidiEvents();

    // On the audio thread. At most 32 buffers each way. False: the client wasn't asked, and all is silent.
    bool ProcessAudioBlock(float** inputs, float** outputs, int32_t numInputs, int32_t numOutputs, int32_t frames);

    ImpBase* GetClient() const { return mpClient; }
    void ForgetClient();

protected:
    // Changes of the adapter from other threads.
    class Locked {
    public:
        explicit Locked(BlockAdapter& adapter) : mAdapter(adapter) {
            ++mAdapter.mLockWanted;
            mAdapter.mLock.Enter();
        }
        ~Locked() {
            mAdapter.mLock.Leave();
            --mAdapter.mLockWanted;
        }

    private:
        PostponedMessages mMessages;  // the sound's thread waits meanwhile
        BlockAdapter& mAdapter;
    };

    virtual bool GetNextDeviceMidiEvent(int32_t offset, BridgeMidiEvent& event, int32_t kind, int32_t& next) = 0;
    virtual void RewindDeviceMidi() = 0;
    virtual void UpdateTimeInfo(TransportTimeInfo& info) = 0;
    int32_t EngineFramesFor(int32_t deviceFrames) const;

private:
    struct Buffers {
        std::unique_ptr<float, decltype(&std::free)> samples{nullptr, std::free};
        float* channels[kNumSlots] = {};
        void Allocate(int32_t length);
    };
    struct Block {
        float** inputs;
        float** outputs;
        int32_t numInputs;
        int32_t numOutputs;
        int32_t frames;
        void Silence(int32_t from = 0) const;
    };
    struct Ratio {
        int32_t numerator = 1;  // engine frames per denominator device frames
        int32_t denominator = 1;
    };

    void SetRatio(int32_t numerator, int32_t denominator);
    int32_t FindEngineRate(int32_t rate, Ratio& ratio) const;
    int32_t FindOtherRate(int32_t rate) const;
    void Rebuild();
    bool IsOverloaded(int32_t frames);
    void MeasureLoad(int64_t start, int64_t end, int32_t frames);
    void RunClient(const Block& block);
    void RunFixedBlocks(const Block& block);
    void QueueMidi(int32_t from, int32_t to);
    const float* CarryInput(const Block& block, int32_t channel);
    void DropInput(int32_t channel, int32_t taken, int32_t added);
    void Convert(const Block& block);
    void ConvertByRatio(const Block& block);
    void ConvertFreely(const Block& block);

    ImpBase* mpClient;
    std::atomic<int32_t> mEngineRate = 44100;
    std::atomic<int32_t> mDeviceRate = 44100;
    std::atomic<bool> mRunning = true;
    std::atomic<bool> mClipOutputs = false;
    std::atomic<int32_t> mMuteCount = 0;
    std::atomic<int32_t> mLockWanted = 0;
    ZA::GP::CriticalSection mLock;

    // Conversion
    bool mConversionEnabled = false;
    bool mHasRatio = true;  // a small one, else the rates are converted freely
    Ratio mRatio;
    bool mRateFactorOn = false;
    Ratio mFactor;  // multiplier and divisor
    int32_t mBufferLength = 0;
    Buffers mEngineInputs, mEngineOutputs;
    Buffers mInputCarry;   // what the device delivered and the engine hasn't had
    Buffers mOutputCarry;  // what the engine made and the device hasn't had
    int32_t mInputCarried = 0;
    int32_t mOutputCarried = 0;
    int32_t mOutputCarryStart = 0;
    bool mCarriesInput = false;  // from the first block on that is no whole number of groups
    RatePhase mInputPhase, mOutputPhase;
    RationalResampler mInputResampler{kNumSlots};
    RationalResampler mOutputResampler{kNumSlots};
    std::array<CubicConverter, kNumSlots> mInputConverters, mOutputConverters;

    // Blocks of a fixed size
    bool mFixedBlocks = false;
    bool mAllowSeveral = false;
    int32_t mFixedSize = 0;
    int32_t mFixedFill = 0;  // frames of the next block that are there
    bool mFixedIdle = true;  // until a block has another size
    Buffers mFixedInputs, mFixedOutputs;
    std::vector<BridgeMidiEvent> mMidiQueue;  // of the next block; never grows while playing
    size_t mMidiRead = 0;
    TransportTimeInfo mTimeInfo;

    // Load
    float mAverageLoad = 0;
    std::atomic<float> mLastLoad = 0;
    std::atomic<bool> mOverloadGuard = false;
    std::atomic<int32_t> mOverloadPercent = 100;
    int32_t mOverloads = 0;          // blocks in a row
    int32_t mOverloadCountdown = 0;  // frames of silence
};

}  // namespace ZA::AB
