#pragma once
#include <algorithm>
#include <string>

#include "pvx/controls/LineEditor.h"
#include "pvx/controls/TextPanelControl.h"
#include "uia/Clipboard.h"
#include "uia/Events.h"

namespace ZA::PVX {

// What fields for texts and for numbers share while somebody types into them.
template <class Base>
class TypedTextControl : public TextPanelControl<Base> {
public:
    virtual bool IsEditing() const = 0;

    void AttachToForm(Form* form) override {
        TextPanelControl<Base>::AttachToForm(form);
        if (!mBlinks) this->AddTimer(0, 10);
        mBlinks = true;
    }
    void DetachFromForm() override {
        if (mBlinks) this->RemoveTimer(0);
        mBlinks = false;
        mEditor.Reset();
        TextPanelControl<Base>::DetachFromForm();
    }

    bool isCell = false;  // of a list, which takes it only when the edit ends

protected:
    virtual void FinishEdit(int event, void* data) = 0;    // takes what is typed
    virtual void TakeTyped(const std::string& typed) = 0;  // and the edit goes on
    virtual void TellUndone(const std::string& /*typed*/) {}

    void BlinkCaret() {
        if (!IsEditing()) return;
        mCaretShown = !mCaretShown;
        this->Invalidate();
    }
    void TellEdit(int32_t notification, int event, void* data) {
        ControlEventData record = {event, data};
        this->Notify(notification, &record);
    }
    void SetEditedText(const std::string& text) {
        this->mItem.text.SetText(text);
        if (IsEditing()) mEditor.Limit(text);
        this->Invalidate();
    }

    // The text stays as it was typed. An edit that is given up later goes back to what was made of it.
    bool HandInText() {
        const std::string typed = this->GetText();
        const LineEditor editor = mEditor;
        if (isCell)
            FinishEdit(ZA::UIA::kTextWanted, nullptr);  // the list opens its cell again
        else if (typed != mSavedText)
            TakeTyped(typed);
        if (!IsEditing()) return true;
        mSavedText = this->GetText();
        SetEditedText(typed);
        mEditor = editor;
        return true;
    }

    // What is pressed together with Ctrl.
    bool OnShortcut(int32_t key, bool isSecret = false, bool hasLines = false) {
        std::string text = this->GetText();
        switch (key) {
            case 'A':
                mEditor.SelectAll(text);
                this->Invalidate();
                return true;
            case 'X':
            case 'C':
                if (isSecret || !mEditor.HasSelection()) return true;
                ZA::UIA::Clipboard::SetText(mEditor.GetSelected(text).c_str());
                if (key == 'X' && mEditor.DeleteSelection(text)) SetEditedText(text);
                return true;
            case 'V': {
                std::string pasted;
                if (!ZA::UIA::Clipboard::HasText() || !ZA::UIA::Clipboard::GetText(pasted)) return true;
                if (!hasLines) std::ranges::replace(pasted, '\n', ' ');
                mEditor.Insert(text, pasted);
                SetEditedText(text);
                return true;
            }
            case 'Z':
            case 'Y': {  // typing has its own undo: the document's would take back an older edit
                const std::string other = key == 'Z' ? mSavedText : mEditor.takenBack;
                const bool isUnchanged = text == mSavedText;
                if (key == 'Z' ? isUnchanged : !isUnchanged || other.empty()) return true;
                if (key == 'Z') TellUndone(text);
                if (!IsEditing()) return true;
                mEditor.Reset();
                mEditor.takenBack = text;
                SetEditedText(other);
                return true;
            }
            default: return false;
        }
    }

    std::string mSavedText;  // what the edit began with
    LineEditor mEditor;
    bool mCaretShown = false;

private:
    bool mBlinks = false;
};

}  // namespace ZA::PVX
