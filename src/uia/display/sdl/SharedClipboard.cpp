/*
 * Stores each format's block as a file that other processes of the same user can read, or in mOwn
 * when there is no folder. The constructor decides between the two once, and an empty mFolder
 * tells every other method to use the map.
 */
#include "uia/display/sdl/SharedClipboard.h"

#include <unistd.h>
#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

namespace platform {

namespace fs = std::filesystem;

SharedClipboard::SharedClipboard() {
    const char* const runtime = std::getenv("XDG_RUNTIME_DIR");
    if (!runtime || !*runtime) return;
    std::error_code error;
    const fs::path folder = fs::path(runtime) / "kalvoro" / "clipboard";
    // A folder that exists already is no error, though the call then returns false; hence the test
    // of error.
    fs::create_directories(folder, error);
    if (!error) mFolder = folder;
}

std::string SharedClipboard::GetPath(const std::string& format) const {
    std::string name;
    // No separator or dot survives, so a format can't lead out of the folder or match the name of
    // a file written aside: "a/b" becomes "a_b".
    for (const char c : format) name += std::isalnum(uint8_t(c)) ? c : '_';
    return mFolder + "/" + name;
}

bool SharedClipboard::Set(const std::string& format, const std::string& data) {
    if (mFolder.empty()) {
        mOwn[format] = data;
        return true;
    }
    // Written aside first: another copy may be reading.
    const std::string path = GetPath(format);
    const std::string aside = path + "." + std::to_string(getpid());
    std::ofstream file(aside, std::ios::binary | std::ios::trunc);
    file.write(data.data(), std::streamsize(data.size()));
    // Closing writes out what is still buffered, so a full disk may show only now; the stream is
    // tested after it.
    file.close();
    std::error_code error;
    if (file) fs::rename(aside, path, error);
    if (file && !error) return true;
    fs::remove(aside, error);
    return false;
}

// Leaves data as it was when the format is missing. An empty block counts as found.
bool SharedClipboard::Get(const std::string& format, std::string& data) const {
    if (mFolder.empty()) {
        const auto found = mOwn.find(format);
        if (found == mOwn.end()) return false;
        data = found->second;
        return true;
    }
    std::ifstream file(GetPath(format), std::ios::binary);
    if (!file) return false;
    data.assign(std::istreambuf_iterator<char>(file), {});
    return true;
}

bool SharedClipboard::Has(const std::string& format) const {
    std::error_code error;
    return mFolder.empty() ? mOwn.contains(format) : fs::exists(GetPath(format), error);
}

void SharedClipboard::Clear() {
    mOwn.clear();
    std::error_code error;
    if (mFolder.empty()) return;
    for (const fs::directory_entry& entry : fs::directory_iterator(mFolder, error)) fs::remove(entry.path(), error);
}

}  // namespace platform
