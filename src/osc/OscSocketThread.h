#pragma once
#include <functional>

#include "gp/Thread.h"
#include "osc/OscNetAddress.h"
#include "platform/Sockets.h"

// A UDP socket with a thread that calls back as long as a datagram waits. Results are byte counts or
// platform::SocketResult codes. The callback receives.
class OscSocketThread : public ZA::GP::Thread {
public:
    using Callback = std::function<void(OscSocketThread&)>;

    ~OscSocketThread() override;  // waits for the callback's end: never from the callback

    // Without a local address the system picks a port at the first send, and any thread may send. With one, only one
    // thread may, and no host that is switched off holds up what goes to the others.
    int32_t Open(const OscNetAddress* local, Callback callback);
    int32_t GetPort() const { return mSocket.GetPort(); }
    int32_t Receive(void* buffer, int32_t size, OscNetAddress& sender);
    double GetAge() const { return mSocket.GetAge(); }  // of that datagram, in seconds
    int32_t Send(const void* bytes, int32_t length, const OscNetAddress& destination);

    void Run() override;

private:
    platform::UdpSocket mSocket;
    Callback mCallback;
};
