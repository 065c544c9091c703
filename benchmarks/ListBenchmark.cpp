// A list of 100,000 rows: none of this may be felt.
#include <benchmark/benchmark.h>

#include "pvx/base/Init_PVX.h"
#include "pvx/forms/Form.h"
#include "pvx/lists/ListControl2.h"
#include "pvx/resources/ResourceManager.h"

using namespace ZA::PVX;

namespace {

constexpr int32_t kRows = 100000;

// A form with one list of two columns, text and number, that each benchmark builds anew outside
// the timed loop.
struct BigList {
    BigList() {
        resources.Init(1, 1);
        form.SetResourceManager(&resources);
        form.SetSize({400, 600});
        form.Initialize();
        list = new ListControl2;
        list->SetRect({0, 0, 400, 600});
        list->SetSelectionMode(ListControl2::kSeveralRows);
        form.AddControl(list);
        list->SetColumn(0, "Name", 200);
        list->SetColumn(1, "Size", 100);
        Fill();
    }
    // The controls go first, while the resources that the form was given are still there.
    ~BigList() {
        form.RemoveAllControls();
        resources.Deinit();
    }
    void Fill() {
        // A fixed seed gives the same rows in every run, so times can be compared. The product
        // wraps at 32 bits. The upper bits are used, as the lowest ones of such a sequence repeat
        // soon. Sizes stay below 65,536, so among 100,000 rows some are equal.
        uint32_t random = 1;
        for (int32_t row = 0; row < kRows; ++row) {
            list->InsertRow();
            random = random * 1664525 + 1013904223;
            list->SetCellText(row, 0, "Sample " + std::to_string(random >> 8));
            list->GetRow(row)->SetCellInt(1, static_cast<int32_t>(random >> 16), DETAIL::kNoEditor);
        }
    }

    ResourceManager resources;
    Form form;
    ListControl2* list;
};

void FillRows(benchmark::State& state) {
    BigList big;
    for (auto _ : state) {
        big.list->RemoveAllRows();
        big.Fill();
    }
}
BENCHMARK(FillRows)->Unit(benchmark::kMillisecond);

void SortRows(benchmark::State& state) {
    BigList big;
    int32_t round = 0;
    // Alternates between columns 1 and 0, so that each call finds the rows in the other column's
    // order.
    for (auto _ : state) big.list->SetSortColumn(++round % 2, 1);
}
BENCHMARK(SortRows)->Unit(benchmark::kMillisecond);

void SelectRange(benchmark::State& state) {
    BigList big;
    for (auto _ : state) {
        // Starts every round without a selection, so that the second click has to select all rows
        // again.
        big.list->DeselectAllRows(true);
        big.list->SelectCell(0, 0, false, false, false);
        big.list->SelectCell(kRows - 1, 0, false, true, false);
    }
}
BENCHMARK(SelectRange)->Unit(benchmark::kMillisecond);

void ScrollAndPaint(benchmark::State& state) {
    BigList big;
    ZA::UIA::Picture picture;
    picture.Resize(400, 600);
    int32_t y = 0;
    for (auto _ : state) {
        y -= 12345;
        // The remainder keeps the minus sign, so positions stay between -999,999 and 0: the 81st
        // round is at -999,945, the 82nd at -12,290. Such large jumps leave no rows from the last
        // picture to reuse.
        big.list->SetScrollPosition(0, y % 1000000);
        big.form.Paint(picture, ZA::GP::Region(TRect{0, 0, 400, 600}));
    }
}
BENCHMARK(ScrollAndPaint)->Unit(benchmark::kMillisecond);

}  // namespace
