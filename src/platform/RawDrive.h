#pragma once
#include <cstddef>
#include <cstdint>
#include <string>

namespace platform {

// A drive or the image of a disk, byte by byte and whatever file system it has. Nothing can be written through it.
// Paths are native.
class RawDrive {
public:
    struct Identity {
        std::string vendor, product, revision;  // of an image: only its file name, as the product
        bool isDisc = false;
        bool isForbidden = false;  // it is there, but this user may not read it
    };
    static Identity Identify(const std::string& path);

    RawDrive() = default;
    RawDrive(const RawDrive&) = delete;
    RawDrive& operator=(const RawDrive&) = delete;
    ~RawDrive() { Close(); }

    bool Open(const std::string& path);  // files and block devices only
    void Close();
    bool IsOpen() const { return mFile >= 0; }
    bool Read(void* data, size_t size, int64_t offset) const;  // all of it, or false

private:
    int mFile = -1;
};

}  // namespace platform
