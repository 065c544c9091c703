/*
 * Notes how settings that events can drive stand and what their sources say, and uses two such
 * notes to undo a step without losing what was set after it. The constructor walks the whole
 * module tree and fills one map, keyed by the holding module and a row of a constant table that
 * knows how to read and write the setting. FindChanges compares the note before a step with the
 * one after it. GiveBack then works out where each setting belongs once the step's commands are
 * undone, and Keep applies that after the modules have told their values again.
 */
#include "model/instruments/DrivenSettings.h"

#include <algorithm>
#include <atomic>
#include <functional>

#include "engine/OutputConnectionList.h"
#include "engine/routines/Routines.h"
#include "model/DocumentHost.h"
#include "model/RefreshFlags.h"
#include "model/graph/EventQueue.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/MacroData.h"
#include "model/records/TArrayViewParams.h"
#include "model/snapshots/ISnapArray.h"
#include "tools/Scopes.h"

using Numbers = DrivenSettings::Numbers;

// Tells ForEachHolder whose setting an input drives, seen from the module that has the input.
enum Holder : int8_t { kItself, kItsInstrument, kWithInnerOnes, kTheEnsemble, kItsStack };

// The inputs that set it, and whose it is: theirs or that of what is around them. An instrument is known by its module.
struct DrivenSetting {
    struct Input {
        int32_t handlerId = INT32_MIN;  // none
        Holder holder = kItsInstrument;
    };
    // An unused second input keeps INT32_MIN, which Collect compares like any other number, so no
    // port may have that as its handler id.
    Input inputs[2];
    // Both must agree on the count and order of the numbers. SetSnapValue checks the count, the
    // other setters index at once.
    Numbers (*get)(const TSModul&);
    void (*set)(TSModul&, const Numbers&);
    TSrcVar* TSModul::*parameter = nullptr;  // of a control, which others may move over connections
};

namespace {

int32_t Whole(float x) { return static_cast<int32_t>(x); }
// A larger selection is noted as 1048576. A float holds whole numbers exactly up to 16777216, so
// what is capped here comes back from Whole unchanged, while INT32_MAX would round up to a float
// that no longer fits an int32_t.
constexpr int32_t kMostMacros = 1 << 20;  // a file may name any
// The cast is unchecked: the module must be a stacked macro that has its mpCtrlData, which
// HasAlways tests before Collect notes one.
StackedMacroData& StackOf(const TSModul& module) { return static_cast<StackedMacroData&>(*module.mpCtrlData); }

// Where a control stands, or the mouse on a field. A button that is held follows whoever holds it.
template <TSrcVar* TSModul::*parameter>
constexpr DrivenSetting Position(int32_t handlerId) {
    return {{{handlerId, kItself}},
            [](const TSModul& m) { return Numbers{m.*parameter ? (m.*parameter)->GetValueToKeep() : 0}; },
            [](TSModul& m, const Numbers& x) {
                constexpr int32_t kWays = TSrcVar::kToAllButHost | TSrcVar::kAsSetting;
                TSrcVar* const p = m.*parameter;
                if (p && !p->IsHeldDown() && p->SetValue(kGuiContext, x[0], kWays)) m.mpEnsemble->RequestModuleUpdate();
            },
            parameter};
}

// What stands there and what was heard, for each voice.
Numbers GetSnapValue(const TSModul& m) {
    // With two voices the order is current 1, current 2, heard 1, heard 2. SetSnapValue splits the
    // numbers at the same place.
    Numbers x = m.mpParamX->snapStorage->CopyCurrent().values;
    const std::vector<float> heard = m.mpParamX->snapStorage->CopyHeard();
    x.insert(x.end(), heard.begin(), heard.end());
    return x;
}
void SetSnapValue(TSModul& m, const Numbers& x) {
    ISnapArray& storage = *m.mpParamX->snapStorage;
    const int32_t voices = storage.entryCount;
    // After a change of the voice count the halves no longer fit, so nothing is put back: a note
    // of 8 numbers fits 4 voices only.
    if (static_cast<int32_t>(x.size()) != 2 * voices) return;
    const CountScope replay(m.mpEnsemble->mReplayDepth);
    storage.PutCurrent({{voices, 1}, {x.begin(), x.begin() + voices}}, nullptr, kGuiContext);
    storage.PutHeard(x.data() + voices);
}

template <TSrcVar* TSModul::*parameter, float TSrcVar::*bound>
constexpr DrivenSetting DisplayEdge(int32_t handlerId) {
    // The bound is read and written through atomic_ref, so another thread that does the same gets
    // no torn value. A module without this control is noted as 0.
    return {{{handlerId, kItself}},
            [](const TSModul& m) { return Numbers{m.*parameter ? std::atomic_ref((m.*parameter)->*bound).load() : 0}; },
            [](TSModul& m, const Numbers& x) {
                if (m.*parameter) std::atomic_ref((m.*parameter)->*bound) = x[0];
                m.RefreshPanelViews(kRefreshAll);
            }};
}

template <auto axis>
constexpr DrivenSetting TableWindow(int32_t handlerId) {
    return {{{handlerId, kItself}},
            [](const TSModul& m) {
                // Position, range and auto-fit go together, so the origin row and the range row of
                // one axis note the same three numbers. Without a view there are three zeros,
                // which keeps the count.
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
            }};
}

// The address of a row is part of the key in the map, so notes taken at different times can be
// compared only because this table stays in place. Channels are noted one higher than their field,
// and the setter gets that same number: a field of 0 is kept as 1.
constexpr DrivenSetting kSettings[] = {
    {{{HandlerId::kTune}, {HandlerId::kMasterTune, kTheEnsemble}},
     [](const TSModul& m) { return Numbers{m.mpInstr->mOwnTuning}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetTuning(x[0], false, kGuiContext); }},
    {{{HandlerId::kMasterLevel, kTheEnsemble}},
     [](const TSModul& m) { return Numbers{m.mpInstr->GetMasterLevel()}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetMasterLevel(x[0], kGuiContext); }},
    {{{HandlerId::kUnisonSpread}},
     [](const TSModul& m) { return Numbers{m.mpInstr->mUnisonSpread}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetUnisonSpread(x[0], kGuiContext); }},
    {{{HandlerId::kTranspose}},
     [](const TSModul& m) { return Numbers{static_cast<float>(m.mpInstr->mTranspose)}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetTranspose(Whole(x[0]), kGuiContext); }},
    {{{HandlerId::kUpperNote}},
     [](const TSModul& m) { return Numbers{static_cast<float>(m.mpInstr->mUpperNoteLimit)}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetUpperNoteLimit(Whole(x[0]), kGuiContext); }},
    {{{HandlerId::kLowerNote}},
     [](const TSModul& m) { return Numbers{static_cast<float>(m.mpInstr->mLowerNoteLimit)}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetLowerNoteLimit(Whole(x[0]), kGuiContext); }},
    {{{HandlerId::kReceiveChannel}},
     [](const TSModul& m) { return Numbers{static_cast<float>(m.mpInstr->mReceiveChannel + 1)}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetReceiveChannel(Whole(x[0]), kGuiContext); }},
    {{{HandlerId::kSendChannel}},
     [](const TSModul& m) { return Numbers{static_cast<float>(m.mpInstr->mSendChannel + 1)}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetSendChannel(Whole(x[0]), kGuiContext); }},
    {{{HandlerId::kSnapshotMorphTime}},
     [](const TSModul& m) { return Numbers{m.mpInstr->GetMorphTime()}; },
     [](TSModul& m, const Numbers& x) { m.mpInstr->SetMorphTime(x[0], kGuiContext); }},
    {{{HandlerId::kSnapshotRandomAmount, kWithInnerOnes}},
     [](const TSModul& m) { return Numbers{m.mpInstr->mRandomAmount}; },
     [](TSModul& m, const Numbers& x) {
         // The field is written directly, so the snapshot window has to be told here.
         m.mpInstr->mRandomAmount = x[0];
         m.mpEnsemble->mApp->MarkSnapshotWindowDirty(m.mpInstr, kRandomAmountPart);
     }},
    {{{HandlerId::kPanelIndex, kItsStack}},
     [](const TSModul& m) { return Numbers{static_cast<float>(std::min(StackOf(m).mSelected, kMostMacros))}; },
     [](TSModul& m, const Numbers& x) { StackOf(m).Choose(Whole(x[0])); }},
    Position<&TSModul::mpParamX>(HandlerId::kMouseBaseX),
    Position<&TSModul::mpParamY>(HandlerId::kMouseBaseY),
    {{{HandlerId::kSnapValue, kItself}}, GetSnapValue, SetSnapValue},
    DisplayEdge<&TSModul::mpParamX, &TSrcVar::rangeMin>(HandlerId::kDisplayXOrigin),
    DisplayEdge<&TSModul::mpParamX, &TSrcVar::rangeMax>(HandlerId::kDisplayXRange),
    DisplayEdge<&TSModul::mpParamY, &TSrcVar::rangeMin>(HandlerId::kDisplayYOrigin),
    DisplayEdge<&TSModul::mpParamY, &TSrcVar::rangeMax>(HandlerId::kDisplayYRange),
    TableWindow<&TArrayViewParams::mRangeX>(HandlerId::kTableXOrigin),
    TableWindow<&TArrayViewParams::mRangeX>(HandlerId::kTableXRange),
    TableWindow<&TArrayViewParams::mRangeY>(HandlerId::kTableYOrigin),
    TableWindow<&TArrayViewParams::mRangeY>(HandlerId::kTableYRange),
};

// Of modules whose words depend on the past: who has spoken last, and what was said. So much for each voice.
Numbers GetPast(const TSModul& m) {
    // Stays empty without voice memory or before the voices are settled. The routine is called
    // without a test for null, so this is only for module types that have one, as Collect makes
    // sure.
    Numbers past;
    for (int32_t voice = 0; m.mpMem && m.mpMem->mSettledVoices && voice < m.mpMem->mNumVoices; ++voice)
        RoutinesOf(m.mType).past.note(EventVoice(m.mpMem, voice, kGuiContext), past);
    return past;
}
// It has no inputs and no setter: Collect fills it by module type, and KeepOnce hands its numbers
// to SayAgain.
constexpr DrivenSetting kPast{{}, GetPast, nullptr};

// Whether others may hear something else now.
bool SayAgain(const TSModul& m, const Numbers& past, int64_t stepTime) {
    const Numbers present = GetPast(m);
    // A different size means that the numbers cannot be dealt out to the voices again. Once
    // present is known not to be empty, mpMem exists and has at least one voice, which the
    // division below needs.
    if (m.mStateBits & TSModul::kOff || present.empty() || past.size() != present.size()) return false;
    const CountScope replay(m.mpEnsemble->mReplayDepth);
    const ChangeScope<bool> edit(m.mpEnsemble->mIsEdit, true);
    const size_t voices = m.mpMem->mNumVoices;
    // Each voice gets the start of its own share: of 12 numbers for 4 voices, voice 2 starts at 6.
    for (size_t voice = 0; voice < voices; ++voice)
        RoutinesOf(m.mType).past.sayAgain(EventVoice(m.mpMem, static_cast<int32_t>(voice), kGuiContext),
                                          &past[voice * past.size() / voices], stepTime);
    return GetPast(m) != present;
}

// Visits the outer instrument first, then all those nested in it, at any depth.
template <class Visit>
void ForEachInstrument(const TInstr& outer, const Visit& visit) {
    visit(*outer.mModule);
    for (const TInstr* inner : outer.mChildInstruments) ForEachInstrument(*inner, visit);
}

// For kItsStack this visits the parent whatever its type is, so the caller has to check with
// HasAlways that it is a stack.
template <class Visit>
void ForEachHolder(TSModul& module, Holder holder, const Visit& visit) {
    switch (holder) {
        case kItself: return visit(module);
        case kItsInstrument: return visit(*module.mpInstr->mModule);
        case kWithInnerOnes: return ForEachInstrument(*module.mpInstr, visit);
        case kTheEnsemble: return visit(*module.mpEnsemble->mRoot);
        case kItsStack: return visit(*module.mpParent);
    }
}

// Whatever inputs there are.
bool HasAlways(const TSModul& module, const DrivenSetting& setting) {
    // The first input alone decides. Tuning is thus noted for every instrument module, although
    // its second input belongs to the ensemble.
    const Holder holder = setting.inputs[0].holder;
    if (holder == kItsStack) return module.mType == ModuleType::kStackedMacro && module.mpCtrlData;
    if (holder == kTheEnsemble) return &module == module.mpEnsemble->mRoot;
    return holder != kItself && module.mType == ModuleType::kInstrument;
}

bool Speaks(const TSModul& module) { return !(module.mStateBits & (TSModul::kUnreached | TSModul::kMuted)); }

// Nothing, when the module is off or no wire feeds it.
void AddHeard(const TInPort& input, Numbers& heard) {
    if (!Speaks(*input.mpModule)) return;
    const SourceValues source = input.ReadSource();
    heard.insert(heard.end(), source.values.begin(), source.values.end());
}

// Only the two Position rows name a parameter, so every other setting ends at the first test.
bool CanFollow(const TSModul& module, const DrivenSetting& setting) {
    return setting.parameter && module.*setting.parameter && (module.*setting.parameter)->receiver;
}

}  // namespace

// The walk starts at the ensemble's root, whatever module is passed.
DrivenSettings::DrivenSettings(const TSModul& root) : mTime(root.mpEnsemble->TakeNextTime(kGuiContext)) {
    Collect(*root.mpEnsemble->mRoot);
}

// The numbers are read once, when the key is new; later calls return the same state so that more
// sources can add to what is heard. The reference stays valid while others are added, since a map
// does not move its entries.
DrivenSettings::State& DrivenSettings::Note(TSModul& holder, const DrivenSetting& setting) {
    const auto [at, isNew] = mStates.try_emplace({&holder, &setting});
    if (isNew) {
        const EnsembleLock lock(*holder.mpEnsemble, kGuiContext);  // events set them
        at->second.numbers = setting.get(holder);
    }
    return at->second;
}

void DrivenSettings::Collect(TSModul& module) {
    // These are noted even when nothing drives them. FindChanges looks only at keys of the earlier
    // note, so a step that adds the first driver of a tuning is seen only if the tuning was in the
    // note before.
    if (module.mType == ModuleType::kInstrument || module.mType == ModuleType::kStackedMacro)
        for (const DrivenSetting& setting : kSettings)
            if (HasAlways(module, setting)) Note(module, setting);
    const bool hasPast = RoutinesOf(module.mType).past.note;
    for (int32_t i = 0; i < module.mNumInPorts; ++i) {
        const TInPort& input = *module.mppInPort[i];
        if (!input.IsEvent()) continue;
        if (hasPast) AddHeard(input, Note(module, kPast).heard);
        for (const DrivenSetting& setting : kSettings)
            for (const auto& driver : setting.inputs)
                if (driver.handlerId == input.mHandlerId)
                    ForEachHolder(module, driver.holder, [&](TSModul& m) {
                        // HasAlways is false for what modules set on themselves, so the holder
                        // lets that case through. For the rest it drops visited modules that
                        // cannot hold the setting, such as a parent that is no stack.
                        if (driver.holder == kItself || HasAlways(m, setting)) AddHeard(input, Note(m, setting).heard);
                    });
    }
    if (module.mpParamX || module.mpParamY)
        for (const DrivenSetting& setting : kSettings) {
            if (!CanFollow(module, setting)) continue;
            Numbers& heard = Note(module, setting).heard;
            std::vector<std::pair<int64_t, float>> sent;
            // Connected senders come after the wired values that the port loop has added. Those
            // sent at turns 4 and 9 with 0.2 and 0.7 are listed as 0.7, 0.2, so that KeepOnce
            // meets the latest first.
            for (const SrcVarConnection* peer : (module.*setting.parameter)->receiver->peers)
                if (const TSModul& from = *peer->owner->module; from.mType == ModuleType::kICSend && Speaks(from))
                    sent.emplace_back(peer->owner->lastSentTurn, peer->owner->lastSent);
            std::ranges::sort(sent, std::greater());  // the latest counts
            for (const auto& [turn, value] : sent) heard.push_back(value);
        }
    for (int32_t i = 0; i < module.mNumChildren; ++i) Collect(*module.mppChild[i]);
}

DrivenSettings::Changes DrivenSettings::FindChanges(const DrivenSettings& later) const {
    Changes changes;
    changes.time = later.mTime;
    for (const auto& [key, before] : mStates) {
        // A holder that is gone later counts as an empty state. Keys are only compared here, so
        // the module behind one need not exist any more.
        const auto found = later.mStates.find(key);
        const State after = found == later.mStates.end() ? State() : found->second;
        if (after != before) changes.states[key] = {before, after};
    }
    return changes;
}

DrivenSettings DrivenSettings::GiveBack(const Changes& step, const TSModul& root) const {
    // Three states meet here: this object is how all stood before the undo, step is what the step
    // had changed, and the new note is what the undone commands have left. The loop runs over the
    // new note, so only modules that are in the tree now are touched.
    DrivenSettings settings(root);
    // KeepOnce passes this on to SayAgain, which needs the time of the step and not that of the
    // new note.
    settings.mTime = step.time;
    for (auto& [key, state] : settings.mStates) {
        const auto found = mStates.find(key);
        const State present = found == mStates.end() ? State() : found->second;
        const auto change = step.states.find(key);
        const bool isChanged = change != step.states.end();
        const State after = isChanged ? change->second.after : State();
        if (key.second == &kPast) {
            // Empty numbers make SayAgain return at once, so a past that the step did not change
            // is left alone.
            state.numbers = isChanged ? change->second.before.numbers : Numbers();
            continue;
        }
        Numbers numbers = state.numbers;  // as the commands have left it
        // The old value returns if the sources have changed their word since the step or nobody
        // has set it since. Take a tuning that the step moved from 0 to 5: if it is 5 now, it goes
        // back to 0. If it is 7 and the source still says the same, 7 stays. With no source, it
        // stays as the commands left it.
        if (isChanged && (present.heard != after.heard || present.numbers == after.numbers))
            numbers = change->second.before.numbers;
        else if (!present.heard.empty())
            numbers = present.numbers;
        // This is what the sources are expected to say next. KeepOnce restores the numbers if they
        // do, and otherwise lets their new word stand.
        state.heard = isChanged ? change->second.before.heard : present.heard;
        // What has a source hears that first: Keep puts back only what it leaves.
        if (state.numbers != numbers && present.heard.empty()) key.second->set(*key.first, numbers);
        state.numbers = numbers;
    }
    std::ranges::fill(root.mpInstr->mNumWiredMasters, 0);  // what the last Master had set is gone already
    return settings;
}

void DrivenSettings::Keep(const TSModul& root) const {
    constexpr int32_t kLongestChain = 8;  // of modules that hear what another says again
    // Each pass takes a new note, because what one module says again may change what the next one
    // hears. It ends when nothing new was said, and after eight passes even if modules in a ring
    // keep changing each other.
    for (int32_t i = 0; i < kLongestChain && KeepOnce(root); ++i) continue;
}

bool DrivenSettings::KeepOnce(const TSModul& root) const {
    bool hasSpoken = false;
    const DrivenSettings present(root);
    for (const auto& [key, now] : present.mStates) {
        const auto found = mStates.find(key);
        // What this note does not know is left as it is.
        if (found == mStates.end()) continue;
        const auto& [numbers, heard] = found->second;
        const auto& [holder, setting] = key;
        if (setting == &kPast) {
            // The |= calls SayAgain for each module, where || would skip the others after the
            // first that has spoken.
            hasSpoken |= SayAgain(*holder, numbers, mTime);
            continue;
        }
        const bool follows = CanFollow(*holder, *setting);
        // An IC Send that the step had wired says 0 again, now as the last one. That is nothing new.
        if (follows ? std::ranges::is_permutation(now.heard, heard) : now.heard == heard) {
            if (now.numbers != numbers) setting->set(*holder, numbers);
        } else if (follows) {
            // Takes the first value that differs from the old list: 0.7, 0.2 against 0.2 gives
            // 0.7. If the present list is just the beginning of the old one, there is no news and
            // the control stays.
            const auto news = std::ranges::mismatch(now.heard, heard).in1;
            TSrcVar& control = *(holder->*setting->parameter);
            if (news != now.heard.end() && !control.IsTrigger())
                control.Follow(*news, TSrcVar::kToAllButHost, kGuiContext);
        }
    }
    return hasSpoken;
}

void DrivenSettings::KeepSaved(const TSModul& root) const {
    for (const auto& [key, now] : DrivenSettings(root).mStates) {
        const auto found = mStates.find(key);
        const Numbers saved = found == mStates.end() ? Numbers() : found->second.numbers;
        // Only settings of a single number count, and only if a source does say the saved one.
        // With 2 and 5 heard, 5 set and 2 saved, 2 is put back; a saved 3 would leave the 5.
        if (saved.size() == 1 && saved != now.numbers && std::ranges::count(now.heard, saved[0]))
            key.second->set(*key.first, saved);
    }
}
