#pragma once
#include "core/model/Handles.h"

namespace ZA::SDI {

// Debug Mode: while a board has one started, the cell keeps the value of every output for it. A cell has one at most:
// starting another sends kRuntimeValuesTaken first.
class RuntimeValueRecord {
public:
    RuntimeValueRecord() = default;
    ~RuntimeValueRecord() { Stop(); }
    RuntimeValueRecord(const RuntimeValueRecord&) = delete;
    RuntimeValueRecord& operator=(const RuntimeValueRecord&) = delete;

    void Start(const Instrument& instrument);
    void Stop();
    bool IsStarted() const;

    // In the first voice; of an array, its size. Empty while the cell doesn't run.
    std::string GetValueText(const OutputPin& pin) const;

private:
    Instrument mInstrument;
};

}  // namespace ZA::SDI
