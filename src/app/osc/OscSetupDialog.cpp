#include "app/osc/OscSetupDialog.h"

#include <algorithm>
#include <utility>

#include "pvx/controls/Control.h"
#include "resources/FormIds.h"
#include "tools/TMessageText.h"

namespace {

// What the window changes at once.
class OscState {
public:
    explicit OscState(TOSCPortManager& manager) : mManager(manager) {
        for (OscTarget* host : manager.mTargets.CollectActive()) mHosts.emplace_back(host, host->GetAddress());
    }

    void BringBack() const {
        for (const OscTarget* host : mManager.mTargets.CollectActive())
            if (!std::ranges::count(mHosts, host, &Host::first)) mManager.Leave(*host);
        for (const auto& [host, address] : mHosts)
            if (!host->IsActive() || (address.IsUsable() && address != host->GetAddress()))
                mManager.mTargets.Set(host->GetIdentifier(), address);
        mManager.SetLocalIdentifier(mIdentifier);
        mManager.SetTimeOffset(mTimeOffset);
        if (mManager.GetNetSyncState() != mSync || mManager.GetTimeMaster() != mpMaster) {
            mManager.SetTimeMaster(mpMaster);
            mManager.SetNetSyncState(mSync);
        }
        if (!mManager.Run(mIsOn, mPort)) ShowTextMessageOk(mManager.GetStartError());
    }

private:
    using Host = std::pair<OscTarget*, OscNetAddress>;

    TOSCPortManager& mManager;
    std::vector<Host> mHosts;
    const std::string mIdentifier = mManager.GetLocalIdentifier();
    const double mTimeOffset = mManager.GetTimeOffset();
    const NetSyncState mSync = mManager.GetNetSyncState();
    const OscTarget* const mpMaster = mManager.GetTimeMaster();
    const bool mIsOn = mManager.IsRunning();
    const int32_t mPort = mManager.mLocalPort;
};

}  // namespace

OscSetupDialog::OscSetupDialog(TOSCPortManager& manager) : mSetup(manager) {
    constexpr uint32_t kResourceMaps = 9100;
    mResources.Init(kResourceMaps, kResourceMaps);
    SetResourceManager(&mResources);
    mSetup.SetResourceManager(&mResources);
    mButtons.SetResourceManager(&mResources);
    GetFormManager()->LoadAndAddForm(&mSetup, FormId::kOsc, true);
    GetFormManager()->LoadAndAddForm(&mButtons, FormId::kOscButtons, true);
    for (int32_t id : {kOk, kCancel}) mButtons.GetControl(id)->AddListener(this);
}

OscSetupDialog::~OscSetupDialog() {
    Destroy();
    GetFormManager()->RemoveAllForms();
    for (ZA::PVX::Form* form : std::initializer_list<ZA::PVX::Form*>{&mSetup, &mButtons}) {
        form->Uninitialize();
        form->RemoveAllControls();
    }
    mResources.Deinit();
}

bool OscSetupDialog::OnControlEvent(int32_t controlId, int32_t event, void* /*data*/) {
    if (event != ZA::PVX::kChanged) return true;
    mIsConfirmed = controlId == kOk && mSetup.ApplyLocalSettings();
    if (mIsConfirmed || controlId == kCancel) CloseOk();
    return true;
}

void ShowOscSetup(ZA::UIA::WindowBase* owner, TOSCPortManager& manager) {
    ZA::UIA::WindowParams params;
    params.SetTitle("OSC Setup");
    params.parent = owner;
    params.flags |= ZA::UIA::WindowParams::kParent;
    const OscState before(manager);
    OscSetupDialog dialog(manager);
    dialog.Create(params);
    if (!dialog.IsConfirmed()) before.BringBack();
}
