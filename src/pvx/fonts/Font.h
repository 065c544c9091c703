/*
 * Holds what describes a font and the renderers it draws with. ReadResource and the setters fill
 * in the description, Bind turns it into renderers, and drawing and measuring go through these.
 * The destructor unbinds, so the managers must outlive a font that is bound.
 */
#pragma once
#include <memory>
#include <string>

#include "pvx/fonts/GlyphRenderer.h"
#include "pvx/resources/PictureManager.h"

namespace ZA::PVX {

// Declared only, since its own header includes this one.
class FontManager;

// A font of the program's resources: its glyphs, those on a highlight, and the caret of text fields.
class Font {
public:
    // Resources store these as numbers, so their order must stay.
    enum Kind : uint32_t { kBitmap, kInvisible, kTrueType };

    Font() = default;
    // A copy would release the same pictures and face a second time.
    Font(const Font&) = delete;
    Font& operator=(const Font&) = delete;
    ~Font() { Unbind(); }

    bool ReadResource(ZA::GP::BinaryStream& stream);
    bool Bind(PictureManager* pictures, FontManager* fonts);
    void Unbind();

    void SetKind(uint32_t kind);
    void SetGlyphPicture(uint32_t id) { SetPicture(mGlyphs, id); }
    void SetHighlightGlyphPicture(uint32_t id) { SetPicture(mHighlightGlyphs, id); }
    void SetCaretPicture(uint32_t id) { SetPicture(mCaret, id); }
    void SetHighlightBackground(uint32_t argb) { mHighlightBackground = argb; }
    void SetCaretColour(uint32_t argb) { mCaretColour = argb; }
    void SetFace(uint32_t faceId, uint32_t pixelSize);  // for kTrueType; before Bind

    // Texts end after width pixels; the height only clips.
    void DrawText(ZA::UIA::Picture& picture, int32_t x, int32_t y, int32_t width, int32_t height, const char* text);
    void DrawHighlighted(ZA::UIA::Picture& picture, int32_t x, int32_t y, int32_t width, int32_t height,
                         const char* text);
    // Selected text of an edit field: always on a ground of its own.
    void DrawSelected(ZA::UIA::Picture& picture, int32_t x, int32_t y, int32_t width, const char* text);
    void DrawCaret(ZA::UIA::Picture& picture, int32_t x, int32_t y);

    // Without a renderer, as with kInvisible, height and widths are 0.
    int32_t GetHeight() const { return mRenderer ? mRenderer->GetHeight() : 0; }
    int32_t GetTextWidth(const char* text, int32_t length = -1) const {
        return mRenderer ? mRenderer->GetTextWidth(text, length) : 0;
    }
    int32_t GetTextWidth(const std::string& text) const { return GetTextWidth(text.c_str(), -1); }
    int32_t GetCharIndexAt(const char* text, int32_t x) const {
        return mRenderer ? mRenderer->GetCharIndexAt(text, x) : 0;
    }

private:
    void SetPicture(PictureRef& picture, uint32_t id);
    bool BindFace();

    uint32_t mKind = kBitmap;
    PictureManager* mPictures = nullptr;
    // Outlasts Unbind, so that SetKind can bind again.
    FontManager* mFonts = nullptr;
    PictureRef mGlyphs;
    PictureRef mHighlightGlyphs;
    PictureRef mCaret;
    uint32_t mFaceId = 0;
    uint32_t mPixelSize = 10;
    // True while an AcquireFace still waits for its ReleaseFace.
    bool mHoldsFace = false;
    uint32_t mTextColour = 0xff000000;
    // With a top byte of 0 highlighted text takes mTextColour.
    uint32_t mHighlightTextColour = 0;
    uint32_t mHighlightBackground = 0xffffffff;
    uint32_t mCaretColour = 0xff000000;
    // Refers to the picture in mGlyphs or to the face held, so it is of use only as long as these
    // are.
    std::unique_ptr<GlyphRenderer> mRenderer;
    std::unique_ptr<GlyphRenderer> mHighlightRenderer;
};

}  // namespace ZA::PVX
