// From the first window to the first sound, and back.

#include "app/KalvoroAudioBridge.h"
#include "app/PanelWindow.h"
#include "app/RecentFileList.h"
#include "app/audiosetup/AudioSetupDialog.h"
#include "app/controller/TKalvoro.h"
#include "app/toolbars/ToolboxForm.h"
#include "engine/AudioEngine.h"
#include "gp/Settings.h"
#include "model/instruments/TEnsemble.h"
#include "uia/Application.h"
#include "uia/Events.h"
#include "views/Command.h"
#include "views/panel/PanelViews.h"

// Brings the program from its first window to its first sound, and takes it down again. StartUp
// creates the windows, restores settings and the audio device, and opens the first ensemble before
// it resumes audio. SaveSettings stores the sync switches and then destroys the windows, the
// ensemble and the rest.
static bool ReadSwitch(const char* name) {
    bool value = false;
    GlobalSettings().ReadBool(name, false, value);
    return value;
}

bool TKalvoro::StartUp() {
    if (!mpEnsemble) return false;
    CreateWindows();
    ReadSwitches();
    RescanLibraries();
    mRecentFiles = std::make_unique<RecentFileList>();
    mRecentFiles->Attach(mMainMenu);

    const bool hasDevice = mpAudioBridge->RestoreDeviceSettings();
    // Audio is suspended whether or not a device was found, which pairs with the ResumeAudio near
    // the end. The engine is set up and the ensemble opened in between.
    SuspendAudio();
    if (!hasDevice) {
        ShowAudioSetupDialog(*mpAudioBridge, mpResourceManager, mpMainWindow);
        UpdateSampleRateMenu(static_cast<float>(mpAudioBridge->GetDeviceRate()));
    }
    CollectActiveOutputChannels();
    mpEnsemble->CreateOscManager();
    LoadToolWindowLayout();
    if (ReadSwitch("ExternalSync")) mpEnsemble->mAudioEngine->SetExternalSync(true);
    if (ReadSwitch("MasterSync")) mpEnsemble->mAudioEngine->SetMidiClockOut(true);
    constexpr int32_t kControlRate = 400;
    SetControlRate(kControlRate);
    OpenStartupEnsemble();
    mpEnsemble->UpdateModulesFull();
    ZA::UIA::GetApplication()->SetAccelerator(ZA::UIA::kCtrl | 'L', Command::kTogglePanelLock);
    RestoreOsc();
    ResumeAudio();
    UpdateToolbar();
    return true;
}

bool TKalvoro::SaveSettings() {
    if (mpEnsemble) {
        GlobalSettings().WriteBool("ExternalSync", mpEnsemble->mAudioEngine->mExternalSync);
        GlobalSettings().WriteBool("MasterSync", mpEnsemble->mAudioEngine->mMidiClockOut);
    }
    // The structure windows go while the ensemble still exists, because OnStructureWindowClosed
    // reads its layouts.
    CloseAllStructureWindows();
    DeleteToolWindows();
    mToolbox.reset();
    mPanelWindow.reset();
    delete mpEnsemble;
    // With the pointer null, a second call skips the settings, and GetListeningHost finds no one
    // to tell.
    mpEnsemble = nullptr;
    mPanelViews.reset();
    mRecentFiles.reset();
    return true;
}
