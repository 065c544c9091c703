/*
 * Sets up the 32 colour cells of an instrument and a small dotted picture in its panel colour.
 * AllocatePanelColors has to run first: it makes the cells and the picture and fills the cells
 * that the user can choose. DerivePanelColors then computes the other 23 from constants and from
 * those, and repaints the picture; it can run again after a base colour has changed. ReleaseColors
 * frees both.
 */
#include "model/instruments/TInstrColors.h"

#include "gp/Settings.h"
#include "model/instruments/TInstr.h"
#include "uia/Picture.h"

namespace {

// The nine colours that the user chooses; all others follow from them.
struct BaseColor {
    int32_t cell;
    const char* setting;  // null: no default of the user's
    uint32_t value;
};
constexpr BaseColor kBaseColors[] = {
    {0, "Panel Color", 0xffc1baa5},       {9, "Indicator Color", 0xffff6e19}, {25, "Graph Line Color", 0xffff6e19},
    {26, "Graph Fill Color", 0xff53341b}, {27, nullptr, 0xff282722},          {28, nullptr, 0xff939393},
    {29, "2D Min Color", 0xff0a0046},     {30, "2D Max Color", 0xffff0000},   {31, "2D Default Color", 0xff303030},
};

struct FixedColor {
    int32_t cell;
    uint32_t value;
};
constexpr FixedColor kFixedColors[] = {
    {7, 0x323232}, {8, 0x1C1C1C}, {12, 0x302E2B}, {13, 0xD71428}, {14, 0x974444}, {17, 0x5B708A}, {24, 0xFFFFFF},
};

// Shades in the order of their computation: a shade may be the source of a later one.
struct Shade {
    enum Kind { kScaled, kLightened, kMiddle } kind;
    int32_t cell, source;
    double factor;
};
// Cells 14 and 17 come from kFixedColors, so that table must be applied before this one. Within
// this one, cell 4 stands before 5 and 6, and cell 20 before 21 and 22, which read it.
constexpr Shade kShades[] = {
    {Shade::kScaled, 2, 0, 0.83},   {Shade::kScaled, 3, 0, 0.5},      {Shade::kLightened, 1, 0, 0.4},
    {Shade::kMiddle, 4, 0, 0},      {Shade::kScaled, 5, 4, 0.7},      {Shade::kScaled, 6, 4, 0.45},
    {Shade::kScaled, 10, 9, 0.7},   {Shade::kScaled, 11, 9, 0.4},     {Shade::kLightened, 15, 14, 0.4},
    {Shade::kScaled, 16, 14, 0.62}, {Shade::kLightened, 18, 17, 0.4}, {Shade::kScaled, 19, 17, 0.62},
    {Shade::kScaled, 20, 0, 0.67},  {Shade::kLightened, 21, 20, 0.4}, {Shade::kScaled, 22, 20, 0.62},
    {Shade::kScaled, 23, 0, 0.48},
};

constexpr uint32_t kAlpha = 0xFF000000;
constexpr int32_t kPictureSize = 64, kDotDistance = 4;

// A lightened channel keeps only the given part of its distance to 255: with 0.4, 155 becomes 215.
// The middle kind ignores the factor and maps 0..255 onto 70..146.
int32_t ShadeChannel(const Shade& shade, int32_t c) {
    switch (shade.kind) {
        case Shade::kLightened: return static_cast<int32_t>((c - 255) * shade.factor + 255);
        case Shade::kMiddle: return 70 + c * 76 / 255;
        default: return static_cast<int32_t>(c * shade.factor);
    }
}

uint32_t MakeShade(const Shade& shade, uint32_t source) {
    uint32_t color = 0;
    for (int shift : {16, 8, 0}) color |= ShadeChannel(shade, source >> shift & 0xFF) << shift;
    return color;
}

void SetRgb(uint32_t& cell, uint32_t rgb) { cell = (cell & kAlpha) | (rgb & ~kAlpha); }

}  // namespace

uint32_t GetDefaultPanelColor(int32_t cell) {
    for (const BaseColor& base : kBaseColors) {
        if (base.cell != cell) continue;
        // -1 means that nothing is stored; a stored colour has red and blue in the other order.
        int32_t stored = -1;
        if (base.setting) GlobalSettings().ReadInt(base.setting, -1, stored);
        return stored == -1 ? base.value : SwapRedAndBlue(stored);
    }
    return kAlpha;
}

void TInstr::AllocatePanelColors() {
    // All cells lie in one block that starts at mColors[0], which is what ReleaseColors deletes,
    // so that pointer must stay as it is set here.
    auto* cells = new uint32_t[32];
    for (int32_t i = 0; i < 32; ++i) {
        mColors[i] = cells + i;
        *mColors[i] = kAlpha;
    }
    for (const BaseColor& base : kBaseColors) *mColors[base.cell] = GetDefaultPanelColor(base.cell);
    mPanelPicture = new ZA::UIA::Picture;
    mPanelPicture->Resize(kPictureSize, kPictureSize);
    mPanelPicture->SetVerticalResize(true);
    mPanelPicture->SetHorizontalResize(true);
}

void TInstr::ReleaseColors() {
    delete[] mColors[0];
    delete mPanelPicture;
}

void TInstr::DerivePanelColors() {
    for (const FixedColor& color : kFixedColors) SetRgb(*mColors[color.cell], color.value);
    for (const Shade& shade : kShades) SetRgb(*mColors[shade.cell], MakeShade(shade, *mColors[shade.source]));

    const uint32_t panel = *mColors[0];
    // MakeShade leaves the top byte empty, so the alpha is added here. A panel of 0xffc1baa5 gets
    // dots of 0xff908b7b.
    const uint32_t dot = kAlpha | MakeShade({Shade::kScaled, 0, 0, 0.75}, panel);
    mPanelPicture->Clear(kAlpha | panel);
    for (int32_t y = 0; y < mPanelPicture->height; y += kDotDistance)
        for (int32_t x = 0; x < mPanelPicture->width; x += kDotDistance) mPanelPicture->GetRow(y)[x] = dot;
}
