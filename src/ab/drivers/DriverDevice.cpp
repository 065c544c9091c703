/*
 * Answers property calls from a table of functions that the derived devices fill, and packs and
 * unpacks the values in their common binary forms. A name that isn't in the table and an operation
 * that is missing for it give the same error. The Put functions check the size of the caller's
 * buffer before they write, and ForEachPort is their counterpart for port lists that come in.
 * RunBlock is what the derived devices call from their streams to reach the callback.
 */
#include "ab/drivers/DriverDevice.h"

#include <algorithm>
#include <cstring>

#include "platform/Clock.h"

// Both results are cleared first, so a caller that ignores the error finds a size of 0.
int32_t DriverDevice::GetPropertyInfo(const char* name, int32_t& size, int32_t& isWritable) {
    size = 0;
    isWritable = 0;
    auto found = mProperties.find(name);
    return found == mProperties.end() || !found->second.info ? kDevErrUnknownProperty
                                                             : found->second.info(size, isWritable);
}

int32_t DriverDevice::SetProperty(const char* name, const void* buffer, int32_t size) {
    auto found = mProperties.find(name);
    return found == mProperties.end() || !found->second.set ? kDevErrUnknownProperty : found->second.set(buffer, size);
}

int32_t DriverDevice::GetProperty(const char* name, void* buffer, int32_t& size) {
    auto found = mProperties.find(name);
    return found == mProperties.end() || !found->second.get ? kDevErrUnknownProperty : found->second.get(buffer, size);
}

// The notifier isn't owned and must live until it is replaced. Null turns the notices off.
int32_t DriverDevice::SetNotifier(DeviceNotifier* notifier) {
    mpNotifier = notifier;
    return 0;
}

// The time is stamped before the callback runs, so that it can place the messages in the ring,
// timed by the same clock, against the start of this block. What the callback returns is ignored.
void DriverDevice::RunBlock() {
    mBlock.clock = mpMidiRing;
    if (mpMidiRing) mpMidiRing->blockTime = platform::MicroTicks();
    if (mBlockCallback) mBlockCallback(&mBlock, 0, mpUserA, mpUserB);
}

// Text that is too long is cut, not refused, and it ends with a zero in any case: seven letters
// into four bytes give three letters, the zero and a size of 4.
int32_t DriverDevice::PutText(const std::string& text, void* buffer, int32_t& size) {
    if (size <= 0) return kDevErrNotAvailable;
    const int32_t length = std::min(static_cast<int32_t>(text.size()), size - 1);
    std::memcpy(buffer, text.data(), length);
    static_cast<char*>(buffer)[length] = 0;
    size = length + 1;
    return 0;
}

int32_t DriverDevice::PutWord(int32_t value, void* buffer, int32_t& size) {
    if (size < 4) return kDevErrNotAvailable;
    std::memcpy(buffer, &value, 4);
    size = 4;
    return 0;
}

// The size of the buffer decides what is asked. fullSize comes from the caller and must cover the
// count and all descriptors; it may be larger.
int32_t DriverDevice::PutPorts(const std::vector<PortDescriptor>& ports, int32_t fullSize, void* buffer,
                               int32_t& size) {
    const auto count = static_cast<int32_t>(ports.size());
    auto* bytes = static_cast<char*>(buffer);
    if (size >= fullSize) {
        std::memcpy(bytes, &count, 4);
        if (count) std::memcpy(bytes + 4, ports.data(), ports.size() * sizeof(PortDescriptor));
        size = fullSize;
        return 0;
    }
    // Otherwise the state of one port is asked for, which the buffer names.
    if (size < 80) return kDevErrNotAvailable;
    // 80 bytes are the count and one descriptor. A count above 1 is answered with 0 and an
    // untouched buffer, one below 1 is an error.
    int32_t asked;
    std::memcpy(&asked, bytes, 4);
    if (asked != 1) return asked > 1 ? 0 : kDevErrNotAvailable;
    PortDescriptor port;
    std::memcpy(&port, bytes + 4, sizeof port);
    for (const PortDescriptor& known : ports)
        if (known.port == port.port && !known.isOutput == !port.isOutput) {
            // Just the two states are filled in; the name and the rest stay as the caller sent
            // them. Directions are compared as true or false, because the caller's byte may be any
            // number.
            port.isActive = known.isActive;
            port.isEnabled = known.isEnabled;
            std::memcpy(bytes + 4, &port, sizeof port);
            return 0;
        }
    return kDevErrNotAvailable;
}

int32_t DriverDevice::PutRates(const std::vector<int32_t>& rates, void* buffer, int32_t& size) {
    const auto count = static_cast<int32_t>(rates.size());
    // Count, rates and one more word that stays zero: two rates take 16 bytes.
    const int32_t fullSize = count * 4 + 8;
    if (size < fullSize) return kDevErrNotAvailable;
    std::memset(buffer, 0, fullSize);
    std::memcpy(buffer, &count, 4);
    if (count) std::memcpy(static_cast<char*>(buffer) + 4, rates.data(), count * 4);
    size = fullSize;
    return 0;
}

// Lists the ports that are both active and enabled. Ordinals count within a direction: if output 0
// is off and output 1 on, channel 1 gets ordinal 0.
int32_t DriverDevice::PutStream(const std::vector<PortDescriptor>& ports, int32_t frames, int32_t rate, void* buffer,
                                int32_t& size) {
    int32_t ordinals[2] = {0, 0};
    std::vector<StreamChannelEntry> entries;
    for (const PortDescriptor& port : ports)
        if (port.isActive && port.isEnabled)
            entries.push_back({port.isOutput, ordinals[port.isOutput]++, port.port, 0});

    // 12 bytes of head, 16 per entry and 16 zero bytes behind them: two entries need 60. The whole
    // buffer is cleared, and size stays as it came in.
    const auto fullSize = static_cast<int32_t>(entries.size() * sizeof(StreamChannelEntry) + 28);
    if (size < fullSize) return kDevErrNotAvailable;
    const int32_t head[3] = {static_cast<int32_t>(entries.size()), frames, rate};
    std::memset(buffer, 0, size);
    std::memcpy(buffer, head, sizeof head);
    if (head[0])
        std::memcpy(static_cast<char*>(buffer) + sizeof head, entries.data(), entries.size() * sizeof entries[0]);
    return 0;
}

int32_t DriverDevice::ForEachPort(const void* buffer, int32_t size, int32_t inputs, int32_t outputs,
                                  const std::function<int32_t(const PortDescriptor&)>& apply) {
    if (size < 80) return kDevErrNotAvailable;
    int32_t count;
    std::memcpy(&count, buffer, 4);
    // Dividing the size avoids a product that could overflow with a wild count. 156 bytes hold at
    // most two descriptors.
    if (count < 1 || count > (size - 4) / static_cast<int32_t>(sizeof(PortDescriptor))) return kDevErrNotAvailable;
    for (int32_t i = 0; i < count; i++) {
        PortDescriptor port;
        std::memcpy(&port, static_cast<const char*>(buffer) + 4 + i * sizeof port, sizeof port);
        // Ports that this device doesn't have are passed over, so the rest of the list still
        // counts. An error from apply ends the walk, but what was applied before it stays.
        if (port.port < 0 || port.port >= (port.isOutput ? outputs : inputs)) continue;
        if (const int32_t error = apply(port)) return error;
    }
    return 0;
}
