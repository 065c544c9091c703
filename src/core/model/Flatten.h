#pragma once
#include "core/model/Module.h"

namespace ZA::SD {

// What the compiler sees of a cell. The list follows the order of the file, not the history of the edits: a cell
// sounds the same when it is opened again. Every module remembers what has become of it, for the two below.
SEC::FlatList Flatten(Instrument& instrument);

SEC::Source FindFlatSource(const End& output);

// Marks the inputs that close loops, and the pins and buses that their wires pass.
void SetCompileMarks(Instrument& instrument, const std::vector<SEC::LoopMark>& marks);

}  // namespace ZA::SD
