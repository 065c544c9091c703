/*
 * Sends and receives UDP datagrams without waiting, and looks up hosts and the machine's own
 * addresses. Lanes need Open, then Bind, then OpenLanes. mSocket does all the receiving; once
 * there are lanes, Send picks one of them through ChooseLane and falls back on mSocket. mInterrupt
 * is an event that ends a Wait in another thread. Addresses are turned into network order only at
 * the calls to the system.
 */
#include "platform/Sockets.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <linux/filter.h>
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

template <class Value>
bool SetSocketOption(int socket, int option, const Value& value) {
    return setsockopt(socket, SOL_SOCKET, option, &value, sizeof value) == 0;
}

int MakeUdpSocket() {
    const int made = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (made < 0) return made;
    // The system keeps up to the usual size for a neighbour that doesn't answer, and grants at least twice that.
    SetSocketOption(made, SO_SNDBUF, 1 << 22);
    if (SetSocketOption(made, SO_BROADCAST, 1)) return made;
    close(made);
    return -1;
}

// A failed question counts as not empty, so that a lane isn't passed on while its state is
// unknown.
bool HasSentAll(int socket) {
    int bytes = 0;
    return ioctl(socket, SIOCOUTQ, &bytes) == 0 && bytes == 0;
}

}  // namespace

UdpSocket::~UdpSocket() {
    for (const Lane& lane : mLanes) close(lane.socket);
    if (mSocket >= 0) close(mSocket);
    if (mInterrupt >= 0) close(mInterrupt);
}

int32_t UdpSocket::Open() {
    if (IsOpen()) return kSocketFailed;
    mSocket = MakeUdpSocket();
    if (mSocket < 0) return kSocketFailed;
    GetAge();  // the system notes arrivals from the first question on
    mInterrupt = eventfd(0, EFD_CLOEXEC);
    return mInterrupt < 0 ? kSocketFailed : kSocketOk;
}

int32_t UdpSocket::Bind(uint32_t address, uint16_t port) {
    const sockaddr_in local = MakeSocketAddress(address, port);
    if (bind(mSocket, reinterpret_cast<const sockaddr*>(&local), sizeof local) == 0) return kSocketOk;
    return errno == EADDRINUSE ? kPortInUse : kSocketFailed;
}

// The port is shared only now, so Bind has found out whether it was free. Where the system refuses a step there are no
// lanes, and the one socket sends everything.
void UdpSocket::OpenLanes() {
    constexpr size_t kNumLanes = 16;
    // A filter that answers 0: as the port's it hands every datagram to the first socket, as a lane's it lets no
    // broadcast in.
    sock_filter answerZero = BPF_STMT(BPF_RET | BPF_K, 0);
    const sock_fprog filter{1, &answerZero};
    // The lanes bind to exactly the address and port that mSocket got, also when Bind was asked
    // for port 0.
    sockaddr local{};
    socklen_t size = sizeof local;
    if (getsockname(mSocket, &local, &size) != 0 || !SetSocketOption(mSocket, SO_REUSEPORT, 1)) return;
    while (mLanes.size() < kNumLanes) {
        const int lane = MakeUdpSocket();
        if (lane < 0) return;
        // Two options come before bind: the filter, so that nothing gets into the lane's own
        // receive buffer, and SO_REUSEPORT, without which the port would count as taken. If the
        // port's filter is refused, the lane must go, or it would draw datagrams that nobody
        // reads.
        if (!SetSocketOption(lane, SO_ATTACH_FILTER, filter) || !SetSocketOption(lane, SO_REUSEPORT, 1) ||
            bind(lane, &local, size) != 0 || !SetSocketOption(mSocket, SO_ATTACH_REUSEPORT_CBPF, filter)) {
            close(lane);
            return;
        }
        mLanes.push_back({lane, INADDR_ANY});
    }
}

// A lane goes to another host only when it is empty, so what one host is sent stays in order.
int UdpSocket::ChooseLane(uint32_t address) {
    // The order matters: first the host's own lane, then one not used yet, then one that has sent
    // everything. While sixteen lanes are busy with other hosts, a seventeenth goes through
    // mSocket.
    auto lane = std::ranges::find(mLanes, address, &Lane::address);
    if (lane == mLanes.end()) lane = std::ranges::find(mLanes, INADDR_ANY, &Lane::address);
    if (lane == mLanes.end()) lane = std::ranges::find_if(mLanes, HasSentAll, &Lane::socket);
    if (lane == mLanes.end()) return mSocket;
    // This write is why only one thread may send once there are lanes.
    lane->address = address;
    return lane->socket;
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
    // MSG_TRUNC makes recvfrom return the datagram's full length even if the buffer is shorter,
    // which is how a cut one is noticed. An empty datagram gives 0, the same number as kSocketOk.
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
    const ssize_t sent =
        sendto(ChooseLane(address), bytes, length, 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    return sent < 0 ? GetSocketFailure() : static_cast<int32_t>(sent);
}

double UdpSocket::GetAge() const {
    timespec arrival{}, now{};
    // Fails while nothing has been received yet, and then the age is 0.
    if (ioctl(mSocket, SIOCGSTAMPNS, &arrival) != 0) return 0;
    clock_gettime(CLOCK_REALTIME, &now);
    // The difference in nanoseconds may be negative and then corrects the seconds: from 4.9 to 5.1
    // it is 1 - 0.8 = 0.2.
    const double age = static_cast<double>(now.tv_sec - arrival.tv_sec) + (now.tv_nsec - arrival.tv_nsec) / 1e9;
    return std::clamp(age, 0.0, 1.0);  // the date may have been set in between
}

bool UdpSocket::Wait() {
    pollfd waits[] = {{mInterrupt, POLLIN, 0}, {mSocket, POLLIN, 0}};
    while (poll(waits, 2, -1) < 0)
        if (errno != EINTR) return false;
    // The event is never read, so it stays set, and every later Wait is false at once, even with
    // datagrams waiting.
    return !waits[0].revents;
}

void UdpSocket::Interrupt() { eventfd_write(mInterrupt, 1); }

bool ParseDottedAddress(const std::string& text, uint32_t& address) {
    in_addr parsed{};
    // inet_pton wants all four numbers, so 127.1 is refused. The address then stays as it was.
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
    // Only the first address found is used. The family asked for above makes it IPv4, which the
    // cast in GetHostAddress needs.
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
        // ifa_addr may be null, for an interface that has no address.
        if (isUsable && entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET)
            addresses.push_back(GetHostAddress(entry->ifa_addr));
    }
    freeifaddrs(first);
    return addresses;
}

}  // namespace platform
