#pragma once
#include <string>
#include <vector>

namespace platform {

// What the desktop's sound server (PulseAudio, or one that speaks like it) plays to and records from. It keeps the
// cards to itself, so this is the way to choose among them while it runs.
struct DesktopDevices {
    struct Device {
        std::string id, description;  // UTF-8
    };
    std::vector<Device> outputs, inputs;
};

// None without a server, or when it doesn't answer within a second.
DesktopDevices ListDesktopDevices();

}  // namespace platform
