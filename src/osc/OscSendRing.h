#pragma once
#include "osc/OscRing.h"
#include "osc/OscSocketThread.h"
#include "osc/OscWriter.h"

// Finished packets on their way from one thread to the audio thread, which sends them.
class OscSendRing {
public:
    // Lets write fill a packet. Nothing is sent when the ring is full, the packet too long or the destination unknown.
    template <class Write>
    void Queue(const OscNetAddress& destination, Write write) {
        OscSendSlot* slot = destination.IsUsable() ? mRing.FreeSlot() : nullptr;
        if (!slot) return;
        OscWriter writer(slot->bytes);
        write(writer);
        writer.EndElement();
        if (writer.IsFull()) return;
        slot->destination = destination;
        slot->length = writer.GetLength();
        mRing.Commit();
    }

    // A packet waits only for room in the socket: one that can't be delivered keeps no others back.
    void Flush(OscSocketThread& socket) {
        for (uint32_t n = mRing.Waiting(); n > 0; --n, mRing.Pop()) {
            const OscSendSlot& slot = mRing.Front();
            if (socket.Send(slot.bytes, slot.length, slot.destination) == platform::kWouldBlock) return;
        }
    }

private:
    struct OscSendSlot {
        OscNetAddress destination;
        int32_t length;
        char bytes[256];
    };
    OscRing<OscSendSlot> mRing{1024};  // many notes may end in the first block after a pause
};
