/*
 * Declares the controls that dialogs are put together from; DialogBox::Add creates and owns them
 * and sets the box pointer they draw and act through. The owner gives each one a rect, fills it
 * with SetText or SetRows, and hears of the user's doings through its std::function members, which
 * may be left empty except for a button's action. Each control keeps its own state and reads the
 * shared focus from the box.
 */
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "uia/display/dialogs/DialogBox.h"

namespace platform {

class PushButton final : public DialogControl {
public:
    PushButton(const std::string& text, std::function<void()> action) : mText(text), mAction(std::move(action)) {}
    static int32_t GetWidthFor(const std::string& text);
    static constexpr int32_t kHeight = 24;

    void Draw(ZA::UIA::Picture& picture) const override;
    void OnPress(TPoint, bool) override { SetDown(true); }
    // Dragging off the button raises it and dragging back lowers it again, so it shows whether
    // letting go would act.
    void OnDrag(TPoint point) override { SetDown(rect.Contains(point)); }
    void OnRelease(TPoint point) override;
    bool OnKey(int32_t virtualKey, uint32_t modifiers) override;

    const std::string& GetText() const { return mText; }
    // Draw uses this for the frame; what Enter does is set apart from it, in the box's onEnter.
    bool isDefault = false;

private:
    void SetDown(bool down);

    std::string mText;
    std::function<void()> mAction;
    bool mDown = false;
};

// One line of text. While it is typed, `complete` may offer the rest of a longer one.
class TextField final : public DialogControl {
public:
    static constexpr int32_t kHeight = 24;

    void Draw(ZA::UIA::Picture& picture) const override;
    void OnPress(TPoint point, bool isDouble) override;
    void OnDrag(TPoint point) override;
    bool OnKey(int32_t virtualKey, uint32_t modifiers) override;
    void OnChar(char character) override;
    void OnFocus(bool gained) override;

    const std::string& GetText() const { return mText; }
    // Without an offer that the user hasn't accepted by moving the caret.
    std::string GetTyped() const { return mIsOffering ? mText.substr(0, mCaret) : mText; }
    void SetText(const std::string& text);
    void Select(size_t from, size_t to);

    // Gets the whole text and answers with the whole longer one, which must begin with as many
    // bytes as were typed. An answer that is no longer means no offer.
    std::function<std::string(const std::string&)> complete;
    // Called after typing, deleting and pasting, before an offer is added; not after SetText or
    // Select.
    std::function<void()> onChange;

private:
    size_t FindPosition(int32_t x) const;
    void MoveTo(size_t position, bool select);
    void Replace(const std::string& text);
    size_t GetStart() const { return std::min(mCaret, mAnchor); }
    size_t GetEnd() const { return std::max(mCaret, mAnchor); }

    std::string mText;
    // The selection lies between mCaret and mAnchor, either of which may come first; equal means
    // none. Both are byte positions within mText.
    size_t mCaret = 0;
    size_t mAnchor = 0;
    bool mIsOffering = false;  // what is selected came from `complete`
    // Pixels by which the text is shifted left. Mutable because Draw, which is const, settles it,
    // and FindPosition reads it.
    mutable int32_t mScroll = 0;
};

// Cells follow the order of the columns. There must be at least one: typed letters are compared
// with the first.
struct ListRow {
    std::vector<std::string> cells;
    bool isFolder = false;
};

// Rows with one or more columns, one of them selected.
class ListBox final : public DialogControl {
public:
    struct Column {
        std::string title;
        int32_t width = 0;  // 0: what is left
        bool alignRight = false;
    };
    // Needs at least one column, since HasTitles looks at the first. That one's title decides
    // whether the list has a title strip at all.
    explicit ListBox(std::vector<Column> columns) : mColumns(std::move(columns)) {}

    void Draw(ZA::UIA::Picture& picture) const override;
    void OnPress(TPoint point, bool isDouble) override;
    void OnDrag(TPoint point) override;
    void OnRelease(TPoint) override { mDragsThumb = false; }
    // Positive notches go towards the first row; the selection stays where it is, even out of
    // sight.
    void OnWheel(int32_t notches) override { ScrollTo(mFirst - notches); }
    bool OnKey(int32_t virtualKey, uint32_t modifiers) override;
    void OnChar(char character) override;

    void SetRows(std::vector<ListRow> rows, int32_t selected = -1);
    const std::vector<ListRow>& GetRows() const { return mRows; }
    int32_t GetSelected() const { return mSelected; }
    // Tells onSelect even when the row was selected already, unless tell is false.
    void Select(int32_t row, bool tell = true);
    int32_t GetSortColumn() const { return mSortColumn; }
    bool IsSortedDown() const { return mSortDown; }

    std::function<void()> onSelect;
    std::function<void()> onOpen;  // double click, Enter
    // The list doesn't sort by itself: the owner reads GetSortColumn and IsSortedDown and calls
    // SetRows with the rows in the new order.
    std::function<void()> onSort;  // a column's title was clicked

private:
    bool HasTitles() const { return !mColumns.front().title.empty(); }
    TRect GetRowArea() const;
    int32_t GetNumVisible() const;
    TRect GetThumb() const;
    std::vector<int32_t> GetColumnStarts() const;
    void ScrollTo(int32_t first);

    std::vector<Column> mColumns;
    std::vector<ListRow> mRows;
    int32_t mSelected = -1;
    // The row at the top of the area, kept by ScrollTo so that no page is left half empty.
    int32_t mFirst = 0;
    int32_t mSortColumn = 0;
    bool mSortDown = false;
    bool mDragsThumb = false;
    // How far below the thumb's top it was gripped, so that it doesn't jump to the pointer when a
    // drag begins.
    int32_t mThumbGrip = 0;
    // The letters typed so far in lower case, forgotten after a pause.
    std::string mTyped;
    uint32_t mTypedAt = 0;
};

// A field that opens a menu of choices.
class ChoiceField final : public DialogControl {
public:
    ChoiceField(std::vector<std::string> choices, int32_t chosen) : mChoices(std::move(choices)), mChosen(chosen) {}

    void Draw(ZA::UIA::Picture& picture) const override;
    void OnPress(TPoint, bool) override { Open(); }
    // Moves by one choice however many notches come at once.
    void OnWheel(int32_t notches) override { Choose(mChosen - (notches > 0 ? 1 : -1)); }
    bool OnKey(int32_t virtualKey, uint32_t modifiers) override;

    int32_t GetChosen() const { return mChosen; }
    std::function<void()> onChange;

private:
    void Open();
    void Choose(int32_t choice);

    std::vector<std::string> mChoices;
    int32_t mChosen;
};

}  // namespace platform
