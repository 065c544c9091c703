#pragma once
#include <cstdint>
#include <string>
#include <vector>

// UDP over IPv4. Addresses are in host order: the first dotted number is the highest byte.
namespace platform {

enum SocketResult : int32_t {
    kSocketOk = 0,
    kWouldBlock = -9999,  // nothing waits, or nothing more fits
    kPortInUse = -49996,
    kHostNotFound = -49997,
    kSocketFailed = -50000,
};

// No call blocks, except Wait. One thread may receive while others send.
class UdpSocket {
public:
    UdpSocket() = default;
    ~UdpSocket();
    UdpSocket(const UdpSocket&) = delete;
    UdpSocket& operator=(const UdpSocket&) = delete;

    int32_t Open();  // it may send to broadcast addresses
    int32_t Bind(uint32_t address, uint16_t port);
    // After Bind, and then only one thread may send. What is sent to a neighbour that is switched off stays in the
    // socket's buffer for seconds; from here on every host has a buffer of its own, so that it fills nobody else's.
    void OpenLanes();
    bool IsOpen() const { return mSocket >= 0; }
    uint16_t GetPort() const;  // 0 until it is bound or has sent

    // The number of bytes, or a SocketResult. A datagram longer than the buffer is thrown away and is a failure.
    int32_t Receive(void* buffer, int32_t size, uint32_t& address, uint16_t& port);
    int32_t Send(const void* bytes, int32_t length, uint32_t address, uint16_t port);

    double GetAge() const;  // seconds since the datagram received last reached this machine

    bool Wait();  // until there is something to receive; false from Interrupt on
    void Interrupt();

private:
    struct Lane {  // a socket on the same port that only sends
        int socket;
        uint32_t address;  // the host that it serves
    };
    int ChooseLane(uint32_t address);

    std::vector<Lane> mLanes;
    int mSocket = -1;
    int mInterrupt = -1;
};

bool ParseDottedAddress(const std::string& text, uint32_t& address);
int32_t LookUpHost(const std::string& name, uint32_t& address);  // may take many seconds
std::vector<uint32_t> GetInterfaceAddresses();                   // of those that are up, without the loopback

}  // namespace platform
