#include "model/instruments/DrivenSettings.h"

#include <algorithm>

#include "model/DocumentHost.h"
#include "model/RefreshFlags.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/MacroData.h"

namespace {

enum Holder : int8_t { kItsInstrument, kWithInnerOnes, kTheEnsemble, kItsStack };

// By the handler of the input that sets it. An instrument is known by its module.
struct Driven {
    int32_t handlerId;
    float (*get)(const TSModul&);
    void (*set)(const TSModul&, float);
    Holder holder = kItsInstrument;
};

int32_t Whole(float x) { return static_cast<int32_t>(x); }
constexpr int32_t kMostMacros = 1 << 20;  // a file may name any
StackedMacroData& StackOf(const TSModul& module) { return static_cast<StackedMacroData&>(*module.mpCtrlData); }

constexpr Driven kDriven[DrivenSettings::kCount] = {
    {HandlerId::kTune, [](const TSModul& m) { return m.mpInstr->mOwnTuning; },
     [](const TSModul& m, float x) { m.mpInstr->SetTuning(x, false, kGuiContext); }},
    {HandlerId::kMasterTune, [](const TSModul& m) { return m.mpInstr->mOwnTuning; },
     [](const TSModul& m, float x) { m.mpInstr->SetTuning(x, false, kGuiContext); }, kTheEnsemble},
    {HandlerId::kMasterLevel, [](const TSModul& m) { return m.mpInstr->GetMasterLevel(); },
     [](const TSModul& m, float x) { m.mpInstr->SetMasterLevel(x, kGuiContext); }, kTheEnsemble},
    {HandlerId::kUnisonSpread, [](const TSModul& m) { return m.mpInstr->mUnisonSpread; },
     [](const TSModul& m, float x) { m.mpInstr->SetUnisonSpread(x, kGuiContext); }},
    {HandlerId::kTranspose, [](const TSModul& m) { return static_cast<float>(m.mpInstr->mTranspose); },
     [](const TSModul& m, float x) { m.mpInstr->SetTranspose(Whole(x), kGuiContext); }},
    {HandlerId::kUpperNote, [](const TSModul& m) { return static_cast<float>(m.mpInstr->mUpperNoteLimit); },
     [](const TSModul& m, float x) { m.mpInstr->SetUpperNoteLimit(Whole(x), kGuiContext); }},
    {HandlerId::kLowerNote, [](const TSModul& m) { return static_cast<float>(m.mpInstr->mLowerNoteLimit); },
     [](const TSModul& m, float x) { m.mpInstr->SetLowerNoteLimit(Whole(x), kGuiContext); }},
    {HandlerId::kReceiveChannel, [](const TSModul& m) { return static_cast<float>(m.mpInstr->mReceiveChannel + 1); },
     [](const TSModul& m, float x) { m.mpInstr->SetReceiveChannel(Whole(x), kGuiContext); }},
    {HandlerId::kSendChannel, [](const TSModul& m) { return static_cast<float>(m.mpInstr->mSendChannel + 1); },
     [](const TSModul& m, float x) { m.mpInstr->SetSendChannel(Whole(x), kGuiContext); }},
    {HandlerId::kSnapshotMorphTime, [](const TSModul& m) { return m.mpInstr->GetMorphTime(); },
     [](const TSModul& m, float x) { m.mpInstr->SetMorphTime(x); }},
    {HandlerId::kSnapshotRandomAmount, [](const TSModul& m) { return m.mpInstr->mRandomAmount; },
     [](const TSModul& m, float x) {
         m.mpInstr->mRandomAmount = x;
         m.mpEnsemble->mApp->MarkSnapshotWindowDirty(m.mpInstr, kRandomAmountPart);
     },
     kWithInnerOnes},
    {HandlerId::kPanelIndex,
     [](const TSModul& m) { return static_cast<float>(std::min(StackOf(m).mSelected, kMostMacros)); },
     [](const TSModul& m, float x) { StackOf(m).Choose(Whole(x)); }, kItsStack},
};

template <class Visit>
void ForEachInstrument(const TInstr& outer, const Visit& visit) {
    visit(outer.mModule);
    for (const TInstr* inner : outer.mChildInstruments) ForEachInstrument(*inner, visit);
}

}  // namespace

void DrivenSettings::Collect(const TSModul& module) {
    const bool isStack = module.mType == ModuleType::kStackedMacro && module.mpCtrlData;
    for (size_t i = 0; (isStack || module.mType == ModuleType::kInstrument) && i < kCount; ++i)
        if (isStack == (kDriven[i].holder == kItsStack))
            mValues.push_back({&module, static_cast<int32_t>(i), kDriven[i].get(module)});
    const bool runs = !(module.mStateBits & (TSModul::kUnreached | TSModul::kMuted));
    for (int32_t i = 0; runs && i < module.mNumInPorts; ++i) {
        const TInPort& input = *module.mppInPort[i];
        const auto driven = std::ranges::find(kDriven, input.mHandlerId, &Driven::handlerId);
        if (driven == std::end(kDriven) || !input.IsEvent()) continue;
        const auto add = [&](const TSModul* holder) {
            mInputs.push_back(
                {module.mId, static_cast<int32_t>(driven - kDriven), holder, input.IsFed() ? kIsFed : kRuns});
        };
        switch (driven->holder) {
            case kItsInstrument: add(module.mpInstr->mModule); break;
            case kWithInnerOnes: ForEachInstrument(*module.mpInstr, add); break;
            case kTheEnsemble: add(module.mpEnsemble->mRoot); break;
            case kItsStack: add(module.mpParent); break;
        }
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
        // What comes with the step has its settings with it.
        const auto value = std::ranges::find_if(
            mValues, [&](const Value& kept) { return kept.holder == now.holder && kept.setting == now.setting; });
        if (value != mValues.end()) replaced.mValues.push_back(*value);
    }
    return replaced;
}

void DrivenSettings::GiveBack() const {
    for (const auto& [holder, setting, value] : mValues) {
        kDriven[setting].set(*holder, value);
        if (kDriven[setting].holder == kTheEnsemble)
            holder->mpInstr->mNoMasterModule = 0;  // what the last Master had set is gone already
    }
}
