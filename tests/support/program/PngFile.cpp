/*
 * Converts pictures between 32-bit pixels and PNG files with libpng's simplified interface.
 */
#include "support/program/PngFile.h"

#include <png.h>

#include <stdexcept>
#include <vector>

void WritePng(const std::string& file, const ZA::UIA::Picture& picture) {
    std::vector<uint8_t> colours;
    // Takes red, green and blue from each pixel and leaves out the top byte: 0xFF336699 becomes
    // 0x33, 0x66, 0x99.
    for (int32_t i = 0; i < picture.width * picture.height; ++i)
        for (const int32_t shift : {16, 8, 0}) colours.push_back(picture.pixels[i] >> shift);
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = picture.width;
    png.height = picture.height;
    png.format = PNG_FORMAT_RGB;
    if (!png_image_write_to_file(&png, file.c_str(), 0, colours.data(), 0, nullptr))
        throw std::runtime_error(file + ": " + png.message);
}

void ReadPng(const std::string& file, ZA::UIA::Picture& picture) {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    // Emptied first, so a file that can't be opened doesn't leave the old picture standing.
    picture.Resize(0, 0);
    if (!png_image_begin_read_from_file(&png, file.c_str())) return;
    png.format = PNG_FORMAT_BGRA;  // as 0xAARRGGBB lies in memory
    picture.Resize(png.width, png.height);
    // A file that breaks off while being decoded gives an empty picture too, not half of one.
    if (!png_image_finish_read(&png, nullptr, picture.pixels, 0, nullptr)) picture.Resize(0, 0);
}
