/*
 * Draws on arrays of 32-bit pixels, held either in memory of the picture's own or in an array that
 * belongs to the caller. Coordinates are relative to origin. Drawing methods first cut their
 * rectangle down to the picture's area and the clip rectangle and then write whole rows without
 * further checks, so FillPixels must only get what ClipToClipRect let through. The top byte of a
 * colour is its weight: 0 draws nothing, 255 overwrites and the rest is mixed; pictures are
 * treated so only when their alpha is set.
 */
#include "uia/Picture.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace ZA::UIA {

namespace {

// Sizes and positions may come from files: no sum may wrap.
int32_t Add(int32_t a, int32_t b) {
    return static_cast<int32_t>(std::clamp<int64_t>(int64_t{a} + b, INT32_MIN, INT32_MAX));
}

TRect MakeRect(int32_t x, int32_t y, int32_t width, int32_t height) {
    TRect rect{x, y, Add(x, width), Add(y, height)};
    // A negative size reaches back from the start: x 10 with width -4 covers 6 to 10.
    if (rect.left > rect.right) std::swap(rect.left, rect.right);
    if (rect.top > rect.bottom) std::swap(rect.top, rect.bottom);
    return rect;
}

TRect Intersect(const TRect& a, const TRect& b) {
    // Without this test, rectangles that lie apart would give one whose edges are reversed.
    if (!a.Intersects(b)) return {};
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

// Two channels a multiplication. The weights sum to 256 for colours and to 255 for pictures.
uint32_t Mix(uint32_t over, uint32_t weight, uint32_t under, uint32_t rest) {
    // Red and blue lie 16 bits apart, and a channel's sum is at most 255 * 256 = 65280, so neither
    // runs into the other. A channel of 255 over 0 with weights 128 and 128 becomes 32640 >> 8 =
    // 127.
    const uint32_t redBlue = ((over & 0xff00ff) * weight + (under & 0xff00ff) * rest) >> 8 & 0xff00ff;
    // The multiplication leaves green in bits 8 to 15, where it belongs, so it isn't shifted back.
    // The top byte of the result is 0.
    const uint32_t green = ((over >> 8 & 0xff) * weight + (under >> 8 & 0xff) * rest) & 0xff00;
    return redBlue | green;
}

void BlendColour(uint32_t* pixels, int32_t count, uint32_t colour) {
    const uint32_t weight = colour >> 24;
    const __m128i zero = _mm_setzero_si128();
    const __m128i rest = _mm_set1_epi16(static_cast<int16_t>(256 - weight));
    const __m128i opaque = _mm_set1_epi32(0x00ffffff);
    // The colour's share is the same for the whole row and is worked out once. Products are kept
    // in 16 bits a channel, which is enough because the weights sum to 256.
    const __m128i over = _mm_mullo_epi16(_mm_unpacklo_epi8(_mm_set1_epi32(static_cast<int32_t>(colour)), zero),
                                         _mm_set1_epi16(static_cast<int16_t>(weight)));
    for (; count >= 4; count -= 4, pixels += 4) {
        __m128i* four = reinterpret_cast<__m128i*>(pixels);
        const __m128i under = _mm_loadu_si128(four);
        const __m128i low = _mm_add_epi16(_mm_mullo_epi16(_mm_unpacklo_epi8(under, zero), rest), over);
        const __m128i high = _mm_add_epi16(_mm_mullo_epi16(_mm_unpackhi_epi8(under, zero), rest), over);
        // The shift has to be the unsigned one, as sums may exceed 32767; afterwards they are at
        // most 255 and packing changes nothing.
        const __m128i mixed = _mm_packus_epi16(_mm_srli_epi16(low, 8), _mm_srli_epi16(high, 8));
        _mm_storeu_si128(four, _mm_and_si128(mixed, opaque));
    }
    // The last one to three pixels get the same arithmetic, so they don't differ from the rest of
    // the row.
    for (; count > 0; --count, ++pixels) *pixels = Mix(colour, weight, *pixels, 256 - weight);
}

void CopyRow(uint32_t* to, const uint32_t* from, int32_t count) {
    // Blit may copy within one picture, where the two ranges can overlap; memcpy wouldn't allow
    // that.
    std::memmove(to, from, size_t(count) * sizeof(uint32_t));
}

void BlendRow(uint32_t* to, const uint32_t* from, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        const uint32_t pixel = from[i];
        const uint32_t weight = pixel >> 24;
        if (weight == 255) {
            to[i] = pixel;
        } else if (weight != 0) {
            to[i] = Mix(pixel, weight, to[i], 255 - weight);
        }
    }
}

// One direction of a stretched frame: a fixed part, a repeated one, a fixed one.
struct Bands {
    int32_t first;  // length of the fixed parts and of one repeat
    int32_t middle;
    int32_t last;
    int32_t split;  // where the last part starts

    // Parts of 3, 4 and 3 over a length of 20 put split at 17, so the middle fills positions 3 to
    // 16. Over a length of 4, split stays at 3 and GetLength gives 6, more than was asked for; the
    // caller's clip cuts off the surplus.
    Bands(int32_t first, int32_t middle, int32_t last, int32_t length)
        : first(first), middle(middle), last(last), split(std::max(first, length - last)) {}

    int32_t GetLength() const { return Add(split, last); }
    // With parts of 3, 4 and 3 and split at 17, position 9 maps to 3 + 6 % 4 = 5 and position 17
    // to 7, where the last part begins. The middle must not be 0.
    int32_t ToSource(int32_t position) const {
        if (position < first) return position;
        if (position < split) return first + (position - first) % middle;
        return first + middle + position - split;
    }
    // How many pixels follow each other in the source from here on.
    int32_t GetRun(int32_t position) const {
        if (position < first) return first - position;
        // In the same example position 9 has 4 - 6 % 4 = 2 pixels left before the middle starts
        // over.
        if (position < split) return std::min(split - position, middle - (position - first) % middle);
        return GetLength() - position;
    }
};

}  // namespace

void Picture::Free::operator()(void* block) const { std::free(block); }

void Picture::MakeEmpty() {
    mBuffer.reset();
    mBufferSize = 0;
    pixels = nullptr;
    width = height = 0;
}

// Provides memory only; Resize sets the size after success. When it fails, the picture is left
// empty.
bool Picture::Allocate(int32_t newWidth, int32_t newHeight, bool shrink) {
    // The product of two 32-bit sizes fits into 64 bits. A negative size becomes -1 and is refused
    // below.
    const int64_t needed = newWidth < 0 || newHeight < 0 ? -1 : int64_t{newWidth} * newHeight;
    if (needed < 0 || needed > INT32_MAX / int64_t{sizeof(uint32_t)}) {
        MakeEmpty();
        return false;
    }
    // At least one byte is requested, since malloc may return null for 0 and an empty picture
    // would look like a failure.
    const size_t size = std::max<size_t>(size_t(needed) * sizeof(uint32_t), 1);
    // A block that is large enough is kept, old pixels included. After Wrap mBufferSize is 0 and
    // size is at least 1, so the caller's array is never mistaken for the picture's own memory.
    if (size == mBufferSize || (size < mBufferSize && !shrink)) return true;
    MakeEmpty();
    mBuffer.reset(std::malloc(size));
    if (!mBuffer) return false;
    mBufferSize = size;
    pixels = static_cast<uint32_t*>(mBuffer.get());
    return true;
}

bool Picture::Resize(int32_t newWidth, int32_t newHeight, bool shrink) {
    if (!Allocate(newWidth, newHeight, shrink)) return false;
    width = newWidth;
    height = newHeight;
    origin = {};
    ResetClip();
    return true;
}

// The array stays the caller's: mBuffer is empty, so nothing is freed here, and the array must
// outlive its use by the picture.
void Picture::Wrap(uint32_t* others, int32_t newWidth, int32_t newHeight) {
    MakeEmpty();
    pixels = others;
    width = newWidth;
    height = newHeight;
    origin = {};
    ResetClip();
}

int32_t Picture::GetFrameWidth() const {
    // A frameCount of 0 counts as 1, which also avoids a division by zero.
    return orientation == kStacked ? width : static_cast<int32_t>(uint32_t(width) / std::max(frameCount, 1u));
}

int32_t Picture::GetFrameHeight() const {
    return orientation == kStacked ? static_cast<int32_t>(uint32_t(height) / std::max(frameCount, 1u)) : height;
}

TRect Picture::GetArea() const {
    // The origin is the pixel that callers address as 0, 0: with a width of 100 and an origin of
    // 10, x runs from -10 to 90.
    return {Add(0, -origin.x), Add(0, -origin.y), Add(width, -origin.x), Add(height, -origin.y)};
}

void Picture::SetClipRect(const TRect& rect) {
    TRect area = GetArea();
    // While clipping is on, nothing left of or above the origin is drawn, even if the picture has
    // pixels there.
    area.left = std::max(area.left, 0);
    area.top = std::max(area.top, 0);
    clipRect = Intersect(area, rect);
    clipOn = true;
}

void Picture::ResetClip() {
    clipOn = false;
    clipRect = {0, 0, width, height};
}

void Picture::SetOrigin(TPoint point) {
    // The clip keeps its place on the pixels: moving the origin from 0 to 10 turns a left edge of
    // 30 into 20. SetClipRect may cut it further, so moving back needn't restore it.
    const TPoint moved = origin - point;
    origin = point;
    if (!clipOn) return;
    TRect clip = clipRect;
    clip.Offset(moved);
    SetClipRect(clip);
}

bool Picture::ClipToClipRect(TRect& rect) const {
    rect = Intersect(rect, GetArea());
    if (clipOn) rect = Intersect(rect, clipRect);
    return !rect.IsEmpty();
}

void Picture::FillPixels(const TRect& rect, uint32_t colour) {
    const uint32_t weight = colour >> 24;
    if (weight == 0) return;
    const int32_t count = rect.GetWidth();
    for (int32_t y = rect.top; y < rect.bottom; ++y) {
        uint32_t* row = At(rect.left, y);
        if (weight == 255) {
            std::fill_n(row, count, colour);
        } else {
            BlendColour(row, count, colour);
        }
    }
}

// Ignores clip and origin and stores the value as it is, without mixing.
void Picture::Clear(uint32_t value) { std::fill_n(pixels, size_t(width) * height, value); }

void Picture::FillRect(int32_t x, int32_t y, int32_t rectWidth, int32_t rectHeight, uint32_t colour) {
    TRect rect = MakeRect(x, y, rectWidth, rectHeight);
    if (ClipToClipRect(rect)) FillPixels(rect, colour);
}

void Picture::DrawVLine(int32_t x, int32_t y, int32_t length, uint32_t colour) { FillRect(x, y, 1, length, colour); }

void Picture::DrawHLine(int32_t x, int32_t y, int32_t length, uint32_t colour) { FillRect(x, y, length, 1, colour); }

void Picture::DrawRect(int32_t x, int32_t y, int32_t rectWidth, int32_t rectHeight, uint32_t colour) {
    const TRect whole = MakeRect(x, y, rectWidth, rectHeight);
    TRect seen = whole;
    if (!ClipToClipRect(seen)) return;
    // A side is drawn only where the cut rectangle still reaches the original edge; otherwise an
    // outline that is partly hidden would get a false border along the clip.
    const bool topSeen = seen.top == whole.top;
    if (topSeen) FillPixels({seen.left, seen.top, seen.right, seen.top + 1}, colour);
    if (whole.GetHeight() <= 1) return;
    const bool bottomSeen = seen.bottom == whole.bottom;
    if (bottomSeen) FillPixels({seen.left, seen.bottom - 1, seen.right, seen.bottom}, colour);

    // The sides leave out the rows already drawn, so a translucent colour isn't mixed in twice at
    // the corners.
    const int32_t top = seen.top + topSeen;
    const int32_t bottom = seen.bottom - bottomSeen;
    if (top >= bottom) return;
    if (seen.left == whole.left) FillPixels({seen.left, top, seen.left + 1, bottom}, colour);
    if (seen.right == whole.right) FillPixels({seen.right - 1, top, seen.right, bottom}, colour);
}

void Picture::InvertRect(int32_t x, int32_t y, int32_t rectWidth, int32_t rectHeight) {
    TRect rect = MakeRect(x, y, rectWidth, rectHeight);
    if (!ClipToClipRect(rect)) return;
    for (int32_t row = rect.top; row < rect.bottom; ++row) {
        uint32_t* pixel = At(rect.left, row);
        // Doing this twice restores the pixel; the top byte isn't touched.
        for (int32_t i = 0; i < rect.GetWidth(); ++i) pixel[i] ^= 0x00ffffff;
    }
}

// Bresenham's line. What lies before the picture on the longer axis is skipped in one step, so a line from far away
// costs no more than its visible part.
void Picture::DrawLine(int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint32_t colour) {
    TRect limit = GetArea();
    if (clipOn) limit = clipRect;
    const uint32_t weight = colour >> 24;
    if (limit.IsEmpty() || weight == 0) return;

    const int64_t dx = int64_t{x1} - x0;
    const int64_t dy = int64_t{y1} - y0;
    const bool steep = std::abs(dx) <= std::abs(dy);
    // The longer axis is "along", the other one "across".
    const int64_t along = steep ? dy : dx;
    const int64_t across = steep ? dx : dy;
    const int64_t length = std::abs(along);
    const int64_t step = along >= 0 ? 1 : -1;
    const int64_t sideStep = across >= 0 ? 1 : -1;
    const int64_t a = 2 * length;
    const int64_t b = 2 * std::abs(across);
    const int64_t start = steep ? y0 : x0;
    const int64_t low = steep ? limit.top : limit.left;
    const int64_t high = steep ? limit.bottom - 1 : limit.right - 1;
    const int64_t sideLow = steep ? limit.left : limit.top;
    const int64_t sideHigh = steep ? limit.right - 1 : limit.bottom - 1;

    // The steps from skip up to, but not including, end lie within the limit on the longer axis. A
    // start of -5 with limits 0 to 9 and a length of 20 gives skip 5 and end 15.
    const int64_t skip = std::max<int64_t>(0, step > 0 ? low - start : start - high);
    // As length is an upper bound, the end point x1, y1 itself isn't drawn. A line of length 0
    // returns below, before anything is divided by a.
    const int64_t end = std::min(length, (step > 0 ? high - start : start - low) + 1);
    if (skip >= end) return;
    int64_t error = b - (a >> 1);
    int64_t side = steep ? x0 : y0;
    if (skip > 0) {
        // Does the work of the skipped passes at once. A pass steps sideways when error is at
        // least 0, so the steps number the floor of before / a, plus one. Division rounds towards
        // zero, hence the separate form for negatives. With a 8, b 4, error 0 and skip 2, before
        // is 4, steps is 1 and error ends at 0, just as the loop would leave it.
        const int64_t before = error + (skip - 1) * b;
        const int64_t steps = (before >= 0 ? before / a : -((a - 1 - before) / a)) + 1;
        side += steps * sideStep;
        error += skip * b - steps * a;
    }
    for (int64_t i = skip; i < end; ++i) {
        if (side >= sideLow && side <= sideHigh) {
            const int64_t position = start + i * step;
            uint32_t* pixel = steep ? At(int32_t(side), int32_t(position)) : At(int32_t(position), int32_t(side));
            *pixel = weight == 255 ? colour : Mix(colour, weight, *pixel, 256 - weight);
        }
        if (error >= 0) {
            side += sideStep;
            error -= a;
        }
        error += b;
    }
}

void Picture::Blit(int32_t x, int32_t y, int32_t rectWidth, int32_t rectHeight, const Picture& source, int32_t sourceX,
                   int32_t sourceY) {
    // Negative sizes draw nothing here, while FillRect turns them around.
    if (rectWidth <= 0 || rectHeight <= 0) return;
    // What both pictures have, in the coordinates of this one.
    TRect rect = Intersect(MakeRect(sourceX, sourceY, rectWidth, rectHeight), source.GetArea());
    if (rect.IsEmpty()) return;
    // Leads from source to destination coordinates and, subtracted after clipping, back again.
    // With x 50 and sourceX 10 it is 40, so a destination cut to start at 60 reads from 20.
    const int64_t shiftX = int64_t{x} - sourceX;
    const int64_t shiftY = int64_t{y} - sourceY;
    const auto move = [](int32_t value, int64_t by) {
        return static_cast<int32_t>(std::clamp<int64_t>(value + by, INT32_MIN, INT32_MAX));
    };
    rect = {move(rect.left, shiftX), move(rect.top, shiftY), move(rect.right, shiftX), move(rect.bottom, shiftY)};
    if (!ClipToClipRect(rect)) return;

    const int32_t count = rect.GetWidth();
    const int32_t rows = rect.GetHeight();
    const int32_t fromX = static_cast<int32_t>(rect.left - shiftX) + source.origin.x;
    const int32_t fromY = static_cast<int32_t>(rect.top - shiftY) + source.origin.y;
    uint32_t* to = At(rect.left, rect.top);
    const uint32_t* from = source.GetRow(fromY) + fromX;
    ptrdiff_t toStep = width;
    ptrdiff_t fromStep = source.width;
    if (&source == this && to > from) {  // a picture that scrolls down within itself
        // Starting with the last row means that a row is read before it is overwritten. Overlap
        // within a row is left to CopyRow.
        to += toStep * (rows - 1);
        from += fromStep * (rows - 1);
        toStep = -toStep;
        fromStep = -fromStep;
    }
    const auto copy = source.alpha ? BlendRow : CopyRow;
    for (int32_t row = 0; row < rows; ++row) copy(to + toStep * row, from + fromStep * row, count);
}

TPoint Picture::GetFrameOffset(int32_t frame) const {
    if (frameCount <= 1) return {};
    // As an unsigned number a negative frame is huge, so it selects the last frame, as does one
    // that is too large: frame 7 of 3 gives 2.
    const int64_t number = std::min(uint32_t(frame), frameCount - 1);
    if (orientation == kStacked) return {0, static_cast<int32_t>(number * GetFrameHeight())};
    return {static_cast<int32_t>(number * GetFrameWidth()), 0};
}

void Picture::DrawFrame(int32_t x, int32_t y, const Picture& source, int32_t frame, const TRect* sourceRect) {
    TPoint from;
    int32_t partWidth = source.GetFrameWidth();
    int32_t partHeight = source.GetFrameHeight();
    if (source.frameCount <= 1) {
        partWidth = source.width;
        partHeight = source.height;
    }
    if (sourceRect) {
        from = sourceRect->GetTopLeft();
        partWidth = sourceRect->GetWidth();
        partHeight = sourceRect->GetHeight();
    }
    const TPoint offset = source.GetFrameOffset(frame);
    // sourceRect counts from the frame's own corner. Blit cuts at the edge of the whole picture,
    // not of the frame, so a rectangle that is too large shows parts of the next frame.
    from = {Add(from.x, offset.x), Add(from.y, offset.y)};
    if (from.x >= source.width || from.y >= source.height) return;
    Blit(x, y, partWidth, partHeight, source, from.x, from.y);
}

void Picture::DrawFrameInRect(const TRect& destRect, const Picture& source, int32_t frame, const TRect* clip) {
    const bool stretched = source.options != 0;
    if (!stretched && !clip) {
        DrawFrame(destRect.left, destRect.top, source, frame);
        return;
    }
    // A direction without its flag has no borders, so the whole frame repeats along it.
    const int32_t left = source.options & kResizeHorizontally ? source.borderLeft : 0;
    const int32_t right = source.options & kResizeHorizontally ? source.borderRight : 0;
    const int32_t top = source.options & kResizeVertically ? source.borderTop : 0;
    const int32_t bottom = source.options & kResizeVertically ? source.borderBottom : 0;
    const int64_t middleWidth = int64_t{source.GetFrameWidth()} - left - right;
    const int64_t middleHeight = int64_t{source.GetFrameHeight()} - top - bottom;
    // Bands takes remainders by the middle, so at least one pixel of it must be left; a negative
    // border would lead outside the frame.
    if (stretched && (std::min({left, right, top, bottom}) < 0 || middleWidth <= 0 || middleHeight <= 0)) return;

    const PictureDrawState state(*this);
    const TRect& limit = clip ? *clip : destRect;
    // An existing clip is only narrowed. Without a clip argument destRect is the limit, which cuts
    // borders that are longer than the rectangle.
    SetClipRect(clipOn ? Intersect(limit, clipRect) : limit);
    if (!stretched) {
        DrawFrame(destRect.left, destRect.top, source, frame);
        return;
    }

    const Bands columns(left, int32_t(middleWidth), right, destRect.GetWidth());
    const Bands rows(top, int32_t(middleHeight), bottom, destRect.GetHeight());
    TRect rect = MakeRect(destRect.left, destRect.top, columns.GetLength(), rows.GetLength());
    if (!ClipToClipRect(rect)) return;
    const TPoint from = source.GetFrameOffset(frame);
    const auto copy = source.alpha ? BlendRow : CopyRow;
    for (int32_t y = rect.top; y < rect.bottom; ++y) {
        const uint32_t* row = source.GetRow(from.y + rows.ToSource(y - destRect.top)) + from.x;
        uint32_t* to = At(rect.left, y);
        for (int32_t x = rect.left; x < rect.right;) {
            const int32_t position = x - destRect.left;
            const uint32_t* pixel = row + columns.ToSource(position);
            int32_t count = std::min(columns.GetRun(position), rect.right - x);
            // A middle of one pixel would give runs of length 1, so the stretch up to split is
            // drawn from that pixel in one go.
            if (columns.middle == 1 && position >= columns.first && position < columns.split) {
                count = std::min(columns.split - position, rect.right - x);
                if (!source.alpha || *pixel >> 24 == 255) {
                    std::fill_n(to, count, *pixel);
                } else {
                    for (int32_t i = 0; i < count; ++i) BlendRow(to + i, pixel, 1);
                }
            } else {
                copy(to, pixel, count);
            }
            to += count;
            x += count;
        }
    }
}

// Reads the channels as amounts and not as a colour: red is a grey level, green the share of
// colour2 and blue that of colour1. The top byte is kept.
void Picture::Colorize(uint32_t colour1, uint32_t colour2) {
    const size_t count = size_t(width) * height;
    for (size_t i = 0; i < count; ++i) {
        const uint32_t pixel = pixels[i];
        if (alpha && pixel >> 24 == 0) continue;
        const uint32_t grey = pixel >> 16 & 0xff;
        const uint32_t amount2 = pixel >> 8 & 0xff;
        const uint32_t amount1 = pixel & 0xff;
        uint32_t result = pixel & 0xff000000;
        for (const int shift : {0, 8, 16}) {
            // With grey 10, amount1 255, amount2 0 and a channel of 200 in colour1, the result is
            // 10 + 200 = 210. Larger sums stop at 255, so they can't spill into the next channel.
            const uint32_t added = ((colour2 >> shift & 0xff) * amount2 + (colour1 >> shift & 0xff) * amount1) / 255;
            result |= std::min(255u, grey + added) << shift;
        }
        pixels[i] = result;
    }
}

void Picture::FlipVertically() {
    // An odd number of rows leaves the middle one alone: with 5 rows, row 2 stays.
    for (int32_t top = 0, bottom = height - 1; top < bottom; ++top, --bottom) {
        std::swap_ranges(GetRow(top), GetRow(top) + width, GetRow(bottom));
    }
}

}  // namespace ZA::UIA
