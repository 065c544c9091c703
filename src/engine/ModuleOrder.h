#pragma once

#include <vector>

#include "model/Forward.h"

// The order in which modules are computed: each after those that feed it. Loops are cut at Unit Delays, whose output
// comes first and whose input is taken last; other loops hold one sample of delay where they close.
//
// It keeps who feeds whom as numbers, side by side: thousands of modules are ordered without looking at them, and an
// edited wire only changes one line.
class ModuleOrder {
public:
    // Notes all modules of the engine's working list, then orders the list.
    bool Build(AudioEngine& engine);
    // After edits that changed nothing but what feeds these modules. False when the list has changed otherwise.
    bool Update(AudioEngine& engine, const std::vector<TSModul*>& modules);
    void Invalidate() {
        mIsValid = false;
        mFeedbackInputs.clear();
    }
    void ForgetInput(TInPort* input) { std::erase(mFeedbackInputs, input); }
    bool IsValid() const { return mIsValid; }

    // Shows the inputs whose source is computed later.
    void MarkFeedbackInputs();

private:
    struct Node {
        TSModul* module;
        int32_t entry = -1, delayInput = -1;  // of the working list as it was noted; -1 none
        int32_t firstFeeder = 0, numFeeders = 0;
    };

    int32_t FindNode(const TSModul* module) const;  // -1 none
    void NoteFeeders(Node& node);
    bool Sort(AudioEngine& engine);
    void Place(int32_t root);
    void PlaceDelayOutput(int32_t delay);
    void PlaceDelayInputs();
    void PlaceRest();
    void Append(int32_t entry) { mSorted.push_back(entry); }
    bool IsDelay(int32_t node) const { return mNodes[node].delayInput >= 0; }

    bool mIsValid = false;
    std::vector<Node> mNodes;       // the entries first, then sinks without a kernel
    std::vector<int32_t> mFeeders;  // nodes, in the order of the ports
    std::vector<int32_t> mSinks;
    std::vector<ModuleRuntimeRecord*> mRecords;  // of the entries, in the order that was sorted last
    std::vector<int32_t> mSorted;                // entries
    std::vector<TInPort*> mFeedbackInputs;

    // While sorting
    enum State : uint8_t { kWaiting, kOnPath, kPlaced };
    std::vector<uint8_t> mStates;
    std::vector<int32_t> mDelays;
    size_t mNextDelay = 0;
};
