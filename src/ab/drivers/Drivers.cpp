#include "ab/drivers/Drivers.h"

#include "ab/drivers/MmeDevice.h"
#include "ab/drivers/WinMidiDevice.h"
#include "platform/wave/WaveSystem.h"

DriverDevices CreateDriverDevices() {
    DriverDevices all;
    auto midi = std::make_unique<WinMidiDevice>();
    all.midi = midi.get();
    all.devices.push_back(std::move(midi));

    const std::vector<std::string> outputs = platform::WaveSystem::Get().GetOutputs();
    for (size_t i = 0; i < outputs.size(); i++) {
        all.devices.push_back(std::make_unique<MmeDevice>(static_cast<int32_t>(i), outputs[i]));
        if (i == 0) all.preferred = all.devices.back().get();
    }
    return all;
}
