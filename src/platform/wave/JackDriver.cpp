/*
 * Connects the program to a running JACK server as a StreamDriver. Opening, connecting and closing
 * may hang, so IsDoneInTime runs them on detached threads that share ownership of the JackDriver,
 * and while sCalls counts one of them, OpenJack and the wiring in Start hold back. Sound and news
 * reach the StreamDriverClient from JACK's callbacks under mGate, which Stop and Leave take as
 * well, so no call to the client is under way when they return. OpenJack hands out a handle whose
 * deleter silences the driver before a thread closes it.
 */
#include <jack/jack.h>
#include <jack/thread.h>
#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>

#include "platform/Text.h"
#include "platform/wave/StreamDriver.h"

namespace platform {
namespace {

// Process has arrays of this size on its stack, so AddChannels must not take more ports.
constexpr int32_t kMostChannels = 32;
constexpr size_t kStackSize = 8 << 20;

void IgnoreMessage(const char*) {}

// Events nest deeply in the blocks.
int CreateThread(pthread_t* thread, const pthread_attr_t* attributes, void* (*function)(void*), void* argument) {
    // The detach state and the scheduling are carried over, as a realtime thread would otherwise
    // start with ordinary priority. The stack size is set whatever the given attributes ask for.
    pthread_attr_t larger;
    pthread_attr_init(&larger);
    if (attributes) {
        int value;
        sched_param priority;
        if (!pthread_attr_getdetachstate(attributes, &value)) pthread_attr_setdetachstate(&larger, value);
        if (!pthread_attr_getinheritsched(attributes, &value)) pthread_attr_setinheritsched(&larger, value);
        if (!pthread_attr_getschedpolicy(attributes, &value)) pthread_attr_setschedpolicy(&larger, value);
        if (!pthread_attr_getschedparam(attributes, &priority)) pthread_attr_setschedparam(&larger, &priority);
    }
    pthread_attr_setstacksize(&larger, kStackSize);
    const int result = pthread_create(thread, &larger, function, argument);
    pthread_attr_destroy(&larger);
    return result;
}

class JackDriver;

// The library waits for its server without end, and may hang for good when that ends just then. So a thread calls it,
// which is left behind after 3 s. Nothing can be opened or connected before it is back.
std::atomic<int32_t> sCalls = 0;

// False means that the call failed or isn't back after 3 s. In the second case it goes on, so
// whatever it captures must be owned by it and not refer to the caller's stack.
bool IsDoneInTime(std::shared_ptr<JackDriver> driver, std::function<bool(JackDriver&)> call) {
    std::promise<bool> done;
    std::future<bool> result = done.get_future();
    sCalls++;
    std::thread([driver = std::move(driver), call = std::move(call), done = std::move(done)]() mutable {
        const bool isGood = call(*driver);
        driver.reset();  // closed here when nobody else has it
        // Counted down before the result is set, so a caller who has the answer no longer finds
        // its own call in sCalls. Otherwise a Start right after OpenJack could skip the wiring.
        sCalls--;
        done.set_value(isGood);
    }).detach();
    return result.wait_for(std::chrono::seconds(3)) == std::future_status::ready && result.get();
}

class JackDriver : public StreamDriver, public std::enable_shared_from_this<JackDriver> {
public:
    explicit JackDriver(StreamDriverClient& client) : mpClient(&client) {}
    ~JackDriver() override {
        // Closing ends the callbacks, which use this object, before its members are destroyed.
        if (mpJack) jack_client_close(mpJack);
    }

    bool Open() {
        jack_set_error_function(IgnoreMessage);
        jack_set_info_function(IgnoreMessage);
        jack_set_thread_creator(CreateThread);
        mpJack = jack_client_open("Kalvoro", JackNoStartServer, nullptr);
        if (!mpJack) return false;
        mSampleRate = static_cast<int32_t>(jack_get_sample_rate(mpJack));
        mBlockLength = static_cast<int32_t>(jack_get_buffer_size(mpJack));
        // The directions cross: a hardware port that is an output to JACK, such as a microphone's,
        // feeds an input port of ours, and the other way round.
        AddChannels(mInputs, JackPortIsOutput, "in ", JackPortIsInput);
        AddChannels(mOutputs, JackPortIsInput, "out ", JackPortIsOutput);

        jack_set_process_callback(
            mpJack, [](jack_nframes_t frames, void* self) { return static_cast<JackDriver*>(self)->Process(frames); },
            this);
        jack_set_sample_rate_callback(
            mpJack, [](jack_nframes_t rate, void* self) { return static_cast<JackDriver*>(self)->SetRate(rate); },
            this);
        jack_set_buffer_size_callback(
            mpJack, [](jack_nframes_t frames, void* self) { return static_cast<JackDriver*>(self)->SetLength(frames); },
            this);
        jack_on_shutdown(
            mpJack, [](void* self) { static_cast<JackDriver*>(self)->Tell(&StreamDriverClient::OnDriverLost); }, this);
        // Comes last, because Process may run from here on and goes through the channel lists
        // without a lock. They must not grow or shrink afterwards.
        return jack_activate(mpJack) == 0;
    }

    int32_t CountChannels(bool isOutput) override { return static_cast<int32_t>(GetChannels(isOutput).size()); }
    std::string GetChannelName(bool isOutput, int32_t channel) override { return GetChannels(isOutput)[channel].name; }
    int32_t GetBlockLength() override { return mBlockLength; }
    int32_t GetSampleRate() override { return mSampleRate; }

    int32_t GetLatency(bool isOutput) override {
        jack_latency_range_t range = {0, 0};
        // The first channel speaks for its whole direction, and without channels the latency is 0.
        if (!GetChannels(isOutput).empty())
            jack_port_get_latency_range(GetChannels(isOutput)[0].port,
                                        isOutput ? JackPlaybackLatency : JackCaptureLatency, &range);
        return static_cast<int32_t>(range.max);
    }

    bool Start(const std::vector<bool>& inputs, const std::vector<bool>& outputs) override {
        {
            // Keeps Process from seeing half of the new flags. Both vectors need a flag for each
            // channel, since they are read by the channel's index.
            const std::lock_guard lock(mGate);
            for (size_t i = 0; i < mInputs.size(); i++) mInputs[i].isUsed = inputs[i];
            for (size_t i = 0; i < mOutputs.size(); i++) mOutputs[i].isUsed = outputs[i];
            mIsRunning = true;
        }
        std::vector<Wire> wires;
        // While another call is still out, no wire is made and wasConnected stays false, so a
        // later Start can make up for it.
        if (sCalls == 0)
            for (const bool isOutput : {false, true})
                for (Channel& channel : GetChannels(isOutput)) AddWire(channel, isOutput, wires);
        if (!wires.empty())
            IsDoneInTime(shared_from_this(), [wires](JackDriver& driver) {
                // The thread works on its own copy of the wires, as it may outlast Start. A failed
                // connection doesn't stop the others, nor does it change what Start returns.
                for (const auto& [from, to] : wires) jack_connect(driver.mpJack, from.c_str(), to.c_str());
                return true;
            });
        return true;
    }

    void Stop() override {
        // Waits for a block that is being worked on. So neither Stop nor Leave may be called from
        // inside a client's callback, where the same thread already holds mGate.
        const std::lock_guard lock(mGate);
        mIsRunning = false;
    }

    // The client hears nothing from now on, however long the library still needs.
    void Leave() {
        const std::lock_guard lock(mGate);
        // Must be cleared together with mpClient, because Process checks this flag and not the
        // pointer.
        mIsRunning = false;
        mpClient = nullptr;
    }

private:
    struct Channel {
        jack_port_t* port = nullptr;
        std::string name;
        std::string partner;  // the port of the hardware
        bool isUsed = false;
        bool wasConnected = false;
    };
    using Wire = std::pair<std::string, std::string>;  // from, to

    std::vector<Channel>& GetChannels(bool isOutput) { return isOutput ? mOutputs : mInputs; }

    // One port for each of the hardware's, or two where there is no hardware.
    void AddChannels(std::vector<Channel>& channels, unsigned long partners, const char* name,
                     unsigned long direction) {
        const char** found = jack_get_ports(mpJack, nullptr, JACK_DEFAULT_AUDIO_TYPE, JackPortIsPhysical | partners);
        for (int32_t i = 0; found && found[i] && i < kMostChannels; i++) {
            // "system:capture_1" has its colon at index 6 and becomes "capture_1". A port of
            // another client keeps its full name, and partner holds the full name in both cases,
            // as jack_connect needs it.
            const char* colon = std::strncmp(found[i], "system:", 7) ? nullptr : found[i] + 6;
            channels.push_back({nullptr, FromUtf8(colon ? colon + 1 : found[i]), found[i]});
        }
        jack_free(found);
        while (channels.size() < 2) channels.push_back({nullptr, name + std::to_string(channels.size() + 1), ""});
        // Our own ports are numbered from 1, such as "in 1", whatever the channel is called. Where
        // registering fails, port stays null, and AddWire and Process pass over the channel.
        for (size_t i = 0; i < channels.size(); i++)
            channels[i].port = jack_port_register(mpJack, (name + std::to_string(i + 1)).c_str(),
                                                  JACK_DEFAULT_AUDIO_TYPE, direction, 0);
    }

    // Once only: afterwards people plug as they like.
    static void AddWire(Channel& channel, bool isOutput, std::vector<Wire>& wires) {
        if (!channel.isUsed || channel.wasConnected || channel.partner.empty() || !channel.port) return;
        // Set before the connection is tried, so a failed one isn't tried again either.
        channel.wasConnected = true;
        const char* own = jack_port_name(channel.port);
        wires.push_back(isOutput ? Wire(own, channel.partner) : Wire(channel.partner, own));
    }

    // Runs on JACK's realtime thread. The outputs are cleared before anything can return early,
    // since JACK plays whatever the buffers hold, and that may be old samples.
    int Process(jack_nframes_t frames) {
        const float* inputs[kMostChannels] = {};
        float* outputs[kMostChannels] = {};
        for (size_t i = 0; i < mOutputs.size(); i++) {
            if (!mOutputs[i].port) continue;
            outputs[i] = static_cast<float*>(jack_port_get_buffer(mOutputs[i].port, frames));
            std::fill_n(outputs[i], frames, 0.0f);
        }
        // Doesn't wait, as a late block would be heard. When Start, Stop or news hold the lock,
        // this one block stays silent.
        const std::unique_lock lock(mGate, std::try_to_lock);
        if (!lock || !mIsRunning) return 0;
        // The client gets null for an unused output, while its buffer has already been filled with
        // silence for JACK.
        for (size_t i = 0; i < mOutputs.size(); i++)
            if (!mOutputs[i].isUsed) outputs[i] = nullptr;
        for (size_t i = 0; i < mInputs.size(); i++)
            if (mInputs[i].isUsed && mInputs[i].port)
                inputs[i] = static_cast<float*>(jack_port_get_buffer(mInputs[i].port, frames));
        mpClient->OnBlock(inputs, outputs, static_cast<int32_t>(frames));
        return 0;
    }

    int SetRate(jack_nframes_t rate) {
        // The exchange lets just a change through: with 48000 stored, another 48000 tells the
        // client nothing, but 44100 does.
        if (mSampleRate.exchange(static_cast<int32_t>(rate)) != static_cast<int32_t>(rate))
            Tell(&StreamDriverClient::OnSampleRate, static_cast<int32_t>(rate));
        return 0;
    }

    int SetLength(jack_nframes_t frames) {
        // The client isn't told, as OnBlock gets the length of each block anyway.
        mBlockLength = static_cast<int32_t>(frames);
        return 0;
    }

    template <class... Values>
    void Tell(void (StreamDriverClient::*news)(Values...), Values... values) {
        // Waits for the lock, unlike Process, because news that is skipped would not come again.
        const std::lock_guard lock(mGate);
        if (mpClient) (mpClient->*news)(values...);
    }

    StreamDriverClient* mpClient;
    jack_client_t* mpJack = nullptr;
    std::vector<Channel> mInputs;
    std::vector<Channel> mOutputs;
    // Written by JACK's callbacks and read by the getters on other threads without mGate, hence
    // atomic.
    std::atomic<int32_t> mSampleRate = 0;
    std::atomic<int32_t> mBlockLength = 0;
    std::mutex mGate;  // held while the client is called
    bool mIsRunning = false;
};

}  // namespace

std::shared_ptr<StreamDriver> OpenJack(StreamDriverClient& client) {
    if (sCalls > 0) return nullptr;
    auto driver = std::make_shared<JackDriver>(client);
    // What the program lets go is closed by a thread, too.
    const std::shared_ptr<StreamDriver> handle(driver.get(), [driver](StreamDriver*) mutable {
        // Comes first, so the client may be destroyed as soon as the handle is gone, even if
        // closing takes longer than the 3 s waited for it.
        driver->Leave();
        IsDoneInTime(std::move(driver), [](JackDriver&) { return true; });
    });
    // When opening fails or takes too long, handle is dropped here and its deleter runs Leave. An
    // Open that succeeds late then reaches no client, and its thread closes the driver.
    return IsDoneInTime(std::move(driver), [](JackDriver& opened) { return opened.Open(); }) ? handle : nullptr;
}

std::vector<StreamDriverEntry>& GetStreamDrivers() {
    static std::vector<StreamDriverEntry> drivers{{"JACK", OpenJack}};
    return drivers;
}

}  // namespace platform
