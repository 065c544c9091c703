/*
 * Keeps settings in memory and in a text file that several programs may change. A change runs
 * through Update: it takes mLock, then a lock on the folder, lets Refresh read the file again if
 * it has changed, applies the change to mSections and has Store write the whole file anew. Read
 * takes mLock and refreshes too, but without the folder lock. The functions that write names and
 * values and those that read them are pairs: what one writes, the other must read back as the same
 * kind and bytes.
 */
#include "platform/SettingsFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "platform/System.h"
#include "platform/Text.h"

namespace platform {
namespace {

using Value = SettingsFile::Value;

template <class T>
std::string ToBytes(T number) {
    return std::string(reinterpret_cast<const char*>(&number), sizeof number);
}

// UTF-8 in quotes; what would not survive is written as \xNN.
std::string Quote(const std::string& text) {
    // Bytes that would change on the way to UTF-8 and back are written one by one instead. A lone
    // 0x81, for instance, would come back as a four-byte escape, so it is stored as \x81.
    const bool survives = FromUtf8(ToUtf8(text)) == text;
    std::string quoted = "\"";
    for (const char letter : survives ? ToUtf8(text) : text) {
        const uint8_t c = static_cast<uint8_t>(letter);
        if (c < 0x20 || c == 0x7F || (c >= 0x80 && !survives)) {
            char code[8];
            std::snprintf(code, sizeof code, "\\x%02X", c);
            quoted += code;
        } else {
            if (c == '"' || c == '\\') quoted += '\\';
            quoted += letter;
        }
    }
    return quoted + '"';
}

// Reads a quoted text and moves behind it; false when it isn't one.
bool Unquote(std::string_view& line, std::string& text) {
    if (line.empty() || line[0] != '"') return false;
    std::string plain;
    text.clear();
    // Only the characters between \xNN codes go through FromUtf8. The coded bytes are added as
    // they are, since FromUtf8 would turn a byte such as 0x81 into an escape.
    const auto take = [&] {
        text += FromUtf8(plain);
        plain.clear();
    };
    for (size_t i = 1; i < line.size(); ++i) {
        unsigned code = 0;
        if (line[i] == '"') {
            take();
            line.remove_prefix(i + 1);
            return true;
        }
        const bool isEscaped = line[i] == '\\';
        if (isEscaped && ++i == line.size()) return false;
        if (isEscaped && line[i] == 'x' && i + 2 < line.size()) {
            std::from_chars(&line[i + 1], &line[i + 1] + 2, code, 16);
            take();
            text += static_cast<char>(code);
            i += 2;
        } else {
            plain += line[i];
        }
    }
    return false;
}

// A name without quotes must not hold what has a meaning in the file, such as =, ], # or a quote.
// Blanks at its ends would be lost in Trim.
bool IsPlainName(const std::string& name) {
    return !name.empty() &&
           name.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789 _-.\\") ==
               std::string::npos &&
           name.front() != ' ' && name.back() != ' ';
}

std::string WriteName(const std::string& name) { return IsPlainName(name) ? name : Quote(name); }

std::string WriteValue(const Value& value) {
    if (value.kind == Value::kText) return Quote(value.bytes.substr(0, value.bytes.size() - 1));
    char text[64];
    if (value.kind == Value::kInteger) {
        int32_t number;
        std::memcpy(&number, value.bytes.data(), sizeof number);
        return std::to_string(number);
    }
    float number;
    uint32_t bits;
    std::memcpy(&number, value.bytes.data(), sizeof number);
    std::memcpy(&bits, value.bytes.data(), sizeof bits);
    // Infinity and NaN keep their exact bits this way; positive infinity is written as bits
    // 7F800000.
    if (!std::isfinite(number)) {
        std::snprintf(text, sizeof text, "bits %08X", bits);
        return text;
    }
    const std::string digits(text, std::to_chars(text, text + sizeof text, number).ptr);
    // Without a point or an exponent ReadValue would take the number for an integer: 3 becomes
    // 3.0, while 1e+20 stays as it is.
    return digits.find_first_of(".e") == std::string::npos ? digits + ".0" : digits;
}

std::optional<Value> ReadValue(std::string_view text) {
    std::string characters;
    if (Unquote(text, characters)) return Value{Value::kText, characters + '\0'};
    const char* end = text.data() + text.size();
    int32_t integer = 0;
    float number = 0;
    uint32_t bits = 0;
    if (text.starts_with("bits ") && std::from_chars(text.data() + 5, end, bits, 16).ptr == end) {
        return Value{Value::kFloat, ToBytes(bits)};
    }
    // Integers are tried before floats, and either must use up the whole text: 12 is an integer,
    // 1.5 stops at the point and is read as a float below, and so is 3000000000, which is too big
    // for 32 bits.
    if (const auto read = std::from_chars(text.data(), end, integer); read.ec == std::errc() && read.ptr == end) {
        return Value{Value::kInteger, ToBytes(integer)};
    }
    if (const auto read = std::from_chars(text.data(), end, number); read.ec == std::errc() && read.ptr == end) {
        return Value{Value::kFloat, ToBytes(number)};
    }
    return {};
}

std::string_view Trim(std::string_view text) {
    const size_t first = text.find_first_not_of(" \t\r");
    return first == std::string_view::npos ? "" : text.substr(first, text.find_last_not_of(" \t\r") + 1 - first);
}

// Leaves the text at the end character, or empty when there is none. A name in quotes may hold
// that character itself.
std::string ReadName(std::string_view& text, char end) {
    std::string name;
    if (Unquote(text, name)) {
        text.remove_prefix(std::min(text.find(end), text.size()));
        return name;
    }
    const size_t length = std::min(text.find(end), text.size());
    name = Trim(text.substr(0, length));
    text.remove_prefix(length);
    return name;
}

// Settings of several running programs go into one file; each change has it to itself.
class FolderLock {
public:
    explicit FolderLock(const std::string& path) {
        const std::string folder = path.substr(0, path.rfind('\\') + 1);
        if (!MakeFolder(folder)) return;
        // The folder is locked, not the file, because Store puts a new file in the place of the
        // old one. Where the folder can't be opened, the change goes on without the lock.
        mHandle = open(ToNative(folder).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        if (mHandle >= 0) flock(mHandle, LOCK_EX);
    }
    ~FolderLock() {
        if (mHandle >= 0) close(mHandle);
    }

private:
    int mHandle = -1;
};

}  // namespace

// False when there is a file that can't be read: it must not be written over.
bool SettingsFile::Refresh() {
    const FileInfo info = GetFileInfo(mPath);
    if (info == mInfo) return true;
    // Everything is read into a local map first, so a failed read leaves mSections as it was. A
    // file that is gone counts as an empty one.
    Sections sections;
    std::string text;
    if (info.exists) {
        FILE* file = OpenFile(mPath, "rb");
        if (!file) return false;
        char buffer[16384];
        while (const size_t count = std::fread(buffer, 1, sizeof buffer, file)) text.append(buffer, count);
        const bool failed = std::ferror(file) != 0;
        std::fclose(file);
        if (failed) return false;
    }
    std::string section;
    for (std::string_view rest = text; !rest.empty();) {
        const size_t length = std::min(rest.find('\n'), rest.size());
        std::string_view line = Trim(rest.substr(0, length));
        rest.remove_prefix(std::min(length + 1, rest.size()));
        if (line.empty() || line[0] == '#') continue;
        if (line[0] == '[') {
            line.remove_prefix(1);
            section = ReadName(line, ']');
            continue;
        }
        const std::string name = ReadName(line, '=');
        if (line.empty()) continue;
        // A line whose value can't be read is left out. Of two with the same name in a section the
        // last counts.
        if (const auto value = ReadValue(Trim(line.substr(1)))) sections[section][name] = *value;
    }
    mSections = std::move(sections);
    mInfo = info;
    mUnstored = false;
    return true;
}

bool SettingsFile::Store() {
    const std::string next = mPath + ".new";
    FILE* file = OpenFile(next, "wb");
    if (!file) return false;
    std::string text;
    for (const auto& [section, values] : mSections) {
        if (values.empty()) continue;
        text += (text.empty() ? "[" : "\n[") + WriteName(section) + "]\n";
        for (const auto& [name, value] : values) text += WriteName(name) + " = " + WriteValue(value) + '\n';
    }
    const bool written = std::fwrite(text.data(), 1, text.size(), file) == text.size() && SyncFile(file);
    // fclose comes first in the condition, so the file is closed whether or not the writing
    // worked. The old file isn't touched until the new one is complete.
    if (std::fclose(file) != 0 || !written || !ReplaceFile(next, mPath, false)) {
        RemoveFile(next);
        return false;
    }
    // Without this the next Refresh would read back the file just written.
    mInfo = GetFileInfo(mPath);
    mUnsynced = true;
    return true;
}

template <class Change>
bool SettingsFile::Update(Change change) {
    const std::lock_guard guard(mLock);
    const FolderLock lock(mPath);
    if (!Refresh()) return false;
    // Taken after Refresh, so that only this change counts and not what another program wrote.
    const Sections before = mSections;
    if (!change()) return false;
    // A change that can't be stored stays in mSections, and mUnstored makes the next Update whose
    // change succeeds try again, even if it alters nothing. When nothing differs and nothing is
    // left over, the file isn't written.
    mUnstored = (mUnstored || mSections != before) && !Store();
    return !mUnstored;
}

std::optional<Value> SettingsFile::Read(const std::string& section, const std::string& name) {
    const std::lock_guard guard(mLock);
    // When the file can't be read, the values read last still answer.
    Refresh();
    const auto values = mSections.find(section);
    if (values == mSections.end()) return {};
    const auto value = values->second.find(name);
    return value == values->second.end() ? std::nullopt : std::optional(value->second);
}

bool SettingsFile::Write(const std::string& section, const Values& values) {
    return Update([&] {
        for (const auto& [name, value] : values) mSections[section][name] = value;
        return true;
    });
}

bool SettingsFile::Delete(const std::string& section, const std::string& name) {
    return Update([&] {
        const auto values = mSections.find(section);
        return values != mSections.end() && values->second.erase(name) > 0;
    });
}

bool SettingsFile::DeleteTree(const std::string& section) {
    return Update([&] {
        return std::erase_if(mSections, [&](const auto& entry) {
                   // The backslash spares sections that only begin alike: deleting A takes A\B
                   // with it, but not AB.
                   return entry.first == section || entry.first.starts_with(section + '\\');
               }) > 0;
    });
}

bool SettingsFile::Flush() {
    const std::lock_guard guard(mLock);
    if (!mUnsynced) return true;
    FILE* file = OpenFile(mPath, "rb");
    if (!file) return false;
    mUnsynced = !SyncFile(file);
    std::fclose(file);
    return !mUnsynced;
}

std::string UserSettingsPath() {
    const char* config = std::getenv("XDG_CONFIG_HOME");
    const std::string folder = config && *config == '/' ? config : GetHomeFolder() + "/.config";
    return FromNative(folder + "/zorvane-audio/settings.conf");
}

std::string MachineSettingsPath() {
    const char* config = std::getenv("XDG_CONFIG_DIRS");
    const std::string folders = config && *config == '/' ? config : "/etc/xdg";
    // Only the first folder of the list counts: /etc/a:/etc/b gives /etc/a.
    return FromNative(folders.substr(0, folders.find(':')) + "/zorvane-audio/settings.conf");
}

}  // namespace platform
