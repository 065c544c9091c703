#pragma once

#include <atomic>

#include "model/Forward.h"
#include "tools/TPoint.h"
#include "tools/TRect.h"

inline constexpr int32_t kLastFileWithoutRecords = 312;

// How a module's control stands on one panel: shown or not, its place, size and looks. Saved with the module.
class CtrlViewData {
public:
    enum Flags : int32_t {
        kHidden = 1,
        kLabelValueSize = 6,
        kFrameShown = 8,
        kFrameStyle = 0x38,
        kHorizontal = 0x40,
        kLabelHidden = 0x80,
        kValueHidden = 0x100,
        kPictureHidden = 0x200,
        kStyle = 0x70000,
    };
    enum UpdateFlags : uint32_t { kLayout = 0x80000000, kValue = 2, kEverything = 0xFFFFFFFF };

    virtual ~CtrlViewData() = default;
    virtual void SetCtrlSize(int32_t width, int32_t height);
    virtual int32_t GetSizeStyle() const { return 6; }
    virtual void SetSizeStyle(int32_t /*style*/) {}
    virtual void SetRect(const TRect& rect, bool moveView);
    virtual void SetPosition(const TPoint& point, bool moveView);
    virtual void ShowInParentPanel();
    virtual void DestroyView();
    virtual void Update(uint32_t flags);  // off the GUI thread this only marks; the view's next tick takes the marks
    virtual void SetOwner(TSModul* module, int32_t panel);
    virtual void Read(TInOut& stream, int32_t fileVersion);
    virtual void Write(TInOut& stream);
    virtual CtrlView* CreateView();  // null while there are no views
    virtual void AddChildView(CtrlViewData* /*child*/) {}
    virtual void CreateChildViews(ViewContainer* container, int32_t panel);
    virtual TRect GetMargins() const { return {}; }  // of a frame, around what stands in it: widths, not a place
    virtual TPoint SnapPoint(TPoint point) const { return {point.x / 4 * 4, point.y / 4 * 4}; }  // in it
    virtual void OnFlagsChanged(int32_t /*mask*/) { Update(kLayout); }
    virtual int32_t GetRecordVersion() const { return 6; }

    uint32_t TakePendingUpdates() { return mPendingUpdates.exchange(0); }
    bool IsVisible() const { return !(mFlags & kHidden); }
    void SetVisible(bool on);
    void SetFlags(int32_t flags);
    void CreateViewIn(ViewContainer* container, int32_t panel);

    int32_t GetLabelValueSize() const { return mFlags & kLabelValueSize; }
    void SetLabelValueSize(int32_t size) { ChangeFlags(kLabelValueSize, size); }
    bool GetFrameShown() const { return mFlags & kFrameShown; }
    void SetFrameShown(bool on) { ChangeFlags(kFrameShown, on ? kFrameShown : 0, kFrameStyle); }
    int32_t GetFrameStyle() const { return mFlags & kFrameStyle; }
    void SetFrameStyle(int32_t style) { ChangeFlags(kFrameStyle, style); }
    int32_t GetHorizontal() const { return mFlags & kHorizontal; }
    void SetHorizontal(int32_t flag) { ChangeFlags(kHorizontal, flag); }
    bool GetLabelHidden() const { return mFlags & kLabelHidden; }
    void SetLabelHidden(bool on) { ChangeFlags(kLabelHidden, on ? kLabelHidden : 0); }
    bool GetValueHidden() const { return mFlags & kValueHidden; }
    void SetValueHidden(bool on) { ChangeFlags(kValueHidden, on ? kValueHidden : 0); }
    bool GetPictureHidden() const { return mFlags & kPictureHidden; }
    void SetPictureHidden(bool on) { ChangeFlags(kPictureHidden, on ? kPictureHidden : 0); }
    int32_t GetStyle() const { return mFlags & kStyle; }
    void SetStyle(int32_t style) { ChangeFlags(kStyle, style); }

    TSModul* mpModule = nullptr;
    int32_t mPanel = 0;  // 1 A, 2 B
    int32_t mFlags = 0;
    int32_t mVersion = 0;
    int32_t mCopyDepth = 0;
    TRect mRect;
    CtrlView* mpView = nullptr;
    int32_t mCtrlWidth = 0, mCtrlHeight = 0;

protected:
    std::atomic<uint32_t> mPendingUpdates{0};

    void ChangeFlags(int32_t mask, int32_t value) { ChangeFlags(mask, value, mask); }
    void ChangeFlags(int32_t mask, int32_t value, int32_t told);
    void TakeFlags(int32_t flags);
};

// The thread that made the document's first record shows views; every other one only marks what it wants shown.
bool IsGuiThread();

void CopyViewData(CtrlViewData& target, CtrlViewData& source, bool withPosition);
void CopyChildPanelLayouts(TSModul* holder, int32_t sourcePanel, int32_t targetPanel, bool byCommands);
