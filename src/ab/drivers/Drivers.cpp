#include "ab/drivers/Drivers.h"

#include "ab/drivers/AsioDevice.h"
#include "ab/drivers/DirectSoundDevice.h"
#include "ab/drivers/MmeDevice.h"
#include "ab/drivers/WinMidiDevice.h"
#include "platform/wave/WaveSystem.h"

DriverDevices CreateDriverDevices() {
    DriverDevices all;
    const auto add = [&all]<class Device>(std::unique_ptr<Device> device) {
        Device* added = device.get();
        all.devices.push_back(std::move(device));
        return added;
    };
    AsioDevice* direct = nullptr;
    for (const platform::StreamDriverEntry& driver : platform::GetStreamDrivers()) {
        AsioDevice* added = add(std::make_unique<AsioDevice>(driver));
        if (!direct) direct = added;
    }
    all.midi = add(std::make_unique<WinMidiDevice>());

    platform::WaveSystem& waves = platform::WaveSystem::Get();
    const std::vector<std::string> outputs = waves.GetOutputs();
    for (size_t i = 0; i < outputs.size(); i++)
        if (outputs[i] != platform::kSilentOutputName)
            add(std::make_unique<DirectSoundDevice>(static_cast<int32_t>(i), outputs[i]));
    MmeDevice* first = nullptr;
    for (size_t i = 0; i < outputs.size(); i++) {
        MmeDevice* device = add(std::make_unique<MmeDevice>(static_cast<int32_t>(i), outputs[i]));
        if (!first) first = device;
    }
    all.findPreferred = [=, &waves]() -> DriverDevice* {
        // Without the desktop's sound a server may have the cards to itself.
        if (direct && !waves.HasDesktopOutput() && direct->IsPresent()) return direct;
        return first;
    };
    return all;
}
