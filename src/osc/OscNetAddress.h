#pragma once
#include <cstdint>
#include <string>

// Where a datagram comes from or goes to. Small enough to be an atomic.
struct alignas(8) OscNetAddress {
    enum WellKnown : uint32_t { kAnyInterface = 0, kLoopback = 0x7F000001, kBroadcast = 0xFFFFFFFF };
    static constexpr int32_t kMaxPort = 65535;

    uint32_t address = 0;  // the first dotted number is the highest byte
    int32_t port = 0;

    // A dotted address, a host's name, or "localhost" for this machine as others reach it. Answers a
    // platform::SocketResult; after a failure the address isn't usable.
    int32_t Resolve(const std::string& host, int32_t hostPort);
    static bool NeedsLookUp(const std::string& host);  // Resolve may take many seconds then

    bool HasValidPort() const { return port >= 0 && port <= kMaxPort; }
    bool IsUsable() const { return address != 0 && port != 0; }
    std::string ToText() const;  // without the port
    bool operator==(const OscNetAddress&) const = default;
};
