/*
 * Copies a datagram and hands out its messages one by one. The constructor detects a bundle and
 * steps over its header; NextMessage then moves mRest past each message. These point into mBytes,
 * so the packet must outlive them.
 */
#include "osc/OscPacket.h"

OscPacket::OscPacket(std::string_view bytes, const OscNetAddress& sender, double arrival)
    : mBytes(bytes.begin(), bytes.end()), mRest(mBytes.data(), mBytes.size()), mSender(sender), mArrival(arrival) {
    constexpr std::string_view kHeader(kOscBundleHeader, sizeof kOscBundleHeader);
    constexpr size_t kFirstElement = kHeader.size() + sizeof mTimeTag;
    mIsBundle = mRest.size() >= kFirstElement && mRest.starts_with(kHeader);
    if (!mIsBundle) return;
    // The upper limit lets PopDue(kOscLatest) reach every packet.
    mTimeTag = ClampTimeTag(LoadOscWord<OscTimeTag>(mRest.data() + kHeader.size()));
    mRest.remove_prefix(kFirstElement);
}

OscPacket::OscPacket(const OscMessage& message) : OscPacket(message.mBytes, message.mSender, message.mArrival) {
    // The copied bytes are a single message without the bundle's header, so its time must be
    // carried over.
    mTimeTag = message.mTimeTag;
    mIsKept = true;
}

bool OscPacket::NextMessage(OscMessage& message) {
    std::string_view rest = mRest;
    size_t size = rest.size();
    if (mIsBundle) {
        if (rest.size() < sizeof(uint32_t)) return false;
        size = LoadOscWord<uint32_t>(rest.data());
        rest.remove_prefix(sizeof(uint32_t));
    }
    // mRest hasn't moved yet, so further calls fail too.
    if (size == 0 || size > rest.size() || rest.front() != '/') return false;
    message.mTimeTag = mTimeTag;
    message.mSender = mSender;
    message.mArrival = mArrival;
    message.Decode(rest.substr(0, size));
    mRest = rest.substr(size);
    return true;
}
