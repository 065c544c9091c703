// Switching audio, overload, clock and sample rates.

#include <algorithm>

#include "ab/DeviceBridge.h"
#include "ab/DeviceProperties.h"
#include "app/KalvoroAudioBridge.h"
#include "app/controller/TKalvoro.h"
#include "app/toolbars/ToolboxForm.h"
#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "views/Command.h"

namespace {

// Engine rate over device rate, as two whole numbers because the bridge takes them separately.
struct RateFactor {
    int32_t numerator, denominator;
};
// Must stay in ascending order, since SelectEngineRate does a binary search in the rates made from
// it. The index is also the place in the menu and in mSampleRates; index 5 is the device's own
// rate.
constexpr RateFactor kRateFactors[TKalvoro::kNumRateFactors] = {
    {1, 4}, {1, 3}, {1, 2}, {2, 3}, {3, 4}, {1, 1}, {4, 3}, {3, 2}, {2, 1}, {3, 1}, {4, 1},
};
constexpr int32_t kMaxOverloads = 4;  // more in a row, less the blocks that were in time, end the audio

}  // namespace

// Only blocks move OSC's traffic; without them it would pile up and be played late.
static void UpdateOscSending(const TKalvoro& app) {
    if (app.mpEnsemble) app.mpEnsemble->mEnsCom->SetOscSending(app.IsAudioRunning());
}

void TKalvoro::SuspendAudio() {
    if (mpAudioBridge) mpAudioBridge->SetMute(true);
    // Has to follow the mute, because it passes on what IsAudioRunning says afterwards.
    UpdateOscSending(*this);
}

bool TKalvoro::ResumeAudio() {
    if (mpAudioBridge) mpAudioBridge->SetMute(false);
    UpdateOscSending(*this);
    // Tells what the bridge reports, not what was asked for: false without a bridge, or when the
    // audio didn't come on.
    return IsAudioRunning();
}

bool TKalvoro::IsAudioRunning() const { return mpAudioBridge && mpAudioBridge->IsAudioRunning(); }

void TKalvoro::ToggleAudio() {
    if (!mpEnsemble || mpEnsemble->mIsMutedForCompiling) return;
    // Where the sound server has started after the program, it is found now.
    const bool isHeardNow = mpAudioBridge && mpAudioBridge->GetBridge()->LeaveSilence();
    // If the bridge has only now left its silence, audio may count as running although nothing was
    // heard. The user then wants sound, so this goes the way of a start, not of a stop.
    if (IsAudioRunning() && !isHeardNow) {
        SuspendAudio();
        mpEnsemble->mSentNotes.EndAll(kGuiContext);
    } else {
        // The modules are marked and updated before the audio resumes, so that the first block
        // finds them ready.
        MarkTreeForAudioStart(mpEnsemble->mRoot);
        mpEnsemble->UpdateModulesFull();
        ResumeAudio();
    }
    UpdateToolbar();
}

void TKalvoro::ProcessAudio(float* const* inputs, float* const* outputs, int32_t numInputs, int32_t numOutputs,
                            int32_t frames) {
    mpEnsemble->mAudioEngine->ProcessBlock(inputs, outputs, numInputs, numOutputs, frames);
}

// Counts late blocks against timely ones: each late one adds 1, each timely one takes 1 away, down
// to 0 at the least. Late, late, timely, late thus gives 1, 2, 1, 2. True means that the audio has
// just been suspended; the restart with fewer voices is left to OnMainWindowTimer.
bool TKalvoro::CheckOverload(bool overload) {
    mOverloadPending = false;
    // The time of a block in which the engine was rebuilt says nothing about the usual load, so it
    // counts neither way.
    if (mpEnsemble->mAudioEngine->mRebuiltInBlock) return false;
    if (!overload) {
        mOverloadCount = std::max(mOverloadCount - 1, 0);
        return false;
    }
    // Four late blocks in a row are let pass; the fifth brings the count to 5 and ends the audio.
    if (++mOverloadCount <= kMaxOverloads) return false;
    mOverloadCount = 0;
    SuspendAudio();
    // Set after the suspension, because the timer resumes the audio as soon as it sees the flag
    // and could otherwise be overtaken by the mute.
    mOverloadPending = true;
    return true;
}

void TKalvoro::OnMainWindowTimer() {
    UpdateOscSending(*this);  // devices come and go
    // Reads and clears the flag in one step, so an overload that the audio thread reports in
    // between isn't lost.
    if (mOverloadPending.exchange(false)) {
        ResumeAudio();  // with fewer voices, or the user is told and it stays off
        mpEnsemble->ReduceVoicesAfterOverload();
        UpdateToolbar();
    }
    if (mToolbarDirty.exchange(false) && IsToolboxVisible()) mToolbox->UpdateSampleRateButton();
    FollowSelection();
    TellToolWindows(&ToolWindow::OnProgramTick);
}

void TKalvoro::SetDeviceMessage(const std::string& text) {
    mDeviceMessage = text;
    UpdateMainWindowTitle(false);
}

float TKalvoro::GetDeviceLoad() const { return mpAudioBridge ? mpAudioBridge->GetCpuLoad() : 0; }

bool TKalvoro::NextMidiEvent(int32_t sample, MidiRecord& event, int32_t& next) {
    // Set before the early return, so the caller finds -1 in next when there is no bridge to fill
    // it in.
    next = -1;
    ZA::AB::BridgeMidiEvent message;
    if (!mpAudioBridge || !mpAudioBridge->GetMidiEvent(sample, message, &next)) return false;
    event = {message.bytes[0], message.bytes[1], message.bytes[2], message.port};
    return true;
}

void TKalvoro::SendMidiToDevice(const MidiRecord& event) {
    if (!mpAudioBridge) return;
    ZA::AB::BridgeMidiEvent message;
    message.bytes[0] = event.status;
    message.bytes[1] = event.data1;
    message.bytes[2] = event.data2;
    message.port = event.port;
    message.kind = ZA::AB::BridgeMidiEvent::kShort;
    mpAudioBridge->SendMidiEvent(message);
}

static std::string GetMidiPortName(const KalvoroAudioBridge* bridge, bool output, int32_t port) {
    TStr name;
    // The tests stand in order: the bridge must exist before it is asked, and only an open port is
    // asked for its name. A failure of any gives "invalid".
    const bool isKnown = bridge && bridge->GetBridge()->IsMidiPortOpen(output, port) &&
                         ZA::AB::GetPortName(bridge->GetBridge()->GetMidiDevice(), output, port, name);
    return isKnown ? name.Text() : "invalid";
}

std::string TKalvoro::GetMidiInPortName(int32_t port) const { return GetMidiPortName(mpAudioBridge, false, port); }
std::string TKalvoro::GetMidiOutPortName(int32_t port) const { return GetMidiPortName(mpAudioBridge, true, port); }

void TKalvoro::GetMidiPortLists(std::vector<MidiPort>& inputs, std::vector<MidiPort>& outputs) const {
    for (const bool output : {false, true}) {
        std::vector<MidiPort>& list = output ? outputs : inputs;
        list.clear();
        // The bridge is tested here and not at the top, so that both lists are emptied even
        // without one. An entry keeps its slot number, not its place: with slots 0 and 2 open, the
        // list has two entries with the ports 0 and 2.
        for (int32_t port = 0; mpAudioBridge && port < ZA::AB::ImpBase::kNumSlots; ++port) {
            const ZA::AB::DeviceBridge& bridge = *mpAudioBridge->GetBridge();
            TStr name;
            if (bridge.IsMidiPortOpen(output, port) && ZA::AB::GetPortName(bridge.GetMidiDevice(), output, port, name))
                list.push_back({name.Text(), port});
        }
    }
}

void TKalvoro::CollectActiveOutputChannels() {
    std::vector<MidiPort> inputs, outputs;
    GetMidiPortLists(inputs, outputs);
    // The open ports are packed at the front and the rest stays -1: ports 0 and 2 give 0, 2, -1
    // and so on, with a count of 2. The array is emptied and refilled in place, hence the need for
    // suspended audio.
    std::ranges::fill(mpEnsemble->mMidiOutPorts, -1);
    mpEnsemble->mNumMidiOutPorts = 0;
    for (const auto& [name, port] : outputs) mpEnsemble->mMidiOutPorts[mpEnsemble->mNumMidiOutPorts++] = port;
}

// The bridge leaves channels out that no module uses, but for the two on which previews and the recorder are heard.
void TKalvoro::SetInputChannelUsed(int32_t channel, bool used) {
    if (mpAudioBridge) mpAudioBridge->SetChannelMute(false, channel, !used);
}
void TKalvoro::SetOutputChannelUsed(int32_t channel, bool used) {
    // An unused channel 1 gives false and stays open, an unused channel 2 gives true and is muted.
    // The first argument chooses the outputs.
    if (mpAudioBridge) mpAudioBridge->SetChannelMute(true, channel, !used && channel >= 2);
}

bool TKalvoro::IsInputChannelActive(int32_t slot) const {
    // A negative channel means that the slot has none on the device.
    return mpAudioBridge && mpAudioBridge->GetBridge()->GetMappedChannel(false, slot) >= 0;
}
bool TKalvoro::IsOutputChannelActive(int32_t slot) const {
    return mpAudioBridge && mpAudioBridge->GetBridge()->GetMappedChannel(true, slot) >= 0;
}

// ---- Clock

void TKalvoro::ClockStart() {
    if (!mpEnsemble) return;
    AudioEngine& engine = *mpEnsemble->mAudioEngine;
    if (engine.mClockRunning)
        engine.ClockRestart(kGuiContext);
    else
        engine.ClockStart(false, kGuiContext);
    UpdateToolbar();
}

void TKalvoro::ClockStop() {
    if (!mpEnsemble) return;
    AudioEngine& engine = *mpEnsemble->mAudioEngine;
    // Read before the stop, which ends that state. The first stop therefore keeps the song
    // position, and a second one, with the clock at rest, goes back to 0.
    const bool wasRunning = engine.mClockRunning;
    engine.ClockStop(kGuiContext);
    if (!wasRunning) engine.SetSongPosition(0, true, kGuiContext);
    UpdateToolbar();
}

void TKalvoro::SetTempo(float bpm) {
    constexpr float kFastest = 500;
    // The range is tested in the positive and then negated, so that NaN, for which both
    // comparisons are false, is turned away too.
    if (!mpEnsemble || !(bpm > 0 && bpm <= kFastest)) return;
    if (TInstr* root = mpEnsemble->mRoot->mpInstr) root->StoreBackupSnapshot();
    // Compares with the old tempo, so it must stand before SetTempo; entering the same tempo again
    // leaves the document unmodified.
    if (bpm != mpEnsemble->mAudioEngine->mTempo) mpEnsemble->MarkChanged();  // by the user, not by a MIDI file
    mpEnsemble->mAudioEngine->SetTempo(bpm, kGuiContext);
    UpdateToolbar();
}

// SetTempo ignores a step out of its range: from 499.5 up, or from 1 down, the tempo stays.
void TKalvoro::TempoUp() { SetTempo(mpEnsemble->mAudioEngine->mTempo + 1); }
void TKalvoro::TempoDown() { SetTempo(mpEnsemble->mAudioEngine->mTempo - 1); }

// ---- Rates

void TKalvoro::SetControlRate(int32_t hz) {
    if (!mpEnsemble) return;
    {
        // Rate and the constants that depend on it change under one hold. The inner braces release
        // it before the properties are refreshed.
        const EngineHold hold(*mpEnsemble);
        mpEnsemble->mAudioEngine->SetControlRate(hz);
        mpEnsemble->mRoot->UpdateRateConstantsRecursive();
    }
    RefreshProperties(mpEnsemble->mRoot);
}

void TKalvoro::UpdateSampleRateMenu(float engineRate) {
    const int32_t deviceRate = mpAudioBridge ? static_cast<int32_t>(mpAudioBridge->GetDeviceRate()) : 44100;
    mSampleRates.clear();
    // Multiplies before it divides, as 2 / 3 alone would be 0 in whole numbers: 44100 gives 29400.
    // Remainders are dropped, so a quarter of 22050 is 5512.
    for (const RateFactor& factor : kRateFactors)
        mSampleRates.push_back(deviceRate * factor.numerator / factor.denominator);
    for (int32_t i = 0; mMainMenu.GetHandle() && i < kNumRateFactors; ++i) {
        const std::string text = std::to_string(mSampleRates[i]) + " Hz";
        mMainMenu.SetItemText(Command::kFirstSampleRate + i, text.c_str());
    }
    // True reports a rate that is already in force, while false asks for one and leads back to
    // SelectEngineRate.
    if (mpEnsemble) mpEnsemble->SetSampleRate(static_cast<int32_t>(engineRate), true);
    UpdateToolbar();
}

// A rate from the list goes to the bridge as its factor. Any other is first replaced by the
// nearest in the list and sent through the ensemble, which calls this again with a rate that is
// found, so it goes round only once.
void TKalvoro::SelectEngineRate(int32_t rate) {
    if (mSampleRates.empty() || !mpAudioBridge) return;
    const auto found = std::find(mSampleRates.begin(), mSampleRates.end(), rate);
    if (found != mSampleRates.end()) {
        const RateFactor& factor = kRateFactors[found - mSampleRates.begin()];
        // The denominator goes first: 2/3 is handed over as 3, 2.
        mpAudioBridge->SetRateFactor(true, factor.denominator, factor.numerator);
        return;
    }
    // With a device at 44100, a wish for 48000 lies between 44100 and 58800; their middle is
    // 51450, so 44100 is taken. A tie goes to the lower rate. Below the list the first rate is
    // taken, above it the last.
    const auto next = std::lower_bound(mSampleRates.begin(), mSampleRates.end(), rate);
    int32_t nearest = mSampleRates.back();
    if (next == mSampleRates.begin())
        nearest = *next;
    else if (next != mSampleRates.end())
        nearest = (next[-1] + *next) / 2 >= rate ? next[-1] : *next;
    mpEnsemble->SetSampleRate(nearest, false);  // comes back here and is found
    mpEnsemble->SetSampleRate(nearest, true);   // the device may run at it already, and says nothing
}

void TKalvoro::SetRateFactor(int32_t index) {
    if (!mpEnsemble || index < 0 || index >= static_cast<int32_t>(mSampleRates.size())) return;
    // Asked before the change, since IsRateFactor compares with the rate that the ensemble has
    // now.
    if (!IsRateFactor(index)) mpEnsemble->MarkChanged();  // by the user, not by a device that lacks its rate
    mpEnsemble->SetSampleRate(mSampleRates[index], false);
}

// False for every index until UpdateSampleRateMenu has filled the list.
bool TKalvoro::IsRateFactor(int32_t index) const {
    return mpEnsemble && index >= 0 && index < static_cast<int32_t>(mSampleRates.size()) &&
           mSampleRates[index] == mpEnsemble->mSampleRate;
}
