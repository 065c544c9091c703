// Mute, solo and mono, which reach through whole trees, and what follows from the number of voices.

#include <algorithm>
#include "engine/AudioEngine.h"
#include "model/DocumentHost.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ICtrlData.h"
#include "model/snapshots/ISnapArray.h"

// ---- Mute

// The module's own ports, and the port of the structure around it that a terminal continues.
static void ForEachPort(const TSModul& module, void (Port::*operation)()) {
    for (int32_t i = 0; i < module.mNumInPorts; ++i) (module.mppInPort[i]->*operation)();
    for (int32_t i = 0; i < module.mNumOutPorts; ++i) (module.mppOutPort[i]->*operation)();
    if (module.mpTerminalInPort) (module.mpTerminalInPort->*operation)();
    if (module.mpTerminalOutPort) (module.mpTerminalOutPort->*operation)();
}

// Modules of other types only carry the muted bit; silence comes from the ports at the edges of
// structures and from Send and Receive. An Audio In has no port muted here: its 16 hardware
// channels are marked as unused instead.
static void MutePorts(const TSModul& module, bool on) {
    switch (module.mType) {
        case ModuleType::kIn:
        case ModuleType::kOut:
        case ModuleType::kSend:
        case ModuleType::kReceive: return ForEachPort(module, on ? &Port::Mute : &Port::Unmute);
        case ModuleType::kAudioIn:
            for (int32_t i = 0; i < 16; ++i) module.mpEnsemble->mApp->SetInputChannelUsed(i, !on);
    }
}

void TSModul::SetMute(bool on) {
    if (on)
        MuteTree();
    else
        UnmuteTree();
    if (mType == ModuleType::kInstrument) RefreshPanelViews(kRefreshSelection);
}

void TSModul::MuteTree() {
    // A module that is muted already ends the descent, which relies on everything beneath it being
    // muted too.
    if (mStateBits & kMuted) return;
    mStateBits |= kMuted;
    MutePorts(*this, true);
    RelinkPorts();
    RefreshStructView(kRefreshAllAndLayout);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->MuteTree();
}

void TSModul::UnmuteTree() {
    // Clears the whole tree, so a child that was muted by itself before its parent comes back
    // along with the parent.
    if (!(mStateBits & kMuted)) return;
    mStateBits &= ~kMuted;
    MutePorts(*this, false);
    RefreshStructView(kRefreshAllAndLayout);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->UnmuteTree();
}

// ---- Solo: one instrument's first two outputs go straight to the speakers

void TSModul::SetSolo(bool on) {
    if (on)
        SoloInstrument();
    else if (mpEnsemble->mRoot)
        mpEnsemble->mRoot->UnsoloTree();
    RefreshPanelViews(kRefreshSelection);
}

void TSModul::SoloInstrument() {
    if (mType != ModuleType::kInstrument || IsEnsembleRoot() || (mFlags & kSolo)) return;
    // Only one instrument can be solo, so the former one gives it up first. This must come before
    // the marks are set below, as it would wipe them again.
    mpEnsemble->mRoot->UnsoloTree();
    TSModul* audioOut = mpEnsemble->mAudioOutModule;
    if (!audioOut) return;
    mFlags |= kSolo;
    // The mark on the audio output is what ReachSoloSources tests, and it has to be set before the
    // channels are updated and the ports linked again.
    audioOut->mFlags |= kSolo;
    audioOut->UpdateAudioOutChannels();
    audioOut->RelinkPorts();
}

// Searches depth first, a module before its children. The type test matters because the audio
// output and the source modules carry the same mark without being the solo instrument.
TSModul* FindSoloInstrument(TSModul* module) {
    if (module->mType == ModuleType::kInstrument && module->mFlags & TSModul::kSolo) return module;
    for (int32_t i = 0; i < module->mNumChildren; ++i)
        if (TSModul* below = FindSoloInstrument(module->mppChild[i])) return below;
    return nullptr;
}

// The modules that play for the solo instrument have its mark.
static void UnmarkSoloSources(TSModul& module) {
    if (module.mType != ModuleType::kInstrument && module.mType != ModuleType::kAudioOut)
        module.mFlags &= ~TSModul::kSolo;
    for (int32_t i = 0; i < module.mNumChildren; ++i) UnmarkSoloSources(*module.mppChild[i]);
}

void TSModul::ReachSoloSources() {
    const TSModul* audioOut = mpEnsemble->mAudioOutModule;
    if (!audioOut || !(audioOut->mFlags & kSolo)) return;
    // Both slots are emptied and old marks removed before the search, so an output that has lost
    // its source does not keep a former one.
    std::fill_n(mpEnsemble->mSoloSource, 2, nullptr);
    UnmarkSoloSources(*this);
    const TSModul* instrument = FindSoloInstrument(this);
    for (int32_t i = 0; instrument && i < instrument->mNumChildren; ++i) {
        const TSModul* terminal = instrument->mppChild[i];
        // Only direct children count, and only the Out terminals with index 0 or 1, which are also
        // the slots in mSoloSource; a third output with index 2 is passed over.
        if (terminal->mType != ModuleType::kOut || terminal->mTerminalIndex > 1 || !terminal->mNumInPorts) continue;
        TOutPort* source = terminal->mppInPort[0]->FindFeedingOutput(nullptr, nullptr, false);
        mpEnsemble->mSoloSource[terminal->mTerminalIndex] = source;
        if (!source) continue;
        source->mpModule->mFlags |= kSolo;
        source->Reach();
    }
}

static void Unsolo(TSModul& module) {
    // UnsoloTree calls this for the whole tree, yet only marked modules do any work. The first of
    // them also resets the shared state: both source slots and the audio output. Later ones find
    // the output's mark gone and do not link it again.
    if (!(module.mFlags & TSModul::kSolo)) return;
    TEnsemble* ensemble = module.mpEnsemble;
    std::fill_n(ensemble->mSoloSource, 2, nullptr);
    if (TSModul* audioOut = ensemble->mAudioOutModule; audioOut && (audioOut->mFlags & TSModul::kSolo)) {
        audioOut->mFlags &= ~TSModul::kSolo;
        audioOut->UpdateAudioOutChannels();
        audioOut->RelinkPorts();
    }
    module.mFlags &= ~TSModul::kSolo;
    module.RefreshPanelViews(kRefreshSelection);
}

// If the solo instrument is this module or lies below it, solo ends for the ensemble. Otherwise
// solo stays on, and only the slots whose source belongs to this tree are cleared, so that none
// points into it any longer.
void TSModul::LeaveSolo() {
    if (FindSoloInstrument(this)) return SetSolo(false);
    const auto isInside = [this](const TOutPort* source) {
        // Climbs from the source's module through its parents; an empty slot starts with null and
        // counts as outside.
        for (const TSModul* module = source ? source->mpModule : nullptr; module; module = module->mpParent)
            if (module == this) return true;
        return false;
    };
    for (TOutPort*& source : mpEnsemble->mSoloSource) {
        if (!isInside(source)) continue;
        source = nullptr;  // the update that follows finds another
        if (TSModul* audioOut = mpEnsemble->mAudioOutModule) audioOut->RelinkPorts();  // none: the document is closed
    }
}

void TSModul::UnsoloTree() {
    Unsolo(*this);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->UnsoloTree();
}

// ---- Mono

// What goes into an instrument and out of it has one voice.
bool TSModul::HasMonoSwitch() const {
    const bool isTerminal = mType == ModuleType::kIn || mType == ModuleType::kOut;
    return mpDescriptor && mpDescriptor->mMonoRule == kMonoBySwitch &&
           !(isTerminal && mpParent && mpParent->mType == ModuleType::kInstrument);
}

void TSModul::SetMono() {
    // A voice spreader is not forced to mono, but the voice counts are applied all the same.
    if (mType != ModuleType::kVoiceSpreader) ForceMonoTree();
    ApplyVoiceCount();
}

void TSModul::ClearMono() {
    ClearMonoTree();
    ApplyVoiceCount();
}

// Both callers change kForcedMono first, so the feeding flags and ports are refreshed with the new
// state already in place.
static void UpdatePortsForVoices(TSModul& module, void (Port::*operation)()) {
    module.RefreshInputFeedingFlags();
    module.RefreshOutputFeedingFlags();
    ForEachPort(module, operation);
    module.RefreshStructView(kRefreshAllAndLayout);
}

void TSModul::ForceMonoTree() {
    // Tests the rule itself, not HasMonoSwitch, so an In or Out terminal directly inside an
    // instrument can be forced to mono here, while ClearMonoTree leaves it as it is. A module
    // without the switch ends the descent, whatever lies below it.
    if ((mFlags & kForcedMono) || !mpDescriptor || mpDescriptor->mMonoRule != kMonoBySwitch) return;
    mFlags |= kForcedMono;
    UpdatePortsForVoices(*this, &Port::MakeMono);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->ForceMonoTree();
}

void TSModul::ClearMonoTree() {
    if (!(mFlags & kForcedMono) || !HasMonoSwitch()) return;
    mFlags &= ~kForcedMono;
    UpdatePortsForVoices(*this, &Port::MakePoly);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->ClearMonoTree();
}

void TSModul::SetVoiceMode(int32_t kind) {
    // Bit 0 stands for poly and bit 1 for event: 0 is mono, 1 is poly, 2 is mono event and 3 is
    // poly event. Only the flags change; ports and children are not updated.
    const bool mono = !(kind & 1), event = kind & 2;
    mFlags = static_cast<uint8_t>((mFlags & ~(kForcedMono | kEventKind)) | (mono ? kForcedMono : 0) |
                                  (event ? kEventKind : 0));
}

// ---- The instrument's number of voices changed

void TSModul::ApplyVoiceCount() {
    if (mType == ModuleType::kSnapValue && mpParamX && mpParamX->snapStorage) {
        // What no undo would bring back is kept: a voice that an overload has taken may return.
        const int32_t entries = mpParamX->snapStorage->entryCount, voices = NumVoices();
        // Entries grow at once but shrink only while a command runs. With 8 entries, 12 voices
        // always enlarge the storage, whereas 4 voices leave all 8 in place outside a command.
        if (voices > entries || mpEnsemble->mCommandManager->IsRunning()) SetSnapEntryCount(mpParamX, voices);
    }
    if (mpCtrlData) mpCtrlData->OnVoiceCountChanged(mpInstr->GetVoices());
    // Nested instruments are left out, since the count passed on is that of the instrument around
    // them; ApplyVoiceCountsRecursive gets to each of them through its own mpInstr.
    for (int32_t i = 0; i < mNumChildren; ++i)
        if (mppChild[i]->mType != ModuleType::kInstrument) mppChild[i]->ApplyVoiceCount();
}

void TSModul::ApplyVoiceCountsRecursive() {
    // An outer instrument has its turn before those nested in it; other modules are merely passed
    // through on the way down.
    if (mType == ModuleType::kInstrument) mpInstr->ApplyLoadedVoiceCounts();
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->ApplyVoiceCountsRecursive();
}

void TSModul::SetAutoVoiceReduction(bool on) { mFlags = on ? mFlags | kVoiceReduction : mFlags & ~kVoiceReduction; }
