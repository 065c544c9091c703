/*
 * Binds a binary stream to a resource storage it holds itself; the base gets the address before
 * that storage is constructed.
 */
#pragma once

#include "gp/BinaryStream.h"
#include "gp/ResourceStorage.h"

namespace ZA::GP {

class ResourceStream : public BinaryStream {
public:
    ResourceStream() : BinaryStream(&mResource) {}

    bool Open(int32_t id, const char* type) { return mResource.Open(id, type); }
    void Close() { mResource.Close(); }

private:
    ResourceStorage mResource;
};

}  // namespace ZA::GP
