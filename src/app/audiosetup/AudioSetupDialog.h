#pragma once

#include "app/PagedDialog.h"
#include "app/audiosetup/AudioSetupPages.h"

// The sound card, its routing and the MIDI ports.
class AudioSetupDialog : public PagedDialog {
public:
    enum ControlId : int32_t { kSoundCard = 100, kRouting = 103, kMidi = 104, kOk = 1, kCancel = 2 };

    AudioSetupDialog(AudioSetup& setup, ZA::PVX::ResourceManager* resources);

    bool IsConfirmed() const { return mIsConfirmed; }
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

private:
    void OnPageShown() override;

    SoundCardPage mSoundCard;
    RoutingPage mRouting;
    MidiPortsPage mMidi;
    ZA::PVX::Form mButtons;
    bool mIsConfirmed = false;
};

// Returns when it has been closed. The client is to be muted meanwhile.
void ShowAudioSetupDialog(ZA::AB::ImpZSA& client, ZA::PVX::ResourceManager* resources, ZA::UIA::WindowBase* owner);
