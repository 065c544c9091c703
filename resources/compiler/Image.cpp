/*
 * Moves pictures between memory and files: PNG goes through libpng's simplified interface, while
 * ToTga builds a TGA image in memory. A libpng failure becomes an exception that names the file.
 */
#include "Image.h"

#include <png.h>

#include <algorithm>
#include <stdexcept>

Image Image::Part(int x, int y, int w, int h) const {
    Image part(w, h);
    // The rectangle must lie inside the image, as nothing clips it here.
    for (int row = 0; row < h; ++row)
        std::copy_n(&pixels[size_t(y + row) * width + x], w, &part.pixels[size_t(row) * w]);
    return part;
}

bool Image::HasAlpha() const {
    // Alpha is the top byte, so a smaller value means an alpha below 255.
    return std::any_of(pixels.begin(), pixels.end(), [](uint32_t p) { return p < 0xFF000000; });
}

Bytes Image::ToTga() const {
    Bytes out;
    out.reserve(18 + pixels.size() * 4);
    // The 18 bytes of a TGA header. The last one, 8, stands for eight alpha bits and a bottom-left
    // origin, hence the loop from the last row up.
    out.U8(0).U8(0).U8(2).U16(0).U16(0).U8(0).U16(0).U16(0).U16(width).U16(height).U8(32).U8(8);
    for (int y = height; y-- > 0;) {
        for (int x = 0; x < width; ++x) out.U32(At(x, y));
    }
    return out;
}

Image Image::ReadPng(const std::filesystem::path& file) {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_file(&png, file.c_str()))
        throw std::runtime_error(file.string() + ": " + png.message);
    // Blue comes first in memory, which a little-endian machine reads as 0xAARRGGBB.
    png.format = PNG_FORMAT_BGRA;
    Image image(png.width, png.height);
    if (!png_image_finish_read(&png, nullptr, image.pixels.data(), 0, nullptr))
        throw std::runtime_error(file.string() + ": " + png.message);
    return image;
}

void Image::WritePng(const std::filesystem::path& file) const {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = width, png.height = height;
    png.format = PNG_FORMAT_BGRA;
    if (!png_image_write_to_file(&png, file.c_str(), 0, pixels.data(), 0, nullptr))
        throw std::runtime_error(file.string() + ": " + png.message);
}
