// Turns the texts and drawings of this folder into the program's resources:
//     resource_compiler SOURCE OUT                       writes OUT/resources.bin
//     resource_compiler SOURCE OUT show NAME FILE.png    one picture, on the ground of a panel
//     resource_compiler SOURCE OUT ids                   writes the headers with the ids into OUT
#include <algorithm>
#include <cstdio>
#include <fstream>

#include "Forms.h"
#include "Ids.h"

namespace fs = std::filesystem;

namespace {

// One resource of the bundle. Type and id together are its key and must be unique. The table has
// room for eight characters of type.
struct Entry {
    std::string type;
    uint32_t id;
    Bytes bytes;
};

std::vector<Entry> ReadTexts(const fs::path& file) {
    std::vector<Entry> texts;
    for (Line& line : ReadLines(file)) {
        Entry text{"TEXT", uint32_t(line.Number("a text's number")), {}};
        // Read only to check that it is there and to move on; WriteIdHeaders is what uses the
        // name.
        line.Name("the text's name");
        // The zero byte ends the text and counts in the entry's size.
        text.bytes.Raw(line.Text("the text")).U8(0);
        if (!line.AtEnd()) line.Fail("one text a line");
        for (const Entry& other : texts)
            if (other.id == text.id) line.Fail("text " + std::to_string(text.id) + " exists already");
        texts.push_back(std::move(text));
    }
    return texts;
}

// Cursors and window icons are pictures under numbers of their own.
std::vector<Entry> ReadCursors(const fs::path& file, const std::vector<Picture>& pictures) {
    std::vector<Entry> entries;
    for (Line& line : ReadLines(file)) {
        const std::string kind = line.Name("cursor or icon");
        if (kind != "cursor" && kind != "icon") line.Fail("expected cursor or icon, not \"" + kind + "\"");
        const uint32_t id = uint32_t(line.Number("its number"));
        const std::string name = line.Name("a picture");
        const auto found =
            std::find_if(pictures.begin(), pictures.end(), [&](const Picture& p) { return p.name == name; });
        if (found == pictures.end()) line.Fail("there is no picture \"" + name + "\"");
        // A copy of the pixels under the number from this list. Compile also stores the same
        // picture as a PICTURE under its own id.
        entries.push_back({kind == "cursor" ? "CURSOR" : "ICON", id, found->image.ToTga()});
    }
    return entries;
}

// A table of contents in order of type and id, then everything, each on 16 bytes.
void WriteBundle(std::vector<Entry> entries, const fs::path& file) {
    // Sorting puts equal keys next to each other, so the loop below need only compare neighbours.
    std::sort(entries.begin(), entries.end(),
              [](const Entry& a, const Entry& b) { return std::tie(a.type, a.id) < std::tie(b.type, b.id); });
    for (size_t i = 1; i < entries.size(); ++i) {
        if (entries[i].type == entries[i - 1].type && entries[i].id == entries[i - 1].id)
            throw std::runtime_error(entries[i].type + " " + std::to_string(entries[i].id) + " exists twice");
    }
    Bytes table, body;
    // The table has 4 bytes for the count and 20 for each entry: 8 for the type and 4 each for id,
    // offset and size. Five entries take 104 bytes, so the contents start at 112.
    const size_t start = (4 + entries.size() * 20 + 15) / 16 * 16;
    table.U32(uint32_t(entries.size()));
    for (const Entry& e : entries) {
        std::string type = e.type;
        // Fills a short type up to 8 bytes with zeros, so that the rows of the table are equally
        // long.
        type.resize(8);
        // The offset counts from the start of the file. The size leaves out the padding added
        // below: an entry of 20 bytes takes up 32 but is listed with 20.
        table.Raw(type).U32(e.id).U32(uint32_t(start + body.size())).U32(uint32_t(e.bytes.size()));
        body.Raw(e.bytes);
        body.resize((body.size() + 15) / 16 * 16);
    }
    table.resize(start);
    std::ofstream out(file, std::ios::binary);
    out.write(reinterpret_cast<const char*>(table.data()), std::streamsize(table.size()));
    out.write(reinterpret_cast<const char*>(body.data()), std::streamsize(body.size()));
    // Flushing first makes errors of the last buffered bytes show up here.
    if (!out.flush()) throw SourceError(file.string(), 1, "can't write this file");
}

// What a picture or font looks like, on the ground of a panel.
void Show(const std::vector<Picture>& pictures, const std::vector<Font>& fonts, const std::string& name,
          const fs::path& file) {
    const auto picture =
        std::find_if(pictures.begin(), pictures.end(), [&](const Picture& p) { return p.name == name; });
    const auto font = std::find_if(fonts.begin(), fonts.end(), [&](const Font& f) { return f.name == name; });
    if (picture == pictures.end() && font == fonts.end())
        throw std::runtime_error("there is no picture or font " + name);
    // If a picture and a font have the same name, the picture wins.
    Image image = picture != pictures.end() ? picture->image : font->glyphs;
    for (uint32_t& pixel : image.pixels) {
        // Mixes each colour with the ground in proportion to alpha and leaves the pixel opaque.
        // For the blue of white at alpha 128 that is (255 * 128 + 165 * 127) / 255 = 210. The
        // division comes before the shift.
        const uint32_t alpha = pixel >> 24;
        uint32_t mixed = 0xFF000000;
        for (const int shift : {0, 8, 16})
            mixed |= ((pixel >> shift & 255) * alpha + (0xC1BAA5 >> shift & 255) * (255 - alpha)) / 255 << shift;
        pixel = mixed;
    }
    image.WritePng(file);
}

void Compile(const fs::path& source, const fs::path& out, const std::vector<std::string>& more) {
    // main lets a single extra word through only if it is `ids`. That case comes first, as it
    // needs no fonts and draws nothing.
    if (more.size() == 1) return WriteIdHeaders(source, out);
    // Shared by both readers: the pictures set their texts with it too.
    Type type(source / "fonts", ReadFile(source / "pictures/colours.css"));
    const std::vector<Font> fonts = ReadFonts(source / "fonts/fonts.txt", type);
    const std::vector<Picture> pictures = ReadPictures(source / "pictures", type, out / "drawn");
    if (more.size() == 3 && more[0] == "show") return Show(pictures, fonts, more[1], more[2]);

    std::vector<Entry> entries = ReadTexts(source / "texts/texts.txt");
    for (Entry& e : ReadCursors(source / "pictures/cursors.txt", pictures)) entries.push_back(std::move(e));
    Bytes pictureMap, fontMap;
    // A copy, because the glyph sheets added to it are pictures for the bundle only; the forms
    // below get the list as it was read.
    std::vector<Picture> all = pictures;
    fontMap.U32(3).U32(uint32_t(fonts.size()));
    for (const Font& f : fonts) {
        all.push_back({.name = f.name, .id = GlyphPictureId(f.id), .image = f.glyphs});
        // A font without a highlight has width 0 here. The highlight takes the number after the
        // glyph sheet's, so that number must be free.
        if (f.highlight.width) all.push_back({.name = f.name, .id = GlyphPictureId(f.id) + 1, .image = f.highlight});
        fontMap.U32(f.id).U32(0);
        entries.push_back({"FNT", f.id, f.record});
    }
    // The count stands before the records, so `all` must be complete by now.
    pictureMap.U32(3).U32(uint32_t(all.size()));
    for (const Picture& p : all) {
        p.WriteProperties(pictureMap);
        entries.push_back({"PICTURE", p.id, p.image.ToTga()});
    }
    // The window layer sets its own texts in the whole typeface.
    entries.push_back({"TTFd", 1, Bytes().Raw(ReadFile(source / "fonts/PTS55F.ttf"))});
    entries.push_back({"TTFd", 2, Bytes().Raw(ReadFile(source / "fonts/PTS75F.ttf"))});
    // Every window may use every picture, so the maps that the program asks for are all the same one.
    for (const uint32_t map : {1, 1000, 1100, 9100, 10000}) {
        entries.push_back({"PM", map, pictureMap});
        entries.push_back({"FM", map, fontMap});
    }
    // The order in which entries are added doesn't matter, since WriteBundle sorts them.
    for (Form& form : ReadForms(source / "forms", {pictures, fonts}))
        entries.push_back({"FRM", form.id, std::move(form.record)});
    // OUT exists by now, because ReadPictures has created OUT/drawn.
    WriteBundle(std::move(entries), out / "resources.bin");
}

}  // namespace

int main(int argc, char** argv) {
    // No extra arguments, `ids` alone, or three for `show`.
    if (argc != 3 && argc != 6 && !(argc == 4 && argv[3] == std::string("ids"))) {
        std::fprintf(stderr, "usage: resource_compiler SOURCE OUT [ids | show PICTURE FILE.png]\n");
        return 2;
    }
    try {
        // Everything behind SOURCE and OUT, which is empty for a plain build. Errors from all the
        // steps end up in the catch below: 1 means the build failed, 2 above that the call was
        // wrong.
        Compile(argv[1], argv[2], {argv + 3, argv + argc});
        return 0;
    } catch (const std::exception& e) {
        std::fprintf(stderr, "%s\n", e.what());
        return 1;
    }
}
