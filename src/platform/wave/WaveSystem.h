#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// Sound cards and the desktop's own sound: 16-bit samples, the channels of a frame side by side. Devices are numbered
// from 0; names are texts of the program.
namespace platform {

struct WaveFormat {
    int32_t channels = 2;
    int32_t rate = 44100;
    int32_t frames = 512;  // of one buffer
};

// Plays from its creation on, at first silence. Two buffers or more are always on their way to the ear.
class WaveOutput {
public:
    enum class State { kReady, kBusy, kLost };

    virtual ~WaveOutput() = default;                 // what didn't play yet is dropped
    virtual State Wait(int32_t milliseconds) = 0;    // ready: there is room for a buffer; lost: for good
    virtual void Write(const int16_t* samples) = 0;  // one buffer
    virtual int64_t GetFramesPlayed() = 0;
};

class WaveInput {
public:
    virtual ~WaveInput() = default;
    virtual int32_t GetAvailable() = 0;                       // frames that wait to be read
    virtual void Read(int16_t* samples, int32_t frames) = 0;  // no more than these; null: forget them
};

struct WaveAbilities {
    int32_t channels = 0;  // 0: the device can't be opened now
    std::vector<int32_t> rates;
};

class WaveSystem {
public:
    virtual ~WaveSystem() = default;
    // A device keeps its number; those that were plugged in meanwhile come at the end.
    virtual std::vector<std::string> GetOutputs() = 0;
    virtual std::vector<std::string> GetInputs() = 0;
    virtual int32_t GetDesktopOutput() { return -1; }  // which mixes what all programs play; -1: there is none
    virtual WaveAbilities GetOutputAbilities(int32_t device) = 0;
    virtual WaveAbilities GetInputAbilities(int32_t device) = 0;

    // Null when it can't be opened, with the reason as a text for people.
    virtual std::unique_ptr<WaveOutput> OpenOutput(int32_t device, const WaveFormat& format, std::string& error) = 0;
    virtual std::unique_ptr<WaveInput> OpenInput(int32_t device, const WaveFormat& format, std::string& error) = 0;

    // The machine's, or the one that a test has set. Set answers the one before.
    static WaveSystem& Get();
    static WaveSystem* Set(WaveSystem* system);
};

std::unique_ptr<WaveSystem> CreateAlsaWaves();

// An output that nobody hears. It takes its time like a sound card, so that everything goes on on a machine without
// one.
inline constexpr char kSilentOutputName[] = "No sound device";
std::unique_ptr<WaveOutput> CreateSilentOutput(const WaveFormat& format);

}  // namespace platform
