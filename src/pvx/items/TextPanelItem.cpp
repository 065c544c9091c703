/*
 * Combines a background with a text that sits inside four margins. Resources hold the panel, then
 * the text, then the margins, and both parts have to be loaded before they show fully. Drawing
 * paints the background first and the text over it; the faded form then lays a copy of the bare
 * background over the text.
 */
#include "pvx/items/TextPanelItem.h"

namespace ZA::PVX::DETAIL {

bool TextPanelItem::ReadResource(ZA::GP::BinaryStream& stream) {
    const uint32_t version = READ_VERSION(stream, 2, "TextPanel Item");
    if (version >= 1) {
        PanelItem::ReadResource(stream);
        text.ReadResource(stream);
    }
    // Version 1 has no margins, so they keep the values they had, 1 by default.
    if (version >= 2) {
        // Left, right, top, bottom is the stored order and has to match WriteResource.
        for (int32_t* margin : {&marginLeft, &marginRight, &marginTop, &marginBottom}) *margin = stream.ReadInt32();
    }
    return IsGood(stream);
}

bool TextPanelItem::WriteResource(ZA::GP::BinaryStream& stream) const {
    stream.WriteInt32(2);
    PanelItem::WriteResource(stream);
    text.WriteResource(stream);
    for (int32_t margin : {marginLeft, marginRight, marginTop, marginBottom}) stream.WriteInt32(margin);
    return IsGood(stream);
}

bool TextPanelItem::LoadResources(PictureManager* pictures, FontManager* fonts, bool option) {
    // Kept in a variable so that a picture that fails to load does not stop the font from being
    // loaded.
    const bool picture = LoadPicture(pictures, option);
    return text.LoadFont(fonts, option) && picture;
}

void TextPanelItem::ReleaseResources(PictureManager* pictures, FontManager* fonts) {
    ReleasePicture(pictures);
    text.ReleaseFont(fonts);
}

int32_t TextPanelItem::GetPreferredHeight() const {
    // With margins of 1 and a font height of 16 this is 18; without a font it is 10.
    return marginTop + marginBottom + (text.GetFont() ? text.GetFont()->GetHeight() : 8);
}

TRect TextPanelItem::GetTextRect(const TRect& itemRect) const {
    return {itemRect.left + marginLeft, itemRect.top + marginTop, itemRect.right - marginRight,
            itemRect.bottom - marginBottom};
}

void TextPanelItem::Draw(ZA::UIA::Picture& picture, const TRect& itemRect, int32_t frame, const TRect& clipRect,
                         const char* overrideText, bool highlighted) const {
    PanelItem::Draw(picture, itemRect, frame, clipRect);
    const TRect textRect = GetTextRect(itemRect);
    // Margins larger than the item turn the rect inside out. The background is drawn by then, only
    // the text is dropped.
    if (textRect.right < textRect.left || textRect.bottom < textRect.top) return;
    text.Draw(picture, textRect, overrideText, highlighted);
}

void TextPanelItem::DrawFaded(ZA::UIA::Picture& picture, const TRect& itemRect, int32_t frame) const {
    constexpr uint32_t kGroundAlpha = 0x99000000;
    PanelItem::Draw(picture, itemRect, frame, itemRect);
    const TRect rect = GetTextRect(itemRect);
    const int32_t width = rect.GetWidth();
    const int32_t height = rect.GetHeight();
    ZA::UIA::Picture ground;
    if (rect.IsEmpty() || !ground.Resize(width, height)) return;
    ground.Clear(0);
    // The copy has to be taken before the text is drawn, as it is what later covers the text.
    ground.Blit(0, 0, width, height, picture, rect.left, rect.top);
    text.Draw(picture, rect, nullptr, false);
    // Alpha 0x99 is 153 of 255, so the background covers the text by 60 percent and about 40
    // percent of it shows through.
    for (uint32_t* pixel = ground.pixels; pixel != ground.pixels + size_t(width) * height; ++pixel) {
        *pixel = (*pixel & 0xffffff) | kGroundAlpha;
    }
    ground.SetAlpha(true);
    picture.Blit(rect.left, rect.top, width, height, ground, 0, 0);
}

}  // namespace ZA::PVX::DETAIL
