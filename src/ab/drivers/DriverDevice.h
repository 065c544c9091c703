#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

// What every audio and MIDI device looks like from the device server. Operations answer 0 or one of these.
enum DeviceError : int32_t {
    kDevErrAlreadyOpen = -9364,
    kDevErrNoInputDevice = -9365,
    kDevErrUnknownDevice = -9366,
    kDevErrUnknownProperty = -9367,
    kDevErrNotAvailable = -9368,
};

enum DeviceClass : int32_t { kDeviceClassAudio = 0, kDeviceClassMidi = 1 };

// A received MIDI message. A longer one than four bytes lies elsewhere, and only as long as the callback runs.
struct MidiMessageRecord {
    uint32_t length = 0;
    int32_t port = 0;
    union {
        uint8_t bytes[4] = {};
        const uint8_t* sysex;
    };
    uint64_t time = 0;  // by platform::MicroTicks; 0 for system-exclusive messages
    int32_t kind = 0;   // 2 a short message, 0 a system-exclusive one
};

// The short messages of all input ports in the order of their arrival. The oldest are overwritten without notice.
struct MidiRing {
    static constexpr int32_t kCapacity = 4096;

    int32_t capacity = kCapacity;
    std::atomic<uint64_t> blockTime = 0;  // when the audio block that plays now began, in microseconds
    std::atomic<int32_t> writePosition = 0;
    std::vector<MidiMessageRecord> entries{kCapacity};
};

struct StreamBlock {
    int32_t frameCount = 0;
    int32_t channelCount = 0;             // how many of the buffers belong to this block
    std::vector<float*> buffers;          // one per channel, -1 to 1
    std::vector<int32_t> channelNumbers;  // the device channel of each buffer
};

// What a device hands over per block: the callback reads the input and fills the output.
struct DeviceBlock {
    int32_t frameCount = 0;
    int32_t sampleRate = 0;
    StreamBlock input;
    StreamBlock output;
    MidiRing* clock = nullptr;
};

using BlockCallback = int32_t (*)(DeviceBlock* block, int32_t, void* userA, void* userB);
using MidiCallback = int32_t (*)(MidiMessageRecord* message, int32_t, void* userA, void* userB);

// A short message on its way out.
struct ShortMidiMessage {
    int32_t length = 0;  // 1 to 3
    int32_t port = 0;
    uint8_t bytes[4] = {};
};

// Values of properties. Everything in them is a 32-bit word unless its type says otherwise.

struct PortDescriptor {  // "PortDescription" is a count and that many of these, inputs first
    int32_t port = 0;    // counted within its direction
    uint8_t isOutput = 0;
    uint8_t isActive = 0;
    uint8_t isEnabled = 0;
    uint8_t unused[5] = {};
    char name[64] = {};
};
static_assert(sizeof(PortDescriptor) == 76);

struct ValueRange {
    int32_t form = 2;
    int32_t minimum = 0;
    int32_t maximum = 0;
};

struct InputDeviceEntry {
    int32_t device = -1;  // -1: none
    char name[64] = {};
};

struct StreamChannelEntry {
    int32_t isOutput = 0;
    int32_t ordinal = 0;  // among the delivered channels of its direction
    int32_t channel = 0;
    int32_t unused = 0;
};

// Told by a device on any of its threads; what is to be done about it is done on the GUI thread.
class DeviceNotifier {
public:
    virtual ~DeviceNotifier() = default;
    virtual void SampleRateChanged(int32_t rate) = 0;
    virtual void DeviceLost() = 0;  // unplugged, or its server ended: nothing is played until it is acquired again
};

class DriverDevice {
public:
    virtual ~DriverDevice() = default;
    DriverDevice(const DriverDevice&) = delete;
    DriverDevice& operator=(const DriverDevice&) = delete;

    virtual int32_t SendMidi(const ShortMidiMessage*) { return 0; }
    virtual int32_t Acquire(bool on) = 0;
    virtual bool IsAcquired() const = 0;
    virtual int32_t Prime(bool on) = 0;  // starts and stops the stream
    virtual bool IsPrimed() const = 0;
    virtual int32_t GetPropertyInfo(const char* name, int32_t& size, int32_t& isWritable);
    virtual int32_t SetProperty(const char* name, const void* buffer, int32_t size);
    virtual int32_t GetProperty(const char* name, void* buffer, int32_t& size);
    virtual int32_t SetNotifier(DeviceNotifier* notifier);

    // Whether the device can be acquired now. It may take a moment, and shows no message.
    virtual bool IsPresent() { return true; }
    virtual bool CanStart() { return IsPresent(); }  // and nothing else has taken it

    // The first of the highest rank plays when nothing was chosen.
    enum Rank : int32_t { kNotUnasked, kSilence, kCard, kCardServer, kDesktop };
    virtual Rank GetRank() { return kNotUnasked; }

    int32_t mId = 0;
    MidiRing* mpMidiRing = nullptr;  // the server's
    BlockCallback mBlockCallback = nullptr;
    void* mpUserB = nullptr;
    void* mpUserA = nullptr;
    DeviceBlock mBlock;
    DeviceNotifier* mpNotifier = nullptr;
    const int32_t mDeviceClass;

protected:
    // What a device answers to one name. An operation that is missing doesn't exist for that name.
    struct Property {
        std::function<int32_t(int32_t& size, int32_t& isWritable)> info;
        std::function<int32_t(void* buffer, int32_t& size)> get;
        std::function<int32_t(const void* buffer, int32_t size)> set;
    };

    explicit DriverDevice(int32_t deviceClass) : mDeviceClass(deviceClass) {}

    // Stamps the block with the time and hands it to the callback.
    void RunBlock();

    // The common forms of property values. Sizes are in and out.
    static int32_t PutText(const std::string& text, void* buffer, int32_t& size);
    static int32_t PutWord(int32_t value, void* buffer, int32_t& size);
    static int32_t PutPorts(const std::vector<PortDescriptor>& ports, int32_t fullSize, void* buffer, int32_t& size);
    static int32_t PutRates(const std::vector<int32_t>& rates, void* buffer, int32_t& size);
    static int32_t PutStream(const std::vector<PortDescriptor>& ports, int32_t frames, int32_t rate, void* buffer,
                             int32_t& size);

    // Calls apply for each descriptor of a list that names one of the given ports; apply may end it with an error.
    static int32_t ForEachPort(const void* buffer, int32_t size, int32_t inputs, int32_t outputs,
                               const std::function<int32_t(const PortDescriptor&)>& apply);

    std::map<std::string, Property, std::less<>> mProperties;
};
