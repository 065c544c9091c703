#pragma once
#include <algorithm>
#include <map>
#include <unordered_map>

#include "core/compiler/CompileQueue.h"
#include "core/model/Handles.h"

namespace ZA::SD {

// The instruments of one ensemble, and the compiler that works for them.
class Studio {
public:
    explicit Studio(const SEC::CodeTargetConfig& target);
    ~Studio();

    SDI::Instrument CreateInstrument(bool isAudio);  // until CloseInstrument
    void CloseInstrument(const SDI::Instrument& instrument);
    SDI::Structure FindInstrument(int32_t id) const;  // the structure with that id; an instrument goes by its root's

    void DeliverCompiledUnits();
    bool GetCompileProgress(float& progress) const { return mQueue.GetProgress(progress); }  // until all is delivered
    void WaitUntilCompilerIdle() { mQueue.WaitUntilIdle(); }

    // The code of a step in the history doesn't wait for the next tick. The end of the step waits a moment for it, or
    // as long as it takes when the cell would be silent without it.
    enum Expectation { kNothing, kSoon, kAtOnce };
    void ExpectCode(Expectation expectation) { mExpectation = std::max(mExpectation, expectation); }
    void DeliverExpectedCode();

    // For the model's own objects
    int32_t NewSerial() { return ++mLastSerial; }
    int32_t AddStructure(Structure& structure);  // its id
    void RemoveStructure(const Structure& structure);
    void ChangeId(Structure& structure, int32_t id);  // unless that is taken
    void RequestCompile(const Instrument& instrument, std::shared_ptr<const SEC::FlatList> list);
    void CancelCompile(const Instrument& instrument);

private:
    const SEC::CodeTargetConfig mTarget;
    SEC::CompileQueue mQueue;
    Expectation mExpectation = kNothing;
    int32_t mLastSerial = 0;
    int32_t mLastId = 0;
    std::unordered_map<int32_t, Structure*> mStructures;          // by id
    std::map<int32_t, std::unique_ptr<Instrument>> mInstruments;  // by serial
};

}  // namespace ZA::SD
