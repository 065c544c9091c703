/*
 * Starts the libraries from the bottom up, then creates the application; Deinit takes them down
 * again. Init gives up with false at the first check that fails.
 */
#include "app/MainModule.h"

#include "ab/Init_AB.h"
#include "app/KalvoroApp.h"
#include "app/StartToolkit.h"
#include "gp/Init_GP.h"
#include "gp/Messages.h"
#include "gp/Settings.h"
#include "gp/VolumeManager.h"
#include "pvx/base/Init_PVX.h"
#include "sde/Init_SDE.h"
#include "uia/DragDrop.h"
#include "views/FileKinds.h"

static constexpr const char* kProduct = "Kalvoro";
static constexpr uint32_t kBuildConfiguration = 0x00060031;

bool MainModule::Init() {
    ReserveEmergencyMemory(2048);
    InitGeneralLibrary();
    SetMessageBoxCaption(kProduct);
    CreateSettingsStore(kProduct);
    // Comes after the caption is set, which the message box shows, and before the user interface
    // starts.
    if (!(GetSystemInfo().mFeatures & kSse)) {
        ShowMessageBox("Fatal Error: Kalvoro needs a CPU which supports SSE!");
        return false;
    }
    if (!ZA::UIA::InitUIA(0x02030000, kBuildConfiguration)) return false;
    StartToolkit();
    InitAudioBridgeLibrary(kAudioBridgeVersion, kBuildConfiguration);
    if (!ZA::SDE::InitStructureEditorLibrary(ZA::SDE::kEditorVersion, kBuildConfiguration)) return false;
    StartVolumeManager();
    RegisterProgramFileKinds();
    LoadProgramCursors();
    RegisterDragTypes();
    // Handed to SetApplication; DeleteApplication ends it in Deinit.
    auto* const application = new KalvoroApp;
    application->SetTitle(kProduct);
    return SetApplication(application);
}

// The application goes first, while the libraries it uses still run. PVX::Deinit answers the Init
// in StartToolkit.
void MainModule::Deinit(bool) {
    DeleteApplication();
    UnregisterProgramFileKinds();
    ReleaseProgramCursors();
    StopVolumeManager();
    ZA::SDE::ShutdownStructureEditorLibrary();
    ShutdownAudioBridgeLibrary();
    ZA::PVX::Deinit();
    ZA::UIA::DeinitUIA();
    DestroySettingsStore();
    ShutdownGeneralLibrary();
}
