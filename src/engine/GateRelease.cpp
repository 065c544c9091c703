/*
 * Walks backwards from an input through the wires and works out what would arrive there. HeardBy
 * finds the output behind an input, SentBy decides by the kind of module what that output would
 * send, and both call each other, through Follow and Try, for what lies further back. The answers
 * are kept in mSent, so an output is worked out once for each GateRelease. Try runs a Double of a
 * module that merely passes events on, with a private listener in place of its real connections,
 * and Note collects what comes out.
 */
#include "engine/GateRelease.h"

#include <algorithm>

#include "core/compiler/CellState.h"
#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "engine/routines/Routines.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/EventQueue.h"
#include "model/graph/K5XData.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "tools/Scopes.h"

// A button is a gate only in its remaining mode, neither trigger nor toggle; other modules go by
// the traits of the output.
bool IsGate(const TOutPort& output) {
    const TSModul& module = *output.mpModule;
    if (module.mType == ModuleType::kButton) return !module.mpParamX->IsTrigger() && !module.mpParamX->IsToggle();
    return output.GetTraits().mIsGate;
}

static bool IsRunning(const TSModul& module) {
    const ModuleRuntimeRecord* record = module.GetRunningRecord();
    return record && record->mpState;
}

// One open voice is enough. The record and its words are read without a check, so SentBy asks
// IsRunning first. A slot outside the record's words counts as closed.
static bool IsOpen(const TOutPort& gate) {
    const ModuleRuntimeRecord& record = *gate.mpModule->mpMem;
    if (gate.mSlot < 0 || gate.mSlot >= record.mNumStateWords) return false;
    const float* values = record.Word(gate.mSlot);
    return std::any_of(values, values + record.mNumVoices, [](float value) { return value != 0; });
}

// Others are settings, pictures or sounds, which a try would change.
static bool OnlySendsEvents(const TSModul& module) {
    if (module.IsCoreCell()) return true;
    return !module.Has(kIsEndpoint | kIsPanelControl | kHasSnapshotValue | kHasParamY) &&
           std::all_of(module.mppOutPort, module.mppOutPort + module.mNumOutPorts,
                       [](const TOutPort* output) { return output->IsEvent(); });
}

// The result refers to a static list or to an entry of mSent, and stays valid as long as this
// object lives.
const GateRelease::Events& GateRelease::HeardBy(TInPort& input) {
    static const Events kNothing, kEnd = {0};
    const TOutPort* source = input.FindFeedingOutput(nullptr, nullptr, false);
    // An input that had a source before hears one 0 for all voices; one that never had any hears
    // nothing.
    if (!source || !IsRunning(*source->mpModule))  // what was heard here has gone already
        return input.mpEventQueue && input.mpEventQueue->heardSource ? kEnd : kNothing;
    return source->IsEvent() ? SentBy(*source) : kNothing;
}

const GateRelease::Events& GateRelease::SentBy(const TOutPort& output) {
    // The empty entry is made before anything is asked, so a loop that leads back here finds it
    // and ends. The reference survives the nested calls, since a map doesn't move its entries when
    // others are added.
    const auto [place, isNew] = mSent.try_emplace(&output);
    Events& events = place->second;
    TSModul& module = *output.mpModule;
    if (!isNew || !IsRunning(module)) return events;  // wires may form loops
    const TSrcVar* const parameter = module.mpParamX;
    if (module.mType == ModuleType::kICReceive) {
        Follow(*parameter, events);
    } else if (module.mType == ModuleType::kSnapValue) {
        if (!parameter->snapValueOption) events = HeardBy(*module.mppInPort[0]);
    } else if (!IsGate(output)) {
        // Whatever doesn't pass this test keeps its empty answer, as if it said nothing.
        if (OnlySendsEvents(module)) Try(module, output, events);
    } else if (module.mType != ModuleType::kButton) {
        if (IsOpen(output)) events = {0};
    } else if (parameter->IsHeldDown()) {
        // A button that is pressed itself, or has no peers that could hold it, falls back to the
        // value to keep. One held down through its peers says what they would send.
        if (TInstr::IsPressed(parameter) || !parameter->receiver || parameter->receiver->peers.empty())
            events = {parameter->GetOutputValue(parameter->GetValueToKeep())};
        else
            Follow(*parameter, events);
    }
    return events;
}

// If several peers have something to say, the last one in the list wins. The value passes from the
// sender's range to that of the connection, then to the receiver's, and is one for all voices.
void GateRelease::Follow(const TSrcVar& receiver, Events& events) {
    for (const SrcVarConnection* peer : receiver.receiver->peers) {
        const TSrcVar& sender = *peer->owner;
        const TSModul& module = *sender.module;
        std::optional<float> x;
        if (module.mType == ModuleType::kICSend) {
            const Events& heard = HeardBy(*module.mppInPort[0]);
            // Only the first voice counts here; a list with one value for all voices is read the
            // same way.
            if (!heard.empty() && heard[0]) x = sender.RangeToConnection(*heard[0]);
        } else if (module.mType == ModuleType::kButton && !SentBy(*module.mppOutPort[0]).empty()) {
            x = sender.GetConnectionValue(sender.GetValueToKeep());
        }
        if (x) events = {receiver.GetOutputValue(receiver.ConnectionValueToValue(*x))};
    }
}

namespace {

// A running module's double, which nobody hears. That of a core cell borrows its state.
class Double {
public:
    explicit Double(TSModul& module) : mModule(module), mRecord(module.BuildRuntimeRecord()) {
        const ModuleRuntimeRecord& running = *module.mpMem;
        mRecord->mNumVoices = running.mNumVoices;  // an edit may bring others in a moment
        // With the larger count, CarryOverValues has room for each word of the running record,
        // even if the descriptor asks for fewer by now.
        mRecord->mNumStateWords = std::max(mRecord->mNumStateWords, running.mNumStateWords);
        if (module.IsCoreCell()) {
            // The borrowed state must be in place before AllocateState, which makes a new core
            // state only where it finds none.
            mTrial.emplace(*running.GetCoreState(), mRecord);
            mRecord->mpLaneBlock = running.mpLaneBlock;
            mRecord->mTypeData = running.mTypeData;
        }
        mRecord->AllocateState();
        // Inputs beyond the shorter of both lists stay on the silence that AllocateState has given
        // them.
        std::copy_n(running.mppInputs, std::min(running.mNumInputs, mRecord->mNumInputs), mRecord->mppInputs);
        if (!mTrial) running.CarryOverValues(*mRecord);
    }
    ~Double() {
        // Without this, freeing the record would destroy the state that the running cell still
        // uses.
        if (mTrial) mRecord->mpLaneBlock = nullptr;
        mModule.mpEnsemble->mAudioEngine->FreeRuntimeRecord(mRecord);
    }
    Double(const Double&) = delete;
    Double& operator=(const Double&) = delete;

    ModuleRuntimeRecord* operator->() const { return mRecord; }
    ModuleRuntimeRecord* Get() const { return mRecord; }

    // What is said at an audio input, which is read whenever an event comes.
    void SetSignal(const TInPort& input, const GateRelease::Events& said) {
        if (input.mHandlerId < 0 || input.mHandlerId >= mRecord->mNumInputs) return;
        float*& signal = mRecord->mppInputs[input.mHandlerId];
        // Rounded up to whole groups of four: 5 voices take 2 groups, and the 3 spare lanes are 0.
        // The pointer stays good when mSignals grows, as the inner vectors are moved with their
        // memory.
        float* const present = mSignals.emplace_back((mRecord->mNumVoices + 3) / 4).front().values;
        // A voice for which nothing is said keeps the present signal, so the old pointer is read
        // before it is replaced.
        for (int32_t voice = 0; voice < mRecord->mNumVoices; ++voice)
            present[voice] = ForVoice(said, voice).value_or(signal[voice]);
        signal = present;
    }
    void Hear(const TInPort& input, const GateRelease::Events& said) {
        if (input.mHandlerId == HandlerId::kTableWrite) return;
        const EventHandler handler =
            mModule.IsCoreCell()  // the update may bring other code
                ? mModule.mpK5XData->GetEventHandler(input.mHandlerId, mRecord->GetCoreState()->mpCode)
                : input.PickHandler();
        for (int32_t voice = 0; voice < mRecord->mNumVoices; ++voice)
            if (const std::optional<float> end = ForVoice(said, voice)) handler(mRecord, voice, *end, kGuiContext);
    }

private:
    // A list of one answers for each voice: {0} gives 0 for voice 5 too. A longer list answers by
    // place, and with 4 entries voice 5 hears nothing.
    static std::optional<float> ForVoice(const GateRelease::Events& said, int32_t voice) {
        const size_t place = said.size() == 1 ? 0 : voice;
        return place < said.size() ? said[place] : std::nullopt;
    }

    struct alignas(16) Lanes {
        float values[4];
    };
    TSModul& mModule;
    ModuleRuntimeRecord* mRecord;
    std::optional<ZA::SEC::CellState::Trial> mTrial;
    std::vector<std::vector<Lanes>> mSignals;
};

// The listener's mTypeData holds the address of the list, which must have its full size already.
// When a voice sends twice, the later value stays.
void Note(ModuleRuntimeRecord* listener, int32_t voice, float value, EventContext) {
    (*reinterpret_cast<GateRelease::Events*>(listener->mTypeData))[voice] = value;
}

}  // namespace

// Asks all inputs first, so nested tries are over before this one takes the lock and builds its
// copy. A module with a leaveVoice routine is tried even when no input hears anything.
void GateRelease::Try(TSModul& module, const TOutPort& output, Events& events) {
    const auto leave = RoutinesOf(module.mType).leaveVoice;  // what waits there is on its way
    std::vector<std::pair<TInPort*, const Events*>> heard;
    for (int32_t i = 0; i < module.mNumInPorts; ++i)
        if (const Events& news = HeardBy(*module.mppInPort[i]); !news.empty())
            heard.emplace_back(module.mppInPort[i], &news);
    if (heard.empty() && !leave) return;
    if (module.IsCoreCell() && !module.mpMem->GetCoreState()) return;  // its code hasn't come yet

    const EnsembleLock lock(*module.mpEnsemble, kGuiContext);
    Double copy(module);
    const int32_t list = output.GetConnectionListIndex(copy.Get()), voices = copy->mNumVoices;
    if (list < 0) return;
    // One empty place for each voice; from here on the list may not change its size, since the
    // listener writes into it by address.
    events.resize(voices);
    ModuleRuntimeRecord listener{};
    listener.mpModule = &module;
    listener.mNumVoices = voices;
    listener.mTypeData = reinterpret_cast<uintptr_t>(&events);
    // Replaces the whole list, so that what the copy sends reaches the listener alone.
    copy->mpOutputLists[list].connections = {{Note, &listener, module.mppInPort[0]}};

    const ChangeScope<int32_t> news(module.mpEnsemble->mReplayDepth, 0), isIdle(module.mEventBusy[kGuiContext], 0);
    // Signals come before events, because a handler reads them while it works. SetSignal changes
    // pointers, hence a core cell must have its inputs published again in between.
    for (const auto& [input, said] : heard)
        if (!input->IsEvent()) copy.SetSignal(*input, *said);
    if (module.IsCoreCell()) copy->PublishCoreInputs();
    for (const auto& [input, said] : heard)
        if (input->IsEvent()) copy.Hear(*input, *said);
    for (int32_t voice = 0; leave && voice < voices; ++voice) leave(EventVoice(copy.Get(), voice, kGuiContext));
    // Callers take an empty list for silence, so one with only empty places is cleared.
    if (std::none_of(events.begin(), events.end(), [](const auto& event) { return event.has_value(); })) events.clear();
}
