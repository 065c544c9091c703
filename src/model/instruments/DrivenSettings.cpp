#include "model/instruments/DrivenSettings.h"

#include <algorithm>
#include <atomic>
#include <iterator>

#include "model/DocumentHost.h"
#include "model/RefreshFlags.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/MacroData.h"
#include "model/records/TArrayViewParams.h"
#include "model/snapshots/ISnapArray.h"

namespace {

using Numbers = DrivenSettings::Numbers;

enum Holder : int8_t { kItself, kItsInstrument, kWithInnerOnes, kTheEnsemble, kItsStack, kItsReceivers };

// By the handler of the input that sets it. An instrument is known by its module.
struct Driven {
    int32_t handlerId;
    Numbers (*get)(const TSModul&);
    void (*set)(TSModul&, const Numbers&);
    Holder holder = kItsInstrument;
};

int32_t Whole(float x) { return static_cast<int32_t>(x); }
constexpr int32_t kMostMacros = 1 << 20;  // a file may name any
StackedMacroData& StackOf(const TSModul& module) { return static_cast<StackedMacroData&>(*module.mpCtrlData); }

// Where a control stands, or the mouse on a field. A button that is held follows whoever holds it.
Numbers GetPosition(const TSModul& m) {
    return {m.mpParamX ? m.mpParamX->GetValueToKeep() : 0, m.mpParamY ? m.mpParamY->GetValueToKeep() : 0};
}
void SetPosition(TSModul& m, const Numbers& x) {
    for (const auto& [parameter, value] : {std::pair(m.mpParamX, x[0]), std::pair(m.mpParamY, x[1])})
        if (parameter && !parameter->IsHeldDown() &&
            parameter->SetValue(kGuiContext, value, TSrcVar::kToAllButHost | TSrcVar::kAsSetting))
            m.mpEnsemble->RequestModuleUpdate();
}

// One for each voice.
Numbers GetSnapValue(const TSModul& m) {
    const EnsembleLock lock(*m.mpEnsemble, kGuiContext);  // events write them
    return m.mpParamX->snapStorage->CopyCurrent().values;
}
void SetSnapValue(TSModul& m, const Numbers& x) {
    const CountScope replay(m.mpEnsemble->mReplayDepth);
    m.mpParamX->snapStorage->PutCurrent({{static_cast<int32_t>(x.size()), 1}, x}, nullptr, kGuiContext);
}

template <TSrcVar* TSModul::*parameter, float TSrcVar::*bound>
constexpr Driven DisplayEdge(int32_t handlerId) {
    return {handlerId,
            [](const TSModul& m) { return Numbers{m.*parameter ? std::atomic_ref((m.*parameter)->*bound).load() : 0}; },
            [](TSModul& m, const Numbers& x) {
                if (m.*parameter) std::atomic_ref((m.*parameter)->*bound) = x[0];
                m.RefreshPanelViews(kRefreshAll);
            },
            kItself};
}

template <auto axis>
constexpr Driven TableWindow(int32_t handlerId) {
    return {handlerId,
            [](const TSModul& m) {
                const auto view = std::dynamic_pointer_cast<TArrayViewParams>(GetViewParams(&m));
                if (!view) return Numbers(3);
                const TAxisRange& shown = (*view).*axis;
                return Numbers{shown.mPos, shown.mRange, static_cast<float>(shown.mAutoFit)};
            },
            [](TSModul& m, const Numbers& x) {
                const auto view = std::dynamic_pointer_cast<TArrayViewParams>(GetViewParams(&m));
                if (!view) return;
                TAxisRange& shown = (*view).*axis;
                shown.mPos = x[0];
                shown.mRange = x[1];
                shown.mAutoFit = Whole(x[2]);
                m.RefreshPanelViews(kRefreshAll);
            },
            kItself};
}

constexpr Driven kDriven[] = {
    {HandlerId::kTune, [](const TSModul& m) { return Numbers{m.mpInstr->mOwnTuning}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetTuning(x[0], false, kGuiContext); }},
    {HandlerId::kMasterTune, [](const TSModul& m) { return Numbers{m.mpInstr->mOwnTuning}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetTuning(x[0], false, kGuiContext); }, kTheEnsemble},
    {HandlerId::kMasterLevel, [](const TSModul& m) { return Numbers{m.mpInstr->GetMasterLevel()}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetMasterLevel(x[0], kGuiContext); }, kTheEnsemble},
    {HandlerId::kUnisonSpread, [](const TSModul& m) { return Numbers{m.mpInstr->mUnisonSpread}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetUnisonSpread(x[0], kGuiContext); }},
    {HandlerId::kTranspose, [](const TSModul& m) { return Numbers{static_cast<float>(m.mpInstr->mTranspose)}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetTranspose(Whole(x[0]), kGuiContext); }},
    {HandlerId::kUpperNote, [](const TSModul& m) { return Numbers{static_cast<float>(m.mpInstr->mUpperNoteLimit)}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetUpperNoteLimit(Whole(x[0]), kGuiContext); }},
    {HandlerId::kLowerNote, [](const TSModul& m) { return Numbers{static_cast<float>(m.mpInstr->mLowerNoteLimit)}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetLowerNoteLimit(Whole(x[0]), kGuiContext); }},
    {HandlerId::kReceiveChannel,
     [](const TSModul& m) { return Numbers{static_cast<float>(m.mpInstr->mReceiveChannel + 1)}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetReceiveChannel(Whole(x[0]), kGuiContext); }},
    {HandlerId::kSendChannel, [](const TSModul& m) { return Numbers{static_cast<float>(m.mpInstr->mSendChannel + 1)}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetSendChannel(Whole(x[0]), kGuiContext); }},
    {HandlerId::kSnapshotMorphTime, [](const TSModul& m) { return Numbers{m.mpInstr->GetMorphTime()}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetMorphTime(x[0], kGuiContext); }},
    {HandlerId::kSnapshotRandomAmount, [](const TSModul& m) { return Numbers{m.mpInstr->mRandomAmount}; },
     [](TSModul& m, const Numbers& x) {
         m.mpInstr->mRandomAmount = x[0];
         m.mpEnsemble->mApp->MarkSnapshotWindowDirty(m.mpInstr, kRandomAmountPart);
     },
     kWithInnerOnes},
    {HandlerId::kPanelIndex,
     [](const TSModul& m) { return Numbers{static_cast<float>(std::min(StackOf(m).mSelected, kMostMacros))}; },
     [](TSModul& m, const Numbers& x) { StackOf(m).Choose(Whole(x[0])); }, kItsStack},
    {HandlerId::kMouseBaseX, GetPosition, SetPosition, kItself},
    {HandlerId::kMouseBaseY, GetPosition, SetPosition, kItself},
    {HandlerId::kICSend, GetPosition, SetPosition, kItsReceivers},
    {HandlerId::kSnapValue, GetSnapValue, SetSnapValue, kItself},
    DisplayEdge<&TSModul::mpParamX, &TSrcVar::rangeMin>(HandlerId::kDisplayXOrigin),
    DisplayEdge<&TSModul::mpParamX, &TSrcVar::rangeMax>(HandlerId::kDisplayXRange),
    DisplayEdge<&TSModul::mpParamY, &TSrcVar::rangeMin>(HandlerId::kDisplayYOrigin),
    DisplayEdge<&TSModul::mpParamY, &TSrcVar::rangeMax>(HandlerId::kDisplayYRange),
    TableWindow<&TArrayViewParams::mRangeX>(HandlerId::kTableXOrigin),
    TableWindow<&TArrayViewParams::mRangeX>(HandlerId::kTableXRange),
    TableWindow<&TArrayViewParams::mRangeY>(HandlerId::kTableYOrigin),
    TableWindow<&TArrayViewParams::mRangeY>(HandlerId::kTableYRange),
};
constexpr int32_t kCount = std::size(kDriven);

bool IsConnected(const TSrcVar* parameter) {
    return parameter && parameter->receiver && !parameter->receiver->peers.empty();
}

// The gate tells its present state itself, and may have closed meanwhile.
bool IsHeldByGate(const TSModul& module) {
    if (module.mType != ModuleType::kICReceive) return false;
    const auto& peers = module.mpParamX->receiver->peers;
    return std::any_of(peers.begin(), peers.end(), [&](const SrcVarConnection* peer) {
        return module.mpEnsemble->mSentNotes.FindEnd(*peer->owner->module).has_value();
    });
}

// Whether the type has it, whatever its inputs.
bool Holds(const TSModul& module, Holder holder) {
    switch (holder) {
        case kItself: return false;
        case kItsStack: return module.mType == ModuleType::kStackedMacro && module.mpCtrlData;
        case kItsReceivers:
            return (IsConnected(module.mpParamX) || IsConnected(module.mpParamY)) && !IsHeldByGate(module);
        default: return module.mType == ModuleType::kInstrument;
    }
}

template <class Visit>
void ForEachInstrument(const TInstr& outer, const Visit& visit) {
    visit(outer.mModule);
    for (const TInstr* inner : outer.mChildInstruments) ForEachInstrument(*inner, visit);
}

}  // namespace

void DrivenSettings::Collect(TSModul& module) {
    const auto keep = [&](int32_t setting) { mValues.push_back({&module, setting, kDriven[setting].get(module)}); };
    for (int32_t i = 0; i < kCount; ++i)
        if (Holds(module, kDriven[i].holder)) keep(i);
    const bool runs = !(module.mStateBits & (TSModul::kUnreached | TSModul::kMuted));
    for (int32_t i = 0; i < module.mNumInPorts; ++i) {
        const TInPort& input = *module.mppInPort[i];
        if (!input.IsEvent()) continue;
        const auto driven = std::ranges::find(kDriven, input.mHandlerId, &Driven::handlerId);
        if (driven == std::end(kDriven)) continue;
        const auto setting = static_cast<int32_t>(driven - kDriven);
        if (driven->holder == kItself) keep(setting);
        if (!runs) continue;
        const auto add = [&](TSModul* holder) {
            mInputs.push_back({module.mId, setting, holder, input.IsFed() ? input.GetFeedingOutput() : nullptr});
        };
        switch (driven->holder) {
            case kItself: add(&module); break;
            case kItsInstrument: add(module.mpInstr->mModule); break;
            case kWithInnerOnes: ForEachInstrument(*module.mpInstr, add); break;
            case kTheEnsemble: add(module.mpEnsemble->mRoot); break;
            case kItsStack: add(module.mpParent); break;
            case kItsReceivers:
                if (const SrcVarConnection* sender = module.mpParamX ? module.mpParamX->sender : nullptr)
                    for (const SrcVarConnection* peer : sender->peers) add(peer->owner->module);
                break;
        }
    }
    for (int32_t i = 0; i < module.mNumChildren; ++i) Collect(*module.mppChild[i]);
}

DrivenSettings::DrivenSettings(const TSModul& root) {
    Collect(*root.mpEnsemble->mRoot);
    std::ranges::sort(mInputs);
}

DrivenSettings DrivenSettings::FindReplaced(const TSModul& root) const {
    const DrivenSettings now(root);
    std::vector<Input> changed;
    std::set_symmetric_difference(mInputs.begin(), mInputs.end(), now.mInputs.begin(), now.mInputs.end(),
                                  std::back_inserter(changed));
    DrivenSettings replaced;
    // What comes with the step has its settings with it.
    for (const Value& value : mValues) {
        const auto sets = [&](const Input& input) {
            return input.holder == value.holder && input.setting == value.setting;
        };
        if (std::ranges::any_of(changed, sets)) {
            replaced.mValues.push_back(value);
        } else if (std::ranges::any_of(now.mInputs, sets)) {
            const Numbers sent = kDriven[value.setting].get(*value.holder);
            if (sent != value.numbers) replaced.mValues.push_back({value.holder, value.setting, value.numbers, sent});
        }
    }
    return replaced;
}

bool DrivenSettings::Has(const TSModul* holder, int32_t setting, const Numbers& numbers) const {
    return std::ranges::any_of(mValues, [&](const Value& value) {
        return value.holder == holder && value.setting == setting && value.numbers == numbers;
    });
}

void DrivenSettings::GiveBack(const DrivenSettings& present) const {
    for (const auto& [holder, setting, numbers, sent] : mValues) {
        if (sent && !present.Has(holder, setting, *sent)) continue;  // it has been set since
        kDriven[setting].set(*holder, numbers);
        if (kDriven[setting].holder == kTheEnsemble)
            holder->mpInstr->mEndedMasterInputs = 0;  // what the last Master had set is gone already
    }
}
