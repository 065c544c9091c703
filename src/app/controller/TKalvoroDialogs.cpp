// The audio settings, the preferences and the about box.

#include "app/KalvoroAudioBridge.h"
#include "app/about/AboutDialog.h"
#include "app/audiosetup/AudioSetupDialog.h"
#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"
#include "app/preferences/PrefsManager.h"
#include "engine/AudioEngine.h"
#include "model/AudioPause.h"
#include "model/instruments/TEnsemble.h"

// Runs the audio setup, the preferences and the about box from the menu, the latter two under two
// command ids each, and puts around the audio setup the steps that let its ports change.
static const CommandTable kDialogsCommands{
    {Command::kShowAudioMidiSettings, Calls<&TKalvoro::ShowAudioMidiSettings>},
    {Command::kShowPreferences, Calls<&TKalvoro::ShowPreferences>},
    {Command::kShowPreferencesAlias, Calls<&TKalvoro::ShowPreferences>},
    {Command::kShowAbout, Calls<&TKalvoro::ShowAbout>},
    {Command::kShowAboutAlias, Calls<&TKalvoro::ShowAbout>},
};

void TKalvoro::ShowAudioMidiSettings() {
    // Lasts until the method returns, so the ports are updated and the output channels collected
    // before the pause ends.
    const AudioPause pause(this);
    mpEnsemble->mSentNotes.EndAll(kGuiContext);  // their ports may be closed
    ShowAudioSetupDialog(*mpAudioBridge, mpResourceManager, mpMainWindow);
    mpEnsemble->mAudioEngine->UpdateAudioPorts();
    CollectActiveOutputChannels();
    RefreshProperties(mpSelectedModule);
}

void TKalvoro::ShowPreferences() { PrefsManager(*this).Show(); }

void TKalvoro::ShowAbout() { ShowAboutDialog("About Kalvoro", mpMainWindow, 0); }
