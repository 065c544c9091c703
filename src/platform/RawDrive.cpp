/*
 * Finds out what a drive or image file is and reads raw bytes from it. Identify works from the
 * path alone and needs no Open; Read needs one that succeeded. The object owns its one descriptor,
 * and Open gives up the previous one before it tries the next.
 */
#include "platform/RawDrive.h"

#include <fcntl.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <fstream>

#include "platform/Text.h"

namespace platform {

static std::string ReadDeviceProperty(const std::string& device, const char* property) {
    std::string text;
    std::getline(std::ifstream("/sys/class/block/" + device + "/device/" + property), text);
    // Values in sysfs may be padded with blanks. With nothing but blanks, or no such property,
    // find_last_not_of gives npos, and npos + 1 is 0, so the text ends up empty.
    text.erase(text.find_last_not_of(' ') + 1);
    return FromUtf8(text);
}

RawDrive::Identity RawDrive::Identify(const std::string& path) {
    Identity identity;
    std::error_code error;
    if (std::filesystem::is_block_file(path, error)) {
        // Links are resolved first, since sysfs goes by the kernel's name, such as sr0.
        const std::string device = std::filesystem::canonical(path, error).filename();
        identity = {ReadDeviceProperty(device, "vendor"), ReadDeviceProperty(device, "model"),
                    ReadDeviceProperty(device, "rev"), device.starts_with("sr")};
    } else {
        identity.isDisc = strcasecmp(std::filesystem::path(path).extension().c_str(), ".iso") == 0;
    }
    if (identity.product.empty()) identity.product = FromUtf8(std::filesystem::path(path).filename().string());
    identity.isForbidden = access(path.c_str(), R_OK) != 0 && errno == EACCES;
    return identity;
}

bool RawDrive::Open(const std::string& path) {
    Close();
    mFile = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);  // neither waits for a disc nor locks the tray
    struct stat info;
    if (IsOpen() && (fstat(mFile, &info) != 0 || !(S_ISREG(info.st_mode) || S_ISBLK(info.st_mode)))) Close();
    return IsOpen();
}

void RawDrive::Close() {
    if (IsOpen()) close(mFile);
    mFile = -1;
}

bool RawDrive::Read(void* data, size_t size, int64_t offset) const {
    for (size_t done = 0; done < size;) {
        // pread may return fewer bytes than asked for, so the loop goes on behind them. 0 is the
        // end of the file and fails the whole read.
        const ssize_t count = pread(mFile, static_cast<char*>(data) + done, size - done, offset + done);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return false;
        done += count;
    }
    return true;
}

}  // namespace platform
