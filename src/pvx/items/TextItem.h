/*
 * Holds a text, its alignment and a reference to its font. The font is loaded and released through
 * a manager that the caller passes in each time, because the item keeps none itself.
 */
#pragma once
#include <string>

#include "pvx/fonts/FontManager.h"

namespace ZA::PVX::DETAIL {

// One line of text in a font.
class TextItem {
public:
    // Both enums are stored in resources as numbers, so their order must not change.
    enum HorizontalAlign : uint32_t { kLeft, kCentre, kRight };
    enum VerticalAlign : uint32_t { kTop, kMiddle, kBottom };

    virtual ~TextItem() = default;

    virtual bool ReadResource(ZA::GP::BinaryStream& stream);
    virtual bool WriteResource(ZA::GP::BinaryStream& stream) const;

    const std::string& GetText() const { return mText; }
    bool HasText() const { return !mText.empty(); }
    uint32_t GetFontId() const { return mFont.GetId(); }
    // Null until a font is loaded; Draw and the callers that measure text check for that.
    Font* GetFont() const { return mFont.Get(); }
    uint32_t GetHorizontalAlign() const { return mHorizontalAlign; }
    uint32_t GetVerticalAlign() const { return mVerticalAlign; }

    // Setters answer whether something changed.
    bool SetText(const std::string& text);
    bool SetHorizontalAlign(uint32_t align);
    bool SetVerticalAlign(uint32_t align);
    // The result comes from the font reference, as it does for loading and releasing.
    bool SetFontId(uint32_t id, FontManager* manager, bool option = false) { return mFont.SetId(id, manager, option); }
    bool LoadFont(FontManager* manager, bool option = false) { return mFont.Load(manager, option); }
    bool ReleaseFont(FontManager* manager) { return mFont.Release(manager); }
    void ForgetFont() { mFont.Forget(); }

    // Null draws the item's own text.
    void Draw(ZA::UIA::Picture& picture, const TRect& rect, const char* overrideText, bool highlighted) const;

private:
    FontRef mFont;
    // Plain numbers, so a value outside the enum survives reading and writing; Draw then treats it
    // as kLeft, or as kTop for the vertical one.
    uint32_t mHorizontalAlign = kLeft;
    uint32_t mVerticalAlign = kTop;
    std::string mText;
};

}  // namespace ZA::PVX::DETAIL
