/*
 * Chooses which page of the function tab a module gets, and hands core modules to a page of their
 * own. GetPageForModule tests the special cases first, then searches a static table that groups
 * module types by form, and falls back to one general form. ShowCoreModule bypasses that choice:
 * it turns to the core page and passes the property set on to it. To give a module type a
 * different page, move its entry in the table.
 */
#include "views/properties/function/PropertiesFunctionForm.h"

#include <algorithm>

#include "resources/FormIds.h"
#include "views/properties/KXPropertiesForm.h"

namespace {

// One form and the module types that share it.
struct PageOfTypes {
    int32_t form;
    std::vector<int32_t> types;
};

// The table is built on the first call and handed out by reference afterwards. The search stops at
// the first page that lists a type, so a type entered twice would get the earlier page.
const std::vector<PageOfTypes>& GetFunctionPages() {
    using namespace ModuleType;
    static const std::vector<PageOfTypes> pages = {
        {FormId::kFunctionMacro, {kMacro, kStackedMacro}},
        {FormId::kFunctionMono,
         {kIn, kOut, kSongPosition, kAudioVoiceCombiner, kEventVoiceCombiner, kSelectMax, kSelectMin, kToVoice,
          kFromVoice, kTempoInfo, kVoiceInfo, kSystemInfo, kSpread}},
        {FormId::kFunctionInstrument, {kInstrument}},
        {FormId::kFunctionActive,
         {kSend, kRgbLamp, kPanelIndex, kMaster, kTuning, kNoteRange, kMidiChannel, kSetRandom}},
        {FormId::kFunctionReceive, {kReceive}},
        {FormId::kFunctionActivePorts, {kOscSend}},
        {FormId::kFunctionMonoPorts, {kOscReceive}},
        {FormId::kFunctionKnob, {ModuleType::kFader}},
        {FormId::kFunctionButton, {kButton}},
        {FormId::kFunctionList, {kList}},
        {FormId::kFunctionSwitch, {kSwitch}},
        {FormId::kFunctionXy, {kXY}},
        {FormId::kFunctionScope, {kScope}},
        {FormId::kFunctionLamp, {kLamp, kLevelLamp}},
        {FormId::kFunctionMeter, {kMeter, kLevelMeter}},
        {FormId::kFunctionPicture, {kPicture}},
        {FormId::kFunctionMultiPicture, {kMultiPicture}},
        {FormId::kEmpty, {kText}},
        {FormId::kFunctionMultiText, {kMultiText}},
        {FormId::kFunctionMidiPolyIn, {kNotePitch, kGate, kOnVelocity, kOffVelocity, kPolyAftertouch}},
        {FormId::kFunctionPitchbend, {kPitchBend, kChannelMessage}},
        {FormId::kFunctionMidiMonoIn, {kSingleTriggerGate, kChannelAftertouch, kProgramChange}},
        {FormId::kFunctionNoteGate, {kSelectedGate}},
        {FormId::kFunctionController, {kController, kSelectedPolyAftertouch}},
        {FormId::kFunctionClock, {kStartStop, kClock}},
        {FormId::kFunctionMidiNoteOut, {kNoteOut, kPolyAftertouchOut}},
        {FormId::kFunctionMidiOut,
         {kPitchBendOut, kChannelAftertouchOut, kProgramChangeOut, kStartStopOut, kClockOut, kSongPositionOut}},
        {FormId::kFunctionControllerOut, {kControllerOut}},
        {FormId::kFunctionAftertouchOut, {kSelectedPolyAftertouchOut}},
        {FormId::kFunctionConstant, {kConstant}},
        {FormId::kFunctionPolyPorts, {kAdd, kMultiply, kMixer, kStereoMixer, kRelay, kRouter12, kMerge}},
        {FormId::kFunctionRelay, {kSelector, kDistributor}},
        {FormId::kFunctionCrossfade, {kCrossfade, kStereoPan}},
        {FormId::kFunctionRouter, {kRouterM1, kRouter1M}},
        {FormId::kFunctionRamp, {kRampOsc}},
        {FormId::kFunctionTable, {kAudioTable, kEventTable}},
        {FormId::kFunctionSampler, {kSampler, kSamplerFM}},
        {FormId::kFunctionLoopSampler, {kSamplerLoop}},
        {FormId::kFunctionResampler, {kResynth, kPitchFormer, kBeatLoop}},
        {FormId::kFunctionGrainCloud, {kGrainCloud}},
        {FormId::kFunctionLookup, {kSampleLookup}},
        {FormId::kFunctionSync, {kSyncPulse}},
        {FormId::kFunctionLadder, {kLadder, kLadderFM}},
        {FormId::kFunctionDelay, {kSingleDelay, kMultiTapDelay, kDiffuserDelay, kGrainDelay}},
        {FormId::kFunctionCloudDelay, {kCloudDelay}},
        {FormId::kFunctionIteration, {kIteration}},
        {FormId::kFunctionTapedeck, {kMonoTape, kStereoTape}},
        {FormId::kFunctionSmoother, {kAudioSmoother, kEventSmoother}},
        {FormId::kFunctionSnapshot, {kSnapshot}},
        {FormId::kFunctionSnapValue, {kSnapValue}},
        {FormId::kFunctionMouseArea, {kMouseArea}},
        {FormId::kFunctionPolyDisplay, {kPolyDisplay}},
        {FormId::kFunctionMultiDisplay, {kMultiDisplay}},
        {FormId::kFunctionSnapArray, {kSnapValueArray}},
        {FormId::kFunctionInternalReceive, {kICReceive}},
        {FormId::kFunctionInternalSend, {kICSend}},
        {FormId::kFunctionMidiMessage, {kChannelMessageOut}},
    };
    return pages;
}

}  // namespace

// The order of the tests matters. An ensemble root is recognised before its type is looked at.
// kSingleDelay also stands in the table under kFunctionDelay, so its test must come before the
// search: with mAdaptState at kAudio it falls through to kFunctionDelay, with another state it
// gets kFunctionEventDelay.
int32_t PropertiesFunctionForm::GetPageForModule(const TSModul& module) const {
    if (module.IsEnsembleRoot()) return FormId::kFunctionEnsemble;
    if (module.mType == ModuleType::kSingleDelay && module.mAdaptState != TSModul::kAudio)
        return FormId::kFunctionEventDelay;
    for (const PageOfTypes& page : GetFunctionPages())
        if (std::ranges::count(page.types, module.mType) > 0) return page.form;
    // Types that are not in the table end here, so a new module type shows the general page until
    // it is entered above.
    return FormId::kFunctionPoly;
}

// TurnTo gives back the page as a general form. The cast yields null if that page is not a
// KXPropertiesForm, and the item is then dropped without an error.
void PropertiesFunctionForm::ShowCoreModule(const ZA::SDI::PropertySet& item) {
    if (auto* page = dynamic_cast<KXPropertiesForm*>(&TurnTo(FormId::kFunctionCore))) page->SetCoreTarget(item);
}
