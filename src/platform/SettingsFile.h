#pragma once
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "platform/Files.h"

namespace platform {

// Settings as a readable text file: sections in brackets, one value a line. Every change is written at once, and what
// another running program changed is taken over, value by value. What can't be written holds as long as the program
// runs. Any thread may use it.
class SettingsFile {
public:
    struct Value {
        enum Kind { kInteger, kFloat, kText } kind;
        std::string bytes;  // the four bytes of a number, or the characters and a closing zero
        bool operator==(const Value&) const = default;
    };

    explicit SettingsFile(std::string path) : mPath(std::move(path)) {}

    std::optional<Value> Read(const std::string& section, const std::string& name);
    using Values = std::map<std::string, Value>;
    bool Write(const std::string& section, const Values& values);
    bool Write(const std::string& section, const std::string& name, const Value& value) {
        return Write(section, Values{{name, value}});
    }
    bool Delete(const std::string& section, const std::string& name);
    bool DeleteTree(const std::string& section);  // with all sections below it ("section\...")
    bool Flush();                                 // on the disk

private:
    using Sections = std::map<std::string, Values>;
    template <class Change>
    bool Update(Change change);
    bool Refresh();
    bool Store();

    std::mutex mLock;
    std::string mPath;
    Sections mSections;
    FileInfo mInfo;  // of the file as it was last read
    bool mUnsynced = false;
    bool mUnstored = false;  // since the file couldn't be written
};

std::string UserSettingsPath();
std::string MachineSettingsPath();  // what an administrator sets for everybody

}  // namespace platform
