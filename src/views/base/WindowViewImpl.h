#pragma once

#include <functional>

#include "pvx/forms/ScrollableForm.h"
#include "uia/Events.h"
#include "views/KalvoroCmdHandler.h"
#include "views/base/KalvoroViewContainer.h"
#include "views/base/WindowView.h"

class DocumentPlaces;

// What panels and structures have in common: views of modules on one scrollable form, a rubber band that selects them,
// menus for the right mouse button, and the Delete key.
class WindowViewImpl : public WindowView,
                       public KalvoroViewContainer,
                       public KalvoroCmdHandler,
                       public ZA::PVX::ScrollableForm {
public:
    using Size = ZA::UIA::Size;
    using MouseButtonEventData = ZA::UIA::MouseButtonEventData;

    static constexpr uint32_t kSelectedWireColour = 0xFF28F8F8;

    WindowViewImpl();
    ~WindowViewImpl() override;

    ZA::PVX::Form* GetForm() override { return this; }
    void FitContent() override;
    virtual void LayOutAgain();  // everything was put where it stood before
    virtual void Settle() {
        if (mFitPending) FitContent();
    }
    static void ForEachWindow(const std::function<void(WindowViewImpl&)>& operation);
    TSModul* GetModule() const { return mpModule; }  // whose content the view shows; null when it is empty
    virtual void SetModule(TSModul* module);
    virtual void Clear();

    // The line that follows the pointer while a wire is dragged.
    void ShowWireLine(TPoint from, TPoint to);
    void HideWireLine();

    void BeginBand(TPoint anchor);  // it adds to what is selected

    // Of the form.
    bool HandleEvent(int event, void* data) override;
    bool Paint(ZA::UIA::Picture& picture, const ZA::GP::Region& region) override;
    void SetScrollPosition(int32_t x, int32_t y, bool noClamp = false) override;
    void ScrollBack(TPoint position);  // also where nothing is yet

    // Of the container.
    void AddView(KalvoroViewControl* view, bool relayout) override;
    void RemoveView(KalvoroViewControl* view, bool relayout) override;
    void MoveSelectionBy(TPoint delta, bool final) override;
    void EndMoveGesture() override;
    void BeginSelectionGesture() override;
    void OpenMenuOnRelease(bool ofBackground) override { mMenuOfBackground = ofBackground; }
    int32_t TrackPopupMenu(ZA::UIA::HMenu& menu, KalvoroViewControl* view, int32_t x, int32_t y) override;
    void BringContainerToFront() override {}
    TPoint GetContentOrigin() const override { return {}; }
    bool CanSelectByRect() const override { return true; }
    void Relayout() override;  // on the next tick without a mouse button

protected:
    // The mouse on the background; points are those of the content.
    virtual void OnRightDown(const MouseButtonEventData& mouse) = 0;
    virtual void OnLeftDown(const MouseButtonEventData& /*mouse*/) {}
    virtual bool OnDoubleClick(const MouseButtonEventData& /*mouse*/) { return false; }
    virtual void OpenBackgroundMenu(TPoint /*point*/) {}
    virtual void OpenSelectionMenu(TPoint /*point*/, const MenuCapabilities& /*capabilities*/) {}

    virtual TPoint& GetContentShift() const = 0;         // the document's, of the module that is shown
    void TrackMenu(ZA::UIA::HMenu& menu, TPoint point);  // runs what was chosen

    TSModul* mpModule = nullptr;
    TRect mMargins;  // widths, not a place
    bool mFitPending = false;

private:
    void SetContentRect(const TRect& rect);
    bool HandleOwnEvent(int event, void* data);
    bool OnMouseButton(const MouseButtonEventData& mouse);
    void PressLeft(const MouseButtonEventData& mouse);
    void PressRight(const MouseButtonEventData& mouse);
    void ReleaseRight(TPoint point);
    bool OnKey(const ZA::UIA::KeyEventData& key);

    TRect GetBand() const;
    void StretchBand(TPoint point);
    void EndBand();
    void InvalidateBand();
    void InvalidateWireLine();
    void HoldMouse(bool on);

    TPoint mShownShift;  // that the window has scrolled along with
    bool mMenuOfBackground = true;
    std::shared_ptr<DocumentPlaces> mPlacesBeforeMove;  // while the selection is moved
    bool mMoveIsStep = false;
    std::vector<TSModul*> mKeptSelection;  // stay selected whatever the rubber band covers
    int32_t mLastViewId = 0;
    bool mBandActive = false;
    TPoint mBandAnchor, mBandPoint;
    bool mWireLineShown = false;
    TPoint mWireFrom, mWireTo;
};
