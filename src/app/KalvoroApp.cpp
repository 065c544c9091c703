/*
 * Starts the program, ends it and distributes the events that reach the application. InitInstance
 * sets up the resources and shared globals, then the bridge with its controller, then the main
 * window, and lets the controller start up last. Events go to the controller first and then to
 * Application; a key press that neither takes may switch the audio, run the clock or play a note.
 * A null mpController means that the program isn't set up or has already been taken down.
 */
#include "app/KalvoroApp.h"

#include "app/ApplicationGlobals.h"
#include "app/KalvoroAudioBridge.h"
#include "app/KalvoroMainWindow.h"
#include "app/MainMenu.h"
#include "app/SplashScreen.h"
#include "app/controller/TKalvoro.h"
#include "engine/AudioEngine.h"
#include "model/instruments/TEnsemble.h"
#include "uia/CommandLine.h"
#include "uia/Events.h"
#include "uia/Keys.h"
#include "views/pictures/KalvoroResourceManager.h"

using namespace ZA::UIA;

KalvoroApp::KalvoroApp() : mResources(std::make_unique<KalvoroResourceManager>()) {}

KalvoroApp::~KalvoroApp() = default;

bool KalvoroApp::InitInstance() {
    constexpr uint32_t kProgramMap = 1;
    mResources->Init(kProgramMap, kProgramMap);
    InitApplicationGlobals(*mResources);
    mBridge = std::make_unique<KalvoroAudioBridge>();
    mpController = mBridge->GetController();
    mpController->SetResourceManager(mResources.get());
    CreateMainWindow();
    SplashScreen splash(mMainWindow.get());
    splash.Show();

    CommandLine line;
    ParseCommandLine(line);
    if (line.flags & CommandLine::kOpenFile && !line.fileName.empty()) mpController->SetStartupFile(line.fileName);
    const bool started = mpController->StartUp();
    splash.Hide();
    if (started)
        mMainWindow->BringToTop();
    else
        mMainWindow->Destroy();
    return started;
}

void KalvoroApp::CreateMainWindow() {
    HMenuBar bar;
    bar.CreateMenuBar();
    BuildMainMenu(bar);
    SetMainMenu(bar);
    mMainWindow = std::make_unique<KalvoroMainWindow>(mpController);
    mMainWindow->Create();
    mpController->SetMainWindow(mMainWindow.get());
    mBridge->Open(nullptr);
    mpController->SetMenuBar(GetMainMenu());
    // Shown only when the bridge is open and the controller has its window and menu.
    mMainWindow->Show(true);
}

void KalvoroApp::ExitInstance(bool initResult) {
    if (mpController) {
        // Audio stops first, so that the ensemble isn't shut down while it still plays. The
        // settings are saved while ensemble and main window still exist.
        mpController->SuspendAudio();
        if (TEnsemble* ensemble = mpController->GetEnsemble()) ensemble->ShutDownOsc();
        mpController->SaveSettings();
        // Goes before the bridge, because the window's event handler still calls the controller
        // that the bridge owns.
        mMainWindow.reset();
        mBridge->Close();
        // Cleared before the bridge deletes the controller; HandleEvent and OnKeyReleased then see
        // null and leave it alone.
        mpController = nullptr;
        mBridge.reset();
    }
    ReleaseApplicationGlobals(*mResources);
    mResources->Deinit();
    Application::ExitInstance(initResult);
}

bool KalvoroApp::HandleEvent(int event, void* data) {
    if (!mpController) return Application::HandleEvent(event, data);
    TEnsemble* const ensemble = mpController->GetEnsemble();
    // Keys that are held when another program takes over are let go there.
    if (event == kAppDeactivated && ensemble) ensemble->ReleaseQwertyNotes();
    if (mpController->HandleEvent(event, data) || Application::HandleEvent(event, data)) return true;
    // OnKeyDown and OnSpace use the ensemble without a check, so they depend on this one.
    if (keyboardCapture || !ensemble) return false;
    return event == kKeyDown && OnKeyDown(*static_cast<KeyEventData*>(data));
}

void KalvoroApp::OnKeyReleased(const KeyEventData& key) {
    // Looks at neither modifiers nor keyboard capture, so a note still ends if either changed
    // while its key was held.
    if (mpController && mpController->GetEnsemble()) mpController->GetEnsemble()->HandleQwertyKey(key, false);
}

bool KalvoroApp::OnKeyDown(const KeyEventData& key) {
    // Repeats of a held key would otherwise switch the audio or the clock again and again.
    if (!key.firstPress) return false;
    // The low 16 bits hold the key, the top 8 the modifiers.
    const uint32_t number = key.key & 0xFFFF;
    const uint32_t modifiers = key.key & 0xFF000000;
    if (number == kKeyKeypad0) {
        mpController->ToggleAudio();
        return true;
    }
    if (number == kKeySpace) {
        if (modifiers != 0 && modifiers != kCtrl) return false;
        OnSpace(modifiers == kCtrl);
        return true;
    }
    return (modifiers == 0 || modifiers == kShift) && mpController->GetEnsemble()->HandleQwertyKey(key, true);
}

void KalvoroApp::OnSpace(bool withCtrl) {
    const TEnsemble& ensemble = *mpController->GetEnsemble();
    const bool runs = ensemble.mAudioEngine->mClockRunning;
    // Normally Space alone toggles the clock: stopped, it starts, and running, it stops. With Ctrl
    // it is the reverse, so a running clock gets another ClockStart and a stopped one another
    // ClockStop. In the old behaviour Space starts and Ctrl with Space stops, whatever the clock
    // is doing.
    const bool starts = ensemble.mOldSpacebarBehaviour ? !withCtrl : runs == withCtrl;
    if (starts)
        mpController->ClockStart();
    else
        mpController->ClockStop();
}
