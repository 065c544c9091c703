/*
 * Connects the audio bridge with the controller, which lives and dies with it. Blocks, sample
 * rates, state changes and device messages arrive here and are passed on. Several callbacks first
 * check that there is a controller, so they do no harm before the constructor has made it.
 */
#include "app/KalvoroAudioBridge.h"

#include "app/controller/TKalvoro.h"

KalvoroAudioBridge::KalvoroAudioBridge() {
    SetConversionEnabled(true);
    SetClipOutputs(true);
    mpController = std::make_unique<TKalvoro>();
    mpController->SetAudioBridge(this);
    for (int32_t slot = 0; slot < kNumChannels; ++slot) {
        mpController->SetInputChannelUsed(slot, false);
        mpController->SetOutputChannelUsed(slot, false);
    }
    // Comes last, when the controller knows its bridge and all channels are marked unused.
    mpController->CreateEnsemble();
}

KalvoroAudioBridge::~KalvoroAudioBridge() {
    SetMute(true);  // no block may find half a controller
    // The controller is a member and so is deleted after this body; by then it must no longer
    // refer to the bridge.
    mpController->SetAudioBridge(nullptr);
}

void KalvoroAudioBridge::Process(float** inputs, float** outputs, int32_t numInputs, int32_t numOutputs,
                                 int32_t frames) {
    // The controller is given 16 channels each way, whatever numbers the device reports.
    mpController->ProcessAudio(MapInputBuffers(inputs, numInputs), MapOutputBuffers(outputs, numOutputs), kNumChannels,
                               kNumChannels, frames);
}

void KalvoroAudioBridge::GetInputChannelName(int32_t slot, TStr& name) {
    name = "In Channel " + std::to_string(slot + 1);
}
void KalvoroAudioBridge::GetOutputChannelName(int32_t slot, TStr& name) {
    name = "Out Channel " + std::to_string(slot + 1);
}

void KalvoroAudioBridge::SetSampleRate(float rate) {
    if (mpController) mpController->UpdateSampleRateMenu(rate);
}

void KalvoroAudioBridge::OnStateChange(int32_t state) {
    constexpr int32_t kStarted = 1;
    // ToggleAudio would stop audio that is already running, hence the check.
    if (mpController && state == kStarted && !IsAudioRunning()) mpController->ToggleAudio();
}

void KalvoroAudioBridge::OnDeviceMessage(const TStr& text) {
    ImpZSA::OnDeviceMessage(text);
    if (mpController) mpController->SetDeviceMessage(text.Text());
}

ZA::AB::IInstrument* KalvoroAudioBridge::GetInstrument() { return mpController.get(); }
