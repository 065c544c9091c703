#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "tools/TFile.h"

// The chunks of a WAV or AIFF file: a root ("RIFF" or "FORM") with its form type, and in it one chunk behind the
// other, each with an id of four letters, its size, and a byte more when that is odd.
class SoundChunks {
public:
    struct Chunk {
        std::string id;
        int64_t position;  // of the body
        int64_t size;      // as stored, but not beyond the file's end
    };

    // Reads from a file whose byte order is set. Empty when the file doesn't start with that root; throws
    // std::logic_error for a damaged one.
    SoundChunks(TFile& file, std::string_view root);

    bool IsEmpty() const { return mFormType.empty(); }
    const std::string& GetFormType() const { return mFormType; }
    // The first of that id; null when there is none.
    const Chunk* Find(std::string_view id) const;

private:
    std::string mFormType;
    std::vector<Chunk> mChunks;
};
