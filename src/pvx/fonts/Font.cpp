/*
 * Reads a font's description, binds it to its pictures or its TrueType face, and draws text and
 * carets with the result. ReadResource stores only ids and colours; Bind makes the renderers for
 * the kind of font, and Unbind gives back what Bind took. Text is drawn only while there is a
 * renderer.
 */
#include "pvx/fonts/Font.h"

#include "pvx/fonts/FontManager.h"

namespace ZA::PVX {

bool Font::ReadResource(ZA::GP::BinaryStream& stream) {
    Unbind();
    READ_VERSION(stream, 1, "Font");
    mKind = stream.ReadUInt32();
    for (PictureRef* picture : {&mGlyphs, &mHighlightGlyphs, &mCaret}) {
        stream.ReadUInt32();  // marks a reference
        // Unbind has just cleared mPictures, so there is no manager to pass; Bind loads the
        // pictures later.
        picture->SetId(stream.ReadUInt32(), nullptr);
    }
    mHighlightBackground = stream.ReadUInt32();
    mCaretColour = stream.ReadUInt32();
    return IsGood(stream);
}

// May be called again at will, as it lets go of the old binding first. A bitmap font whose picture
// is missing still binds, but has no renderer and draws no text.
bool Font::Bind(PictureManager* pictures, FontManager* fonts) {
    Unbind();
    mPictures = pictures;
    mFonts = fonts;
    switch (mKind) {
        case kBitmap:
            mGlyphs.Load(pictures);
            if (mGlyphs) mRenderer = std::make_unique<BitmapGlyphRenderer>(*mGlyphs.Get());
            mHighlightGlyphs.Load(pictures);
            if (mHighlightGlyphs) mHighlightRenderer = std::make_unique<BitmapGlyphRenderer>(*mHighlightGlyphs.Get());
            break;
        case kInvisible: break;
        case kTrueType:
            if (!BindFace()) {
                // BindFace may have acquired the face before it failed.
                Unbind();
                return false;
            }
            break;
        default: return false;
    }
    mCaret.Load(pictures);
    return true;
}

bool Font::BindFace() {
    if (mFaceId == 0 || !mFonts) return false;
    TrueTypeFace* face = mFonts->AcquireFace(mFaceId, mPixelSize);
    // Noted even for a null face, so that each AcquireFace gets its ReleaseFace.
    mHoldsFace = true;
    auto renderer = std::make_unique<TrueTypeGlyphRenderer>();
    if (!face || !renderer->Bind(*face, static_cast<int32_t>(mPixelSize))) return false;
    mRenderer = std::move(renderer);
    return true;
}

void Font::Unbind() {
    for (PictureRef* picture : {&mGlyphs, &mHighlightGlyphs, &mCaret}) picture->Release(mPictures);
    mRenderer.reset();
    mHighlightRenderer.reset();
    // This goes by the current id and size, so they must not change while the face is held.
    if (mHoldsFace) mFonts->ReleaseFace(mFaceId, mPixelSize);
    mHoldsFace = false;
    mPictures = nullptr;
}

void Font::SetKind(uint32_t kind) {
    if (kind == mKind) return;
    // Unbind clears mPictures, which the new binding needs; mFonts stays.
    PictureManager* pictures = mPictures;
    Unbind();
    mKind = kind;
    Bind(pictures, mFonts);
}

void Font::SetFace(uint32_t faceId, uint32_t pixelSize) {
    mFaceId = faceId;
    mPixelSize = pixelSize;
}

void Font::SetPicture(PictureRef& picture, uint32_t id) {
    if (picture.SetId(id, mPictures) && mKind == kBitmap) Bind(mPictures, mFonts);
}

void Font::DrawText(ZA::UIA::Picture& picture, int32_t x, int32_t y, int32_t width, int32_t height, const char* text) {
    if (mRenderer) mRenderer->DrawText(picture, x, y, width, height, mTextColour, text);
}

void Font::DrawHighlighted(ZA::UIA::Picture& picture, int32_t x, int32_t y, int32_t width, int32_t height,
                           const char* text) {
    // The top byte is the opacity; at 0 the highlight has no text colour of its own.
    const uint32_t colour = mHighlightTextColour >> 24 ? mHighlightTextColour : mTextColour;
    if (mHighlightRenderer) {
        mHighlightRenderer->DrawText(picture, x, y, width, height, colour, text);
    } else if (mRenderer) {
        if (mHighlightBackground >> 24) picture.FillRect(x, y, width, height, mHighlightBackground);
        mRenderer->DrawText(picture, x, y, width, height, colour, text);
    }
}

void Font::DrawSelected(ZA::UIA::Picture& picture, int32_t x, int32_t y, int32_t width, const char* text) {
    constexpr uint32_t kLight = 0xfff6f4e0, kVeil = 0x60ff6e19;  // it shows on white and on dark grounds
    const bool hasGround = mHighlightBackground >> 24;
    // Otherwise DrawHighlighted fills the ground itself, and a translucent one would be laid on
    // twice.
    if (mHighlightRenderer || !hasGround) {
        const uint32_t ground = hasGround ? mHighlightBackground : mHighlightRenderer ? kLight : kVeil;
        picture.FillRect(x, y, width, GetHeight(), ground);
    }
    DrawHighlighted(picture, x, y, width, GetHeight(), text);
}

void Font::DrawCaret(ZA::UIA::Picture& picture, int32_t x, int32_t y) {
    if (mCaret) {
        picture.DrawFrame(x, y, *mCaret.Get(), 0);
    } else {
        picture.DrawVLine(x, y, GetHeight(), mCaretColour);
    }
}

}  // namespace ZA::PVX
