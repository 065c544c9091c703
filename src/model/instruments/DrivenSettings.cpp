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

constexpr Driven kDriven[DrivenSettings::kCount] = {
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

void DrivenSettings::Collect(const TSModul& module) {
    if (module.mType == ModuleType::kInstrument)
        for (size_t i = 0; i < kCount; ++i)
            mValues.push_back({module.mpInstr, static_cast<int32_t>(i), kDriven[i].get(*module.mpInstr)});
    const bool runs = !(module.mStateBits & (TSModul::kUnreached | TSModul::kMuted));
    for (int32_t i = 0; runs && i < module.mNumInPorts; ++i) {
        const TInPort& input = *module.mppInPort[i];
        const auto driven = std::ranges::find(kDriven, input.mHandlerId, &Driven::handlerId);
        if (driven == std::end(kDriven) || !input.IsEvent()) continue;
        mInputs.push_back({module.mId, static_cast<int32_t>(driven - kDriven),
                           driven->isRoots ? module.mpEnsemble->mRoot->mpInstr : module.mpInstr,
                           input.IsFed() ? kIsFed : kRuns});
    }
    for (int32_t i = 0; i < module.mNumChildren; ++i) Collect(*module.mppChild[i]);
}

DrivenSettings::DrivenSettings(const TSModul& root) {
    Collect(root);
    std::ranges::sort(mInputs, {}, &Input::GetKey);
}

DrivenSettings DrivenSettings::FindReplaced(const TSModul& root) const {
    DrivenSettings replaced;
    for (const Input& now : DrivenSettings(root).mInputs) {
        const auto before = std::ranges::lower_bound(mInputs, now.GetKey(), {}, &Input::GetKey);
        if (before != mInputs.end() && before->GetKey() == now.GetKey() && before->drive >= now.drive) continue;
        // An instrument that comes with the step has its settings with it.
        const auto value = std::ranges::find_if(mValues, [&](const Value& kept) {
            return kept.instrument == now.instrument && kept.setting == now.setting;
        });
        if (value != mValues.end()) replaced.mValues.push_back(*value);
    }
    return replaced;
}

void DrivenSettings::GiveBack() const {
    for (const auto& [instrument, setting, value] : mValues) {
        kDriven[setting].set(*instrument, value);
        if (kDriven[setting].isRoots) instrument->mNoMasterModule = 0;  // what the last Master had set is gone already
    }
}
