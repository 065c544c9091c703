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
    bool isStuck = false;  // a server is there but doesn't answer: opening a device would wait half a minute for it
};

// GUI thread. Waits some seconds for an answer. When that was in vain, the question goes on, and who asks again waits
// only a moment: a window stays alive beside a server that hangs, and a slow one is found however long it takes.
DesktopDevices ListDesktopDevices();

}  // namespace platform
