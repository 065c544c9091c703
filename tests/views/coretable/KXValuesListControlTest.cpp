/*
 * Edits a table of two values through its list, as a user does with the keyboard. Return stores a
 * value and moves the cell editor to the next row, and after the last row editing ends. The holder
 * page owns the table and counts the edits it is told of.
 */
#include "views/coretable/KXValuesListControl.h"

#include <cfloat>

#include "resources/FormIds.h"
#include "support/TestForms.h"
#include "uia/display/VirtualKey.h"

namespace {

struct ValuesPage : ZA::PVX::Form, KXValuesListControl::Holder {
    ZA::SD::ArrayValue* GetArrayValue() override { return &table; }
    void OnValueEdited() override { ++edits; }

    ZA::SD::ArrayValue table{2, ZA::SD::kFloatSignal};
    int32_t edits = 0;
};

using ValuesList = FormsTest;

TEST_F(ValuesList, ReturnGoesDownTheRowsAndACopyOfTheTableKeepsItsValues) {
    constexpr int32_t kList = 3;
    ZA::PVX::RegisterControlType("KXValuesListControl", ZA::PVX::MakeControl<KXValuesListControl>);
    ValuesPage page;
    window->GetFormManager()->RemoveForm(&form);
    window->GetFormManager()->LoadAndAddForm(&page, FormId::kCoreTableValues, true);
    Open();
    // Taken before the edits. It must still hold 0 afterwards, so it can't share its data with the
    // table.
    const ZA::SD::ArrayValue copy = page.table;
    auto& list = *page.GetControlAs<KXValuesListControl>(kList);
    EXPECT_FALSE(list.BeginCellEdit(0, KXValuesListControl::kIndexColumn));
    ASSERT_TRUE(list.BeginCellEdit(0, KXValuesListControl::kValueColumn));
    // 1e39 is more than a float can hold and is stored as FLT_MAX.
    for (const char* text : {"0.25", "1e39"}) {
        ASSERT_TRUE(list.IsEditingCell());
        Key('A', platform::kCtrlDown);
        Type(text);
        Key(platform::kEnter);
    }
    EXPECT_FALSE(list.IsEditingCell());
    EXPECT_EQ(page.edits, 2);
    const auto* values = static_cast<const float*>(page.table.GetData());
    EXPECT_EQ(std::pair(values[0], values[1]), std::pair(0.25f, FLT_MAX));
    EXPECT_EQ(*static_cast<const float*>(copy.GetData()), 0);
}

}  // namespace
