#include "ab/DeviceProperties.h"

#include <algorithm>
#include <cstring>

#include "ab/drivers/DeviceServer.h"

namespace ZA::AB {
namespace {

// A property of any length; empty when it can't be read.
std::vector<char> ReadProperty(int32_t device, const char* name) {
    int32_t size = 0, isWritable = 0;
    if (GetDevicePropertyInfo(name, device, &size, &isWritable) != 0 || size <= 0) return {};
    std::vector<char> value(static_cast<size_t>(size));
    if (GetDeviceProperty(name, device, value.data(), &size) != 0) return {};
    value.resize(static_cast<size_t>(std::clamp(size, 0, static_cast<int32_t>(value.size()))));
    return value;
}

template <class T>
T ReadAt(const std::vector<char>& value, size_t offset) {
    T item{};
    if (offset + sizeof item <= value.size()) std::memcpy(&item, value.data() + offset, sizeof item);
    return item;
}

// A count, and that many items behind it; never more than there are.
template <class T>
std::vector<T> ReadList(int32_t device, const char* name) {
    const std::vector<char> value = ReadProperty(device, name);
    const size_t count = static_cast<size_t>(std::max(ReadAt<int32_t>(value, 0), 0));
    std::vector<T> items;
    for (size_t at = 4; items.size() < count && at + sizeof(T) <= value.size(); at += sizeof(T)) {
        items.push_back(ReadAt<T>(value, at));
    }
    return items;
}

int32_t ReadWord(int32_t device, const char* name) {
    int32_t value = 0, size = sizeof value;
    return GetDeviceProperty(name, device, &value, &size) == 0 ? value : 0;
}

bool HasProperty(int32_t device, const char* name, int32_t& isWritable) {
    int32_t size = 0;
    return GetDevicePropertyInfo(name, device, &size, &isWritable) == 0;
}

bool ReadRange(int32_t device, const char* name, int32_t& minimum, int32_t& maximum) {
    int32_t size = 0, isWritable = 0;
    ValueRange range;
    if (GetDevicePropertyInfo(name, device, &size, &isWritable) != 0 || size < int32_t{sizeof range}) return false;
    size = sizeof range;
    if (GetDeviceProperty(name, device, &range, &size) != 0) return false;
    minimum = range.minimum;
    maximum = range.maximum;
    return true;
}

int32_t WritePort(int32_t device, const char* name, int32_t port, bool output, bool active, bool enabled) {
    struct {
        int32_t count = 1;
        PortDescriptor port;
    } value;
    static_assert(sizeof value == 80);
    value.port.port = port;
    value.port.isOutput = output;
    value.port.isActive = active;
    value.port.isEnabled = enabled;
    return SetDeviceProperty(name, device, &value, sizeof value);
}

int32_t ReadDeviceList(const char* property, std::vector<int32_t>& ids) {
    ids.clear();
    int32_t size = 0, flag = 0;
    if (const int32_t error = GetServerPropertyInfo(property, &size, &flag)) return error;
    if (size == 0) return kDevErrNoInputDevice;
    std::vector<int32_t> all(static_cast<size_t>(size) / sizeof(int32_t));
    const int32_t result = GetServerProperty(property, all.data(), &size);
    all.resize(static_cast<size_t>(size) / sizeof(int32_t));
    TStr name;
    std::copy_if(all.begin(), all.end(), std::back_inserter(ids),
                 [&](int32_t id) { return GetDeviceName(id, name) == 0; });
    return result;
}

}  // namespace

int32_t ReadAudioDeviceList(std::vector<int32_t>& ids) { return ReadDeviceList("AudioDeviceList", ids); }
int32_t ReadMidiDeviceList(std::vector<int32_t>& ids) { return ReadDeviceList("MIDIDeviceList", ids); }

int32_t GetDeviceName(int32_t device, TStr& name) {
    std::vector<char> value = ReadProperty(device, "DeviceName");
    if (value.empty()) return kDevErrUnknownProperty;
    value.push_back(0);
    name = TStr(value.data());
    return 0;
}

std::string WithoutDriverMark(const std::string& name) {
    for (const std::string_view mark : {"MME ", "DS "}) {
        if (name.starts_with(mark)) return name.substr(mark.size());
    }
    return name;
}

int32_t GetDriverType(int32_t device) {
    int32_t description[2] = {}, size = sizeof description;
    const int32_t error = GetDeviceProperty("DeviceDescription", device, description, &size);
    return error ? error : description[1];
}

int32_t GetDefaultAudioDevice() {
    int32_t device = 0;
    GetDefaultDevice(&device);
    return device ? device : -1;
}

int32_t CountPorts(int32_t device, bool output) {
    const std::vector<PortDescriptor> ports = ReadList<PortDescriptor>(device, "PortDescription");
    return static_cast<int32_t>(std::count_if(
        ports.begin(), ports.end(), [&](const PortDescriptor& port) { return (port.isOutput != 0) == output; }));
}

bool GetPortName(int32_t device, bool output, int32_t index, TStr& name) {
    name = TStr();
    for (PortDescriptor& port : ReadList<PortDescriptor>(device, "PortDescription")) {
        if ((port.isOutput != 0) != output || index-- != 0) continue;
        port.name[sizeof port.name - 1] = 0;
        name = TStr(port.name);
        return true;
    }
    return false;
}

int32_t SetPortDescription(int32_t device, int32_t port, bool output, bool active, bool enabled) {
    return WritePort(device, "PortDescription", port, output, active, enabled);
}
int32_t SetActivePort(int32_t device, int32_t port, bool output, bool active) {
    return WritePort(device, "ActiveAudioPort", port, output, active, false);
}
int32_t SetEnabledPort(int32_t device, int32_t port, bool output, bool enabled) {
    return WritePort(device, "EnableAudioPort", port, output, false, enabled);
}

bool HasControlPanel(int32_t device) {
    int32_t isWritable;
    return HasProperty(device, "ControlPanel", isWritable);
}
bool OpenControlPanel(int32_t device) { return ReadWord(device, "ControlPanel") != 0; }

std::vector<int32_t> GetDeviceSampleRates(int32_t device) { return ReadList<int32_t>(device, "SampleRateList"); }
int32_t GetDeviceSampleRate(int32_t device) {
    const int32_t rate = ReadWord(device, "SampleRate");
    return rate > 0 ? rate : 44100;
}
int32_t GetDeviceLatency(int32_t device) { return ReadWord(device, "Latency"); }
int32_t GetDeviceInputLatency(int32_t device) { return ReadWord(device, "SetInLatency"); }
int32_t GetDeviceBufferSize(int32_t device) { return ReadWord(device, "BufferSize"); }

bool GetLatencyRange(int32_t device, int32_t& minimum, int32_t& maximum) {
    return ReadRange(device, "Latency", minimum, maximum);
}
bool GetInputLatencyRange(int32_t device, int32_t& minimum, int32_t& maximum) {
    return ReadRange(device, "SetInLatency", minimum, maximum);
}

bool CanSetLatency(int32_t device, bool& canSet) {
    int32_t isWritable = 0;
    const bool exists = HasProperty(device, "Latency", isWritable);
    canSet = isWritable != 0;
    return exists;
}
bool CanSetInputLatency(int32_t device, bool& canSet) {
    int32_t isWritable = 0;
    const bool exists = HasProperty(device, "SetInLatency", isWritable);
    canSet = isWritable != 0;
    return exists;
}
bool HasBufferSize(int32_t device) {
    int32_t isWritable;
    return HasProperty(device, "BufferSize", isWritable);
}

std::vector<InputDeviceEntry> GetInputDeviceList(int32_t device) {
    const std::vector<char> value = ReadProperty(device, "AudioInDeviceList");
    std::vector<InputDeviceEntry> entries;
    for (size_t at = 0; at + sizeof(InputDeviceEntry) <= value.size(); at += sizeof(InputDeviceEntry)) {
        entries.push_back(ReadAt<InputDeviceEntry>(value, at));
        entries.back().name[sizeof entries.back().name - 1] = 0;
    }
    return entries;
}

int32_t GetActiveInputDevice(int32_t device, InputDeviceEntry& entry) {
    int32_t size = sizeof entry;
    const int32_t error = GetDeviceProperty("ActiveAudioInDevice", device, &entry, &size);
    entry.name[sizeof entry.name - 1] = 0;
    return error;
}

int32_t SetInputDevice(int32_t device, const InputDeviceEntry& entry) {
    return SetDeviceProperty("AudioInDevice", device, &entry, sizeof entry);
}

}  // namespace ZA::AB
