#pragma once
#include <array>
#include <map>

#include "Image.h"
#include "Source.h"

struct FT_LibraryRec_;
struct FT_FaceRec_;
struct FT_Outline_;

// A class of the style sheet: the colour, and for texts the typeface and size.
struct Style {
    std::string face;  // file in resources/fonts; empty when the class is a colour only
    int size = 0;
    int gap = 0;  // pixels from one letter's ink to the next; 0: as the typeface spaces them
    uint32_t colour = 0xFF000000;
};

// The program's typefaces at the sizes that the style sheet names, hinted, on whole pixels.
class Type {
public:
    Type(const std::filesystem::path& fonts, const std::string& css);
    ~Type();
    Type(const Type&) = delete;
    Type& operator=(const Type&) = delete;

    const Style* Find(const std::string& name) const;

    // Left margin and width of a character's cell, which holds all its ink.
    struct Cell {
        int left = 0, width = 1;
    };
    // What would stand out above `rows` over the base line (accents on capitals) is made lower, not cut.
    Cell Load(const Style& style, uint32_t character, int rows = 1000);
    // The character's ink drawn into a cell whose base line is row `baseline`.
    void Draw(const Style& style, uint32_t character, Image& image, int x, int baseline, int rows);
    // The outlines of a text as an SVG path.
    std::string Path(const Style& style, const std::string& utf8, int x, int y, int align);

private:
    FT_FaceRec_* Face(const Style& style);

    std::filesystem::path mFolder;
    FT_LibraryRec_* mLibrary = nullptr;
    std::map<std::string, FT_FaceRec_*> mFaces;
    std::map<std::string, Style> mStyles;
};

// A bitmap font: 256 glyphs side by side, and above them a row that marks where each begins.
struct Font {
    std::string name;
    uint32_t id = 0;
    int height = 0;
    std::array<int, 256> widths{};
    Bytes record;
    Image glyphs, highlight;  // the second is empty when highlighted text looks like the rest

    int Width(const std::string& text) const;
};

inline uint32_t GlyphPictureId(uint32_t font) { return 20000 + 2 * font; }  // the highlighted glyphs follow it

std::vector<Font> ReadFonts(const std::filesystem::path& file, Type& type);
