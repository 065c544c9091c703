#pragma once
#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <utility>

#include "model/Forward.h"
#include "osc/OscClockSync.h"
#include "osc/OscSendRing.h"
#include "osc/OscTargetTable.h"
#include "osc/OscText.h"
#include "osc/OscTimeQueue.h"

// Who leads and who follows. Time sync shares the time of OscClockSync, the tempo, start and stop; clock sync sends
// start, stop and 24 ticks a beat.
enum NetSyncState : int32_t { NetSyncOff, NetSyncTimeMaster, NetSyncTimeSlave, NetSyncClockMaster, NetSyncClockSlave };

// The one object through which the program speaks OSC. The socket's thread queues what comes in, the audio thread hands
// it to the listeners on its sample. Whoever sends writes into a ring, which the audio thread empties once a block.
// GUI thread, unless said.
class TOSCPortManager {
public:
    static constexpr std::string_view kPingAddress = "/__PING", kPongAddress = "/__PONG", kTempoAddress = "/__BPM",
                                      kRealtimeAddress = "/__REALTIME";
    static constexpr int32_t kDefaultPort = 10000;

    TOSCPortManager();
    ~TOSCPortManager() { Stop(); }

    // ---- Life (TOSCPortManager.cpp)
    void Configure();  // sets up once; reads the settings every time
    bool IsConfigured() const { return mConfigured; }
    bool start();
    std::string GetStartError() const;  // for the user, when start has failed
    bool Run(bool isOn, int32_t port);  // starts anew on another port
    void Stop();
    void Leave(const OscTarget& target);                                                 // the user has deleted it
    void SetHost(const std::string& identifier, const std::string& host, int32_t port);  // it may be somewhere else now
    std::function<void(const OscTarget*)> mOnLeave;    // it, or all when OSC stops, can still be told of what ends
    void Shutdown();                                   // at exit: writes the settings
    bool IsRunning() const { return mOpenPort != 0; }  // any thread
    int32_t GetOpenPort() const { return mOpenPort; }  // mLocalPort counts from the next start on
    void SetEnabled(bool on);                          // any thread. Off while no blocks run: little waits for the next
    bool IsEnabled() const { return mEnabled; }
    void OnIdle();  // takes over the peers that were found meanwhile

    void SetServiceName(const std::string& name) { mServiceName = name; }
    void SetLocalIdentifier(const std::string& text);  // empty: the service name and the address's last number
    std::string GetLocalIdentifier() const { return std::string(mIdentifier.View()); }
    const OscNetAddress& GetLocalAddress() const { return mLocalAddress; }

    int32_t mLocalPort = kDefaultPort;
    std::array<OscNetAddress, 16> mPingAddresses;  // where a scan asks
    OscTargetTable mTargets;

    // ---- Receiving, on the audio thread (TOSCPortManager.cpp)
    void ProcessBlock(int32_t frames, double sampleRate);
    bool HasPackets() const { return mPacket || !mTimeQueue.IsEmpty(); }
    void DispatchDue(double offset);                  // seconds from the block's start
    bool IsAnswering(const OscTarget& target) const;  // the message that is being dispatched came from there

    OscListenerList<OscMessage> mMessageListeners;
    std::atomic<uint64_t> mDatagramCount{0};  // queued, answered or dropped

    // ---- Sending, from any thread (TOSCPortManagerSend.cpp). No target: all. What can't be sent is dropped.
    void SendFloats(EventContext ctx, const OscTarget* target, std::string_view address, std::span<const float> values,
                    double offset = 0);
    void SendFloatToAll(EventContext ctx, std::string_view address, float value);
    void SendCommandLine(const OscTarget* target, std::string_view line);  // "name 440 text" goes to "/name"
    void SendPing();
    void SetTimeOffset(double seconds) { mTimeOffset = seconds > 0 ? seconds : 0; }  // added to every time tag
    double GetTimeOffset() const { return mTimeOffset; }

    // ---- Leading and following (TOSCPortManagerSystem.cpp)
    void SetNetSyncState(NetSyncState state);
    NetSyncState GetNetSyncState() const { return mNetSyncState; }          // any thread
    void SetTimeMaster(const OscTarget* target) { mpTimeMaster = target; }  // counts from the next SetNetSyncState on
    const OscTarget* GetTimeMaster() const;                                 // null unless it is active
    bool LeadsTransport() const;
    void SetTempo(double bpm);  // any thread; goes out with the next block
    bool TakeResyncRequest() { return mResyncRequest.exchange(false); }
    float TakeRemoteTempo();  // on the audio thread, once for each that the leader has told; 0: none

    // Clock ticks, on the audio thread; times in seconds. Those that are received at one sample are followed together.
    struct ClockTicks {
        int32_t count = 0;
        double ages = 0;  // summed: how long each had been here when the block began
    };
    void TimeClockTick(double offset);  // one has just been queued, that far into the block
    void NoteClockTick(double arrival) { ++mClockTicks.count, mClockTicks.ages += mBlockBegan - arrival; }
    ClockTicks TakeClockTicks() { return std::exchange(mClockTicks, {}); }
    int32_t TakeMissedTicks() { return mMissedTicks.exchange(0); }  // that came while no blocks ran

    OscClockSync mClockSync;

private:
    using Identifier = OscText<OscTargetTable::kMaxIdentifier>;
    struct Pong {
        Identifier identifier;
        OscNetAddress address;
    };

    void FindOwnAddresses();
    bool IsOwnAddress(uint32_t address) const;
    bool IsSameMachine(uint32_t a, uint32_t b) const { return a == b || (IsOwnAddress(a) && IsOwnAddress(b)); }
    void ReceiveDatagrams(OscSocketThread& socket);
    bool CanWait(std::string_view bytes);
    void Retire(std::unique_ptr<OscPacket> packet);

    template <class Write>
    void Queue(EventContext ctx, const OscNetAddress& destination, Write write);
    template <class Write>
    void QueueBundle(EventContext ctx, const OscTarget* target, double offset, Write write);
    OscTimeTag MakeTimeTag(double offset) const;
    void SendPong(const OscNetAddress& destination);
    void FlushSendRings();
    void SendWaiting();  // inside mLock
    void DropPackets();
    bool IsMissed(const OscMessage& message) const;
    void KeepEffect(OscPacket&& packet);
    template <class Take>
    void TakeMissed(const Take& take);

    bool HandleSystemMessage(OscMessage message);
    void NotePong(OscMessage& message);
    bool IsLeader(const OscNetAddress& sender) const;

    // TOSCPortManagerSettings.cpp
    void ReadSettings();
    void WriteSettings() const;
    std::array<std::string, 8> mStoredTargets;  // as they were read

    bool mConfigured = false;
    int32_t mStartResult = platform::kSocketOk;
    std::string mServiceName = "Generic";
    OscNetAddress mLocalAddress;
    std::array<std::atomic<uint32_t>, 32> mOwnAddresses{};
    uint32_t mFoundOwnAt = 0;
    std::atomic<bool> mEnabled{false};
    std::atomic<double> mPauseEnd{0};  // by the wall clock
    std::atomic<bool> mHears{false};
    std::atomic<int32_t> mOpenPort{0};

    std::mutex mLock;  // around changes of the two below; the audio thread only tries it
    Identifier mIdentifier;
    std::unique_ptr<OscSocketThread> mSocketThread;

    OscRing<std::unique_ptr<OscPacket>> mReceiveRing{256};
    OscTimeQueue mTimeQueue{512};
    struct MissedMessage {
        std::string effect;
        std::unique_ptr<OscPacket> packet;  // null: taken
    };
    std::mutex mMissedLock;  // the audio thread only tries it
    std::vector<MissedMessage> mMissed;
    OscRing<std::unique_ptr<OscPacket>> mRetiredRing{1024};  // back to the socket's thread, which frees them
    OscRing<Pong> mPongs{64};

    OscSendRing mAudioRing, mOthersRing;
    std::mutex mOthersLock;  // makes one producer of all threads but the audio thread
    std::atomic<double> mTimeOffset{0};

    std::atomic<NetSyncState> mNetSyncState{NetSyncOff};
    std::atomic<const OscTarget*> mpTimeMaster{nullptr};
    std::atomic<bool> mResyncRequest{false};
    std::atomic<float> mPendingTempo{0};
    std::atomic<bool> mHasRemoteTempo{false};
    std::atomic<int32_t> mMissedTicks{0};
    std::atomic<double> mScanEnd{0};  // by the wall clock

    // The audio thread's own
    double mBlockBegan = 0, mBlockDuration = 0;  // the first by the wall clock
    ClockTicks mClockTicks;
    float mRemoteTempo = 0;  // the last that was heard, also before anybody follows it
    OscNetAddress mRemoteTempoFrom;
    std::unique_ptr<OscPacket> mPacket;  // that is being dispatched
    OscMessage mMessage;                 // its next one
    OscNetAddress mDispatchedFrom;       // not usable between messages
    bool mTickWaits = false;             // for the next block
    double mTickLateness = 0;            // summed over the ticks that have left
};
