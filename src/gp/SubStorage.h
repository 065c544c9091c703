#pragma once

#include <memory>

#include "gp/IStorage.h"

namespace ZA::GP {

// A window onto another storage: its position 0 is the source's `offset`. It shares the source's position.
class SubStorage : public IStorage {
public:
    ~SubStorage() override { Close(); }

    // A length of 0 reaches to the source's end. The source must stand inside the window; it isn't moved.
    bool Open(int64_t offset, int64_t length, IStorage* source, bool ownsSource);
    void Close();

    int64_t Tell() override;
    // From the end of a bounded window offsets count backwards.
    void Seek(int64_t offset, Origin origin = kFromStart) override;
    int64_t GetSize() override;

protected:
    int64_t ReadMore(void* buffer, int64_t count) override;
    int64_t WriteMore(const void* buffer, int64_t count) override;  // not bounded by the window

private:
    IStorage* mSource = nullptr;
    bool mOwnsSource = false;
    int64_t mOffset = 0;
    int64_t mLength = 0;
};

}  // namespace ZA::GP
