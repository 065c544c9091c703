#include "core/compiler/Compiler.h"

#include "core/compiler/CodeEntries.h"

namespace ZA::SEC {

Compiled Compile(const FlatList& list, const std::string& cellName, const CodeTargetConfig& target,
                 const CompileOptions& options, const CancelFlag& cancel) {
    const auto failure = [&](const char* why) { return Compiled{nullptr, "Core Cell \"" + cellName + "\": " + why}; };
    const FlushToZero asAtRunTime;
    try {
        auto block = std::make_unique<CompiledCodeBlock>();
        const Graph graph(list, cancel);
        const Plan plan(graph, LivePart(graph), options.shortestJump, cancel, *block);
        cancel.Check();
        WriteEntries(plan, target, options.allowWide, *block);
        block->mLoopMarks = graph.marks;
        return {CodeHolder(block.release()), {}};
    } catch (const CancelFlag::Cancelled&) {
        return {};
    } catch (const Plan::TablesTooLarge&) {
        return failure("its tables need more than 64 MB for each voice.");
    } catch (const std::exception&) {
        return failure("not enough memory.");
    }
}

}  // namespace ZA::SEC
