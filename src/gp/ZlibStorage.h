#pragma once

#include <memory>

#include "gp/IStorage.h"

namespace ZA::GP {

// One zlib stream in another storage. Positions count uncompressed bytes; going back means starting over.
class ZlibStorage : public IStorage {
public:
    ZlibStorage();
    ~ZlibStorage() override;

    // The stream starts where the source stands. The source must outlive the use.
    bool Open(IStorage* source);
    // Writes what is still held back. False when the stream isn't complete.
    bool Close();

    int64_t Tell() override { return IsOpen() ? mPosition : -1; }
    void Seek(int64_t offset, Origin origin = kFromStart) override;
    int64_t GetSize() override { return -1; }
    void Rewind();

protected:
    int64_t ReadMore(void* buffer, int64_t count) override;
    int64_t WriteMore(const void* buffer, int64_t count) override;

private:
    struct Stream;

    bool Deflate(const void* buffer, uint32_t count, int flush);
    int64_t Fail();

    std::unique_ptr<Stream> mInflate;  // each made when it is first needed
    std::unique_ptr<Stream> mDeflate;
    IStorage* mSource = nullptr;
    int64_t mPosition = 0;
    int64_t mBasePosition = 0;
};

}  // namespace ZA::GP
