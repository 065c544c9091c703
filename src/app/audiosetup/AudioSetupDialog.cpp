/*
 * Puts the sound card, routing and MIDI pages and a row of buttons around one shared AudioSetup.
 * The pages change that object while the dialog runs; after it closes, ShowAudioSetupDialog
 * confirms or cancels the setup.
 */
#include "app/audiosetup/AudioSetupDialog.h"

#include "pvx/base/ControlEvents.h"
#include "resources/FormIds.h"

AudioSetupDialog::AudioSetupDialog(AudioSetup& setup, ZA::PVX::ResourceManager* resources)
    : mSoundCard(setup), mRouting(setup), mMidi(setup) {
    CreatePages(resources, FormId::kAudioPages,
                {{kSoundCard, &mSoundCard, FormId::kSoundCard},
                 {kRouting, &mRouting, FormId::kRouting},
                 {kMidi, &mMidi, FormId::kMidiPorts}});
    AddForm(mButtons, FormId::kAudioButtons, true, this);
}

void AudioSetupDialog::OnPageShown() {
    // All three are refreshed, as a choice on one page can change what the others show.
    for (AudioSetupPage* page : std::initializer_list<AudioSetupPage*>{&mSoundCard, &mRouting, &mMidi}) page->Refresh();
}

bool AudioSetupDialog::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != ZA::PVX::kChanged) return false;
    // Latencies are applied before OK or another control takes effect; Cancel skips this, so no
    // further setup is tried.
    if (controlId != kCancel) mSoundCard.ApplyLatencies();
    if (controlId != kOk && controlId != kCancel) return PagedDialog::OnControlEvent(controlId, event, data);
    mIsConfirmed = controlId == kOk;
    // Both buttons close the same way; only mIsConfirmed tells them apart.
    CloseOk();
    return true;
}

void ShowAudioSetupDialog(ZA::AB::ImpZSA& client, ZA::PVX::ResourceManager* resources, ZA::UIA::WindowBase* owner) {
    // Declared before the dialog, so it outlives the pages that were given it.
    AudioSetup setup(client);
    AudioSetupDialog dialog(setup, resources);
    dialog.Run("Audio Setup", owner, true);
    dialog.IsConfirmed() ? setup.Confirm() : setup.Cancel();
}
