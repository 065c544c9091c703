/*
 * Switches an ensemble's way of delivering events while audio is suspended: the flag changes
 * first, then connections, runtime state and modules are brought in line with it before the sound
 * resumes.
 */
#include "model/instruments/LegacyMode.h"

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"

void SetLegacyMode(TEnsemble& ensemble, bool on) {
    ensemble.mCommandManager->ClearHistory();
    ensemble.SetModifiedOutsideHistory(true, true);
    ensemble.mApp->SuspendAudio();
    ensemble.mLegacyModeOff = !on;
    ensemble.mRoot->RebuildFeedingConnectionsTree(false);
    ensemble.mRoot->ResetRuntimeStateTree();
    ensemble.UpdateModulesFull();
    ensemble.mApp->ResumeAudio();
    ensemble.mApp->RefreshProperties();
}
