#pragma once

#include <memory>
#include <vector>

#include "model/Forward.h"
#include "tools/TRect.h"
#include "uia/HMenu.h"
#include "uia/Size.h"

class KalvoroViewControl;
class ModulMoveCommand;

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
    virtual TRect GetContainerRect() const = 0;
    virtual void SetContainerSize(Size size) = 0;
    virtual void SetContainerRect(const TRect& rect) = 0;
    virtual void UpdateContainer(uint32_t flags) = 0;

    virtual TPoint SnapViewPoint(TPoint point) const;               // towards zero
    virtual void RequestDelete(bool on) { mDeleteRequested = on; }  // of the selection, once the event is over
    virtual bool CanSelectByRect() const { return false; }
    virtual bool SelectByRect(const TRect& rect, std::vector<TSModul*>& kept);
    virtual void OffsetViews(TPoint delta);
    virtual bool IsLocked() const { return false; }
    virtual void Relayout();
    // Both answer whether something moved; changed tells whether it is worth a step of the history.
    virtual bool MoveSelection(TPoint delta, bool snap, bool recurse, bool& changed);
    virtual void EndMoveSelection();
    bool HasMoveToRecord() const;  // also in the containers inside
    virtual bool ShouldRecordMove(KalvoroViewControl* /*view*/) { return false; }

    void ClearChildViews();  // it keeps its size until it is laid out again
    void SuspendLayout() { ++mSuspended; }
    void ResumeLayout(bool relayout);

    int32_t FindSelectedViews(KalvoroViewControl*& single,
                              MenuCapabilities& capabilities);  // single: null unless there is one
    void CollectSelectedModules(std::vector<TSModul*>& modules, bool skipLocked);
    const std::vector<KalvoroViewControl*>& GetViews() const { return mViews; }

protected:
    enum MoveState : int32_t { kStarting, kRecording, kChanged, kIdle };

    TRect GetViewBounds() const;
    void Place(KalvoroViewControl* view, const TRect& rect, bool relayout);
    void StoreMovedPositions();
    bool HasOwnMove() const;
    void ShiftContent(TPoint by);  // with the note for a move under way
    ModulMoveCommand* GetPendingMove() const { return mMoveState != kIdle ? mMoveCommand.get() : nullptr; }

    bool mAutoLayout = false;     // relayout works
    bool mPlaceAtOrigin = false;  // stays where it is while its contents move
    bool mDeleteRequested = false;
    bool mNoSnap = false;
    TRect mMargins;  // widths, not a place
    int32_t mSuspended = 0;
    std::vector<KalvoroViewControl*> mViews;
    int32_t mMoveState = kIdle;
    std::unique_ptr<ModulMoveCommand> mMoveCommand;

private:
    bool MoveSelected(KalvoroViewControl* view, TPoint delta, bool snap, bool& changed);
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

inline int32_t RoundUpTo4(int32_t value) { return (value + 3) & ~3; }
