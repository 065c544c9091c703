#pragma once
#include <map>
#include <memory>
#include <vector>

#include "pvx/fonts/GlyphRenderer.h"
#include "pvx/resources/ResourceManagerBase.h"

struct FT_FaceRec_;

namespace ZA::PVX {

using FaceData = std::vector<uint8_t>;

// The bytes of the fonts of type "TTFd". The FreeType library runs while one of these exists.
class FaceDataCache : public DETAIL::ResourceManagerBase<FaceData> {
public:
    FaceDataCache();
    ~FaceDataCache() override;

protected:
    std::unique_ptr<FaceData> LoadResource(Entry& entry, uint32_t faceId, bool option) override;
    const char* GetMapType() const override { return "TTFd"; }
};

// One typeface at one size, with the glyphs drawn so far.
class TrueTypeFace {
public:
    struct Glyph {
        int32_t advance;  // in 1/64 pixel
        int32_t top;      // rows above the baseline
        int32_t left;
        int32_t width;
        int32_t rows;
        std::vector<uint8_t> coverage;
    };

    TrueTypeFace(FT_FaceRec_* face, uint32_t faceId, uint32_t pixelSize, FaceDataCache& data)
        : mFace(face), mFaceId(faceId), mPixelSize(pixelSize), mData(data) {}
    TrueTypeFace(const TrueTypeFace&) = delete;
    TrueTypeFace& operator=(const TrueTypeFace&) = delete;
    ~TrueTypeFace();

    const Glyph* GetGlyph(uint16_t code);  // a question mark for what the face lacks; null when it has none
    int32_t GetHeight() const;

private:
    FT_FaceRec_* mFace;
    uint32_t mFaceId;
    uint32_t mPixelSize;
    FaceDataCache& mData;
    std::map<uint16_t, std::unique_ptr<Glyph>> mGlyphs;
};

// Faces by id and pixel size.
class FaceCache : public DETAIL::ResourceManagerBase<TrueTypeFace> {
public:
    explicit FaceCache(FaceDataCache& data) : mData(data) {}

    static uint32_t MakeKey(uint32_t faceId, uint32_t pixelSize) { return (faceId & 0xffffff) | pixelSize << 24; }

protected:
    std::unique_ptr<TrueTypeFace> LoadResource(Entry& entry, uint32_t key, bool option) override;
    const char* GetMapType() const override { return "TTFs"; }

private:
    FaceDataCache& mData;
};

class TrueTypeGlyphRenderer : public GlyphRenderer {
public:
    bool Bind(TrueTypeFace& face, int32_t pixelSize);

    int32_t GetGlyphWidth(int32_t code) override;
    void DrawGlyph(int32_t code, ZA::UIA::Picture& picture, int32_t x, int32_t y, uint32_t colour) override;

private:
    TrueTypeFace* mFace = nullptr;
    int32_t mPixelSize = 0;
};

}  // namespace ZA::PVX
