#pragma once

#include <cstdio>
#include <memory>

#include "gp/FileName.h"
#include "gp/IStorage.h"

namespace ZA::GP {

class FileStorage : public IStorage {
public:
    ~FileStorage() override { Close(); }

    // kWrite starts an empty file, for file names with a kind only; kReadWrite creates one when there is none.
    bool Open(const FileName& name, Mode mode);
    // Both are false when something that was written since Open may not have reached the file.
    bool Flush();
    bool Close();

    int64_t Tell() override { return mFile ? mWindowStart + (mAt - mWindow.get()) : -1; }
    void Seek(int64_t offset, Origin origin = kFromStart) override;
    int64_t GetSize() override;

    const FileName& GetFileName() const { return mName; }

protected:
    int64_t ReadMore(void* buffer, int64_t count) override;
    int64_t WriteMore(const void* buffer, int64_t count) override;
    // Flushed, and kept by the disk whatever happens to the machine.
    bool Sync();

private:
    bool StartAt(int64_t position);
    bool FillWindow();
    bool FlushWindow();

    FileName mName;
    FILE* mFile = nullptr;
    std::unique_ptr<uint8_t[]> mWindow;  // bytes read ahead, or written and held back
    int64_t mWindowStart = 0;            // in the file
    int64_t mSize = -1;                  // while a window is read, the system isn't asked again
    bool mIsWriting = false;
    bool mWriteFailed = false;  // stays until the file is closed
};

}  // namespace ZA::GP
