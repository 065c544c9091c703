#pragma once
#include <array>
#include <cstdint>
#include <list>
#include <string>
#include <vector>

#include "gp/Region.h"
#include "pvx/items/PanelItem.h"
#include "tools/TRect.h"
#include "uia/EventTarget.h"
#include "uia/Handles.h"
#include "uia/Size.h"

namespace ZA::PVX {

class Control;
class FontManager;
class FormContainer;
class ResourceManager;

// How much of what lies beneath others is left out when a form paints.
enum RedrawMode : int32_t {
    kDrawAll,         // nothing
    kSkipBackground,  // the background under opaque controls
    kSkipCovered      // and controls under opaque ones of higher layers
};
void SetDefaultRedrawMode(int32_t mode);

// A rectangle of controls on a background, read from a form resource. It sits in a form container, which places it in a
// window, brings it events and asks it to paint; it owns its controls and keeps them sorted by layer.
class Form : public ZA::UIA::EventTarget {
public:
    using Size = ZA::UIA::Size;

    Form();
    Form(const Form&) = delete;
    Form& operator=(const Form&) = delete;
    ~Form() override;

    virtual void LetGo();  // of its controls and all that it uses: only its memory is needed from now on
    void Dispose();        // as controls do

    bool HandleEvent(int event, void* data) override;

    virtual bool Load(int32_t id);  // also initialises
    virtual void SetSize(Size size);
    virtual void SetActive(bool active);
    virtual Size GetSize() const { return {mWidth, mHeight}; }  // as the host sees it
    virtual void Resize(Size size) { SetSize(size); }           // by the host
    virtual Size GetDesignSize() const { return mDesignSize; }
    virtual void SetDesignSize(Size size) { mDesignSize = size; }
    virtual bool IsTransparent() { return mBackgroundTransparent; }
    virtual bool GetOpaqueRegion(ZA::GP::Region& region);
    virtual void SetResourceManager(ResourceManager* manager) { mResourceManager = manager; }
    virtual void SetHost(FormContainer* host);

    // Loads the background and fits the size to it; the first time it also attaches the controls.
    virtual void Initialize();
    virtual void Uninitialize();

    // These mark; the window paints on its next tick.
    virtual void InvalidateAll(int32_t ignored = 0);
    virtual void InvalidateRegion(const ZA::GP::Region& region);
    virtual void InvalidateRect(const TRect& rect);
    virtual bool GetUpdateRegion(ZA::GP::Region& region, int32_t ignored = 0);  // takes what was marked
    virtual void ClearUpdate();

    virtual void AddControl(Control* control);
    virtual void BringControlToFront(Control* control);
    virtual void RemoveControl(int32_t id);  // the caller owns it then
    virtual void DeleteControl(int32_t id);
    virtual void RemoveAllControls();  // deletes them
    virtual void OnControlLayerChanged(Control* control);
    virtual void OnControlEnabledChanged(Control* control);
    virtual void OnControlVisibilityChanged(Control* control);

    // Requests of the controls, passed on to the host.
    virtual void SetKeyboardFocus(Control* control, bool take);
    virtual void SetKeyboardCapture(Control* control, bool on);
    virtual void SetCursor(Control* control, ZA::UIA::CursorHandle cursor);
    virtual void ResetCursor();
    virtual void UpdateControls();

    virtual bool Paint(ZA::UIA::Picture& picture, const ZA::GP::Region& region);

    virtual bool ReadResource(ZA::GP::BinaryStream& stream);
    virtual bool WriteResource(ZA::GP::BinaryStream& stream);

    // From form coordinates, in place; unchanged without a host.
    virtual void PointToScreen(TPoint& point);
    virtual void PointToWindow(TPoint& point);
    virtual void RectToScreen(TRect& rect);
    virtual void RectToWindow(TRect& rect);

    virtual Control* FindAutomationControlAt(int32_t x, int32_t y, int32_t& index);
    virtual Control* FindAutomationControl(int32_t index);

    virtual bool DispatchMouseEvent(int event, void* data);
    virtual void ArrangeControls(Size oldSize);  // moves them by their anchors
    virtual void DrawBackgroundRect(ZA::UIA::Picture& picture, const TRect& formRect, const TRect& clipRect);
    virtual void DrawBackground(ZA::UIA::Picture& picture, const ZA::GP::Region& region);

    Control* GetControl(int32_t id) const;  // null when there is none
    template <class T>
    T* GetControlAs(int32_t id) const {  // null when it is of another class
        return dynamic_cast<T*>(GetControl(id));
    }
    Control* GetControlAt(TPoint point) const;
    const std::vector<Control*>& GetControls() const { return mControls; }

    void SetFocusControl(Control* control);
    void KillFocus();      // the control lets go of the mouse itself
    void WithdrawFocus();  // somebody else takes it away, and the control is told
    Control* GetFocusControl() const { return mFocusControl; }

    void Invalidate();  // after a change of what covers what
    void SetBackgroundKind(uint32_t kind);
    void SetBackgroundPicture(uint32_t id);
    void SetBackgroundColour(uint32_t argb);
    const DETAIL::PanelItem& GetBackground() const { return mBackground; }

    void SetMinimumSize(bool enabled, Size size);
    bool HasMinimumSize() const { return mHasMinimumSize; }
    Size GetMinimumSize() const { return mMinimumSize; }
    void SetRedrawMode(int32_t mode);
    void OffsetControls(int32_t dx, int32_t dy);

    void AddTimer(Control* control, int32_t key, int32_t period);
    void RemoveTimer(Control* control, int32_t key);

    PictureManager* GetPictureManager() const;
    FontManager* GetFontManager() const;
    ResourceManager* GetResourceManager() const { return mResourceManager; }
    FormContainer* GetHost() const { return mHost; }
    int32_t GetResourceId() const { return mResourceId; }
    int32_t GetWidth() const { return mWidth; }
    int32_t GetHeight() const { return mHeight; }
    bool IsActive() const { return mActive; }
    bool IsInitialised() const { return mInitialised; }

protected:
    static constexpr int32_t kNumCoveringLayers = 7;

    virtual bool IsInView(TRect /*rect*/) const { return true; }  // what isn't needs no repainting

    bool mInitialised = false;
    int32_t mResourceId = -1;
    int32_t mWidth = 300;
    int32_t mHeight = 200;
    Size mMinimumSize;
    Size mDesignSize;
    DETAIL::PanelItem mBackground;
    bool mActive = false;
    bool mHasMinimumSize = false;
    bool mBackgroundTransparent = false;
    ResourceManager* mResourceManager = nullptr;
    FormContainer* mHost = nullptr;
    std::vector<Control*> mControls;  // the last is drawn last and hit first
    Control* mFocusControl = nullptr;
    Control* mHoverControl = nullptr;
    Control* mHoverCandidate = nullptr;
    Control* mCursorControl = nullptr;
    int32_t mRedrawMode;
    std::array<ZA::GP::Region, kNumCoveringLayers> mLayerRegions;  // i: what controls of layers i to 6 cover
    bool mLayerRegionsStale = true;
    bool mWholeFormDirty = true;
    ZA::GP::Region mDirtyRegion;

private:
    struct Timer {
        Control* control;
        int32_t key;
        int32_t period;
        int32_t countdown;
    };

    bool ReadControl(ZA::GP::BinaryStream& stream, bool isOld);
    void Insert(Control* control);
    void Forget(Control* control);
    Control* Unlink(int32_t id);
    template <class Offer>
    bool WalkFromTop(Offer offer);
    bool DispatchAt(TPoint point, int event, void* data);
    bool BroadcastEvent(int event, void* data, bool stopAtFirst, bool includeDisabled);
    void TickTimers(void* data);
    void RebuildLayerRegions();
    void UniteOpaqueRegions(ZA::GP::Region& region);

    std::list<Timer> mTimers;
    uint32_t mListVersion = 0;
    uint32_t mTimerVersion = 0;
};

}  // namespace ZA::PVX
