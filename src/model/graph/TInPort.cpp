/*
 * Handles a module's input ports: their teardown, the lookup of their descriptor entry, and the
 * label, info and kind taken from it. Much of this depends on the port's index, so the port has to
 * be in its module's list before its entry or a numbered label can be found.
 */
#include "model/graph/TInPort.h"

#include "model/catalogue/ModuleDefinition.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"

TInPort::~TInPort() {
    mpModule->mpEnsemble->ForgetPort(this);
    // The pointer is kept in a local so that the wire can still be deleted if Disconnect clears
    // the member.
    if (Wire* wire = mpWire) {
        Disconnect();
        delete wire;
    }
    if (mpFeedingList) {
        while (mpFeedingList->Count()) {
            FeedingWireConnection* connection = mpFeedingList->RemoveAt(mpFeedingList->Count() - 1);
            // The path and the source port also refer to the connection, so it has to leave both
            // before it is deleted.
            connection->UnregisterFromPath();
            connection->mpSource->mpFeedingList->Remove(connection);
            delete connection;
        }
    }
    delete mpEventQueue;
}

int32_t TInPort::GetIndex() const {
    for (int32_t i = 0; i < mpModule->mNumInPorts; ++i)
        if (mpModule->mppInPort[i] == this) return i;
    return -1;
}

const IPDefinition* TInPort::GetDefinition() const {
    const int32_t index = mpModule->mpDefinition ? GetIndex() : -1;
    return index < 0 ? nullptr : &mpModule->mpDefinition->InputDefinition(index);
}

const PDefinition* TInPort::FindDefinition() const { return GetDefinition(); }

const InputPortEntry* TInPort::GetDescriptorEntry() const {
    // A definition takes precedence over the descriptor. An index past the descriptor's list gives
    // null.
    if (const IPDefinition* definition = GetDefinition()) return definition->GetEntry();
    const ModuleDescriptor* descriptor = mpModule->mpDescriptor;
    const int32_t index = descriptor ? GetIndex() : -1;
    return index >= 0 && index < descriptor->mInPorts.Count() ? &descriptor->mInPorts[index] : nullptr;
}

const InputPortEntry& TInPort::GetTraits() const {
    static constexpr InputPortEntry kPlain;
    const InputPortEntry* entry = GetDescriptorEntry();
    return entry ? *entry : kPlain;
}

void TInPort::InitFromDescriptor(const InputPortEntry& entry) {
    if (!SetDefaultLabel()) mLabel = entry.mLabel;
    mInfo = entry.mHelp;
    SetKind(entry.mKind);
    SetHandlerId(entry.mId);
}

void TInPort::ReapplyDescriptor(const InputPortEntry& entry) {
    // A renamable label is replaced only while it is still the default. Otherwise a numbered label
    // is tried first, and the entry's label is used if there is none.
    if (entry.mRenamable ? mFlags & kDefaultLabel : !SetDefaultLabel()) mLabel = entry.mLabel;
    if ((mFlags & kDefaultInfo) || !entry.mInfoEditable) mInfo = entry.mHelp;
    const bool staysMono = mpModule->HasAdaptivePorts() && !(mKind & 1);  // its module was made so
    // Bit 0 stays clear where it was clear before: an entry kind of 3 becomes 2.
    SetKind(staysMono ? entry.mKind & ~1 : entry.mKind);
    SetHandlerId(entry.mId);
}

void TInPort::SetKind(int32_t kind) {
    mKind = kind & 3;
    // The queue is made once, at the first event kind, and kept if the kind changes later. Without
    // an instrument it starts with one voice.
    if (!IsEvent() || mpEventQueue) return;
    mpEventQueue = new EventQueue;
    mpEventQueue->Resize(mpModule->mpInstr ? mpModule->mpInstr->GetVoices() : 1);
}

bool TInPort::SetDefaultLabel() {
    const int32_t index = GetIndex(), count = mpModule->mNumInPorts;
    switch (mpModule->mType) {
        case ModuleType::kSelector:
        case ModuleType::kRouterM1:
            if (index < 1) return false;
            // Index 0 keeps the entry's label. With 12 ports, index 10 reads " 9" and index 11
            // reads "10", so the width stays equal.
            mLabel.Format(count <= 11 ? "%d" : "%2d", index - 1);
            return true;
        case ModuleType::kCrossfade:
            if (index < 1) return false;
            // Inputs go in pairs: indexes 1, 2 and 3 read "0 0", "0 1" and "1 0".
            mLabel.Format(count <= 21 ? "%d %s" : "%2d %s", (index - 1) / 2, index % 2 ? "0" : "1");
            return true;
        case ModuleType::kRelay:
        case ModuleType::kRouter12:
            if (index != 1 && index != 2) return false;
            mLabel = index == 1 ? "1" : "0";
            return true;
        default: return false;
    }
}

void TInPort::EnsureQueueSize(int32_t voices) {
    // The queue only grows here; fewer voices leave it as it is.
    if (mpEventQueue && static_cast<int32_t>(mpEventQueue->entries.size()) < voices) mpEventQueue->Resize(voices);
}

void TInPort::SetInactive(bool on) {
    // The early return makes the toggle below correct and avoids relinking without a change.
    if (on == !!(mFlags & kInactive)) return;
    mFlags ^= kInactive;
    RelinkOrMark();
}
