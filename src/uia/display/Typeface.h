#pragma once
#include <cstdint>
#include <map>
#include <vector>

struct FT_FaceRec_;
struct FT_LibraryRec_;

namespace platform {

// Letters straight from one of the program's typefaces, for what the glyph pictures don't hold.
class Typeface {
public:
    struct Glyph {
        int32_t advance = 0;
        int32_t left = 0, top = 0;  // from the pen on the base line, upwards
        int32_t width = 0;
        std::vector<uint8_t> cover;  // row by row
    };

    Typeface(uint32_t resource, int32_t pixelSize);
    Typeface(const Typeface&) = delete;
    Typeface& operator=(const Typeface&) = delete;
    ~Typeface();

    const Glyph& GetGlyph(uint32_t code);  // a question mark where it has none

private:
    FT_LibraryRec_* mLibrary = nullptr;
    FT_FaceRec_* mFace = nullptr;
    std::map<uint32_t, Glyph> mGlyphs;
};

}  // namespace platform
