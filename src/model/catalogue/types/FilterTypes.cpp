/*
 * Builds the constant table that describes the filters, the equalizers, the differentiator and the
 * integrator. Small constexpr helpers make the port entries that many rows share, so labels, fader
 * ranges and help texts stay alike. A row passes in what differs: the handler of an event input,
 * the state word of an output, sometimes a limit or a label. The helpers come before the table
 * because the compiler evaluates them while it builds the constexpr rows. No signal is computed
 * here; the numbers must agree with the code that runs each type. The span at the end hands out
 * the finished rows.
 */
#include "model/catalogue/CatalogueTables.h"
#include "resources/PictureIds.h"

// Filters and equalizers. Of each pair the second type has an F input for modulation.

namespace catalogue {
namespace {

// The handler is a parameter because types prepare the same pitch in different ways: rows with
// kTableCutoff also use kTableResonance where they have a Res input, and those with
// kPitchAsFrequency use kResonance. Change such handlers as a set, together with mRate. On the
// pitch scale 12 semitones double the frequency, so 81 is 880 Hz and the fader runs from about 26
// Hz at 20 to about 8372 Hz at 120. The allpass row writes its own P entry, with the same range
// but another help text, so a change here does not reach it.
constexpr InputPortEntry Cutoff(int32_t handler) {
    return EventIn("P", handler, "P Cutoff", Fader(20, 120, 1, 70), "Cutoff as a pitch in semitones. 69 is 440 Hz.");
}

// Audio index 1 is fixed, since index 0 belongs to the signal in FilterSignal(); a row that uses
// both must not give either number to another audio input. The unit is Hz and not semitones, so
// the same F value shifts a low cutoff by a larger interval than a high one. With P at 69 and F at
// 440 the sum is 880 Hz, an octave up; with P at 81 the same F gives 1320 Hz, only a fifth.
constexpr InputPortEntry FilterFrequency() {
    return AudioIn("F", 1, "F Cutoff", Fader(0, 5000, 50),
                   "Frequency in Hz, added to the cutoff. Wire an oscillator to it.");
}

// The upper limit is a parameter because it depends on the filter: rows with kTableResonance or
// kResonance pass 0.98 and so stop short of 1, while Ovix-9 and both ladder types pass 1. When you
// give a row another handler, check that the limit still suits it.
constexpr InputPortEntry Resonance(int32_t handler, float max) {
    return EventIn("Res", handler, "Resonance", Fader(0, max, 0.01f),
                   "Emphasis of the frequencies around the cutoff. The filter rings when it is high.");
}

// Serves the two peak equalizers in place of Resonance(). The label, the range and the handlers,
// kTableResonance and kResonance, are the same as in the multimode filters; only the help text
// differs, because here the value sets the width of the band. A change to one of those handlers
// therefore reaches the equalizers too. The limit of 0.98 stands both in the fader and in the
// text, so change them together.
constexpr InputPortEntry FilterWidth(int32_t handler) {
    return EventIn("Res", handler, "Resonance", Fader(0, 0.98f, 0.01f), "How narrow the band is, from 0 to 0.98.");
}

// The scale is in decibels and symmetrical around 0: as an amplitude ratio, 20 dB is a factor of
// 10, -20 dB a factor of 0.1 and 0 dB a factor of 1. The handler differs by kind of equalizer,
// peak, high shelf or low shelf, but the plain type and the FM type of one kind share it. An edit
// to such a handler must therefore suit the state words of both types.
constexpr InputPortEntry Boost(int32_t handler) {
    return EventIn("B", handler, "Boost", Fader(-20, 20, 0.5f), "Boost or cut in dB. 0 changes nothing.");
}

// Takes audio index 0 in each row that uses it, although it is listed last there, after the
// control inputs. The index and not the place in the list is what must stay fixed. Differentiator
// and Integrator also use index 0 but write their own entries, because their help texts speak of
// slope and not of filtering.
constexpr InputPortEntry FilterSignal() { return AudioIn("In", 0, "In", kSignal, "The signal to be filtered."); }

// The word is the number of the state word that holds this output, and it must be below the
// mNumStateWords of the row. The rows here pass 1 each time, for the 1-pole types as well as for
// the larger ones. The label varies so that the 4-pole types can write HP2 and keep it apart from
// their HP4 output.
constexpr OutputPortEntry HighPass(const char* label, int32_t word) {
    return AudioOut(label, word, "Highpass: what lies above the cutoff.");
}

// Used by the types with at least two poles, each time with word 2. The 1-pole types have no
// bandpass and keep their lowpass in that word, so the number alone does not tell which kind of
// output it is. The 24 dB bandpasses are written with AudioOut() in their rows because they need
// other help texts.
constexpr OutputPortEntry BandPass(const char* label, int32_t word) {
    return AudioOut(label, word, "Bandpass: what lies around the cutoff.");
}

// Here the word really varies: the 1-pole types pass 2, while the multimode types pass 3 because
// their bandpass takes 2. Copying a row from one group to the other without changing this number
// would show the wrong signal. Ovix-9 spells out the same help text in its own AudioOut() entry,
// so a new wording here must be repeated there.
constexpr OutputPortEntry LowPass(const char* label, int32_t word) {
    return AudioOut(label, word, "Lowpass: what lies below the cutoff.");
}

// Two types may share mName, as the pairs do, so mType is what tells rows apart. Do not copy
// output words between a pair: types with kTableCutoff hold three more state words than their FM
// partners, and outputs after the first three move by the same amount. Notch has 10 words with N
// in word 9; its FM type has 7 with N in word 6. HP, BP and LP stay at 1, 2 and 3. The mRate
// differs as well, PerSample(2) against PerSample(6.283f). The ladder pair, by contrast, shares
// one layout, with LP4 in word 5 and LP1 to LP3 in words 10 to 12.
constexpr ModuleDescriptor kFilterRows[] = {
    {
        .mType = ModuleType::kOnePole,
        .mName = "1-Pole Filter",
        .mIconPicture = PictureId::kBoxOnePole,
        .mInPorts = {{Cutoff(HandlerId::kOnePoleCutoff), FilterSignal()}},
        .mOutPorts = {{HighPass("HP", 1), LowPass("LP", 2)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 3,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mInfo = "The gentlest filter: 6 dB per octave.",
    },
    {
        .mType = ModuleType::kOnePoleFM,
        .mName = "1-Pole Filter",
        .mIconPicture = PictureId::kBoxOnePoleFm,
        .mInPorts = {{Cutoff(HandlerId::kPitchAsFrequency), FilterFrequency(), FilterSignal()}},
        .mOutPorts = {{HighPass("HP", 1), LowPass("LP", 2)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 3,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mInfo = "The gentlest filter: 6 dB per octave, with a cutoff that can be modulated.",
    },
    {
        .mType = ModuleType::kOnePoleAllpass,
        .mName = "1-Pole Allpass",
        .mIconPicture = PictureId::kBoxOnePoleAllpass,
        .mInPorts = {{
            EventIn("P", HandlerId::kAllpassCutoff, "P Cutoff", Fader(20, 120, 1, 70),
                    "Pitch around which the phase turns."),
            FilterSignal(),
        }},
        .mOutPorts = {{AudioOut("Out", 2, "The signal with its phase turned.")}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 3,
        .mInfoEditable = true,
        .mInfo = "Lets all frequencies through but turns their phase. Mix several of them with the dry signal for a "
                 "phaser.",
    },
    {
        .mType = ModuleType::kTwoPole,
        .mName = "2-Pole Filter",
        .mIconPicture = PictureId::kBoxTwoPole,
        .mInPorts = {{Cutoff(HandlerId::kTableCutoff), Resonance(HandlerId::kTableResonance, 0.98f), FilterSignal()}},
        .mOutPorts = {{HighPass("HP", 1), BandPass("BP", 2), LowPass("LP", 3)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 9,
        .mInfoEditable = true,
        .mRate = PerSample(2),
        .mInfo = "Highpass, bandpass and lowpass at once, 12 dB per octave.",
    },
    {
        .mType = ModuleType::kTwoPoleFM,
        .mName = "2-Pole Filter",
        .mIconPicture = PictureId::kBoxTwoPoleFm,
        .mInPorts = {{Cutoff(HandlerId::kPitchAsFrequency), FilterFrequency(), Resonance(HandlerId::kResonance, 0.98f),
                      FilterSignal()}},
        .mOutPorts = {{HighPass("HP", 1), BandPass("BP", 2), LowPass("LP", 3)}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 6,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mInfo = "Highpass, bandpass and lowpass at once, 12 dB per octave, with a cutoff that can be modulated.",
    },
    {
        .mType = ModuleType::kNotch,
        .mName = "2-Pole Notch",
        .mIconPicture = PictureId::kBoxNotch,
        .mInPorts = {{Cutoff(HandlerId::kTableCutoff), Resonance(HandlerId::kTableResonance, 0.98f), FilterSignal()}},
        .mOutPorts = {{
            HighPass("HP", 1),
            BandPass("BP", 2),
            LowPass("LP", 3),
            AudioOut("N", 9, "Notch: everything but what lies around the cutoff."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 10,
        .mInfoEditable = true,
        .mRate = PerSample(2),
        .mInfo = "A multimode filter of 12 dB per octave with a notch output.",
    },
    {
        .mType = ModuleType::kNotchFM,
        .mName = "2-Pole Notch",
        .mIconPicture = PictureId::kBoxNotchFm,
        .mInPorts = {{Cutoff(HandlerId::kPitchAsFrequency), FilterFrequency(), Resonance(HandlerId::kResonance, 0.98f),
                      FilterSignal()}},
        .mOutPorts = {{
            HighPass("HP", 1),
            BandPass("BP", 2),
            LowPass("LP", 3),
            AudioOut("N", 6, "Notch: everything but what lies around the cutoff."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 7,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mInfo = "A multimode filter of 12 dB per octave with a notch output, with a cutoff that can be modulated.",
    },
    {
        .mType = ModuleType::kFourPole,
        .mName = "4-Pole Filter",
        .mIconPicture = PictureId::kBoxFourPole,
        .mInPorts = {{Cutoff(HandlerId::kTableCutoff), Resonance(HandlerId::kTableResonance, 0.98f), FilterSignal()}},
        .mOutPorts = {{
            HighPass("HP2", 1),
            BandPass("BP2", 2),
            LowPass("LP2", 3),
            AudioOut("BP4", 9, "Bandpass of 24 dB per octave in all."),
            AudioOut("BL4", 10, "Bandpass that falls more steeply above the cutoff."),
            AudioOut("LP4", 11, "Lowpass of 24 dB per octave."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 12,
        .mInfoEditable = true,
        .mRate = PerSample(2),
        .mInfo = "Two filters in a row: steep lowpass and bandpass of 24 dB per octave, and the outputs of a 2-pole "
                 "filter.",
    },
    {
        .mType = ModuleType::kFourPoleFM,
        .mName = "4-Pole Filter",
        .mIconPicture = PictureId::kBoxFourPoleFm,
        .mInPorts = {{Cutoff(HandlerId::kPitchAsFrequency), FilterFrequency(), Resonance(HandlerId::kResonance, 0.98f),
                      FilterSignal()}},
        .mOutPorts = {{
            HighPass("HP2", 1),
            BandPass("BP2", 2),
            LowPass("LP2", 3),
            AudioOut("BP4", 6, "Bandpass of 24 dB per octave in all."),
            AudioOut("BL4", 7, "Bandpass that falls more steeply above the cutoff."),
            AudioOut("LP4", 8, "Lowpass of 24 dB per octave."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 9,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mInfo = "Two filters in a row: steep lowpass and bandpass of 24 dB per octave, and the outputs of a 2-pole "
                 "filter, with a cutoff that can be modulated.",
    },
    {
        .mType = ModuleType::kFourPoleHigh,
        .mName = "4-Pole HP",
        .mIconPicture = PictureId::kBoxFourPoleHigh,
        .mInPorts = {{Cutoff(HandlerId::kTableCutoff), Resonance(HandlerId::kTableResonance, 0.98f), FilterSignal()}},
        .mOutPorts = {{
            HighPass("HP2", 1),
            BandPass("BP2", 2),
            LowPass("LP2", 3),
            AudioOut("HP4", 9, "Highpass of 24 dB per octave."),
            AudioOut("BH4", 10, "Bandpass that falls more steeply below the cutoff."),
            AudioOut("BP4", 11, "Bandpass of 24 dB per octave in all."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 12,
        .mInfoEditable = true,
        .mRate = PerSample(2),
        .mInfo = "Two filters in a row: steep highpass and bandpass of 24 dB per octave, and the outputs of a 2-pole "
                 "filter.",
    },
    {
        .mType = ModuleType::kFourPoleHighFM,
        .mName = "4-Pole HP",
        .mIconPicture = PictureId::kBoxFourPoleHighFm,
        .mInPorts = {{Cutoff(HandlerId::kPitchAsFrequency), FilterFrequency(), Resonance(HandlerId::kResonance, 0.98f),
                      FilterSignal()}},
        .mOutPorts = {{
            HighPass("HP2", 1),
            BandPass("BP2", 2),
            LowPass("LP2", 3),
            AudioOut("HP4", 6, "Highpass of 24 dB per octave."),
            AudioOut("BH4", 7, "Bandpass that falls more steeply below the cutoff."),
            AudioOut("BP4", 8, "Bandpass of 24 dB per octave in all."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 9,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mInfo = "Two filters in a row: steep highpass and bandpass of 24 dB per octave, and the outputs of a 2-pole "
                 "filter, with a cutoff that can be modulated.",
    },
    {
        .mType = ModuleType::kOvix9,
        .mName = "Ovix-9 Filter",
        .mIconPicture = PictureId::kBoxOvix9,
        .mInPorts = {{Cutoff(HandlerId::kOvix9Pitch), FilterFrequency(), Resonance(HandlerId::kOvix9Resonance, 1),
                      FilterSignal()}},
        .mOutPorts = {{AudioOut("Out", 6, "Lowpass: what lies below the cutoff.")}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 13,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mInfo = "A lowpass of 24 dB per octave with a soft limiter in its feedback. Round and stable, also with much "
                 "resonance.",
    },
    {
        .mType = ModuleType::kLadder,
        .mName = "Ladder Filter",
        .mIconPicture = PictureId::kBoxLadder,
        .mInPorts = {{Cutoff(HandlerId::kLadderCutoff), Resonance(HandlerId::kLadderResonance, 1), FilterSignal()}},
        .mOutPorts = {{
            AudioOut("LP1", 10, "Lowpass of 6 dB per octave."),
            AudioOut("LP2", 11, "Lowpass of 12 dB per octave."),
            AudioOut("LP3", 12, "Lowpass of 18 dB per octave."),
            AudioOut("LP4", 5, "Lowpass of 24 dB per octave."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 13,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mTraits = kIsPlainSound,
        .mInfo = "The warm lowpass of the first synthesizers. With much resonance it sings by itself, as long as the "
                 "distortion in its properties is on.",
    },
    {
        .mType = ModuleType::kLadderFM,
        .mName = "Ladder Filter",
        .mIconPicture = PictureId::kBoxLadderFm,
        .mInPorts = {{Cutoff(HandlerId::kLadderFMCutoff), FilterFrequency(), Resonance(HandlerId::kLadderResonance, 1),
                      FilterSignal()}},
        .mOutPorts = {{
            AudioOut("LP1", 10, "Lowpass of 6 dB per octave."),
            AudioOut("LP2", 11, "Lowpass of 12 dB per octave."),
            AudioOut("LP3", 12, "Lowpass of 18 dB per octave."),
            AudioOut("LP4", 5, "Lowpass of 24 dB per octave."),
        }},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 13,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mTraits = kIsPlainSound,
        .mInfo = "The warm lowpass of the first synthesizers, with a cutoff that can be modulated.",
    },
    {
        .mType = ModuleType::kPeakEq,
        .mName = "Peak EQ",
        .mIconPicture = PictureId::kBoxPeakEq,
        .mInPorts = {{Cutoff(HandlerId::kTableCutoff), FilterWidth(HandlerId::kTableResonance),
                      Boost(HandlerId::kPeakEqBoost), FilterSignal()}},
        .mOutPorts = {{AudioOut("Out", 9, "The equalized signal.")}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 10,
        .mInfoEditable = true,
        .mRate = PerSample(2),
        .mInfo = "Boosts or cuts a band around the cutoff.",
    },
    {
        .mType = ModuleType::kPeakEqFM,
        .mName = "Peak EQ",
        .mIconPicture = PictureId::kBoxPeakEqFm,
        .mInPorts = {{Cutoff(HandlerId::kPitchAsFrequency), FilterFrequency(), FilterWidth(HandlerId::kResonance),
                      Boost(HandlerId::kPeakEqBoost), FilterSignal()}},
        .mOutPorts = {{AudioOut("Out", 6, "The equalized signal.")}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 7,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mInfo = "Boosts or cuts a band around the cutoff, which can be modulated.",
    },
    {
        .mType = ModuleType::kHighShelf,
        .mName = "Hi Shelf EQ",
        .mIconPicture = PictureId::kBoxHighShelf,
        .mInPorts = {{Cutoff(HandlerId::kShelfCutoff), Boost(HandlerId::kHighShelfBoost), FilterSignal()}},
        .mOutPorts = {{AudioOut("Out", 3, "The equalized signal.")}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 7,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mInfo = "Boosts or cuts the treble above the cutoff.",
    },
    {
        .mType = ModuleType::kHighShelfFM,
        .mName = "Hi Shelf EQ",
        .mIconPicture = PictureId::kBoxHighShelfFm,
        .mInPorts = {{Cutoff(HandlerId::kPitchAsFrequency), FilterFrequency(), Boost(HandlerId::kHighShelfBoost),
                      FilterSignal()}},
        .mOutPorts = {{AudioOut("Out", 3, "The equalized signal.")}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 7,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mInfo = "Boosts or cuts the treble above the cutoff, which can be modulated.",
    },
    {
        .mType = ModuleType::kLowShelf,
        .mName = "Lo Shelf EQ",
        .mIconPicture = PictureId::kBoxLowShelf,
        .mInPorts = {{Cutoff(HandlerId::kShelfCutoff), Boost(HandlerId::kLowShelfBoost), FilterSignal()}},
        .mOutPorts = {{AudioOut("Out", 2, "The equalized signal.")}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 7,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mInfo = "Boosts or cuts the bass below the cutoff.",
    },
    {
        .mType = ModuleType::kLowShelfFM,
        .mName = "Lo Shelf EQ",
        .mIconPicture = PictureId::kBoxLowShelfFm,
        .mInPorts = {{Cutoff(HandlerId::kPitchAsFrequency), FilterFrequency(), Boost(HandlerId::kLowShelfBoost),
                      FilterSignal()}},
        .mOutPorts = {{AudioOut("Out", 2, "The equalized signal.")}},
        .mPanelViewKind = kGraphView,
        .mNumStateWords = 7,
        .mInfoEditable = true,
        .mRate = PerSample(6.283f),
        .mInfo = "Boosts or cuts the bass below the cutoff, which can be modulated.",
    },
    {
        .mType = ModuleType::kDifferentiator,
        .mName = "Differentiator",
        .mIconPicture = PictureId::kBoxDifferentiator,
        .mInPorts = {{AudioIn("In", 0, "In", kSignal, "The signal whose slope is measured.")}},
        .mOutPorts = {{AudioOut("Out", 1, "The slope, per ms.")}},
        .mNumStateWords = 2,
        .mRate = SamplesIn(0.001f),
        .mInfo = "Tells how fast a signal rises or falls. As a filter it takes away the bass.",
    },
    {
        .mType = ModuleType::kIntegrator,
        .mName = "Integrator",
        .mIconPicture = PictureId::kBoxIntegrator,
        .mInPorts = {{
            EventIn("Set", HandlerId::kIntegratorSet, "Set", kGate, "Sets the output to this value."),
            AudioIn("In", 0, "In", kSignal, "How fast the output rises, per ms."),
        }},
        .mOutPorts = {{AudioOut("Out", 0, "The sum of all that came in.")}},
        .mNumStateWords = 1,
        .mRate = PerSample(1000),
        .mInfo = "Adds up its input over time. It draws ramps whose slope you control.",
    },
};

}  // namespace

// Gives the rows a name outside the unnamed namespace without exposing the array itself. The
// element type is const, so users can read the descriptors but not change them through the span.
// Its length follows the array at compile time, and a row added above is included without further
// work here. As the span holds a pointer to the rows, the array must keep its static storage; a
// table built inside a function as a local variable could not take its place.
constexpr std::span<const ModuleDescriptor> kFilterTypes = kFilterRows;

}  // namespace catalogue
