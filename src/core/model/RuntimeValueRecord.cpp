/*
 * Ties a board to the one cell whose values it shows; the cell's own pointer decides who has the
 * record.
 */
#include "core/model/RuntimeValueRecord.h"

#include "core/model/Instrument.h"
#include "core/model/Messages.h"

namespace ZA::SDI {

void RuntimeValueRecord::Start(const Instrument& instrument) {
    Stop();
    if (!instrument) return;
    if (instrument.Get()->GetValueRecord()) instrument.Get()->Publish(kRuntimeValuesTaken);
    mInstrument = instrument;
    instrument.Get()->SetValueRecord(this);
}

void RuntimeValueRecord::Stop() {
    // Another record may have taken over the cell since; then its pointer must stay.
    if (IsStarted()) mInstrument.Get()->SetValueRecord(nullptr);
    mInstrument.Reset();
}

bool RuntimeValueRecord::IsStarted() const { return mInstrument && mInstrument.Get()->GetValueRecord() == this; }

std::string RuntimeValueRecord::GetValueText(const OutputPin& pin) const {
    return IsStarted() && pin ? mInstrument.Get()->GetValueText(pin.GetEnd()) : "";
}

}  // namespace ZA::SDI
