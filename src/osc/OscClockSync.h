#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <string_view>

#include "osc/OscRing.h"
#include "osc/OscSocketThread.h"
#include "osc/OscWire.h"

class OscTarget;

// The time that several machines share, so that a time tag names the same moment on all of them. A master counts its
// samples. A slave asks it once a second with a "#time" datagram, and steers towards the answer or jumps there.
class OscClockSync {
public:
    enum State : int32_t { kOff, kMaster, kSlave };
    struct Status {
        bool synchronised;  // the last usable answer was near enough
        double delay;       // of the network, one way, in seconds
        bool link;          // the other side has been heard
        bool outOfRange;    // the last answer made it jump
    };

    OscClockSync();
    ~OscClockSync() { mSocket.reset(); }

    // ---- GUI thread
    void OpenSocket();
    void Reset() { Begin(kOff); }
    void StartMaster() { Begin(kMaster); }
    void StartSlave(const OscTarget* master);
    bool TakeLinkFlag() { return mLink.exchange(false); }

    // ---- Audio thread, before the samples of every block
    void Advance(int32_t frames, double rate);

    // ---- Main socket's thread. True for every "#time" datagram.
    bool HandleTimeRequest(const OscSocketThread& socket, const OscNetAddress& sender, std::string_view bytes);

    // ---- Any thread. Offsets are seconds from the start of the present block.
    State GetState() const { return mState; }
    Status GetStatus() const { return {mSynchronised, mSmoothedDelay, mLink, mOutOfRange}; }
    double GetTime(double ago = 0) const { return mWallClock(ago) + mAheadOfWall; }  // also between two blocks
    double GetSpeed() const { return mSpeed; }           // what a slave's musical clock is hurried by
    OscTimeTag BlockTimeToOscTime(double offset) const;  // while it is off, everything is due
    OscTimeTag ToTimeTag(double offset) const;           // at once, unless the time is known
    bool HasReply() const { return mSamples.Waiting() > 0; }

    std::function<double(double ago)> mWallClock;  // seconds; tests put their own here before anything runs

private:
    struct Sample {
        double sent, master, received;
    };

    void Begin(State state);
    void ClearShared();
    void Restart();
    void FollowWallClock(double wall);
    bool Steer(const Sample& sample);  // false: not used, ask again
    void Request(double wall);
    void ReceiveTimeReply(OscSocketThread& socket);
    void SendTime(const OscNetAddress& destination, bool isRequest, OscTimeTag slave, OscTimeTag master);

    std::atomic<State> mState{kOff};
    std::atomic<bool> mRestart{false};  // the role has changed: the audio thread begins anew
    std::atomic<const OscTarget*> mpMaster{nullptr};
    std::atomic<double> mBlockTime{0}, mAheadOfWall{0}, mSpeed{1}, mSmoothedDelay{0};
    std::atomic<bool> mLink{false}, mSynchronised{false}, mOutOfRange{false};
    std::atomic<OscTimeTag> mAwaited{0};  // what the reply to the last request repeats
    OscRing<Sample> mSamples{64};
    std::unique_ptr<OscSocketThread> mSocket;

    // The audio thread's own
    uint64_t mSampleCount = 0;
    double mSampleRate = 0;
    double mIntegral = 0;
    double mCorrection = 0;  // seconds per second
    double mLastDuration = 0, mLastDelay = 0, mLastRequest = 0;
    int32_t mMissCount = 0;
    double mLead[2] = {}, mLeadSince = 0;  // see FollowWallClock
};
