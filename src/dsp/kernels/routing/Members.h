#pragma once

#include <array>
#include <utility>

#include "dsp/kernels/KernelSet.h"

// Sounds whose number of ports is fixed when the sound is chosen, so that no sample tests it.
//
//     static constexpr auto kAdders = MembersByCount<Adder, 40> (AllKernelsOf ());    // kAdders[n]: for n inputs

struct AllKernelsOf {
    template <class Sound>
    static constexpr KernelSet Make() {
        return AllKernels<Sound>();
    }
};
struct MonoAndPolyOf {
    template <class Sound>
    static constexpr KernelSet Make() {
        return MonoAndPolyKernels<Sound>();
    }
};

template <template <int> class Sound, class Models, int... n>
constexpr std::array<KernelSet, sizeof...(n) + 1> MakeMembers(std::integer_sequence<int, n...>) {
    return {KernelSet{}, Models::template Make<Sound<n + 1>>()...};
}

// Entry 0 is empty.
template <template <int> class Sound, int most, class Models>
constexpr std::array<KernelSet, most + 1> MembersByCount(Models) {
    return MakeMembers<Sound, Models>(std::make_integer_sequence<int, most>());
}

template <size_t size>
KernelSet MemberFor(const std::array<KernelSet, size>& members, int32_t count) {
    return count > 0 && count < static_cast<int32_t>(size) ? members[count] : KernelSet{};
}

// Calls use (std::integral_constant) for 0 to count - 1.
template <int count, class Use>
constexpr void ForEachIndex(Use use) {
    [&]<int... i>(std::integer_sequence<int, i...>) { (use(std::integral_constant<int, i>()), ...); }
    (std::make_integer_sequence<int, count>());
}
