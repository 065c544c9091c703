/*
 * Resamples float audio by fixed ratios, one group of input samples at a time. Configure picks the
 * Run routine for a ratio from a table, with storing or adding settled at compile time, and
 * Convert calls it with one channel's state. Run loads the end of the last block from that state
 * and writes back the new end, so the blocks of a channel have to be converted in order.
 */
#include "ab/RationalResampler.h"

#include <algorithm>

namespace {

// Each filter makes the samples y of one group from those of the group, x, and of the one before, q.

struct Copy {
    static constexpr int kIn = 1, kOut = 1;
    static void Apply(const float* x, const float*, float* y) { y[0] = x[0]; }
};
// Weights of 1/4, 1/2 and 1/4 centred on x[0], so a steady level passes unchanged.
struct TwoToOne {
    static constexpr int kIn = 2, kOut = 1;
    static void Apply(const float* x, const float* q, float* y) { y[0] = 0.5f * (0.5f * (q[1] + x[1]) + x[0]); }
};
struct ThreeToOne {
    static constexpr int kIn = 3, kOut = 1;
    static void Apply(const float* x, const float* q, float* y) {
        y[0] = 0.3333f * (x[0] + x[1] + 0.5f * (q[2] + x[2]));
    }
};
struct FourToOne {
    static constexpr int kIn = 4, kOut = 1;
    static void Apply(const float* x, const float* q, float* y) {
        y[0] = 0.25f * x[0] + 0.20775f * (x[1] + q[3]) + 0.125f * (x[2] + q[2]) + 0.04225f * (x[3] + q[1]);
    }
};
// The outputs lie 1.5 input samples apart: half a sample before x[0], then on x[1].
struct ThreeToTwo {
    static constexpr int kIn = 3, kOut = 2;
    static void Apply(const float* x, const float* q, float* y) {
        y[0] = 0.5f * (q[2] + x[0]);
        y[1] = 0.6667f * (x[1] + 0.25f * (x[0] + x[2]));
    }
};
// The outputs lie 4/3 of an input sample apart, at -5/3, -1/3 and 1 counted from x[0].
struct FourToThree {
    static constexpr int kIn = 4, kOut = 3;
    static void Apply(const float* x, const float* q, float* y) {
        y[0] = -0.0741f * q[1] + 0.7778f * q[2] + 0.3333f * q[3] - 0.037f * x[0];
        y[1] = -0.037f * q[2] + 0.3333f * q[3] + 0.7778f * x[0] - 0.0741f * x[1];
        y[2] = x[1];
    }
};
struct TwoToThree {
    static constexpr int kIn = 2, kOut = 3;
    static void Apply(const float* x, const float* q, float* y) {
        y[0] = 0.5f * (q[1] + x[0]);
        y[1] = 0.75f * x[0] + 0.25f * x[1];
        y[2] = 0.25f * x[0] + 0.75f * x[1];
    }
};
// Steps of 3/4, counted from x[0]: -1.75, -1, -0.25 and 0.5. The second falls on q[2] and is
// copied.
struct ThreeToFour {
    static constexpr int kIn = 3, kOut = 4;
    static void Apply(const float* x, const float* q, float* y) {
        y[0] = 0.8672f * q[1] + 0.2266f * q[2] - 0.0234f * x[0] - 0.0703f * q[0];
        y[1] = q[2];
        y[2] = 0.8672f * x[0] - 0.0234f * q[1] + 0.2266f * q[2] - 0.0703f * x[1];
        y[3] = 0.5625f * (x[0] + x[1]) - 0.0625f * (q[2] + x[2]);
    }
};
struct OneToThree {
    static constexpr int kIn = 1, kOut = 3;
    static void Apply(const float* x, const float* q, float* y) {
        y[0] = 0.75f * q[0] + 0.25f * x[0];
        y[1] = 0.5f * (q[0] + x[0]);
        y[2] = 0.25f * q[0] + 0.75f * x[0];
    }
};
struct OneToFour {
    static constexpr int kIn = 1, kOut = 4;
    static void Apply(const float* x, const float* q, float* y) {
        y[0] = 0.899f * q[0] + 0.101f * x[0];
        y[1] = 0.6612f * q[0] + 0.3388f * x[0];
        y[2] = 0.3388f * q[0] + 0.6612f * x[0];
        y[3] = 0.101f * q[0] + 0.899f * x[0];
    }
};

struct OneToTwo;  // needs six samples of history and has a routine of its own

template <class Filter, bool store>
struct Run {
    static void Convert(const float* input, float* output, int32_t count, std::array<float, 6>& state) {
        float q[Filter::kIn];
        std::copy_n(state.begin(), Filter::kIn, q);
        // An incomplete group at the end is dropped: with 3 to 1, a count of 7 gives 2 outputs and
        // loses the last input.
        for (; count >= Filter::kIn; count -= Filter::kIn, input += Filter::kIn, output += Filter::kOut) {
            float y[Filter::kOut];
            Filter::Apply(input, q, y);
            for (int i = 0; i < Filter::kOut; ++i) output[i] = store ? y[i] : output[i] + y[i];
            // Read from the input after the output is written, so the two must not share memory.
            std::copy_n(input, Filter::kIn, q);
        }
        std::copy_n(q, Filter::kIn, state.begin());
    }
};

template <bool store>
struct Run<OneToTwo, store> {
    static void Convert(const float* input, float* output, int32_t count, std::array<float, 6>& state) {
        std::array<float, 6> d = state;
        for (int32_t i = 0; i < count; ++i, output += 2) {
            const float x = input[i];
            // The oldest sample comes first in d. The point between d[2] and d[3] is made from
            // four samples: 1, 2, 3, 4 give 0.5625 * 5 - 0.0625 * 5 = 2.5. As d[3] was read three
            // rounds earlier, the output runs three input samples late.
            const float between = 0.5625f * (d[2] + d[3]) - 0.0625f * (d[1] + d[4]);
            output[0] = store ? between : output[0] + between;
            output[1] = store ? d[3] : output[1] + d[3];
            d = {d[1], d[2], d[3], d[4], d[5], x};
        }
        state = d;
    }
};

}  // namespace

template <class Filter>
RationalResampler::Routine RationalResampler::Choose(bool store) {
    return store ? Run<Filter, true>::Convert : Run<Filter, false>::Convert;
}

void RationalResampler::Configure(int32_t a, int32_t b, bool store) {
    // Reduces when b divides a, so 4 to 2 becomes 2 to 1; an upward ratio has to come in lowest
    // terms. The test of b keeps the remainder from dividing by zero.
    if (b > 0 && a % b == 0) {
        a /= b;
        b = 1;
    }
    const struct {
        int32_t a, b;
        Routine routine;
    } routines[] = {
        {1, 1, Choose<Copy>(store)},       {2, 1, Choose<TwoToOne>(store)},    {3, 1, Choose<ThreeToOne>(store)},
        {4, 1, Choose<FourToOne>(store)},  {3, 2, Choose<ThreeToTwo>(store)},  {4, 3, Choose<FourToThree>(store)},
        {2, 3, Choose<TwoToThree>(store)}, {3, 4, Choose<ThreeToFour>(store)}, {1, 2, Choose<OneToTwo>(store)},
        {1, 3, Choose<OneToThree>(store)}, {1, 4, Choose<OneToFour>(store)},
    };
    // Without a match the earlier routine stays; the constructor's 1 to 1 makes sure that there is
    // one.
    for (const auto& entry : routines) {
        if (entry.a == a && entry.b == b) mRoutine = entry.routine;
    }
}

// The routine is kept; the next block starts as if after silence.
void RationalResampler::Reset() { std::fill(mStates.begin(), mStates.end(), State{}); }
