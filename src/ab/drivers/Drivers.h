#pragma once
#include <memory>
#include <vector>

#include "ab/drivers/DriverDevice.h"

class WinMidiDevice;

// Every device of this machine in the order in which they are offered. The server gives them their ids, its ring and,
// through SetServerCallback, the place where its MIDI callback stands.
struct DriverDevices {
    std::vector<std::unique_ptr<DriverDevice>> devices;
    WinMidiDevice* midi = nullptr;  // one of the devices
    DriverDevice* preferred = nullptr;  // what to play through when nothing was chosen: the desktop's own output,
                                        // or a silent device that keeps time
};

DriverDevices CreateDriverDevices();
