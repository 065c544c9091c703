/*
 * Owns the instruments and carries compiled code back to them from the compiler's queue. An
 * instrument's serial goes with its compile request and finds it again when the result arrives.
 * Structures are found by id through plain pointers that don't keep them alive, so each has to
 * leave by RemoveStructure before it is gone.
 */
#include "core/model/Studio.h"

#include <utility>

#include "core/model/Instrument.h"

namespace ZA::SD {

Studio::Studio(const SEC::CodeTargetConfig& target) : mTarget(target) {}
Studio::~Studio() = default;

SDI::Instrument Studio::CreateInstrument(bool isAudio) {
    auto instrument = std::make_unique<Instrument>(*this, isAudio);
    const SDI::Instrument handle(instrument.get());
    mInstruments.emplace(handle.Get()->mSerial, std::move(instrument));
    return handle;
}

void Studio::CloseInstrument(const SDI::Instrument& instrument) {
    // The entry leaves the map before the instrument is destroyed, so a lookup during its
    // destruction no longer finds it.
    if (instrument) mInstruments.extract(instrument.Get()->mSerial);
}

SDI::Structure Studio::FindInstrument(int32_t id) const {
    const auto found = mStructures.find(id);
    return SDI::Structure(found != mStructures.end() && found->second->GetOwner().IsLive() ? found->second : nullptr);
}

void Studio::DeliverCompiledUnits() {
    for (SEC::CompileResult& result : mQueue.TakeResults())
        if (const auto found = mInstruments.find(result.cell); found != mInstruments.end())
            found->second->TakeResult(result);
}

void Studio::DeliverExpectedCode() {
    constexpr std::chrono::milliseconds kPatience{30};
    // Taking the expectation resets it, so the next call doesn't wait again.
    switch (std::exchange(mExpectation, kNothing)) {
        case kNothing: return;
        case kSoon: mQueue.WaitUntilIdle(kPatience); break;
        case kAtOnce: mQueue.WaitUntilIdle(); break;
    }
    DeliverCompiledUnits();
}

int32_t Studio::AddStructure(Structure& structure) {
    // ChangeId can have taken ids ahead of the counter: with the counter at 7 and id 8 taken, the
    // new structure gets 9.
    while (!mStructures.emplace(++mLastId, &structure).second) {
    }
    return mLastId;
}

void Studio::RemoveStructure(const Structure& structure) { mStructures.erase(structure.mId); }

void Studio::ChangeId(Structure& structure, int32_t id) {
    // Claims the new id before giving up the old one, so a taken id, its own included, changes
    // nothing.
    if (id > 0 && mStructures.emplace(id, &structure).second) mStructures.erase(std::exchange(structure.mId, id));
}

void Studio::RequestCompile(const Instrument& instrument, std::shared_ptr<const SEC::FlatList> list) {
    mQueue.Submit(instrument.mSerial, std::move(list), instrument.mSettings.name, mTarget);
}

void Studio::CancelCompile(const Instrument& instrument) { mQueue.Cancel(instrument.mSerial); }

}  // namespace ZA::SD
