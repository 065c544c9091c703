#pragma once

#include <atomic>
#include <functional>

#include "model/Forward.h"
#include "model/records/UserPictures.h"
#include "tools/TPoint.h"
#include "tools/TRect.h"

// Where a module's box stands in its parent's structure. Saved with the module.
class ModViewData {
public:
    explicit ModViewData(TSModul* module) : mpModule(module) {}
    virtual ~ModViewData() = default;
    virtual void AddChildView(ModViewData* /*child*/) {}
    virtual void Read(TInOut& stream, int32_t moduleVersion);
    virtual void Write(TInOut& stream);

    void SetRect(const TRect& rect, bool moveBox);
    void ShowInParent();
    void ForgetView();  // the box is gone
    void DestroyBox();
    void SyncBox();
    void UpdateView(uint32_t flags);  // off the GUI thread this only marks; the box's next tick takes the marks
    void ForEachWire(const std::function<void(Wire&)>& operation) const;  // at the module's ports
    void RaiseView();
    uint32_t TakePendingUpdates() { return mPendingUpdates.exchange(0); }

    TSModul* mpModule;
    int32_t mVersion = 0;
    bool mVisible = true;
    TRect mRect;
    ModView* mpBox = nullptr;

private:
    std::atomic<uint32_t> mPendingUpdates{0};
};

// A structure holder's or core cell's: also how its own structure is shown.
class ModViewWithStructureData : public ModViewData {
public:
    using ModViewData::ModViewData;
    void AddChildView(ModViewData* child) override;
    void AttachStructureView(StructView* window);
    TPoint GetInsertPoint() const { return mInsertPoint; }
    void SetInsertPoint(const TPoint& point) { mInsertPoint = point; }
    void SetStructIcon(int32_t picture);
    void Read(TInOut& stream, int32_t moduleVersion) override;
    void Write(TInOut& stream) override;

    int32_t mStructVersion = 0;
    StructView* mpStructView = nullptr;
    TPoint mInsertPoint{8, 8};
    TPoint mContentShift;  // how far its boxes have been moved in from beyond its edges; windows scroll along
    UserPictureRef mStructIcon;
    int32_t mStructIconFrame = 0;
    int32_t mLocked = 0;
};

ModViewData* CreateModViewData(TSModul* module);
