// Pictures and their properties in streams.
#include <algorithm>
#include <cstring>
#include <vector>

#include "gp/BinaryStream.h"
#include "gp/ChunkStream.h"
#include "uia/Picture.h"

namespace ZA::UIA {

using GP::IStorage;

namespace {

// WriteChunks and ReadChunks share these tags, so changing one makes pictures already stored
// unreadable.
constexpr uint32_t kPictureChunk = 0x02D23A70;
constexpr uint32_t kSizeChunk = 0x03A23A70;
constexpr uint32_t kPropertiesChunk = 0x03A30A70;
constexpr uint32_t kPixelChunk = 0x03923A70;

constexpr uint8_t kTrueColour = 2;
constexpr uint8_t kPackedTrueColour = 10;
constexpr uint8_t kTopRowFirst = 0x20;

// Takes three bytes in the order blue, green, red and makes the pixel opaque, as there is no
// fourth byte to say otherwise.
uint32_t FromBytes(const uint8_t* bytes) {
    return 0xff000000u | uint32_t(bytes[2]) << 16 | uint32_t(bytes[1]) << 8 | bytes[0];
}

// Five bits a channel; the value 0 is transparent.
uint32_t FromWord(uint32_t word) {
    if (word == 0) return 0;
    // Each channel moves to the top five bits of its byte and the low three stay 0, so full red
    // 0x7c00 becomes 0xf80000, which is 248 and not 255.
    return 0xff000000u | (word & 0x001f) << 3 | (word & 0x03e0) << 6 | (word & 0x7c00) << 9;
}

void Skip(GP::BinaryStream& stream, int64_t count) {
    if (count > 0) stream.GetStorage()->Seek(count, IStorage::kFromHere);
}

// Which bits of a pixel hold red, green and blue; the rest is its opacity.
struct ColourMasks {
    uint32_t red = 0xff0000, green = 0xff00, blue = 0xff;

    // The bits that no mask claims serve as opacity. With the default masks that is the top byte,
    // so a stored 0x80ff0000 comes out unchanged.
    uint32_t ToPixel(uint32_t stored) const {
        return Get(stored, ~(red | green | blue)) << 24 | Get(stored, red) << 16 | Get(stored, green) << 8 |
               Get(stored, blue);
    }
    static uint32_t Get(uint32_t stored, uint32_t mask) {
        // Dividing by the mask scales a channel of any width or position to 0..255 without a
        // shift: 0x8000 under mask 0xff00 gives 32768 * 255 / 65280 = 128. The product needs 64
        // bits for masks in the top byte, and an empty mask gives 0 instead of a division by zero.
        return mask ? static_cast<uint32_t>(uint64_t{stored & mask} * 255 / mask) : 0;
    }
};

}  // namespace

bool PictureProperties::Read(GP::BinaryStream& stream) {
    // The number is read only to move past it; the fields that follow must keep the order in which
    // Write puts them.
    stream.ReadInt32();  // the version; there is only one
    alpha = stream.ReadUInt8() != 0;
    orientation = stream.ReadInt32();
    frameCount = stream.ReadUInt32();
    options = stream.ReadUInt32();
    borderTop = stream.ReadInt32();
    borderBottom = stream.ReadInt32();
    borderLeft = stream.ReadInt32();
    borderRight = stream.ReadInt32();
    return true;
}

bool PictureProperties::Write(GP::BinaryStream& stream) const {
    stream.WriteInt32(1);
    stream.WriteBool(alpha);
    for (const int32_t value :
         {orientation, int32_t(frameCount), int32_t(options), borderTop, borderBottom, borderLeft, borderRight}) {
        stream.WriteInt32(value);
    }
    return true;
}

// Fills the picture row by row as the file has them. Packets of one repeated or up to 128 single pixels when packed.
bool Picture::ReadPixels(GP::BinaryStream& stream, int32_t bytesPerPixel, bool packed) {
    // With byte order 1 the low byte comes first: words are put together that way and four-byte
    // pixels are copied as they are. With another order both are reversed, while three-byte pixels
    // ignore the order.
    const bool swapped = stream.GetByteOrder() != 1;
    // A packet holds at most 128 pixels, so packed data needs no buffer of a whole row. The
    // minimum of 1 keeps the buffer from being empty when the width is 0.
    std::vector<uint8_t> buffer(size_t(bytesPerPixel) * std::max<size_t>(packed ? 128 : width, 1));
    const auto read = [&](uint32_t* to, int32_t count) {
        const int64_t size = int64_t{count} * bytesPerPixel;
        if (stream.ReadBytes(buffer.data(), size) != size) return false;
        for (int32_t i = 0; i < count; ++i) {
            const uint8_t* bytes = buffer.data() + size_t(i) * bytesPerPixel;
            if (bytesPerPixel == 2) {
                to[i] = FromWord(swapped ? bytes[0] << 8 | bytes[1] : bytes[1] << 8 | bytes[0]);
            } else if (bytesPerPixel == 3) {
                to[i] = FromBytes(bytes);
            } else {
                std::memcpy(to + i, bytes, 4);
                if (swapped) to[i] = __builtin_bswap32(to[i]);
            }
        }
        return true;
    };

    if (!packed) {
        for (int32_t row = 0; row < height; ++row) {
            if (!read(GetRow(row), width)) return false;
        }
        return true;
    }
    uint32_t* to = pixels;
    // Packets are counted against the whole picture and not against a row, so one may run across a
    // row's end. This works because rows have no padding between them.
    for (int64_t left = int64_t{width} * height; left > 0;) {
        uint8_t packet;
        if (stream.ReadBytes(&packet, 1) != 1) return false;
        const bool repeated = packet >= 0x80;
        // The low seven bits hold the count less one: 0x83 is one stored pixel repeated four
        // times, 0x03 is four stored pixels.
        const int32_t stored = repeated ? 1 : packet + 1;
        uint32_t values[128];
        if (!read(values, stored)) return false;
        // The last packet may promise more pixels than are left; cutting the count here keeps the
        // writes inside the picture.
        const int32_t count = static_cast<int32_t>(std::min<int64_t>(left, (packet & 0x7f) + 1));
        if (repeated) {
            std::fill_n(to, count, values[0]);
        } else {
            std::copy_n(values, count, to);
        }
        to += count;
        left -= count;
    }
    return true;
}

bool Picture::ReadTga(GP::BinaryStream& stream, bool detectAlpha) {
    const uint8_t idLength = stream.ReadUInt8();
    const uint8_t mapType = stream.ReadUInt8();
    const uint8_t type = stream.ReadUInt8();
    stream.ReadUInt16();
    const int32_t mapLength = stream.ReadUInt16();
    const int32_t mapBits = stream.ReadUInt8();
    stream.ReadUInt16();
    stream.ReadUInt16();
    const int32_t newWidth = stream.ReadUInt16();
    const int32_t newHeight = stream.ReadUInt16();
    const int32_t depth = stream.ReadUInt8();
    const uint8_t descriptor = stream.ReadUInt8();
    // Up to the depth check below nothing in the picture has changed, so a refusal leaves it as it
    // was.
    if (!stream.GetStorage()->IsGood() || (type != kTrueColour && type != kPackedTrueColour)) return false;
    if (depth != 16 && depth != 24 && depth != 32) return false;
    // Passes over the identification text and a colour map, which true colour pixels don't use.
    // Entries take whole bytes: 256 entries of 24 bits are 768 bytes.
    Skip(stream, idLength + (mapType == 1 ? mapLength * ((mapBits + 7) / 8) : 0));

    // No memory for pixels that the file can't hold: one packet gives at most 128.
    const bool packed = type == kPackedTrueColour;
    const int64_t count = int64_t{newWidth} * newHeight;
    // For 100 x 100 pixels of 24 bits this asks for 30000 bytes, or, when packed, for 79 packets
    // of 4 bytes, 316 in all. It is a lower limit; ReadPixels still finds data that ends too
    // early.
    const int64_t needed = packed ? (count + 127) / 128 * (1 + depth / 8) : count * (depth / 8);
    if (needed > stream.GetStorage()->GetRemaining() || !Resize(newWidth, newHeight, true) ||
        !ReadPixels(stream, depth / 8, packed)) {
        MakeEmpty();
        return false;
    }
    if (detectAlpha) {
        // Pixels of 24 bits always come out opaque, so they need no search. Otherwise a single
        // pixel that isn't fully opaque turns blending on.
        alpha = depth != 24 && std::any_of(pixels, pixels + count, [](uint32_t p) { return p >> 24 != 255; });
    }
    // Rows were stored in file order. Without this bit the file begins with the bottom row, but a
    // picture keeps its top row first.
    if (!(descriptor & kTopRowFirst)) FlipVertically();
    return true;
}

uint32_t Picture::WriteTga(GP::BinaryStream& stream) const {
    stream.WriteInt8(0);
    stream.WriteInt8(0);
    stream.WriteInt8(kTrueColour);
    stream.WriteInt16(0);
    stream.WriteInt16(0);
    stream.WriteInt8(0);
    stream.WriteInt16(0);
    stream.WriteInt16(0);
    stream.WriteInt16(width);
    stream.WriteInt16(height);
    stream.WriteInt8(32);
    stream.WriteInt8(0);
    // The descriptor written above is 0, which promises the bottom row first, so the rows go out
    // in reverse and ReadTga turns them back.
    for (int32_t row = height; row-- > 0;) stream.WriteBytes(GetRow(row), int64_t{width} * 4);
    return 18 + 4 * uint32_t(width) * uint32_t(height);
}

bool Picture::ReadBmp(GP::BinaryStream& stream) {
    if (stream.ReadUInt8() != 'B' || stream.ReadUInt8() != 'M') return false;
    stream.ReadUInt32();
    stream.ReadUInt32();
    const uint32_t offset = stream.ReadUInt32();
    if (stream.ReadUInt32() < 40) return false;  // later headers only add to the first
    const int32_t newWidth = stream.ReadInt32();
    const int32_t newHeight = stream.ReadInt32();
    stream.ReadUInt16();
    const int32_t bits = stream.ReadUInt16();
    constexpr int32_t kLargest = UINT16_MAX;  // as documents can hold it
    // Only positive heights pass, which in this format mean that the bottom row comes first; the
    // flip at the end relies on that.
    if (newWidth <= 0 || newHeight <= 0 || newWidth > kLargest || newHeight > kLargest) return false;
    if (bits != 24 && bits != 32) return false;
    constexpr uint32_t kPlain = 0, kMasks = 3;
    const uint32_t compression = stream.ReadUInt32();
    if (compression != kPlain && (compression != kMasks || bits != 32)) return false;
    // The fields read since the header's size, with the size itself, make 20 bytes; skipping 20
    // more ends the 40-byte header, where the masks begin.
    Skip(stream, 20);
    ColourMasks masks;
    // Values in braces are evaluated from left to right, so the three reads are sure to yield red,
    // green and blue in this order.
    if (compression == kMasks) masks = {stream.ReadUInt32(), stream.ReadUInt32(), stream.ReadUInt32()};

    IStorage& storage = *stream.GetStorage();
    storage.Seek(offset);
    // Row padding isn't counted, so this is the least the file must hold. The check comes before
    // Resize so that a false size can't claim memory.
    const int64_t needed = int64_t{newWidth} * newHeight * (bits / 8);
    if (needed > storage.GetRemaining() || !Resize(newWidth, newHeight, true)) {
        MakeEmpty();
        return false;
    }
    if (bits == 32) {
        // Rows of four-byte pixels never need padding, so they can be read in one run; the masks
        // are applied afterwards, in place.
        if (!ReadPixels(stream, 4, false)) {
            MakeEmpty();
            return false;
        }
        std::transform(pixels, pixels + int64_t{width} * height, pixels,
                       [&](uint32_t stored) { return masks.ToPixel(stored); });
    } else {
        std::vector<uint8_t> row(size_t(width) * 3);
        for (int32_t y = 0; y < height; ++y) {
            if (stream.ReadBytes(row.data(), int64_t(row.size())) != int64_t(row.size())) {
                MakeEmpty();
                return false;
            }
            for (int32_t x = 0; x < width; ++x) GetRow(y)[x] = FromBytes(&row[size_t(x) * 3]);
            // Rows are padded to a multiple of four bytes, and width % 4 is just what is missing:
            // 5 pixels take 15 bytes and 1 of padding, 6 take 18 and 2. After the last row nothing
            // is skipped.
            if (y + 1 < height) Skip(stream, width % 4);
        }
    }
    FlipVertically();
    return true;
}

// The size goes before the pixels because ReadChunks must allocate first. Borders are written
// left, top, right, bottom here, unlike in PictureProperties::Write, so the two layouts can't be
// exchanged.
void Picture::WriteChunks(GP::ChunkStream& stream) const {
    const auto write = [&](int32_t value) { stream.WriteData(&value, sizeof value); };
    const auto writeFlag = [&](bool value) {
        const uint8_t byte = value;
        stream.WriteData(&byte, 1);
    };
    stream.BeginWriteChunk(kPictureChunk);
    stream.BeginWriteChunk(kSizeChunk);
    write(width);
    write(height);
    stream.EndWriteChunk();
    stream.BeginWriteChunk(kPropertiesChunk);
    writeFlag(alpha);
    write(orientation);
    write(int32_t(frameCount));
    // Passing through bool turns the option bit 2 into the byte 1; readFlag marks the stream as
    // failed for anything above 1.
    writeFlag(options & kResizeHorizontally);
    writeFlag(options & kResizeVertically);
    write(borderLeft);
    write(borderTop);
    write(borderRight);
    write(borderBottom);
    stream.EndWriteChunk();
    stream.BeginWriteChunk(kPixelChunk);
    stream.WriteData(pixels, int64_t{width} * height * 4);
    stream.EndWriteChunk();
    stream.EndWriteChunk();
}

void Picture::ReadChunks(GP::ChunkStream& stream) {
    const auto read = [&] {
        int32_t value = 0;
        stream.ReadData(&value, sizeof value);
        return value;
    };
    const auto readFlag = [&] {
        uint8_t byte = 0;
        stream.ReadData(&byte, 1);
        if (byte > 1) stream.Failed(true);
        return byte != 0;
    };
    stream.BeginReadChunk(kPictureChunk);
    stream.BeginReadChunk(kSizeChunk);
    const int32_t newWidth = read();
    const int32_t newHeight = read();
    stream.EndReadChunk();
    stream.BeginReadChunk(kPropertiesChunk);
    // The setters are virtual, so a derived class sees each value. They run before the stream's
    // state is checked: when it has failed, the properties may have changed although the pixels
    // have not.
    SetAlpha(readFlag());
    SetOrientation(read());
    SetFrameCount(read());
    SetHorizontalResize(readFlag());
    SetVerticalResize(readFlag());
    SetBorderLeft(read());
    SetBorderTop(read());
    SetBorderRight(read());
    SetBorderBottom(read());
    stream.EndReadChunk();
    if (stream.Failed()) return;

    stream.BeginReadChunk(kPixelChunk);
    // There is no return value, so a failure shows in the stream's state, and the picture is left
    // empty rather than half filled.
    if (stream.Failed() || !Resize(newWidth, newHeight, true) ||
        !stream.ReadData(pixels, int64_t{width} * height * 4)) {
        MakeEmpty();
        stream.Failed(true);
        return;
    }
    stream.EndReadChunk();
    stream.EndReadChunk();
}

}  // namespace ZA::UIA
