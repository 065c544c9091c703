/*
 * Ties filter module types to their render kernels, and event ids to the setters that write the
 * filters' state words. Both tables are static objects that register themselves when they are
 * constructed, so nothing here refers to them again. Most types have one fixed kernel set; the two
 * ladder types leave it empty and name a function that picks one from the module's option bits.
 * Setters address words by index, so one template instance can serve others with the same word
 * layout.
 */
#include "dsp/kernels/filters/Ladder.h"
#include "dsp/kernels/filters/OnePole.h"
#include "dsp/kernels/filters/Shelf.h"
#include "dsp/kernels/filters/StateVariable.h"
#include "model/graph/TSModul.h"

// Mode 0 runs the ladder once per sample, another mode twice. Modes above 0 differ only when the
// option bit of value 4 is set: mode 1 then bends the output alone, a higher one each stage.
template <bool modulated>
static KernelSet ChooseLadder(const TSModul* module) {
    const int quality = module->mOptionBits & TSModul::kModeMask;
    const bool distorted = module->mOptionBits & 4;
    using enum LadderDrive;
    if (quality == 0)
        return distorted ? MonoAndPolyKernels<Ladder<modulated, 1, kOutput>>()
                         : MonoAndPolyKernels<Ladder<modulated, 1, kNone>>();
    if (!distorted) return MonoAndPolyKernels<Ladder<modulated, 2, kNone>>();
    return quality == 1 ? MonoAndPolyKernels<Ladder<modulated, 2, kOutput>>()
                        : MonoAndPolyKernels<Ladder<modulated, 2, kStages>>();
}

static const KernelRegistration kernels{
    {ModuleType::kOnePole, AllKernels<OnePole>()},
    {ModuleType::kOnePoleFM, AllKernels<OnePoleFM>()},
    {ModuleType::kOnePoleAllpass, AllKernels<OnePoleAllpass>()},
    {ModuleType::kTwoPole, AllKernels<TwoPole<false>>()},
    {ModuleType::kTwoPoleFM, AllKernels<TwoPole<true>>()},
    {ModuleType::kNotch, AllKernels<Notch<false>>()},
    {ModuleType::kNotchFM, AllKernels<Notch<true>>()},
    {ModuleType::kFourPole, AllKernels<FourPole<false, false>>()},
    {ModuleType::kFourPoleFM, AllKernels<FourPole<true, false>>()},
    {ModuleType::kFourPoleHigh, AllKernels<FourPole<false, true>>()},
    {ModuleType::kFourPoleHighFM, AllKernels<FourPole<true, true>>()},
    {ModuleType::kOvix9, MonoAndPolyKernels<Ovix9>()},
    {ModuleType::kLadder, {}, nullptr, ChooseLadder<false>},
    {ModuleType::kLadderFM, {}, nullptr, ChooseLadder<true>},
    {ModuleType::kPeakEq, AllKernels<PeakEq<false>>()},
    {ModuleType::kPeakEqFM, AllKernels<PeakEq<true>>()},
    {ModuleType::kHighShelf, AllKernels<Shelf<false, true>>()},
    {ModuleType::kHighShelfFM, AllKernels<Shelf<true, true>>()},
    {ModuleType::kLowShelf, AllKernels<Shelf<false, false>>()},
    {ModuleType::kLowShelfFM, AllKernels<Shelf<true, false>>()},
    {ModuleType::kDifferentiator, AllKernels<Differentiator>()},
    {ModuleType::kIntegrator, AllKernels<Integrator>()},
};

using FixedLadder = Ladder<false, 1, LadderDrive::kNone>;
using ModulatedLadder = Ladder<true, 1, LadderDrive::kNone>;

// One cutoff setter fits all four shelves, as the words it touches have the same index in each.
// kBoost has not, so highs and lows need their own boost setters. The ladder's setters don't
// depend on passes or drive, so the plain single-pass aliases do; only the cutoff differs with
// modulation.
static const HandlerRegistration handlers{
    {HandlerId::kOnePoleCutoff, VoiceHandler<OnePole::SetCutoff>},
    {HandlerId::kShelfCutoff, VoiceHandler<Shelf<false, true>::SetCutoff>},
    {HandlerId::kResonance, VoiceHandler<SetResonance>},
    {HandlerId::kPeakEqBoost, VoiceHandler<PeakEq<true>::SetBoost>},
    {HandlerId::kHighShelfBoost, VoiceHandler<Shelf<true, true>::SetBoost>},
    {HandlerId::kLowShelfBoost, VoiceHandler<Shelf<true, false>::SetBoost>},
    {HandlerId::kTableCutoff, VoiceHandler<SetTableCutoff>},
    {HandlerId::kTableResonance, VoiceHandler<SetTableResonance>},
    {HandlerId::kIntegratorSet, VoiceHandler<Integrator::SetValue>},
    {HandlerId::kLadderCutoff, VoiceHandler<FixedLadder::SetCutoff>},
    {HandlerId::kLadderResonance, VoiceHandler<FixedLadder::SetResonance>},
    {HandlerId::kLadderFMCutoff, VoiceHandler<ModulatedLadder::SetCutoff>},
    {HandlerId::kOvix9Pitch, VoiceHandler<Ovix9::SetPitch>},
    {HandlerId::kOvix9Resonance, VoiceHandler<Ovix9::SetResonance>},
    {HandlerId::kAllpassCutoff, VoiceHandler<OnePoleAllpass::SetCutoff>},
};
