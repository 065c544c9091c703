#pragma once
#include <vector>

#include "osc/OscMessage.h"

// One received datagram: a message, or a bundle of them.
class OscPacket {
public:
    OscPacket(std::string_view bytes, const OscNetAddress& sender, double arrival = 0);
    explicit OscPacket(const OscMessage& message);  // one that is kept while no block takes it
    OscPacket(const OscPacket&) = delete;
    OscPacket& operator=(const OscPacket&) = delete;

    std::string_view GetBytes() const { return {mBytes.data(), mBytes.size()}; }
    OscTimeTag GetTimeTag() const { return mTimeTag; }
    bool IsKept() const { return mIsKept; }
    // False at the end, and at whatever isn't a message: a bundle inside the bundle, or a wrong size.
    bool NextMessage(OscMessage& message);

private:
    std::vector<char> mBytes;
    std::string_view mRest;
    bool mIsBundle = false, mIsKept = false;
    OscTimeTag mTimeTag = kOscAtOnce;
    OscNetAddress mSender;
    double mArrival;
};
