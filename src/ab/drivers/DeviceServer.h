#pragma once
#include <functional>

#include "ab/drivers/Drivers.h"

// The one place where audio and MIDI devices are asked for by their ids. The list is made when the server opens. All
// operations answer 0 or a DeviceError; without a server they do nothing. GUI thread only.
int32_t OpenDeviceServer(uint32_t version, void* window);
int32_t CloseDeviceServer();  // releases every device

int32_t SetDeviceNotifier(DeviceNotifier* notifier);  // of the devices that are acquired, now and later
int32_t SetServerCallback(MidiCallback callback);     // for every MIDI message, on the thread that receives it
int32_t SetDeviceCallback(int32_t device, BlockCallback callback, void* userA, void* userB);

int32_t GetDeviceProperty(const char* name, int32_t device, void* buffer, int32_t* size);
int32_t SetDeviceProperty(const char* name, int32_t device, const void* buffer, int32_t size);
int32_t GetDevicePropertyInfo(const char* name, int32_t device, int32_t* size, int32_t* isWritable);

// "AudioDeviceList", "MIDIDeviceList", "ActiveAudioDevice" and "ActiveMIDIDevice": ids.
int32_t GetServerProperty(const char* name, void* buffer, int32_t* size);
int32_t GetServerPropertyInfo(const char* name, int32_t* size, int32_t* flag);

int32_t AcquireDevice(int32_t device, int32_t on);
int32_t IsDeviceAcquired(int32_t device);
int32_t PrimeDevice(int32_t device, int32_t on);
int32_t IsDevicePrimed(int32_t device);
int32_t GetDefaultDevice(int32_t* device);  // 0: none
int32_t SendMidiMessage(const ShortMidiMessage* message);

bool CanDeviceStart(int32_t device);  // tried without a message, while another one plays
int32_t FindNewDevices();             // adds what was plugged in since; how many

// What the list is made by; for tests. Returns the one before.
using DeviceFactory = std::function<DriverDevices()>;
DeviceFactory SetDeviceFactory(DeviceFactory factory);
