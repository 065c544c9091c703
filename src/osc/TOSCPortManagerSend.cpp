// What goes out.

#include <algorithm>
#include <sstream>

#include "osc/TOSCPortManager.h"

namespace {

// Cut at every white space: two in a row have an empty piece between them, one at the end starts none.
std::vector<std::string_view> SplitCommandLine(std::string_view line) {
    std::vector<std::string_view> pieces;
    while (!line.empty()) {
        pieces.push_back(line.substr(0, line.find_first_of(" \t\n\v\f\r")));
        // The one is for the separator. The last piece has none, and the minimum keeps the cut
        // inside the line.
        line.remove_prefix(std::min(pieces.back().size() + 1, line.size()));
    }
    return pieces;
}

// A number has a digit and no letter.
bool IsTextToken(std::string_view piece) {
    const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
    // So "-3.5" is a number, while "1e5" with its letter, "-" and an empty piece are text.
    return std::any_of(piece.begin(), piece.end(), isLetter) || piece.find_first_of("0123456789") == piece.npos;
}

// Takes the number at the front and ignores the rest: "12:30" gives 12. Where none can be read, as
// in "--5", the result is 0.
float ParseNumberToken(std::string_view piece) {
    std::istringstream stream{std::string(piece)};
    float number = 0;
    stream >> number;
    return number;
}

}  // namespace

template <class Write>
void TOSCPortManager::Queue(EventContext ctx, const OscNetAddress& destination, Write write) {
    // Each ring has one producer at a time, and the audio thread has its own so that it needn't
    // wait for mOthersLock. Passing kAudioContext from another thread would break that.
    if (ctx == kAudioContext) return mAudioRing.Queue(destination, write);
    std::lock_guard lock(mOthersLock);
    mOthersRing.Queue(destination, write);
}

// Runs write once for each target, so write must leave what it captures fit for another run.
template <class Write>
void TOSCPortManager::QueueBundle(EventContext ctx, const OscTarget* target, double offset, Write write) {
    const auto queue = [&](const OscTarget* to) {
        Queue(ctx, to->GetAddress(), [&](OscWriter& writer) {
            writer.BeginBundle(MakeTimeTag(offset));
            write(writer);
        });
    };
    if (target)
        queue(target);
    else
        mTargets.ForEachActive(queue);
}

OscTimeTag TOSCPortManager::MakeTimeTag(double offset) const {
    // Only the offset within the block is scaled by the speed: 0.01 s at speed 1.001 with a time
    // offset of 0.05 s makes 0.06001 s.
    return mClockSync.ToTimeTag(offset * mClockSync.GetSpeed() + mTimeOffset);
}

// Without blocks nothing is sent but the end of a note, a gate or a button, and that at once. The first block after a
// pause may come before SetEnabled.
void TOSCPortManager::SendFloats(EventContext ctx, const OscTarget* target, std::string_view address,
                                 std::span<const float> values, double offset) {
    const bool mayEnd = std::find(values.begin(), values.end(), 0.0f) != values.end();  // a note, a gate or a press
    if (!mEnabled && !mayEnd && ctx != kAudioContext) return;
    QueueBundle(ctx, target, offset, [&](OscWriter& writer) {
        writer.BeginMessage(address, values.size());
        for (float value : values) writer.WriteFloat(value);
    });
    if (mEnabled || ctx == kAudioContext) return;
    // Whoever empties the rings holds mLock, so this can't run into a flush by the audio thread.
    // Waiting is fine here, as the audio thread has returned above.
    std::lock_guard lock(mLock);
    SendWaiting();
}

void TOSCPortManager::SendFloatToAll(EventContext ctx, std::string_view address, float value) {
    SendFloats(ctx, nullptr, address, {&value, 1});
}

void TOSCPortManager::SendCommandLine(const OscTarget* target, std::string_view line) {
    const std::vector<std::string_view> pieces = SplitCommandLine(line);
    if (pieces.empty() || !mEnabled) return;
    OscAddressBuffer address;
    // Drops one leading slash, so that "name" and "/name" reach the same address.
    address.SetName(pieces.front().substr(pieces.front().starts_with('/')));
    QueueBundle(kGuiContext, target, 0, [&](OscWriter& writer) {
        writer.BeginMessage(address.View(), pieces.size() - 1);
        for (std::string_view piece : std::span(pieces).subspan(1)) {
            if (IsTextToken(piece))
                writer.WriteString(piece);
            else
                writer.WriteFloat(ParseNumberToken(piece));
        }
    });
}

void TOSCPortManager::SendPing() {
    if (!mEnabled) return;
    constexpr double kPatience = 5;  // seconds
    // Set before the pings are queued, because NotePong ignores answers that arrive after this
    // moment.
    mScanEnd = mClockSync.mWallClock(0) + kPatience;
    for (const OscNetAddress& address : mPingAddresses)
        Queue(kGuiContext, address, [](OscWriter& writer) { writer.BeginMessage(kPingAddress, 0); });
}

void TOSCPortManager::SendPong(const OscNetAddress& destination) {
    // The lock is held until the identifier has been written, since another thread may change it.
    // If it is taken, this ping stays unanswered.
    const std::unique_lock lock(mLock, std::try_to_lock);
    if (!lock) return;
    Queue(kAudioContext, destination, [this](OscWriter& writer) {
        writer.BeginMessage(kPongAddress, 1);
        writer.WriteString(mIdentifier.View());
    });
}

// When the lock is taken, the messages stay in the rings for a later flush.
void TOSCPortManager::FlushSendRings() {
    const std::unique_lock lock(mLock, std::try_to_lock);
    if (lock) SendWaiting();
}

void TOSCPortManager::SendWaiting() {
    if (!mSocketThread) return;
    // All that the audio thread has queued goes first, so the order between the two rings is not
    // kept.
    mAudioRing.Flush(*mSocketThread);
    mOthersRing.Flush(*mSocketThread);
}
