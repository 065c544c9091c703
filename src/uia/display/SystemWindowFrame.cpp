// The frame of a window: title bar, border, menu bar.
#include <algorithm>
#include <utility>

#include "uia/display/Desktop.h"
#include "uia/display/Look.h"
#include "uia/display/MenuText.h"
#include "uia/display/SystemWindow.h"

namespace platform {

using ZA::UIA::Picture;
using Part = SystemWindow::Part;

namespace {

// Buttons are cells of this width without gaps: the drawing steps left by it, and HitTest divides
// by it to find the button.
constexpr int32_t kButtonSize = look::kTitleHeight;
constexpr int32_t kEdgeReach = 4;  // how far from its line an edge can be caught
constexpr int32_t kCornerReach = 16;
constexpr int32_t kMenuBarStart = 12;
constexpr int32_t kMenuBarGap = 18;

// x and y are the corner of the cell; the 8 by 8 sign sits 7 to the right and 6 down. Pressed
// decides the fill before hover, hover decides the colour before active.
void DrawButton(Picture& canvas, int32_t x, int32_t y, Part part, bool active, bool hover, bool pressed) {
    if (hover || pressed) canvas.FillRect(x, y + 1, kButtonSize, kButtonSize - 2, pressed ? look::kPit : look::kRidge);
    const uint32_t colour = hover ? look::kCream : active ? look::kIcon : look::kIconOff;
    x += 7;
    y += 6;
    switch (part) {
        case Part::kMinimize:
        case Part::kDocumentMinimize: canvas.FillRect(x, y + 7, 8, 1, colour); break;
        case Part::kMaximize:
            canvas.DrawRect(x, y, 8, 8, colour);
            canvas.FillRect(x + 1, y + 1, 6, 1, colour);
            break;
        case Part::kDocumentRestore:
            look::DrawBits(canvas, x, y,
                           {"..######", "..######", "..#....#", "######.#", "######.#", "#....###", "#....#", "######"},
                           colour);
            break;
        default: {
            // Two strokes of a pixel and a half.
            const uint32_t soft = (colour & 0xffffff) | 0x60000000;
            for (int32_t i = 0; i < 8; ++i) {
                canvas.FillRect(x + i, y + i, 1, 1, colour);
                canvas.FillRect(x + 7 - i, y + i, 1, 1, colour);
                // In the last step the soft pixels would land outside the 8 by 8 sign, at x + 8
                // and x - 1.
                if (i == 7) break;
                canvas.FillRect(x + i + 1, y + i, 1, 1, soft);
                canvas.FillRect(x + i, y + i + 1, 1, 1, soft);
                canvas.FillRect(x + 6 - i, y + i, 1, 1, soft);
                canvas.FillRect(x + 7 - i, y + i + 1, 1, 1, soft);
            }
        }
    }
}

// The buttons of a title bar from right to left.
std::vector<Part> GetButtons(uint32_t style) {
    // HitTest and DrawFrame both count cells from the right through this order, and a button the
    // style lacks leaves no hole: with only close and minimize, minimize has index 1.
    std::vector<Part> buttons;
    if (style & SystemWindow::kCloseBox) buttons.push_back(Part::kClose);
    if (style & SystemWindow::kMaximizeBox) buttons.push_back(Part::kMaximize);
    if (style & SystemWindow::kMinimizeBox) buttons.push_back(Part::kMinimize);
    return buttons;
}

// Also from right to left. The 3 in HitTest is the length of this array.
constexpr Part kDocumentButtons[] = {Part::kDocumentClose, Part::kDocumentRestore, Part::kDocumentMinimize};

}  // namespace

// Adds up text widths from the left. With texts 30 and 40 wide, item 0 runs from 3 to 51 and item
// 1 from 51 to 109. An index past the end gives the last item's rectangle, by which DrawMenuBar
// finds where the items stop. There has to be a menu bar.
TRect SystemWindow::GetMenuBarItemRect(size_t item) const {
    TRect rect{kMenuBarStart - kMenuBarGap / 2, GetFrame(mStyle, false).top, 0, 0};
    rect.bottom = rect.top + look::kMenuBarHeight;
    for (size_t i = 0; i <= item && i < mMenuBar->items.size(); ++i) {
        if (i > 0) rect.left = rect.right;
        rect.right = rect.left + GetMenuTextWidth(mMenuBar->items[i].text) + kMenuBarGap;
    }
    return rect;
}

// Tests the sizing edge, the outside, the client area, the menu bar and then the title buttons.
// What is left of the frame, borders included, counts as kTitle.
SystemWindow::Hit SystemWindow::HitTest(TPoint point) const {
    const int32_t width = mRect.GetWidth();
    const int32_t height = mRect.GetHeight();
    const TRect frame = GetFrame();
    Hit hit;
    if (mStyle & kSizing && mState == WindowState::kNormal && !(mStyle & kDesktopFrame)) {
        // With mNative an edge is caught in the 4 pixels inside the rectangle, without it in 4
        // pixels outside and 1 inside, so negative coordinates can be a hit.
        const int32_t outside = mNative ? 0 : kEdgeReach;
        const int32_t inside = mNative ? kEdgeReach : 1;
        if (point.x < -outside || point.y < -outside || point.x >= width + outside || point.y >= height + outside)
            return hit;
        const bool onEdge =
            point.x < inside || point.y < inside || point.x >= width - inside || point.y >= height - inside;
        if (onEdge) {
            hit.part = Part::kEdge;
            // Near a corner an edge counts for both sides. In a window 200 wide without mNative,
            // the point 10, 0 sets left and top, so edges is 3, while 50, 0 gives only 2. The
            // limit of a third leaves a middle part on small windows: at width 30 each corner
            // takes 10 pixels.
            const int32_t reachX = std::min(kCornerReach, width / 3);
            const int32_t reachY = std::min(kCornerReach, height / 3);
            const bool vertical = point.x < inside || point.x >= width - inside;
            const bool horizontal = point.y < inside || point.y >= height - inside;
            if (point.x < (horizontal ? reachX : inside)) hit.edges |= 1;
            if (point.y < (vertical ? reachY : inside)) hit.edges |= 2;
            if (point.x >= width - (horizontal ? reachX : inside)) hit.edges |= 4;
            if (point.y >= height - (vertical ? reachY : inside)) hit.edges |= 8;
            return hit;
        }
    }
    if (point.x < 0 || point.y < 0 || point.x >= width || point.y >= height) return hit;
    if (point.x >= frame.left && point.x < width - frame.right && point.y >= frame.top &&
        point.y < height - frame.bottom) {
        hit.part = Part::kClient;
        return hit;
    }
    hit.part = Part::kTitle;
    // Negative on the right border. That has to be ruled out before dividing, since -1 /
    // kButtonSize gives 0 and would hit the first button.
    const int32_t fromRight = width - frame.right - 1 - point.x;
    if (mMenuBar && point.y >= GetFrame(mStyle, false).top) {
        hit.part = Part::kMenuBar;
        if (mMaximizedDocument && fromRight >= 0 && fromRight / kButtonSize < 3)
            hit.part = kDocumentButtons[fromRight / kButtonSize];
        for (size_t i = 0; i < mMenuBar->items.size(); ++i) {
            if (GetMenuBarItemRect(i).Contains(point)) hit.item = int32_t(i);
        }
        return hit;
    }
    const std::vector<Part> buttons = GetButtons(mStyle);
    if (point.y >= 1 && fromRight >= 0 && size_t(fromRight / kButtonSize) < buttons.size()) {
        hit.part = buttons[size_t(fromRight / kButtonSize)];
    }
    return hit;
}

void SystemWindow::DrawMenuBar(Picture& canvas, TPoint at) const {
    const int32_t top = at.y + GetFrame(mStyle, false).top;
    canvas.FillRect(at.x, top, mRect.GetWidth(), look::kMenuBarHeight, look::kFrame);
    for (size_t i = 0; i < mMenuBar->items.size(); ++i) {
        const SystemMenu::Item& item = mMenuBar->items[i];
        TRect rect = GetMenuBarItemRect(i);
        rect.Offset(at);
        const bool open = mOpenMenu == int32_t(i);
        if (open || mHoverItem == int32_t(i)) {
            canvas.FillRect(rect.left, rect.top + 3, rect.GetWidth(), rect.GetHeight() - 6,
                            open ? look::kPit : look::kRidge);
        }
        DrawMenuText(canvas, rect.left + kMenuBarGap / 2, rect.top + 5, item.text,
                     item.disabled ? look::kMenuOff : look::kCream);
    }
    if (!mMaximizedDocument) return;
    int32_t x = at.x + mRect.GetWidth();
    for (const Part part : kDocumentButtons) {
        x -= kButtonSize;
        DrawButton(canvas, x, top + 3, part, true, mHoverPart == part, mPressedPart == part);
    }
    // It has no title bar of its own now.
    const std::string& title = mMaximizedDocument->GetTitle();
    const int32_t right = x - kMenuBarGap / 2;
    // The title ends at right and may not cover the items. With items ending at 109, right at 300
    // and a text 250 wide, left is max(127, 50) = 127 and 173 pixels remain.
    const int32_t left = std::max(at.x + GetMenuBarItemRect(mMenuBar->items.size()).right + kMenuBarGap,
                                  right - look::GetTextWidth(title, look::Font::kBold));
    if (left < right) look::DrawTextIn(canvas, left, top + 5, right - left, title, look::kCream, look::Font::kBold);
}

void SystemWindow::DrawFrame(Picture& canvas, TPoint at) const {
    const int32_t width = mRect.GetWidth();
    const int32_t height = mRect.GetHeight();
    if (!(mStyle & kDesktopFrame) && mStyle & (kTitleBar | kBorder))
        canvas.DrawRect(at.x, at.y, width, height, look::kSeam);
    if (mStyle & kTitleBar && !(mStyle & kDesktopFrame)) {
        const bool active = IsActive();
        canvas.FillRect(at.x + 1, at.y + 1, width - 2, look::kTitleHeight, active ? look::kFrame : look::kGround);
        int32_t x = at.x + width - 1;
        for (const Part part : GetButtons(mStyle)) {
            x -= kButtonSize;
            // Only the sign changes. Hover and press are still compared with part, because HitTest
            // reports kMaximize for this cell in either state.
            const Part shown =
                part == Part::kMaximize && mState != WindowState::kNormal ? Part::kDocumentRestore : part;
            DrawButton(canvas, x, at.y + 1, shown, active, mHoverPart == part, mPressedPart == part);
        }
        // x is now the left edge of the leftmost button; the room for the text ends 5 pixels
        // before it.
        look::DrawTextIn(canvas, at.x + 11, at.y + 4, x - at.x - 16, mTitle, active ? look::kCream : look::kNameOff,
                         look::Font::kBold);
    }
    if (mMenuBar) DrawMenuBar(canvas, at);
}

}  // namespace platform
