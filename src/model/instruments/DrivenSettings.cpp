#include "model/instruments/DrivenSettings.h"

#include <algorithm>

#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"

namespace {

// By the handler of the input that sets it.
struct Driven {
    int32_t handlerId;
    float (*get)(const TInstr&);
    void (*set)(TInstr&, float);
    bool isRoots = false;
};

int32_t Whole(float x) { return static_cast<int32_t>(x); }

constexpr Driven kDriven[] = {
    {HandlerId::kTune, [](const TInstr& i) { return i.mOwnTuning; },
     [](TInstr& i, float x) { i.SetTuning(x, false, kGuiContext); }},
    {HandlerId::kMasterTune, [](const TInstr& i) { return i.mOwnTuning; },
     [](TInstr& i, float x) { i.SetTuning(x, false, kGuiContext); }, true},
    {HandlerId::kMasterLevel, [](const TInstr& i) { return i.GetMasterLevel(); },
     [](TInstr& i, float x) { i.SetMasterLevel(x, kGuiContext); }, true},
    {HandlerId::kUnisonSpread, [](const TInstr& i) { return i.mUnisonSpread; },
     [](TInstr& i, float x) { i.SetUnisonSpread(x, kGuiContext); }},
    {HandlerId::kTranspose, [](const TInstr& i) { return static_cast<float>(i.mTranspose); },
     [](TInstr& i, float x) { i.SetTranspose(Whole(x), kGuiContext); }},
    {HandlerId::kUpperNote, [](const TInstr& i) { return static_cast<float>(i.mUpperNoteLimit); },
     [](TInstr& i, float x) { i.SetUpperNoteLimit(Whole(x), kGuiContext); }},
    {HandlerId::kLowerNote, [](const TInstr& i) { return static_cast<float>(i.mLowerNoteLimit); },
     [](TInstr& i, float x) { i.SetLowerNoteLimit(Whole(x), kGuiContext); }},
    {HandlerId::kReceiveChannel, [](const TInstr& i) { return static_cast<float>(i.mReceiveChannel + 1); },
     [](TInstr& i, float x) { i.SetReceiveChannel(Whole(x), kGuiContext); }},
    {HandlerId::kSendChannel, [](const TInstr& i) { return static_cast<float>(i.mSendChannel + 1); },
     [](TInstr& i, float x) { i.SetSendChannel(Whole(x), kGuiContext); }},
};

}  // namespace

void DrivenSettings::Keep(const TInPort& input) {
    const auto driven = std::ranges::find(kDriven, input.mHandlerId, &Driven::handlerId);
    if (driven == std::end(kDriven) || !input.IsEvent()) return;
    const TSModul& module = *input.mpModule;
    TInstr* instrument = module.mpInstr ? module.mpInstr : module.mpParent->mpInstr;
    if (driven->isRoots) instrument = module.mpEnsemble->mRoot->mpInstr;
    mKept.push_back({instrument, driven->handlerId, driven->get(*instrument)});
}

void DrivenSettings::Keep(const TSModul& module) {
    for (int32_t i = 0; i < module.mNumInPorts; ++i) Keep(*module.mppInPort[i]);
    for (int32_t i = 0; i < module.mNumChildren; ++i) Keep(*module.mppChild[i]);
    if (module.mType == ModuleType::kInstrument)  // it has its settings with it
        std::erase_if(mKept, [&](const Kept& kept) { return kept.instrument == module.mpInstr; });
}

void DrivenSettings::GiveBack() const {
    for (const auto& [instrument, handlerId, value] : mKept) {
        const Driven& driven = *std::ranges::find(kDriven, handlerId, &Driven::handlerId);
        driven.set(*instrument, value);
        if (driven.isRoots) instrument->mNoMasterModule = 0;  // what the last Master module had set is gone already
    }
}
