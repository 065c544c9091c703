#pragma once
#include "pvx/controls/Control.h"
#include "pvx/controls/ScrollablePane.h"
#include "pvx/fonts/FontManager.h"
#include "pvx/lists/TreeItem.h"

namespace ZA::PVX {

// A tree of named items, each with an icon that opens and closes it.
class TreeControl : public Control, public DETAIL::ScrollablePane {
public:
    using Size = ZA::UIA::Size;

    static const char* GetKindName() { return "Tree View"; }

    TreeControl();

    TreeItem* GetRoot() { return &mRoot; }
    // sorted: among the others by name; else behind `after`, which may be the parent for the first place.
    TreeItem* AddItem(TreeItem* parent, const std::string& text, void* data, bool sorted, TreeItem* after = nullptr);
    virtual void DeleteChildren(TreeItem* item);
    void SelectItem(TreeItem* item);                           // and no other; listeners aren't told
    TreeItem* GetSelectedItem();                               // the first; null when there is none
    TreeItem* GetCurrentItem() const { return mCurrentItem; }  // that was clicked last
    bool ShowItem(TreeItem* item, bool expandParents);         // scrolls it to the middle
    TRect GetItemRect(TreeItem* item);  // of its text, in the view; the root's line counts even when it is hidden

    void SetFont(uint32_t id);
    void SetIndent(int32_t pixels) { mIndent = pixels; }
    void SetShowRoot(bool show) { mShowRoot = show; }
    void SetShowAllExpanded(bool show) { mShowAllExpanded = show; }
    void SetDragEnabled(bool enabled) { mDragEnabled = enabled; }
    void SetAcceptsDrops(bool accepts) { mAcceptsDrops = accepts; }
    void SetIconZoneTrim(int32_t pixels) { mIconZoneTrim = pixels; }

    bool HandleEvent(int event, void* data) override;
    bool IsTransparent() const override { return mBackgroundColour >> 24 != 0xff; }
    void SetRect(const TRect& rect) override;
    void Invalidate(uint32_t flags = 0) override;
    void AttachToForm(Form* form) override;
    void DetachFromForm() override;
    void Draw(ZA::UIA::Picture& picture) override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;

    void SetFocus() override { Control::SetFocus(); }
    bool HasFocus() override { return Control::HasFocus(); }
    void ReleaseFocus() override { Control::ReleaseFocus(); }
    void StartTimer(int32_t /*key*/, int32_t /*period*/) override {}  // its own timer serves
    void StopTimer(int32_t /*key*/) override {}
    Size GetContentSize() override;
    int32_t GetVerticalLineStep() override { return GetLineHeight(); }
    void Redraw() override { Control::Invalidate(); }
    bool LoadPartPicture(int32_t part, uint32_t id) override;

protected:
    struct Hit {
        TreeItem* item = nullptr;
        bool onIcon = false;
    };
    Hit FindItemAt(TPoint point);
    int32_t GetLineHeight() const;

    TreeItem* mCurrentItem = nullptr;
    TreeItem* mDropTarget = nullptr;

private:
    static constexpr int32_t kTimerKey = 1;
    static constexpr int32_t kScrollZone = 16;

    int32_t GetFontHeight() const { return mFont ? mFont->GetHeight() : 10; }
    int32_t GetIconWidth() const { return mIcons ? mIcons->GetFrameWidth() : 10; }
    int32_t GetIconHeight() const { return mIcons ? mIcons->GetFrameHeight() : 10; }
    int32_t GetTextWidth(const TreeItem& item) const { return mFont ? mFont->GetTextWidth(item.text) : 0; }
    bool IsOpen(const TreeItem& item) const { return item.isExpanded || mShowAllExpanded; }

    // Walks the lines that show, top to bottom, until visit (item, line) answers true.
    template <class Visit>
    bool ForEachLine(TreeItem& item, int32_t& line, bool drawn, Visit& visit);
    template <class Visit>
    bool ForEachLine(bool drawn, Visit visit);
    template <class Visit>
    void ForEachItem(TreeItem& item, Visit visit);
    int32_t FindOffset(const TreeItem* item);  // -1 when it doesn't show
    void ForgetItems(TreeItem& item);

    void DrawItem(ZA::UIA::Picture& picture, const TreeItem& item, int32_t y);
    bool Tell(int32_t notification, int event, void* data, TPoint point, TreeItem* item);
    bool OnButton(void* data);
    bool Click(const Hit& hit, void* data);
    bool Toggle(const Hit& hit, void* data);
    void DeselectAll(bool notify);
    bool OnDrag(int event, void* data);
    void SetDropTarget(TreeItem* item);

    TreeItem mRoot;
    FontRef mFont;
    PictureRef mIcons;
    int32_t mLineGap = 1;
    int32_t mIconGap = 3;
    int32_t mIndent = 4;
    int32_t mIconZoneTrim = 0;
    uint32_t mSelectionColour = 0x80ffffff;
    uint32_t mMarkColour = 0x80800000;
    uint32_t mBackgroundColour = 0;
    uint8_t mOption = 0;  // kept for the resource
    bool mShowAllExpanded = false;
    bool mMultipleSelection = false;
    bool mShowRoot = true;
    bool mDragEnabled = false;
    bool mAcceptsDrops = false;
    bool mDragArmed = false;
    int32_t mAutoScroll = 0;
};

}  // namespace ZA::PVX
