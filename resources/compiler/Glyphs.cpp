/*
 * Turns outline typefaces into strips of 256 bitmap glyphs and into SVG paths, styled by the
 * classes of a style sheet. The style sheet is parsed once, when Type is built; faces are opened
 * on first use and kept. ReadFonts takes one font from each line, looks up its text class, and has
 * the glyphs measured first and painted second. Load is the step they share: besides returning a
 * cell it leaves the scaled glyph in the face's slot, where Draw and Path pick it up, so no other
 * load on that face may come between.
 */
#include "Glyphs.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H
#include FT_OUTLINE_H

#include <regex>

static constexpr int kFaint = 20;  // 64ths of a pixel that may be cut from a glyph's edge

Type::Type(const std::filesystem::path& fonts, const std::string& css) : mFolder(fonts) {
    static const std::map<std::string, std::string> files = {{"PT Sans", "PTS55F.ttf"},
                                                             {"bold PT Sans", "PTS75F.ttf"},
                                                             {"PT Sans Narrow", "PTN57F.ttf"},
                                                             {"bold PT Sans Narrow", "PTN77F.ttf"}};
    // The properties must stand in this order: font, letter-spacing, fill. The first two are
    // optional. Group 2 keeps the space after "bold", because it is joined to the family name to
    // form a key of `files`.
    static const std::regex rule(
        R"re(\.([\w-]+)\s*\{\s*(?:font:\s*(bold )?(\d+)px "([^"]+)";\s*)?(?:letter-spacing:\s*(\d+)px;\s*)?fill:\s*#([0-9a-f]{3,6}))re");
    for (std::sregex_iterator at(css.begin(), css.end(), rule), end; at != end; ++at) {
        const std::smatch& m = *at;
        Style style;
        if (m[5].matched) style.gap = std::stoi(m[5]);
        std::string hex = m[6];
        // Short colours double each digit: f80 becomes ff8800, and 0xFFFF8800 once the opaque
        // alpha is added.
        if (hex.size() == 3) hex = {hex[0], hex[0], hex[1], hex[1], hex[2], hex[2]};
        style.colour = 0xFF000000 | uint32_t(std::stoul(hex, nullptr, 16));
        // A class without a font keeps size 0, which is how ReadFonts tells a mere colour from a
        // text class. A family that is not in the table makes at() throw.
        if (m[3].matched) style.size = std::stoi(m[3]), style.face = files.at(m[2].str() + m[4].str());
        mStyles[m[1]] = style;
    }
    FT_Init_FreeType(&mLibrary);
    FT_UInt wholeHinting = 35;  // the typeface's own instructions, across as well as up
    FT_Property_Set(mLibrary, "truetype", "interpreter-version", &wholeHinting);
}

// FreeType closes the faces together with their library, so mFaces needs no clean-up of its own.
Type::~Type() { FT_Done_FreeType(mLibrary); }

const Style* Type::Find(const std::string& name) const {
    const auto found = mStyles.find(name);
    return found == mStyles.end() ? nullptr : &found->second;
}

// Styles that share a typeface file share one face, so the size is set again on each call: another
// style, or the lowering in Load, may have changed it.
FT_FaceRec_* Type::Face(const Style& style) {
    FT_Face& face = mFaces[style.face];
    const std::filesystem::path file = mFolder / style.face;
    if (!face && FT_New_Face(mLibrary, file.c_str(), 0, &face))
        throw SourceError(file.string(), 1, "can't read this typeface");
    FT_Set_Pixel_Sizes(face, 0, style.size);
    return face;
}

// In the smallest sizes the typeface's own widths, rounded to pixels, tear words apart or run letters together. Here a
// cell is the ink that can be seen, and the gap; a faint end, like the leg of an R or an A, counts as gap.
static Type::Cell MeasureInk(FT_GlyphSlot glyph, int gap) {
    constexpr int kSeen = 70, kSolid = 170;  // of a column's strongest pixel
    FT_Render_Glyph(glyph, FT_RENDER_MODE_NORMAL);
    const FT_Bitmap& bitmap = glyph->bitmap;
    int first = -1, last = -1, lastStrongest = 0;
    for (int column = 0; column < int(bitmap.width); ++column) {
        int strongest = 0;
        for (int row = 0; row < int(bitmap.rows); ++row)
            strongest = std::max<int>(strongest, bitmap.buffer[row * bitmap.pitch + column]);
        if (strongest < kSeen) continue;
        if (first < 0) first = column;
        last = column, lastStrongest = strongest;
    }
    // Nothing visible, as in a space: three gaps wide, so 6 pixels for a gap of 2.
    if (first < 0) return {0, 3 * gap};
    // Ink in columns 0 to 5 with a gap of 1 gives a width of 7, or 6 if column 5 peaks at only
    // 120. Ink that spans one or two columns always gets its gap.
    const bool endsFaint = lastStrongest < kSolid && last - first >= 2;
    // The left margin cancels the bitmap's own offset and the faint columns skipped, which puts
    // the first visible column at 0 of the cell.
    return {-glyph->bitmap_left - first, last - first + 1 + (endsFaint ? 0 : gap)};
}

Type::Cell Type::Load(const Style& style, uint32_t character, int rows) {
    const FT_Face face = Face(style);
    const int hinting = style.size > 8 ? FT_LOAD_TARGET_NORMAL : FT_LOAD_TARGET_LIGHT | FT_LOAD_FORCE_AUTOHINT;
    FT_BBox box;
    const int least = character < 0xE0 ? style.size * 2 / 3 : style.size * 3 / 4;  // capitals stay readable longer
    // Only the height shrinks, the width stays. At size 12 the lowest try is 8 below 0xE0 and 9
    // from there on. If even that is too tall, it stays loaded and Draw cuts off the rows above
    // the image.
    for (int height = style.size; height >= least; --height) {
        FT_Set_Pixel_Sizes(face, style.size, height);
        if (!character || FT_Load_Char(face, character, hinting | FT_LOAD_NO_BITMAP)) return {};
        FT_Outline_Get_CBox(&face->glyph->outline, &box);
        if (box.yMax <= rows * 64 + kFaint || character < 0xC0) break;
    }
    if (style.gap) return MeasureInk(face->glyph, style.gap);
    // Positions are in 64ths. An xMin of -10 counts as faint and gives no margin; -50 gives (-30
    // >> 6) = -1, so a margin of 1.
    const int left = -std::min(0, int((box.xMin + kFaint) >> 6));
    // Ink rounds up once the faint part is taken off: an xMax of 400 makes 6 pixels, 410 makes 7.
    // The advance rounds to the nearest pixel.
    const int ink = int((box.xMax - kFaint + 63) >> 6), advance = int((face->glyph->advance.x + 32) >> 6);
    return {left, std::max(1, std::max(advance, ink) + left)};
}

void Type::Draw(const Style& style, uint32_t character, Image& image, int x, int baseline, int rows) {
    const Cell cell = Load(style, character, baseline);
    // Load returns early for character 0, so the slot would still hold an earlier glyph.
    if (!character) return;
    const FT_GlyphSlot glyph = mFaces[style.face]->glyph;
    FT_Render_Glyph(glyph, FT_RENDER_MODE_NORMAL);
    for (int r = 0; r < int(glyph->bitmap.rows); ++r) {
        const int y = baseline - glyph->bitmap_top + r;
        for (int c = 0; c < int(glyph->bitmap.width); ++c) {
            const int column = cell.left + glyph->bitmap_left + c;
            const uint32_t cover = glyph->bitmap.buffer[r * glyph->bitmap.pitch + c];
            // Ink outside the cell would land on the neighbouring glyph or the marker row.
            if (!cover || y < 0 || y >= rows || column < 0 || column >= cell.width) continue;
            // Coverage becomes the alpha. Rows count from the bottom part of the image, which
            // leaves the marker row on top untouched.
            image.At(x + column, y + image.height - rows) = cover << 24 | (style.colour & 0xFFFFFF);
        }
    }
}

std::string Type::Path(const Style& style, const std::string& utf8, int x, int y, int align) {
    struct Pen {
        std::string path;
        double x, y;
    } pen{{}, 0, double(y)};
    const std::string text = ToWindows1252(utf8);
    int width = 0;
    for (const uint8_t c : text) width += Load(style, Windows1252Characters()[c]).width;
    // An align of 0 starts at x, 1 centres on it and 2 ends there: a width of 31 moves the text by
    // 0, 15 or 31.
    x -= width * align / 2;
    const auto add = [](char kind, std::initializer_list<const FT_Vector*> points, void* user) {
        Pen& pen = *static_cast<Pen*>(user);
        pen.path += kind;
        for (const FT_Vector* p : points) {
            char number[64];
            // Typeface coordinates grow upwards and SVG's downwards, hence the minus.
            snprintf(number, sizeof number, "%g %g ", pen.x + p->x / 64.0, pen.y - p->y / 64.0);
            pen.path += number;
        }
        return 0;
    };
    // FreeType wants plain function pointers, so the callbacks can't capture; a static can be used
    // without that.
    static const auto put = add;
    const FT_Outline_Funcs funcs = {[](const FT_Vector* a, void* u) { return put('M', {a}, u); },
                                    [](const FT_Vector* a, void* u) { return put('L', {a}, u); },
                                    [](const FT_Vector* a, const FT_Vector* b, void* u) {
                                        return put('Q', {a, b}, u);
                                    },
                                    [](const FT_Vector* a, const FT_Vector* b, const FT_Vector* c, void* u) {
                                        return put('C', {a, b, c}, u);
                                    },
                                    0,
                                    0};
    for (const uint8_t c : text) {
        const Cell cell = Load(style, Windows1252Characters()[c]);
        pen.x = x + cell.left;
        FT_Outline_Decompose(&mFaces[style.face]->glyph->outline, &funcs, &pen);
        x += cell.width;
    }
    return pen.path;
}

int Font::Width(const std::string& text) const {
    int width = 0;
    // Text is one Windows-1252 byte per character. Read as signed, a byte above 127 would give a
    // negative index.
    for (const uint8_t c : text) width += widths[c];
    return width;
}

// The widths must be known before the image can be made, so there are two passes. Both use the
// same base line as the height limit, so the cells painted match those measured.
static Image DrawGlyphs(Font& font, Type& type, const Style& style, int baseline) {
    int total = 0;
    for (int i = 0; i < 256; ++i)
        total += font.widths[i] = type.Load(style, Windows1252Characters()[i], baseline).width;
    Image image(total, font.height + 1);
    for (int i = 0, x = 0; i < 256; x += font.widths[i++]) {
        // Every cell is at least one pixel wide, so no two marks coincide.
        image.At(x, 0) = 0xFF000000;
        type.Draw(style, Windows1252Characters()[i], image, x, baseline, font.height);
    }
    return image;
}

std::vector<Font> ReadFonts(const std::filesystem::path& file, Type& type) {
    std::vector<Font> fonts;
    for (Line& line : ReadLines(file)) {
        Font font;
        font.id = uint32_t(line.Number("a font id"));
        font.name = line.Name("a name");
        for (const Font& other : fonts) {
            if (other.id == font.id) line.Fail("font " + std::to_string(font.id) + " exists already: " + other.name);
            if (other.name == font.name) line.Fail("another font is called " + font.name);
        }
        // Takes the next word of the line, so each call moves the reading on.
        const auto style = [&] {
            const std::string name = line.Name("a text class");
            const Style* found = type.Find(name);
            if (!found || !found->size) line.Fail("colours.css has no text class \"" + name + "\"");
            return *found;
        };
        const Style plain = style();
        const int baseline = int(line.Number("the base line"));
        font.height = int(line.Number("the rows of a line"));
        uint32_t back = 0, caret = plain.colour;
        font.glyphs = DrawGlyphs(font, type, plain, baseline);
        // The options may come in any order; a repeated one replaces the earlier.
        while (!line.AtEnd()) {
            const std::string key = line.Name("highlight, behind or caret");
            if (key == "highlight") {
                Style marked = plain;  // the same glyphs in the other colour, so that no letter moves
                marked.colour = style().colour;
                font.highlight = DrawGlyphs(font, type, marked, baseline);
            } else if (key == "behind") {
                back = uint32_t(line.Number("a colour"));
            } else if (key == "caret") {
                caret = uint32_t(line.Number("a colour"));
            } else {
                line.Fail("a font has no \"" + key + "\"");
            }
        }
        // Written after the options, since they decide these values. Font 3 refers to picture
        // 20006, and to 20007 for its highlight, or 0 without one.
        font.record.U32(1).U32(0).U32(1).U32(GlyphPictureId(font.id));
        font.record.U32(1)
            .U32(font.highlight.width ? GlyphPictureId(font.id) + 1 : 0)
            .U32(1)
            .U32(0)
            .U32(back)
            .U32(caret);
        fonts.push_back(std::move(font));
    }
    return fonts;
}
