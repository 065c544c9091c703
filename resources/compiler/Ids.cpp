/*
 * Turns the resource lists into C++ headers with one enum for each kind of id. WriteIdHeaders lets
 * an IdList collect each kind, and the list checks the names, turns them into constants and gives
 * the text that WriteHeader saves. Pictures, fonts and texts take number and name from the start
 * of a line, forms from their file names, and cursors and icons from the list that assigns them
 * pictures.
 */
#include "Ids.h"

#include <cctype>
#include <fstream>
#include <map>

#include "Source.h"

namespace fs = std::filesystem;

namespace {

class IdList {
public:
    IdList(std::string name, std::string type) : mName(std::move(name)), mType(std::move(type)) {}

    // Drops the dashes and raises the character after each, so `ab-2-cd` gives kAb2Cd. Uniqueness
    // is checked on the finished constant: `ab-c` and `ab--c` both give kAbC, and the second one
    // fails.
    void Add(const std::string& name, int64_t id, const Line& line) {
        std::string constant = "k";
        bool startsWord = true;
        for (const unsigned char c : name) {
            if (c != '-' && !std::isalnum(c)) line.Fail("a name has letters, digits and dashes only");
            if (c != '-') constant += char(startsWord ? std::toupper(c) : c);
            startsWord = c == '-';
        }
        if (!mIds.emplace(constant, id).second) line.Fail(mName + "::" + constant + " exists already");
    }

    // From lines that begin with a number and a name.
    IdList& AddLines(const fs::path& file) {
        for (Line& line : ReadLines(file)) {
            const int64_t id = line.Number("a number");
            Add(line.Name("a name"), id, line);
        }
        return *this;
    }

    // The map sorts by constant, so the text doesn't depend on the order of lines or directory
    // entries. WriteHeader's comparison relies on that.
    std::string GetText() const {
        std::string text = "\nnamespace " + mName + " {\nenum Id : " + mType + " {\n";
        for (const auto& [constant, id] : mIds) text += "    " + constant + " = " + std::to_string(id) + ",\n";
        return text + "};\n}\n";
    }

private:
    std::string mName, mType;
    std::map<std::string, int64_t> mIds;
};

void WriteHeader(const fs::path& file, const std::string& lists) {
    const std::string text = "// Made by the resource compiler.\n#pragma once\n#include <cstdint>\n" + lists;
    // Writing the same text again would renew the file's time, and build tools that go by it would
    // compile everything that includes the header.
    if (fs::exists(file) && ReadFile(file) == text) return;
    std::ofstream out(file, std::ios::binary);
    if (!(out << text).flush()) throw SourceError(file.string(), 1, "can't write this file");
}

std::string ListForms(const fs::path& folder) {
    IdList forms("FormId", "int32_t");
    for (const auto& entry : fs::directory_iterator(folder)) {
        if (entry.path().extension() != ".form") continue;
        // A line without words, there only to give errors a place.
        const Line start(entry.path().string(), 1, {});
        const std::string stem = entry.path().stem().string();
        // For `12-main-window.form` this is 2: the name is `main-window`, and stol stops at the
        // dash with 12. 0 means there is no number, npos that nothing follows it.
        const size_t dash = stem.find_first_not_of("0123456789");
        if (dash == 0 || dash == std::string::npos || stem[dash] != '-') start.Fail("expected NUMBER-NAME.form");
        forms.Add(stem.substr(dash + 1), std::stol(stem), start);
    }
    return forms.GetText();
}

// They are named after their pictures: "cursor-drag" is CursorId::kDrag.
std::string ListCursorsAndIcons(const fs::path& file) {
    IdList cursors("CursorId", "int32_t"), icons("IconId", "int32_t");
    for (Line& line : ReadLines(file)) {
        const std::string kind = line.Name("cursor or icon");
        const int64_t id = line.Number("its number");
        std::string name = line.Name("a picture");
        // Only the line's own kind is cut off: an icon that uses `cursor-drag` becomes
        // IconId::kCursorDrag.
        if (name.starts_with(kind + "-")) name.erase(0, kind.size() + 1);
        (kind == "cursor" ? cursors : icons).Add(name, id, line);
    }
    return cursors.GetText() + icons.GetText();
}

}  // namespace

void WriteIdHeaders(const fs::path& source, const fs::path& folder) {
    fs::create_directories(folder);
    WriteHeader(folder / "PictureIds.h",
                IdList("PictureId", "uint32_t").AddLines(source / "pictures/pictures.txt").GetText());
    WriteHeader(folder / "FontIds.h", IdList("FontId", "uint32_t").AddLines(source / "fonts/fonts.txt").GetText());
    WriteHeader(folder / "MessageIds.h", IdList("MessageId", "int32_t").AddLines(source / "texts/texts.txt").GetText());
    WriteHeader(folder / "FormIds.h", ListForms(source / "forms"));
    WriteHeader(folder / "IconIds.h", ListCursorsAndIcons(source / "pictures/cursors.txt"));
}
