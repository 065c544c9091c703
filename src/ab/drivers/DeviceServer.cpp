/*
 * Owns the device list and offers it through free functions that name a device by its id.
 * OpenDeviceServer fills the list from the factory and gives each device an id and the shared MIDI
 * ring; calls meant for one device then find it through WithDevice and are passed on. They share
 * sServer, which exists from OpenDeviceServer to CloseDeviceServer, and without it they return 0
 * and do nothing. The factory is separate and outlasts the server.
 */
#include "ab/drivers/DeviceServer.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "ab/drivers/WinMidiDevice.h"

namespace {

struct AudioDeviceServer {
    MidiRing ring;
    MidiCallback callback = nullptr;
    DeviceNotifier* notifier = nullptr;
    DriverDevices list;
    int32_t lastId = 0;

    void Adopt(DriverDevice& device) {
        // Counted from 1, so that 0 can stand for no device in GetDefaultDevice. An id isn't used
        // again while the server lives.
        device.mId = ++lastId;
        device.mpMidiRing = &ring;
    }
    DriverDevice* Find(int32_t id) const {
        for (const auto& device : list.devices) {
            if (device->mId == id) return device.get();
        }
        return nullptr;
    }
    std::vector<int32_t> GetIds(int32_t deviceClass, bool acquiredOnly) const {
        std::vector<int32_t> ids;
        for (const auto& device : list.devices) {
            if (device->mDeviceClass != deviceClass || (acquiredOnly && !device->IsAcquired())) continue;
            ids.push_back(device->mId);
            // At most one device counts as the active one, the first acquired in list order.
            if (acquiredOnly) break;
        }
        return ids;
    }
};

std::unique_ptr<AudioDeviceServer> sServer;

DeviceFactory& Factory() {
    static DeviceFactory factory = CreateDriverDevices;
    return factory;
}

// Calls the operation with the device; without a server the answer is 0.
template <class Operation>
int32_t WithDevice(int32_t id, Operation operation, int32_t otherwise = kDevErrUnknownDevice) {
    if (!sServer) return 0;
    DriverDevice* device = sServer->Find(id);
    // The caller picks the answer for an unknown id: setting a callback or a property passes 0, so
    // that it counts as success.
    return device ? operation(*device) : otherwise;
}

bool FindServerProperty(const char* name, std::vector<int32_t>& ids) {
    const struct {
        const char* name;
        int32_t deviceClass;
        bool acquiredOnly;
    } properties[] = {{"AudioDeviceList", kDeviceClassAudio, false},
                      {"MIDIDeviceList", kDeviceClassMidi, false},
                      {"ActiveAudioDevice", kDeviceClassAudio, true},
                      {"ActiveMIDIDevice", kDeviceClassMidi, true}};
    for (const auto& property : properties) {
        if (std::strcmp(property.name, name) != 0) continue;
        // Relies on the callers having tested sServer.
        ids = sServer->GetIds(property.deviceClass, property.acquiredOnly);
        return true;
    }
    return false;
}

std::string GetName(DriverDevice& device) {
    char name[512] = {};
    // One byte less than the zeroed array, so a name that fills it still ends in a zero.
    int32_t size = sizeof name - 1;
    device.GetProperty("DeviceName", name, size);
    return name;
}

}  // namespace

int32_t OpenDeviceServer(uint32_t, void*) {
    if (sServer) return kDevErrAlreadyOpen;
    sServer = std::make_unique<AudioDeviceServer>();
    sServer->list = Factory()();
    for (const auto& device : sServer->list.devices) sServer->Adopt(*device);
    // The device gets the address of the field, not its value, so a callback set later by
    // SetServerCallback takes effect without telling the device.
    if (sServer->list.midi) sServer->list.midi->mpServerCallback = &sServer->callback;
    return 0;
}

int32_t CloseDeviceServer() {
    if (sServer) sServer->list.devices.clear();  // while their ring is still there
    sServer.reset();
    return 0;
}

int32_t SetDeviceNotifier(DeviceNotifier* notifier) {
    if (!sServer) return 0;
    sServer->notifier = notifier;
    for (const auto& device : sServer->list.devices) {
        // Audio devices that aren't acquired yet get it from AcquireDevice.
        if (device->mDeviceClass == kDeviceClassAudio && device->IsAcquired()) device->SetNotifier(notifier);
    }
    return 0;
}

int32_t SetServerCallback(MidiCallback callback) {
    if (sServer) sServer->callback = callback;
    return 0;
}

int32_t SetDeviceCallback(int32_t id, BlockCallback callback, void* userA, void* userB) {
    return WithDevice(
        id,
        [&](DriverDevice& device) {
            device.mpUserA = userA;
            device.mpUserB = userB;
            device.mBlockCallback = callback;
            return 0;
        },
        0);
}

int32_t GetDeviceProperty(const char* name, int32_t id, void* buffer, int32_t* size) {
    return WithDevice(id, [&](DriverDevice& device) { return device.GetProperty(name, buffer, *size); });
}

int32_t SetDeviceProperty(const char* name, int32_t id, const void* buffer, int32_t size) {
    return WithDevice(
        id, [&](DriverDevice& device) { return device.SetProperty(name, buffer, size); }, 0);
}

int32_t GetDevicePropertyInfo(const char* name, int32_t id, int32_t* size, int32_t* isWritable) {
    return WithDevice(id, [&](DriverDevice& device) { return device.GetPropertyInfo(name, *size, *isWritable); });
}

int32_t GetServerProperty(const char* name, void* buffer, int32_t* size) {
    std::vector<int32_t> ids;
    if (!sServer) return 0;
    if (!FindServerProperty(name, ids)) return kDevErrUnknownProperty;
    // Cut to the whole ids that fit: with room for 10 bytes, two are given and the size becomes 8.
    // A negative size counts as 0.
    ids.resize(std::min<size_t>(ids.size(), static_cast<size_t>(std::max(*size, 0)) / sizeof(int32_t)));
    *size = static_cast<int32_t>(ids.size() * sizeof(int32_t));
    if (!ids.empty()) std::memcpy(buffer, ids.data(), ids.size() * sizeof(int32_t));
    return 0;
}

int32_t GetServerPropertyInfo(const char* name, int32_t* size, int32_t* flag) {
    std::vector<int32_t> ids;
    if (!sServer) return 0;
    if (!FindServerProperty(name, ids)) return kDevErrUnknownProperty;
    *size = static_cast<int32_t>(ids.size() * sizeof(int32_t));
    *flag = std::strncmp(name, "Active", 6) == 0;
    return 0;
}

int32_t AcquireDevice(int32_t id, int32_t on) {
    return WithDevice(id, [&](DriverDevice& device) {
        // Set before acquiring, so that the device has it from the moment it opens.
        device.SetNotifier(sServer->notifier);
        return device.Acquire(on != 0);
    });
}

int32_t IsDeviceAcquired(int32_t id) {
    return WithDevice(id, [](DriverDevice& device) { return int32_t{device.IsAcquired()}; });
}

int32_t PrimeDevice(int32_t id, int32_t on) {
    return WithDevice(id, [&](DriverDevice& device) { return device.Prime(on != 0); });
}

int32_t IsDevicePrimed(int32_t id) {
    return WithDevice(id, [](DriverDevice& device) { return int32_t{device.IsPrimed()}; });
}

int32_t GetDefaultDevice(int32_t* id) {
    if (!sServer) return 0;
    DriverDevice::Rank highest = DriverDevice::kNotUnasked;
    *id = 0;
    for (const auto& device : sServer->list.devices) {
        const DriverDevice::Rank rank = device->GetRank();
        // Has to be greater, so among equals the first in the list wins, and a device at
        // kNotUnasked isn't taken. If there is no other, the id stays 0.
        if (rank > highest) highest = rank, *id = device->mId;
    }
    return 0;
}

int32_t SendMidiMessage(const ShortMidiMessage* message) {
    if (!sServer) return 0;
    return sServer->list.midi ? sServer->list.midi->SendMidi(message) : kDevErrUnknownDevice;
}

bool CanDeviceStart(int32_t id) {
    // An unknown id gives 0 here, since an error code would turn into true.
    return WithDevice(
               id, [](DriverDevice& device) { return int32_t{device.CanStart()}; }, 0) != 0;
}

int32_t FindNewDevices() {
    if (!sServer) return 0;
    std::vector<std::string> known;
    for (const auto& device : sServer->list.devices) known.push_back(GetName(*device));
    int32_t count = 0;
    // The factory builds a whole new set, and what isn't moved out of it is destroyed after the
    // loop. Devices already listed keep their ids and their state, as they are recognised by name
    // and left alone.
    for (auto& device : Factory()().devices) {
        const bool isNew = std::find(known.begin(), known.end(), GetName(*device)) == known.end();
        if (device->mDeviceClass != kDeviceClassAudio || !isNew) continue;
        sServer->Adopt(*device);
        sServer->list.devices.push_back(std::move(device));
        ++count;
    }
    return count;
}

DeviceFactory SetDeviceFactory(DeviceFactory factory) {
    // Hands back the former factory so that it can be restored; an empty one brings back the
    // default. A running server keeps the devices it has.
    return std::exchange(Factory(), factory ? std::move(factory) : CreateDriverDevices);
}
