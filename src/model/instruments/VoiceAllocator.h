#pragma once

#include <bitset>

#include "model/Forward.h"

// Gives notes their voices: free ones first, then the earliest started; in unison, and with pedals. A voice remembers
// the key that started it, and ends with that key whatever note it plays by now.
class VoiceAllocator {
public:
    enum AssignMode : int32_t { kOldest = 0, kReassign = 1, kNewest = 2, kNearest = 4 };
    static constexpr int32_t kNeverPlayed = -300;  // -300 - n: played note n and was released

    explicit VoiceAllocator(TInstr* instrument) : mpInstr(instrument) {}

    void Reset();
    void Resize(int32_t oldCount);
    void LimitUnison();  // to the voices there are
    void NoteOn(int32_t note, float velocity, bool transpose, EventContext ctx);
    void NoteOff(int32_t note, float velocity, bool transpose, EventContext ctx);
    void SustainOn();
    void SustainOff(EventContext ctx);
    void HoldOn();
    void HoldOff(EventContext ctx);
    bool IsKeyDown(int32_t key) const { return mKeysDown[key]; }
    bool IsKeyHeard(int32_t key) const;  // it is down, or a pedal holds its note
    int32_t GetLatest() const;           // the voice that a note has begun last
    int32_t PickVoice(int32_t step, int32_t anchor, int32_t note);
    void MarkFree(int32_t voice);
    void MoveAfter(int32_t after, int32_t voice);

    int32_t mNext[kMaxVoices], mPrev[kMaxVoices];
    int32_t mNote[kMaxVoices];
    int32_t mKey[kMaxVoices] = {};
    int32_t mTurn[kMaxVoices] = {};     // of its note among all of the ensemble
    int64_t mBegunAt[kMaxVoices] = {};  // as of outputs (TOutPort::mSpokenAt)
    float mVelocity[kMaxVoices] = {}, mOffVelocity[kMaxVoices] = {};
    int32_t mUnison[kMaxVoices] = {};
    int32_t mSustained[kMaxVoices] = {};
    int32_t mHeld[kMaxVoices] = {};
    float mPressure[kMaxVoices];  // below 0: none has come yet
    int32_t mLatestEnded = 0, mLatestPressed = 0;
    int32_t mLastFree = -1;
    int32_t mHead = 0;
    int32_t mNumVoices = 1;
    int32_t mNumUnison = 1;
    int32_t mMinUnison = 1;
    int32_t mSustainPedal = 0;
    int32_t mAssignMode = kOldest;
    int32_t mDisplayVoice = 0;
    TInstr* mpInstr;

private:
    static constexpr int32_t kNumKeys = 256;  // of MIDI ports, then those of connections, which play untransposed
    static int32_t KeyOf(int32_t note, bool transpose) { return (note & 127) + (transpose ? 0 : kNumKeys / 2); }

    // What a note's voices tell each other apart by: 0 for the first, then downwards.
    int32_t UnisonValue(int32_t step) const { return step == 0 ? 0 : mNumUnison - step; }
    void Clear(int32_t voice);
    void Grow(int32_t first);
    void Shrink();
    int32_t FindSameNote(int32_t note, int32_t unison) const;
    int32_t FindNearest(int32_t note) const;
    int32_t Steal(int32_t step, int32_t anchor);
    void EndUnlessHeld(int32_t voice, float velocity, EventContext ctx);

    std::bitset<kNumKeys> mKeysDown;
    bool mKeyIsDown[kMaxVoices] = {};  // false also when the key has come up and been struck again since
};
