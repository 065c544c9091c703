/*
 * Renders TrueType glyphs with FreeType and blends them into pictures. FaceDataCache keeps the
 * bytes of the fonts and a share in the library, FaceCache opens faces of one size on those bytes,
 * and a TrueTypeFace renders a glyph at its first use and keeps it. FreeType reads from the bytes
 * as long as a face is open, so each face holds its data until it is closed.
 */
#include "pvx/fonts/TrueTypeFaces.h"

#include <ft2build.h>
#include FT_FREETYPE_H

namespace ZA::PVX {

namespace {

FT_Library gLibrary = nullptr;
int32_t gLibraryUsers = 0;

}  // namespace

FaceDataCache::FaceDataCache() {
    // The first cache starts the library and the last one ends it. A failed start isn't counted,
    // so the next cache tries again.
    if (gLibraryUsers > 0 || FT_Init_FreeType(&gLibrary) == 0) ++gLibraryUsers;
}

FaceDataCache::~FaceDataCache() {
    if (gLibraryUsers == 0 || --gLibraryUsers > 0) return;
    FT_Done_FreeType(gLibrary);
    gLibrary = nullptr;
}

std::unique_ptr<FaceData> FaceDataCache::LoadResource(Entry& /*entry*/, uint32_t faceId, bool /*option*/) {
    const auto stream = DETAIL::OpenProgramResource(faceId, "TTFd");
    if (!stream) return nullptr;
    const int64_t size = stream->GetStorage()->GetSize();
    if (size <= 0) return nullptr;
    auto data = std::make_unique<FaceData>(size);
    return stream->ReadBytes(data->data(), size) == size ? std::move(data) : nullptr;
}

TrueTypeFace::~TrueTypeFace() {
    // The face must be closed before its bytes can go.
    FT_Done_Face(mFace);
    mData.Release(mFaceId);
}

// FreeType measures in 64ths of a pixel, here rounded up: 864 is 13.5 pixels and gives 14.
int32_t TrueTypeFace::GetHeight() const { return static_cast<int32_t>((mFace->size->metrics.height + 63) / 64); }

const TrueTypeFace::Glyph* TrueTypeFace::GetGlyph(uint16_t code) {
    const auto found = mGlyphs.find(code);
    if (found != mGlyphs.end()) return found->second.get();
    if (FT_Load_Char(mFace, code, FT_LOAD_RENDER) != 0) {
        // A letter that can't be loaded is shown as a question mark. If that fails too, a null is
        // kept for it, which ends the recursion and saves further tries.
        if (code != '?') return GetGlyph('?');
        return (mGlyphs[code] = nullptr).get();
    }
    const FT_GlyphSlot slot = mFace->glyph;
    auto glyph = std::make_unique<Glyph>();
    glyph->advance = static_cast<int32_t>(slot->advance.x);
    glyph->top = slot->bitmap_top;
    glyph->left = slot->bitmap_left;
    glyph->width = static_cast<int32_t>(slot->bitmap.width);
    glyph->rows = static_cast<int32_t>(slot->bitmap.rows);
    glyph->coverage.reserve(size_t(glyph->width) * glyph->rows);
    for (int32_t row = 0; row < glyph->rows; ++row) {
        // Rows can be padded, so they lie pitch bytes apart, not width. They are copied because
        // the next glyph loaded overwrites the slot.
        const uint8_t* line = slot->bitmap.buffer + ptrdiff_t(row) * slot->bitmap.pitch;
        glyph->coverage.insert(glyph->coverage.end(), line, line + glyph->width);
    }
    return (mGlyphs[code] = std::move(glyph)).get();
}

std::unique_ptr<TrueTypeFace> FaceCache::LoadResource(Entry& /*entry*/, uint32_t key, bool /*option*/) {
    // The key has the size in its top byte and the id in the other three: 0x0a000123 is face 0x123
    // at 10 pixels.
    const uint32_t faceId = key & 0xffffff;
    const uint32_t pixelSize = key >> 24;
    const FaceData* data = mData.Acquire(faceId);
    FT_Face face = nullptr;
    if (data && gLibrary &&
        FT_New_Memory_Face(gLibrary, data->data(), static_cast<FT_Long>(data->size()), 0, &face) == 0) {
        if (FT_Select_Charmap(face, FT_ENCODING_UNICODE) == 0 && FT_Set_Pixel_Sizes(face, pixelSize, 0) == 0) {
            // From here on the face releases the data, in its destructor; the failing ways release
            // it below.
            return std::make_unique<TrueTypeFace>(face, faceId, pixelSize, mData);
        }
        FT_Done_Face(face);
    }
    mData.Release(faceId);
    return nullptr;
}

bool TrueTypeGlyphRenderer::Bind(TrueTypeFace& face, int32_t pixelSize) {
    if (pixelSize <= 0) return false;
    mFace = &face;
    mPixelSize = pixelSize;
    mHeight = face.GetHeight();
    return true;
}

int32_t TrueTypeGlyphRenderer::GetGlyphWidth(int32_t code) {
    const auto* glyph = mFace->GetGlyph(static_cast<uint16_t>(code));
    // Rounded up to whole pixels: an advance of 450 is a little over 7 and gives 8.
    return glyph ? (glyph->advance + 63) / 64 : 0;
}

void TrueTypeGlyphRenderer::DrawGlyph(int32_t code, ZA::UIA::Picture& picture, int32_t x, int32_t y, uint32_t colour) {
    const auto* glyph = mFace->GetGlyph(static_cast<uint16_t>(code));
    if (!glyph) return;
    // Mixes one colour channel with weights that add up to 256: 200 over 100 at a coverage of 128
    // gives 150.
    const auto mix = [colour](uint32_t pixel, uint32_t coverage, int shift) {
        return (((colour >> shift & 0xff) * coverage + (pixel >> shift & 0xff) * (256 - coverage)) >> 8) << shift;
    };
    const int32_t left = x + glyph->left;
    // The baseline lies mPixelSize below y, and top counts upwards from it: at size 12 a glyph
    // with a top of 9 starts 3 rows below y.
    const int32_t top = y + mPixelSize - glyph->top;
    for (int32_t row = 0; row < glyph->rows; ++row) {
        for (int32_t column = 0; column < glyph->width; ++column) {
            const uint32_t coverage = glyph->coverage[size_t(row) * glyph->width + column];
            const TPoint point = {left + column, top + row};
            if (coverage == 0 || !picture.clipRect.Contains(point)) continue;
            // The clip is tested without the origin, which is added only to find the pixel in
            // memory.
            uint32_t& pixel = picture.GetRow(point.y + picture.origin.y)[point.x + picture.origin.x];
            pixel = mix(pixel, coverage, 0) | mix(pixel, coverage, 8) | mix(pixel, coverage, 16);
        }
    }
}

}  // namespace ZA::PVX
