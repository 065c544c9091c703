/*
 * Binds a typed binary stream to a file storage of its own.
 */
#pragma once

#include "gp/BinaryStream.h"
#include "gp/FileStorage.h"

namespace ZA::GP {

class FileStream : public BinaryStream {
public:
    // The base is built before mFile, so it gets the address of a storage not yet constructed.
    FileStream() : BinaryStream(&mFile) {}

    bool Open(const FileName& name, IStorage::Mode mode) { return mFile.Open(name, mode); }
    bool Close() { return mFile.Close(); }

private:
    FileStorage mFile;
};

}  // namespace ZA::GP
