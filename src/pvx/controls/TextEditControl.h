#pragma once
#include <string>

#include "pvx/controls/ScrollablePaneControl.h"
#include "pvx/controls/TypedTextControl.h"

namespace ZA::PVX {

// A text field: one line that scrolls sideways, or wrapped lines with a scroll bar.
class TextEditControl : public TypedTextControl<ScrollablePaneControl> {
public:
    static const char* GetKindName() { return "TextEdit"; }

    TextEditControl() { mFocusable = true; }

    void SetMultiLine(bool on);
    void SetDisplayOption(bool on) { SetMultiLine(on); }
    void SetReadOnly(bool on);  // ends an open edit
    void SetPassword(bool on);
    void SetTrimWrappedSpaces(bool on);
    bool IsMultiLine() const { return mMultiLine; }
    bool IsReadOnly() const { return mReadOnly; }

    // Shows a new value; what the user types survives when it is the one that the edit began with.
    void UpdateText(const std::string& text);

    // What the text needs. Limits of 0 or less mean none.
    Size GetPreferredSize(int32_t minWidth, int32_t minHeight, int32_t maxWidth, int32_t maxHeight);

    bool StartEditingAt(TPoint point);  // false when the point lies outside
    void CommitEdit() { FinishEdit(0, nullptr); }
    bool IsEditing() const override { return mEditState != kIdle; }

    bool HandleEvent(int event, void* data) override;
    void AttachToForm(Form* form) override;
    void DetachFromForm() override;
    void Draw(ZA::UIA::Picture& picture) override;
    void OnFocusLost() override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;
    Size GetContentSize() override;
    int32_t GetLineStep() override;

protected:
    void OnLookChanged() override;
    void FinishEdit(int event, void* data) override;
    void TakeTyped(const std::string& typed) override { TellTyped(kChanged, typed); }
    void TellUndone(const std::string& typed) override { TellTyped(kTypingUndone, typed); }

private:
    enum EditState : int32_t { kIdle, kEditing, kSelecting };

    struct Line {
        int32_t index = 0;
        int32_t start = 0;
        int32_t length = 0;  // with its line break and the spaces before a wrap
        int32_t width = 0;
        int32_t next = -1;      // start of the line after it; -1: none
        bool hasBreak = false;  // of its own, not a wrap

        int32_t GetTextEnd() const { return start + length - hasBreak; }
    };

    int32_t GetCharWidth(const char* letter) const;
    int32_t GetWidthOf(int32_t from, int32_t to) const;
    Line ReadLine(int32_t start, int32_t widthLimit = 0) const;  // 0: the view
    Line GetFirstLine(int32_t widthLimit = 0) const { return ReadLine(0, widthLimit); }
    bool NextLine(Line& line, int32_t widthLimit = 0) const;
    int32_t CountLines(int32_t widthLimit = 0) const;
    Line GetCaretLine() const;
    int32_t GetLineOffset(const Line& line) const;  // of centred and right-aligned text
    int32_t GetHeightForWidth(int32_t width);
    void TellTyped(int32_t event, const std::string& typed);
    void ScrollToLine(int32_t index);
    void ScrollToCaretLine() { ScrollToLine(GetCaretLine().index); }

    void DrawLines(ZA::UIA::Picture& picture);
    void DrawLine(ZA::UIA::Picture& picture, const Line& line, const std::string& text, int32_t x, int32_t y,
                  int32_t height);
    std::string GetShownText() const;
    TRect GetTextRect() const { return mItem.GetTextRect(mRect); }

    bool OnMouse(int event, void* data);
    bool OnKey(void* data);
    bool OnCharacter(uint8_t character);
    bool MoveByKey(int32_t key, uint32_t modifiers);
    int32_t GetMoveTarget(int32_t key, bool ctrl, bool& atLineEnd) const;
    void MoveVertically(bool down, bool shift);
    void PlaceCaret(TPoint point);
    void PlaceInLine(const Line& line, int32_t x);  // from the start of the line
    void BeginEdit();
    void EnterKeyboardEditing();
    void CancelEdit();

    bool mMultiLine = false;
    bool mReadOnly = false;
    bool mPassword = false;
    int32_t mEditState = kIdle;
    bool mCaretAtLineEnd = false;  // at a wrap the caret shows at the end of the upper line
    bool mCommitting = false;
    bool mTrimWrappedSpaces = false;

    // Old records set the look of the font itself, once it is there.
    bool mHasFontLook = false;
    uint32_t mHighlightGlyphs = 0;
    uint32_t mCaretColour = 0;
    uint32_t mCaretPicture = 0;
};

}  // namespace ZA::PVX
