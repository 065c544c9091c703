// Until version 315 a module's type was stored as a category and a code in it.

#include <cstdint>
#include <iterator>

#include "model/files/OldModuleRecord.h"

namespace old_types {
using enum ModuleType::Id;

// By code.
// clang-format off
static constexpr int32_t kSounds[] = {
    /*   0 */ kAdd, kAdd, kAdd, kAdd, kAdd,
    /*   5 */ kAdd, kAdd, kInvert, kInvert, kMultiply,
    /*  10 */ kMultiply, kMultiply, kMultiply, kMultiply, kMultiply,
    /*  15 */ kSawFM, kSawSync, kTriFM, kParFM, kPulseFM,
    /*  20 */ kPulseSync, kPulse1Ramp, kPulse2Ramp, kSawtooth, kNoise,
    /*  25 */ kRandom, kSequencer6, kSequencer8, kSequencer12, kSequencer16,
    /*  30 */ kStepWave4, kStepWave5, kEnvelopeH, kEnvelopeHR, kEnvelopeAR,
    /*  35 */ kEnvelopeD, kEnvelopeDR, kEnvelopeDSR, kEnvelopeADSR, kEnvelopeADBDR,
    /*  40 */ kOnePoleFM, kMixer, kTwoPoleFM, kFourPoleFM, kPeakEqFM,
    /*  45 */ kHighShelfFM, kLowShelfFM, kNotchFM, kMixer, kSineFM,
    /*  50 */ kOldQuantize, kControlShaper1, kControlShaper2, kSingleDelay, kSlewLimiter,
    /*  55 */ kFrequencyDivider, kChopper, kClipper, kModClipper, kMirror1,
    /*  60 */ kMirror2, kSaturator, kShaper1, kShaper2, kShaper3,
    /*  65 */ kControlShaper3, kParabolShaper, kCubicShaper, kRandomizer, kAudioVoiceCombiner,
    /*  70 */ kEventVoiceCombiner, kSelectMax, kSelectMin, kMerge, kLevelToAmplitude,
    /*  75 */ kLevelToAmplitude, kRelay, kRelay, kCrossfade, kSingleDelay,
    /*  80 */ kMonoTape, kStereoTape, kAudioOut, kAudioOut, kStepWave6,
    /*  85 */ kAudioOut, kMixer, kMixer, kSawtooth, kSawPulse,
    /*  90 */ kTriangle, kTriSync, kParabol, kParSync, kPulse,
    /*  95 */ kEnvelopeDBDR, kStepWave8, kEnvelopeADBDSR, kStereoPan, kAudioToEventTrig,
    /* 100 */ kAdd, kAdd, kMultiply, kPitchToFrequency, kRampWave4,
    /* 105 */ kRampWave5, kRampWave6, kRampWave8, kAudioToGate, kSampleAndHold,
    /* 110 */ kTriParSymm, kFourPoleHighFM, kAudioToEventPerm, kAudioIn, kAudioOut,
    /* 115 */ kReciprocal, kDivide, kReciprocal, kDivide, kRectifySign,
    /* 120 */ kSingleDelay, kPitchToFrequency, kAmplitudeToLevel, kFrequencyToPitch, kDifferentiator,
    /* 125 */ kIntegrator, kImpulse, kImpulseFM, kImpulseSync, kNone,
    /* 130 */ kSampler, kSamplerFM, kEnvelopeAD, kPeakDetector, kEventDivider,
    /* 135 */ kSamplerLoop, kSampleLookup, kFourPole, kQuantize, kTimer,
    /* 140 */ kSine, kParPwm, kBiPulse, kBiSaw, kFourPoleHigh,
    /* 145 */ kSineSync, kOnePole, kUnitDelay, kRouter12, kRouter12,
    /* 150 */ kSeparator, kComment, kLamp, kLamp, kLevelMeter,
    /* 155 */ kMeter, kControllerOut, kSelectedPolyAftertouchOut, kNoteOut, kPitchBendOut,
    /* 160 */ kMixer, kMixer, kMixer, kStereoMixer, kClockOsc,
    /* 165 */ kScope, kDiffuserDelay, kAudioSmoother, kEventSmoother, kGrainDelay,
    /* 170 */ kBeatLoop, kTwoPole, kNotch, kResynth, kPitchFormer,
    /* 175 */ kPeakEq, kHighShelf, kLowShelf, kValue, kAccumulator,
    /* 180 */ kCounter, kProgramChangeOut, kChannelAftertouchOut, kEnvelope4Ramp, kEnvelope5Ramp,
    /* 185 */ kEnvelope6Ramp, kAnd, kOr, kExor, kNot,
    /* 190 */ kLFO, kEnvelopeDBDSR, kEnvelopeADR, kAudioToEvent, kSlowRandom,
    /* 195 */ kNone, kAdd, kMultiplex16, kHold, kLevelLamp,
    /* 200 */ kOrder, kToVoice, kSineCosine, kSquareRoot, kModulo,
    /* 205 */ kCompareEqual, kNone, kGeiger, kSetRandom, kMultiSine,
    /* 210 */ kLadder, kRouter1M, kFromVoice, kVoiceSpreader, kVoiceSpreader,
    /* 215 */ kEventTable, kAudioTable, kGrainCloud, kRampOsc, kLadderFM,
    /* 220 */ kOvix9, kNone, kSelector, kMultiTapDelay, kPicture,
    /* 225 */ kNone, kText, kNone, kFromVoice, kToVoice,
    /* 230 */ kNone, kNone, kNone, kNone, kNone,
    /* 235 */ kNone, kNone, kNone, kNone, kNone,
    /* 240 */ kNone, kNone, kNone, kNone, kNone,
    /* 245 */ kNone, kNone, kNone, kNone, kNone,
    /* 250 */ kNone, kPolyAftertouchOut,
};
// Position is the code here, so an entry put in or taken out shifts every later code; unused codes
// need their kNone. Codes 2 and 6 both give kGate, as 19 and 20 both give kStartStop, so the type
// alone no longer tells which code was stored.
static constexpr int32_t kPanelAndMidi[] = {
    /*   0 */ kConstant, kFader, kGate, kSingleTriggerGate, kOnVelocity,
    /*   5 */ kOffVelocity, kGate, kNotePitch, kSelectedGate, kPolyAftertouch,
    /*  10 */ kPitchBend, kChannelAftertouch, kController, kSelectedPolyAftertouch, kNone,
    /*  15 */ kNone, kNone, kButton, kClock, kStartStop,
    /*  20 */ kStartStop, kSyncPulse, kNone, kNone, kSpread,
    /*  25 */ kNone, kProgramChange, kSongPosition, kTempoInfo, kXY,
    /*  30 */ kVoiceInfo, kSystemInfo, kNone, kNone, kNoteRange,
    /*  35 */ kMidiChannel, kTuning,
};
// clang-format on
}  // namespace old_types

// The array is taken by reference so that its length is deduced: 252 for kSounds and 37 for
// kPanelAndMidi. The bound therefore follows the table when entries are appended.
template <size_t N>
static int32_t Look(const int32_t (&table)[N], int32_t code) {
    // The code comes from a file and may be anything. A negative one or one past the end gives
    // kNone, the same answer as a gap within the table: with kPanelAndMidi, code 36 is kTuning,
    // while 37 and -1 are kNone.
    return code >= 0 && code < static_cast<int32_t>(N) ? table[code] : ModuleType::kNone;
}

// Categories 0 and 1 are looked up in the tables by code, 7 and 10 have fixed answers, and some
// others are themselves the type. The flag word is only added to, never cleared, so bits that the
// caller has set survive. Unknown pairs give kNone instead of failing, and the caller has to deal
// with that.
int32_t ConvertOldType(int32_t category, int32_t code, uint32_t& flags) {
    constexpr int32_t kOldMonoGate = 2, kTwoByTwoSwitch = 14;
    switch (category) {
        // Several codes may share a type: 53, 79 and 120 all become kSingleDelay. Where such
        // variants must behave differently, the code itself has to be examined as well, since the
        // returned type no longer holds the difference.
        case 0: return Look(old_types::kSounds, code);
        case 1:
            // Codes 2 and 6 both turn into kGate in the table. Bit 30 keeps the mark of code 2,
            // which would otherwise be lost here.
            if (code == kOldMonoGate) flags |= 1u << 30;
            return Look(old_types::kPanelAndMidi, code);
        // The code is not checked against a range: 14 is the Sw. 2x2 and anything else a plain
        // Switch. The type kSwitch2x2 is provisional, as ConvertSwitch2x2 later rebuilds such a
        // module as a macro where the structure allows it.
        case 7: return code == kTwoByTwoSwitch ? ModuleType::kSwitch2x2 : ModuleType::kSwitch;
        case 10: return ModuleType::kDeco;
        // For these the category number equals the present type number and the code is ignored.
        // Renumbering these enumerators would therefore change which old files are understood,
        // even though this switch still compiled.
        case ModuleType::kMacro:
        case ModuleType::kIn:
        case ModuleType::kOut:
        case ModuleType::kInstrument:
        case ModuleType::kSend:
        case ModuleType::kReceive: return category;
        default: return ModuleType::kNone;
    }
}
