// What is kept from one run to the next.

#include <charconv>

#include "gp/Settings.h"
#include "osc/TOSCPortManager.h"

namespace {

constexpr char kIdentifierKey[] = "OscLocalIdent", kPortKey[] = "OscLocalPort", kTimeOffsetKey[] = "OscTimeOffset",
               kTimeMasterKey[] = "OscTimeMasterIdent", kSyncStateKey[] = "OscNetSyncState";
constexpr int32_t kNotStored = -1;

// Its value is "identifier|host|port".
std::string TargetKey(size_t index) { return "OscTarget" + std::to_string(index + 1); }

std::string ReadStoredText(const std::string& key) {
    std::string text;
    GlobalSettings().ReadString(key.c_str(), "", text);
    return text;
}

void SetStoredTarget(OscTargetTable& targets, const std::string& text) {
    const size_t first = text.find('|'), last = text.rfind('|');
    if (first == text.npos) return;
    int32_t port = 0;
    std::from_chars(text.data() + last + 1, text.data() + text.size(), port);
    targets.SetHost(text.substr(0, first), last > first ? text.substr(first + 1, last - first - 1) : "", port);
}

}  // namespace

void TOSCPortManager::ReadSettings() {
    ZA::GP::ISettings& settings = GlobalSettings();
    const std::string identifier = ReadStoredText(kIdentifierKey);
    int32_t port = kNotStored;
    settings.ReadInt(kPortKey, kNotStored, port);
    const bool hasIdentity = !identifier.empty() && port != kNotStored;
    SetLocalIdentifier(hasIdentity ? identifier : "");
    if (hasIdentity) mLocalPort = port;

    float offset = kNotStored;
    settings.ReadFloat(kTimeOffsetKey, kNotStored, offset);
    if (offset >= 0) SetTimeOffset(offset);

    for (size_t i = 0; i < mStoredTargets.size(); ++i)
        SetStoredTarget(mTargets, mStoredTargets[i] = ReadStoredText(TargetKey(i)));
    if (const std::string master = ReadStoredText(kTimeMasterKey); !master.empty())
        SetTimeMaster(mTargets.Find(master));
    int32_t state = NetSyncOff;
    settings.ReadInt(kSyncStateKey, NetSyncOff, state);
    SetNetSyncState(state >= NetSyncOff && state <= NetSyncClockSlave ? static_cast<NetSyncState>(state) : NetSyncOff);
}

void TOSCPortManager::WriteSettings() const {
    ZA::GP::ISettings& settings = GlobalSettings();
    settings.WriteString(kIdentifierKey, GetLocalIdentifier());
    settings.WriteInt(kPortKey, mLocalPort);
    settings.WriteInt(kSyncStateKey, mNetSyncState);
    settings.WriteFloat(kTimeOffsetKey, static_cast<float>(mTimeOffset));
    if (mNetSyncState == NetSyncTimeSlave && GetTimeMaster())
        settings.WriteString(kTimeMasterKey, GetTimeMaster()->GetIdentifier());

    std::vector<std::string> stored;
    for (const OscTarget* target : mTargets.CollectActive()) {
        const std::string start = target->GetIdentifier() + "|";
        const OscNetAddress address = target->GetAddress();
        // A host that wasn't found this time keeps its text. Who only has a name, from a document, needs no place.
        const auto old =
            std::ranges::find_if(mStoredTargets, [&](const std::string& text) { return text.starts_with(start); });
        if (address.IsUsable())
            stored.push_back(start + address.ToText() + "|" + std::to_string(address.port));
        else if (old != mStoredTargets.end())
            stored.push_back(*old);
    }
    for (size_t i = 0; i < mStoredTargets.size(); ++i) {
        if (i < stored.size())
            settings.WriteString(TargetKey(i).c_str(), stored[i]);
        else if (!mStoredTargets[i].empty())
            settings.DeleteValue(TargetKey(i).c_str());
    }
}
