#pragma once
#include <memory>
#include <vector>

#include "ab/drivers/DriverDevice.h"

class WinMidiDevice;

// Every device of this machine in the order in which they are offered. The server gives them their ids and its ring,
// and the MIDI device the place where its callback stands.
struct DriverDevices {
    std::vector<std::unique_ptr<DriverDevice>> devices;
    WinMidiDevice* midi = nullptr;  // one of the devices
};

DriverDevices CreateDriverDevices();
