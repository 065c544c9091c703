#include "osc/TOSCPortManager.h"

#include "gp/Messages.h"
#include "platform/Clock.h"

TOSCPortManager::TOSCPortManager() {
    int32_t port = kDefaultPort;
    for (OscNetAddress& address : mPingAddresses) address = {OscNetAddress::kBroadcast, port++};
    const auto listener = [](void* manager, const OscMessage& message) {
        return static_cast<TOSCPortManager*>(manager)->HandleSystemMessage(message);
    };
    mMessageListeners.Add(listener, this);
}

// ---- Life

void TOSCPortManager::Configure() {
    mClockSync.OpenSocket();
    FindOwnAddresses();
    mConfigured = true;
    ReadSettings();
}

bool TOSCPortManager::start() {
    DebugTrace("TOSCPortManager::start\n");
    if (IsRunning()) return true;
    if (mConfigured)
        FindOwnAddresses();
    else
        Configure();
    const OscNetAddress local{OscNetAddress::kAnyInterface, mLocalPort};
    auto socket = std::make_unique<OscSocketThread>();
    mStartResult = socket->Open(&local, [this](OscSocketThread& ready) { ReceiveDatagrams(ready); });
    if (mStartResult != platform::kSocketOk) return false;
    std::lock_guard lock(mLock);
    mSocketThread = std::move(socket);
    mOpenPort = mSocketThread->GetPort();
    mHears = true;
    return true;
}

std::string TOSCPortManager::GetStartError() const {
    const char* reason = mStartResult == platform::kPortInUse ? " is used by another program." : " cannot be opened.";
    return "OSC stays off: port " + std::to_string(mLocalPort) + reason +
           "\nPlease choose another Local Port in the OSC settings.";
}

bool TOSCPortManager::Run(bool isOn, int32_t port) {
    if (!isOn || port != mLocalPort) Stop();
    mLocalPort = port;
    return !isOn || start();
}

void TOSCPortManager::Stop() {
    mHears = false;
    if (IsRunning() && mOnLeave) mOnLeave(nullptr);
    std::unique_ptr<OscSocketThread> socket;  // goes after the lock, when the audio thread can't be using it
    {
        std::lock_guard lock(mLock);
        SendWaiting();
        mOpenPort = 0;
        socket = std::move(mSocketThread);
    }
}

void TOSCPortManager::Leave(const OscTarget& target) {
    if (IsRunning() && mOnLeave) mOnLeave(&target);
    mTargets.Deactivate(target.GetIdentifier());
}

void TOSCPortManager::SetHost(const std::string& identifier, const std::string& host, int32_t port) {
    if (const OscTarget* known = mTargets.Find(identifier)) Leave(*known);
    mTargets.SetHost(identifier, host, port);
}

void TOSCPortManager::Shutdown() {
    if (mConfigured) WriteSettings();  // else the stored ones were never read, and would be lost
}

void TOSCPortManager::OnIdle() {
    constexpr size_t kMaxRecords = 1024;  // they are never deleted, and anybody can answer with ever new names
    mPongs.Drain([this](const Pong& pong) {
        const std::string_view identifier = pong.identifier.View();
        if (mTargets.CountRecords() < kMaxRecords || mTargets.Find(identifier)) mTargets.Set(identifier, pong.address);
    });
    mTargets.FinishLookUps();
    constexpr uint32_t kPause = 5000;  // milliseconds
    if (IsRunning() && platform::MilliTicks() - mFoundOwnAt >= kPause) FindOwnAddresses();
}

// ---- This machine

void TOSCPortManager::SetLocalIdentifier(const std::string& text) {
    const std::string identifier = OscTargetTable::CleanIdentifier(
        text.empty() ? mServiceName + "-" + std::to_string(mLocalAddress.address & 0xFF) : text);
    std::lock_guard lock(mLock);
    mIdentifier.Set(identifier);
}

// Again and again, since the machine may join a network at any time.
void TOSCPortManager::FindOwnAddresses() {
    mFoundOwnAt = platform::MilliTicks();
    mLocalAddress.Resolve("localhost", 0);
    const std::vector<uint32_t> own = platform::GetInterfaceAddresses();
    for (size_t i = 0; i < mOwnAddresses.size(); ++i)
        mOwnAddresses[i] = i < own.size() ? own[i] : OscNetAddress::kLoopback;
}

bool TOSCPortManager::IsOwnAddress(uint32_t address) const {
    return address >> 24 == OscNetAddress::kLoopback >> 24 ||
           std::find(mOwnAddresses.begin(), mOwnAddresses.end(), address) != mOwnAddresses.end();
}

// ---- Receiving

// Start and stop wait for the next block. Clock ticks are counted.
bool TOSCPortManager::CanWait(std::string_view bytes) {
    constexpr float kClockTick = 248, kClockStart = 250;
    bool canWait = false;
    OscPacket packet(bytes, {});
    for (OscMessage message; packet.NextMessage(message);) {
        if (message.mAddress != kRealtimeAddress || !message.NextIsNumber()) continue;
        const float status = message.ReadNumber();
        if (status == kClockStart) mMissedTicks = 0;
        if (status == kClockTick)
            mMissedTicks += mNetSyncState == NetSyncClockSlave;
        else
            canWait = true;
    }
    return canWait;
}

// What an instrument plays: the kind, number and value of a MIDI message.
constexpr float kNoteOff = 0, kNoteOn = 1, kController = 3;
static std::array<float, 3> ReadPlayed(OscMessage message) {
    std::array<float, 3> numbers{-1, -1, -1};
    for (float& number : numbers)
        if (message.NextIsNumber()) number = message.ReadNumber();
    return numbers;
}
static bool IsEnd(float kind, float value) {
    return kind == kNoteOff || (kind == kNoteOn && value <= 0) || (kind == kController && value < 0.5f);
}

// What a message sets or ends; empty when it does neither.
static std::string DescribeEffect(const OscMessage& message) {
    if (message.mAddress.starts_with("/__")) return {};  // the system's own
    const std::string address(message.mAddress);
    if (message.ArgumentCount() == 1) return address;
    if (message.ArgumentCount() != 3) return {};
    const auto [kind, note, value] = ReadPlayed(message);
    return IsEnd(kind, value) ? address + (kind == kController ? " c" : " ") + std::to_string(note) : "";
}

// Of what comes while no block takes it, the ends of notes count, and the last value of each address: a button may have
// come up.
void TOSCPortManager::KeepEffect(OscPacket&& packet) {
    constexpr size_t kMostEffects = 1024;
    const std::lock_guard lock(mMissedLock);
    for (OscMessage message; packet.NextMessage(message);) {
        std::string effect = DescribeEffect(message);
        if (effect.empty()) continue;
        std::erase_if(mMissed, [&](const MissedMessage& missed) { return !missed.packet || missed.effect == effect; });
        if (mMissed.size() < kMostEffects) mMissed.push_back({std::move(effect), std::make_unique<OscPacket>(message)});
    }
}

// What no block has taken when a pause begins counts no more than what comes in it: a lost card is noticed late.
void TOSCPortManager::SetEnabled(bool on) {
    if (mEnabled.exchange(on) == on) return;
    if (on) {
        mPauseEnd = mClockSync.mWallClock(0);
        return;
    }
    const OscTimeTag now = mClockSync.BlockTimeToOscTime(0);
    mReceiveRing.Drain([&](std::unique_ptr<OscPacket>& packet) {
        if (packet->GetTimeTag() > now || CanWait(packet->GetBytes()))
            mTimeQueue.Push(std::move(packet));
        else
            KeepEffect(std::move(*packet));
        packet.reset();
    });
}

// On the socket's thread, which comes again while more waits.
void TOSCPortManager::ReceiveDatagrams(OscSocketThread& socket) {
    constexpr int32_t kMaxAtOnce = 64;  // so that a flood doesn't keep the thread from ending
    char buffer[4096];
    for (int32_t i = 0; i < kMaxAtOnce; ++i, ++mDatagramCount) {
        OscNetAddress sender;
        const int32_t length = socket.Receive(buffer, sizeof buffer, sender);
        if (length == platform::kWouldBlock) return;
        if (length <= 0) continue;
        const std::string_view bytes(buffer, length);
        if (!mEnabled && !CanWait(bytes)) {
            KeepEffect({bytes, sender, mClockSync.mWallClock(0)});
            continue;
        }
        if (mEnabled && mClockSync.HandleTimeRequest(socket, sender, bytes)) continue;
        mRetiredRing.Drain([](std::unique_ptr<OscPacket>& packet) { packet.reset(); });
        TakeMissed([this](std::unique_ptr<OscPacket>& packet) {  // they are older
            std::unique_ptr<OscPacket>* const slot = mReceiveRing.FreeSlot();
            if (!slot) return;
            *slot = std::move(packet);
            mReceiveRing.Commit();
        });
        std::unique_ptr<OscPacket>* slot = mReceiveRing.FreeSlot();
        if (!slot) {
            KeepEffect({bytes, sender, mClockSync.mWallClock(0)});
            continue;
        }
        try {
            *slot = std::make_unique<OscPacket>(bytes, sender, mClockSync.mWallClock(socket.GetAge()));
            mReceiveRing.Commit();
        } catch (const std::bad_alloc&) {  // one more that is dropped
        }
    }
}

// The ring has room for all that the receive ring and the queue hold, and is emptied before a new packet is made.
void TOSCPortManager::Retire(std::unique_ptr<OscPacket> packet) {
    std::unique_ptr<OscPacket>* slot = packet ? mRetiredRing.FreeSlot() : nullptr;
    if (!slot) return;
    *slot = std::move(packet);
    mRetiredRing.Commit();
}

// The texts stay, for the socket's thread to free.
template <class Take>
void TOSCPortManager::TakeMissed(const Take& take) {
    const std::unique_lock lock(mMissedLock, std::try_to_lock);
    if (!lock) return;
    for (MissedMessage& missed : mMissed)
        if (missed.packet) take(missed.packet);
}

// What came before OSC was switched off is not played when it is on again.
void TOSCPortManager::DropPackets() {
    TakeMissed([this](std::unique_ptr<OscPacket>& packet) { Retire(std::move(packet)); });
    mReceiveRing.Drain([this](std::unique_ptr<OscPacket>& packet) { Retire(std::move(packet)); });
    Retire(std::move(mPacket));
    while (std::unique_ptr<OscPacket> packet = mTimeQueue.PopDue(kOscLatest)) Retire(std::move(packet));
}

void TOSCPortManager::ProcessBlock(int32_t frames, double sampleRate) {
    if (!mHears) DropPackets();
    if (!IsRunning()) return;
    mBlockBegan = mClockSync.mWallClock(0);
    mBlockDuration = frames / sampleRate;
    mTickWaits = false;
    if (const float tempo = mPendingTempo.exchange(0); tempo != 0) SendFloatToAll(kAudioContext, kTempoAddress, tempo);
    mClockSync.Advance(frames, sampleRate);
    FlushSendRings();
    const auto queue = [this](std::unique_ptr<OscPacket>& packet) { Retire(mTimeQueue.Push(std::move(packet))); };
    mReceiveRing.Drain(queue);  // from before the pause
    TakeMissed([&](std::unique_ptr<OscPacket>& packet) {
        if (!mTimeQueue.IsFull()) queue(packet);  // else the next block takes it
    });
}

namespace {

// The addresses that have been heard on a sample. Triggers look at a gate once a sample, so what comes to one of them
// again waits for the next, and so does all that follows. Clock ticks are counted. What was kept begins no note, so all
// of it comes at once.
class HeardAddresses {
public:
    bool Add(std::string_view address, bool isKept) {  // false: it must wait
        if (address.empty() || address == TOSCPortManager::kRealtimeAddress) return true;
        mAreKept &= isKept;
        const auto end = mHashes.begin() + mCount;
        const size_t hash = std::hash<std::string_view>()(address);
        if (end == mHashes.end() || std::find(mHashes.begin(), end, hash) != end) return mAreKept;
        mHashes[mCount++] = hash;
        return true;
    }

private:
    std::array<size_t, 64> mHashes;
    int32_t mCount = 0;
    bool mAreKept = true;
};

}  // namespace

// A slave's time jumps after a pause. What waited for a moment in it begins nothing any more.
bool TOSCPortManager::IsMissed(const OscMessage& message) const {
    constexpr double kLate = 0.1;  // seconds
    if (mClockSync.GetState() != OscClockSync::kSlave || message.ArgumentCount() != 3) return false;
    const double now = TimeTagToSeconds(mClockSync.BlockTimeToOscTime(0));
    if (message.mArrival > mPauseEnd || now - TimeTagToSeconds(message.mTimeTag) < kLate) return false;
    const auto [kind, note, value] = ReadPlayed(message);
    return !IsEnd(kind, value);
}

void TOSCPortManager::DispatchDue(double offset) {
    constexpr double kRounding = 1e-8;  // seconds: a time tag that names this very sample is due
    const OscTimeTag now = mClockSync.BlockTimeToOscTime(offset + kRounding);
    if (!mPacket && !mTimeQueue.IsDue(now)) return;
    const auto listeners = mMessageListeners.TryLock();
    if (!listeners) return;  // one comes or goes: the packets wait for the next sample
    const auto next = [&] {
        while (!mPacket || !mPacket->NextMessage(mMessage)) {
            Retire(std::move(mPacket));
            mPacket = mTimeQueue.PopDue(now);
            if (!mPacket) return false;
        }
        return true;
    };
    HeardAddresses heard;
    for (bool has = mPacket || next(); has && heard.Add(mMessage.mAddress, mPacket->IsKept()); has = next()) {
        try {
            mDispatchedFrom = mMessage.mSender;
            if (mHears && !mMessage.mAddress.empty() && !IsMissed(mMessage)) mMessageListeners.Notify(mMessage);
        } catch (...) {  // nothing that comes from the network leaves the audio callback
        }
    }
    mDispatchedFrom = {};
}

bool TOSCPortManager::IsAnswering(const OscTarget& target) const {
    const OscNetAddress to = target.GetAddress();
    return mDispatchedFrom.IsUsable() && to.port == mDispatchedFrom.port &&
           IsSameMachine(to.address, mDispatchedFrom.address);
}
