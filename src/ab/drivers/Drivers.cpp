/*
 * Builds the list of devices in a fixed order, stream drivers, MIDI, DirectSound and MME, each
 * wave output being known to its device by its index in the system's list.
 */
#include "ab/drivers/Drivers.h"

#include "ab/drivers/AsioDevice.h"
#include "ab/drivers/DirectSoundDevice.h"
#include "ab/drivers/MmeDevice.h"
#include "ab/drivers/WinMidiDevice.h"
#include "platform/wave/WaveSystem.h"

DriverDevices CreateDriverDevices() {
    DriverDevices all;
    const auto add = [&all](std::unique_ptr<DriverDevice> device) { all.devices.push_back(std::move(device)); };
    for (const platform::StreamDriverEntry& driver : platform::GetStreamDrivers())
        add(std::make_unique<AsioDevice>(driver));
    auto midi = std::make_unique<WinMidiDevice>();
    // Taken before the move; the object stays where it is, so the pointer holds as long as the
    // list owns it.
    all.midi = midi.get();
    add(std::move(midi));

    const std::vector<std::string> outputs = platform::WaveSystem::Get().GetOutputs();
    // The silent output is offered through MME alone. The index still counts it, since it is the
    // device number.
    for (size_t i = 0; i < outputs.size(); i++)
        if (outputs[i] != platform::kSilentOutputName)
            add(std::make_unique<DirectSoundDevice>(static_cast<int32_t>(i), outputs[i]));
    for (size_t i = 0; i < outputs.size(); i++) add(std::make_unique<MmeDevice>(static_cast<int32_t>(i), outputs[i]));
    return all;
}
