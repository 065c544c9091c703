/*
 * Lets the user pick a colour, through the display's own dialog if that answers the request, else
 * through a box built here. The box keeps one opaque colour, chosen, which the field, the typed
 * code and the custom colours each change through a callback; the callback also brings the other
 * views in line. The field works in hue, saturation and value, so ToRgb and ToHsv stand between it
 * and chosen. The caller's colour is written only on confirmation.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "uia/display/Look.h"
#include "uia/display/VirtualKey.h"
#include "uia/display/dialogs/DialogControls.h"
#include "uia/display/dialogs/Dialogs.h"

namespace platform {

using ZA::UIA::Picture;

namespace {

// All from 0 to 1.
struct Hsv {
    float hue, saturation, value;
};

// Each channel is value, lowered by up to value * saturation depending on the hue. For hue 0 with
// full saturation and value, k is 5 for red, 3 for green and 1 for blue; min(k, 4 - k) gives -1, 1
// and 1, clamped to 0, 1 and 1, so the result is 0xffff0000.
uint32_t ToRgb(const Hsv& colour) {
    uint32_t result = 0xff000000;
    for (const auto& [shift, offset] : {std::pair{16, 5.f}, {8, 3.f}, {0, 1.f}}) {
        const float k = std::fmod(offset + colour.hue * 6, 6.f);
        const float part = colour.value - colour.value * colour.saturation * std::clamp(std::min(k, 4 - k), 0.f, 1.f);
        result |= uint32_t(std::lround(std::clamp(part, 0.f, 1.f) * 255)) << shift;
    }
    return result;
}

Hsv ToHsv(uint32_t rgb, float otherwise) {
    const float red = float(rgb >> 16 & 0xff) / 255, green = float(rgb >> 8 & 0xff) / 255,
                blue = float(rgb & 0xff) / 255;
    const float most = std::max({red, green, blue});
    const float range = most - std::min({red, green, blue});
    float hue = otherwise;  // a grey has none of its own
    if (range > 0) {
        // Counts in sixths of the circle, from the strongest channel. Magenta gives -1, which the
        // next step turns into 0.833; green gives 2, and fmod brings its 1.333 back to 0.333.
        hue = most == red     ? (green - blue) / range
              : most == green ? 2 + (blue - red) / range
                              : 4 + (red - green) / range;
        hue = std::fmod(hue / 6 + 1, 1.f);
    }
    return {hue, most > 0 ? range / most : 0, most};
}

// Saturation to the right, brightness upwards; the strip beside it holds the hues.
class ColourField final : public DialogControl {
public:
    static constexpr int32_t kSide = 200;
    static constexpr int32_t kStrip = 20;
    static constexpr int32_t kGap = 12;

    void Draw(Picture& picture) const override {
        for (int32_t y = 0; y < kSide; ++y) {
            uint32_t* const row = picture.GetRow(rect.top + y) + rect.left;
            const float value = 1 - float(y) / (kSide - 1);
            for (int32_t x = 0; x < kSide; ++x) row[x] = ToRgb({colour.hue, float(x) / (kSide - 1), value});
            // Divided by kSide and not by kSide - 1, so the last row is 0.995 and doesn't come
            // round to the first red again.
            std::fill_n(row + kSide + kGap, kStrip, ToRgb({float(y) / kSide, 1, 1}));
        }
        const uint32_t line = IsFocused() ? look::kCream : look::kSeam;
        picture.DrawRect(rect.left - 1, rect.top - 1, kSide + 2, kSide + 2, line);
        picture.DrawRect(rect.left + kSide + kGap - 1, rect.top - 1, kStrip + 2, kSide + 2, look::kSeam);
        const int32_t x = rect.left + int32_t(colour.saturation * (kSide - 1));
        const int32_t y = rect.top + int32_t((1 - colour.value) * (kSide - 1));
        picture.DrawRect(x - 4, y - 4, 9, 9, look::kInk);
        picture.DrawRect(x - 3, y - 3, 7, 7, look::kCream);
        const int32_t hue = rect.top + int32_t(colour.hue * (kSide - 1));
        picture.DrawRect(rect.left + kSide + kGap - 3, hue - 2, kStrip + 6, 5, look::kCream);
    }
    // The press decides between field and strip, split in the middle of the gap, so a drag that
    // strays over the other part goes on changing what it began with.
    void OnPress(TPoint point, bool) override {
        mOnStrip = point.x >= rect.left + kSide + kGap / 2;
        OnDrag(point);
    }
    void OnDrag(TPoint point) override {
        const float y = std::clamp(float(point.y - rect.top) / (kSide - 1), 0.f, 1.f);
        if (mOnStrip) {
            // Kept below 1, which is the same red as 0: ToHsv would return 0 for it and the mark
            // would jump to the top.
            colour.hue = std::min(y, 0.999f);
        } else {
            colour.saturation = std::clamp(float(point.x - rect.left) / (kSide - 1), 0.f, 1.f);
            colour.value = 1 - y;
        }
        onChange();
        Redraw();
    }
    // Left and right taken here don't reach DialogBox, which would move the focus with them. With
    // shift they change the hue. Other keys are left to the box.
    bool OnKey(int32_t virtualKey, uint32_t modifiers) override {
        constexpr float kStep = 1.f / 64;
        float* const along = modifiers & kShiftDown ? &colour.hue : &colour.saturation;
        switch (virtualKey) {
            case kLeft: *along = std::max(0.f, *along - kStep); break;
            case kRight: *along = std::min(0.999f, *along + kStep); break;
            case kUp: colour.value = std::min(1.f, colour.value + kStep); break;
            case kDown: colour.value = std::max(0.f, colour.value - kStep); break;
            default: return false;
        }
        onChange();
        Redraw();
        return true;
    }

    Hsv colour{};
    std::function<void()> onChange;

private:
    bool mOnStrip = false;
};

// The user's own colours: a click takes one, a double click keeps the present one there.
class CustomColours final : public DialogControl {
public:
    static constexpr int32_t kCell = 24;

    // Holds the caller's array itself, so colours kept there remain even when the dialog is
    // cancelled.
    explicit CustomColours(uint32_t (&colours)[16]) : mColours(colours) {}
    void Draw(Picture& picture) const override {
        for (int32_t i = 0; i < 16; ++i) {
            const int32_t x = rect.left + i % 8 * kCell;
            const int32_t y = rect.top + i / 8 * kCell;
            picture.FillRect(x, y, kCell - 4, kCell - 4, 0xff000000 | mColours[i]);
            picture.DrawRect(x, y, kCell - 4, kCell - 4, i == mSelected && IsFocused() ? look::kCream : look::kSeam);
        }
    }
    void OnPress(TPoint point, bool isDouble) override {
        // Two rows of eight, clamped to an index from 0 to 15. A point 60 right and 30 down is
        // column 2 of row 1, so index 10.
        mSelected =
            std::clamp((point.y - rect.top) / kCell, 0, 1) * 8 + std::clamp((point.x - rect.left) / kCell, 0, 7);
        if (isDouble) mColours[mSelected] = getColour() & 0xffffff;
        // 0 counts as an empty slot and isn't taken. Slots hold no alpha, so it is added here.
        if (mColours[mSelected] != 0) onTake(0xff000000 | mColours[mSelected]);
        Redraw();
    }
    void Keep() {
        mColours[mSelected] = getColour() & 0xffffff;
        // Moves on, so that repeated use fills one slot after another, from the last back to the
        // first.
        mSelected = (mSelected + 1) % 16;
        Redraw();
    }

    std::function<uint32_t()> getColour;
    std::function<void(uint32_t)> onTake;

private:
    uint32_t (&mColours)[16];
    int32_t mSelected = 0;
};

}  // namespace

bool AskColour(SystemWindow* owner, uint32_t& colour, uint32_t (&custom)[16]) {
    DialogRequest request;
    request.kind = DialogRequest::kColour;
    request.colour = colour;
    if (Desktop::Get().GetDisplay().AnswerDialog(request)) {
        if (request.confirmed) colour = 0xff000000 | request.colour;
        return request.confirmed;
    }

    DialogBox box("Choose a Colour", 464, 268);
    ColourField& field = box.Add<ColourField>();
    TextField& code = box.Add<TextField>();
    CustomColours& own = box.Add<CustomColours>(custom);
    PushButton& keep = box.Add<PushButton>("Keep", [&] { own.Keep(); });
    PushButton& ok = box.Add<PushButton>("OK", [&] { box.End(1); });
    PushButton& cancel = box.Add<PushButton>("Cancel", [&] { box.End(DialogBox::kCancelled); });
    field.rect = {16, 16, 16 + ColourField::kSide + ColourField::kGap + ColourField::kStrip, 16 + ColourField::kSide};
    code.rect = {336, 56, 448, 56 + TextField::kHeight};
    own.rect = {260, 100, 260 + 8 * CustomColours::kCell, 100 + 2 * CustomColours::kCell};
    keep.rect = {260, 156, 340, 156 + PushButton::kHeight};
    ok.rect = {280, 228, 360, 252};
    cancel.rect = {368, 228, 448, 252};
    ok.isDefault = true;

    uint32_t chosen = 0xff000000 | colour;
    const auto showCode = [&] {
        // Just enough for the #, six digits and the closing zero; the mask keeps alpha from adding
        // two more digits.
        char text[8];
        std::snprintf(text, sizeof text, "#%06x", chosen & 0xffffff);
        code.SetText(text);
    };
    const auto take = [&](uint32_t rgb) {
        chosen = rgb;
        // A grey keeps the hue the field has now, so the mark on the strip stays where it is.
        field.colour = ToHsv(rgb, field.colour.hue);
        showCode();
        box.Redraw();
    };
    // The field's own values are left alone: going back through ToHsv would lose the saturation of
    // black.
    field.onChange = [&] {
        chosen = ToRgb(field.colour);
        showCode();
    };
    // Unfinished input such as #12ab is ignored and the last colour stays. The text isn't set
    // again here, which would interfere with typing.
    code.onChange = [&] {
        const std::string digits = code.GetText().substr(code.GetText().starts_with('#') ? 1 : 0);
        if (digits.size() != 6 || digits.find_first_not_of("0123456789abcdefABCDEF") != std::string::npos) return;
        chosen = 0xff000000 | uint32_t(std::strtoul(digits.c_str(), nullptr, 16));
        field.colour = ToHsv(chosen, field.colour.hue);
    };
    own.getColour = [&] { return chosen; };
    own.onTake = take;
    box.onEnter = [&] { box.End(1); };
    // The colour from before on the left, the chosen one on the right; colour doesn't change until
    // Run has returned.
    box.onDraw = [&](Picture& picture) {
        picture.FillRect(260, 16, 92, 32, 0xff000000 | colour);
        picture.FillRect(352, 16, 96, 32, chosen);
        picture.DrawRect(259, 15, 190, 34, look::kSeam);
        look::DrawText(picture, 260, 60, "Code", look::kCaption);
    };
    take(chosen);
    if (box.Run(owner) != 1) return false;
    colour = chosen;
    return true;
}

}  // namespace platform
