#pragma once

#include <memory>
#include <vector>

#include "model/Forward.h"
#include "model/records/PanelLayout.h"
#include "tools/TRect.h"
#include "uia/HMenu.h"
#include "uia/Size.h"

class KalvoroViewControl;

// Holds the views of modules: puts them on a grid of 4 pixels, fits itself around them, and carries out what concerns
// several of them, such as moving the selection as one step of the history. The views belong to the container's form.
class KalvoroViewContainer {
public:
    using Size = ZA::UIA::Size;

    // What the menus of a selection offer, counted over its views.
    struct MenuCapabilities {
        int32_t duplicate = 0, remove = 0, controls = 0;
    };

    KalvoroViewContainer();
    KalvoroViewContainer(const KalvoroViewContainer&) = delete;
    KalvoroViewContainer& operator=(const KalvoroViewContainer&) = delete;
    virtual ~KalvoroViewContainer();

    virtual void AddView(KalvoroViewControl* view, bool relayout);
    virtual void RemoveView(KalvoroViewControl* view, bool relayout);  // deletes it
    virtual void SetViewPosition(KalvoroViewControl* view, TPoint point, bool relayout);
    virtual void SetViewSize(KalvoroViewControl* view, Size size, bool relayout);
    virtual void SetViewRect(KalvoroViewControl* view, const TRect& rect, bool relayout);
    virtual void NotifyAutomatedViews();

    // Gestures of a view that is dragged; they end at the outermost container.
    virtual void MoveSelectionBy(TPoint delta, bool final) = 0;
    virtual void EndMoveGesture() = 0;
    virtual void BeginSelectionGesture() = 0;
    virtual void OpenMenuOnRelease(bool ofBackground) = 0;
    virtual int32_t TrackPopupMenu(ZA::UIA::HMenu& menu, KalvoroViewControl* view, int32_t x,
                                   int32_t y) = 0;  // -1: nothing chosen
    virtual void BringContainerToFront() = 0;

    virtual TPoint GetContentOrigin() const = 0;

    virtual TPoint SnapViewPoint(TPoint point) const;               // towards zero
    virtual void RequestDelete(bool on) { mDeleteRequested = on; }  // of the selection, once the event is over
    virtual bool CanSelectByRect() const { return false; }
    virtual bool SelectByRect(const TRect& rect, std::vector<TSModul*>& kept);
    virtual bool IsLocked() const { return false; }
    virtual void Relayout() {}                                  // fits the container around its views
    bool MoveSelection(TPoint delta, bool snap, bool& isStep);  // whether something moved, and is worth a step
    virtual bool RecordsMoves() const { return false; }

    void ClearChildViews();  // it keeps its size until it is laid out again
    void SuspendLayout() { ++mSuspended; }
    void ResumeLayout(bool relayout);
    static void HoldLayout(bool on) { sNumHolds += on ? 1 : -1; }  // of all containers
    void LayOutTree();                                             // first those inside

    int32_t FindSelectedViews(KalvoroViewControl*& single,
                              MenuCapabilities& capabilities);  // single: null unless there is one
    void CollectSelectedModules(std::vector<TSModul*>& modules, bool skipLocked);
    const std::vector<KalvoroViewControl*>& GetViews() const { return mViews; }

protected:
    TRect GetViewBounds() const;
    void Place(KalvoroViewControl* view, const TRect& rect, bool relayout);
    bool IsLayoutSuspended() const { return mSuspended > 0 || IsLayoutHeld(); }
    static bool IsLayoutHeld() { return sNumHolds > 0; }
    bool KeepsPlaces() const;

    bool mAutoLayout = false;  // relayout works
    bool mDeleteRequested = false;
    bool mNoSnap = false;
    int32_t mSuspended = 0;
    std::vector<KalvoroViewControl*> mViews;

private:
    inline static int32_t sNumHolds = 0;
};

// For the time of a change of several steps.
class LayoutSuspension {
public:
    explicit LayoutSuspension(KalvoroViewContainer& container) : mContainer(container) { mContainer.SuspendLayout(); }
    ~LayoutSuspension() { mContainer.ResumeLayout(false); }
    LayoutSuspension(const LayoutSuspension&) = delete;
    LayoutSuspension& operator=(const LayoutSuspension&) = delete;

private:
    KalvoroViewContainer& mContainer;
};
