#include "platform/Sockets.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <linux/sockios.h>
#include <net/if.h>
#include <netdb.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <ctime>

namespace platform {
namespace {

sockaddr_in MakeSocketAddress(uint32_t address, uint16_t port) {
    sockaddr_in result{};
    result.sin_family = AF_INET;
    result.sin_addr.s_addr = htonl(address);
    result.sin_port = htons(port);
    return result;
}

uint32_t GetHostAddress(const sockaddr* address) {
    return ntohl(reinterpret_cast<const sockaddr_in*>(address)->sin_addr.s_addr);
}

int32_t GetSocketFailure() { return errno == EAGAIN ? kWouldBlock : kSocketFailed; }

}  // namespace

UdpSocket::~UdpSocket() {
    if (mSocket >= 0) close(mSocket);
    if (mInterrupt >= 0) close(mInterrupt);
}

int32_t UdpSocket::Open() {
    if (IsOpen()) return kSocketFailed;
    mSocket = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (mSocket < 0) return kSocketFailed;
    // What waits for a neighbour that is switched off counts against this, and may be as much as the usual size.
    const int sendBuffer = 1 << 22;
    setsockopt(mSocket, SOL_SOCKET, SO_SNDBUF, &sendBuffer, sizeof sendBuffer);
    GetAge();  // the system notes arrivals from the first question on
    const int on = 1;
    mInterrupt = eventfd(0, EFD_CLOEXEC);
    if (mInterrupt < 0 || setsockopt(mSocket, SOL_SOCKET, SO_BROADCAST, &on, sizeof on) != 0) return kSocketFailed;
    return kSocketOk;
}

int32_t UdpSocket::Bind(uint32_t address, uint16_t port) {
    const sockaddr_in local = MakeSocketAddress(address, port);
    if (bind(mSocket, reinterpret_cast<const sockaddr*>(&local), sizeof local) == 0) return kSocketOk;
    return errno == EADDRINUSE ? kPortInUse : kSocketFailed;
}

uint16_t UdpSocket::GetPort() const {
    sockaddr_in local{};
    socklen_t size = sizeof local;
    getsockname(mSocket, reinterpret_cast<sockaddr*>(&local), &size);
    return ntohs(local.sin_port);
}

int32_t UdpSocket::Receive(void* buffer, int32_t size, uint32_t& address, uint16_t& port) {
    sockaddr_in sender{};
    socklen_t senderSize = sizeof sender;
    const ssize_t length =
        recvfrom(mSocket, buffer, size, MSG_TRUNC, reinterpret_cast<sockaddr*>(&sender), &senderSize);
    if (length < 0) return GetSocketFailure();
    if (length > size) return kSocketFailed;
    address = ntohl(sender.sin_addr.s_addr);
    port = ntohs(sender.sin_port);
    return static_cast<int32_t>(length);
}

int32_t UdpSocket::Send(const void* bytes, int32_t length, uint32_t address, uint16_t port) {
    const sockaddr_in to = MakeSocketAddress(address, port);
    const ssize_t sent = sendto(mSocket, bytes, length, 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    return sent < 0 ? GetSocketFailure() : static_cast<int32_t>(sent);
}

double UdpSocket::GetAge() const {
    timespec arrival{}, now{};
    if (ioctl(mSocket, SIOCGSTAMPNS, &arrival) != 0) return 0;
    clock_gettime(CLOCK_REALTIME, &now);
    const double age = static_cast<double>(now.tv_sec - arrival.tv_sec) + (now.tv_nsec - arrival.tv_nsec) / 1e9;
    return std::clamp(age, 0.0, 1.0);  // the date may have been set in between
}

bool UdpSocket::Wait() {
    pollfd waits[] = {{mInterrupt, POLLIN, 0}, {mSocket, POLLIN, 0}};
    while (poll(waits, 2, -1) < 0)
        if (errno != EINTR) return false;
    return !waits[0].revents;
}

void UdpSocket::Interrupt() { eventfd_write(mInterrupt, 1); }

bool ParseDottedAddress(const std::string& text, uint32_t& address) {
    in_addr parsed{};
    if (inet_pton(AF_INET, text.c_str(), &parsed) != 1) return false;
    address = ntohl(parsed.s_addr);
    return true;
}

int32_t LookUpHost(const std::string& name, uint32_t& address) {
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_DGRAM;
    addrinfo* found = nullptr;
    if (const int error = getaddrinfo(name.c_str(), nullptr, &wanted, &found))
        return error == EAI_NONAME ? kHostNotFound : kSocketFailed;
    address = GetHostAddress(found->ai_addr);
    freeaddrinfo(found);
    return kSocketOk;
}

std::vector<uint32_t> GetInterfaceAddresses() {
    std::vector<uint32_t> addresses;
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) return addresses;
    for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
        const bool isUsable = (entry->ifa_flags & (IFF_UP | IFF_LOOPBACK)) == IFF_UP;
        if (isUsable && entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET)
            addresses.push_back(GetHostAddress(entry->ifa_addr));
    }
    freeifaddrs(first);
    return addresses;
}

}  // namespace platform
