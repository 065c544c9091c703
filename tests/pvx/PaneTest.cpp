/*
 * Checks scrolling and the nesting of forms. The pane is tested without a window, by events handed
 * straight to it; the other tests put forms into a window and follow a point, a click or a size
 * through the layers between a control and the window. Scroll positions are zero or negative, so
 * they are added to a place in the content to get the place in view.
 */
#include "pvx/controls/GenericControl.h"
#include "pvx/controls/ScrollablePane.h"
#include "pvx/controls/SubFormControl.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/forms/ScrollableForm.h"
#include "pvx/forms/StackedForm.h"
#include "resources/FormIds.h"
#include "support/TestForms.h"

using namespace ZA::PVX;
using ZA::UIA::Size;

namespace {

// Stands in for a control: the focus is a flag, timers and drawing do nothing, so a test has to
// send the timer events itself. A test may change `content` directly, but has to call Layout for
// it to take effect.
struct Pane : DETAIL::ScrollablePane {
    explicit Pane(Size size) : ScrollablePane(&kOwner), content(size) { Layout(); }

    void SetFocus() override { hasFocus = true; }
    bool HasFocus() override { return hasFocus; }
    void ReleaseFocus() override { hasFocus = false; }
    void StartTimer(int32_t, int32_t) override {}
    void StopTimer(int32_t) override {}
    Size GetContentSize() override { return content; }
    void Redraw() override {}
    bool LoadPartPicture(int32_t, uint32_t) override { return false; }

    bool Send(int event, TPoint point, int32_t action = ZA::UIA::kPress) {
        ZA::UIA::MouseButtonEventData data = {{point.x, point.y, 0}, ZA::UIA::kLeftButton, action};
        return HandlePaneEvent(event, &data);
    }
    const TRect& GetThumb() const { return mParts[kVerticalThumb].rect; }

    static constexpr TRect kOwner = {0, 0, 200, 200};
    Size content;
    bool hasFocus = false;
};

}  // namespace

TEST(ScrollablePane, ShowsTheBarsThatAreNeeded) {
    // A bar takes 12 pixels from the view. That is why {205, 195} needs both: the bar for the
    // width leaves a height of 188, too little for 195.
    const struct {
        Size content;
        bool horizontal;
        bool vertical;
        Size view;
    } cases[] = {{{300, 100}, true, false, {200, 188}},
                 {{190, 195}, false, false, {200, 200}},
                 {{205, 195}, true, true, {188, 188}},
                 {{0, 0}, false, false, {200, 200}}};
    for (const auto& c : cases) {
        const Pane pane(c.content);
        EXPECT_EQ(pane.IsHorizontalBarShown(), c.horizontal) << c.content.width;
        EXPECT_EQ(pane.IsVerticalBarShown(), c.vertical) << c.content.width;
        EXPECT_EQ((Size{pane.GetViewRect().GetWidth(), pane.GetViewRect().GetHeight()}), c.view);
    }
}

TEST(ScrollablePane, PagesTowardsTheClickAndDragsTheThumb) {
    Pane pane({100, 2000});
    const int32_t x = pane.GetThumb().left + 2;
    pane.Send(ZA::UIA::kMouseButton, {x, pane.GetThumb().bottom});  // the first pixel behind the thumb
    EXPECT_EQ(pane.GetScrollPosition().y, -200);
    ZA::UIA::TimerEventData tick = {};
    // Holding the button repeats the paging only until the thumb lies under the pointer.
    for (int i = 0; i < 40; ++i) pane.HandlePaneEvent(ZA::UIA::kTimer, &tick);
    EXPECT_EQ(pane.GetScrollPosition().y, -200);  // the thumb is there
    pane.Send(ZA::UIA::kMouseButton, {x, 0}, ZA::UIA::kRelease);
    EXPECT_FALSE(pane.hasFocus);

    const int32_t grab = (pane.GetThumb().top + pane.GetThumb().bottom) / 2;
    pane.Send(ZA::UIA::kMouseButton, {x, grab});
    // 2000 pixels of content are shown in 200, so 10 pixels of the thumb are 100 of content: -200
    // becomes -300.
    pane.Send(ZA::UIA::kMouseMove, {x, grab + 10});
    EXPECT_EQ(pane.GetScrollPosition().y, -300);
    pane.Send(ZA::UIA::kMouseMove, {x, -1000});
    EXPECT_EQ(pane.GetScrollPosition().y, 0);
    pane.HandlePaneEvent(ZA::UIA::kCaptureLost, nullptr);
    pane.HandlePaneEvent(kFocusWithdrawn, nullptr);
    EXPECT_FALSE(pane.hasFocus);
    // Stops at 200 - 2000 = -1800, where the end of the content is at the bottom of the view.
    pane.SetScrollPosition(0, -99999);
    EXPECT_EQ(pane.GetScrollPosition().y, -1800);
    pane.content.height = 10;
    pane.Layout();
    EXPECT_EQ(pane.GetScrollPosition().y, 0);
}

using FormsInForms = FormsTest;

TEST_F(FormsInForms, ScrolledFormsMeetTheMouse) {
    ScrollableForm scrolled;
    scrolled.SetResourceManager(&resources);
    scrolled.SetSize({500, 400});
    scrolled.Initialize();
    auto* button = new SwitchControl;
    button->SetRect({100, 60, 120, 80});
    scrolled.AddControl(button);
    // The fixture's form makes room for this one, which lives on the stack and so has to leave the
    // manager before the test ends.
    window->GetFormManager()->RemoveForm(&form);
    window->GetFormManager()->AddForm(&scrolled, {0, 0, 300, 200}, true);
    Open();
    // Moves the button from {100, 60} to {60, 35} in the window, which is where the click, the
    // converted point and the region to be redrawn have to find it.
    scrolled.SetScrollPosition(-40, -25);
    Click({65, 40});
    EXPECT_EQ(button->GetValue(), 1);
    TPoint point = {100, 60};
    button->PointToWindow(point);
    EXPECT_EQ(point, (TPoint{60, 35}));
    ZA::GP::Region region;
    scrolled.ClearUpdate();
    button->Invalidate();
    scrolled.GetUpdateRegion(region);
    EXPECT_EQ(region.GetBounds(), (TRect{60, 35, 80, 55}));
    window->GetFormManager()->RemoveForm(&scrolled);
}

TEST_F(FormsInForms, StackedFormsShowOnePage) {
    Form pages[2];
    StackedForm stack;
    stack.SetResourceManager(&resources);
    window->GetFormManager()->AddForm(&stack, {0, 0, 100, 100}, true);
    stack.LoadAndAddForm(&pages[0], FormId::kBrowser, true);
    stack.LoadAndAddForm(&pages[1], FormId::kSnapshots, false);
    EXPECT_EQ(stack.GetCurrentPage(), &pages[0]);
    stack.ShowPage(96);
    stack.ShowPage(1234);
    EXPECT_EQ(stack.GetCurrentPage(), &pages[1]);
    EXPECT_FALSE(pages[0].IsActive());
    // Removing the page on show brings the other one back and makes it active.
    stack.RemoveForm(&pages[1]);
    EXPECT_EQ(stack.GetCurrentPage(), &pages[0]);
    EXPECT_TRUE(pages[0].IsActive());
    stack.RemoveForm(&pages[0]);
    EXPECT_FALSE(stack.HandleEvent(ZA::UIA::kTimer, nullptr));
}

TEST_F(FormsInForms, SubFormsPassRequestsUp) {
    RegisterFormType("Page", MakeForm<Form>);
    auto& sub = Add<SubFormControl>(1, {50, 40, 150, 140});
    sub.GetSubForm()->SetSize({100, 100});
    auto* button = new SwitchControl;
    button->SetMode(SwitchControl::kOnRelease);
    button->SetRect({10, 10, 30, 30});
    sub.GetSubForm()->AddControl(button);
    Open();
    Press({65, 55});
    // The outer form knows the control that holds the inner form, not the button in it. The
    // release outside still reaches the button, which changes its value and gives the focus up.
    EXPECT_EQ(form.GetFocusControl(), &sub);
    Release({250, 150});
    EXPECT_FALSE(form.GetFocusControl());
    EXPECT_EQ(button->GetValue(), 1);
    TPoint point = {10, 10};
    button->PointToScreen(point);
    EXPECT_EQ(point, (kWindow + TPoint{60, 50}));
    sub.SetFormResourceId(183);
    EXPECT_EQ(sub.GetRect().GetWidth(), 208);
}

TEST_F(FormsInForms, WindowsFollowTheirForms) {
    Open();
    Form second;
    second.SetResourceManager(&resources);
    second.SetSize({300, 50});
    FormManager& manager = *window->GetFormManager();
    // Both forms count for the window's height, 200 + 50, while they are active; without the
    // second it is 200 again.
    manager.AddFormBelow(&second, true);
    Size size;
    window->GetSize(size, true);
    EXPECT_EQ(size, (Size{300, 250}));
    manager.SetFormActive(&second, false);
    window->GetSize(size, true);
    EXPECT_EQ(size, (Size{300, 200}));
    manager.RemoveForm(&second);
    form.SetMinimumSize(true, {100, 100});
    window->SetSize({400, 300}, true);
    EXPECT_EQ(form.GetSize(), (Size{400, 300}));
}
