#pragma once
#include <cstdint>
#include <vector>

#include "tools/TRect.h"
#include "uia/Handles.h"
#include "uia/Size.h"

namespace ZA::PVX {

class Control;
class Form;
class ManagerContainer;

// Holds forms at rectangles: brings them events in their own coordinates and carries their requests towards the
// window. Containers nest; at the top stands a form manager. Inactive forms are neither drawn nor hit nor ticked.
class FormContainer {
public:
    using Size = ZA::UIA::Size;
    static constexpr uint32_t kMaxForms = 64;

    FormContainer() = default;
    FormContainer(const FormContainer&) = delete;
    FormContainer& operator=(const FormContainer&) = delete;
    virtual ~FormContainer();

    virtual void SetHost(FormContainer* host) { mContainerHost = host; }
    virtual bool HandleEvent(int event, void* data) { return DispatchEvent(event, data); }

    // All of these answer the new number of forms; a full container takes no more.
    virtual uint32_t AddForm(Form* form, const TRect& rect, bool active);
    virtual uint32_t AddFormBelow(Form* form, bool active);  // the others
    virtual uint32_t LoadAndAddFormAt(Form* form, int32_t formId, const TRect& rect, bool active);
    virtual uint32_t LoadAndAddForm(Form* form, int32_t formId, bool active);
    virtual void RemoveForm(Form* form);
    virtual void RemoveAllForms();

    virtual void FormsChanged(Form* form) { InvalidateForms(form); }
    virtual void SetFormActive(Form* form, bool active);
    virtual void SwapActiveForms(Form* toDeactivate, Form* toActivate);
    virtual void SetFormSize(Form* form, int32_t width, int32_t height);

    // Requests of the forms.
    virtual void ControlEnabledChanged(Control* control) = 0;
    virtual void ControlVisibilityChanged(Control* control) = 0;
    virtual void RequestKeyboardFocus(Control* control, Form* form, bool take) = 0;
    virtual void SetKeyboardCapture(Control* control, bool on) = 0;
    virtual void FormOpaqueRegionChanged() {}
    virtual bool SetCaptureForm(Form* form);
    virtual bool ReleaseCaptureForm();
    virtual void SetCursor(Form* form, ZA::UIA::CursorHandle /*cursor*/) { mCursorOwner = form; }
    virtual void ResetCursor() { mCursorOwner = nullptr; }
    virtual void DropKeyboardCapture();
    virtual void SyncFormSize(Form* form);
    virtual void EndEditsIn(const Form* form);  // it is hidden: what has the keyboard in it, however deep, gives it up
    // What goes is forgotten with all that is nested in it, wherever it held the mouse, the keyboard or the cursor, up
    // to the window.
    virtual void ForgetControl(Control* control);
    virtual void ForgetForm(Form* form);

    virtual void InvalidateForms(Form* form);
    virtual void TickForms(void* data);

    virtual void FormRectToContainer(const Form* form, TRect& rect) const;
    virtual void FormPointToContainer(const Form* form, TPoint& point) const;
    virtual void ContainerPointToForm(const Form* form, TPoint& point) const;
    virtual bool FormRectToScreen(Form* form, TRect& rect) = 0;
    virtual bool FormRectToWindow(Form* form, TRect& rect) = 0;
    virtual bool FormPointToScreen(Form* form, TPoint& point) = 0;
    virtual bool FormPointToWindow(Form* form, TPoint& point) = 0;
    virtual ManagerContainer* GetManagerContainer();

    virtual Control* FindAutomationControlAt(int32_t x, int32_t y, int32_t& index);
    virtual Control* FindAutomationControl(int32_t index);

    virtual bool DispatchEvent(int event, void* data);
    virtual bool RouteMouseEvent(int event, void* data);

    Form* GetForm(uint32_t index) const { return mEntries[index].form; }
    uint32_t GetFormCount() const { return static_cast<uint32_t>(mEntries.size()); }
    Form* FindFormAt(TPoint point) const;
    bool Broadcast(int event, void* data, bool stopAtFirst);
    void EnsureResourceManager(Form* form);
    void SetFormPosition(Form* form, TPoint position);
    void SetOwnsForms(bool owns) { mOwnsForms = owns; }
    FormContainer* GetContainerHost() const { return mContainerHost; }

    virtual void OnFormDeleted(Form* form);  // called by its destructor

protected:
    struct Entry {
        Form* form;
        TRect rect;
    };
    Entry* FindEntry(const Form* form);
    const Entry* FindEntry(const Form* form) const { return const_cast<FormContainer*>(this)->FindEntry(form); }
    bool SendToForm(Form* form, int event, void* data, int32_t& x, int32_t& y);  // with the point converted

    FormContainer* mContainerHost = nullptr;
    std::vector<Entry> mEntries;  // in the order in which they came
    bool mOwnsForms = false;      // deletes what it removes
    int32_t mTickNesting = 0;
    int32_t mUpdateLock = 0;  // above 0 nothing is painted
    Form* mCaptureForm = nullptr;
    Form* mHoverForm = nullptr;
    Form* mCursorOwner = nullptr;
};

}  // namespace ZA::PVX
