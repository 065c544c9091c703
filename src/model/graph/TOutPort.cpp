/*
 * Ties an output port to its wires, its feeding connections, its catalogue row and the times at
 * which its voices last spoke. Set-up asks the module's definition first and its descriptor
 * second, and finds the row by the port's place in the module's output array, so a port outside
 * that array has none. The times start with one slot, and MakeTimes only adds more.
 */
#include "model/graph/TOutPort.h"

#include "engine/ModuleRuntimeRecord.h"
#include "engine/routines/Routines.h"
#include "model/catalogue/ModuleDefinition.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TInstr.h"

TOutPort::~TOutPort() {
    // Edits take the wires away first; a whole tree goes port by port.
    while (mNumWires) {
        // Fetched before Disconnect, which has to take the entry out and lower mNumWires; the loop
        // relies on that to end.
        Wire* wire = mppWire[mNumWires - 1];
        mppDest[mNumWires - 1]->Disconnect();
        delete wire;
    }
    if (!mpFeedingList) return;
    while (mpFeedingList->Count()) {
        FeedingWireConnection* connection = mpFeedingList->RemoveAt(mpFeedingList->Count() - 1);
        // A connection stands in the lists of both its ends, so the target must let go of it
        // before the delete or keep a dangling pointer.
        TInPort* target = connection->mpTarget;
        if (target->mpFeeding == connection) target->mpFeeding = nullptr;
        connection->UnregisterFromPath();
        target->mpFeedingList->Remove(connection);
        delete connection;
    }
}

std::atomic<int64_t>& TOutPort::SpokenAt(int32_t voice) {
    const bool isOne = !(mKind & 1) || !mpModule->mpMem || mpModule->mpMem->mNumVoices == 1;
    // A voice beyond the last slot gets the last one: with 4 slots, voice 6 uses slot 3.
    return mSpokenAt[isOne ? 0 : std::min<size_t>(voice, mSpokenAt.size() - 1)];
}

void TOutPort::RepeatInEdit(int32_t voice) {
    if (RoutinesOf(mpModule->mType).notesTime) return;
    // Indexed without a clamp, so the voice must be below the number of slots. The time only moves
    // forward: at 5, with sources at 9 and 7, it ends at 9.
    std::atomic<int64_t>& time = mSpokenAt[voice];
    for (int32_t i = 0; i < mpModule->mNumInPorts; ++i)
        if (TOutPort* const source = mpModule->mppInPort[i]->GetFeedingOutput())
            time = std::max(time.load(), source->SpokenAt(voice).load());
}

void TOutPort::MakeTimes(int32_t voices) {
    if (voices <= std::ssize(mSpokenAt)) return;
    // Atomics can't be copied or moved, so the whole vector is swapped. It is allocated before the
    // lock and, declared first, outlives it, so the old slots are freed after the release.
    std::vector<std::atomic<int64_t>> times(voices);
    const EnsembleLock lock(*mpModule->mpEnsemble, kGuiContext);  // the sound goes on meanwhile
    for (size_t i = 0; i < times.size(); ++i) times[i] = mSpokenAt[i < mSpokenAt.size() ? i : 0].load();
    mSpokenAt.swap(times);
}

int32_t TOutPort::GetIndex() const {
    for (int32_t i = 0; i < mpModule->mNumOutPorts; ++i)
        if (mpModule->mppOutPort[i] == this) return i;
    return -1;
}

const OPDefinition* TOutPort::GetDefinition() const {
    const int32_t index = mpModule->mpDefinition ? GetIndex() : -1;
    return index < 0 ? nullptr : &mpModule->mpDefinition->OutputDefinition(index);
}

const PDefinition* TOutPort::FindDefinition() const { return GetDefinition(); }

const OutputPortEntry* TOutPort::GetDescriptorEntry() const {
    if (const OPDefinition* definition = GetDefinition()) return definition->GetEntry();
    const ModuleDescriptor* descriptor = mpModule->mpDescriptor;
    const int32_t index = descriptor ? GetIndex() : -1;
    return index >= 0 && index < descriptor->mOutPorts.Count() ? &descriptor->mOutPorts[index] : nullptr;
}

const OutputPortEntry& TOutPort::GetTraits() const {
    static constexpr OutputPortEntry kPlain;
    const OutputPortEntry* entry = GetDescriptorEntry();
    return entry ? *entry : kPlain;
}

void TOutPort::InitFromDescriptor(const OutputPortEntry& entry) {
    if (!SetDefaultLabel()) mLabel = entry.mLabel;
    mInfo = entry.mHelp;
    mKind = entry.mKind;
    mSlot = entry.mId;
}

void TOutPort::ReapplyDescriptor(const OutputPortEntry& entry) {
    if (entry.mRenamable ? mFlags & kDefaultLabel : !SetDefaultLabel()) mLabel = entry.mLabel;
    if ((mFlags & kDefaultInfo) || !entry.mInfoEditable) mInfo = entry.mHelp;
    mSlot = entry.mId;
    if (!mpModule->HasAdaptivePorts()) mKind = entry.mKind;  // else the adapted kind stays
}

bool TOutPort::SetDefaultLabel() {
    const int32_t type = mpModule->mType, index = GetIndex();
    if (type != ModuleType::kDistributor && type != ModuleType::kRouter1M && type != ModuleType::kCrossfade)
        return false;
    if (index < 0) return false;
    // From 11 outputs on, index 3 becomes " 3", as wide as "10".
    mLabel.Format(mpModule->mNumOutPorts <= 10 ? "%d" : "%2d", index);
    return true;
}

bool TOutPort::FeedsEventOnlyInput() const {
    for (int32_t i = 0; i < mNumWires; ++i)
        if (mppDest[i]->IsInEventMode() || (mppDest[i]->IsEvent() && !mppDest[i]->IsAdaptive())) return true;
    return false;
}

void TOutPort::SetInactive(bool on) {
    // The bit is made 0 or 1 to compare with a bool. Past this line the state differs, so the
    // toggle is right.
    if (on == !!(mFlags & kInactive)) return;
    mFlags ^= kInactive;
    if (on) UpdateWires();
}
