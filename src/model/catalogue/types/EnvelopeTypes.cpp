#include "model/catalogue/CatalogueTables.h"

// What moves slowly: low-frequency oscillators and envelopes.

namespace catalogue {
namespace {

constexpr InputPortEntry Gate(int32_t handler) {
    return EventIn("G", handler, "Gate", kGate,
                   "Above 0 starts the envelope and sets its peak, 0 releases it. Wire a Gate to it.");
}

constexpr InputPortEntry Trigger() {
    return AudioIn("Trig", 0, "Trigger", kTrigger, "Each time this signal rises above 0 the envelope starts.");
}

constexpr InputPortEntry EnvelopeAmplitude() {
    return AudioIn("A", 1, "Amplitude", Fader(0, 1, 0.01f, 1), "Height of the envelope, from 0 to 1.");
}

// Times are logarithmic: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.
constexpr InputPortEntry Time(const char* label, int32_t handler, const char* longName, const char* help) {
    return EventIn(label, handler, longName, Fader(0, 80, 1, 20), help);
}

constexpr InputPortEntry Attack(int32_t handler) {
    return Time("A", handler, "Attack", "Time of the rise: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

constexpr InputPortEntry Hold() {
    return Time("H", 66, "Hold", "Time at the peak: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

constexpr InputPortEntry Decay(const char* label, int32_t handler) {
    return Time(label, handler, "Decay", "Time of the fall: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

constexpr InputPortEntry FirstDecay() {
    return Time("D1", 69, "Decay 1",
                "Time of the first fall, from the peak to 0: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

constexpr InputPortEntry SecondDecay() {
    return Time("D2", 68, "Decay 2", "Time of the second fall: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

constexpr InputPortEntry Release(const char* label, int32_t handler) {
    return Time(label, handler, "Release",
                "Time of the fall to silence after the gate: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

constexpr InputPortEntry EnvelopeBreakpoint() {
    return EventIn("B", 72, "Breakpoint", Fader(0, 1, 0.01f, 0.5f),
                   "Level at which the first fall turns into the second, from 0 to 1.");
}

constexpr InputPortEntry Sustain(int32_t handler) {
    return EventIn("S", handler, "Sustain", Fader(0, 1, 0.01f, 0.5f),
                   "Level that is held until the gate closes, from 0 to 1.");
}

constexpr InputPortEntry RampTime(const char* label, int32_t handler, const char* longName) {
    return Time(label, handler, longName, "Time of this ramp: 0 is 1 ms, 20 is 10 ms, 40 is 100 ms, 60 is 1 s.");
}

constexpr InputPortEntry RampLevel(const char* label, int32_t handler, const char* longName) {
    return EventIn(label, handler, longName, Fader(0, 1, 0.01f, 1), "Level at the end of this ramp, from 0 to 1.");
}

constexpr OutputPortEntry Envelope(int32_t word) { return AudioOut("Out", word, "The envelope."); }

constexpr ModuleDescriptor kEnvelopeRows[] = {
    {
        .mType = 260,
        .mName = "LFO",
        .mIconPicture = 2260,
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
        .mNumEventOutputLists = 3,
        .mNumInputPointers = 5,
        .mNumStateWords = 6,
        .mInfo = "A slow wave for vibrato, tremolo and filter sweeps.",
    },
    {
        .mType = 261,
        .mName = "Slow Random",
        .mIconPicture = 2261,
        .mInPorts = {{
            AudioIn("F", 0, "Frequency", Fader(0, 10, 0.1f, 1), "How fast it moves, in Hz."),
            AudioIn("A", 1, "Amplitude", Fader(0, 1, 0.01f, 1), "How far it moves, from 0 to 1."),
        }},
        .mOutPorts = {{EventOut("Out", 0, "The random value, from -A to A.")}},
        .mNumEventOutputLists = 1,
        .mNumInputPointers = 2,
        .mNumStateWords = 3,
        .mInfo = "Wanders about at random. A little of it on pitch and filter brings a sound to life.",
    },
    {
        .mType = 262,
        .mName = "H - Env",
        .mIconPicture = 2262,
        .mInPorts = {{Trigger(), EnvelopeAmplitude(), Hold()}},
        .mOutPorts = {{EventOut("Out", 0, "The envelope.")}},
        .mPanelViewKind = kGraphView,
        .mNumEventOutputLists = 1,
        .mNumInputPointers = 2,
        .mNumStateWords = 6,
        .mInfo = "Hold. Up at the trigger, down after a time. Its output also sends events, so it makes gates of a "
                 "fixed length.",
    },
    {
        .mType = 263,
        .mName = "HR - Env",
        .mIconPicture = 2263,
        .mInPorts = {{Trigger(), EnvelopeAmplitude(), Hold(), Release("R", 70)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumInputPointers = 2,
        .mNumStateWords = 7,
        .mInfo = "Hold, release. Stays up for a time after the trigger, then fades.",
    },
    {
        .mType = 264,
        .mName = "D - Env",
        .mIconPicture = 2264,
        .mInPorts = {{Trigger(), EnvelopeAmplitude(), Decay("D", 68)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumInputPointers = 2,
        .mNumStateWords = 4,
        .mInfo = "Decay. Up at the trigger, then it fades. For drums and plucked strings.",
    },
    {
        .mType = 265,
        .mName = "DR - Env",
        .mIconPicture = 2265,
        .mInPorts = {{Gate(226), Decay("D", 228), Release("R", 229)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Decay, release. Fades while the key is held, and at another speed after it. For pianos and guitars.",
    },
    {
        .mType = 266,
        .mName = "DSR - Env",
        .mIconPicture = 2266,
        .mInPorts = {{Gate(226), Decay("D", 228), Sustain(230), Release("R", 229)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Decay, sustain, release. An ADSR that starts at once.",
    },
    {
        .mType = 267,
        .mName = "DBDR - Env",
        .mIconPicture = 2267,
        .mInPorts = {{Gate(64), FirstDecay(), EnvelopeBreakpoint(), SecondDecay(), Release("R", 70)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Decay, breakpoint, decay, release. Two falls in a row: a hard start and a long tail.",
    },
    {
        .mType = 268,
        .mName = "DBDSR - Env",
        .mIconPicture = 2268,
        .mInPorts = {{Gate(64), FirstDecay(), EnvelopeBreakpoint(), SecondDecay(), Sustain(71), Release("R", 70)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Decay, breakpoint, decay, sustain, release.",
    },
    {
        .mType = 269,
        .mName = "AD - Env",
        .mIconPicture = 2269,
        .mInPorts = {{Trigger(), EnvelopeAmplitude(), Attack(67), Decay("D", 68)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumInputPointers = 2,
        .mNumStateWords = 8,
        .mInfo = "Attack, decay. Rises after the trigger and fades, however long the key is held.",
    },
    {
        .mType = 270,
        .mName = "AR - Env",
        .mIconPicture = 2270,
        .mInPorts = {{Gate(226), Attack(227), Release("R", 229)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Attack, release. Rises, stays up while the key is held, then fades. For organs and pads.",
    },
    {
        .mType = 271,
        .mName = "ADR - Env",
        .mIconPicture = 2271,
        .mInPorts = {{Gate(226), Attack(227), Decay("D", 228), Release("R", 229)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Attack, decay, release. Rises, fades while the key is held, and at another speed after it.",
    },
    {
        .mType = 272,
        .mName = "ADSR - Env",
        .mIconPicture = 2272,
        .mInPorts = {{Gate(226), Attack(227), Decay("D", 228), Sustain(230), Release("R", 229)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Attack, decay, sustain, release. The envelope for nearly everything.",
    },
    {
        .mType = 273,
        .mName = "ADBDR - Env",
        .mIconPicture = 2273,
        .mInPorts = {{Gate(64), Attack(67), FirstDecay(), EnvelopeBreakpoint(), SecondDecay(), Release("R", 70)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Attack, decay, breakpoint, decay, release.",
    },
    {
        .mType = 274,
        .mName = "ADBDSR-Env",
        .mIconPicture = 2274,
        .mInPorts = {{Gate(64), Attack(67), FirstDecay(), EnvelopeBreakpoint(), SecondDecay(), Sustain(71),
                      Release("R", 70)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 14,
        .mInfo = "Attack, decay, breakpoint, decay, sustain, release.",
    },
    {
        .mType = 275,
        .mName = "AHDSR - Env",
        .mIconPicture = 2275,
        .mInPorts = {{Gate(63), Attack(67), Hold(), Decay("D", 68), Sustain(71), Release("R", 70)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 12,
        .mInfo = "Attack, hold, decay, sustain, release. An ADSR that rests at its peak.",
    },
    {
        .mType = 276,
        .mName = "AHDBDR - Env",
        .mIconPicture = 2276,
        .mInPorts = {{Gate(64), Attack(67), Hold(), FirstDecay(), EnvelopeBreakpoint(), SecondDecay(),
                      Release("R", 70)}},
        .mOutPorts = {{Envelope(0)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 16,
        .mInfo = "Attack, hold, decay, breakpoint, decay, release.",
    },
    {
        .mType = 277,
        .mName = "4-Ramp - Env",
        .mIconPicture = 2277,
        .mInPorts = {{
            Gate(65),
            RampTime("T1", 73, "Time 1"),
            RampLevel("L1", 79, "Level 1"),
            RampTime("T2", 74, "Time 2"),
            RampLevel("L2", 80, "Level 2"),
            RampTime("T3", 75, "Time 3"),
            RampLevel("LS", 81, "Sustain Level"),
            Release("TR", 78),
        }},
        .mOutPorts = {{
            Envelope(1),
            EventOut("St", 0, "The stage: number of the ramp, 4 while it is held, -1 in the release, 0 at rest."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumEventOutputLists = 1,
        .mNumStateWords = 12,
        .mInfo = "An envelope of four straight ramps. The last one leads to silence after the gate closes.",
    },
    {
        .mType = 278,
        .mName = "5-Ramp - Env",
        .mIconPicture = 2278,
        .mInPorts = {{
            Gate(65),
            RampTime("T1", 73, "Time 1"),
            RampLevel("L1", 79, "Level 1"),
            RampTime("T2", 74, "Time 2"),
            RampLevel("L2", 80, "Level 2"),
            RampTime("T3", 75, "Time 3"),
            RampLevel("L3", 81, "Level 3"),
            RampTime("T4", 76, "Time 4"),
            RampLevel("LS", 82, "Sustain Level"),
            Release("TR", 78),
        }},
        .mOutPorts = {{
            Envelope(1),
            EventOut("St", 0, "The stage: number of the ramp, 5 while it is held, -1 in the release, 0 at rest."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumEventOutputLists = 1,
        .mNumStateWords = 14,
        .mInfo = "An envelope of five straight ramps. The last one leads to silence after the gate closes.",
    },
    {
        .mType = 279,
        .mName = "6-Ramp - Env",
        .mIconPicture = 2279,
        .mInPorts = {{
            Gate(65),
            RampTime("T1", 73, "Time 1"),
            RampLevel("L1", 79, "Level 1"),
            RampTime("T2", 74, "Time 2"),
            RampLevel("L2", 80, "Level 2"),
            RampTime("T3", 75, "Time 3"),
            RampLevel("L3", 81, "Level 3"),
            RampTime("T4", 76, "Time 4"),
            RampLevel("L4", 82, "Level 4"),
            RampTime("T5", 77, "Time 5"),
            RampLevel("LS", 83, "Sustain Level"),
            Release("TR", 78),
        }},
        .mOutPorts = {{
            Envelope(1),
            EventOut("St", 0, "The stage: number of the ramp, 6 while it is held, -1 in the release, 0 at rest."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumEventOutputLists = 1,
        .mNumStateWords = 16,
        .mInfo = "An envelope of six straight ramps. The last one leads to silence after the gate closes.",
    },
};

}  // namespace

constexpr std::span<const ModuleDescriptor> kEnvelopeTypes = kEnvelopeRows;

}  // namespace catalogue
