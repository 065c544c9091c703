/*
 * Hands an instrument's voices to notes and takes them back once key and pedals let go. A note-on
 * picks one voice per unison step, from the free part of the ring or by stealing, and starts it in
 * the slave and the instrument. Note-offs and pedal releases share one test, which stops a voice
 * that nothing holds and queues it behind the other free ones. The links, mHead, mLastFree and
 * mNote describe one state and must change together. Reset has to run before the first note, since
 * the constructor sets neither links nor notes.
 */
#include "model/instruments/VoiceAllocator.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <limits>
#include <utility>

#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"

// The voices form a ring. From mHead to mLastFree lie the free ones, the earliest freed first; behind them the
// sounding ones, the earliest started first.

namespace {

// Released voices keep their note in coded form: -300 is never played, -360 a released 60, and
// both count as free.
bool IsFree(int32_t note) { return note <= VoiceAllocator::kNeverPlayed; }

}  // namespace

void VoiceAllocator::Clear(int32_t voice) {
    mNote[voice] = kNeverPlayed;
    mTurn[voice] = 0;
    mPressure[voice] = -1;
    mSustained[voice] = mHeld[voice] = 0;
    mKeyIsDown[voice] = false;
    mpInstr->mVoicesSlave->ClearSlaveVoice(voice);
}

void VoiceAllocator::Reset() {
    for (int32_t v = 0; v < kMaxVoices; ++v) Clear(v);
    mKeysDown.reset();
    for (int32_t v = 0; v < mNumVoices; ++v) {
        mNext[v] = (v + 1) % mNumVoices;
        mPrev[v] = (v + mNumVoices - 1) % mNumVoices;
    }
    mHead = 0;
    mLastFree = mNumVoices - 1;
    mSustainPedal = 0;
}

void VoiceAllocator::Resize(int32_t oldCount) {
    const int32_t count = mNumVoices;
    // mNumVoices holds the new count already. Clear leaves the ring links alone, because Shrink
    // follows those of dropped voices to find the survivors.
    for (int32_t v = std::min(oldCount, count); v < std::max(oldCount, count); ++v) Clear(v);
    if (count > oldCount)
        Grow(oldCount);
    else if (count < oldCount)
        Shrink();
    if (mDisplayVoice >= count) mDisplayVoice = mHead;
}

void VoiceAllocator::LimitUnison() {
    // Unison goes first, as it bounds the minimum: 8 and 4 with only 2 voices become 2 and 2.
    mNumUnison = std::min(mNumUnison, mNumVoices);
    mMinUnison = std::min(mMinUnison, mNumUnison);
}

void VoiceAllocator::Grow(int32_t first) {
    const int32_t last = mNumVoices - 1;
    const int32_t before =
        mLastFree < 0 ? mPrev[mHead] : mHead;  // new voices are free: they lie in front of all that sound
    // From 4 to 6 voices with none free and head 0, voices 4 and 5 go in front of 0 and the head
    // moves to 4. If some are free, the new ones go right behind the head, which stays first in
    // line.
    const int32_t after = mNext[before];
    for (int32_t v = first; v <= last; ++v) {
        mPrev[v] = v == first ? before : v - 1;
        mNext[v] = v == last ? after : v + 1;
    }
    mNext[before] = first;
    mPrev[after] = last;
    if (mLastFree < 0) {
        mHead = first;
        mLastFree = last;
    } else if (mLastFree == mHead) {
        mLastFree = last;
    }
}

void VoiceAllocator::Shrink() {
    const int32_t count = mNumVoices;
    // Backs up to the nearest free voice that survives, or to -1 if there is none. This must
    // precede the move of mHead, which is where the walk stops.
    if (mLastFree >= count) {
        while (mLastFree >= count && mLastFree != mHead) mLastFree = mPrev[mLastFree];
        if (mLastFree >= count) mLastFree = -1;
    }
    while (mHead >= count) mHead = mNext[mHead];
    for (int32_t v = 0; v < count; ++v) {
        if (mNext[v] >= count) {
            int32_t next = mNext[v];
            while (next >= count) next = mNext[next];
            mNext[v] = next;
            mPrev[next] = v;
        }
        if (mPrev[v] >= count) {
            int32_t previous = mPrev[v];
            while (previous >= count) previous = mPrev[previous];
            mPrev[v] = previous;
            mNext[previous] = v;
        }
    }
}

void VoiceAllocator::NoteOn(int32_t note, float velocity, bool transpose, EventContext ctx) {
    const int32_t played = mpInstr->TransposeNote(note, transpose), key = KeyOf(note, transpose);
    mKeysDown.set(key);
    std::atomic_ref<int32_t>{mDisplayVoice} = mHead;
    int32_t anchor = mHead;
    for (int32_t step = 0; step < mNumUnison; ++step) {
        const int32_t voice = PickVoice(step, anchor, played);
        if (voice < 0) break;
        mNote[voice] = played;
        mKey[voice] = key;
        mTurn[voice] = ++mpInstr->mEnsemble->mNumNotes;
        mBegunAt[voice] = mpInstr->mEnsemble->TakeNextTime(ctx);
        mVelocity[voice] = velocity;
        mKeyIsDown[voice] = true;
        mUnison[voice] = UnisonValue(step);
        mpInstr->mVoicesSlave->StartSlaveVoice(voice, note, mUnison[voice], transpose);
        mpInstr->StartVoice(voice, velocity, ctx);
        // A pedal's hold belonged to the voice's former note; the new one starts without it.
        mSustained[voice] = mHeld[voice] = 0;
        // The next step's voice goes in front of this one, so this note's voices stay together at
        // the end of the ring, where Steal leaves them out.
        anchor = voice;
    }
    mpInstr->ReleasePressed(ctx);  // by a note that a pedal held until now
}

int32_t VoiceAllocator::GetLatest() const { return static_cast<int32_t>(std::ranges::max_element(mTurn) - mTurn); }

int32_t VoiceAllocator::PickVoice(int32_t step, int32_t anchor, int32_t note) {
    int32_t voice = mAssignMode & kReassign ? FindSameNote(note, UnisonValue(step)) : -1;
    // Reassign may have found a sounding voice, so it is tried even when none is free.
    if (voice < 0 && mLastFree < 0) return Steal(step, anchor);
    if (voice < 0) {
        voice = mAssignMode & kNewest ? mLastFree : mAssignMode & kNearest ? FindNearest(note) : mHead;
    }
    // Takes the voice out of the free run while its neighbours are still linked in the old order.
    // If it was both ends of the run, none is free any more.
    if (voice == mHead) {
        mHead = mNext[voice];
        if (voice == mLastFree) mLastFree = -1;
    } else if (voice == mLastFree) {
        mLastFree = mPrev[voice];
    }
    if (voice != anchor) MoveAfter(mPrev[anchor], voice);
    return voice;
}

int32_t VoiceAllocator::FindSameNote(int32_t note, int32_t unison) const {
    for (int32_t v = 0; v < mNumVoices; ++v)
        if ((mNote[v] == note || mNote[v] == kNeverPlayed - note) && mUnison[v] == unison) return v;
    return -1;
}

int32_t VoiceAllocator::FindNearest(int32_t note) const {
    constexpr int32_t kSounding = 100000;  // farther than any free voice
    int32_t best = mHead, bestDistance = std::numeric_limits<int32_t>::max();
    for (int32_t v = 0; v < mNumVoices; ++v) {
        // Decodes a released note: 60 against a released 64 gives 60 - 364 + 300 = -4, distance
        // 16. A voice never played counts as note 0.
        const int32_t interval = IsFree(mNote[v]) ? note + mNote[v] - kNeverPlayed : note - mNote[v];
        const int32_t distance = interval * interval + (IsFree(mNote[v]) ? 0 : kSounding);
        if (distance < bestDistance) {
            best = v;
            bestDistance = distance;
        }
    }
    return best;
}

// Takes a sounding voice: the last of a unison first, among equals the earliest started. Voices that this note has
// taken already are left alone, and so are first voices once it has its least number. -1 when none is left.
int32_t VoiceAllocator::Steal(int32_t step, int32_t anchor) {
    // At step 0 the walk starts at end itself, so the loop tests last and covers the whole ring.
    // At later steps end is this note's first voice.
    const int32_t end = mPrev[mHead];
    int32_t voice = -1;
    int32_t v = mPrev[anchor];
    do {
        if (voice < 0 || mUnison[v] >= mUnison[voice]) voice = v;
        v = mPrev[v];
    } while (v != end);
    // With a minimum of 1, step 2 gives up if the highest unison value left is 1.
    if (step >= mMinUnison && mUnison[voice] < step) return -1;
    if (voice == mHead) mHead = mNext[voice];
    if (voice != anchor) MoveAfter(mPrev[anchor], voice);
    return voice;
}

void VoiceAllocator::MoveAfter(int32_t after, int32_t voice) {
    // Linking a voice behind itself would cut it off from the ring.
    if (after == voice) return;
    mNext[mPrev[voice]] = mNext[voice];
    mPrev[mNext[voice]] = mPrev[voice];
    mNext[voice] = mNext[after];
    mPrev[voice] = after;
    mPrev[mNext[after]] = voice;
    mNext[after] = voice;
}

void VoiceAllocator::MarkFree(int32_t voice) {
    // The voice must be a sounding one. It queues behind the free voices; with none free, it goes
    // in front of the head and becomes the head.
    if (mLastFree >= 0) {
        MoveAfter(mLastFree, voice);
    } else if (voice != mHead) {
        MoveAfter(mPrev[mHead], voice);
        mHead = voice;
    }
    mLastFree = voice;
}

void VoiceAllocator::NoteOff(int32_t note, float velocity, bool transpose, EventContext ctx) {
    const int32_t key = KeyOf(note, transpose);
    mKeysDown.reset(key);
    for (int32_t v = 0; v < mNumVoices; ++v) {
        // Free voices keep their key and must be skipped: ending one again would turn -360 back
        // into 60 and make it look as if it sounded.
        if (IsFree(mNote[v]) || mKey[v] != key) continue;
        mKeyIsDown[v] = false;
        mSustained[v] = mSustainPedal;
        EndUnlessHeld(v, velocity, ctx);
    }
    mpInstr->ReleasePressed(ctx);
}

bool VoiceAllocator::IsKeyHeard(int32_t key) const {
    for (int32_t v = 0; v < mNumVoices; ++v)
        if (!IsFree(mNote[v]) && mKey[v] == key) return true;
    // A key that is down counts even when other notes have taken all its voices.
    return IsKeyDown(key);
}

void VoiceAllocator::SustainOn() { mSustainPedal = 1; }

void VoiceAllocator::SustainOff(EventContext ctx) {
    mSustainPedal = 0;
    // The flag is cleared before the test, which would otherwise still find the voice sustained.
    // Its key or the hold pedal can keep it sounding.
    for (int32_t v = 0; v < mNumVoices; ++v)
        if (std::exchange(mSustained[v], 0)) EndUnlessHeld(v, 0, ctx);
    mpInstr->ReleasePressed(ctx);
}

void VoiceAllocator::HoldOn() {
    // Catches only the voices sounding now; notes begun later are not held.
    for (int32_t v = 0; v < mNumVoices; ++v)
        if (!IsFree(mNote[v])) mHeld[v] = 1;
}

void VoiceAllocator::HoldOff(EventContext ctx) {
    for (int32_t v = 0; v < mNumVoices; ++v)
        if (std::exchange(mHeld[v], 0)) EndUnlessHeld(v, 0, ctx);
    mpInstr->ReleasePressed(ctx);
}

// By its key or by a pedal.
void VoiceAllocator::EndUnlessHeld(int32_t voice, float velocity, EventContext ctx) {
    if (mKeyIsDown[voice] || mSustained[voice] || mHeld[voice]) return;
    mOffVelocity[voice] = velocity;
    mLatestEnded = voice;
    mpInstr->StopVoice(voice, velocity, ctx);
    MarkFree(voice);
    mNote[voice] = kNeverPlayed - mNote[voice];
    mpInstr->mVoicesSlave->MarkSlaveVoiceReleased(voice);
}
