/*
 * Checks how CompileQueue hands over results from its background work: which jobs survive, in what
 * order they arrive, and when compiled code is freed. The tests call WaitUntilIdle before
 * TakeResults, so what they expect doesn't depend on timing.
 */
#include "core/compiler/CompileQueue.h"

#include <gtest/gtest.h>

#include <thread>

#include "support/sound/RandomCell.h"
#include "support/sound/TestCell.h"

namespace ZA::SEC {
namespace {

std::shared_ptr<const FlatList> Shared(FlatList list) { return std::make_shared<FlatList>(std::move(list)); }

TEST(CompileQueueThreads, DeliversTheNewestJobOfEachCellAndAsksForOneUpdate) {
    const auto slow = Shared(RandomCell(1).List(1000, true, 100, false)),
               quick = Shared(ReadTextForm("Out (1)", true).list);
    FlatList failing = *quick;
    // Puts every index at the port limit, so that this job fails and delivers an error instead of
    // code.
    for (FlatEntry& entry : failing.entries) entry.index = kMaxPorts;
    CompileQueue queue;
    float progress = 0;
    EXPECT_FALSE(queue.GetProgress(progress));
    queue.Submit(1, slow, "A", {});
    queue.Submit(2, quick, "B", {});
    queue.Submit(3, quick, "C", {});
    queue.Submit(1, quick, "A", {});
    queue.Submit(4, Shared(failing), "D", {});
    queue.WaitUntilIdle();
    // Cell 3 is already compiled by now, so cancelling must also drop a finished result. Of five
    // jobs three remain: cell 1 delivers only its second list, and only the last result with code
    // asks for the update.
    queue.Cancel(3);
    EXPECT_TRUE(queue.GetProgress(progress)) << "until the results are taken";
    EXPECT_EQ(progress, 1);

    const std::vector<CompileResult> results = queue.TakeResults();
    ASSERT_EQ(results.size(), 3u);
    EXPECT_TRUE(results[0].cell == 2 && results[0].code && !results[0].updateEngine);
    EXPECT_TRUE(results[1].cell == 1 && results[1].list == quick && results[1].updateEngine);
    EXPECT_TRUE(!results[2].code && !results[2].updateEngine && results[2].error.starts_with("Core Cell \"D\""));
    EXPECT_FALSE(queue.GetProgress(progress));
    queue.Submit(1, slow, "A", {});  // and is closed in the middle of it
}

TEST(CompileQueueThreads, CodeLivesAsLongAsItsStateAndIsFreedWithADelivery) {
    FlatList list = ReadTextForm("Out (Read (Array (), 0))", true).list;
    // Watches the table's memory without keeping it alive.
    const std::weak_ptr<const void> table = list.tables[0].data;
    CompileQueue queue;
    queue.Submit(1, Shared(std::move(list)), "A", {});
    queue.WaitUntilIdle();
    CellState* state = CellState::Create(*queue.TakeResults().at(0).code, 1, 44100, nullptr, nullptr);
    queue.TakeResults();
    std::thread([&] { CellState::Destroy(state); }).join();
    EXPECT_FALSE(table.expired());
    // Destroying the state on another thread isn't enough to free the code; the next TakeResults
    // does that.
    queue.TakeResults();
    EXPECT_TRUE(table.expired());
}

}  // namespace
}  // namespace ZA::SEC
