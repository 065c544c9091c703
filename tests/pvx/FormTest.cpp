/*
 * Checks how forms load, arrange, paint and feed their controls, and that keyboard, mouse and edit
 * state do not point to something that is gone. Events go from a window's form manager through
 * stacked forms and sub-forms down to a control, and notifications go back to listeners, which may
 * delete parts of that chain. Several tests therefore build such a chain, put a field into
 * editing, remove a part and go on typing and clicking, so that a pointer left behind would be
 * used. Parts that their owners delete are made with new.
 */
#include "pvx/forms/Form.h"

#include "gp/MemoryStorage.h"
#include "platform/Resources.h"
#include "platform/Text.h"
#include "pvx/controls/GenericControl.h"
#include "pvx/controls/SubFormControl.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/forms/Dialog.h"
#include "pvx/forms/StackedForm.h"
#include "resources/FontIds.h"
#include "resources/FormIds.h"
#include "support/TestForms.h"
#include "uia/display/Desktop.h"
#include "uia/display/VirtualKey.h"

using namespace ZA::PVX;
using namespace ZA::UIA;

namespace {

using FormTest = FormsTest;

// Notes its events and then runs onEvent. The answer is read after that callback, so a form that
// is told in it to delete this control has to keep the object until HandleEvent returns.
struct Recording : Control {
    bool HandleEvent(int event, void* /*data*/) override {
        events.push_back(event);
        if (onEvent) onEvent();
        return answer;
    }
    std::vector<int> events;
    std::function<void()> onEvent;
    bool answer = false;
};

bool Send(Form& form, int event, TPoint point) {
    // Each event carries the data of a left press at the point, a mouse move too; Recording looks
    // at the event number alone.
    MouseButtonEventData data = {{point.x, point.y, 0}, kLeftButton, kPress};
    return form.SendEvent(event, &data);
}

std::string Write(Control& control) {
    ZA::GP::MemoryStorage storage;
    storage.Create(ZA::GP::IStorage::kReadWrite, 4096, 1);
    ZA::GP::BinaryStream stream(&storage);
    EXPECT_TRUE(control.WriteResource(stream));
    return {reinterpret_cast<const char*>(storage.GetBuffer()), static_cast<size_t>(storage.Tell())};
}

}  // namespace

// Every form of the program is read to its last byte: no unknown control, no record of another length.
TEST_F(FormTest, ReadsEveryFormOfTheProgram) {
    int32_t count = 0;
    for (uint32_t id = 1; id < 11000; ++id) {
        const auto stream = resources.OpenResource(id, "FRM");
        if (!stream) continue;
        Form read;
        EXPECT_TRUE(read.ReadResource(*stream)) << id;
        EXPECT_EQ(stream->GetStorage()->GetRemaining(), 0) << id;
        ++count;
    }
    // Ids without a form are skipped, so without a lower bound the test would pass even if no form
    // were found at all.
    EXPECT_GT(count, 100);
}

TEST_F(FormTest, ControlsReadWhatTheyWrite) {
    for (const char* kind : {"Generic", "Label", "LevelMonitor", "List", "List2", "Scope", "Selector", "SubForm",
                             "Switch", "TextEdit", "Tree View", "ValueEdit", "ButtonMenu"}) {
        const std::unique_ptr<Control> written(CreateControl(kind));
        ASSERT_TRUE(written) << kind;
        written->SetRect({1, 2, 30, 40});
        written->SetAnchor(0x12);
        std::string bytes = Write(*written);
        ZA::GP::MemoryStorage storage;
        storage.Attach(ZA::GP::IStorage::kRead, bytes.data(), static_cast<int64_t>(bytes.size()));
        ZA::GP::BinaryStream stream(&storage);
        const std::unique_ptr<Control> read(CreateControl(kind));
        EXPECT_TRUE(read->ReadResource(stream)) << kind;
        // Nothing may be left unread, and writing the copy again has to give the same bytes. That
        // compares whatever the kind stores without naming its fields.
        EXPECT_EQ(storage.GetRemaining(), 0) << kind;
        EXPECT_EQ(Write(*read), bytes) << kind;
    }
    EXPECT_FALSE(CreateControl("label"));
}

TEST_F(FormTest, KeepsControlsSortedByLayer) {
    for (const auto& [id, layer] : {std::pair{1, 3u}, {2, 0u}, {3, 3u}, {4, 0u}}) {
        auto* control = new GenericControl;
        control->SetId(id);
        control->SetLayer(layer);
        form.AddControl(control);
    }
    const auto getIds = [this] {
        std::vector<int32_t> ids;
        for (const Control* control : form.GetControls()) ids.push_back(control->GetId());
        return ids;
    };
    // Lower layers come first, and within a layer the order of adding stays: 2 and 4 from layer 0,
    // then 1 and 3 from layer 3.
    EXPECT_EQ(getIds(), (std::vector<int32_t>{2, 4, 1, 3}));
    form.GetControl(1)->BringToFront();
    EXPECT_EQ(getIds(), (std::vector<int32_t>{2, 4, 3, 1}));
    form.GetControl(1)->SetLayer(9);
    EXPECT_EQ(form.GetControl(1)->GetLayer(), 6u);
}

TEST_F(FormTest, ArrangesControlsByTheirAnchors) {
    form.SetMinimumSize(true, {100, 100});
    // The form grows by 101 x 60. With 0x00 the edges stay; with 0x11 right and bottom move along,
    // 20 + 101 = 121 and 20 + 60 = 80; with 0x22 all edges move by that much; with 0x33 they move
    // by half, 101 / 2 = 50 and 60 / 2 = 30.
    const struct {
        uint32_t anchor;
        TRect rect;  // after growing from 300 x 200 to 401 x 260
    } cases[] = {{0x00, {10, 10, 20, 20}},
                 {0x11, {10, 10, 121, 80}},
                 {0x22, {111, 70, 121, 80}},
                 {0x33, {60, 40, 70, 50}},
                 {0x100, {10, 10, 20, 20}}};
    for (const auto& c : cases) Add<GenericControl>(1, {10, 10, 20, 20}).SetAnchor(c.anchor);
    form.SetSize({401, 260});
    for (size_t i = 0; i < std::size(cases); ++i) {
        EXPECT_EQ(form.GetControls()[i]->GetRect(), cases[i].rect) << cases[i].anchor;
    }
    form.SetSize({10, 10});
    EXPECT_EQ(form.GetWidth(), 100);
}

TEST_F(FormTest, SendsTheMouseToWhatLiesUnderIt) {
    auto& below = Add<Recording>(1, {0, 0, 100, 100});
    auto& above = Add<Recording>(2, {50, 0, 100, 100});
    // Recording answers false at first, which lets an event pass on: at x = 60 both controls lie
    // under the mouse and both hear the move, but only the upper one is entered.
    Send(form, kMouseMove, {10, 10});
    EXPECT_EQ(std::exchange(below.events, {}), (std::vector{int(kMouseMove), int(kMouseEnter)}));
    Send(form, kMouseMove, {60, 10});
    EXPECT_EQ(std::exchange(below.events, {}), (std::vector{int(kMouseMove), int(kMouseLeave)}));
    EXPECT_EQ(std::exchange(above.events, {}), (std::vector{int(kMouseMove), int(kMouseEnter)}));
    above.answer = true;
    Send(form, kMouseButton, {60, 10});
    EXPECT_TRUE(below.events.empty());
    // The control with the mouse focus gets the move although another one covers it and would have
    // swallowed it.
    below.SetFocus();
    Send(form, kMouseMove, {60, 10});
    EXPECT_EQ(below.events, std::vector{int(kMouseMove)});
}

// What a control does to its form while it handles an event must not disturb the others.
TEST_F(FormTest, SurvivesControlsThatGoWhileTheyHandleAnEvent) {
    auto& first = Add<Recording>(1, {0, 0, 10, 10});
    auto& second = Add<Recording>(2, {0, 0, 10, 10});
    // Control 3 lies on top and hears the key first. It deletes itself and also 2, whose turn
    // would be next, so the form cannot go on with a neighbour it noted before.
    Add<Recording>(3, {0, 0, 10, 10}).onEvent = [this] {
        form.DeleteControl(3);
        form.DeleteControl(2);
    };
    (void)second;
    KeyEventData key = {};
    form.SendEvent(kKeyDown, &key);
    EXPECT_EQ(form.GetControls().size(), 1u);
    EXPECT_TRUE(first.events.empty());  // it was next to the one that went

    first.onEvent = [this] { form.RemoveAllControls(); };
    form.SendEvent(kKeyDown, &key);
    EXPECT_TRUE(form.GetControls().empty());
}

TEST_F(FormTest, TimersCountTicks) {
    auto& control = Add<Recording>(1, {0, 0, 10, 10});
    // The interval of 2 leaves two ticks out, so the timer fires on every third. The handler set
    // later removes it at tick 9, the second of the next run, so tick 12 stays silent and the sum
    // is 3.
    control.AddTimer(7, 2);
    TimerEventData tick = {};
    for (int i = 0; i < 7; ++i) form.SendEvent(kTimer, &tick);
    EXPECT_EQ(control.events.size(), 2u);  // on ticks 3 and 6
    control.onEvent = [&control] { control.RemoveTimer(7); };
    for (int i = 0; i < 7; ++i) form.SendEvent(kTimer, &tick);
    EXPECT_EQ(control.events.size(), 3u);
}

TEST_F(FormTest, PaintsOnlyWhatIsMarkedAndNotCovered) {
    struct Painted : Control {
        void Draw(Picture& picture) override {
            ++count;
            picture.FillRect(mRect.left, mRect.top, mRect.GetWidth(), mRect.GetHeight(), 0xff00ff00);
        }
        int count = 0;
    };
    auto& below = Add<Painted>(1, {10, 10, 20, 20});
    auto& above = Add<Painted>(2, {0, 0, 50, 50});
    below.SetTransparent(false);
    above.SetTransparent(false);
    above.SetLayer(4);
    // Both controls are opaque and the upper one covers the lower fully, so in this mode the lower
    // is not painted at all.
    form.SetRedrawMode(kSkipCovered);
    Open();
    EXPECT_EQ(below.count, 0);
    EXPECT_GT(above.count, 0);
    EXPECT_EQ(GetPixel({15, 15}), 0x00ff00u);
    above.count = 0;
    Tick(3);
    EXPECT_EQ(above.count, 0);
    // Hiding the cover uncovers the lower control and also the form's own ground, where (40, 40)
    // must lose its green.
    above.SetVisible(false);
    Tick(2);
    EXPECT_GT(below.count, 0);
    EXPECT_NE(GetPixel({40, 40}), 0x00ff00u);

    // What stands over the form's edge covers nothing beyond it.
    above.SetVisible(true);
    above.SetRect({0, 0, form.GetWidth() + 50, 50});
    // With no background the control alone makes up the opaque region, so its right edge shows
    // whether the 50 pixels outside were cut off.
    form.SetBackgroundKind(DETAIL::PanelItem::kNone);
    ZA::GP::Region covered;
    EXPECT_TRUE(form.GetOpaqueRegion(covered));
    EXPECT_EQ(covered.GetBounds().right, form.GetWidth());
}

TEST_F(FormTest, ForgetsTheKeyboardOfWhatGoes) {
    auto& text = Add<TextEditControl>(1, {0, 0, 100, 20});
    Open();
    Click({10, 10});
    Type("a");
    EXPECT_EQ(window->GetFormManager()->GetKeyboardCapture(), &text);
    form.DeleteControl(1);
    EXPECT_FALSE(window->GetFormManager()->GetKeyboardCapture());
    EXPECT_FALSE(program->app.keyboardCapture);
    // A field that was still held would be used here after its deletion.
    Type("b");
}

// However a form goes, a field deep inside it must not keep the keyboard.
TEST_F(FormTest, ForgetsTheKeyboardOfWhatIsNested) {
    struct Nest {
        StackedForm* stack;
        Form* page;
        SubFormControl* holder;
    };
    // Each removal takes the field away in another way. The page that is deleted directly also has
    // to leave its stack, as the stack owns its forms and would otherwise delete it a second time.
    const std::pair<const char*, void (*)(Nest&)> removals[] = {
        {"all pages", [](Nest& nest) { nest.stack->RemoveAllForms(); }},
        {"one page", [](Nest& nest) { nest.stack->RemoveForm(nest.page); }},
        {"deleted page", [](Nest& nest) { delete nest.page; }},
        {"another sub-form", [](Nest& nest) { nest.holder->SetFormResourceId(FormId::kPanelTools); }},
        {"deleted holder", [](Nest& nest) { nest.page->DeleteControl(nest.holder->GetId()); }},
        {"all forms", [](Nest& nest) { nest.stack->GetHost()->RemoveAllForms(); }},
    };
    FormManager& manager = *window->GetFormManager();
    // The manager is about to own its forms and delete them, so the fixture's form has to leave it
    // first.
    manager.RemoveForm(&form);
    manager.SetOwnsForms(true);
    for (const auto& [name, remove] : removals) {
        Nest nest = {new StackedForm, new Form, new SubFormControl};
        nest.stack->SetOwnsForms(true);
        manager.AddForm(nest.stack, {0, 0, 300, 200}, true);
        nest.stack->AddFormBelow(nest.page, true);
        nest.page->Initialize();
        nest.holder->SetRect({0, 0, 200, 100});
        nest.page->AddControl(nest.holder);
        auto* field = new TextEditControl;
        field->SetRect({0, 0, 100, 20});
        nest.holder->GetSubForm()->AddControl(field);
        if (!window->HasWindow()) Open();
        Tick(20);
        Click({10, 10});
        ASSERT_EQ(manager.GetKeyboardCapture(), field) << name;
        remove(nest);
        EXPECT_FALSE(manager.GetKeyboardCapture() || manager.GetKeyboardFocusControl()) << name;
        EXPECT_FALSE(program->app.keyboardCapture) << name;
        Type("b");
        Click({10, 10});
        Tick();
        manager.RemoveAllForms();
    }
}

// Who hears that an edit ends may delete anything, whatever has ended it.
TEST_F(FormTest, SurvivesWhatIsDeletedWhenAnEditEnds) {
    // The window sets isOpen in its constructor and clears it when it is deleted. isOpen lies
    // outside the window, so it can still be read after that. The manager comes from the window,
    // so window has to stand before manager.
    struct Nest {
        struct ShortLived : ZA::PVX::Window<PopupWindow> {
            explicit ShortLived(bool& isOpen) : mIsOpen(isOpen) { SetAutoDelete(mIsOpen = true); }
            ~ShortLived() override { mIsOpen = false; }
            bool& mIsOpen;
        };
        bool isOpen;
        ShortLived* window = new ShortLived(isOpen);
        FormManager& manager = *window->GetFormManager();
        StackedForm* stack = new StackedForm;
        Form* page = new Form;
        SubFormControl* holder = new SubFormControl;
        TextEditControl* field = new TextEditControl;
        ValueEditControl* other = new ValueEditControl;
        Form* form = nullptr;  // of both fields
    };
    using Act = void (*)(Nest&);
    const std::pair<const char*, Act> ends[] = {
        {"another edit",
         [](Nest& nest) {
             nest.other->EditAt({5, 25});
         }},
        {"another mouse focus", [](Nest& nest) { nest.other->SetFocus(); }},
        {"another keyboard focus", [](Nest& nest) { nest.form->SetKeyboardFocus(nest.other, true); }},
        {"a deleted field", [](Nest& nest) { nest.form->DeleteControl(1); }},
        {"deleted fields", [](Nest& nest) { nest.form->RemoveAllControls(); }},
        {"a hidden field", [](Nest& nest) { nest.field->SetVisible(false); }},
        {"a field to read", [](Nest& nest) { nest.field->SetReadOnly(true); }},
        {"its owner", [](Nest& nest) { nest.field->CommitEdit(); }},
        {"a hidden holder", [](Nest& nest) { nest.holder->SetVisible(false); }},
        {"a deleted holder", [](Nest& nest) { nest.page->DeleteControl(3); }},
        {"another sub-form", [](Nest& nest) { nest.holder->SetFormResourceId(FormId::kPanelTools); }},
        {"a hidden page", [](Nest& nest) { nest.stack->SetFormActive(nest.page, false); }},
        {"a deleted page", [](Nest& nest) { nest.stack->RemoveForm(nest.page); }},
        {"a deleted stack", [](Nest& nest) { nest.manager.RemoveForm(nest.stack); }},
        {"another window", [](Nest& nest) { nest.manager.HandleEvent(kFocusLost, nullptr); }},
        {"another window's mouse", [](Nest& nest) { nest.manager.HandleEvent(kCaptureLost, nullptr); }},
        {"a closed window", [](Nest& nest) { nest.window->Destroy(); }},
    };
    const std::pair<const char*, Act> deletions[] = {
        {"the field", [](Nest& nest) { nest.form->DeleteControl(1); }},
        {"the other field", [](Nest& nest) { nest.form->DeleteControl(2); }},
        {"both fields", [](Nest& nest) { nest.form->RemoveAllControls(); }},
        {"their holder", [](Nest& nest) { nest.page->DeleteControl(3); }},
        {"their page", [](Nest& nest) { nest.stack->RemoveForm(nest.page); }},
        {"all forms", [](Nest& nest) { nest.manager.RemoveAllForms(); }},
        {"the window", [](Nest& nest) { nest.window->Destroy(); }},
    };
    int32_t deleted = 0;
    const auto run = [&](bool isSelecting, int32_t heardEvent, Act end, Act remove) {
        Nest nest;
        nest.window->SetResourceManager(&resources);
        nest.manager.SetOwnsForms(true);
        nest.stack->SetOwnsForms(true);
        nest.manager.AddForm(nest.stack, {0, 0, 300, 200}, true);
        nest.stack->AddFormBelow(nest.page, true);
        nest.page->Initialize();
        nest.holder->SetId(3);
        nest.holder->SetRect({0, 0, 200, 100});
        nest.page->AddControl(nest.holder);
        nest.form = nest.holder->GetSubForm();
        nest.field->SetId(1);
        nest.field->SetRect({0, 0, 100, 20});
        nest.form->AddControl(nest.field);
        nest.other->SetId(2);
        nest.other->SetRect({0, 20, 100, 40});
        nest.other->textEditable = true;
        nest.form->AddControl(nest.other);
        WindowParams params;
        params.flags |= WindowParams::kPosition | WindowParams::kClientPosition;
        params.options = WindowParams::kBorderless;
        params.rect = {kWindow.x, kWindow.y, kWindow.x, kWindow.y};
        nest.window->Create(params);
        nest.window->Show(true);
        Tick();
        // With the button still down, the end comes in the middle of a selection; the release
        // follows further below.
        if (isSelecting)
            Press({10, 10});
        else
            Click({10, 10});
        Heard ends;
        bool isDone = false;
        ends.onEvent = [&](int32_t event, void* /*data*/) {
            // The removal may bring the same event again, so it runs once per nest. Another event
            // leaves isDone alone.
            if (event != heardEvent || std::exchange(isDone, true)) return;
            ++deleted;
            remove(nest);
        };
        // Listening starts after the click, so what the start of the edit tells does not set off
        // the removal.
        nest.field->AddListener(&ends);
        {
            const platform::Desktop::Hold event;
            end(nest);
        }
        Tick(20);
        if (isSelecting) Release({10, 10});
        Click({10, 30});
        Type("b");
        Tick();
        // The window may be gone already, and then nest.window must not be touched. If it is left,
        // closing it has to delete it, which clears isOpen.
        if (nest.isOpen) nest.window->Destroy();
        EXPECT_FALSE(nest.isOpen);
        EXPECT_FALSE(program->app.keyboardCapture);
    };
    for (const bool isSelecting : {false, true}) {
        for (const int32_t event : {kChanged, kEditEnded, kKeyboardFocusChanged}) {
            for (const auto& [ending, end] : ends) {
                for (const auto& [gone, remove] : deletions) {
                    SCOPED_TRACE(testing::Message() << gone << " when " << event << " tells that " << ending
                                                    << (isSelecting ? " ends a selection" : " ends an edit"));
                    run(isSelecting, event, end, remove);
                }
            }
        }
    }
    // 2 x 3 x 17 x 7 = 714 runs are made. A run in which the end does not bring the awaited event
    // deletes nothing, so this sees to it that enough of them did.
    EXPECT_GT(deleted, 300);
}

TEST_F(FormTest, AnEditEndsWithItsPage) {
    StackedForm stack;
    Form first, second;
    window->GetFormManager()->RemoveForm(&form);
    window->GetFormManager()->AddForm(&stack, {0, 0, 300, 200}, true);
    stack.AddFormBelow(&first, true);
    stack.LoadAndAddForm(&second, FormId::kPanelTools, false);
    first.Initialize();
    auto* field = new TextEditControl;
    field->SetRect({0, 0, 100, 20});
    field->AddListener(&heard);
    first.AddControl(field);
    Open();
    Click({10, 10});
    Type("a");
    // The page change has to commit the text with one kChanged, so the events of clicking and
    // typing are dropped first.
    heard.Take();
    stack.ShowPage(FormId::kPanelTools);
    EXPECT_EQ(std::ranges::count(heard.events, kChanged), 1);
    Type("b");
    EXPECT_EQ(field->GetText(), "a");
    EXPECT_FALSE(program->app.keyboardCapture);
}

TEST_F(FormTest, LettersOfOtherAlphabetsAreEditedWhole) {
    auto& field = Add<TextEditControl>(1, {0, 0, 200, 20});
    field.SetFont(FontId::kMenu);
    field.SetText(platform::FromUtf8("\u0411\u0430\u0441!"));
    EXPECT_EQ(field.GetItem().text.GetFont()->GetTextWidth(field.GetText()),
              field.GetItem().text.GetFont()->GetTextWidth("??\?!"));
    Open();
    Click({190, 10});
    // The caret starts at the end. Left and backspace take away the third letter, in front of the
    // exclamation mark, left and delete then the second, so the first letter and the mark stay.
    for (const int32_t key : {platform::kLeft, platform::kBackspace, platform::kLeft, platform::kDelete}) Key(key);
    EXPECT_EQ(platform::ToUtf8(field.GetText()), "\u0411!");
}

TEST_F(FormTest, EscapeEndsTheEditAndThenTheDialog) {
    ZA::PVX::Dialog dialog;
    dialog.SetResourceManager(&resources);
    window->GetFormManager()->RemoveForm(&form);
    dialog.GetFormManager()->AddForm(&form, {0, 0, 300, 200}, true);
    auto& field = Add<TextEditControl>(1, {0, 0, 100, 20});
    // Create does not return while the dialog is open, so what happens inside is queued before it.
    // The first escape ends just the edit, the second the dialog.
    program->display.Then([&] {
        field.StartEditingAt({5, 5});
        program->display.Key(platform::kEscape);
    });
    program->display.Then([&] {
        EXPECT_TRUE(dialog.IsVisible() && !field.IsEditing());
        program->display.Key(platform::kEscape);
    });
    bool isStuck = false;
    // This step gets its turn only if the dialog is still open after the second escape.
    program->display.Then([&] { isStuck = true; });
    EXPECT_TRUE(dialog.Create({}));
    EXPECT_FALSE(isStuck);
}
