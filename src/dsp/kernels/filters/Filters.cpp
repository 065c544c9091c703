#include "dsp/kernels/filters/Ladder.h"
#include "dsp/kernels/filters/OnePole.h"
#include "dsp/kernels/filters/Shelf.h"
#include "dsp/kernels/filters/StateVariable.h"
#include "model/graph/TSModul.h"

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
    {300, AllKernels<OnePole>()},
    {301, AllKernels<OnePoleFM>()},
    {302, AllKernels<OnePoleAllpass>()},
    {303, AllKernels<TwoPole<false>>()},
    {304, AllKernels<TwoPole<true>>()},
    {305, AllKernels<Notch<false>>()},
    {306, AllKernels<Notch<true>>()},
    {307, AllKernels<FourPole<false, false>>()},
    {308, AllKernels<FourPole<true, false>>()},
    {309, AllKernels<FourPole<false, true>>()},
    {310, AllKernels<FourPole<true, true>>()},
    {311, MonoAndPolyKernels<Ovix9>()},
    {312, {}, nullptr, ChooseLadder<false>},
    {313, {}, nullptr, ChooseLadder<true>},
    {314, AllKernels<PeakEq<false>>()},
    {315, AllKernels<PeakEq<true>>()},
    {316, AllKernels<Shelf<false, true>>()},
    {317, AllKernels<Shelf<true, true>>()},
    {318, AllKernels<Shelf<false, false>>()},
    {319, AllKernels<Shelf<true, false>>()},
    {320, AllKernels<Differentiator>()},
    {321, AllKernels<Integrator>()},
};

using FixedLadder = Ladder<false, 1, LadderDrive::kNone>;
using ModulatedLadder = Ladder<true, 1, LadderDrive::kNone>;

static const HandlerRegistration handlers{
    {39, BothHandlers<OnePole::SetCutoff>()},
    {40, BothHandlers<Shelf<false, true>::SetCutoff>()},
    {53, BothHandlers<SetResonance>()},
    {54, BothHandlers<PeakEq<true>::SetBoost>()},
    {55, BothHandlers<Shelf<true, true>::SetBoost>()},
    {56, BothHandlers<Shelf<true, false>::SetBoost>()},
    {57, BothHandlers<SetTableCutoff>()},
    {58, BothHandlers<SetTableResonance>()},
    {59, BothHandlers<Integrator::SetValue>()},
    {222, BothHandlers<FixedLadder::SetCutoff>()},
    {223, BothHandlers<FixedLadder::SetResonance>()},
    {232, BothHandlers<ModulatedLadder::SetCutoff>()},
    {233, BothHandlers<Ovix9::SetPitch>()},
    {234, BothHandlers<Ovix9::SetResonance>()},
    {374, BothHandlers<OnePoleAllpass::SetCutoff>()},
};
