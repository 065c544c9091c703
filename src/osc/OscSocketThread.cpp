/*
 * Runs a callback on its own thread whenever the socket's Wait returns true, until it returns
 * false. Open prepares the socket and the callback before it starts the thread; the destructor
 * interrupts the wait, then joins.
 */
#include "osc/OscSocketThread.h"

OscSocketThread::~OscSocketThread() {
    if (!IsStarted()) return;
    mSocket.Interrupt();
    Join();
    CloseHandle();
}

int32_t OscSocketThread::Open(const OscNetAddress* local, Callback callback) {
    // Checked before the cast to 16 bits, which would turn 65536 into 0.
    if (local && !local->HasValidPort()) return platform::kSocketFailed;
    int32_t result = mSocket.Open();
    if (result == platform::kSocketOk && local)
        result = mSocket.Bind(local->address, static_cast<uint16_t>(local->port));
    if (result != platform::kSocketOk) return result;
    if (local) mSocket.OpenLanes();
    // Set before Start, as the new thread may call it at once.
    mCallback = std::move(callback);
    return Start() ? platform::kSocketOk : platform::kSocketFailed;
}

void OscSocketThread::Run() {
    while (mSocket.Wait()) mCallback(*this);
}

int32_t OscSocketThread::Receive(void* buffer, int32_t size, OscNetAddress& sender) {
    uint16_t port = 0;
    const int32_t result = mSocket.Receive(buffer, size, sender.address, port);
    sender.port = port;
    return result;
}

int32_t OscSocketThread::Send(const void* bytes, int32_t length, const OscNetAddress& destination) {
    return mSocket.Send(bytes, length, destination.address, static_cast<uint16_t>(destination.port));
}
