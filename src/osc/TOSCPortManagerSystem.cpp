// What copies of the program say to each other: who is there, the tempo, start and stop.

#include <cmath>

#include "osc/TOSCPortManager.h"

void TOSCPortManager::SetNetSyncState(NetSyncState state) {
    mNetSyncState = state;
    mHasRemoteTempo = true;
    if (state == NetSyncTimeMaster)
        mClockSync.StartMaster();
    else if (state == NetSyncTimeSlave && mpTimeMaster)
        mClockSync.StartSlave(mpTimeMaster);
    else
        mClockSync.Reset();
    if (state == NetSyncTimeSlave || state == NetSyncClockSlave) mResyncRequest = true;
}

const OscTarget* TOSCPortManager::GetTimeMaster() const {
    const OscTarget* master = mpTimeMaster;
    return master && master->IsActive() ? master : nullptr;
}

bool TOSCPortManager::LeadsTransport() const {
    const NetSyncState state = mNetSyncState;
    return state == NetSyncTimeMaster || state == NetSyncClockMaster;
}

void TOSCPortManager::SetTempo(double bpm) { mPendingTempo = static_cast<float>(bpm); }

// A tick carries no time, and can leave at two moments: now, before its sample is due, or with the next block, after
// it. A slave follows the mean, so each leaves at the one that makes up for those before it; but none overtakes
// another.
void TOSCPortManager::TimeClockTick(double offset) {
    const double ifNow = mTickLateness + (mClockSync.mWallClock(0) - mBlockBegan) - offset;
    const double ifLater = mTickLateness + mBlockDuration - offset;
    mTickWaits = mTickWaits || std::fabs(ifLater) <= std::fabs(ifNow);
    mTickLateness = std::clamp(mTickWaits ? ifLater : ifNow, -mBlockDuration, mBlockDuration);
    if (!mTickWaits) FlushSendRings();
}

// Who follows a chosen master listens to no other machine.
bool TOSCPortManager::IsLeader(const OscNetAddress& sender) const {
    const OscTarget* master = mNetSyncState == NetSyncTimeSlave ? GetTimeMaster() : nullptr;
    if (!master) return true;
    return IsSameMachine(sender.address, master->GetAddress().address);
}

float TOSCPortManager::TakeRemoteTempo() {
    return mHasRemoteTempo.exchange(false) && IsLeader(mRemoteTempoFrom) ? mRemoteTempo : 0;
}

// Only who was asked may name himself. Making a target allocates, so OnIdle does it.
void TOSCPortManager::NotePong(OscMessage& message) {
    if (message.mArrival > mScanEnd) return;
    const bool isOwn = message.mSender.port == GetOpenPort() && IsOwnAddress(message.mSender.address);
    Pong* pong = mPongs.FreeSlot();
    if (isOwn || !pong || !message.NextIsString()) return;
    const std::string_view identifier = message.ReadString();
    if (identifier.empty()) return;
    pong->identifier.Set(identifier);
    pong->address = message.mSender;
    mPongs.Commit();
}

// The first listener, on the audio thread.
bool TOSCPortManager::HandleSystemMessage(OscMessage message) {
    constexpr float kFastestTempo = 500;
    if (message.mAddress == kPingAddress) {
        SendPong(message.mSender);
    } else if (message.mAddress == kPongAddress) {
        NotePong(message);
    } else if (message.mAddress == kTempoAddress) {
        const float tempo = message.NextIsNumber() && IsLeader(message.mSender) ? message.ReadNumber() : 0;
        if (!(tempo > 0 && tempo <= kFastestTempo)) return true;
        mRemoteTempo = tempo;
        mRemoteTempoFrom = message.mSender;
        mHasRemoteTempo = true;
    } else {
        return message.mAddress == kRealtimeAddress && !IsLeader(message.mSender);  // the document applies it
    }
    return true;
}
