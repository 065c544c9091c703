/*
 * Makes a uniquely named folder under the system's temporary directory and deletes it with its
 * contents when the object goes. Write and Read take names relative to it with forward slashes,
 * while Path gives the same place in the program's own notation.
 */
#pragma once
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "platform/Files.h"

// A folder of the test's own, gone after it.
class TestFolder {
public:
    TestFolder() : native((std::filesystem::temp_directory_path() / "folder.XXXXXX").string()) {
        // mkdtemp replaces the six X in place, so native holds the real name only after this call.
        if (!mkdtemp(native.data())) std::abort();
    }
    ~TestFolder() { std::filesystem::remove_all(native); }

    // As the program names it, ending in a backslash.
    std::string Path(const std::string& name = "") const { return platform::FromNative(native + '/') + name; }

    void Write(const std::string& name, const std::string& text = "") const {
        std::filesystem::create_directories(std::filesystem::path(native + '/' + name).parent_path());
        std::ofstream(native + '/' + name, std::ios::binary) << text;
    }
    std::string Read(const std::string& name) const {
        std::stringstream text;
        text << std::ifstream(native + '/' + name, std::ios::binary).rdbuf();
        return text.str();
    }

    std::string native;
};
