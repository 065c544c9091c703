/*
 * Types into a text field and checks its text, the events it raises and, where lines wrap, the
 * pixels drawn. Edit puts a text in, opens the field with a click and drops the events so far, so
 * that a test hears only what follows. `committed` keeps the text of the last change reported,
 * which may differ from what the field shows while somebody types.
 */
#include "pvx/controls/TextEditControl.h"

#include "pvx/controls/SubFormControl.h"
#include "support/TestForms.h"
#include "uia/Clipboard.h"
#include "uia/display/InputEvent.h"
#include "uia/display/VirtualKey.h"

using namespace ZA::PVX;

namespace {

constexpr uint32_t kFont = 28;
using platform::kBackspace, platform::kEnter, platform::kEscape, platform::kEnd, platform::kHome, platform::kLeft,
    platform::kUp, platform::kRight, platform::kDown;

struct TextEditTest : FormsTest {
    TextEditTest() : field(Add<TextEditControl>(1, {0, 0, 100, 20})) {
        field.SetFont(kFont);
        heard.onEvent = [this](int32_t event, void* data) {
            if (event == kChanged) committed = static_cast<TextEventData*>(data)->text;
        };
        Open();
    }
    void Edit(const std::string& text) {
        field.SetText(text);
        Tick(20);  // no double click
        Click({2, 10});
        Key(kEnd, platform::kCtrlDown);
        heard.Take();
    }

    TextEditControl& field;
    std::string committed;
};

}  // namespace

TEST_F(TextEditTest, EnterCommitsAndEscapeRestores) {
    Edit("Glass");
    Type(" Horn");
    Key(kEnter);
    EXPECT_EQ(heard.Take(), (std::vector<int32_t>{kChanged, kEditEnded}));
    EXPECT_EQ(committed, "Glass Horn");
    Edit("Glass");
    Type("x");
    Key(kEscape);
    EXPECT_EQ(heard.Take(), std::vector<int32_t>{kEditEnded});
    EXPECT_EQ(field.GetText(), "Glass");
    Edit("Glass");
    Type(" Horn");
    // Handing out the text makes it the one that Escape goes back to, "Glass Horn" rather than
    // "Glass". The change itself isn't reported yet: CommitEdit does that later, without
    // kEditEnded, since the edit is over by then.
    field.HandleEvent(ZA::UIA::kTextWanted, nullptr);  // as saving does
    Type("x");
    Key(kEscape);
    EXPECT_EQ(field.GetText(), "Glass Horn");
    heard.Take();
    field.CommitEdit();
    EXPECT_EQ(heard.Take(), std::vector<int32_t>{kChanged});
    field.SetMultiLine(true);
    Edit("Glass");
    Type(" Horn");
    Key(kEscape);
    EXPECT_EQ(heard.Take(), (std::vector<int32_t>{kChanged, kEditEnded}));
    EXPECT_EQ(field.GetText(), "Glass Horn") << "only a single line is given up";
}

TEST_F(TextEditTest, ClicksElsewhereCommit) {
    Edit("a");
    Type("b");
    Click({200, 150});
    EXPECT_EQ(committed, "ab");
    EXPECT_FALSE(field.IsEditing());
}

TEST_F(TextEditTest, KeysMoveSelectAndDelete) {
    const uint32_t shift = platform::kShiftDown;
    const struct {
        std::vector<std::pair<int32_t, uint32_t>> keys;
        const char* text;  // of "abcde", the caret at its end, and then typing "x"
    } cases[] = {
        {{}, "abcdex"},
        {{{kLeft, 0}, {kLeft, 0}}, "abcxde"},
        {{{kLeft, shift}, {kLeft, shift}}, "abcx"},
        {{{kLeft, shift}, {kLeft, shift}, {kRight, 0}}, "abcdxe"},
        {{{kHome, 0}, {kBackspace, 0}}, "xabcde"},
        {{{kHome, shift}, {kBackspace, 0}}, "x"},
        {{{kHome, 0}, {0x2e, 0}}, "xbcde"},
    };
    // Two steps left with Shift select "de", which "x" replaces. Right then goes on from the
    // moving end, after "abc", and so comes behind "d", not to the end of the selection. At the
    // front Backspace has nothing to delete, while 0x2e deletes the letter behind the caret.
    for (const auto& c : cases) {
        Edit("abcde");
        for (const auto& [key, modifiers] : c.keys) Key(key, modifiers);
        Type("x");
        EXPECT_EQ(field.GetText(), c.text);
        Key(kEscape);
    }
}

TEST_F(TextEditTest, CopiesCutsAndPastes) {
    Edit("abcde");
    Key(kLeft);
    Key('A', platform::kCtrlDown);
    Key('X', platform::kCtrlDown);
    EXPECT_EQ(field.GetText(), "");
    Key('V', platform::kCtrlDown);
    Key('V', platform::kCtrlDown);
    EXPECT_EQ(field.GetText(), "abcdeabcde");
    // A single line has no place for the break, so it is pasted as a space.
    ZA::UIA::Clipboard::SetText("1\n2");
    Key('V', platform::kCtrlDown);
    EXPECT_EQ(field.GetText(), "abcdeabcde1 2");
    Key(kEscape);
    ZA::UIA::Clipboard::SetText("before");
    field.SetPassword(true);
    Edit("secret");
    Key(kHome, platform::kShiftDown);
    Key('C', platform::kCtrlDown);
    std::string text;
    ZA::UIA::Clipboard::GetText(text);
    EXPECT_EQ(text, "before");
}

TEST_F(TextEditTest, NewValuesDontDisturbTyping) {
    Edit("old");
    Type("er");
    // The value from before the typing is no news, so "older" stays. A different one replaces it,
    // and Escape then goes back to "new".
    field.UpdateText("old");
    EXPECT_EQ(field.GetText(), "older");
    field.UpdateText("new");
    Type("er");
    Key(kEscape);
    EXPECT_EQ(field.GetText(), "new");
}

TEST_F(TextEditTest, TypingHasAnUndoOfItsOwn) {
    const auto press = [this](int32_t key) { return Key(key, platform::kCtrlDown), field.GetText(); };
    Edit("Glass");
    Type(" Horn");
    // The five characters typed are undone together, and a second undo finds nothing more. Typing
    // after an undo drops what could be redone, and a new edit starts without any history.
    EXPECT_EQ(press('Z'), "Glass");
    EXPECT_EQ(press('Z'), "Glass");
    EXPECT_EQ(press('Y'), "Glass Horn");
    press('Z');
    Type("es");
    EXPECT_EQ(press('Y'), "Glasses");
    Key(kEnter);
    EXPECT_EQ(committed, "Glasses");
    Edit("next");
    EXPECT_EQ(press('Y'), "next");
}

TEST_F(TextEditTest, LinesWrapAtWords) {
    field.SetMultiLine(true);
    const int32_t word = field.GetFont()->GetTextWidth("wwww ");
    const auto getLines = [&](const char* text) {
        field.SetText(text);
        const auto size = field.GetPreferredSize(0, 0, word + 2 + 6 + 2, 0);
        return (size.height - 8) / field.GetLineStep();
    };
    EXPECT_EQ(getLines("wwww wwww wwww"), 3);
    EXPECT_EQ(getLines("wwww\nw\n"), 2);
    // With no space to break at, the letters go on in the next line. Ten of them need two lines,
    // or three if they are wider than twice the room.
    EXPECT_EQ(getLines("wwwwwwwwww"), 2 + (field.GetFont()->GetTextWidth("wwwwwwwwww") > 2 * word));
}

// A form inside a control goes with it, also while somebody types there.
TEST_F(TextEditTest, AFieldThatIsGoneGetsNoKeys) {
    auto& holder = Add<SubFormControl>(2, {0, 50, 100, 80});
    auto* inner = new TextEditControl;
    inner->SetRect({0, 0, 100, 20});
    inner->SetFont(kFont);
    holder.GetSubForm()->AddControl(inner);
    Click({5, 60});
    Type("a");
    ASSERT_TRUE(inner->IsEditing());
    ASSERT_TRUE(program->app.keyboardCapture);
    // The inner field goes with its holder while the program still sends it the keys. That has to
    // end here, or the next letter would go to a control that is gone.
    form.DeleteControl(2);
    EXPECT_FALSE(program->app.keyboardCapture);
    Type("b");
}

// However far into a word the end of the line comes, the whole word moves on.
TEST_F(TextEditTest, NoLetterIsLostWhereLinesWrap) {
    field.SetRect({0, 0, 300, 80});
    field.SetMultiLine(true);
    field.SetReadOnly(true);
    const auto draw = [&](const std::string& text) {
        field.SetText(text);
        Tick(2);
        std::vector<uint32_t> pixels;
        for (int32_t y = 0; y < 60; ++y)
            for (int32_t x = 0; x < 60; ++x) pixels.push_back(GetPixel({x, y}));
        return pixels;
    };
    // The break is given here, and at widths from 46 to 52 it has to come at the same place by
    // wrapping. Equal pixels mean that no letter was cut or left behind.
    const std::vector<uint32_t> broken = draw("as a\npitch: C");
    for (int32_t width = 46; width < 54; width += 2) {
        field.SetRect({0, 0, width, 80});
        EXPECT_TRUE(draw("as a pitch: C") == broken) << width;
    }
}

TEST_F(TextEditTest, ArrowsWalkThroughLines) {
    field.SetRect({0, 0, 200, 100});
    field.SetMultiLine(true);
    Edit("one\ntwo\nthree");
    // "two" is shorter than "three", so the caret ends behind it. Further down, Left from the
    // front of a line goes to the end of the one above.
    Key(kUp);
    Type("x");
    EXPECT_EQ(field.GetText(), "one\ntwox\nthree");
    Key(kHome);
    Key(kLeft);
    Type("y");
    EXPECT_EQ(field.GetText(), "oney\ntwox\nthree");
    Key(kDown);
    Key(kDown);
    Key(kEnd);
    Key(kEnter);
    Type("z");
    EXPECT_EQ(field.GetText(), "oney\ntwox\nthree\nz");
}

TEST_F(TextEditTest, ASlowClickBesideTheThumbTurnsOnePageAndAHeldButtonMore) {
    field.SetRect({0, 0, 200, 100});
    field.SetMultiLine(true);
    field.SetText(std::string(100, '\n'));
    Tick();
    const TPoint track = kWindow + TPoint{195, 90};
    Do([&](auto& display) { display.Press(track); });
    const int32_t page = field.GetScrollPosition().y;
    EXPECT_LT(page, 0);
    Tick(10);
    // The first page comes with the press; the repeat begins somewhere between 10 and 20 ticks
    // later. Lower positions are further down.
    EXPECT_EQ(field.GetScrollPosition().y, page);
    Tick(10);
    EXPECT_LT(field.GetScrollPosition().y, page);
    Do([&](auto& display) { display.Release(track); });
}
