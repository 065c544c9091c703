#pragma once

#include <span>

#include "model/catalogue/ModuleDescriptor.h"

// The catalogue's tables, one file per group of types, and the words they are written in. A record reads like the
// module's data sheet; ids and sizes must fit the kernels and event handlers of the type.
namespace catalogue {

extern const std::span<const ModuleDescriptor> kStructureTypes, kPanelTypes, kMidiTypes, kMathTypes, kSignalPathTypes,
    kOscillatorTypes, kSamplerTypes, kSequencerTypes, kEnvelopeTypes, kFilterTypes, kDelayTypes, kAudioModifierTypes,
    kEventProcessingTypes, kAuxiliaryTypes;

// The control that "Create Control" makes for an input, and its range.
struct Control {
    float mMin, mMax, mStep, mDefault;
    ControlCreationKind mKind;
};

constexpr Control Fader(float min, float max, float step, float value = 0) { return {min, max, step, value, kFader}; }
constexpr Control Level(float min, float max, float step, float value = 0) {
    return {min, max, step, value, kLevelFader};
}
constexpr Control GrainTime(float min, float max, float step, float value = 0) {
    return {min, max, step, value, kGrainTimeFader};
}
constexpr Control kSignal = {-1, 1, 0.02f, 0, kFader};
constexpr Control kTrigger = {0, 1, 1, 0, kTriggerButton};
constexpr Control kGate = {0, 1, 1, 0, kGateButton};
constexpr Control kToggle = {0, 1, 1, 0, kToggleButton};

constexpr InputPortEntry MakeInput(PortKind kind, const char* label, int32_t id, const char* longName, Control control,
                                   const char* help) {
    return {.mLabel = label,
            .mKind = kind,
            .mId = id,
            .mLongName = longName,
            .mMin = control.mMin,
            .mMax = control.mMax,
            .mStep = control.mStep,
            .mDefault = control.mDefault,
            .mCreateControl = control.mKind,
            .mHelp = help};
}

// An input has one value per voice, a "mono" one a single value for all. The id is the event handler's, or the
// input's place among the audio inputs.
constexpr InputPortEntry AudioIn(const char* label, int32_t id, const char* longName, Control control,
                                 const char* help) {
    return MakeInput(kPolyAudio, label, id, longName, control, help);
}
constexpr InputPortEntry MonoAudioIn(const char* label, int32_t id, const char* longName, Control control,
                                     const char* help) {
    return MakeInput(kMonoAudio, label, id, longName, control, help);
}
constexpr InputPortEntry EventIn(const char* label, int32_t id, const char* longName, Control control,
                                 const char* help) {
    return MakeInput(kPolyEvent, label, id, longName, control, help);
}
constexpr InputPortEntry MonoEventIn(const char* label, int32_t id, const char* longName, Control control,
                                     const char* help) {
    return MakeInput(kMonoEvent, label, id, longName, control, help);
}

// The id is the state word of an audio output, or the place of an event output among the connection lists.
constexpr OutputPortEntry AudioOut(const char* label, int32_t id, const char* help) {
    return {.mLabel = label, .mKind = kPolyAudio, .mId = id, .mHelp = help};
}
constexpr OutputPortEntry MonoAudioOut(const char* label, int32_t id, const char* help) {
    return {.mLabel = label, .mKind = kMonoAudio, .mId = id, .mHelp = help};
}
constexpr OutputPortEntry EventOut(const char* label, int32_t id, const char* help) {
    return {.mLabel = label, .mKind = kPolyEvent, .mId = id, .mHelp = help};
}
constexpr OutputPortEntry GateOut(const char* label, int32_t id, const char* help) {
    OutputPortEntry entry = EventOut(label, id, help);
    entry.mIsGate = true;
    return entry;
}
constexpr OutputPortEntry MonoEventOut(const char* label, int32_t id, const char* help) {
    return {.mLabel = label, .mKind = kMonoEvent, .mId = id, .mHelp = help};
}
constexpr OutputPortEntry MonoGateOut(const char* label, int32_t id, const char* help) {
    OutputPortEntry entry = MonoEventOut(label, id, help);
    entry.mIsGate = true;
    return entry;
}

// The user may give the port a label of its own.
template <class Entry>
constexpr Entry Renamable(Entry entry) {
    entry.mRenamable = true;
    return entry;
}

constexpr InputPortEntry GateIn(int32_t handler, const char* help) {
    InputPortEntry entry = EventIn("G", handler, "Gate", kGate, help);
    entry.mIsGate = true;
    return entry;
}

// An input that only acts when an event comes.
constexpr InputPortEntry KeepsValue(InputPortEntry entry) {
    entry.mKeepsValue = true;
    return entry;
}

// An input where a 0 says as much as any other value: it gets none that nobody has sent.
constexpr InputPortEntry HearsOnlyEvents(InputPortEntry entry) {
    entry.mIsStart = true;
    return entry;
}

// An input where every event starts something, a 0 too.
constexpr InputPortEntry StartIn(const char* label, int32_t id, const char* longName, Control control,
                                 const char* help) {
    return HearsOnlyEvents(KeepsValue(EventIn(label, id, longName, control, help)));
}

constexpr InputPortEntry WithSpare(InputPortEntry entry, float value) {
    entry.mSpareValue = value;
    return entry;
}

// What a terminal, macro or core cell shows of a port that the user made: label and info are the user's.
template <class Entry>
constexpr Entry Template(Entry entry) {
    entry.mRenamable = true;
    entry.mInfoEditable = true;
    return entry;
}

constexpr RateConstant PerSample(float factor) { return {RateConstant::kPerSample, factor}; }
constexpr RateConstant PerControlStep(float factor) { return {RateConstant::kPerControlStep, factor}; }
constexpr RateConstant SamplesIn(float seconds) { return {RateConstant::kSamplesIn, seconds}; }
constexpr RateConstant kLevelFall = {RateConstant::kLevelFall, 0.75f};

}  // namespace catalogue
