#pragma once
#include "Glyphs.h"

// A picture as forms and panels use it: its frames in one strip, and how it may be stretched.
struct Picture {
    std::string name;
    uint32_t id = 0;
    int frames = 1;
    bool sideBySide = false;
    bool wide = false, tall = false;               // may be stretched that way
    int top = 0, bottom = 0, left = 0, right = 0;  // edges that keep their size
    Image image;

    int FrameWidth() const { return sideBySide ? image.width / frames : image.width; }
    int FrameHeight() const { return sideBySide ? image.height : image.height / frames; }
    void WriteProperties(Bytes& map) const;
};

// Reads the list of pictures and draws them. What was drawn before and hasn't changed comes from `cache`.
std::vector<Picture> ReadPictures(const std::filesystem::path& folder, Type& type, const std::filesystem::path& cache);
