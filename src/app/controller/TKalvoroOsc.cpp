// Switching OSC on and off.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"
#include "app/osc/OscSetupDialog.h"
#include "gp/Settings.h"
#include "model/instruments/OscReceiveHandler.h"
#include "model/instruments/TEnsemble.h"
#include "osc/TOSCPortManager.h"
#include "tools/TMessageText.h"

// Starts OSC again after a launch if the settings say that it was running, and opens its setup
// dialog on command.
static const CommandTable kOscCommands{
    {Command::kShowOscSettings, Calls<&TKalvoro::ShowOscSettings>},
};

void TKalvoro::RestoreOsc() {
    int32_t wasRunning = 0;
    GlobalSettings().ReadInt(kOscWasRunningKey, 0, wasRunning);
    // A missing setting reads as 0 and starts nothing. A failed start is reported to the user and
    // doesn't stop the launch.
    if (wasRunning && !StartOsc(*mpEnsemble->mEnsCom)) ShowTextMessageOk(mpEnsemble->mOscManager->GetStartError());
}

void TKalvoro::ShowOscSettings() {
    TOSCPortManager* manager = mpEnsemble->mOscManager;
    if (!manager) return;
    // Configuring comes first, so the dialog opens on a manager that has been set up.
    if (!manager->IsConfigured()) manager->Configure();
    ShowOscSetup(mpMainWindow, *manager);
    RefreshProperties(nullptr);
}
