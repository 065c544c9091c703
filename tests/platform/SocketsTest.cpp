#include "platform/Sockets.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace platform {
namespace {

// The test starts itself again in a network of its own, where nothing answers at the other end of a cable. The system
// may keep as much for each neighbour there, against the size of a socket's buffer, as on a machine with usual
// settings.
TEST(Sockets, NeighboursThatAreSwitchedOffLeaveRoomForTheOthers) {
    if (!std::getenv("IN_OWN_NETWORK")) {
        const std::string network =
            "PATH=$PATH:/usr/sbin unshare -rn sh -c 'ip link set lo up && ip link add near type veth peer name far && "
            "ip address add 192.0.2.1/24 dev near && ip link set near up && ip link set far up && "
            "echo $0 >/proc/sys/net/ipv4/neigh/near/unres_qlen_bytes && \"$@\"' "
            "$(m=$(cat /proc/sys/net/core/wmem_max); echo $((m < 1 << 22 ? m : 1 << 22))) ";
        if (std::system((network + "true 2>/dev/null").c_str()) != 0) GTEST_SKIP() << "No network can be made here.";
        const std::string self = std::filesystem::read_symlink("/proc/self/exe");
        const std::string again = "env -u GTEST_TOTAL_SHARDS -u GTEST_SHARD_INDEX IN_OWN_NETWORK=1 '" + self +
                                  "' --gtest_brief=1 --gtest_filter='Sockets.Neighbours*'";
        EXPECT_EQ(std::system((network + again).c_str()), 0);
        return;
    }
    constexpr uint32_t kThisMachine = 0xC0000201;
    UdpSocket own, peer;
    for (UdpSocket* socket : {&own, &peer}) {
        ASSERT_EQ(socket->Open(), kSocketOk);
        ASSERT_EQ(socket->Bind(0, 0), kSocketOk);
    }
    own.OpenLanes();
    char bytes[200] = {};
    for (int32_t i = 0; i < 20000; ++i) own.Send(bytes, sizeof bytes, kThisMachine + 1 + i % 4, 9000);

    uint32_t address = 0;
    uint16_t port = 0;
    ASSERT_EQ(own.Send(bytes, 4, kThisMachine, peer.GetPort()), 4);
    peer.Wait();
    EXPECT_EQ(peer.Receive(bytes, sizeof bytes, address, port), 4);
    EXPECT_EQ(port, own.GetPort());

    for (const uint32_t to : {kThisMachine, kThisMachine | 255}) {  // what comes in still reaches the one socket, once
        peer.Send(bytes, 8, to, port);
        own.Wait();
        EXPECT_EQ(own.Receive(bytes, sizeof bytes, address, port), 8);
        EXPECT_EQ(own.Receive(bytes, sizeof bytes, address, port), kWouldBlock);
        port = own.GetPort();
    }
}

}  // namespace
}  // namespace platform
