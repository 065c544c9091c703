/*
 * Answers questions about the machine and its user from environment variables, system calls and
 * the processor itself, and offers a few services for the process. GetSystemRecord and
 * GetSpecialFolder pass on what the helpers above them find, and the search for the documents
 * folder builds on GetHomeFolder. The switch for debug text is the only state kept here.
 */
#include "platform/System.h"

#include <cpuid.h>
#include <pwd.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <thread>

namespace platform {
namespace {

std::atomic<bool> sShowsDebugText = false;

int32_t GetUserLanguage() {
    const char* locale = nullptr;
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        if (!locale || !*locale) locale = std::getenv(name);
    }
    if (!locale) return 9;
    struct {
        const char* name;
        int32_t language;
    } const languages[] = {{"de", 7}, {"en", 9}, {"C", 9}, {"POSIX", 9}, {"es", 10}, {"fr", 12}, {"ja", 17}};
    // Cuts off region and encoding: de_AT.UTF-8 leaves de and gives 7, C.UTF-8 leaves C and gives
    // 9. The length is compared too, so a longer name that begins alike doesn't match.
    const size_t length = std::strcspn(locale, "_.@");
    for (const auto& known : languages) {
        if (length == std::strlen(known.name) && std::strncmp(locale, known.name, length) == 0) return known.language;
    }
    return 0;
}

// The desktop keeps the user's folders in a file of lines like XDG_DOCUMENTS_DIR="$HOME/Documents".
std::string FindDocumentsFolder() {
    const std::string home = GetHomeFolder();
    const char* config = std::getenv("XDG_CONFIG_HOME");
    std::ifstream list((config && *config ? std::string(config) : home + "/.config") + "/user-dirs.dirs");
    const std::string key = "XDG_DOCUMENTS_DIR=\"";
    for (std::string line; std::getline(list, line);) {
        if (line.rfind(key, 0) != 0) continue;
        std::string folder = line.substr(key.size(), line.rfind('"') - key.size());
        if (folder.rfind("$HOME", 0) == 0) folder.replace(0, 5, home);
        std::error_code error;
        // A folder that doesn't exist is passed over. After the list, Documents in the home folder
        // is tried, and at last the home folder itself is taken.
        if (std::filesystem::is_directory(folder, error)) return folder;
    }
    std::error_code error;
    return std::filesystem::is_directory(home + "/Documents", error) ? home + "/Documents" : home;
}

}  // namespace

int64_t GetMemorySize() { return int64_t{sysconf(_SC_PHYS_PAGES)} * sysconf(_SC_PAGESIZE); }

SystemRecord GetSystemRecord() {
    SystemRecord record;
    unsigned a = 0, b = 0, c = 0, d = 0;
    if (__get_cpuid(1, &a, &b, &c, &d)) {
        record.processorLevel = (a >> 8) & 15;
        // Bits 4 to 7 are the model, 16 to 19 its upper half and 0 to 3 the stepping: 0x906EA
        // gives model 0x9E and stepping 10, so 0x9E0A.
        record.processorRevision = static_cast<int32_t>((((a >> 4) & 15) | ((a >> 12) & 0xF0)) << 8 | (a & 15));
    }
    record.numProcessors = static_cast<int32_t>(std::max(1u, std::thread::hardware_concurrency()));
    record.language = GetUserLanguage();
    return record;
}

std::string GetHomeFolder() {
    if (const char* home = std::getenv("HOME"); home && *home) return home;
    const passwd* user = getpwuid(getuid());
    return user && user->pw_dir ? user->pw_dir : "/";
}

std::string GetSpecialFolder(int32_t id) {
    if (id == kDocumentsFolder) return FindDocumentsFolder();
    return id == kProgramFilesFolder ? "/opt" : "";
}

void EnableDebugText() { sShowsDebugText = true; }

void WriteDebugText(const char* text) {
    if (sShowsDebugText) std::fputs(text, stderr);
}

void EndProcess(int code) {
    // _exit doesn't flush the streams, so what is still buffered would be lost without this.
    std::fflush(nullptr);
    _exit(code);
}

void Beep() {
    if (isatty(STDERR_FILENO)) std::fputc('\a', stderr);
}

}  // namespace platform
