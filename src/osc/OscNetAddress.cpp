/*
 * Turns a host's text and a port into a numeric address, and an address back into dotted text.
 * Resolve checks the port before it spends time on the host, and NeedsLookUp picks out the hosts
 * that need the slow way.
 */
#include "osc/OscNetAddress.h"

#include "platform/Sockets.h"

static constexpr char kThisMachine[] = "localhost";

bool OscNetAddress::NeedsLookUp(const std::string& host) {
    uint32_t parsed = 0;
    return !host.empty() && host != kThisMachine && !platform::ParseDottedAddress(host, parsed);
}

int32_t OscNetAddress::Resolve(const std::string& host, int32_t hostPort) {
    int32_t result = platform::kSocketOk;
    port = hostPort;
    if (!HasValidPort()) {
        result = platform::kSocketFailed;
    } else if (NeedsLookUp(host)) {
        result = platform::LookUpHost(host, address);
    } else if (host == kThisMachine) {
        const std::vector<uint32_t> own = platform::GetInterfaceAddresses();
        address = own.empty() ? kLoopback : own.front();
    } else if (!platform::ParseDottedAddress(host, address)) {
        result = platform::kHostNotFound;
    }
    // Port 0 is what makes IsUsable false here, since the broadcast address isn't zero.
    if (result != platform::kSocketOk) *this = {kBroadcast, 0};
    return result;
}

std::string OscNetAddress::ToText() const {
    std::string text = std::to_string(address >> 24);
    for (int shift : {16, 8, 0}) text.append(".").append(std::to_string(address >> shift & 0xFF));
    return text;
}
