/*
 * Looks up resources in one block of bytes linked into the program: a count, a table of entries
 * and the data they point to. FindResource searches the table, and GetText builds on it.
 */
#include "platform/Resources.h"

#include <algorithm>
#include <cstring>

extern "C" const uint8_t kResourceData[];

namespace platform {

namespace {

struct Entry {
    char type[8];
    uint32_t id, offset, size;
};

int Compare(const Entry& entry, const char* type, uint32_t id) {
    const int order = std::strncmp(entry.type, type, sizeof entry.type);
    return order ? order : entry.id < id ? -1 : entry.id > id;
}

}  // namespace

std::span<const uint8_t> FindResource(const char* type, uint32_t id) {
    uint32_t count;
    std::memcpy(&count, kResourceData, sizeof count);
    const Entry* const first = reinterpret_cast<const Entry*>(kResourceData + sizeof count);
    const Entry* const end = first + count;
    // The binary search needs the entries sorted by type, then by id as an unsigned number.
    const Entry* const found =
        std::partition_point(first, end, [&](const Entry& e) { return Compare(e, type, id) < 0; });
    if (found == end || Compare(*found, type, id) != 0) return {};
    // Offsets count from the start of the block, not from the end of the table.
    return {kResourceData + found->offset, found->size};
}

const char* GetText(uint32_t id) {
    const auto text = FindResource("TEXT", id);
    return text.empty() ? "" : reinterpret_cast<const char*>(text.data());
}

}  // namespace platform
