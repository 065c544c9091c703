// The function pages that need a line or two.

#include "resources/FormIds.h"
#include "views/properties/PageTable.h"

static const PageTable kPlainFunctionPages{
    {FormId::kFunctionMono},
    {FormId::kFunctionPoly},
    {FormId::kFunctionMonoPorts},
    {FormId::kFunctionPolyPorts},
    {FormId::kFunctionActive},
    {FormId::kFunctionActivePorts},
    {FormId::kFunctionButton},
    {FormId::kFunctionKnob},
    {FormId::kFunctionIteration},
    {FormId::kFunctionSnapValue},
    {FormId::kFunctionMidiNoteOut},
    {FormId::kFunctionMidiMonoIn},
    {FormId::kFunctionMidiPolyIn},
    {FormId::kFunctionPitchbend},
    {FormId::kFunctionMidiOut},
    {FormId::kFunctionInternalSend},
    {FormId::kFunctionInternalReceive},
};

namespace LampPage {
enum ControlId : int32_t { kContinuous = 3, kMin = 7, kMax = 9 };
const ControlEventHandler kMaxField =
    BindField(kMax, ModuleSetting("Max Value", &TSModul::GetRangeMax, &TSModul::SetRangeMax));
const ControlEventHandler kMinField =
    BindField(kMin, ModuleSetting("Min Value", &TSModul::GetRangeMin, &TSModul::SetRangeMin));
const PageTable kPages{
    {FormId::kFunctionMeter, {kMaxField, kMinField}},
    {FormId::kFunctionLamp,
     {kMaxField, kMinField,
      BindSwitch(kContinuous, ModuleSetting("Continuous", &TSModul::IsContinuous, &TSModul::SetContinuous))}},
};
}  // namespace LampPage
