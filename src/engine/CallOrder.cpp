#include "engine/CallOrder.h"

#include <algorithm>

#include "dsp/kernels/KernelSet.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/TSModul.h"

// What can compute four voices at once reads its inputs and writes its own words, and does nothing else.
static bool IsPlain(const ModuleRuntimeRecord& record) {
    const TSModul& module = *record.mpModule;
    return !record.mNumEventOutputs && (module.Has(kIsPlainSound) || GetKernelSet(&module).simdN);
}

std::vector<AudioLoop::Call> ArrangeCalls(const std::vector<AudioLoop::Call>& calls) {
    constexpr size_t kMostCalls = 1000;  // more would take the audio thread too long
    if (calls.size() > kMostCalls) return calls;

    // How long the ways are that begin with a sound's outputs, among the calls behind the one that is looked at.
    struct Outputs {
        const void* state;
        int32_t readers = 0, writer = 0;
    };
    std::vector<Outputs> outputs;
    for (const AudioLoop::Call& call : calls) outputs.push_back({call.record->mpState});
    std::ranges::sort(outputs, std::less<>(), &Outputs::state);
    // What belongs to no call, such as silence, counts as somebody's: that only keeps an order.
    const auto find = [&](const void* address) -> Outputs& {
        const auto next = std::ranges::upper_bound(outputs, address, std::less<>(), &Outputs::state);
        return next == outputs.begin() ? *next : next[-1];
    };

    struct Place {
        int32_t way;
        AudioLoop::Call call;
    };
    std::vector<Place> places;
    std::vector<Outputs*> sources;
    int32_t longest = 0, fence = 0;  // all ways, and that of the next sound which isn't plain
    for (auto call = calls.rbegin(); call != calls.rend(); ++call) {
        const ModuleRuntimeRecord& record = *call->record;
        const bool isPlain = IsPlain(record);
        Outputs& own = find(record.mpState);
        int32_t way = std::max({isPlain ? fence : longest, own.readers, own.writer});
        sources.clear();
        for (int32_t i = 0; i < record.mNumInputs; ++i) sources.push_back(&find(record.mppInputs[i]));
        for (const Outputs* source : sources) way = std::max(way, source->writer);
        way += 1;
        own = {own.state, 0, way};
        for (Outputs* source : sources) source->readers = std::max(source->readers, way);
        if (!isPlain) fence = way;
        longest = std::max(longest, way);
        places.push_back({way, *call});
    }
    std::ranges::stable_sort(places, std::greater<>(), &Place::way);
    std::vector<AudioLoop::Call> arranged;
    for (const Place& place : places) arranged.push_back(place.call);
    return arranged;
}
