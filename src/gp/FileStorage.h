#pragma once

#include <cstdio>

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

    int64_t Read(void* buffer, int64_t count) override;
    int64_t Write(const void* buffer, int64_t count) override;
    int64_t Tell() override;
    void Seek(int64_t offset, Origin origin = kFromStart) override;
    int64_t GetSize() override;

    const FileName& GetFileName() const { return mName; }

protected:
    // Flushed, and kept by the disk whatever happens to the machine.
    bool Sync();

private:
    bool HasWriteError() const;
    void SwitchTo(Mode direction);

    FileName mName;
    FILE* mFile = nullptr;
    Mode mDirection = kNoMode;  // of the last transfer
    bool mWriteFailed = false;  // stays until the file is closed
};

}  // namespace ZA::GP
