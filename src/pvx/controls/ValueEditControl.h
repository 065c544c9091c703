#pragma once
#include <string>

#include "pvx/controls/TypedTextControl.h"

namespace ZA::PVX {

// A number that is dragged, stepped with the keys or typed.
class ValueEditControl : public TypedTextControl<Control> {
public:
    enum ValueType : int32_t { kFloat, kInteger, kMidiNote, kMidiChannel, kDouble };
    enum DragMode : int32_t { kNoDrag, kLinear, kLogarithmic };

    static const char* GetKindName() { return "ValueEdit"; }

    ValueEditControl();

    const ControlValue& GetValue() const { return mValue; }
    // Limits the value and shows it. With notify the listeners get kChanged, whether it changed or not.
    void SetValue(const ControlValue& value, bool notify = false, int32_t event = 0, void* data = nullptr,
                  bool final = true);
    void SetMinimum(const ControlValue& minimum);
    void SetMaximum(const ControlValue& maximum);
    const ControlValue& GetMinimum() const { return mMinimum; }
    const ControlValue& GetMaximum() const { return mMaximum; }
    void SetValueType(int32_t type);  // converts limits and format
    int32_t GetValueType() const { return mValueType; }
    // For printf, with one conversion, which is made to fit the value type. Empty: the type's own.
    void SetFormat(const std::string& format);
    void SetDragMode(int32_t mode) { mDragMode = mode; }

    void CommitEdit();
    bool EditAt(TPoint point);  // opens a text edit when the point lies inside
    bool IsEditing() const override { return mEditState == kEditing || mEditState == kSelecting; }

    virtual std::string FormatValue(const ControlValue& value) const;

    bool HandleEvent(int event, void* data) override;
    void DetachFromForm() override;
    void Draw(ZA::UIA::Picture& picture) override;
    void OnFocusLost() override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;

    // Taken as they are at the next event or drawing.
    bool keyStepping = false;
    bool textEditable = false;
    bool blankZero = false;  // zero shows as an empty text
    float dragStep = 0.2f;   // a pixel; of log10 in logarithmic mode

protected:
    void OnLookChanged() override;
    void FinishEdit(int event, void* data) override { EndTextEdit(true, event, data); }
    void TakeTyped(const std::string& typed) override { Parse(typed, 0, nullptr); }

private:
    enum EditState : int32_t { kIdle, kEditing, kSelecting, kDragging };

    ControlValue Limit(const ControlValue& value) const;
    bool HasZeroInside() const;

    bool OnMouse(int event, void* data);
    bool OnIdleButton(void* data);
    bool OnEditButton(void* data);
    void StartDrag(const void* data);
    void Drag(void* data);
    void EndDrag(void* data);

    bool OnKey(int event, void* data);
    bool StepByKey(void* data);
    bool OnEditKey(void* data);
    void OnCharacter(uint8_t character);
    void BeginTextEdit(int event, void* data);
    void EndTextEdit(bool commit, int event, void* data);
    void Parse(const std::string& text, int event, void* data);
    TRect GetTextRect() const { return mItem.GetTextRect(mRect); }

    std::string mFormat = "%g";
    int32_t mEditState = kIdle;
    bool mEditTold = false;  // the listeners know of the open edit
    int32_t mValueType = kFloat;
    ControlValue mValue;
    ControlValue mMinimum;
    ControlValue mMaximum = ControlValue::FromFloat(1);
    bool mFineDrag = false;
    int32_t mDragStartY = 0;
    ControlValue mDragStartValue;
    int32_t mDragMode = kLinear;
};

}  // namespace ZA::PVX
