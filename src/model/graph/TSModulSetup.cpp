// How a module gets its ports, texts and first settings, and how adaptive ports turn to audio or events.

#include <algorithm>

#include "model/DocumentHost.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/TypeData.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"
#include "model/records/PanelStyles.h"
#include "model/records/ReceiveTerminalCtrlData.h"
#include "model/snapshots/ISnapArray.h"

// ---- New modules

namespace {

// Gives a module its name, flags, ports and ranges from a descriptor, and decides whether its
// adaptive ports carry audio or events. New modules go through SetupFromDescriptor, read ones
// through CompleteFromDescriptor, which keeps what was read where the descriptor allows it; both
// create the type's data once the ports are done. ResolveAdaptivePortsTree clears mAdaptState in
// the whole tree, spreads demands and supplies along the wires by changing that field, and then
// lets AdaptModulePorts change the ports.
TStr FormatConstant(float value) {
    TStr text;
    text.FormatValue(value, 4);
    return text;
}

}  // namespace

void TSModul::SetupFromDescriptor(const ModuleDescriptor& descriptor) {
    mName = mType == ModuleType::kConstant && mpParamX ? FormatConstant(mpParamX->rangeMax) : TStr(descriptor.mName);
    // The flag is cleared first, so a new module has it just when the descriptor says kMonoOnly.
    mFlags = (mFlags & ~kForcedMono) | (descriptor.mMonoRule == kMonoOnly ? kForcedMono : 0);
    mInfo = descriptor.mInfo;

    if (mType == ModuleType::kInstrument)
        mpInstr = new TInstr(this);
    else if (HasSnapshotValue())
        mSnapId = mpInstr->NextSnapId(true);

    // Ports beyond the capacity are dropped: 6 entries with a capacity of 4 make 4 ports.
    mNumInPorts = std::min(descriptor.mInPorts.Count(), mInCapacity);
    mNumOutPorts = std::min(descriptor.mOutPorts.Count(), mOutCapacity);
    for (int32_t i = 0; i < mNumInPorts; ++i) mppInPort[i] = new TInPort(this);
    for (int32_t i = 0; i < mNumOutPorts; ++i) mppOutPort[i] = new TOutPort(this);
    for (int32_t i = 0; i < mNumInPorts; ++i) mppInPort[i]->InitFromDescriptor(descriptor.mInPorts[i]);
    for (int32_t i = 0; i < mNumOutPorts; ++i) mppOutPort[i]->InitFromDescriptor(descriptor.mOutPorts[i]);

    if (mpParamX) {
        mpParamX->rangeMin = descriptor.mRangeMin.value_or(mpParamX->rangeMin);
        mpParamX->rangeMax = descriptor.mRangeMax.value_or(mpParamX->rangeMax);
    }
    if (mType == ModuleType::kLadder || mType == ModuleType::kLadderFM)
        mOptionBits = (mOptionBits & ~7) | kOptionFlag;  // the ladder filters
    if (mpDefinition) mpDefinition->ApplyDefaultOptions(this);
    UpdateAllInPortTypes();
    UpdateAllOutPortTypes();
    if (mType == ModuleType::kSwitch) FollowChoice();
    CreateTypeData(descriptor);
}

// ---- Modules that were read

template <class Port>
static void Reapply(Port& port) {
    if (const auto* entry = port.GetDescriptorEntry()) port.ReapplyDescriptor(*entry);
}

// A terminal's go with the port of the structure around it.
template <class Port, class Entries, class HolderPort>
static void CompletePorts(TSModul& module, Port** ports, int32_t& count, int32_t capacity, const Entries& entries,
                          HolderPort* holderPort) {
    // Only missing ports are added. With 2 ports read, 4 entries and a capacity of 3, one port is
    // made in slot 2 and the count ends at 3. Ports beyond the entries are kept.
    while (count < std::min(entries.Count(), capacity)) {
        Port* const port = ports[count++] = new Port(&module);
        port->InitFromDescriptor(entries[count - 1]);
    }
    // Holds for a terminal lying directly in an instrument, not for one in a deeper structure.
    // MakeMono follows Reapply, so the descriptor entry does not have the last word.
    const bool isMono = holderPort && module.mpParent && module.mpParent->mType == ModuleType::kInstrument;
    for (int32_t i = 0; i < count; ++i) {
        Reapply(*ports[i]);
        if (isMono) ports[i]->MakeMono();
    }
    if (!holderPort) return;
    Reapply(*holderPort);
    holderPort->mInfo = module.mInfo;
    if (isMono) holderPort->MakeMono();
}

void TSModul::CompleteFromDescriptor(const ModuleDescriptor& descriptor) {
    // A read name survives only when it is not marked as default and the descriptor lets labels be
    // edited.
    if ((mStateBits & kDefaultName) || !descriptor.mLabelEditable)
        mName =
            mType == ModuleType::kConstant && mpParamX ? FormatConstant(mpParamX->rangeMin) : TStr(descriptor.mName);
    // This must come before CompletePorts, which copies mInfo to the holder's port. A text module
    // keeps its mInfo whatever the bits say.
    if (((mStateBits & kDefaultInfo) || !descriptor.mInfoEditable) && mType != ModuleType::kText)
        mInfo = descriptor.mInfo;
    // With kMonoBySwitch the flag stays as it was read, where SetupFromDescriptor would clear it.
    if (descriptor.mMonoRule != kMonoBySwitch)
        mFlags = (mFlags & ~kForcedMono) | (descriptor.mMonoRule == kMonoOnly ? kForcedMono : 0);

    if (!IsStructureHolder()) {
        const bool isListed = !IsCoreCell();  // their ports come from the core structure
        // Directions cross at a terminal: its inputs go with the holder's output port, its outputs
        // with the holder's input port.
        if (isListed) CompletePorts(*this, mppInPort, mNumInPorts, mInCapacity, descriptor.mInPorts, mpTerminalOutPort);
        UpdateAllInPortTypes();
        if (isListed)
            CompletePorts(*this, mppOutPort, mNumOutPorts, mOutCapacity, descriptor.mOutPorts, mpTerminalInPort);
        UpdateAllOutPortTypes();
    }

    FollowChoice();
    CreateTypeData(descriptor);
    RegisterWithInstrument();
}

void TSModul::CreateTypeData(const ModuleDescriptor& descriptor) {
    // Just mode 0 is replaced, so a button whose mode was set before keeps it.
    if (descriptor.mPanelViewKind == kButtonView && mMode == 0) mMode = kToggleMode;
    if (mType == ModuleType::kMaster) mAlwaysActive = true;
    if (mType == ModuleType::kAudioIn) {
        if (mStateBits & kMuted)
            for (int32_t i = 0; i < 16; ++i) mpEnsemble->mApp->SetInputChannelUsed(i, false);
        UpdateAudioInChannels();
    }
    if (mType == ModuleType::kAudioOut) UpdateAudioOutChannels();
    if (mType == ModuleType::kRampOsc) SetupRampOscTable();
    ::CreateTypeData(*this);
    if (IsCoreCell() && mpCtrlData)
        for (int32_t panel = 1; panel <= 2; ++panel) mpCtrlData->GetViewData(panel)->SetStyle(FrameStyle::kNoFrame);
    for (TSrcVar* parameter : {mpParamX, mpParamY})
        if (parameter && parameter->snapStorage) parameter->snapStorage->UpdateParamFlags();
}

// ---- Adaptive ports
//
// First events travel upstream from inputs that take nothing else, then audio travels downstream from outputs that
// give nothing else; where both reach a module, audio wins. In legacy mode each module decides by its outputs first.

static void DemandEvents(const TOutPort* output, bool legacy) {
    // An unwired input or a source without a leader ends the demand here. The kAudio test is
    // needed because ResolveInputsAs itself would overwrite audio.
    TSModul* module = output ? output->GetLeader() : nullptr;
    if (module && module->mAdaptState != TSModul::kAudio) module->ResolveInputsAs(legacy);
}

static void SupplyAudioFrom(const TOutPort* output, bool legacy) {
    for (int32_t i = 0; output && i < output->mNumWires; ++i)
        if (TSModul* module = output->mppDest[i]->GetLeader()) module->ResolveOutputsAs(legacy);
}

void TSModul::ResolveInputsAs(bool legacy) {
    if (mAdaptState == kEvent) return;
    // The state is set before going on, so a feedback loop comes back to a module already marked
    // and stops there.
    mAdaptState = kEvent;
    if (mType == ModuleType::kIn) {
        if (mpTerminalInPort) DemandEvents(mpTerminalInPort->mpSource, legacy);
        return;
    }
    if (mType == ModuleType::kReceive) {
        TSModul* send = mpInstr->FindSendByName(mSendName);
        if (send && send->mAdaptState != kAudio) send->ResolveInputsAs(legacy);
        return;
    }
    for (int32_t i = 0; i < mNumInPorts; ++i)
        if (mppInPort[i]->GetLeader()) DemandEvents(mppInPort[i]->mpSource, legacy);
}

void TSModul::ResolveOutputsAs(bool legacy) {
    // Unlike a demand, which its callers hold back from audio modules, a supply overwrites the
    // other state: a module marked kEvent becomes kAudio when audio reaches it.
    if (mAdaptState == kAudio) return;
    mAdaptState = kAudio;
    if (mType == ModuleType::kOut) return SupplyAudioFrom(mpTerminalOutPort, legacy);
    if (mType == ModuleType::kSend) {
        for (TSModul* receive : mpInstr->mReceives) {
            const ReceiveTerminalCtrlData* entries = EntriesOf(receive);
            // In legacy mode the receive's own mSendName decides. Otherwise its entries must use
            // this send, and a receive already set to events is passed over, so here audio does
            // not win.
            const bool hears = legacy ? receive->mSendName == mName.Text()
                                      : receive->mAdaptState != kEvent && entries && entries->UsesSend(mName);
            if (hears) receive->ResolveOutputsAs(legacy);
        }
        return;
    }
    for (int32_t i = 0; i < mNumOutPorts; ++i)
        if (mppOutPort[i]->GetLeader()) SupplyAudioFrom(mppOutPort[i], legacy);
}

namespace {

template <class Operation>
void ForTree(TSModul* module, const Operation& operation) {
    operation(*module);
    for (int32_t i = 0; i < module->mNumChildren; ++i) ForTree(module->mppChild[i], operation);
}

// Whether what the output feeds takes nothing but events. Legacy mode only.
bool FeedsEventDemand(const TOutPort* output) { return output && output->FeedsEventOnlyInput(); }

bool FeedsEventDemand(TSModul& module) {
    if (module.mType == ModuleType::kOut) return FeedsEventDemand(module.mpTerminalOutPort);
    if (module.mType == ModuleType::kSend) {
        return std::ranges::any_of(module.mpInstr->mReceives, [&](const TSModul* receive) {
            return receive->mSendName == module.mName.Text() && FeedsEventDemand(receive->mppOutPort[0]);
        });
    }
    for (int32_t i = 0; i < module.mNumOutPorts; ++i)
        if (module.mppOutPort[i]->GetLeader() && FeedsEventDemand(module.mppOutPort[i])) return true;
    return false;
}

bool IsFedByAudio(const TInPort* input) {
    const TOutPort* source = input ? input->mpSource : nullptr;
    // An output switched to audio counts, and so does one that is neither event nor adaptive. An
    // unwired input counts as not fed.
    return source && (source->IsInAudioMode() || (!source->IsEvent() && !source->IsAdaptive()));
}

bool IsFedByAudio(TSModul& module) {
    if (module.mType == ModuleType::kIn) return IsFedByAudio(module.mpTerminalInPort);
    if (module.mType == ModuleType::kReceive) {
        const TSModul* send = module.mpInstr->FindSendByName(module.mSendName);
        return send && send->mNumInPorts && IsFedByAudio(send->mppInPort[0]);
    }
    for (int32_t i = 0; i < module.mNumInPorts; ++i)
        if (module.mppInPort[i]->GetLeader() && IsFedByAudio(module.mppInPort[i])) return true;
    return false;
}

void ResolveLegacy(TSModul* module) {
    if (module->mAdaptState == TSModul::kEvent || module->mAdaptState == TSModul::kAudio) return;
    if (module->HasAdaptivePorts()) {
        // kResolving marks a module still undecided. A demand turns it to kEvent, so the test for
        // audio is then skipped; if neither demand nor audio is found, it ends as kOpen.
        module->mAdaptState = TSModul::kResolving;
        if (FeedsEventDemand(*module)) module->ResolveInputsAs(true);
        if (module->mAdaptState == TSModul::kResolving && IsFedByAudio(*module)) module->ResolveOutputsAs(true);
        if (module->mAdaptState == TSModul::kResolving) module->mAdaptState = TSModul::kOpen;
    }
    for (int32_t i = 0; i < module->mNumChildren; ++i) ResolveLegacy(module->mppChild[i]);
}

}  // namespace

void TSModul::ResolveAdaptivePortsTree() {
    // Old decisions have to go first, since a leftover kEvent or kAudio would make the resolvers
    // return at once.
    ForTree(this, [](TSModul& m) { m.mAdaptState = kOpen; });
    if (mpEnsemble->mLegacyModeOff) {
        // Demands start at fixed event inputs of modules without adaptive ports. Supplies come in
        // a second pass so that they can overwrite them: an adaptive module between a fixed audio
        // output and a fixed event input is first kEvent, then kAudio.
        ForTree(this, [](TSModul& m) {
            if (m.HasAdaptivePorts() || m.IsStructureHolder()) return;
            for (int32_t i = 0; i < m.mNumInPorts; ++i) {
                const TInPort& input = *m.mppInPort[i];
                if (input.IsEvent() && input.mpSource && !input.IsAdaptive()) DemandEvents(input.mpSource, false);
            }
        });
        ForTree(this, [](TSModul& m) {
            if (m.HasAdaptivePorts() || m.IsStructureHolder()) return;
            for (int32_t i = 0; i < m.mNumOutPorts; ++i)
                if (!m.mppOutPort[i]->IsEvent()) SupplyAudioFrom(m.mppOutPort[i], false);
        });
    } else {
        ResolveLegacy(this);
    }
    ForTree(this, [](TSModul& m) { m.AdaptModulePorts(); });
}

void TSModul::AdaptModulePorts() {
    bool changed = HasAdaptivePorts() && mpDefinition->AdaptPorts(this, mAdaptState == kAudio);
    if (mpDefinition && !IsStructureHolder()) {  // the ports of a holder follow its terminals
        for (int32_t i = 0; i < mNumInPorts; ++i) {
            const TInPort* input = mppInPort[i];
            // An adaptive input without a leader follows its own source. The |= still calls
            // AdaptInput when changed is already true, so later inputs are not skipped.
            if (input->IsAdaptive() && !input->GetLeader())
                changed |= mpDefinition->AdaptInput(this, IsFedByAudio(input), i);
        }
    }
    if (!changed) return RefreshStructView(kRefreshSelection);
    UpdateAllInPortTypes();
    UpdateAllOutPortTypes();
    RefreshStructView(kRefreshAllAndLayout);
    // A terminal's change also shows on the structure around it, so the parent's view is laid out
    // anew.
    if ((mType == ModuleType::kIn || mType == ModuleType::kOut) && mpParent)
        mpParent->RefreshStructView(kRefreshAllAndLayout);
}
