#pragma once

#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include "model/instruments/OscLinkCommands.h"
#include "model/instruments/OscReceiveHandler.h"
#include "model/instruments/TEnsCom.h"
#include "osc/TOSCPortManager.h"
#include "platform/Clock.h"
#include "support/sound/TestDocument.h"

// Until another thread or program has done something; false when it never does.
template <class Condition>
bool AwaitNetwork(Condition condition) {
    for (const uint32_t start = platform::MilliTicks(); !condition(); std::this_thread::yield())
        if (platform::MilliTicks() - start > 20000) return false;
    return true;
}

inline OscNetAddress OnThisMachine(int32_t port) { return {OscNetAddress::kLoopback, port}; }

// A message of floats; with a time, in a bundle.
inline std::string OscBytes(std::string_view address, std::initializer_list<float> values, OscTimeTag time = 0) {
    char buffer[256];
    OscWriter writer(buffer);
    if (time) writer.BeginBundle(time);
    writer.BeginMessage(address, values.size());
    for (float value : values) writer.WriteFloat(value);
    writer.EndElement();
    return {buffer, buffer + writer.GetLength()};
}

// Its messages as "/address 0.5 'text'", with ";" between them. "!" stands for what can't be read.
inline std::string DescribeOsc(std::string_view bytes) {
    std::ostringstream text;
    OscPacket packet(bytes, {});
    for (OscMessage message; packet.NextMessage(message);) {
        text << (text.tellp() ? ";" : "") << (message.mAddress.empty() ? "!" : message.mAddress);
        for (int32_t i = 0; i < message.ArgumentCount(); ++i) {
            if (message.NextIsNumber())
                text << " " << message.ReadNumber();
            else if (message.NextIsString())
                text << " '" << message.ReadString() << "'";
            else
                text << " !";
        }
    }
    return text.str();
}

// Another program on this machine, with a port that the system picks.
class OscPeer {
public:
    OscPeer() {
        mSocket.Open();
        mSocket.Bind(OscNetAddress::kLoopback, 0);
    }
    OscNetAddress Address() const { return OnThisMachine(mSocket.GetPort()); }

    void Post(int32_t port, std::string_view bytes) {
        mSocket.Send(bytes.data(), static_cast<int32_t>(bytes.size()), OscNetAddress::kLoopback,
                     static_cast<uint16_t>(port));
    }
    // Returns when the manager's thread has taken it.
    void Send(const TOSCPortManager& to, std::string_view bytes) {
        const uint64_t before = to.mDatagramCount;
        Post(to.GetOpenPort(), bytes);
        AwaitNetwork([&] { return to.mDatagramCount > before; });
    }

    struct Datagram {
        std::string bytes;
        uint16_t port = 0;  // the sender's
    };
    Datagram Receive() {  // waits for it
        Datagram next;
        AwaitNetwork([&] { return Take(next); });
        return next;
    }
    std::vector<Datagram> ReceiveAll() {  // that have been sent so far
        std::vector<Datagram> all;
        for (Datagram next; Take(next);) all.push_back(next);
        Post(mSocket.GetPort(), "");  // a full port would lose it
        for (Datagram next; !(next = Receive()).bytes.empty();) all.push_back(next);
        return all;
    }
    std::string Heard() {  // the same, described
        std::string all;
        for (const Datagram& next : ReceiveAll()) all += (all.empty() ? "" : ";") + DescribeOsc(next.bytes);
        return all;
    }

private:
    bool Take(Datagram& next) {
        char buffer[4096];
        uint32_t address = 0;
        const int32_t length = mSocket.Receive(buffer, sizeof buffer, address, next.port);
        next.bytes.assign(buffer, std::max(length, 0));
        return length >= 0;
    }

    platform::UdpSocket mSocket;
};

// A document with OSC running on a port that the system picks, and a peer called "Desk". It writes no settings.
class OscDocument : public TestDocument {
public:
    explicit OscDocument(std::function<double(double ago)> wallClock = {}) {
        if (wallClock) osc.mClockSync.mWallClock = std::move(wallClock);
        osc.mLocalPort = 0;
        osc.start();
        osc.SetEnabled(true);
        desk = osc.mTargets.Set("Desk", peer.Address());
        ensemble.AttachOscManager(&osc);
    }
    ~OscDocument() {
        osc.Stop();
        ensemble.mOscManager = nullptr;
    }

    void Follow(TSModul* module, const std::string& address) {
        ensemble.mCommandManager->Execute(new ConnectOscSourceCommand(module, address));
    }
    void SendToDesk(TSModul* module) { ensemble.mCommandManager->Execute(new ConnectOscTargetCommand(module, desk)); }
    // The peer sends it, and the next block is played.
    std::vector<float> Hear(std::string_view bytes) {
        peer.Send(osc, bytes);
        return Play(64);
    }
    // A fader from 0 to 1 that is heard as it is.
    TSModul* AddHeardFader() {
        TSModul* instrument = Add(ModuleType::kInstrument);
        TSModul* fader = Add(ModuleType::kFader, instrument);
        MakeHeard(fader, 0);
        return fader;
    }
    void MakeHeard(TSModul* module, int32_t output) {
        TSModul* instrument = module->mpParent;
        instrument->mpInstr->SetVoices(1);
        Wire(module, output, Add(ModuleType::kOut, instrument), 0);
        Wire(instrument, 0, Add(ModuleType::kAudioOut), 0);
    }

    TOSCPortManager osc;
    OscPeer peer;
    OscTarget* desk = nullptr;
};
