#pragma once
#include <cstdint>
#include <vector>

#include "ab/drivers/DriverDevice.h"
#include "tools/TStr.h"

// What the devices answer and take, without their buffers and sizes. A device without a property gives 0, false or the
// value named here.
namespace ZA::AB {

int32_t ReadAudioDeviceList(std::vector<int32_t>& ids);  // kDevErrNoInputDevice when there is none
int32_t ReadMidiDeviceList(std::vector<int32_t>& ids);
int32_t GetDeviceName(int32_t device, TStr& name);
std::string WithoutDriverMark(const std::string& name);  // of a device or a port, as users know it
int32_t GetDriverType(int32_t device);                   // 1 ASIO, 2 MME, 3 DirectSound, or an error
int32_t GetDefaultAudioDevice();                         // -1 when there is none

int32_t CountPorts(int32_t device, bool output);
bool GetPortName(int32_t device, bool output, int32_t index, TStr& name);
int32_t SetPortDescription(int32_t device, int32_t port, bool output, bool active, bool enabled);
int32_t SetActivePort(int32_t device, int32_t port, bool output, bool active);
int32_t SetEnabledPort(int32_t device, int32_t port, bool output, bool enabled);

bool HasControlPanel(int32_t device);
bool OpenControlPanel(int32_t device);

std::vector<int32_t> GetDeviceSampleRates(int32_t device);
int32_t GetDeviceSampleRate(int32_t device);  // 44100 when it isn't known
int32_t GetDeviceLatency(int32_t device);
int32_t GetDeviceInputLatency(int32_t device);
int32_t GetDeviceBufferSize(int32_t device);
bool GetLatencyRange(int32_t device, int32_t& minimum, int32_t& maximum);
bool GetInputLatencyRange(int32_t device, int32_t& minimum, int32_t& maximum);
bool CanSetLatency(int32_t device, bool& canSet);  // false when there is no such property
bool CanSetInputLatency(int32_t device, bool& canSet);
bool HasBufferSize(int32_t device);

std::vector<InputDeviceEntry> GetInputDeviceList(int32_t device);
int32_t GetActiveInputDevice(int32_t device, InputDeviceEntry& entry);
int32_t SetInputDevice(int32_t device, const InputDeviceEntry& entry);

}  // namespace ZA::AB
