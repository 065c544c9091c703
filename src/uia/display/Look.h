#pragma once
#include <cstdint>
#include <string_view>

#include "tools/TRect.h"
#include "uia/Picture.h"

// How the layer draws what is its own: bars, title bars, menus and dialogs.
namespace platform::look {

enum Colour : uint32_t {
    kGround = 0xff302e2b,
    kFrame = 0xff3e3d36,
    kRidge = 0xff4e4c44,
    kPit = 0xff282722,
    kSeam = 0xff1c1c1c,
    kIcon = 0xffd8d5c4,
    kIconOff = 0xff7d7a6e,
    kCream = 0xfff6f4e0,
    kInk = 0xff26231f,
    kAccent = 0xffff6e19,
    kCaption = 0xffbdb9aa,
    kMenuOff = 0xff8f8b7d,
    kNameOff = 0xffa39f91,
    kMenuBack = kFrame,    // what shines through makes text hard to read
    kMenuEdge = kIconOff,  // menus open over windows of their own colour
};

enum class Font : int32_t { kPlain, kBold };

inline constexpr int32_t kLineHeight = 16;
inline constexpr int32_t kBaseline = 12;
inline constexpr int32_t kTitleHeight = 22;
inline constexpr int32_t kMenuBarHeight = 28;

// Texts are Windows-1252. x and y are the left end and the top of the line; nothing is drawn outside the clip.
int32_t GetTextWidth(std::string_view text, Font font = Font::kPlain);
void DrawText(ZA::UIA::Picture& picture, int32_t x, int32_t y, std::string_view text, uint32_t colour,
              Font font = Font::kPlain);
// Cut with "..." where it is too long.
void DrawTextIn(ZA::UIA::Picture& picture, int32_t x, int32_t y, int32_t width, std::string_view text, uint32_t colour,
                Font font = Font::kPlain);

// Rows of a small drawing: every '#' is a pixel.
void DrawBits(ZA::UIA::Picture& picture, int32_t x, int32_t y, std::initializer_list<std::string_view> rows,
              uint32_t colour);

}  // namespace platform::look
