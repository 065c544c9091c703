#pragma once

#include "app/osc/OscMonitor.h"
#include "osc/TOSCPortManager.h"
#include "pvx/base/ControlListener.h"
#include "pvx/forms/Form.h"

namespace ZA::PVX {
class ButtonMenuControl;
class ListControl;
class SwitchControl;
class TextEditControl;
class ValueEditControl;
}  // namespace ZA::PVX

// Switches OSC on and off and edits what the port manager keeps: this machine, who leads, the peers. It also shows what
// comes in and sends what the user types.
class OscSetupForm : public ZA::PVX::Form, public ZA::PVX::ControlListener {
public:
    enum ControlId : int32_t {
        kActivate = 1,
        kLocalIdentifier = 2,
        kLocalAddress = 4,
        kTimeOffset = 12,
        kHosts = 15,
        kRemoteAddress = 17,
        kRemoteIdentifier = 18,
        kTimeMaster = 19,
        kApplyLocal = 23,
        kDelete = 24,
        kMasterMenu = 25,
        kMonitor = 27,
        kApplyRemote = 29,
        kMonitorMenu = 30,
        kLocalPort = 32,
        kRemotePort = 33,
        kScan = 34,
        kMessage = 36,
        kEdit = 37,
        kSyncStatus = 39,
        kClockMaster = 40,
        kClockLamp = 48,
        kNetworkDelay = 49,
        kTimeLamp = 50,
    };
    enum Column : int32_t { kIdentifierColumn, kAddressColumn, kPortColumn };
    enum Lamp : int32_t { kDark, kQuiet, kActive };

    explicit OscSetupForm(TOSCPortManager& manager) : mManager(manager) {}

    void Initialize() override;
    void Uninitialize() override;
    bool HandleEvent(int event, void* data) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
    bool ApplyLocalSettings();        // false when the port can't be opened: the user is told
    std::function<void()> mTakeBack;  // what was done since the window opened or this machine's Apply

private:
    static constexpr intptr_t kFollowNobody = 1, kFollowClock = 2;  // a host's item has its address
    enum MonitorItem : int32_t { kNewLineItem, kAppendLineItem, kClearItem, kOffItem };
    static constexpr int32_t kLampHold = 50;  // ticks

    ZA::PVX::SwitchControl& Switch(ControlId id) const;
    ZA::PVX::TextEditControl& Text(ControlId id) const;
    ZA::PVX::ValueEditControl& Number(ControlId id) const;
    ZA::PVX::ButtonMenuControl& Menu(ControlId id) const;
    ZA::PVX::ListControl& Hosts() const;
    int32_t GetPort(ControlId id) const;
    OscTarget* GetSelectedHost() const;

    void NoteState();
    void SetUpHostList();
    void RefreshLocal();
    void RefreshRemote();
    void RefreshSync();
    void OnTick();
    Lamp UpdateTimeLamp(const OscClockSync::Status& status);
    static bool OnTargetsChanged(void* form, const OscTargetTable& table);

    void ApplyRemoteHost();
    void EditSelectedHost();
    void DeleteSelectedHost();
    void SendTypedMessage();
    void SetLeading(ControlId id, NetSyncState state);
    void ChooseMaster(int32_t index);
    void ChooseMonitorOption(int32_t index);

    TOSCPortManager& mManager;
    OscMonitor mMonitor;
    bool mRefreshRequest = false;
    int32_t mTicksSinceRequest = kLampHold + 1;  // of a slave
};
