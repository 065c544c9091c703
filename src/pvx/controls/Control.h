#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "pvx/base/ControlEvents.h"
#include "pvx/base/ControlListener.h"
#include "tools/TRect.h"
#include "uia/EventTarget.h"
#include "uia/Handles.h"

namespace ZA::GP {
class BinaryStream;
class Region;
}  // namespace ZA::GP
namespace ZA::UIA {
class Picture;
}

namespace ZA::PVX {

namespace DETAIL {
class PanelItem;
class TextItem;
class TextPanelItem;
}  // namespace DETAIL
class Form;
class FormContainer;
class FontManager;
class PictureManager;

void SetDefaultInvalidateFlags(uint32_t flags);

// A rectangle of a form that draws itself, takes events and tells its listeners what the user did. Its form owns it.
// While it isn't attached to a form, whatever needs one does nothing.
class Control : public ZA::UIA::EventTarget {
public:
    // How the edges follow a resized form: one of these for the width, one times 16 for the height.
    enum Anchor : uint32_t { kFixed, kStretch, kMove, kCentred };
    static constexpr uint32_t kTopLayer = 7;

    Control() = default;
    Control(const Control&) = delete;
    Control& operator=(const Control&) = delete;
    ~Control() override = default;

    bool SendEvent(int event, void* data) override;
    bool HandleEvent(int event, void* data) override;

    virtual void SetId(int32_t id);
    virtual void SetLayer(uint32_t layer);  // 0 to 7; anything above counts as 6
    virtual void BringToFront();
    virtual void SetRect(const TRect& rect);
    virtual bool IsTransparent() const { return mTransparent; }
    virtual bool GetOpaqueRegion(ZA::GP::Region& region);
    virtual void SetEnabled(bool enabled);
    virtual void SetVisible(bool visible);

    // The host-automation parameter behind the control; -1 when there is none.
    virtual bool HasAutomationIndex() { return GetAutomationIndex(false) >= 0; }
    virtual int32_t GetAutomationIndex(bool ignore) { return ignore ? -1 : mAutomationIndex; }
    virtual int32_t GetAutomationIndexAt(int32_t /*x*/, int32_t /*y*/) { return GetAutomationIndex(false); }
    virtual bool IsAutomationIndex(int32_t index);
    virtual void SetAutomationIndex(int32_t index) { mAutomationIndex = index; }
    virtual void SetUserValue(int32_t which, int32_t value);
    virtual int32_t GetUserValue(int32_t /*which*/) { return mUserValue; }

    // Marks only; the window paints on its next tick. 0 stands for the default flags.
    virtual void Invalidate(uint32_t flags = 0);
    virtual bool GetDirtyRegion(ZA::GP::Region& region, uint32_t flags);
    virtual void ClearDirty() { mDirtyFlags = 0; }

    virtual void AttachToForm(Form* form);
    virtual void DetachFromForm();
    virtual void Update() {}  // the form was placed in a window

    virtual void Draw(ZA::UIA::Picture& picture);  // in form coordinates, clipped
    virtual bool Paint(ZA::UIA::Picture& picture, const ZA::GP::Region& region);
    virtual void OnFocusLost() {}  // an open edit ends

    virtual void AddListener(ControlListener* listener);
    virtual void RemoveListener(ControlListener* listener);

    virtual bool ReadResource(ZA::GP::BinaryStream& stream);
    virtual bool WriteResource(ZA::GP::BinaryStream& stream);

    virtual FormContainer* GetFormContainer() { return nullptr; }  // of a control that holds forms

    virtual bool Notify(int32_t event, void* data, bool stopAtFirst = false);
    virtual bool NotifyPoint(int32_t x, int32_t y);

    // While a control has the focus it gets every mouse event of its form, and the window holds the mouse.
    void SetFocus();
    void ReleaseFocus();  // whichever control of the form has it
    bool HasFocus() const;

    void SetCursor(ZA::UIA::CursorHandle cursor);
    void ResetCursor();

    void CaptureKeyboard();  // while a text is edited
    void ReleaseKeyboard();
    void SetHasKeyboardFocus(bool hasFocus);  // called by the form manager

    uint32_t TakeDirtyFlags();

    // Event kTimer comes on every (period + 1)th tick of the window.
    void AddTimer(int32_t key, int32_t period);
    void RemoveTimer(int32_t key);

    void PointToScreen(TPoint& point) const;
    void PointToWindow(TPoint& point) const;

    const std::string& GetTypeName() const { return mTypeName; }
    void SetTypeName(const std::string& name) { mTypeName = name; }
    const std::string& GetClassName() const { return mClassName; }
    void SetClassName(const std::string& name) { mClassName = name; }
    const TRect& GetRect() const { return mRect; }
    int32_t GetId() const { return mId; }
    uint32_t GetLayer() const { return mLayer; }
    uint32_t GetAnchor() const { return mAnchor; }
    void SetAnchor(uint32_t anchor) { mAnchor = anchor; }
    void SetTransparent(bool transparent) { mTransparent = transparent; }
    void SetFocusable(bool focusable) { mFocusable = focusable; }
    bool HasKeyboardFocus() const { return mHasKeyboardFocus; }
    bool IsEnabled() const { return mEnabled; }
    bool IsVisible() const { return mVisible; }
    Form* GetOwnerForm() const { return mForm; }

    // Deletes the control once no event is handled any more. Until then it only lacks its form and its listeners.
    virtual void Dispose();

protected:
    PictureManager* GetPictureManager() const;
    FontManager* GetFontManager() const;

    // Resources of the control's items, through the managers of its form. Setters answer whether something changed.
    bool LoadItem(DETAIL::TextPanelItem& item) const;
    void ReleaseItem(DETAIL::TextPanelItem& item) const;
    bool LoadItem(DETAIL::PanelItem& item) const;
    void ReleaseItem(DETAIL::PanelItem& item) const;
    bool SetItemFont(DETAIL::TextItem& item, uint32_t fontId) const;
    bool SetItemPicture(DETAIL::PanelItem& item, uint32_t pictureId) const;

    std::string mTypeName;
    std::string mClassName;
    TRect mRect;
    int32_t mId = 0;
    uint32_t mLayer = 3;
    bool mTransparent = true;
    uint32_t mAnchor = 0;
    bool mFocusable = false;
    bool mHasKeyboardFocus = false;
    uint32_t mDirtyFlags = 0;
    bool mEnabled = false;
    bool mVisible = false;
    int32_t mAutomationIndex = -1;
    int32_t mUserValue = 0;
    Form* mForm = nullptr;
    std::vector<ControlListener*> mListeners;

private:
    bool mDisposed = false;
};

}  // namespace ZA::PVX
