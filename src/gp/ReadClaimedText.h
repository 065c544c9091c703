#pragma once

#include <algorithm>
#include <cstdint>
#include <string>

namespace ZA::GP {

// Reads a text whose length was itself read from a file. Memory grows only with the bytes that arrive, so that a
// damaged length costs nothing. `read (buffer, count)` answers the number of bytes delivered.
template <class Read>
std::string ReadClaimedText(int64_t length, Read&& read) {
    constexpr int64_t kPiece = 64 * 1024;
    std::string text;
    while (length > 0) {
        const int64_t wanted = std::min(length, kPiece);
        const size_t before = text.size();
        text.resize(before + wanted);
        const int64_t got = std::max<int64_t>(read(text.data() + before, wanted), 0);
        if (got < wanted) {
            text.resize(before + got);
            break;
        }
        length -= wanted;
    }
    return text;
}

}  // namespace ZA::GP
