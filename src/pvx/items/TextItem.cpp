/*
 * Reads, writes and draws one text with its font and alignment. A resource gives only the font's
 * id, and Draw does nothing until the font is loaded.
 */
#include "pvx/items/TextItem.h"

namespace ZA::PVX::DETAIL {

bool TextItem::ReadResource(ZA::GP::BinaryStream& stream) {
    READ_VERSION(stream, 1, "Text Item");
    stream.ReadUInt32();  // marks a reference
    mFont.SetId(stream.ReadUInt32(), nullptr);
    mHorizontalAlign = stream.ReadUInt32();
    mVerticalAlign = stream.ReadUInt32();
    mText = ReadText(stream);
    return IsGood(stream);
}

// The order has to match ReadResource: version, reference mark, font id, both alignments, text.
bool TextItem::WriteResource(ZA::GP::BinaryStream& stream) const {
    stream.WriteInt32(1);
    stream.WriteInt32(1);
    stream.WriteInt32(static_cast<int32_t>(mFont.GetId()));
    stream.WriteInt32(static_cast<int32_t>(mHorizontalAlign));
    stream.WriteInt32(static_cast<int32_t>(mVerticalAlign));
    WriteText(stream, mText);
    return IsGood(stream);
}

bool TextItem::SetText(const std::string& text) {
    if (text == mText) return false;
    mText = text;
    return true;
}

bool TextItem::SetHorizontalAlign(uint32_t align) {
    if (align == mHorizontalAlign) return false;
    mHorizontalAlign = align;
    return true;
}

bool TextItem::SetVerticalAlign(uint32_t align) {
    if (align == mVerticalAlign) return false;
    mVerticalAlign = align;
    return true;
}

void TextItem::Draw(ZA::UIA::Picture& picture, const TRect& rect, const char* overrideText, bool highlighted) const {
    Font* font = mFont.Get();
    // Only null falls back to the item's own text; an empty override is used as it is.
    if (!font || (!overrideText && mText.empty())) return;
    const char* text = overrideText ? overrideText : mText.c_str();
    const int32_t width = rect.right - rect.left;
    const int32_t height = rect.bottom - rect.top;
    int32_t x = rect.left;
    int32_t y = rect.top;
    // With top 100, height 40 and a font height of 16, the text starts at 112. A font taller than
    // the rect starts above it: height 10 gives an offset of -3.
    if (mVerticalAlign == kMiddle) y += (height - font->GetHeight()) / 2;
    if (mVerticalAlign == kBottom) y += height - font->GetHeight();
    if (mHorizontalAlign == kCentre) x += (width - font->GetTextWidth(text)) / 2;
    // A text wider than the rect starts left of it: width 80 and text width 100 give an offset of
    // -20.
    if (mHorizontalAlign == kRight) x += width - font->GetTextWidth(text);
    if (highlighted) {
        // The size passed on is that of the whole rect; the alignment has moved only x and y.
        font->DrawHighlighted(picture, x, y, width, height, text);
    } else {
        font->DrawText(picture, x, y, width, height, text);
    }
}

}  // namespace ZA::PVX::DETAIL
