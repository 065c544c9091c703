// The ensemble's port manager.

#include <utility>

#include "gp/Settings.h"
#include "model/graph/TSModul.h"
#include "model/instruments/OscConnections.h"
#include "model/instruments/OscReceiveHandler.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"
#include "osc/TOSCPortManager.h"

// A null target stands for all of them: each record found then ends what it holds, otherwise just
// those that list the target. The walk goes down through the module's children.
static void EndHeldFor(const OscTarget* target, const TSModul& module) {
    const OscTargetList* const told = module.mpParamX ? module.mpParamX->oscRecord : nullptr;
    if (told && (!target || told->HasTarget(target))) told->EndHeld(target);
    for (int32_t i = 0; i < module.mNumChildren; ++i) EndHeldFor(target, *module.mppChild[i]);
}

void TEnsemble::CreateOscManager() {
    if (mOscManager) return;
    AttachOscManager(new TOSCPortManager);
    mOscManager->SetServiceName("Kalvoro");
}

void TEnsemble::AttachOscManager(TOSCPortManager* manager) {
    mOscManager = manager;
    manager->mMessageListeners.Add(OscReceiveHandler, mEnsCom);
    manager->mOnLeave = [this](const OscTarget* target) {
        if (!target) mEnsCom->ReleaseOscKeys();
        EndHeldFor(target, *mRoot);
    };
}

void TEnsemble::ShutDownOsc() {
    if (!mOscManager) return;
    // Read before Stop, so the setting tells whether OSC was running up to this point.
    GlobalSettings().WriteInt(kOscWasRunningKey, mOscManager->IsRunning());
    ReleaseAll();
    mOscManager->Stop();
    mOscManager->Shutdown();
    // The member is null before the destructor runs, so a message sent meanwhile finds no manager
    // and is dropped by the check in SendRealtimeMessage.
    delete std::exchange(mOscManager, nullptr);
}

void TEnsemble::SendRealtimeMessage(int32_t status, EventContext ctx) {
    if (mOscManager && mOscManager->IsRunning() && mOscManager->LeadsTransport())
        mOscManager->SendFloatToAll(ctx, TOSCPortManager::kRealtimeAddress, static_cast<float>(status));
}
