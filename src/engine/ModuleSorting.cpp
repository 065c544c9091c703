// The order in which modules are computed: each after those that feed it. Loops are cut at Unit Delays, whose output
// comes first and whose input is taken last; other loops hold one sample of delay where they close.

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "gp/Messages.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

static constexpr int32_t kUnitDelay = 345;

namespace {

class Sorter {
public:
    explicit Sorter(AudioEngine& engine) : mEngine(engine), mEntries(engine.mModules) { mSorted.reserve(mEntries.size()); }

    bool Sort() {
        for (size_t i = 0; i < mEntries.size(); ++i) {
            TSModul* module = mEntries[i].record->mpModule;
            const bool second = mEntries[i].storesDelay;
            (second ? module->mEngineSpan : module->mEngineIndex) = static_cast<int32_t>(i);
        }
        PlaceSinks();
        PlaceDelayInputs();
        PlaceRest();
        PlaceDelayInputs();
        for (const AudioEngine::Entry& entry : mEntries) {
            TSModul* module = entry.record->mpModule;
            module->mEngineIndex = module->mEngineSpan = -1;
            module->mSortVisited = 0;
        }
        if (mSorted.size() != mEntries.size()) return false;
        mEngine.mModules.swap(mSorted);
        return true;
    }

private:
    void Append(int32_t& entry) {
        mSorted.push_back(mEntries[entry]);
        entry = -1;
    }

    void PlaceSinks() {
        for (TSModul* sink : mEngine.mpEnsemble->mSinkModules) {
            if (sink->IsForcedRoot() && sink->mType != TSModul::kSwitch && sink->mType != TSModul::kReceive) Place(sink);
            if (sink->IsOutputEndpoint() && !(sink->mStateBits & TSModul::kUnreached)) Place(sink);
            if (mSorted.size() == mEntries.size()) return;
        }
    }

    // Everything that feeds the module, then the module. A long chain must not exhaust the stack, so the way back is
    // kept in a list.
    void Place(TSModul* root) {
        struct Step {
            TSModul* module;
            int32_t input;
        };
        std::vector<Step> path{{root, 0}};
        root->mSortVisited = 1;
        while (!path.empty()) {
            auto& [module, input] = path.back();
            if (input < module->mNumInPorts) {
                const TOutPort* source = module->mppInPort[input++]->GetFeedingOutput();
                TSModul* feeder = source ? source->mpModule : nullptr;
                if (!feeder || feeder->mEngineIndex < 0 || feeder->mSortVisited) continue;
                if (feeder->mType == kUnitDelay) {
                    Append(feeder->mEngineIndex);
                    mDelays.push_back(feeder);
                } else {
                    feeder->mSortVisited = 1;
                    path.push_back({feeder, 0});
                }
                continue;
            }
            if (module->mEngineIndex >= 0) Append(module->mEngineIndex);
            module->mSortVisited = 0;
            path.pop_back();
        }
    }

    void PlaceDelayInputs() {
        for (; mNextDelay < mDelays.size(); ++mNextDelay) {
            TSModul* delay = mDelays[mNextDelay];
            Place(delay);
            if (delay->mEngineSpan >= 0) Append(delay->mEngineSpan);
        }
    }

    // What no sink depends on, unless a module that comes later will bring it along.
    void PlaceRest() {
        for (size_t i = 0; i < mEntries.size(); ++i) {
            TSModul* module = mEntries[i].record->mpModule;
            if (module->mEngineIndex != static_cast<int32_t>(i) || module->mType == kUnitDelay) continue;
            if (!FeedsLaterModule(*module, static_cast<int32_t>(i))) Place(module);
        }
    }
    static bool FeedsLaterModule(const TSModul& module, int32_t index) {
        for (int32_t i = 0; i < module.mNumOutPorts; ++i) {
            if (!module.mppOutPort[i]->mpFeedingList) continue;
            for (const FeedingWireConnection* connection : *module.mppOutPort[i]->mpFeedingList) {
                const TSModul* target = connection->mpTarget->mpModule;
                if (connection->mpTarget->mpFeeding == connection && target->mType != kUnitDelay &&
                    target->mEngineIndex > index)
                    return true;
            }
        }
        return false;
    }

    AudioEngine& mEngine;
    const std::vector<AudioEngine::Entry> mEntries;
    std::vector<AudioEngine::Entry> mSorted;
    std::vector<TSModul*> mDelays;
    size_t mNextDelay = 0;
};

}  // namespace

void UpdateModuleSortingAll(AudioEngine* engine) {
    std::lock_guard guard(engine->mListLock);
    if (engine->mModules.empty()) return;
    DebugTrace(Sorter(*engine).Sort() ? "UpdateModuleSortingAll success\n" : "UpdateModuleSortingAll fail\n");
}

int32_t AudioEngine::FindAudioEntry(const TSModul* module, bool second) const {
    for (size_t i = 0; i < mModules.size(); ++i) {
        if (mModules[i].record != module->mpMem) continue;
        if (!second) return static_cast<int32_t>(i);
        second = false;
    }
    return -1;
}

void AudioEngine::MarkFeedbackInputs() {
    std::lock_guard guard(mListLock);
    for (size_t i = 0; i < mModules.size(); ++i) mModules[i].record->mpModule->mEngineIndex = static_cast<int32_t>(i);
    for (size_t i = 0; i < mModules.size(); ++i) {
        TSModul* module = mModules[i].record->mpModule;
        if (module->mType == kUnitDelay) continue;
        for (int32_t k = 0; k < module->mNumInPorts; ++k) {
            const TOutPort* source = module->mppInPort[k]->GetFeedingOutput();
            if (source && source->mpModule->mType != kUnitDelay && source->mpModule->mEngineIndex > static_cast<int32_t>(i))
                module->mppInPort[k]->mFlags |= TInPort::kImplicitDelay;
        }
    }
    for (const Entry& entry : mModules) entry.record->mpModule->mEngineIndex = -1;
}
