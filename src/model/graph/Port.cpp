/*
 * Does what inputs and outputs share: it tells whether a port is mono or adaptive, and passes
 * changes of text, mute and voice mode on to the terminal that stands for the port. For a macro or
 * instrument that is the inner terminal, for a terminal module the module itself.
 */
#include "model/graph/Port.h"

#include "model/catalogue/ModuleDefinition.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"

Port::Port(TSModul* module) : mpModule(module) {
    if (!module->mIsThrough) mpFeedingList = new PointerArray<FeedingWireConnection>;
}

// The list is the port's own, the connections in it are not.
Port::~Port() { delete mpFeedingList; }

bool Port::IsMono() const {
    // One of three is enough: the module is forced to mono, bit 0 of the kind is clear, or the
    // instrument has a single voice. The answer can thus change while mKind stays the same.
    return mpModule->IsForcedMono() || !(mKind & 1) || (mpModule->mpInstr && mpModule->mpInstr->GetVoices() == 1);
}

bool Port::IsAdaptive() const {
    const PDefinition* definition = FindDefinition();
    return definition && definition->IsAdaptive();
}

TSModul* Port::GetLeader() const {
    if (mpModule->IsStructureHolder()) return mpInnerTerminal;
    const PDefinition* definition = mpModule->HasAdaptivePorts() ? FindDefinition() : nullptr;
    return definition && definition->IsModuleLed() ? mpModule : nullptr;
}

// Without a leader this and IsInAudioMode are both false, so neither is the other's opposite.
bool Port::IsInEventMode() const { return GetLeader() && GetLeader()->mAdaptState == TSModul::kEvent; }
bool Port::IsInAudioMode() const { return GetLeader() && GetLeader()->mAdaptState == TSModul::kAudio; }

void Port::SetLabel(const TStr& text) {
    if (mLabel.Text() == text.Text()) return;
    mLabel = text;
    mpModule->RefreshStructView(kRefreshAll);
    if (!mpInnerTerminal) return;
    mpInnerTerminal->mName = text;
    mpInnerTerminal->RefreshStructView(kRefreshAll);
}

void Port::SetInfo(const TStr& text) {
    mInfo = text;
    if (mpInnerTerminal) mpInnerTerminal->mInfo = text;
}

static bool IsTerminal(const TSModul& module) {
    return module.mType == ModuleType::kIn || module.mType == ModuleType::kOut;
}

TSModul* Port::GetTerminal() const {
    const int32_t type = mpModule->mType;
    const bool isItself = IsTerminal(*mpModule) || type == ModuleType::kSend || type == ModuleType::kReceive;
    return isItself ? mpModule : mpInnerTerminal;
}

void Port::Mute() {
    if (mFlags & kMuted) return;
    mFlags |= kMuted;
    mpModule->RefreshStructView(kRefreshAll);
    if (TSModul* terminal = GetTerminal()) terminal->MuteTree();
    RebindWires();
}

void Port::Unmute() {
    if (!(mFlags & kMuted)) return;
    mFlags &= ~kMuted;
    mpModule->RefreshStructView(kRefreshAll);
    if (TSModul* terminal = GetTerminal()) terminal->UnmuteTree();
}

void Port::MakeMono() {
    if (!IsTerminal(*mpModule) && !mpModule->IsStructureHolder()) return;
    // Only bit 0 goes: an event port of kind 3 becomes 2 and still carries events.
    mKind &= ~1;
    if (TSModul* terminal = GetTerminal()) terminal->SetMono();
}

void Port::MakePoly() {
    // A terminal is judged by the module around it, other modules by themselves. Unless that is a
    // macro, the port stays as it is.
    const TSModul* holder = IsTerminal(*mpModule) ? mpModule->mpParent : mpModule;
    if (!holder || !holder->IsMacro()) return;
    mKind |= 1;
    if (TSModul* terminal = GetTerminal()) terminal->ClearMonoTree();
}
