#include "osc/OscClockSync.h"

#include <cmath>

#include "osc/OscTargetTable.h"
#include "platform/Clock.h"

namespace {

constexpr double kOffsetLimit = 0.1;  // seconds; beyond it a slave jumps
constexpr double kIntegralGain = 0.1;
constexpr double kRequestInterval = 1;
constexpr double kFirstDelay = 0.02;
constexpr int32_t kMissLimit = 5;

// The datagram: the header, 1 for a request or 0 for a reply, a zero, the slave's time, the master's time.
constexpr std::string_view kTimeHeader("#time", 6);
constexpr size_t kKindByte = 6, kSlaveTimeByte = 8, kMasterTimeByte = 16, kTimeDatagramSize = 24;

bool IsTimeDatagram(std::string_view bytes) {
    return bytes.size() == kTimeDatagramSize && bytes.starts_with(kTimeHeader);
}

OscTimeTag TimeAt(std::string_view bytes, size_t at) { return ClampTimeTag(LoadOscWord<OscTimeTag>(&bytes[at])); }

double ReadWallClock(double ago) {
    return static_cast<double>(platform::PerformanceCounter()) / platform::kCounterFrequency - ago;
}

}  // namespace

OscClockSync::OscClockSync() : mWallClock(ReadWallClock) {}

void OscClockSync::OpenSocket() {
    if (mSocket) return;
    mSocket = std::make_unique<OscSocketThread>();
    mSocket->Open(nullptr, [this](OscSocketThread& socket) { ReceiveTimeReply(socket); });
}

// ---- Roles

void OscClockSync::StartSlave(const OscTarget* master) {
    mpMaster = master;
    Begin(kSlave);
}

void OscClockSync::Begin(State state) {
    ClearShared();
    mRestart = true;
    mState = state;
}

void OscClockSync::ClearShared() {
    mBlockTime = mSmoothedDelay = 0;
    mSpeed = 1;
    mLink = mSynchronised = mOutOfRange = false;
    mAwaited = 0;
}

void OscClockSync::Restart() {
    ClearShared();  // once more: a block may have been running when the role changed
    mSamples.Drain([](const Sample&) {});
    mSampleCount = 0;
    mIntegral = mCorrection = mLastDuration = 0;
    mLastDelay = kFirstDelay;
    mLastRequest = mWallClock(0);
    mMissCount = 0;
}

// ---- Every block

void OscClockSync::Advance(int32_t frames, double rate) {
    const State state = mState;
    if (mRestart.exchange(false)) Restart();
    if (state == kOff) return;
    if (rate != mSampleRate) {
        mSampleRate = rate;
        mSampleCount = 0;
    }
    const double wall = mWallClock(0);
    bool asksAgain = false;
    if (state == kMaster) {
        mBlockTime = static_cast<double>(mSampleCount) / rate;
    } else {
        mBlockTime = mBlockTime + std::max(mLastDuration * (1 + mCorrection), 0.0);
        mLastDuration = frames / rate;
        if (HasReply()) {
            while (mSamples.Waiting() > 1) mSamples.Pop();  // the newest counts
            asksAgain = !Steer(mSamples.Front());
            mSamples.Pop();
        }
    }
    FollowWallClock(wall);
    mSampleCount += frames;
    if (state != kSlave || !(asksAgain || wall - mLastRequest >= kRequestInterval)) return;
    if (!asksAgain && mMissCount++ > kMissLimit) {
        mLink = false;
        mMissCount = 0;
    }
    Request(wall);
}

// Questions and answers come between blocks, and block times alone would be up to a whole block wrong. Blocks begin
// late or in bursts, never early: the most that the samples were ahead of the wall clock of late is what counts.
void OscClockSync::FollowWallClock(double wall) {
    constexpr double kWindow = 0.5;  // seconds
    const double sampleTime = static_cast<double>(mSampleCount) / mSampleRate;
    const double lead = sampleTime - wall;
    if (mSampleCount == 0 || wall - mLeadSince >= kWindow) {
        const bool hasPaused = mSampleCount == 0 || wall - mLeadSince >= 2 * kWindow;
        mLead[1] = hasPaused ? lead : mLead[0];
        mLead[0] = lead;
        mLeadSince = wall;
    }
    mLead[0] = std::max(mLead[0], lead);
    mAheadOfWall = std::max(mLead[0], mLead[1]) + mBlockTime - sampleTime;
}

bool OscClockSync::Steer(const Sample& sample) {
    mMissCount = 0;
    mLink = true;
    const double delay = std::max((sample.received - sample.sent) / 2, 0.0);
    const double offset = sample.master - (sample.sent + sample.received) / 2;
    const bool isSlower = delay > mLastDelay;  // it was held up somewhere, and is off by as much
    mSmoothedDelay = 0.9 * mSmoothedDelay + 0.1 * delay;
    mLastDelay = delay;
    mOutOfRange = std::fabs(offset) > kOffsetLimit;
    if (mOutOfRange) {
        mBlockTime = mBlockTime + offset;
        mIntegral = mCorrection = 0;
        mSynchronised = false;
        mAwaited = 0;
    } else if (isSlower) {
        return false;
    } else {
        mIntegral += offset;
        mCorrection = offset + kIntegralGain * mIntegral;
        mSynchronised = true;
    }
    mSpeed = 1 + 0.5 * mCorrection;
    return true;
}

void OscClockSync::Request(double wall) {
    mLastRequest = wall;
    const OscTarget* master = mpMaster;
    const OscNetAddress address = master->GetAddress();
    if (!address.IsUsable()) return;
    const OscTimeTag now = SecondsToTimeTag(GetTime());
    mAwaited = now;
    SendTime(address, true, now, kOscAtOnce);
}

// ---- Datagrams

void OscClockSync::SendTime(const OscNetAddress& destination, bool isRequest, OscTimeTag slave, OscTimeTag master) {
    char bytes[kTimeDatagramSize] = {};
    kTimeHeader.copy(bytes, kTimeHeader.size());
    bytes[kKindByte] = isRequest;
    StoreOscWord(bytes + kSlaveTimeByte, slave);
    StoreOscWord(bytes + kMasterTimeByte, master);
    mSocket->Send(bytes, sizeof bytes, destination);
}

// The slave takes the answer for the middle between its question and the reply's arrival. On a busy machine this thread
// wakes late, so it tells the middle between the question's arrival and now.
bool OscClockSync::HandleTimeRequest(const OscSocketThread& socket, const OscNetAddress& sender,
                                     std::string_view bytes) {
    if (!IsTimeDatagram(bytes)) return false;
    if (mState == kMaster && !mRestart && bytes[kKindByte] == 1) {
        mLink = true;
        SendTime(sender, false, TimeAt(bytes, kSlaveTimeByte), SecondsToTimeTag(GetTime(socket.GetAge() / 2)));
    }
    return true;
}

void OscClockSync::ReceiveTimeReply(OscSocketThread& socket) {
    char buffer[kTimeDatagramSize];
    OscNetAddress sender;
    const std::string_view bytes(buffer, std::max(socket.Receive(buffer, sizeof buffer, sender), 0));
    if (!IsTimeDatagram(bytes) || mState != kSlave || bytes[kKindByte] != 0) return;
    OscTimeTag sent = TimeAt(bytes, kSlaveTimeByte);
    Sample* slot = mSamples.FreeSlot();
    if (!slot || !mAwaited.compare_exchange_strong(sent, 0)) return;  // only the last request's, and only once
    *slot = {TimeTagToSeconds(sent), TimeTagToSeconds(TimeAt(bytes, kMasterTimeByte)), GetTime(socket.GetAge())};
    mSamples.Commit();
}

// ---- Time tags

OscTimeTag OscClockSync::BlockTimeToOscTime(double offset) const {
    return mState == kOff ? kOscLatest : SecondsToTimeTag(mBlockTime + offset);
}

OscTimeTag OscClockSync::ToTimeTag(double offset) const {
    const State state = mState;
    const bool isKnown = state == kMaster || (state == kSlave && mSynchronised);
    return isKnown ? SecondsToTimeTag(mBlockTime + offset) : kOscAtOnce;
}
