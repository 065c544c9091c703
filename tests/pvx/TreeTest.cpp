/*
 * Drives a tree control in an open form with simulated clicks and checks sorting, expansion,
 * selection, scrolling and resizing. The fixture fills the tree before the form opens and then
 * empties the record of events, so a test sees what its own clicks cause. Points to click are
 * computed from the tree's current layout, so they have to be taken again after it has scrolled or
 * changed.
 */
#include "pvx/lists/TreeControl.h"

#include "resources/FontIds.h"
#include "support/TestForms.h"

using namespace ZA::PVX;

namespace {

struct TreeTest : FormsTest {
    TreeTest() : tree(Add<TreeControl>(1, {0, 0, 200, 100})) {
        tree.SetFont(FontId::kMenu);
        tree.SetShowRoot(false);
        for (const char* name : {"Zither", "bass", "Organ"}) tree.AddItem(tree.GetRoot(), name, nullptr, true);
        first = tree.GetRoot()->children[0].get();
        for (int i = 0; i < 20; ++i) tree.AddItem(first, "Patch " + std::to_string(i), nullptr, false);
        Open();
        heard.Take();
    }
    // One line is the item's height plus 1, and it is taken off the top before 5 is added: at
    // height 15 the point lies 11 above rect.top.
    TPoint GetText(TreeItem* item) {  // a point on it
        const TRect rect = tree.GetItemRect(item);
        const int32_t line = rect.GetHeight() + 1;
        return {tree.GetViewRect().left + rect.left + 3, tree.GetViewRect().top + rect.top - line + 5};
    }

    TreeControl& tree;
    TreeItem* first;
};

}  // namespace

TEST_F(TreeTest, SortsNamesWithoutCase) {
    tree.AddItem(tree.GetRoot(), "Bass", nullptr, true);
    std::string names;
    for (const auto& child : tree.GetRoot()->children) names += child->text + " ";
    // Names that differ in case alone count as equal and keep the order in which they were added.
    EXPECT_EQ(names, "bass Bass Organ Zither ");
}

TEST_F(TreeTest, OpensSelectsAndScrolls) {
    TPoint icon = GetText(first);
    icon.x = tree.GetViewRect().left + 6;
    Click(icon);
    EXPECT_TRUE(first->isExpanded);
    EXPECT_EQ(heard.Take(), (std::vector<int32_t>{kTreeButton, kItemExpanded, kTreeButton}));
    TreeItem* second = first->children[1].get();
    Click(GetText(second));
    EXPECT_EQ(tree.GetSelectedItem(), second);
    EXPECT_EQ(tree.GetCurrentItem(), second);
    EXPECT_TRUE(tree.ShowItem(first->children[19].get(), true));
    EXPECT_LT(tree.GetScrollPosition().y, 0);
    tree.DeleteChildren(first);
    // The deleted children included the current item, so the tree must forget it.
    EXPECT_FALSE(tree.GetCurrentItem());
    Tick();
    EXPECT_EQ(tree.GetScrollPosition().y, 0);
    DoubleClick(GetText(first));
    EXPECT_FALSE(first->isExpanded);
    Tick(20);
    TreeItem* const next = tree.GetRoot()->children[1].get();
    // The point lies 5 below the item's top, so -7 lands 2 above the item and -3 lands 2 below its
    // top.
    for (const int32_t way : {-7, -3}) Click(GetText(next) + TPoint{0, way});  // first, and then its neighbour
    EXPECT_EQ(tree.GetSelectedItem(), next);
}

TEST_F(TreeTest, FillsItsNewSizeAtOnce) {
    const int32_t before = tree.GetViewRect().GetHeight();
    tree.SetRect({0, 0, 200, 180});
    EXPECT_EQ(tree.GetViewRect().GetHeight(), before + 80);
}
