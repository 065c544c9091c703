#pragma once
#include <string>

#include "core/compiler/CompiledCodeBlock.h"
#include "core/compiler/Graph.h"

namespace ZA::SEC {

// The sound is the same with any of these.
struct CompileOptions {
    bool allowWide = true;      // four voices at once
    int32_t shortestJump = 24;  // fewer primitives cost less than a branch that is guessed wrong
};

struct Compiled {
    CodeHolder code;    // null when it failed or was cancelled
    std::string error;  // for the user; what the code leaves out, too
};

// The list becomes a Graph, that a Plan of primitives (Lowering), and that machine code (CodeEntries).
Compiled Compile(const FlatList& list, const std::string& cellName, const CodeTargetConfig& target,
                 const CompileOptions& options = {}, const CancelFlag& cancel = {});

}  // namespace ZA::SEC
