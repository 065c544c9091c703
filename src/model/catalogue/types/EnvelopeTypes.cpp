/*
 * Describes the slow modulation sources as constant data: two oscillators, then envelopes from a
 * simple hold up to six ramps. Nearly all envelope ports come from small helpers, so a row reads
 * like the name of its module, stage by stage. Envelopes started by a trigger pair it with an
 * amplitude input, while those started by a gate take their peak from the gate. Event inputs reach
 * their module through handler ids that come in families, and a row has to take its gate, times
 * and levels from ids that belong together. The span at the end publishes the finished array.
 */
#include "model/catalogue/CatalogueTables.h"
#include "resources/PictureIds.h"

// What moves slowly: low-frequency oscillators and envelopes.

namespace catalogue {
namespace {

// The handler is a parameter because the gate decides which family of ids a row uses. Rows with
// kSimpleGate take the kSimple ids for attack, decay, sustain and release. Rows with
// kBreakpointGate or kAhdsrGate use kAttackTime, kDecayTime, kSustainLevel and kReleaseTime, and
// the ramp envelopes have ids of their own. When copying a row, change all of its handlers, not
// just this one.
constexpr InputPortEntry Gate(int32_t handler) {
    return GateIn(handler, "Above 0 starts the envelope and sets its peak, 0 releases it. Wire a Gate to it.");
}

// Used by the H, HR, D and AD envelopes, which run to their end without waiting for a key to be
// released. It is an audio input with the fixed slot 0, so it can stand only once in a row, and
// other audio inputs must keep clear of that slot.
constexpr InputPortEntry Trigger() {
    return AudioIn("Trig", 0, "Trigger", kTrigger, "Each time this signal rises above 0 the envelope starts.");
}

// Goes with Trigger, which only says when to start and carries no level. It has the fixed slot 1,
// next to the trigger's 0. Rows with a Gate leave it out, because there the value of the gate sets
// the peak.
constexpr InputPortEntry EnvelopeAmplitude() {
    return AudioIn("A", 1, "Amplitude", Fader(0, 1, 0.01f, 1), "Height of the envelope, from 0 to 1.");
}

// Times are logarithmic: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s. A fall that slows down never quite ends: its
// time is that of the first 63 %.
constexpr InputPortEntry Time(const char* label, int32_t handler, const char* longName, const char* help) {
    // Each 20 units multiply the time by ten, so a value v stands for 10^(v / 20) ms: 30 is about
    // 32 ms, and the top of the range, 80, is 10 s. One step of 1 makes the time about 12 %
    // longer, wherever it is taken. The value 20 gives every stage built here 10 ms. The help
    // texts of the callers spell out this scale, so a change to it has to be made in them too.
    return EventIn(label, handler, longName, Fader(0, 80, 1, 20), help);
}

// Only the handler varies: kSimpleAttack in the AR, ADR and ADSR rows, kAttackTime in the others.
// The time is that of the whole rise, not of two thirds as for the decay.
constexpr InputPortEntry Attack(int32_t handler) {
    return Time("A", handler, "Attack", "Time of the rise: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

// Takes no handler because the rows with a hold stage, H, HR, AHDSR and AHDBDR, all use kHoldTime.
// None of them belongs to the kSimple family.
constexpr InputPortEntry Hold() {
    return Time("H", HandlerId::kHoldTime, "Hold",
                "Time at the peak: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

// For envelopes with a single fall. The handler is kSimpleDecay beside kSimpleGate and kDecayTime
// elsewhere.
constexpr InputPortEntry Decay(const char* label, int32_t handler) {
    // Two thirds is the rounded form of 63 %, the part of its way that an exponential fall covers
    // in one time constant. At the value 20 a fall from 1 towards 0 is thus near 0.37 after 10 ms
    // and near 0.14 after 20 ms.
    return Time(label, handler, "Decay",
                "Time for two thirds of the fall: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

// This fall has an end, the breakpoint, so its text gives the time of the whole way and not of two
// thirds. It has a handler of its own, kDecay1Time, because SecondDecay already uses kDecayTime in
// the same row.
constexpr InputPortEntry FirstDecay() {
    return Time(
        "D1", HandlerId::kDecay1Time, "Decay 1",
        "Time of the first fall, from the peak to the breakpoint: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

// Shares kDecayTime with the single decay of the D, AD and AHDSR rows. A row may therefore hold
// either this port or a Decay with that handler, but not both, or two inputs would drive the same
// setting.
constexpr InputPortEntry SecondDecay() {
    return Time("D2", HandlerId::kDecayTime, "Decay 2",
                "Time for two thirds of the second fall: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

// Used by envelopes whose release slows down as it falls. The ramp envelopes have RampRelease
// instead, whose time covers the whole way to silence.
constexpr InputPortEntry Release(const char* label, int32_t handler) {
    return Time(
        label, handler, "Release",
        "Time for two thirds of the fall to silence, after the gate: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

// Stands between FirstDecay and SecondDecay in each row that has it, in the order in which the
// stages run. The handler is fixed, as only the envelopes with kBreakpointGate have such a level.
constexpr InputPortEntry EnvelopeBreakpoint() {
    return EventIn("B", HandlerId::kBreakLevel, "Breakpoint", Fader(0, 1, 0.01f, 0.5f),
                   "Level at which the first fall turns into the second, from 0 to 1.");
}

// The handler is kSimpleSustain for DSR and ADSR and kSustainLevel for the other rows with a
// sustain. In DBDSR and ADBDSR its value equals that of the breakpoint, 0.5, so the two levels
// differ only after one of them has been moved.
constexpr InputPortEntry Sustain(int32_t handler) {
    return EventIn("S", handler, "Sustain", Fader(0, 1, 0.01f, 0.5f),
                   "Level that is held until the gate closes, from 0 to 1.");
}

// Makes the time of each ramp before the release. With the value 20 a ramp lasts 10 ms, so the
// sustain is reached after 30 ms in 4-Ramp, 40 ms in 5-Ramp and 50 ms in 6-Ramp.
constexpr InputPortEntry RampTime(const char* label, int32_t handler, const char* longName) {
    return Time(label, handler, longName, "Time of this ramp: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

// The last ramp of each ramp envelope. It has a time but no level port, since it leads to silence,
// and its help text promises the full fall within that time, unlike that of Release.
constexpr InputPortEntry RampRelease(int32_t handler) {
    return Time("TR", handler, "Release",
                "Time of the fall to silence, after the gate: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

// Sets where a ramp ends, and with it where the next one starts. The value is 1 for all of these
// levels and for the sustain too, so an envelope left as it is rises in its first ramp and stays
// up until the release.
constexpr InputPortEntry RampLevel(const char* label, int32_t handler, const char* longName) {
    return EventIn(label, handler, longName, Fader(0, 1, 0.01f, 1), "Level at the end of this ramp, from 0 to 1.");
}

// This is the end level of the last ramp before the release, so its handler continues the
// numbering of the levels: kRampLevel3 in 4-Ramp, kRampLevel4 in 5-Ramp and kRampLevel5 in 6-Ramp.
// A longer envelope turns the old sustain id into an ordinary RampLevel and takes the next id for
// this port.
constexpr InputPortEntry RampSustain(int32_t handler) {
    return EventIn("LS", handler, "Sustain Level", Fader(0, 1, 0.01f, 1),
                   "Level that is held while the gate is open, from 0 to 1.");
}

// The output number is a parameter because the ramp envelopes give 0 to their stage output St and
// deliver the envelope at 1. The other rows that use this helper pass 0. The H envelope does
// without it, as its output is a GateOut that sends events too.
constexpr OutputPortEntry Envelope(int32_t word) { return AudioOut("Out", word, "The envelope."); }

// Each output number stays below its row's mNumStateWords. All rows with kSimpleGate have 14
// words, whichever stages they show, and the ramp envelopes need two more for each extra ramp: 12,
// 14, 16. The text of St also depends on the number of ramps, as the held stage is reported as 4,
// 5 or 6, so adapt it when a ramp row is copied. The envelope rows set kGraphView, while LFO and
// Slow Random leave the panel view at its default and set mRate instead.
constexpr ModuleDescriptor kEnvelopeRows[] = {
    {
        .mType = ModuleType::kLFO,
        .mName = "LFO",
        .mIconPicture = PictureId::kBoxLfo,
        .mInPorts = {{
            AudioIn("F", 0, "Frequency", Fader(0, 10, 0.1f, 1), "Periods per second."),
            AudioIn("A", 1, "Amplitude", Fader(0, 1, 0.01f, 1), "Depth of the movement, from 0 to 1."),
            AudioIn("W", 2, "Width", Fader(-0.98f, 0.98f, 0.02f),
                    "Symmetry of the waves: 0 is even, towards the ends the triangle becomes a sawtooth."),
            AudioIn("Snc", 3, "Sync", kTrigger,
                    "Each time this signal rises above 0 the waves start again at the phase Ph."),
            AudioIn("Ph", 4, "Phase", kSignal,
                    "Where in their period the waves start again after a sync, from -1 to 1."),
        }},
        .mOutPorts = {{
            EventOut("Sin", 0, "A soft wave."),
            EventOut("Tri", 1, "A triangle."),
            EventOut("Pls", 2, "A pulse."),
        }},
        .mNumStateWords = 6,
        .mRate = PerControlStep(2),
        .mInfo = "A slow wave for vibrato, tremolo and filter sweeps.",
    },
    {
        .mType = ModuleType::kSlowRandom,
        .mName = "Slow Random",
        .mIconPicture = PictureId::kBoxSlowRandom,
        .mInPorts = {{
            AudioIn("F", 0, "Frequency", Fader(0, 10, 0.1f, 1), "How fast it moves, in Hz."),
            AudioIn("A", 1, "Amplitude", Fader(0, 1, 0.01f, 1), "How far it moves, from 0 to 1."),
        }},
        .mOutPorts = {{EventOut("Out", 0, "The random value, from -A to A.")}},
        .mNumStateWords = 3,
        .mRate = PerControlStep(1),
        .mInfo = "Wanders about at random. A little of it on pitch and filter brings a sound to life.",
    },
    {
        .mType = ModuleType::kEnvelopeH,
        .mName = "H - Env",
        .mIconPicture = PictureId::kBoxEnvelopeH,
        .mInPorts = {{Trigger(), EnvelopeAmplitude(), Hold()}},
        .mOutPorts = {{GateOut("Out", 0, "The envelope.")}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 6,
        .mInfo = "Hold. Up at the trigger, down after a time. Its output also sends events, so it makes gates of a "
                 "fixed length.",
    },
    {
        .mType = ModuleType::kEnvelopeHR,
        .mName = "HR - Env",
        .mIconPicture = PictureId::kBoxEnvelopeHr,
        .mInPorts = {{Trigger(), EnvelopeAmplitude(), Hold(), Release("R", HandlerId::kReleaseTime)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 7,
        .mInfo = "Hold, release. Stays up for a time after the trigger, then fades.",
    },
    {
        .mType = ModuleType::kEnvelopeD,
        .mName = "D - Env",
        .mIconPicture = PictureId::kBoxEnvelopeD,
        .mInPorts = {{Trigger(), EnvelopeAmplitude(), Decay("D", HandlerId::kDecayTime)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 4,
        .mInfo = "Decay. Up at the trigger, then it fades. For drums and plucked strings.",
    },
    {
        .mType = ModuleType::kEnvelopeDR,
        .mName = "DR - Env",
        .mIconPicture = PictureId::kBoxEnvelopeDr,
        .mInPorts = {{Gate(HandlerId::kSimpleGate), Decay("D", HandlerId::kSimpleDecay),
                      Release("R", HandlerId::kSimpleRelease)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Decay, release. Fades while the key is held, and at another speed after it. For pianos and guitars.",
    },
    {
        .mType = ModuleType::kEnvelopeDSR,
        .mName = "DSR - Env",
        .mIconPicture = PictureId::kBoxEnvelopeDsr,
        .mInPorts = {{Gate(HandlerId::kSimpleGate), Decay("D", HandlerId::kSimpleDecay),
                      Sustain(HandlerId::kSimpleSustain), Release("R", HandlerId::kSimpleRelease)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Decay, sustain, release. An ADSR that starts at once.",
    },
    {
        .mType = ModuleType::kEnvelopeDBDR,
        .mName = "DBDR - Env",
        .mIconPicture = PictureId::kBoxEnvelopeDbdr,
        .mInPorts = {{Gate(HandlerId::kBreakpointGate), FirstDecay(), EnvelopeBreakpoint(), SecondDecay(),
                      Release("R", HandlerId::kReleaseTime)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Decay, breakpoint, decay, release. Two falls in a row: a hard start and a long tail.",
    },
    {
        .mType = ModuleType::kEnvelopeDBDSR,
        .mName = "DBDSR - Env",
        .mIconPicture = PictureId::kBoxEnvelopeDbdsr,
        .mInPorts = {{Gate(HandlerId::kBreakpointGate), FirstDecay(), EnvelopeBreakpoint(), SecondDecay(),
                      Sustain(HandlerId::kSustainLevel), Release("R", HandlerId::kReleaseTime)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Decay, breakpoint, decay, sustain, release.",
    },
    {
        .mType = ModuleType::kEnvelopeAD,
        .mName = "AD - Env",
        .mIconPicture = PictureId::kBoxEnvelopeAd,
        .mInPorts = {{Trigger(), EnvelopeAmplitude(), Attack(HandlerId::kAttackTime),
                      Decay("D", HandlerId::kDecayTime)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 8,
        .mInfo = "Attack, decay. Rises after the trigger and fades, however long the key is held.",
    },
    {
        .mType = ModuleType::kEnvelopeAR,
        .mName = "AR - Env",
        .mIconPicture = PictureId::kBoxEnvelopeAr,
        .mInPorts = {{Gate(HandlerId::kSimpleGate), Attack(HandlerId::kSimpleAttack),
                      Release("R", HandlerId::kSimpleRelease)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Attack, release. Rises, stays up while the key is held, then fades. For organs and pads.",
    },
    {
        .mType = ModuleType::kEnvelopeADR,
        .mName = "ADR - Env",
        .mIconPicture = PictureId::kBoxEnvelopeAdr,
        .mInPorts = {{Gate(HandlerId::kSimpleGate), Attack(HandlerId::kSimpleAttack),
                      Decay("D", HandlerId::kSimpleDecay), Release("R", HandlerId::kSimpleRelease)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Attack, decay, release. Rises, fades while the key is held, and at another speed after it.",
    },
    {
        .mType = ModuleType::kEnvelopeADSR,
        .mName = "ADSR - Env",
        .mIconPicture = PictureId::kBoxEnvelopeAdsr,
        .mInPorts = {{Gate(HandlerId::kSimpleGate), Attack(HandlerId::kSimpleAttack),
                      Decay("D", HandlerId::kSimpleDecay), Sustain(HandlerId::kSimpleSustain),
                      Release("R", HandlerId::kSimpleRelease)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Attack, decay, sustain, release. The envelope for nearly everything.",
    },
    {
        .mType = ModuleType::kEnvelopeADBDR,
        .mName = "ADBDR - Env",
        .mIconPicture = PictureId::kBoxEnvelopeAdbdr,
        .mInPorts = {{Gate(HandlerId::kBreakpointGate), Attack(HandlerId::kAttackTime), FirstDecay(),
                      EnvelopeBreakpoint(), SecondDecay(), Release("R", HandlerId::kReleaseTime)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Attack, decay, breakpoint, decay, release.",
    },
    {
        .mType = ModuleType::kEnvelopeADBDSR,
        .mName = "ADBDSR-Env",
        .mIconPicture = PictureId::kBoxEnvelopeAdbdsr,
        .mInPorts = {{Gate(HandlerId::kBreakpointGate), Attack(HandlerId::kAttackTime), FirstDecay(),
                      EnvelopeBreakpoint(), SecondDecay(), Sustain(HandlerId::kSustainLevel),
                      Release("R", HandlerId::kReleaseTime)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Attack, decay, breakpoint, decay, sustain, release.",
    },
    {
        .mType = ModuleType::kEnvelopeAHDSR,
        .mName = "AHDSR - Env",
        .mIconPicture = PictureId::kBoxEnvelopeAhdsr,
        .mInPorts = {{Gate(HandlerId::kAhdsrGate), Attack(HandlerId::kAttackTime), Hold(),
                      Decay("D", HandlerId::kDecayTime), Sustain(HandlerId::kSustainLevel),
                      Release("R", HandlerId::kReleaseTime)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 12,
        .mInfo = "Attack, hold, decay, sustain, release. An ADSR that rests at its peak.",
    },
    {
        .mType = ModuleType::kEnvelopeAHDBDR,
        .mName = "AHDBDR - Env",
        .mIconPicture = PictureId::kBoxEnvelopeAhdbdr,
        .mInPorts = {{Gate(HandlerId::kBreakpointGate), Attack(HandlerId::kAttackTime), Hold(), FirstDecay(),
                      EnvelopeBreakpoint(), SecondDecay(), Release("R", HandlerId::kReleaseTime)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 16,
        .mInfo = "Attack, hold, decay, breakpoint, decay, release.",
    },
    {
        .mType = ModuleType::kEnvelope4Ramp,
        .mName = "4-Ramp - Env",
        .mIconPicture = PictureId::kBoxEnvelope4Ramp,
        .mInPorts = {{
            Gate(HandlerId::kRampGate),
            RampTime("T1", HandlerId::kRampTime1, "Time 1"),
            RampLevel("L1", HandlerId::kRampLevel1, "Level 1"),
            RampTime("T2", HandlerId::kRampTime2, "Time 2"),
            RampLevel("L2", HandlerId::kRampLevel2, "Level 2"),
            RampTime("T3", HandlerId::kRampTime3, "Time 3"),
            RampSustain(HandlerId::kRampLevel3),
            RampRelease(HandlerId::kRampReleaseTime),
        }},
        .mOutPorts = {{
            Envelope(1),
            EventOut("St", 0, "The stage: number of the ramp, 4 while it is held, -1 in the release, 0 at rest."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 12,
        .mInfo = "An envelope of four straight ramps. The last one leads to silence after the gate closes.",
    },
    {
        .mType = ModuleType::kEnvelope5Ramp,
        .mName = "5-Ramp - Env",
        .mIconPicture = PictureId::kBoxEnvelope5Ramp,
        .mInPorts = {{
            Gate(HandlerId::kRampGate),
            RampTime("T1", HandlerId::kRampTime1, "Time 1"),
            RampLevel("L1", HandlerId::kRampLevel1, "Level 1"),
            RampTime("T2", HandlerId::kRampTime2, "Time 2"),
            RampLevel("L2", HandlerId::kRampLevel2, "Level 2"),
            RampTime("T3", HandlerId::kRampTime3, "Time 3"),
            RampLevel("L3", HandlerId::kRampLevel3, "Level 3"),
            RampTime("T4", HandlerId::kRampTime4, "Time 4"),
            RampSustain(HandlerId::kRampLevel4),
            RampRelease(HandlerId::kRampReleaseTime),
        }},
        .mOutPorts = {{
            Envelope(1),
            EventOut("St", 0, "The stage: number of the ramp, 5 while it is held, -1 in the release, 0 at rest."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "An envelope of five straight ramps. The last one leads to silence after the gate closes.",
    },
    {
        .mType = ModuleType::kEnvelope6Ramp,
        .mName = "6-Ramp - Env",
        .mIconPicture = PictureId::kBoxEnvelope6Ramp,
        .mInPorts = {{
            Gate(HandlerId::kRampGate),
            RampTime("T1", HandlerId::kRampTime1, "Time 1"),
            RampLevel("L1", HandlerId::kRampLevel1, "Level 1"),
            RampTime("T2", HandlerId::kRampTime2, "Time 2"),
            RampLevel("L2", HandlerId::kRampLevel2, "Level 2"),
            RampTime("T3", HandlerId::kRampTime3, "Time 3"),
            RampLevel("L3", HandlerId::kRampLevel3, "Level 3"),
            RampTime("T4", HandlerId::kRampTime4, "Time 4"),
            RampLevel("L4", HandlerId::kRampLevel4, "Level 4"),
            RampTime("T5", HandlerId::kRampTime5, "Time 5"),
            RampSustain(HandlerId::kRampLevel5),
            RampRelease(HandlerId::kRampReleaseTime),
        }},
        .mOutPorts = {{
            Envelope(1),
            EventOut("St", 0, "The stage: number of the ramp, 6 while it is held, -1 in the release, 0 at rest."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 16,
        .mInfo = "An envelope of six straight ramps. The last one leads to silence after the gate closes.",
    },
};

}  // namespace

// Points at the array above without copying it and takes the number of rows from its type, so a
// new envelope only has to be added to the array. The rows keep their written order in the span,
// which puts the two oscillators before the envelopes.
constexpr std::span<const ModuleDescriptor> kEnvelopeTypes = kEnvelopeRows;

}  // namespace catalogue
