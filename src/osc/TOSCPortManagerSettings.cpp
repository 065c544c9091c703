// What is kept from one run to the next.

#include <charconv>

#include "gp/Settings.h"
#include "osc/TOSCPortManager.h"

namespace {

constexpr char kIdentifierKey[] = "OscLocalIdent", kPortKey[] = "OscLocalPort", kTimeOffsetKey[] = "OscTimeOffset",
               kTimeMasterKey[] = "OscTimeMasterIdent", kSyncStateKey[] = "OscNetSyncState";
// Works as a mark because neither a port nor a time offset is negative.
constexpr int32_t kNotStored = -1;

// Its value is "identifier|host|port".
std::string TargetKey(size_t index) { return "OscTarget" + std::to_string(index + 1); }

std::string ReadStoredText(const std::string& key) {
    std::string text;
    GlobalSettings().ReadString(key.c_str(), "", text);
    return text;
}

void SetStoredTarget(OscTargetTable& targets, const std::string& text) {
    // In "synth|studio|9000" the bars are at 5 and 12, so the host is the 6 characters from 6 on.
    // With a single bar both positions are equal and the host stays empty.
    const size_t first = text.find('|'), last = text.rfind('|');
    if (first == text.npos) return;
    int32_t port = 0;
    // Doesn't throw: without digits, or with a number too large, the port stays 0.
    std::from_chars(text.data() + last + 1, text.data() + text.size(), port);
    targets.SetHost(text.substr(0, first), last > first ? text.substr(first + 1, last - first - 1) : "", port);
}

}  // namespace

void TOSCPortManager::ReadSettings() {
    ZA::GP::ISettings& settings = GlobalSettings();
    const std::string identifier = ReadStoredText(kIdentifierKey);
    int32_t port = kNotStored;
    settings.ReadInt(kPortKey, kNotStored, port);
    // Identifier and port count only as a pair. If either is missing, the port keeps its default
    // and the identifier is made anew.
    const bool hasIdentity = !identifier.empty() && port != kNotStored;
    SetLocalIdentifier(hasIdentity ? identifier : "");
    if (hasIdentity) mLocalPort = port;

    float offset = kNotStored;
    settings.ReadFloat(kTimeOffsetKey, kNotStored, offset);
    if (offset >= 0) SetTimeOffset(offset);

    for (size_t i = 0; i < mStoredTargets.size(); ++i)
        SetStoredTarget(mTargets, mStoredTargets[i] = ReadStoredText(TargetKey(i)));
    // Comes after the targets, as the master is looked up among them, and before SetNetSyncState,
    // which starts a slave with the master set by then.
    if (const std::string master = ReadStoredText(kTimeMasterKey); !master.empty())
        SetTimeMaster(mTargets.Find(master));
    int32_t state = NetSyncOff;
    settings.ReadInt(kSyncStateKey, NetSyncOff, state);
    // A stored number outside the enum turns sync off.
    SetNetSyncState(state >= NetSyncOff && state <= NetSyncClockSlave ? static_cast<NetSyncState>(state) : NetSyncOff);
}

void TOSCPortManager::WriteSettings() const {
    ZA::GP::ISettings& settings = GlobalSettings();
    settings.WriteString(kIdentifierKey, GetLocalIdentifier());
    settings.WriteInt(kPortKey, mLocalPort);
    settings.WriteInt(kSyncStateKey, mNetSyncState);
    settings.WriteFloat(kTimeOffsetKey, static_cast<float>(mTimeOffset));
    // In other states, or while the master is inactive, the key keeps its earlier value.
    if (mNetSyncState == NetSyncTimeSlave && GetTimeMaster())
        settings.WriteString(kTimeMasterKey, GetTimeMaster()->GetIdentifier());

    // Who only has a name, from a document, needs no place.
    std::vector<std::string> own;
    for (const OscTarget* target : mTargets.CollectActive()) {
        const OscPlace place = target->GetPlace();
        if (place.IsKnown())
            own.push_back(target->GetIdentifier() + "|" + place.host + "|" + std::to_string(place.port));
    }
    // Another program may have stored and deleted some meanwhile, so only what has changed here changes there.
    auto stored = mStoredTargets;
    for (size_t i = 0; i < stored.size(); ++i) stored[i] = ReadStoredText(TargetKey(i));
    // What was read at the start and is no longer here is blanked, which frees its slot. A target
    // with a new host or port has a new text, so its old one goes here and the new one is added
    // below.
    for (const std::string& text : mStoredTargets)
        if (!std::ranges::count(own, text)) std::ranges::replace(stored, text, std::string());
    for (const std::string& text : own) {
        // A text that was read at the start but has gone from the store was deleted elsewhere, and
        // is not brought back. Say A and B were read, B and C are here now, and the store holds A,
        // B, D: it becomes C, B, D.
        if (std::ranges::count(mStoredTargets, text) || std::ranges::count(stored, text)) continue;
        // With all slots taken, the new target is not stored.
        if (const auto free = std::ranges::find(stored, ""); free != stored.end()) *free = text;
    }
    for (size_t i = 0; i < stored.size(); ++i) {
        const std::string key = TargetKey(i);
        stored[i].empty() ? settings.DeleteValue(key.c_str()) : settings.WriteString(key.c_str(), stored[i]);
    }
}
