#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>

#include "tools/TPoint.h"
#include "tools/TRect.h"
#include "uia/PictureProperties.h"

namespace ZA::GP {
class ChunkStream;
}

namespace ZA::UIA {

// The picture that everything draws into: 32-bit pixels 0xAARRGGBB, top row first, no padding. An origin shifts all
// drawing coordinates, a clip rectangle limits them. Nothing ever writes outside the pixels.
class Picture : public PictureProperties {
public:
    Picture() = default;
    Picture(const Picture&) = delete;
    Picture& operator=(const Picture&) = delete;

    // Contents are undefined afterwards; origin and clip are reset. A smaller picture keeps its memory unless it is
    // to shrink. False (and an empty picture) when there is no memory.
    bool Resize(int32_t newWidth, int32_t newHeight, bool shrink = false);
    virtual bool Allocate(int32_t newWidth, int32_t newHeight, bool shrink);

    // Draws into pixels of somebody else's until the next Resize.
    void Wrap(uint32_t* others, int32_t newWidth, int32_t newHeight);

    int32_t GetFrameWidth() const;
    int32_t GetFrameHeight() const;

    // The clip rectangle stays on its pixels when the origin moves. While clipping is on nothing is drawn at
    // negative coordinates.
    void SetOrigin(TPoint point);
    void ResetOrigin() { SetOrigin({0, 0}); }
    void SetClipRect(const TRect& rect);
    void ResetClip();

    // Colours are 0xAARRGGBB and blend by their alpha.
    void Clear(uint32_t value);  // raw value into every pixel
    void DrawVLine(int32_t x, int32_t y, int32_t length, uint32_t colour);
    void DrawHLine(int32_t x, int32_t y, int32_t length, uint32_t colour);
    void DrawLine(int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint32_t colour);  // without its end point
    void DrawRect(int32_t x, int32_t y, int32_t rectWidth, int32_t rectHeight, uint32_t colour);
    void FillRect(int32_t x, int32_t y, int32_t rectWidth, int32_t rectHeight, uint32_t colour);
    void InvertRect(int32_t x, int32_t y, int32_t rectWidth, int32_t rectHeight);

    // Copies, or blends when the source honours its alpha. Source coordinates follow the source's origin.
    void Blit(int32_t x, int32_t y, int32_t rectWidth, int32_t rectHeight, const Picture& source, int32_t sourceX,
              int32_t sourceY);

    // A frame beyond the last one draws the last one. sourceRect selects a part of the frame.
    void DrawFrame(int32_t x, int32_t y, const Picture& source, int32_t frame, const TRect* sourceRect = nullptr);

    // Fills the rectangle with one frame: its borders once, its middle repeated.
    void DrawFrameInRect(const TRect& destRect, const Picture& source, int32_t frame, const TRect* clip = nullptr);

    // Turns a template into colours: red is grey, blue the amount of colour1, green that of colour2.
    void Colorize(uint32_t colour1, uint32_t colour2);
    void FlipVertically();

    // False for what is no such file, and, with an empty picture, for one that is damaged.
    bool ReadTga(ZA::GP::BinaryStream& stream, bool detectAlpha);
    uint32_t WriteTga(ZA::GP::BinaryStream& stream) const;  // bytes written
    bool ReadBmp(ZA::GP::BinaryStream& stream);
    void WriteChunks(ZA::GP::ChunkStream& stream) const;
    void ReadChunks(ZA::GP::ChunkStream& stream);

    uint32_t GetPixel(int32_t column, int32_t row) const { return pixels[size_t(row) * width + column]; }
    uint32_t* GetRow(int32_t row) { return pixels + size_t(row) * width; }
    const uint32_t* GetRow(int32_t row) const { return pixels + size_t(row) * width; }

    // Read by everybody, written by the operations above.
    uint32_t* pixels = nullptr;
    int32_t width = 0;
    int32_t height = 0;
    bool clipOn = false;
    TRect clipRect;  // in drawing coordinates
    TPoint origin;

private:
    struct Free {
        void operator()(void* block) const;
    };

    void MakeEmpty();
    bool ReadPixels(ZA::GP::BinaryStream& stream, int32_t bytesPerPixel, bool packed);
    TRect GetArea() const;  // the pixels in drawing coordinates
    bool ClipToClipRect(TRect& rect) const;
    void FillPixels(const TRect& rect, uint32_t colour);
    TPoint GetFrameOffset(int32_t frame) const;
    uint32_t* At(int32_t x, int32_t y) { return pixels + size_t(y + origin.y) * width + (x + origin.x); }

    std::unique_ptr<void, Free> mBuffer;
    size_t mBufferSize = 0;
};

// Puts origin and clip of a shared picture back when the painting is over.
class PictureDrawState {
public:
    explicit PictureDrawState(Picture& picture)
        : mPicture(picture), mOrigin(picture.origin), mClipOn(picture.clipOn), mClipRect(picture.clipRect) {}
    PictureDrawState(const PictureDrawState&) = delete;
    PictureDrawState& operator=(const PictureDrawState&) = delete;
    ~PictureDrawState() { Restore(); }

    void Restore() {
        mPicture.SetOrigin(mOrigin);
        if (mClipOn) {
            mPicture.SetClipRect(mClipRect);
        } else {
            mPicture.ResetClip();
        }
    }

private:
    Picture& mPicture;
    TPoint mOrigin;
    bool mClipOn;
    TRect mClipRect;
};

}  // namespace ZA::UIA
