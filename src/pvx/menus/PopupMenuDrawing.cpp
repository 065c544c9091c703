#include <algorithm>

#include "pvx/base/Clipping.h"
#include "pvx/menus/PopupMenu.h"

namespace ZA::PVX {

using ZA::UIA::Picture;

void PopupMenu::Draw(Picture& picture) {
    if (!mOpen) return;
    DrawFrame(picture);
    if (mScrollBarShown) DrawScrollBar(picture);
    {
        const ZA::UIA::PictureDrawState state(picture);
        NarrowClip(picture, mItemArea);
        const int32_t height = GetItemHeight();
        const int32_t first = -mScrollY / height;
        int32_t top = mItemArea.top + mScrollY + first * height;
        for (int32_t i = first; i < GetItemCount() && top < mItemArea.bottom; ++i, top += height) {
            DrawItem(picture, i, top);
        }
    }
    for (const auto& item : mItems) {
        if (item->submenu) item->submenu->Draw(picture);
    }
}

// Everything around the items, with cut corners and a shadow. Colours may be translucent: nothing is filled twice.
void PopupMenu::DrawFrame(Picture& picture) const {
    const TRect body = {mOpenRect.left, mOpenRect.top, mOpenRect.right - kShadow, mOpenRect.bottom - kShadow};
    const auto fill = [&picture, this](int32_t left, int32_t top, int32_t right, int32_t bottom) {
        if (left < right && top < bottom) picture.FillRect(left, top, right - left, bottom - top, mLook.background);
    };
    fill(body.left + 1, body.top, body.right - 1, body.top + 1);
    fill(body.left, body.top + 1, body.right, mItemArea.top);
    fill(body.left, mItemArea.top, mItemArea.left, mItemArea.bottom);
    fill(mItemArea.right, mItemArea.top, body.right, mItemArea.bottom);
    fill(body.left, mItemArea.bottom, body.right, body.bottom - 1);
    fill(body.left + 1, body.bottom - 1, body.right - 1, body.bottom);
    if (mLook.edge) {
        for (const int32_t y : {body.top, body.bottom - 1})
            picture.DrawHLine(body.left + 1, y, body.GetWidth() - 2, mLook.edge);
        for (const int32_t x : {body.left, body.right - 1})
            picture.DrawVLine(x, body.top + 1, body.GetHeight() - 2, mLook.edge);
    }
    picture.FillRect(body.right, body.top + kShadow, kShadow, body.GetHeight(), mLook.shadow);
    picture.FillRect(body.left + kShadow, body.bottom, body.GetWidth() - kShadow, kShadow, mLook.shadow);
}

TRect PopupMenu::GetThumbRect() const {
    const int32_t left = mItemArea.right + kInset;
    const int32_t inner = mItemArea.GetHeight() - 4;
    const int32_t content = std::max(GetContentSize().height, 1);
    const int32_t length = std::clamp(static_cast<int32_t>(int64_t{inner} * inner / content), 4, std::max(inner, 4));
    const int32_t range = GetScrollRange();
    const int32_t offset = range > 0 ? static_cast<int32_t>(int64_t{-mScrollY} * (inner - length) / range) : 0;
    const int32_t top = mItemArea.top + 2 + offset;
    return {left + 2, top, left + kBarWidth - 2, top + length};
}

void PopupMenu::DrawScrollBar(Picture& picture) const {
    const int32_t left = mItemArea.right + kInset;
    const int32_t top = mItemArea.top;
    const int32_t height = mItemArea.GetHeight();
    picture.DrawHLine(left + 1, top, kBarWidth - 2, mLook.frame);
    picture.DrawHLine(left + 1, top + height - 1, kBarWidth - 2, mLook.frame);
    picture.DrawVLine(left, top + 1, height - 2, mLook.frame);
    picture.DrawVLine(left + kBarWidth - 1, top + 1, height - 2, mLook.frame);
    const TRect thumb = GetThumbRect();
    picture.FillRect(thumb.left, thumb.top, thumb.GetWidth(), thumb.GetHeight(), mLook.frame);
}

void PopupMenu::DrawItem(Picture& picture, int32_t index, int32_t top) const {
    const MenuItem& item = *mItems[index];
    const int32_t height = GetItemHeight();
    const int32_t middle = top + height / 2;
    const bool isHighlighted = index == GetHighlighted() && !item.isSeparator;
    picture.FillRect(mItemArea.left, top, mItemArea.GetWidth(), height,
                     isHighlighted ? mLook.highlight : mLook.background);
    if (item.isSeparator && item.text.empty()) {
        picture.DrawHLine(mItemArea.left, middle, mItemArea.GetWidth(), mLook.frame);
        return;
    }
    // On the highlight marks take the colour of the ground, which it stands out from.
    const uint32_t ink = isHighlighted && mLook.highlight == mLook.frame ? mLook.background | 0xff000000 : mLook.frame;
    if (Font* font = GetMenuFont()) {
        const int32_t x = mItemArea.left + GetTextIndent();
        const int32_t y = top + kRowExtra / 2;
        if (isHighlighted && mLook.highlightsText) {
            font->DrawHighlighted(picture, x, y, mItemArea.GetWidth(), font->GetHeight(), item.text.c_str());
        } else {
            font->DrawText(picture, x, y, mItemArea.GetWidth(), font->GetHeight(), item.text.c_str());
        }
    }
    if (item.submenu) {
        const int32_t left = mItemArea.right - kMarkWidth - 4;
        for (int32_t i = 0; i < 4; ++i) picture.DrawVLine(left + i, middle - 3 + i, 7 - 2 * i, ink);
    }
    if (item.checkState == kMarked) {
        for (int32_t i = 0; i < 5; ++i) {
            const int32_t half = std::min(i, 4 - i);
            picture.DrawVLine(mItemArea.left + i, middle - half, 2 * half + 1, ink);
        }
    }
}

}  // namespace ZA::PVX
