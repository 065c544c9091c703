#pragma once

#include <numeric>

#include "dsp/kernels/BoundVoices.h"
#include "dsp/kernels/Stereo.h"
#include "dsp/kernels/grains/Jitter.h"

// The level of a cloud's grain over its life, by the module's attack and decay tables.
struct GrainEnvelopeState {
    enum Stage : uint8_t { kWaiting, kAttack, kSustain, kDecay, kStolen };
    static constexpr int32_t kTableSize = 4096;

    Stage mStage = kWaiting;
    float mEnvIndex = 0, mEnvStep = 0;
    float mReleaseLevel = 1;                               // from which it decays
    float mAttackLen = 0, mSustainLen = 0, mDecayLen = 0;  // samples
    int64_t mEventTime = 0;                                // of the next stage
    int64_t mStartTime = 0;

    // Attack and decay are parts of the length; what they leave is held.
    void SetLengths(float length, float attack, float decay) {
        attack = LimitTo(attack, 0, 1e18f);
        decay = LimitTo(decay, 0, 1e18f);
        const float sum = Max(attack + decay, 1);
        mAttackLen = attack / sum * length;
        mDecayLen = decay / sum * length;
        mSustainLen = Max(length - mDecayLen - mAttackLen, 0);
    }
    void Enter(Stage stage, float length) {
        mStage = stage;
        mEnvIndex = 0;
        mEnvStep = kTableSize / (1 + length);
    }
    float GetLevel(const GrainSettings& settings) const {
        const int32_t index = TruncateToInt(Min(mEnvIndex, kTableSize - 1));
        if (mStage == kAttack) return settings.mAttackTable[index];
        return mStage == kSustain ? 1 : settings.mDecayTable[index] * mReleaseLevel;
    }
};

// The grains of one voice of a cloud. One of them waits to be the next; when it starts, another takes its place.
template <class Grain>
class GrainList {
public:
    enum Word { kGTr = 1, kGLn };  // of both clouds, and their event outputs
    enum Input { kPitch, kDirection, kPitchJitter, kPitchSlide };
    static constexpr float kLongest = 0x1p28f;  // samples: a grain, and the time to the next

    GrainList() { std::iota(std::begin(mOrder), std::end(mOrder), 0); }

    // Cloud::StartGrain (v, grain, envelope) sets the grain up with its lengths, and returns the samples to the next
    // start; 0 when starts are suppressed, which puts it off by these lengths.
    template <class Cloud, class Voice>
    void RunEvents(Cloud& cloud, const Voice& v) {
        if (mClock >= mNextEventTime) [[unlikely]]
            RunDueEvents(cloud, AsEventVoice(v));
    }

    // The sum of play (grain) in their envelopes; the voice's time moves on.
    template <class Play>
    Stereo Mix(const GrainSettings& settings, Play play) {
        Stereo sum;
        for (int32_t i = 0; i < mCount; ++i) {
            Node& node = mNodes[mOrder[i]];
            if (node.mStage == Node::kWaiting) continue;
            sum = sum + play(static_cast<Grain&>(node)) * node.GetLevel(settings);
            node.mEnvIndex += node.mEnvStep;
        }
        ++mClock;
        return sum;
    }

    // Above 0 the next grain starts at once; from -1 down none does until a higher value comes.
    void TakeGate(float gate) {
        mSuppress = !(gate > -1);
        if (mSuppress) return;
        for (int32_t i = 0; i < mCount; ++i) {
            Node& node = mNodes[mOrder[i]];
            if (node.mStage == Node::kWaiting && (gate > 0 || node.mEventTime == kAtTheNextGate))
                return Schedule(node, std::max(mClock, mLastStart + 1));
        }
    }
    bool IsSuppressed() const { return mSuppress; }

    template <class Visit>
    void ForEachSounding(Visit visit) {
        for (int32_t i = 0; i < mCount; ++i)
            if (Node& node = mNodes[mOrder[i]]; node.mStage != Node::kWaiting) visit(static_cast<Grain&>(node));
    }

    void Clear() {
        for (int32_t i = 0; i < mCount; ++i) mNodes[mOrder[i]].mStage = Node::kWaiting;
        mCount = 1;
        Schedule(mNodes[mOrder[0]], mClock);
        SeedRandomOnce();
    }

    // ---- What the start of a grain asks for in both clouds

    float DrawPitchJitter(EventVoice v) const {
        const float range = v.Input(kPitchJitter);
        return v.Module()->mpGrainSettings->mPJStatic ? RandomSteps(range, mCount) : RandomBipolar(range);
    }
    // Without a pitch, "D/F" is a factor of the frequency.
    static bool HasFrequencyFactor(EventVoice v) { return !IsWired(v, kPitch) && IsWired(v, kDirection); }
    static float FactorInSemitones(EventVoice v) {
        return static_cast<float>(17.312339782714844 * std::log(std::fabs(double{v.Input(kDirection)})));
    }
    static bool IsBackwards(EventVoice v) { return v.Input(kDirection) < 0; }
    float GetGainCorrection(EventVoice v) const {
        return v.Module()->mpGrainSettings->mGainCorrection ? 1 / std::sqrt(static_cast<float>(std::max(mCount, 2)))
                                                            : 1;
    }
    // What is added to the grain's speed at every sample.
    static float GetSlide(EventVoice v, float speed, float length) {
        return (PitchToRatio(v.Input(kPitchSlide)) - 1) * speed / length;
    }

private:
    static constexpr int32_t kLongestRelease = 64;  // samples, of a grain that makes room for another
    static constexpr int32_t kPoolSize = 128 + kLongestRelease + 2;
    static constexpr int64_t kAtTheNextGate = INT64_MAX;  // for a start that would be put off at every sample
    struct Node : Grain, GrainEnvelopeState {};

    template <class Cloud>
    [[gnu::noinline]] void RunDueEvents(Cloud& cloud, EventVoice v) {
        while (mClock >= mNextEventTime) {
            Node& node = mNodes[mOrder[0]];
            switch (node.mStage) {
                case Node::kWaiting: Start(cloud, v, node); break;
                case Node::kAttack: Enter(node, Node::kSustain, node.mSustainLen); break;
                case Node::kSustain: Enter(node, Node::kDecay, node.mDecayLen); break;
                default: FreeHead(); v.Send(kGTr, 0, kGTr);
            }
        }
    }

    template <class Cloud>
    void Start(Cloud& cloud, EventVoice v, Node& node) {
        mLastStart = mClock;  // a gate that comes of this start waits for the next sample
        const int32_t distance = cloud.StartGrain(v, node, node);
        if (!distance) {
            const float length = node.mAttackLen + node.mSustainLen + node.mDecayLen;
            return Schedule(node, length >= 1 ? mClock + TruncToInt32(length) : kAtTheNextGate);
        }
        node.mStartTime = mClock;
        node.mReleaseLevel = 1;
        Enter(node, Node::kAttack, node.mAttackLen);
        AllocateNextGrain(*v.Module()->mpGrainSettings, distance);
    }

    void Enter(Node& node, typename Node::Stage stage, float length) {
        node.Enter(stage, length);
        Schedule(node, mClock + TruncToInt32(length));
    }

    // Without a grain to steal none is made to wait: the cloud goes on when its last grain has ended.
    void AllocateNextGrain(const GrainSettings& settings, int32_t distance) {
        const auto sounds = [this](uint8_t i) { return mNodes[i].mStage != Node::kStolen; };
        for (auto excess = std::count_if(mOrder, mOrder + mCount, sounds) - settings.mMaxGrains; excess > 0; --excess)
            if (!StealOldest(settings)) return;
        if (mCount < kPoolSize) Schedule(mNodes[mOrder[mCount++]], mClock + distance);
    }

    bool StealOldest(const GrainSettings& settings) {
        Node* oldest = nullptr;
        for (int32_t i = 0; i < mCount; ++i) {
            Node& node = mNodes[mOrder[i]];
            if (node.mStage != Node::kStolen && (!oldest || node.mStartTime < oldest->mStartTime)) oldest = &node;
        }
        if (!oldest) return false;
        const float length = oldest->mAttackLen + oldest->mSustainLen + oldest->mDecayLen;
        oldest->mReleaseLevel = oldest->GetLevel(settings);
        Enter(*oldest, Node::kStolen,
              LimitTo(length - static_cast<float>(mClock - oldest->mStartTime), 0, kLongestRelease));
        return true;
    }

    // The last grain stays, as the one that waits.
    void FreeHead() {
        Node& node = mNodes[mOrder[0]];
        node.mStage = Node::kWaiting;
        if (mCount == 1) return Schedule(node, std::max(mClock, mLastStart + 1));
        std::rotate(mOrder, mOrder + 1, mOrder + mCount--);
        mNextEventTime = mNodes[mOrder[0]].mEventTime;
    }

    // It goes before those that have the same time.
    void Schedule(Node& node, int64_t time) {
        uint8_t* const end = mOrder + mCount;
        uint8_t* const place = std::find(mOrder, end, &node - mNodes);
        std::rotate(mOrder, place, place + 1);
        node.mEventTime = time;
        std::rotate(mOrder, mOrder + 1,
                    std::partition_point(mOrder + 1, end, [&](uint8_t i) { return mNodes[i].mEventTime < time; }));
        mNextEventTime = mNodes[mOrder[0]].mEventTime;
    }

    int64_t mClock = 0, mNextEventTime = 0, mLastStart = -1;
    int32_t mCount = 1;
    bool mSuppress = false;
    uint8_t mOrder[kPoolSize];  // the first mCount by the time of their next stage, then the free ones
    Node mNodes[kPoolSize];
};
