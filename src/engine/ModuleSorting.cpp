/*
 * Sorts the engine's module chain so that, loops aside, whatever feeds a module runs before it.
 * Build takes down the modules and their wires as numbered nodes with ranges of feeders, Update
 * renews the feeders of the given modules alone, and both end in Sort, which walks back from the
 * sinks and reorders engine.mModules. The numbers that Build gives to entries stay in force until
 * the next Build; mSorted lists them in the chain's present order, and Update refuses once the two
 * disagree. MarkFeedbackInputs belongs after a sort and flags inputs whose source still ended up
 * later.
 */
#include <map>
#include <utility>

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "gp/Messages.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

// ---- What feeds whom

bool ModuleOrder::Build(AudioEngine& engine) {
    Invalidate();
    mNodes.clear();
    mFeeders.clear();
    mSinks.clear();
    mSorted.clear();
    mRecords.clear();
    for (const AudioEngine::Entry& entry : engine.mModules) {
        TSModul* module = entry.record->mpModule;
        const auto index = static_cast<int32_t>(mRecords.size());
        mRecords.push_back(entry.record);
        mSorted.push_back(index);
        // A Unit Delay has two entries: its output, and the one that takes its input.
        if (const int32_t noted = FindNode(module); noted >= 0) {
            Node& node = mNodes[noted];
            // Whichever entry comes first, the result is the same: a storing newcomer becomes
            // delayInput, any other takes over entry while the exchange moves the earlier index to
            // delayInput.
            node.delayInput = entry.storesDelay ? index : std::exchange(node.entry, index);
            continue;
        }
        module->mEngineIndex = static_cast<int32_t>(mNodes.size());
        mNodes.push_back({module, index});
    }
    for (TSModul* sink : engine.mpEnsemble->mSinkModules) {
        const bool isSwitch = sink->mType == ModuleType::kSwitch || sink->mType == ModuleType::kReceive;
        const bool isRoot = (sink->IsForcedRoot() && !isSwitch) ||
                            (sink->IsOutputEndpoint() && !(sink->mStateBits & TSModul::kUnreached));
        if (!isRoot) continue;
        // A sink that has no entry in the chain still gets a node, because the walk has to start
        // there. Its feeders are placed but it isn't itself, hence the tests for entry >= 0
        // further down.
        if (FindNode(sink) < 0) {
            sink->mEngineIndex = static_cast<int32_t>(mNodes.size());
            mNodes.push_back({sink});
        }
        mSinks.push_back(sink->mEngineIndex);
    }
    // Only now, since a source is looked up by its node and may stand behind the module it feeds.
    for (Node& node : mNodes) NoteFeeders(node);
    return Sort(engine);
}

// mEngineIndex may be left over from an earlier build, so it counts only if the node it points at
// names this very module.
int32_t ModuleOrder::FindNode(const TSModul* module) const {
    const int32_t index = module->mEngineIndex;
    const bool isNoted = index >= 0 && index < static_cast<int32_t>(mNodes.size()) && mNodes[index].module == module;
    return isNoted ? index : -1;
}

void ModuleOrder::NoteFeeders(Node& node) {
    // The range starts at the end of the list. When Update notes a node again, its old range stays
    // behind unused until Build clears the list, and no other node's range has to move.
    node.firstFeeder = static_cast<int32_t>(mFeeders.size());
    const auto note = [this](const TOutPort* source) {
        const int32_t feeder = source ? FindNode(source->mpModule) : -1;
        if (feeder >= 0 && mNodes[feeder].entry >= 0) mFeeders.push_back(feeder);
    };
    for (int32_t i = 0; i < node.module->mNumInPorts; ++i) note(node.module->mppInPort[i]->GetFeedingOutput());
    const TEnsemble& ensemble = *node.module->mpEnsemble;
    if (node.module == ensemble.mAudioOutModule) std::ranges::for_each(ensemble.mSoloSource, note);
    node.numFeeders = static_cast<int32_t>(mFeeders.size()) - node.firstFeeder;
}

bool ModuleOrder::Update(AudioEngine& engine, const std::vector<TSModul*>& modules) {
    if (!mIsValid || engine.mModules.size() != mSorted.size()) return false;
    // A module whose record was exchanged since Build fails here: the numbers no longer describe
    // the chain.
    for (size_t i = 0; i < mSorted.size(); ++i)
        if (engine.mModules[i].record != mRecords[mSorted[i]]) return false;
    for (const TSModul* module : modules)
        if (const int32_t node = FindNode(module); node >= 0) NoteFeeders(mNodes[node]);
    return Sort(engine);
}

// ---- The order

bool ModuleOrder::Sort(AudioEngine& engine) {
    const std::vector<int32_t> before = std::exchange(mSorted, {});
    mSorted.reserve(before.size());
    mStates.assign(mNodes.size(), kWaiting);
    mDelays.clear();
    mNextDelay = 0;
    for (int32_t sink : mSinks) Place(sink);
    // Runs again after PlaceRest, which can come upon further delays; mNextDelay lets the second
    // call go on where this one stopped.
    PlaceDelayInputs();
    PlaceRest();
    PlaceDelayInputs();
    // A differing count means that entries were left out or placed twice. The chain is still
    // untouched then, so the old mSorted goes on matching it.
    mIsValid = mSorted.size() == before.size();
    if (!mIsValid) {
        mSorted = before;
        return false;
    }
    std::vector<AudioEngine::Entry> entries(before.size()), sorted(before.size());
    // Back to Build's numbering first, then into the new order. With before {2, 0, 1} the chain C
    // A B becomes entries A B C, and a new mSorted {1, 0, 2} gives B A C.
    for (size_t i = 0; i < before.size(); ++i) entries[before[i]] = engine.mModules[i];
    for (size_t i = 0; i < before.size(); ++i) sorted[i] = entries[mSorted[i]];
    engine.mModules.swap(sorted);
    return true;
}

// Everything that feeds the node, then the node. A long chain must not exhaust the stack, so the way back is kept in a
// list.
void ModuleOrder::Place(int32_t root) {
    struct Step {
        int32_t node, next;
    };
    std::vector<Step> path{{root, 0}};
    // A root may be placed already, as a delay whose output went in earlier or a sink that feeds
    // another sink. Its feeders are still walked, but its entry isn't appended twice.
    const uint8_t rootState = std::exchange(mStates[root], kOnPath);
    while (!path.empty()) {
        Step& step = path.back();
        const Node& node = mNodes[step.node];
        if (step.next < node.numFeeders) {
            // next advances before push_back, which can move the path's memory and leave step
            // dangling; nothing may use step after the push.
            const int32_t feeder = mFeeders[node.firstFeeder + step.next++];
            // A feeder on the path closes a loop and is passed over. If A and B feed each other,
            // starting at A gives B, A: B runs ahead of its source.
            if (mStates[feeder] != kWaiting) continue;
            if (IsDelay(feeder)) {
                PlaceDelayOutput(feeder);
            } else {
                mStates[feeder] = kOnPath;
                path.push_back({feeder, 0});
            }
            continue;
        }
        const bool isPlaced = path.size() == 1 && rootState == kPlaced;
        if (node.entry >= 0 && !isPlaced) Append(node.entry);
        mStates[step.node] = kPlaced;
        path.pop_back();
    }
}

// The output goes in without waiting for its feeders, which opens a loop that leads through a
// delay. Queueing the delay makes its input follow later.
void ModuleOrder::PlaceDelayOutput(int32_t delay) {
    mStates[delay] = kPlaced;
    Append(mNodes[delay].entry);
    mDelays.push_back(delay);
}

void ModuleOrder::PlaceDelayInputs() {
    for (; mNextDelay < mDelays.size(); ++mNextDelay) {
        const int32_t delay = mDelays[mNextDelay];
        // The output is placed already, so this brings in only the delay's feeders, ahead of the
        // entry that takes the input. It may queue more delays, so the loop compares with the
        // current size.
        Place(delay);
        Append(mNodes[delay].delayInput);
    }
}

// What no sink depends on, unless a module that comes later will bring it along.
void ModuleOrder::PlaceRest() {
    const auto waits = [this](int32_t node) {
        return mStates[node] == kWaiting && mNodes[node].entry >= 0 && !IsDelay(node);
    };
    std::vector<int32_t> rest;
    for (int32_t i = 0; i < static_cast<int32_t>(mNodes.size()); ++i)
        if (waits(i)) rest.push_back(i);
    std::map<int32_t, std::vector<int32_t>> fedNodes;
    for (int32_t node : rest)
        for (int32_t k = 0; k < mNodes[node].numFeeders; ++k)
            fedNodes[mFeeders[mNodes[node].firstFeeder + k]].push_back(node);
    for (int32_t node : rest) {
        const std::vector<int32_t>& fed = fedNodes[node];
        // If 3 feeds 5 and both wait, 3 is left to 5, which places it first. Looking only at
        // higher numbers keeps a loop from being skipped whole: 5 never waits for 3.
        const bool comesAlong =
            std::any_of(fed.begin(), fed.end(), [&](int32_t later) { return later > node && waits(later); });
        if (waits(node) && !comesAlong) Place(node);
    }
    for (int32_t i = 0; i < static_cast<int32_t>(mNodes.size()); ++i)
        if (mStates[i] == kWaiting && IsDelay(i)) PlaceDelayOutput(i);  // an instrument on solo ends with it
}

void UpdateModuleSortingAll(AudioEngine* engine) {
    // UpdateModules calls this with mListLock already held, so the lock must let one thread take
    // it twice.
    std::lock_guard guard(engine->mListLock);
    if (engine->mModules.empty()) return engine->mOrder.Invalidate();
    if (!engine->mOrder.Build(*engine)) DebugTrace("The order of the modules couldn't be found.\n");
}

// ---- Inputs whose source comes later

void ModuleOrder::MarkFeedbackInputs() {
    for (TInPort* input : mFeedbackInputs) input->mFlags &= ~TInPort::kImplicitDelay;
    mFeedbackInputs.clear();
    if (!mIsValid) return;
    std::vector<int32_t> places(mRecords.size());
    // Turns the order round, from position to entry into entry to position: mSorted {2, 0, 1}
    // gives places {1, 2, 0}.
    for (size_t i = 0; i < mSorted.size(); ++i) places[mSorted[i]] = static_cast<int32_t>(i);
    for (int32_t i = 0; i < static_cast<int32_t>(mNodes.size()); ++i) {
        const Node& node = mNodes[i];
        if (node.entry < 0 || IsDelay(i)) continue;
        // A source that is a delay doesn't count, as its output is meant to run early. The
        // comparison is strict, so a module wired to itself isn't marked.
        const auto isLater = [&](int32_t feeder) {
            return !IsDelay(feeder) && places[mNodes[feeder].entry] > places[node.entry];
        };
        const int32_t* feeders = mFeeders.data() + node.firstFeeder;
        if (std::none_of(feeders, feeders + node.numFeeders, isLater)) continue;
        for (int32_t k = 0; k < node.module->mNumInPorts; ++k) {
            TInPort* input = node.module->mppInPort[k];
            const TOutPort* source = input->GetFeedingOutput();
            const int32_t feeder = source ? FindNode(source->mpModule) : -1;
            // A source without an entry has no place to look up, so this test must come before
            // isLater.
            if (feeder < 0 || mNodes[feeder].entry < 0 || !isLater(feeder)) continue;
            input->mFlags |= TInPort::kImplicitDelay;
            mFeedbackInputs.push_back(input);
        }
    }
}

void AudioEngine::MarkFeedbackInputs() {
    std::lock_guard guard(mListLock);
    mOrder.MarkFeedbackInputs();
}

int32_t AudioEngine::GetModulePosition(const TSModul* module, bool second) const {
    const std::lock_guard guard(mListLock);
    // Both entries of a Unit Delay share one record; storesDelay tells them apart.
    const auto found = std::find_if(mModules.begin(), mModules.end(), [&](const Entry& entry) {
        return entry.record == module->mpMem && entry.storesDelay == second;
    });
    return found == mModules.end() ? -1 : static_cast<int32_t>(found - mModules.begin());
}

// Takes no lock, unlike GetModulePosition: the caller must see to it that the chain stays as it is
// meanwhile.
int32_t AudioEngine::FindAudioEntry(const TSModul* module) const {
    const auto found = std::ranges::find(mModules, module->mpMem, &Entry::record);
    return found == mModules.end() ? -1 : static_cast<int32_t>(found - mModules.begin());
}
