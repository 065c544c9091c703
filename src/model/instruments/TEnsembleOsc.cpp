// The ensemble's port manager.

#include <utility>

#include "gp/Settings.h"
#include "model/instruments/OscReceiveHandler.h"
#include "model/instruments/TEnsemble.h"
#include "osc/TOSCPortManager.h"

void TEnsemble::CreateOscManager() {
    if (mOscManager) return;
    AttachOscManager(new TOSCPortManager);
    mOscManager->SetServiceName("Kalvoro");
}

void TEnsemble::AttachOscManager(TOSCPortManager* manager) {
    mOscManager = manager;
    manager->mMessageListeners.Add(OscReceiveHandler, mEnsCom);
    manager->mOnStop = [this] {
        mEnsCom->ReleaseOscKeys();
        mSentNotes.EndOsc(nullptr, kGuiContext);
    };
}

void TEnsemble::ShutDownOsc() {
    if (!mOscManager) return;
    GlobalSettings().WriteInt(kOscWasRunningKey, mOscManager->IsRunning());
    ReleaseAll();
    mOscManager->Stop();
    mOscManager->Shutdown();
    delete std::exchange(mOscManager, nullptr);
}

void TEnsemble::SendRealtimeMessage(int32_t status, EventContext ctx) {
    if (mOscManager && mOscManager->IsRunning() && mOscManager->LeadsTransport())
        mOscManager->SendFloatToAll(ctx, TOSCPortManager::kRealtimeAddress, static_cast<float>(status));
}
