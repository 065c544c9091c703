/*
 * Fills a snapshot list with three rows and checks its order, its search by slot and its column
 * widths. Sorted by number, the slots stand as 1, 9, 99, which puts slot 9 in row 1.
 */
#include <gtest/gtest.h>

#include "support/program/RunningProgram.h"
#include "views/lists/SnapshotsListControl.h"

TEST(ListControlsThreads, SnapshotsStandByNumberAndTheirNamesFillTheWidth) {
    RunningProgram program;
    ZA::PVX::Form form;
    auto& list = *new SnapshotsListControl;
    list.SetRect({0, 0, 200, 100});
    form.AddControl(&list);
    form.Initialize();
    for (const auto& [slot, name] : {std::pair(9, "A"), {1, "C"}, {99, "B"}}) list.SetRow(list.InsertRow(), slot, name);
    list.Resort();
    EXPECT_EQ(list.FindRow(9), 1);
    EXPECT_EQ(list.FindRow(5), -1);
    list.SetSortColumn(SnapshotsListControl::kName, -1);  // a new first key goes up first
    EXPECT_EQ(list.GetSlot(0), 9);
    list.SetSortColumn(SnapshotsListControl::kName, -1);
    EXPECT_EQ(list.GetSlot(0), 1);

    const int32_t width = list.GetColumnWidth(SnapshotsListControl::kName);
    list.SetRect({0, 0, 300, 100});
    // The number column keeps its 24 pixels, so the 100 added to the list all go to the names.
    EXPECT_EQ(list.GetColumnWidth(SnapshotsListControl::kName), width + 100);
    EXPECT_EQ(list.GetColumnWidth(SnapshotsListControl::kNumber), 24);
}
