#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

// A driver that calls the program for every block, with as little delay as the machine allows.
namespace platform {

// What a driver tells the program. OnBlock comes on the driver's own thread, the others on any.
class StreamDriverClient {
public:
    // One buffer per channel, null where the channel isn't used. Outputs are silent unless written to. Blocks may
    // change their length.
    virtual void OnBlock(const float* const* inputs, float* const* outputs, int32_t frames) = 0;
    virtual void OnSampleRate(int32_t rate) = 0;
    virtual void OnDriverLost() = 0;  // it ended; only its destructor may still be called

protected:
    ~StreamDriverClient() = default;
};

class StreamDriver {
public:
    virtual ~StreamDriver() = default;
    virtual int32_t CountChannels(bool isOutput) = 0;
    virtual std::string GetChannelName(bool isOutput, int32_t channel) = 0;
    virtual int32_t GetBlockLength() = 0;
    virtual int32_t GetSampleRate() = 0;            // the driver's own choice
    virtual int32_t GetLatency(bool isOutput) = 0;  // frames

    // Calls come until Stop returns. The flags say which channels are used.
    virtual bool Start(const std::vector<bool>& inputs, const std::vector<bool>& outputs) = 0;
    virtual void Stop() = 0;
};

struct StreamDriverEntry {
    std::string name;
    std::function<std::shared_ptr<StreamDriver>(StreamDriverClient& client)> open;  // null when it can't be had now
};

// The machine's drivers, or the ones that a test has set.
std::vector<StreamDriverEntry>& GetStreamDrivers();

std::shared_ptr<StreamDriver> OpenJack(StreamDriverClient& client);

}  // namespace platform
