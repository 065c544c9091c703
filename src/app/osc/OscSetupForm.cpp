/*
 * Shows the port manager's state in controls and writes the user's changes to the manager itself,
 * not to a copy. OnControlEvent passes an action on to a small method, which changes the manager
 * and, where other controls depend on it, refreshes them. Changes of the hosts only set a flag,
 * which OnTick picks up, and received messages reach the screen through mMonitor on the same tick.
 * NoteState keeps a closure that puts the manager back, for the form's owner to call. Initialize
 * adds two listeners that Uninitialize has to remove.
 */
#include "app/osc/OscSetupForm.h"

#include "pvx/controls/LineEditor.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/lists/ListControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "tools/TMessageText.h"
#include "uia/Events.h"
#include "uia/Keys.h"

using namespace ZA::PVX;

// This and the next four rely on the loaded form having a control of the right type under each id.
SwitchControl& OscSetupForm::Switch(ControlId id) const { return *GetControlAs<SwitchControl>(id); }
TextEditControl& OscSetupForm::Text(ControlId id) const { return *GetControlAs<TextEditControl>(id); }
ValueEditControl& OscSetupForm::Number(ControlId id) const { return *GetControlAs<ValueEditControl>(id); }
ButtonMenuControl& OscSetupForm::Menu(ControlId id) const { return *GetControlAs<ButtonMenuControl>(id); }
ListControl& OscSetupForm::Hosts() const { return *GetControlAs<ListControl>(kHosts); }

int32_t OscSetupForm::GetPort(ControlId id) const {
    return std::min(Number(id).GetValue().AsInt(), OscNetAddress::kMaxPort);
}

OscTarget* OscSetupForm::GetSelectedHost() const {
    const int32_t row = Hosts().GetSelectedRow();
    // Rows hold no pointers, so the host is looked up by the identifier in its cell. Null also has
    // a meaning for SendTypedMessage, which passes it on for all hosts.
    return row < 0 ? nullptr : mManager.mTargets.Find(Hosts().GetCellText(row, kIdentifierColumn));
}

// ---- Life

void OscSetupForm::Initialize() {
    // Read before the base class runs, so that the part below happens once. A second pass would
    // add the listeners again.
    const bool wasInitialised = mInitialised;
    Form::Initialize();
    if (wasInitialised || mControls.empty()) return;
    SetMinimumSize(true, GetSize());
    for (Control* control : mControls) control->AddListener(this);
    SetUpHostList();
    for (ControlId id : {kMonitor, kSyncStatus, kMessage, kRemoteIdentifier, kRemoteAddress}) Text(id).SetText("");
    Number(kRemotePort).SetValue(ControlValue::FromInt(0));
    Menu(kMonitorMenu).SetMenuItems("New Line,Append Line,Clear,Off");
    Menu(kMonitorMenu).SetText("select");
    // The field shows a thousand times what the manager holds: 0.02 appears as 20, and
    // OnControlEvent divides by 1000 on the way back.
    Number(kTimeOffset).SetValue(ControlValue::FromDouble(mManager.GetTimeOffset() * 1000));
    mManager.mMessageListeners.Add(OscMonitor::OnMonitorMessage, &mMonitor);
    mManager.mTargets.mChangeListeners.Add(OnTargetsChanged, this);
    RefreshLocal();
    RefreshRemote();
    NoteState();
}

// Hosts that were applied or have introduced themselves stay; only deleted ones come back.
void OscSetupForm::NoteState() {
    std::vector<std::pair<const OscTarget*, OscPlace>> hosts;
    for (const OscTarget* host : mManager.mTargets.CollectActive()) hosts.emplace_back(host, host->GetPlace());
    // The values are copied into the closure, so later edits don't touch them. Calling NoteState
    // again replaces the closure and so moves the point to which everything goes back.
    mTakeBack = [this, hosts, identifier = mManager.GetLocalIdentifier(), offset = mManager.GetTimeOffset(),
                 state = mManager.GetNetSyncState(), master = mManager.GetTimeMaster(), isOn = mManager.IsRunning(),
                 port = mManager.mLocalPort] {
        for (const auto& [host, place] : hosts)
            if (!host->IsActive()) mManager.mTargets.SetHost(host->GetIdentifier(), place.host, place.port);
        mManager.SetLocalIdentifier(identifier);
        mManager.SetTimeOffset(offset);
        if (mManager.GetNetSyncState() != state || mManager.GetTimeMaster() != master) {
            // The master goes in before the state, in the same order as in ChooseMaster.
            mManager.SetTimeMaster(master);
            mManager.SetNetSyncState(state);
        }
        if (!mManager.Run(isOn, port)) ShowTextMessageOk(mManager.GetStartError());
    };
}

void OscSetupForm::Uninitialize() {
    // Function and pointer must be the pairs that Initialize added. Left in place, they would be
    // called for a form that is gone.
    mManager.mMessageListeners.Remove(OscMonitor::OnMonitorMessage, &mMonitor);
    mManager.mTargets.mChangeListeners.Remove(OnTargetsChanged, this);
    Form::Uninitialize();
}

void OscSetupForm::SetUpHostList() {
    constexpr int32_t kAddressWidth = 76, kPortWidth = 32;
    constexpr int32_t kMargins = 12;  // the list's borders and the gaps between its cells
    ListControl& list = Hosts();
    // The identifier gets what the fixed columns leave: a list 300 wide with 12 for its bar has
    // 300 - 12 - 12 - 76 - 32 = 168.
    const int32_t rest = list.GetRect().GetWidth() - list.GetBarSpace() - kMargins - kAddressWidth - kPortWidth;
    list.columns[kIdentifierColumn] = {.width = rest, .title = "Identifier"};
    list.columns[kAddressColumn] = {.width = kAddressWidth, .title = "IP Address"};
    list.columns[kPortColumn] = {.width = kPortWidth, .title = "Port"};
}

// ---- Showing

void OscSetupForm::RefreshLocal() {
    Switch(kActivate).SetValue(mManager.IsRunning());
    Number(kLocalPort).SetValue(ControlValue::FromInt(mManager.mLocalPort));
    Text(kLocalAddress).UpdateText(mManager.GetLocalAddress().ToText());
    Text(kLocalIdentifier).UpdateText(mManager.GetLocalIdentifier());
}

void OscSetupForm::RefreshRemote() {
    // Cleared before the work, so a change that comes in meanwhile asks for another pass.
    mRefreshRequest = false;
    // Has to be found before the rows are removed, as it is looked up through the selected row.
    const OscTarget* selected = GetSelectedHost();
    ListControl& list = Hosts();
    PopupMenu& masters = Menu(kMasterMenu).GetMenu();
    list.RemoveAllRows();
    masters.RemoveAllItems();
    masters.AppendItem("Off", kFollowNobody);
    masters.AppendItem("Clock Sync", kFollowClock);
    for (const OscTarget* target : mManager.mTargets.CollectActive()) {
        const OscNetAddress address = target->GetAddress();
        const int32_t row = list.AddRow();
        list.SetCellText(row, kIdentifierColumn, target->GetIdentifier());
        // A host without a usable address stays in the list, as "missing" with port 0, so it can
        // still be edited or deleted.
        list.SetCellText(row, kAddressColumn, address.IsUsable() ? address.ToText() : "missing");
        list.SetCellText(row, kPortColumn, std::to_string(address.IsUsable() ? address.port : 0));
        if (target == selected) list.SelectRow(row, true, false);
        masters.AppendItem(target->GetIdentifier(), reinterpret_cast<intptr_t>(target));
    }
    // The menu's items are new, so the chosen one has to be marked again.
    RefreshSync();
}

void OscSetupForm::RefreshSync() {
    const NetSyncState state = mManager.GetNetSyncState();
    const OscTarget* master = mManager.GetTimeMaster();
    Switch(kTimeMaster).SetValue(state == NetSyncTimeMaster);
    Switch(kClockMaster).SetValue(state == NetSyncClockMaster);
    ButtonMenuControl& menu = Menu(kMasterMenu);
    menu.SetEnabled(!mManager.LeadsTransport());
    // A slave whose master is gone looks for id 0, which no item has, and the text below says
    // "invalid".
    menu.GetMenu().SelectById(state == NetSyncTimeSlave    ? reinterpret_cast<intptr_t>(master)
                              : state == NetSyncClockSlave ? kFollowClock
                                                           : kFollowNobody);
    if (state == NetSyncTimeSlave)
        menu.SetText(master ? master->GetIdentifier() : "invalid");
    else if (state == NetSyncClockSlave)
        menu.SetText("Clock Sync");
    else
        menu.SetText(state == NetSyncOff ? "Off" : "disabled");
}

bool OscSetupForm::OnTargetsChanged(void* form, const OscTargetTable& /*table*/) {
    // Doesn't touch the controls. Several changes between two ticks cost one refresh.
    static_cast<OscSetupForm*>(form)->mRefreshRequest = true;
    return true;
}

OscSetupForm::Lamp OscSetupForm::UpdateTimeLamp(const OscClockSync::Status& status) {
    const NetSyncState state = mManager.GetNetSyncState();
    // A slave without a link falls through to the next line and gets a dark lamp.
    if (state == NetSyncTimeSlave && status.link) return status.synchronised ? kActive : kQuiet;
    if (state != NetSyncTimeMaster) return kDark;
    // Counts the ticks since a slave last asked and stops at 51, as min(51, 50) + 1 is 51 again.
    // The lamp is active up to a count of 50 and quiet from 51 on, which is also where the counter
    // starts.
    mTicksSinceRequest = mManager.mClockSync.TakeLinkFlag() ? 0 : std::min(mTicksSinceRequest, kLampHold) + 1;
    return mTicksSinceRequest <= kLampHold ? kActive : kQuiet;
}

void OscSetupForm::OnTick() {
    // An open menu must not lose its items under the user's hand. The request stays set and is met
    // on the first tick after the menu has closed.
    if (mRefreshRequest && !Menu(kMasterMenu).GetMenu().IsOpen()) RefreshRemote();
    const OscClockSync::Status status = mManager.mClockSync.GetStatus();
    Number(kNetworkDelay).SetValue(ControlValue::FromDouble(status.delay * 1000));
    Text(kSyncStatus).SetText(status.outOfRange ? "offset out of range" : "ok");
    Switch(kTimeLamp).SetValue(UpdateTimeLamp(status));
    const NetSyncState state = mManager.GetNetSyncState();
    const bool usesClock = state == NetSyncClockMaster || state == NetSyncClockSlave;
    // Quiet means that a clock role is chosen while OSC itself is not running.
    Switch(kClockLamp).SetValue(!usesClock ? kDark : mManager.IsRunning() ? kActive : kQuiet);
    // Fetched on each tick even if nobody reads it, because this is what empties the monitor's
    // ring.
    Text(kMonitor).SetText(mMonitor.Update());
}

bool OscSetupForm::HandleEvent(int event, void* data) {
    // Before the form is initialised the controls that OnTick writes to may not be there.
    if (event == ZA::UIA::kTimer && mInitialised) OnTick();
    return Form::HandleEvent(event, data);
}

// ---- What the user does

static bool IsEnter(const ControlEventData& cause) {
    // The event is checked first, since only a key event has data that may be read as a key.
    return cause.event == ZA::UIA::kKeyDown && IsEnter(static_cast<const ZA::UIA::KeyEventData*>(cause.data)->key);
}

bool OscSetupForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (controlId == kHosts) {
        if (event != kListButton) return false;
        // The list's event wraps the mouse event that caused it. The cast holds only for
        // kListButton, so the check above has to come first.
        const void* click = static_cast<ListControlEventData*>(data)->data;
        if (static_cast<const ZA::UIA::MouseButtonEventData*>(click)->action == ZA::UIA::kDoubleClick)
            EditSelectedHost();
        return true;
    }
    if (event != kChanged) return false;
    switch (controlId) {
        case kApplyLocal:
            // ApplyLocalSettings reads this switch, so Apply also starts OSC. The switch itself
            // applies the same settings in whichever position it now has.
            Switch(kActivate).SetValue(true);
            // After a successful Apply, Cancel goes back only as far as here. Using the switch
            // alone doesn't move that point.
            if (ApplyLocalSettings()) NoteState();
            break;
        case kActivate: ApplyLocalSettings(); break;
        case kApplyRemote: ApplyRemoteHost(); break;
        case kEdit: EditSelectedHost(); break;
        case kDelete: DeleteSelectedHost(); break;
        case kScan: mManager.SendPing(); break;
        case kMessage:
            if (IsEnter(*static_cast<const ControlEventData*>(data))) SendTypedMessage();
            break;
        case kClockMaster: SetLeading(kClockMaster, NetSyncClockMaster); break;
        case kTimeMaster: SetLeading(kTimeMaster, NetSyncTimeMaster); break;
        case kMasterMenu: ChooseMaster(static_cast<SwitchEventData*>(data)->value); break;
        case kMonitorMenu: ChooseMonitorOption(static_cast<SwitchEventData*>(data)->value); break;
        case kTimeOffset: mManager.SetTimeOffset(Number(kTimeOffset).GetValue().AsDouble() / 1000); break;
        default: return false;
    }
    return true;
}

bool OscSetupForm::ApplyLocalSettings() {
    // Set before the start and not undone if that fails; mTakeBack is what restores the old
    // identifier.
    mManager.SetLocalIdentifier(Text(kLocalIdentifier).GetText());
    const bool isDone = mManager.Run(Switch(kActivate).GetValue(), GetPort(kLocalPort));
    // Reads back what the manager has come to, so the switch shows whether OSC runs and not what
    // was asked for.
    RefreshLocal();
    if (!isDone) ShowTextMessageOk(mManager.GetStartError());
    return isDone;
}

void OscSetupForm::ApplyRemoteHost() {
    const std::string identifier = Text(kRemoteIdentifier).GetText(), host = Text(kRemoteAddress).GetText();
    if (identifier.empty()) return ShowTextMessageOk("please provide an Identifier for your remote host");
    if (host.empty()) return ShowTextMessageOk("please provide an IP-Address or Domain Name for your remote host");
    mManager.SetHost(identifier, host, GetPort(kRemotePort));
    RefreshRemote();
}

void OscSetupForm::EditSelectedHost() {
    const OscTarget* target = GetSelectedHost();
    if (!target) return;
    // The place holds the host as text that SetHost accepts again, whereas the list shows an
    // address that may be "missing".
    const OscPlace place = target->GetPlace();
    Text(kRemoteIdentifier).SetText(target->GetIdentifier());
    Text(kRemoteAddress).SetText(place.host);
    Number(kRemotePort).SetValue(ControlValue::FromInt(place.port));
}

void OscSetupForm::DeleteSelectedHost() {
    // The row is still selected when RefreshRemote looks for it, but only active hosts are listed
    // again, so the selection ends with the host.
    if (const OscTarget* target = GetSelectedHost()) mManager.Leave(*target);
    RefreshRemote();
}

// To the selected host, or to all.
void OscSetupForm::SendTypedMessage() {
    const std::string line = Text(kMessage).GetText();
    if (line.empty()) return;
    if (!mManager.IsRunning()) return ShowTextMessageOk("OSC is inactivate!");
    mManager.SendCommandLine(GetSelectedHost(), line);
}

void OscSetupForm::SetLeading(ControlId id, NetSyncState state) {
    // There is one state for both switches: turning on the clock master while the time master is
    // on replaces it, and RefreshSync then turns the other switch off.
    mManager.SetNetSyncState(Switch(id).GetValue() ? state : NetSyncOff);
    RefreshSync();
}

void OscSetupForm::ChooseMaster(int32_t index) {
    // The index is a position in the menu, not an id: 0 is "Off", 1 is "Clock Sync" and the hosts
    // follow from 2 on.
    const MenuItem& item = *Menu(kMasterMenu).GetMenu().GetItem(index);
    if (item.id == kFollowNobody || item.id == kFollowClock) {
        mManager.SetNetSyncState(item.id == kFollowClock ? NetSyncClockSlave : NetSyncOff);
    } else {
        // Found by its name and not through the pointer in the item's id, which is as old as the
        // menu.
        mManager.SetTimeMaster(mManager.mTargets.Find(item.text));
        mManager.SetNetSyncState(NetSyncTimeSlave);
    }
    RefreshSync();
}

void OscSetupForm::ChooseMonitorOption(int32_t index) {
    // The positions must match the text given to SetMenuItems in Initialize, where "Clear" is
    // third and so has index 2. It empties the text and leaves the mode as it was.
    switch (index) {
        case kNewLineItem: mMonitor.SetMode(OscMonitor::kNewLine); break;
        case kAppendLineItem: mMonitor.SetMode(OscMonitor::kAppendLine); break;
        case kClearItem: mMonitor.Clear(); break;
        case kOffItem: mMonitor.SetMode(OscMonitor::kOff); break;
    }
}
