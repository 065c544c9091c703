#include "ab/ImpBase.h"

#include <cstdio>

#include "ab/DeviceBridge.h"
#include "platform/Text.h"

namespace ZA::AB {

void ImpBase::RewindMidiEvents() {
    if (mpBridge) mpBridge->RewindMidiEvents();
}

float** ImpBase::MapBuffers(float** mapped, float** buffers, int32_t count, bool output) {
    for (int32_t slot = 0, next = 0; slot < kNumSlots; ++slot) {
        const bool isMuted = mpBridge && mpBridge->IsChannelMuted(output, slot);
        mapped[slot] = !isMuted && next < count ? buffers[next++] : nullptr;
    }
    return mapped;
}

float** ImpBase::MapOutputBuffers(float** buffers, int32_t count) {
    return MapBuffers(mOutputBuffers, buffers, count, true);
}
float** ImpBase::MapInputBuffers(float** buffers, int32_t count) {
    return MapBuffers(mInputBuffers, buffers, count, false);
}

void ImpBase::OnDeviceMessage(const TStr& text) {
    if (!text.IsEmpty()) std::fprintf(stderr, "%s\n", platform::ToUtf8(text.c_str()).c_str());
}

void ImpBase::SetOverloadGuard(bool on, int32_t percent) {
    if (mpBridge) mpBridge->SetOverloadGuard(on, percent);
}

bool ImpBase::Open(void* window) { return mpBridge && mpBridge->Open(window); }

void ImpBase::Close() {
    if (mpBridge) mpBridge->Close();
}

bool ImpBase::RestoreDeviceSettings() { return mpBridge && mpBridge->RestoreDeviceSettings(); }
bool ImpBase::IsAudioRunning() const { return mpBridge && mpBridge->IsAudioRunning(); }

void ImpBase::SetMute(bool mute) {
    if (mpBridge) mpBridge->SetMute(mute);
}

void ImpBase::SetConversionEnabled(bool on) {
    if (mpBridge) mpBridge->SetConversionEnabled(on);
}

void ImpBase::SetClipOutputs(bool on) {
    if (mpBridge) mpBridge->SetClipOutputs(on);
}

void ImpBase::SetRateFactor(bool on, int32_t divisor, int32_t multiplier) {
    if (mpBridge) mpBridge->SetRateFactor(on, divisor, multiplier);
}

void ImpBase::SetChannelMute(bool output, int32_t slot, bool mute) {
    if (mpBridge) mpBridge->SetChannelMute(output, slot, mute);
}

bool ImpBase::GetMidiEvent(int32_t offset, BridgeMidiEvent& event, int32_t* next) {
    if (mpBridge) return mpBridge->GetMidiEvent(offset, event, BridgeMidiEvent::kShort, next);
    if (next) *next = -1;
    return false;
}

void ImpBase::SendMidiEvent(const BridgeMidiEvent& event) {
    if (mpBridge) mpBridge->SendMidiEvent(event);
}

const int32_t* ImpBase::GetActiveInputChannels() const {
    return mpBridge ? mpBridge->GetActiveInputChannels() : nullptr;
}
const int32_t* ImpBase::GetActiveOutputChannels() const {
    return mpBridge ? mpBridge->GetActiveOutputChannels() : nullptr;
}
int32_t ImpBase::GetDeviceRate() const { return mpBridge ? mpBridge->GetDeviceRate() : 0; }
float ImpBase::GetCpuLoad() const { return mpBridge ? mpBridge->GetLastLoad() : 0; }

}  // namespace ZA::AB
