/*
 * Reads the picture list, turns each line into an SVG body and gets the pixels from the cache or
 * from rsvg-convert. ReadPictures collects the icons first, because ListReader::Read checks names
 * against them while it expands texts and frames into a Drawing. A hash of what the drawing
 * depends on names its cache file. Drawings without such a file are shared out among threads, and
 * each thread has DrawSheet draw one sheet and cut it up. At the end the cache loses the files
 * that the list no longer uses.
 */
#include "Pictures.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <regex>
#include <set>
#include <thread>

namespace fs = std::filesystem;

void Picture::WriteProperties(Bytes& map) const {
    // The pixels must be loaded by now, since the alpha flag comes from looking through them. In
    // the last number 1 stands for tall and 2 for wide, so a picture that stretches both ways has
    // 3.
    map.U32(id).U32(1).U8(image.HasAlpha()).U32(sideBySide ? 2 : 1).U32(frames).U32((tall ? 1 : 0) | (wide ? 2 : 0));
    map.U32(top).U32(bottom).U32(left).U32(right);
}

namespace {

// Ties a picture to the SVG that draws it. It doesn't own the picture, which has to stay at its
// address until the sheet is cut up.
struct Drawing {
    Picture* picture;
    std::string body;  // what stands between <svg> and </svg>, all frames
    // Size of the whole strip, not of one frame.
    int width, height;
    fs::path cached;
    int x = 0, y = 0;  // place on the sheet
};

// The search goes on behind the inserted text, so `to` may contain `from` without being replaced
// again. `from` must not be empty, or the loop wouldn't end.
std::string Replace(std::string text, const std::string& from, const std::string& to) {
    for (size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
        text.replace(at, from.size(), to);
    return text;
}

// Calls `change` with every match and puts its result in the match's place.
std::string QuoteForShell(const fs::path& path) {
    // Between single quotes a shell takes each character as it is, except the quote itself. That
    // one closes the text, adds an escaped quote and opens it again: it's becomes 'it'\''s'.
    std::string quoted = "'";
    for (const char c : path.string()) quoted += c == '\'' ? "'\\''" : std::string(1, c);
    return quoted + '\'';
}

// Copies the text between the matches unchanged. What `change` returns isn't searched again, so it
// may look like a match itself.
template <class Change>
std::string ReplaceEach(const std::string& text, const std::regex& pattern, Change change) {
    std::string result;
    auto from = text.begin();
    for (std::sregex_iterator at(text.begin(), text.end(), pattern), end; at != end; ++at) {
        result.append(from, (*at)[0].first).append(change(*at));
        from = (*at)[0].second;
    }
    return result.append(from, text.end());
}

// Two decimals at most and no zeros at the end: 33.3333 gives 33.33 and 45.0 gives 45.
std::string Number(double value) {
    char text[32];
    snprintf(text, sizeof text, "%g", std::round(value * 100) / 100);
    return text;
}

// Takes off the outer <svg> tag, because strips and sheets wrap the content in tags of their own
// with a new place. The last </svg> counts, so nested ones stay inside. Comments go too, which
// keeps the patterns used later from matching inside them.
std::string Inside(const std::string& svg, const std::string& file) {
    const size_t open = svg.find("<svg"), from = svg.find('>', open), to = svg.rfind("</svg>");
    if (open == std::string::npos || to == std::string::npos) throw SourceError(file, 1, "this is no SVG picture");
    std::string text = svg.substr(from + 1, to - from - 1);
    for (size_t at; (at = text.find("<!--")) != std::string::npos;) text.erase(at, text.find("-->", at) + 3 - at);
    return text;
}

// One frame of a picture that moves: {turn} runs from -135 to 135, {lit:N} from 0 to N, {at:A:B} from A to B.
std::string Frame(const std::string& svg, double part) {
    static const std::regex lit(R"(\{lit:([\d.]+)\})"), at(R"(\{at:(-?[\d.]+):(-?[\d.]+)\})");
    // `part` runs from 0 for the first frame to 1 for the last. At 0.25, {turn} gives -67.5,
    // {lit:8} gives 2 and {at:10:30} gives 15.
    std::string text = Replace(svg, "{turn}", Number(270 * part - 135));
    text = ReplaceEach(text, lit, [&](const std::smatch& m) { return Number(std::stod(m[1]) * part); });
    return ReplaceEach(
        text, at, [&](const std::smatch& m) { return Number(std::stod(m[1]) * (1 - part) + std::stod(m[2]) * part); });
}

// Texts become outlines, hinted like the program's own.
std::string SetTexts(const std::string& svg, Type& type, const std::string& file) {
    // Matches just this order of attributes, with whole numbers for x and y. A <text> written
    // otherwise stays in the SVG and is left to rsvg-convert.
    static const std::regex text(
        R"re(<text class="([\w-]+)" x="(-?\d+)" y="(-?\d+)"(?: text-anchor="(middle|end)")?>([^<]*)</text>)re");
    return ReplaceEach(svg, text, [&](const std::smatch& m) {
        const Style* style = type.Find(m[1]);
        if (!style || !style->size) throw SourceError(file, 1, "colours.css has no text class \"" + m[1].str() + "\"");
        const int align = !m[4].matched ? 0 : m[4] == "middle" ? 1 : 2;
        // The path keeps the class, so the style sheet's rules for that class still reach it.
        return "<path class=\"" + m[1].str() + "\" d=\"" +
               type.Path(*style, Replace(m[5], "&amp;", "&"), std::stoi(m[2]), std::stoi(m[3]), align) + "\"/>";
    });
}

// 64-bit FNV-1a. The result names files that outlive the run, so it must be the same each time,
// which std::hash doesn't promise.
uint64_t Hash(const std::string& text) {
    uint64_t hash = 0xCBF29CE484222325;
    for (const uint8_t c : text) hash = (hash ^ c) * 0x100000001B3;
    return hash;
}

// A cached picture is its width and height as two int32_t, then the raw pixels. `image` changes
// only once everything is read, so a missing or short file counts as not cached and the picture is
// drawn again.
bool LoadCached(const fs::path& file, Image& image) {
    std::ifstream in(file, std::ios::binary);
    int32_t size[2];
    if (!in.read(reinterpret_cast<char*>(size), sizeof size)) return false;
    Image read(size[0], size[1]);
    if (!in.read(reinterpret_cast<char*>(read.pixels.data()), std::streamsize(read.pixels.size() * 4))) return false;
    image = std::move(read);
    return true;
}

// Writes under a temporary name and renames at the end, so a broken run leaves no half picture
// under the final name. Drawings with equal content share one cache file, perhaps in two threads;
// the id keeps their temporary files apart. A failed write isn't an error here, it just means
// drawing the picture again next time.
void SaveCached(const fs::path& file, uint32_t id, const Image& image) {
    const fs::path part = file.string() + "." + std::to_string(id);
    std::ofstream out(part, std::ios::binary);
    const int32_t size[2] = {image.width, image.height};
    out.write(reinterpret_cast<const char*>(size), sizeof size);
    out.write(reinterpret_cast<const char*>(image.pixels.data()), std::streamsize(image.pixels.size() * 4));
    // Closing first brings out errors of the last buffered bytes, so the test below sees them.
    out.close();
    if (out) fs::rename(part, file);
}

// Draws many pictures in one call: they stand in columns on one sheet, which is cut up afterwards.
void DrawSheet(std::vector<Drawing*> drawings, const std::string& head, const fs::path& sheet) {
    constexpr int kColumn = 8000;
    // Widest first: a column is as wide as its first drawing, and neighbours of similar width
    // waste little of the sheet.
    std::sort(drawings.begin(), drawings.end(), [](auto a, auto b) { return a->width > b->width; });
    int x = 0, y = 0, column = 0, height = 0;
    std::string svg;
    for (Drawing* d : drawings) {
        // Heights of 5000, 2000 and 2500 put the third drawing into a new column, as 9500 is past
        // the limit. With `y` at 0 there is no break, so a drawing taller than the limit still
        // gets a place at the top of a column.
        if (y && y + d->height > kColumn) x += column, y = column = 0;
        d->x = x, d->y = y;
        y += d->height;
        column = std::max(column, d->width), height = std::max(height, y);
        // An inner <svg> moves the drawing to its place and clips it at its own size, so nothing
        // spills onto a neighbour.
        svg += "<svg x=\"" + std::to_string(d->x) + "\" y=\"" + std::to_string(d->y) + "\" width=\"" +
               std::to_string(d->width) + "\" height=\"" + std::to_string(d->height) + "\"><g fill-rule=\"evenodd\">" +
               d->body + "</g></svg>\n";
    }
    const fs::path source = sheet.string() + ".svg", result = sheet.string() + ".png";
    // The stream is a temporary and closes at the end of this statement, so the file is complete
    // before rsvg-convert opens it.
    std::ofstream(source)
        << "<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\" width=\""
        << x + column << "\" height=\"" << height << "\">" << head << svg << "</svg>\n";
    const std::string command = "rsvg-convert --unlimited -o " + QuoteForShell(result) + " " + QuoteForShell(source);
    // After a failure the .svg stays where it is, and the error names it.
    if (std::system(command.c_str())) throw SourceError(source.string(), 1, "rsvg-convert can't draw this sheet");
    const Image image = Image::ReadPng(result);
    for (Drawing* d : drawings) {
        d->picture->image = image.Part(d->x, d->y, d->width, d->height);
        SaveCached(d->cached, d->picture->id, d->picture->image);
    }
    fs::remove(source), fs::remove(result);
}

// What the lines of the list share. `folder` and `type` are references and must outlive the
// reader.
struct ListReader {
    const fs::path& folder;
    Type& type;
    std::string css, icons;
    std::map<std::string, std::string> files;
    std::set<std::string> iconNames;

    // Reads a file at its first use and keeps the text, as many pictures may share one drawing.
    // The reference stays good when more files come in, because a std::map doesn't move its
    // elements.
    const std::string& File(const std::string& name) {
        std::string& text = files[name];
        if (text.empty()) text = ReadFile(folder / name);
        return text;
    }

    // Reads one line and fills in everything of the picture but its pixels. The properties come
    // first and may stand in any order; sizes and edges are checked afterwards, when the size of
    // the drawing and the number of frames are known.
    Drawing Read(Line& line, Picture& picture) {
        picture.id = uint32_t(line.Number("a picture id"));
        picture.name = line.Name("a name");
        const std::string source = line.Name("an SVG file");
        if (!fs::exists(folder / source)) line.Fail("there is no drawing " + source);
        std::string svg = File(source);
        bool sweep = false;
        std::vector<std::string> parts;
        while (!line.AtEnd()) {
            const std::string key = line.Name("a property");
            if (key == "frames" || key == "sweep") {
                picture.frames = int(line.Number("the number of frames"));
                // With `frames` the drawing already holds all its frames. With `sweep` it is a
                // pattern for a single frame, which is repeated below with other values.
                sweep = key == "sweep";
                if (picture.frames < 1 || picture.frames > 256) line.Fail("a picture has 1 to 256 frames");
            } else if (key == "icon") {
                const std::string icon = line.Name("an icon");
                if (!iconNames.count(icon)) line.Fail("there is no icon \"" + icon + "\"");
                // Fills in one icon for the whole picture. `icons` leaves {icon} in place until
                // the strip is built, where each frame gets its own.
                svg = Replace(svg, "{icon}", icon);
            } else if (key == "icons") {
                while (!line.AtEnd()) parts.push_back(line.Name("an icon"));
            } else if (key == "beside") {
                picture.sideBySide = true;
            } else if (key == "wide" || key == "tall" || key == "both") {
                // `both` is neither of the two other words and so sets both flags. All four edges
                // must be given, even when the picture stretches one way only.
                picture.wide = key != "tall", picture.tall = key != "wide";
                const auto edges = line.Numbers("edges: left,top,right,bottom", 4);
                picture.left = int(edges[0]), picture.top = int(edges[1]), picture.right = int(edges[2]),
                picture.bottom = int(edges[3]);
            } else {
                line.Fail("a picture has no property \"" + key + "\"");
            }
        }

        // The <svg> tag must state its width before its height, both as whole numbers without a
        // unit: "32px" doesn't match.
        static const std::regex size(R"re(<svg[^>]*\swidth="(\d+)"[^>]*\sheight="(\d+)")re"),
            own(R"re(\bid="([\w-]+)")re");
        std::smatch found;
        if (!std::regex_search(svg, found, size)) line.Fail(source + " doesn't state its width and height");
        Drawing drawing{&picture, "", std::stoi(found[1]), std::stoi(found[2]), {}};
        // Texts are set before the frames are repeated, so a strip needs this work just once.
        std::string body = SetTexts(Inside(svg, (folder / source).string()), type, (folder / source).string());
        if (!parts.empty()) {  // a strip of icons, one a frame
            picture.frames = int(parts.size());
            std::string strip;
            for (size_t i = 0; i < parts.size(); ++i) {
                if (!iconNames.count(parts[i])) line.Fail("there is no icon \"" + parts[i] + "\"");
                // Each frame stands one height below the last: with a height of 24 the third
                // begins at y=48. The inner <svg> also keeps a frame from drawing into the next.
                strip += "<svg y=\"" + std::to_string(drawing.height * int(i)) + "\" width=\"" +
                         std::to_string(drawing.width) + "\" height=\"" + std::to_string(drawing.height) + "\">" +
                         Replace(body, "{icon}", parts[i]) + "</svg>";
            }
            body = strip;
            // From here on the height is that of the whole strip.
            drawing.height *= picture.frames;
        } else if (sweep) {
            std::string strip;
            for (int i = 0; i < picture.frames; ++i) {
                // Five frames get the parts 0, 0.25, 0.5, 0.75 and 1. The max keeps a sweep of a
                // single frame from dividing by zero; it gets part 0.
                strip += "<svg y=\"" + std::to_string(drawing.height * i) + "\" width=\"" +
                         std::to_string(drawing.width) + "\" height=\"" + std::to_string(drawing.height) + "\">" +
                         Frame(body, i / double(std::max(1, picture.frames - 1))) + "</svg>";
            }
            body = strip;
            drawing.height *= picture.frames;
        }
        // FrameWidth and FrameHeight divide whole numbers, so a remainder would shift the frames.
        if ((picture.sideBySide ? drawing.width : drawing.height) % picture.frames)
            line.Fail(source + " can't be divided into " + std::to_string(picture.frames) + " frames");
        // At least one pixel has to remain between the edges: 8 and 8 need a width of 17.
        if (picture.wide && picture.left + picture.right >= drawing.width)
            line.Fail("the edges leave nothing to stretch");
        if (picture.tall && picture.top + picture.bottom >= drawing.height / picture.frames)
            line.Fail("the edges leave nothing to stretch");

        // Names inside the drawing must not meet those of others on the same sheet.
        for (std::sregex_iterator at(body.begin(), body.end(), own), end; at != end; ++at) {
            // In picture 12 the name `glow` becomes `p12-glow`, both where it is defined and where
            // href or url refers to it. Shared icons are defined outside the body and keep their
            // names. In a strip the same id turns up once a frame; the first round renames them
            // all and the later ones find nothing.
            const std::string name = (*at)[1], prefix = "p" + std::to_string(picture.id) + "-";
            // The changes go into a copy, because the iterator still points into `body`.
            if (drawing.body.empty()) drawing.body = body;
            drawing.body = Replace(drawing.body, "id=\"" + name + "\"", "id=\"" + prefix + name + "\"");
            drawing.body = Replace(drawing.body, "href=\"#" + name + "\"", "href=\"#" + prefix + name + "\"");
            drawing.body = Replace(drawing.body, "url(#" + name + ")", "url(#" + prefix + name + ")");
        }
        if (drawing.body.empty()) drawing.body = body;
        return drawing;
    }
};

}  // namespace

std::vector<Picture> ReadPictures(const fs::path& folder, Type& type, const fs::path& cache) {
    ListReader reader{folder, type, "", "", {}, {}};
    // Both style sheets are part of each cache key below, so a change of colour redraws all the
    // pictures.
    reader.css = ReadFile(folder / "colours.css") + ReadFile(folder / "tint.css");
    for (const auto& entry : fs::directory_iterator(folder)) {  // icons*.svg hold icons that others refer to by name
        const std::string name = entry.path().filename().string();
        if (!name.starts_with("icons") || entry.path().extension() != ".svg") continue;
        static const std::regex id(R"re(<g id="([\w-]+)")re");
        const std::string& text = reader.File(name);
        const size_t from = text.find("<defs>"), to = text.find("</defs>");
        // A missing <defs> makes `from` npos, which is greater than `to` and so is caught as well.
        if (to == std::string::npos || from > to)
            throw SourceError(entry.path().string(), 1, "this file defines no icons");
        const std::string inside = text.substr(from + 6, to - from - 6);
        for (std::sregex_iterator at(inside.begin(), inside.end(), id), end; at != end; ++at) {
            // The icons of all these files end up in one <defs>, so a name must be unique across
            // the files, not just within one.
            if (!reader.iconNames.insert((*at)[1]).second)
                throw SourceError(entry.path().string(), 1, "there are two icons \"" + (*at)[1].str() + "\"");
        }
        reader.icons += inside;
    }

    std::vector<Line> lines = ReadLines(folder / "pictures.txt");
    // Has its full size from the start: each Drawing points to an element, and growing would move
    // them.
    std::vector<Picture> pictures(lines.size());
    std::vector<Drawing> drawings;
    std::map<uint32_t, std::string> ids;
    std::set<std::string> names;
    for (size_t i = 0; i < lines.size(); ++i) {
        drawings.push_back(reader.Read(lines[i], pictures[i]));
        const auto [other, added] = ids.emplace(pictures[i].id, pictures[i].name);
        if (!added) lines[i].Fail("picture " + std::to_string(pictures[i].id) + " exists already: " + other->second);
        if (!names.insert(pictures[i].name).second) lines[i].Fail("another picture is called " + pictures[i].name);
    }

    const std::string head = "<style>" + reader.css + "</style><defs>" + reader.icons + "</defs>";
    fs::create_directories(cache);
    std::vector<Drawing*> missing;
    std::set<fs::path> used;
    static const std::regex reference(R"re(href="#([\w-]+)")re");
    for (Drawing& d : drawings) {
        // An icon that changes redraws only the pictures that show it.
        std::string content = reader.css + d.body + std::to_string(d.width) + "x" + std::to_string(d.height);
        // The body refers to an icon only by name. Without the icon's own text in the key, a
        // changed icon would still find the old picture in the cache. References to names that
        // aren't icons add nothing.
        for (std::sregex_iterator at(d.body.begin(), d.body.end(), reference), end; at != end; ++at) {
            const size_t from = reader.icons.find("<g id=\"" + (*at)[1].str() + "\"");
            if (from != std::string::npos) content += reader.icons.substr(from, reader.icons.find("</g>", from) - from);
        }
        char name[32];
        snprintf(name, sizeof name, "%016llx", static_cast<unsigned long long>(Hash(content)));
        d.cached = cache / name;
        used.insert(d.cached);
        if (!LoadCached(d.cached, d.picture->image)) missing.push_back(&d);
    }
    if (!missing.empty()) {
        // 10 missing pictures make one sheet, 40 make two, and 64 or more make four.
        const size_t sheets = std::clamp<size_t>(missing.size() / 16, 1, 4);
        std::vector<std::vector<Drawing*>> shares(sheets);
        // Dealt out in turn, so the shares differ by one picture at most.
        for (size_t i = 0; i < missing.size(); ++i) shares[i % sheets].push_back(missing[i]);
        std::vector<std::exception_ptr> errors(sheets);
        std::vector<std::thread> threads;
        for (size_t i = 0; i < sheets; ++i) {
            // An exception that leaves a thread ends the whole program, so each thread stores its
            // own in its own slot. No lock is needed: a drawing is in one share only, and each
            // sheet has its own file names.
            threads.emplace_back([&, i] {
                try {
                    DrawSheet(shares[i], head, cache / ("sheet" + std::to_string(i)));
                } catch (...) {
                    errors[i] = std::current_exception();
                }
            });
        }
        // All threads must be joined before anything is thrown, as destroying one that is still
        // joinable ends the program too.
        for (std::thread& t : threads) t.join();
        for (const std::exception_ptr& e : errors)
            if (e) std::rethrow_exception(e);
    }
    // Reached only when everything is drawn. It removes whatever the current list doesn't use,
    // including temporary files left behind, so the folder must hold nothing but this cache.
    for (const auto& entry : fs::directory_iterator(cache))
        if (!used.count(entry.path())) fs::remove(entry.path());
    return pictures;
}
