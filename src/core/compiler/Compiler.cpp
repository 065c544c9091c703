/*
 * Runs the compile steps in order and turns their exceptions into a result without code: a
 * cancelled compile gives no text, a failed one gives a message for the user that names the cell.
 */
#include "core/compiler/Compiler.h"

#include "core/compiler/CodeEntries.h"

namespace ZA::SEC {

Compiled Compile(const FlatList& list, const std::string& cellName, const CodeTargetConfig& target,
                 const CompileOptions& options, const CancelFlag& cancel) {
    const auto describe = [&](const char* problem) { return "Core Cell \"" + cellName + "\": " + problem; };
    const FlushToZero asAtRunTime;
    try {
        auto block = std::make_unique<CompiledCodeBlock>();
        Graph graph(list, cancel);
        const bool fits = FitArrays(graph);
        const Plan plan(graph, LivePart(graph), options.shortestJump, cancel, *block);
        cancel.Check();
        WriteEntries(plan, target, options.allowWide, *block);
        block->mLoopMarks = graph.marks;
        // Until here an exception deletes the block at once. From now on ReleaseCompiledCode
        // decides, and mUsers, which starts at 1, already counts this holder.
        return {
            CodeHolder(block.release()),
            fits ? "" : describe("its tables need more than 64 MB for each voice, so not all of them are written.")};
    } catch (const CancelFlag::Cancelled&) {
        return {};
    } catch (const std::exception&) {
        return {nullptr, describe("not enough memory.")};
    }
}

}  // namespace ZA::SEC
