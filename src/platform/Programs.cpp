/*
 * Starts other programs without waiting for them, and provides a temporary folder that lasts as
 * long as this process.
 */
#include "platform/Programs.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <thread>

#include "platform/Files.h"

extern char** environ;

namespace platform {

bool StartProgram(const std::string& program, const std::string& file) {
    std::string path = ToNative(program), argument = ToNative(file);
    char* const arguments[] = {path.data(), argument.data(), nullptr};
    pid_t process;
    // The path is used as it is, without a search through PATH, and the new program inherits this
    // one's environment.
    if (path.empty() || posix_spawn(&process, path.c_str(), nullptr, nullptr, arguments, environ) != 0) return false;
    std::thread([process] { waitpid(process, nullptr, 0); }).detach();  // or it would stay as a zombie
    return true;
}

const std::string& GetPrivateTempFolder() {
    struct Folder {
        Folder() {
            std::error_code error;
            mNative = (std::filesystem::temp_directory_path(error) / "samples.XXXXXX").string();
            // mPath stays empty when no folder could be made; callers then get an empty text and
            // the destructor removes nothing.
            if (!error && mkdtemp(mNative.data())) mPath = FromNative(mNative + '/');
        }
        ~Folder() {
            std::error_code error;
            if (!mPath.empty()) std::filesystem::remove_all(mNative, error);
        }
        std::string mNative, mPath;
    };
    // Made on the first call, removed with its contents at normal exit.
    static const Folder folder;
    return folder.mPath;
}

}  // namespace platform
