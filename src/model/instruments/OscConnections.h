#pragma once

#include <span>
#include <string>
#include <vector>

#include "model/Forward.h"
#include "osc/OscText.h"
#include "tools/TStr.h"

// The modules whose first parameter follows one OSC address. The ensemble's lock guards it.
class OscConnection {
public:
    static constexpr int32_t kMaxModules = 16;

    OscConnection(int32_t kind, std::string address) : mKind(kind), mAddress(std::move(address)) {}
    bool AddModule(TSModul* module);  // false when it follows already, or 16 others do
    bool RemoveModule(const TSModul* module);
    bool HasModule(const TSModul* module) const;
    const std::string& GetAddress() const { return mAddress; }

    int32_t mKind;  // number of arguments
    TSModul* mModules[kMaxModules] = {};
    int32_t mCount = 0;
    std::string mAddress;
};

// What an OSC Send tells in one message: the last values of all its inputs.
struct OscSendValues {
    explicit OscSendValues(const TSModul& sender);
    std::span<const float> View() const { return {values, values + count}; }

    float values[10] = {};
    int32_t count;
};

// The OSC peers that one parameter's values go to. It changes between two blocks, under the document's lock.
class OscTargetList {
public:
    static constexpr int32_t kMaxTargets = 16;

    explicit OscTargetList(TSrcVar* parameter) : mParameter(parameter) {}
    static OscTargetList& Of(TSrcVar& parameter);  // made when it has none

    bool Add(OscTarget* target);  // false: nothing has changed
    bool Remove(const OscTarget* target);
    bool HasTarget(const OscTarget* target) const;
    void TakeModuleName();
    void EndHeld(const OscTarget* target = nullptr) const;  // for all, or for the one that won't be told any more
    void Tell(std::span<const float> values, const OscTarget* target, EventContext ctx) const;  // null: all
    void Read(TInOut& stream);
    void Write(TInOut& stream) const;

    TSrcVar* mParameter;
    std::vector<TStr> mPending;  // a document without a port manager keeps the names that it has read
    OscTarget* mTargets[kMaxTargets] = {};
    int32_t mCount = 0;
    OscAddressBuffer mAddress;  // "/" and the module's name
};
