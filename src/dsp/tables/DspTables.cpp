/*
 * Builds the exponential and sine curves from power series during compilation, beside two filter
 * tables given as literals and a block of zeros. MakeExp and MakeSine first fill in the values of
 * a table and then call AddSlopes, which needs them in place to store the way from one value to
 * the next. The finished tables are constants that the reading functions of the header index
 * directly.
 */
#include "dsp/tables/DspTables.h"

// The compiler computes the tables: there is no start-up step, and whoever runs before main may read them.
// The arguments are rounded to single precision first; the last bits of every sound depend on it.

namespace {

// Not every compiler has these two as constant expressions. With so many spare digits, all round to the same floats.
constexpr long double PowerOfTwo(long double x) {
    // The cast cuts towards zero, so whole and the rest have the same sign: -1.5 gives -1 and
    // -0.5, then 0.7071 / 2 = 0.3536. The shift needs a whole part below 31 in size; the table
    // asks for -20 to 20.
    const int whole = static_cast<int>(x);
    const long double y = (x - whole) * 0.693147180559945309417L;
    long double sum = 1;
    for (int k = 20; k > 0; --k) sum = 1 + sum * y / k;
    return whole < 0 ? sum / (1 << -whole) : sum * (1 << whole);
}

constexpr long double SineOf(long double x) {
    long double sum = 1;
    // The sine series from its innermost term outwards; x^49 is the highest power, enough for
    // arguments up to a full turn.
    for (int k = 48; k > 0; k -= 2) sum = 1 - sum * x * x / (k * (k + 1));
    return sum * x;
}

template <int size>
constexpr void AddSlopes(CurveTable<size>& table) {
    // The last step has no successor and keeps the slope 0.
    for (int j = 0; j + 1 < size; ++j) table.mSteps[j].slope = table[j + 1].value - table[j].value;
}

constexpr CurveTable<2401> MakeExp() {
    CurveTable<2401> table;
    for (int j = 0; j <= 2400; ++j)
        table.mSteps[j].value = static_cast<float>(PowerOfTwo((static_cast<float>(j) - 1200.0f) / 60.0f));
    AddSlopes(table);
    return table;
}

constexpr CurveTable<257> MakeSine() {
    CurveTable<257> table;
    // Entry 0 stays at its default 0. Entry 256 isn't exactly 0, because the rounded argument is
    // slightly more than 2 pi.
    for (int j = 1; j <= 256; ++j)
        table.mSteps[j].value = static_cast<float>(SineOf(static_cast<float>(j) * 6.2831855f * 0.00390625f));
    AddSlopes(table);
    table.mSteps[256].slope = table[0].slope;  // a phase rounded up to the end goes on
    return table;
}

}  // namespace

// constexpr alone would make these names local to the file; the extern declarations in the header
// give them external linkage.
constexpr CurveTable<2401> ExpTable = MakeExp();
constexpr CurveTable<257> SineTable = MakeSine();

// clang-format off
constexpr DspTable<121> FilterFrequencyTable = {{
    0.0f, 0.28179f, 0.50392f, 0.67389f, 0.79907f, 0.88669f, 0.94379f, 0.97723f, 0.99363f, 0.99928f, 1.0f,
    0.0f, 0.26786f, 0.48407f, 0.65359f, 0.78162f, 0.87363f, 0.93532f, 0.97267f, 0.99182f, 0.99893f, 1.0f,
    0.0f, 0.26856f, 0.48734f, 0.65972f, 0.78975f, 0.88224f, 0.94279f, 0.97777f, 0.99423f, 0.99942f, 1.0f,
    0.0f, 0.27649f, 0.50324f, 0.68189f, 0.81531f, 0.90772f, 0.96477f, 0.99359f, 1.00275f, 1.00181f, 1.0f,
    0.0f, 0.28623f, 0.52349f, 0.71124f, 0.85073f, 0.94503f, 0.9993f, 1.02091f, 1.01969f, 1.0079f, 1.0f,
    0.0f, 0.29479f, 0.54314f, 0.74218f, 0.89103f, 0.99094f, 1.04567f, 1.06171f, 1.0489f, 1.02123f, 1.0f,
    0.0f, 0.30096f, 0.56004f, 0.77212f, 0.93399f, 1.04458f, 1.10525f, 1.12022f, 1.09724f, 1.04906f, 1.0f,
    0.0f, 0.30477f, 0.57404f, 0.80089f, 0.97993f, 1.10753f, 1.18205f, 1.20407f, 1.17679f, 1.10642f, 1.0f,
    0.0f, 0.30704f, 0.58651f, 0.83036f, 1.03154f, 1.18417f, 1.28356f, 1.32609f, 1.30851f, 1.22458f, 1.0f,
    0.0f, 0.30915f, 0.6f, 0.86424f, 1.09408f, 1.28234f, 1.42234f, 1.50739f, 1.52901f, 1.46875f, 1.0f,
    0.0f, 0.31287f, 0.61803f, 0.90798f, 1.17557f, 1.41421f, 1.61803f, 1.78201f, 1.90211f, 1.97538f, 1.0f,
}};

// Laid out row by row: resonance 0.5 and a fifth of half the sample rate are index 5 * 11 + 2 =
// 57, with the damping 0.9278.
constexpr DspTable<121> FilterDampingTable = {{
    2.0f, 1.71821f, 1.49608f, 1.32611f, 1.20093f, 1.11331f, 1.05621f, 1.02277f, 1.00637f, 1.00072f, 1.0f,
    1.91498f, 1.67581f, 1.48093f, 1.32643f, 1.20819f, 1.12193f, 1.06314f, 1.02696f, 1.00814f, 1.00107f, 1.0f,
    1.70715f, 1.531f, 1.38353f, 1.26343f, 1.16909f, 1.0987f, 1.05009f, 1.02033f, 1.0055f, 1.00057f, 1.0f,
    1.45825f, 1.34133f, 1.24241f, 1.16103f, 1.09683f, 1.04942f, 1.0181f, 1.0014f, 0.99642f, 0.99816f, 1.0f,
    1.21543f, 1.14522f, 1.0866f, 1.03954f, 1.00412f, 0.9806f, 0.96907f, 0.96905f, 0.97842f, 0.99199f, 1.0f,
    0.99227f, 0.95591f, 0.9278f, 0.90798f, 0.8968f, 0.89479f, 0.90257f, 0.92044f, 0.94731f, 0.9785f, 1.0f,
    0.78587f, 0.77299f, 0.76648f, 0.76669f, 0.77413f, 0.78964f, 0.81432f, 0.84938f, 0.89542f, 0.95031f, 1.0f,
    0.58928f, 0.59101f, 0.59814f, 0.61116f, 0.63087f, 0.65844f, 0.69558f, 0.74466f, 0.80887f, 0.89204f, 1.0f,
    0.39527f, 0.40389f, 0.41692f, 0.43503f, 0.45924f, 0.49105f, 0.53275f, 0.588f, 0.6631f, 0.77138f, 1.0f,
    0.1992f, 0.2072f, 0.21803f, 0.23231f, 0.25094f, 0.27533f, 0.30773f, 0.35206f, 0.41611f, 0.52063f, 1.0f,
    0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 1.0f,
}};
// clang-format on

constexpr DspTable<1024> SilenceBlock = {};
