#pragma once
#include <filesystem>

#include "Bytes.h"

// Pixels as 0xAARRGGBB, colours not multiplied by the alpha, top row first.
struct Image {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;

    Image() = default;
    Image(int w, int h) : width(w), height(h), pixels(size_t(w) * h) {}
    uint32_t& At(int x, int y) { return pixels[size_t(y) * width + x]; }
    uint32_t At(int x, int y) const { return pixels[size_t(y) * width + x]; }
    Image Part(int x, int y, int w, int h) const;
    bool HasAlpha() const;

    Bytes ToTga() const;  // 32 bits, uncompressed, bottom row first
    static Image ReadPng(const std::filesystem::path& file);
    void WritePng(const std::filesystem::path& file) const;
};
