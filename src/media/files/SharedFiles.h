#pragma once

#include <map>
#include <string>

#include "gp/FileName.h"

// Samples and tables are shared by the path of their file. What holds other data under a path that is in use gets a
// free one: "Kick_2.wav".
template <class Fits>
ZA::GP::FileName FindFreeName(const ZA::GP::FileName& name, const Fits& fits) {
    ZA::GP::FileName free = name;
    for (int32_t n = 2; !fits(free); ++n) free.SetBaseName(name.GetBaseName() + "_" + std::to_string(n));
    return free;
}

// What a path stands for in the stream that is being read, if it isn't simply the file or the data under that path.
struct StreamedFile {
    ZA::GP::FileName name;
    bool isFromFile = false;  // read from the file for this stream: data that the stream itself holds take its place
};
using StreamedFiles = std::map<std::string, StreamedFile>;
