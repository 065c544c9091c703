/*
 * Turns a block from the sound device into a call of the client, with the channels and the MIDI
 * that belong to it. A block first moves the clock follower on, then sorts out messages that piled
 * up in silence, and last routes the channels into ProcessAudioBlock. The MIDI ring is read twice,
 * from one position for the clock and another for the client, so neither loses what the other has
 * passed. The server's callback hands messages over at once, without a place in a block, and
 * outgoing events go straight to an open port.
 */
#include "ab/DeviceBridge.h"

#include <algorithm>

#include "ab/DeviceResetHandler.h"
#include "ab/ImpBase.h"
#include "ab/drivers/DeviceServer.h"

namespace ZA::AB {
namespace {

constexpr int32_t kMaxShortMessage = 4;
constexpr uint32_t kTakenOut = kMaxShortMessage + 1;  // like long messages it is passed over

// 0 for what isn't sent.
int32_t ShortMessageLength(uint8_t status) {
    if (status < 0x80) return 0;
    // Program change and channel pressure, 0xC0 to 0xDF, have one data byte; the other channel
    // messages have two.
    if (status < 0xF0) return (status & 0xE0) == 0xC0 ? 2 : 3;
    constexpr int32_t kSystemLengths[16] = {0, 2, 3, 2, 0, 0, 1, 0, 1, 1, 1, 1, 1, 0, 1, 1};
    return kSystemLengths[status & 15];
}

std::atomic<uint32_t> sInstances = 0;  // a bit for each number that is taken

// fetch_or gives back the bits as they were, so the number is ours only if its bit was clear
// before. With bits 0 and 1 taken, the third try sets bit 2 and returns 2.
int32_t TakeInstance() {
    int32_t number = 0;
    while (sInstances.fetch_or(1u << number) & (1u << number)) ++number;
    return number;
}

}  // namespace

DeviceBridge::DeviceBridge(ImpBase* client) : BlockAdapter(client), mInstance(TakeInstance()) {
    std::fill(std::begin(mInputMap), std::end(mInputMap), -1);
    std::fill(std::begin(mOutputMap), std::end(mOutputMap), -1);
}

DeviceBridge::~DeviceBridge() {
    // Closing comes before the number is given back, as a new bridge could take it at once and
    // with it the same settings and the MIDI device.
    if (mIsOpen) Close();
    sInstances &= ~(1u << mInstance);
}

int32_t DeviceBridge::AudioDeviceCallback(DeviceBlock* block, int32_t, void* bridge, void*) {
    static_cast<DeviceBridge*>(bridge)->ProcessDeviceBlock(*block);
    return 0;
}

void DeviceBridge::ProcessDeviceBlock(DeviceBlock& block) {
    // The device plays whatever is in the buffers, so they are filled even while the bridge is
    // closed.
    if (!mIsOpen) {
        for (int32_t i = 0; i < block.output.channelCount; ++i)
            std::fill_n(block.output.buffers[i], block.frameCount, 0.0f);
        return;
    }
    mpRing = block.clock;
    mBlockFrames = block.frameCount;
    // Has to come before MissMidi, which takes ticks out of the ring by giving them a length that
    // the clock passes over.
    if (mpRing) FollowClock();
    mMissedMidi.DropRead();
    if (mWasSilent && mpRing) MissMidi(mpRing->blockTime);
    // Set after MissMidi has moved the reading position, so that a rewind doesn't bring back what
    // was already put aside.
    mRingBlockStart = mRingRead;
    mWasSilent = !RouteDeviceChannels(block.input, block.output, block.frameCount);
    // Unsigned, because at 48000 this wraps after about 25 hours, and a signed overflow would be
    // undefined.
    mFramePosition += static_cast<uint32_t>(block.frameCount);
}

// Before the client reads the same messages.
void DeviceBridge::FollowClock() {
    const int32_t position = static_cast<int32_t>(mFramePosition);
    mFollower.SetSampleRate(GetDeviceRate());
    mFollower.BeginBlock(position, mBlockFrames);
    for (const int32_t end = mpRing->writePosition; mRingFollowed != end;
         mRingFollowed = (mRingFollowed + 1) % mpRing->capacity) {
        const MidiMessageRecord& message = mpRing->entries[mRingFollowed];
        const int32_t frame = GetBlockFrame(message);
        // Returning here leaves mRingFollowed on this message, so the next block begins with it.
        if (frame >= mBlockFrames) return;
        if (message.length > kMaxShortMessage) continue;
        const int32_t offset = EngineFramesFor(frame), time = static_cast<int32_t>(message.time / 1000);
        switch (message.bytes[0]) {
            // Two data bytes of seven bits count sixteenths, and a sixteenth has six clocks. Bytes
            // 16 and 1 make 144 sixteenths, or 864 clocks.
            case 0xF2: mFollower.SongPosition(position, (message.bytes[2] * 128 + message.bytes[1]) * 6); break;
            case 0xF8: mFollower.ClockTick(position + offset, mBlockFrames, offset, time); break;
            case 0xFA: mFollower.Start(position + offset); break;
            case 0xFB: mFollower.Continue(); break;
            case 0xFC: mFollower.Stop(); break;
            default: break;
        }
    }
}

// What came long before this block is too late to be played. A pause that is hardly heard costs no note, but the
// clock's ticks tell the tempo only where they belong.
void DeviceBridge::MissMidi(uint64_t now) {
    constexpr uint64_t kHardlyHeard = 100'000;  // microseconds
    bool isLate = true;
    for (int32_t at = mRingRead, end = mpRing->writePosition; at != end; at = (at + 1) % mpRing->capacity) {
        MidiMessageRecord& message = mpRing->entries[at];
        // Once one message isn't late, none after it is, so the reading position moves only over
        // an unbroken run. With now at 5'000'000, a message from 4'900'000 is late and one from
        // 4'900'001 isn't.
        isLate = isLate && message.time + kHardlyHeard <= now;
        const bool isTick = message.length <= kMaxShortMessage && message.bytes[0] == 0xF8 && message.time < now;
        // A tick that was taken out has a length above four by now, so a second call doesn't add
        // it again.
        if (message.length <= kMaxShortMessage && (isLate || isTick)) mMissedMidi.Add(MakeMidiEvent(message, 0));
        if (isLate)
            mRingRead = (at + 1) % mpRing->capacity;
        else if (isTick)
            message.length = kTakenOut;
    }
}

void DeviceBridge::UpdateTimeInfo(TransportTimeInfo& info) {
    info = mFollower.GetTimeInfo();
    // The follower counts at the device's rate, but the client works at the engine's.
    info.sampleRate = GetEngineRate();
}

// The client gets the channels that none of its slots has muted, in the device's order.
bool DeviceBridge::RouteDeviceChannels(const StreamBlock& inputs, const StreamBlock& outputs, int32_t frames) {
    bool blockedInputs[kNumSlots] = {}, blockedOutputs[kNumSlots] = {};
    // Muting works on the device's channel: where two slots share one, muting either takes it from
    // both. The maps hold only -1 or a number below kNumSlots, so they can be used as indices
    // here.
    for (int32_t slot = 0; slot < kNumSlots; ++slot) {
        if (mInputMap[slot] >= 0 && mInputMuted[slot]) blockedInputs[mInputMap[slot]] = true;
        if (mOutputMap[slot] >= 0 && mOutputMuted[slot]) blockedOutputs[mOutputMap[slot]] = true;
    }
    const auto route = [](const StreamBlock& stream, const bool* blocked, float** buffers, int32_t* channels,
                          auto discard) {
        // Closes the gaps: of channels 0, 1 and 2 with 1 blocked, the client gets two buffers, and
        // the list reads 0, 2, -1 and so on.
        int32_t count = 0;
        for (int32_t i = 0; i < stream.channelCount; ++i) {
            const int32_t channel = stream.channelNumbers[i];
            if (channel < 0 || channel >= kNumSlots || blocked[channel] || count == kNumSlots) {
                discard(stream.buffers[i]);
                continue;
            }
            buffers[count] = stream.buffers[i];
            channels[count++] = channel;
        }
        std::fill(channels + count, channels + kNumSlots, -1);
        return count;
    };
    float *inputBuffers[kNumSlots], *outputBuffers[kNumSlots];
    const int32_t numInputs = route(inputs, blockedInputs, inputBuffers, mActiveInputs, [](float*) {});
    // The client never sees a discarded output, so nobody else would overwrite what is in its
    // buffer.
    const int32_t numOutputs = route(outputs, blockedOutputs, outputBuffers, mActiveOutputs,
                                     [&](float* buffer) { std::fill_n(buffer, frames, 0.0f); });
    return ProcessAudioBlock(inputBuffers, outputBuffers, numInputs, numOutputs, frames);
}

// A message plays one block after it came, where it lay within the block before.
int32_t DeviceBridge::GetBlockFrame(const MidiMessageRecord& message) const {
    const auto sinceBlock = static_cast<int64_t>(message.time - mpRing->blockTime);  // microseconds, mostly negative
    // With 480 frames at 48000, a message that came 4000 microseconds before the block lies at 480
    // - 192 = 288. Older ones are clamped to 0; mBlockFrames as the result means that the message
    // belongs to a later block.
    const int64_t frame = mBlockFrames + sinceBlock * GetDeviceRate() / 1'000'000;
    return static_cast<int32_t>(std::clamp<int64_t>(frame, 0, mBlockFrames));
}

BridgeMidiEvent DeviceBridge::MakeMidiEvent(const MidiMessageRecord& message, int32_t offset) const {
    BridgeMidiEvent event;
    // The fourth byte stays zero and the length stays four, as the event's defaults have them.
    std::copy_n(message.bytes, 3, event.bytes);
    event.port = message.port;
    event.time = static_cast<int32_t>(message.time / 1000);
    event.kind = BridgeMidiEvent::kShort;
    event.offset = offset;
    return event;
}

bool DeviceBridge::GetNextDeviceMidiEvent(int32_t offset, BridgeMidiEvent& event, int32_t kind, int32_t& next) {
    // On return, next is -1 when this block has nothing more, else the engine frame of the message
    // that was found, whether or not it was handed out.
    next = -1;
    if (!mpRing || (kind != BridgeMidiEvent::kAny && kind != BridgeMidiEvent::kShort)) return false;
    // Missed messages come before those in the ring and take whatever offset is asked for, as
    // their own time is past.
    if (const BridgeMidiEvent* missed = mMissedMidi.Next()) {
        event = *missed;
        event.offset = next = offset;
        mMissedMidi.Advance();
        return true;
    }
    const int32_t end = mpRing->writePosition;
    while (mRingRead != end && mpRing->entries[mRingRead].length > kMaxShortMessage) {
        mRingRead = (mRingRead + 1) % mpRing->capacity;
    }
    if (mRingRead == end) return false;
    const MidiMessageRecord& message = mpRing->entries[mRingRead];
    const int32_t frame = GetBlockFrame(message);
    if (frame >= mBlockFrames) return false;
    next = EngineFramesFor(frame);
    // The message stays in the ring until the caller asks for exactly this offset.
    if (next != offset) return false;
    event = MakeMidiEvent(message, next);
    mRingRead = (mRingRead + 1) % mpRing->capacity;
    return true;
}

void DeviceBridge::RewindDeviceMidi() {
    mRingRead = mRingBlockStart;
    mMissedMidi.Rewind();
}

int32_t DeviceBridge::DeviceServerCallback(MidiMessageRecord* message, int32_t, void* word, void*) {
    DeviceBridge* bridge = static_cast<DeviceBridge*>(word);
    if (!bridge || !bridge->mIsOpen || !bridge->GetClient()) return 0;
    BridgeMidiEvent event;
    event.port = message->port;
    if (message->length > kMaxShortMessage) {
        event.length = static_cast<int32_t>(message->length);
        // Points to the message's own data; nothing is copied here.
        event.sysex = message->sysex;
        event.kind = BridgeMidiEvent::kSysex;
        bridge->GetClient()->OnMidiSysex(event);
    } else if (message->bytes[0] != 0xFE) {
        // Active sensing, 0xFE, is left out: it only says that the cable is still connected and
        // would come several times a second.
        std::copy_n(message->bytes, 3, event.bytes);
        event.kind = BridgeMidiEvent::kShort;
        bridge->GetClient()->OnMidiShortMessage(event);
    }
    return 0;
}

void DeviceBridge::SendMidiEvent(const BridgeMidiEvent& event) {
    if (event.length > kMaxShortMessage) return;
    // The status decides how many bytes go out, not the event's length, which is four for any
    // short message: 0xC3 sends two.
    const int32_t length = ShortMessageLength(event.bytes[0]);
    if (length == 0 || !IsMidiPortOpen(true, event.port)) return;
    const ShortMidiMessage message{length, event.port, {event.bytes[0], event.bytes[1], event.bytes[2], 0}};
    SendMidiMessage(&message);
}

bool DeviceBridge::IsMidiPortOpen(bool output, int32_t port) const {
    return port >= 0 && port < kNumSlots && (output ? mMidiOutputs[port].load() : mMidiInputs[port]) != 0;
}

void DeviceBridge::SetChannelMute(bool output, int32_t slot, bool mute) {
    if (slot >= 0 && slot < kNumSlots) (output ? mOutputMuted : mInputMuted)[slot] = mute;
}

bool DeviceBridge::IsAudioRunning() const {
    return BlockAdapter::IsAudioRunning() && mAudioDevice >= 0 && IsDeviceAcquired(mAudioDevice) == 1 &&
           IsDevicePrimed(mAudioDevice) == 1;
}

}  // namespace ZA::AB
