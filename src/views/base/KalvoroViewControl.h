#pragma once

#include "model/records/CtrlViewData.h"
#include "pvx/controls/SubFormControl.h"
#include "pvx/forms/Form.h"
#include "uia/Events.h"
#include "views/KalvoroCmdHandler.h"
#include "views/base/KalvoroViewContainer.h"
#include "views/base/ViewPainter.h"
#include "views/pictures/ViewPictureHandle.h"

class KalvoroViewControl;

// The inside of a view: what the view draws is its background, the views and controls in it come on top.
class KalvoroViewForm : public ZA::PVX::Form {
public:
    explicit KalvoroViewForm(KalvoroViewControl* owner);
    void DrawBackgroundRect(ZA::UIA::Picture& picture, const TRect& formRect, const TRect& clipRect) override;

private:
    KalvoroViewControl* mOwner;
};

// Shows one module on a panel or in a structure. Turns events into a few operations with points of its own, and lets
// itself be selected and dragged while the panel is edited.
class KalvoroViewControl : public ZA::PVX::SubFormControl, public KalvoroCmdHandler {
public:
    using Size = ZA::UIA::Size;
    using MouseButtonEventData = ZA::UIA::MouseButtonEventData;
    using MouseEventData = ZA::UIA::MouseEventData;
    using DragEventData = ZA::UIA::DragEventData;

    // Parts of a view, for hit tests. Control views add their areas.
    enum HitPart : int32_t {
        kSelectPart = 0x10000,
        kMenuPart = 0x20000,
        kMovePart = 0x40000,
        kEditParts = 0x70000,
        kWholeView = -1
    };

    explicit KalvoroViewControl(TSModul* module) : mpModule(module) {}

    TSModul* GetModule() const { return mpModule; }
    KalvoroViewContainer* GetContainer() const { return mContainer; }  // that holds the view
    void DestroyView();                                                // takes it out of its container too

    // Of the toolkit.
    bool HandleEvent(int event, void* data) override;
    ZA::PVX::Form* CreateSubForm() override;
    void AttachToForm(ZA::PVX::Form* form) override;
    bool Paint(ZA::UIA::Picture& picture, const ZA::GP::Region& region) override;
    int32_t GetAutomationIndex(bool /*second*/) override { return -1; }

    // Place and size, in the container's coordinates; with a container that keeps them in order.
    virtual void SetPosition(TPoint point);
    virtual void SetSize(Size size);
    virtual void SetPlace(const TRect& rect);
    virtual bool IsMovable() const { return true; }
    virtual void OnPlaced() {}
    virtual void OnGeometryChanged() {}
    virtual TPoint SnapPoint(TPoint point) const;
    virtual int32_t GetRaised() const { return 0; }  // lies over all whose number is lower
    virtual void SetContainer(KalvoroViewContainer* container) { mContainer = container; }
    virtual KalvoroViewContainer* GetViewContainer() { return nullptr; }  // of a view that holds others

    virtual void Select(bool select, bool exclusive);
    virtual bool IsSelected() const;
    bool IsSelectable() const { return mSelectable; }
    virtual bool IsExcludedFromSelectionMenu() const { return false; }
    virtual bool IsProtected() const = 0;  // played, not edited
    virtual void OnSelected() = 0;
    virtual bool HitTest(int32_t part, TPoint point, bool isLocal) const;
    virtual bool IntersectsRect(const TRect& rect) const { return mRect.Intersects(rect); }

    using Control::Draw;
    virtual void Draw(ViewPainter& painter, const TRect& dirty) = 0;
    virtual void OnUserPictureChanged(uint32_t /*id*/) {}

    virtual bool OpensMenuOnRightUp() const { return false; }
    virtual bool OpenContextMenu(TPoint /*point*/) { return false; }
    virtual void AddMenuCapabilities(KalvoroViewContainer::MenuCapabilities& /*counters*/) const {}

    // Points are those of the view. True: handled.
    virtual bool IsDraggedFrom(TPoint point) const;  // by a press, whatever it moves or turns
    virtual bool OnLeftDown(MouseButtonEventData& mouse);
    virtual bool OnLeftUp(MouseButtonEventData& mouse);
    virtual bool OnLeftDouble(MouseButtonEventData& /*mouse*/) { return false; }
    virtual bool OnRightDown(MouseButtonEventData& mouse);
    virtual bool OnMouseMove(MouseEventData& mouse);
    virtual bool OnCaptureLost();
    virtual bool OnKeyDown(const ZA::UIA::KeyEventData& /*key*/) { return false; }
    virtual bool OnDragOver(DragEventData& /*drag*/) { return false; }
    virtual bool OnDrop(DragEventData& /*drag*/) { return false; }
    virtual void OnDragLeave() {}  // of the view that had accepted it
    virtual bool GetHintText(std::string& text) const;

protected:
    static KalvoroPictureManager* GetPictures();  // null before the program has any
    TPoint ToContainer(const MouseEventData& mouse) const { return TPoint{mouse.x, mouse.y} + mRect.GetTopLeft(); }
    bool TrackMenu(ZA::UIA::HMenu& menu, TPoint point);           // runs what was chosen
    bool MoveSelectionByKey(const ZA::UIA::KeyEventData& event);  // false unless it is an arrow

    TSModul* mpModule;
    bool mSelectable = false;
    bool mHasInnerForm = true;  // without one a view holds no controls and gets no ticks, and costs little
    TPoint mMenuPoint;
    KalvoroViewContainer* mContainer = nullptr;
    bool mDragging = false;
    TPoint mDragPoint;  // the last one, snapped

private:
    bool HandleViewEvent(int event, void* data);
    bool OnMouseButton(MouseButtonEventData& mouse);
    void DragTo(const MouseEventData& mouse, bool final);
    TPoint ToScreen(const MouseEventData& mouse) const;

    bool mTracksMenu = false;
    TPoint mDragOrigin;  // on the screen
    TPoint mDropPoint;   // a drop doesn't tell its place in the view
};
