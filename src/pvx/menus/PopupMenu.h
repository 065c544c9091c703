#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "pvx/controls/Control.h"
#include "pvx/fonts/FontManager.h"
#include "uia/Size.h"

namespace ZA::PVX {

class PopupMenu;

enum CheckState : int32_t { kNoMark, kMarked, kUnmarked };  // choosing an item flips the latter two

struct MenuItem {
    std::string text;
    std::string caption;  // what a button shows when the item is chosen
    intptr_t id = -1;
    bool isSeparator = false;
    int32_t checkState = kNoMark;
    std::unique_ptr<PopupMenu> submenu;
};

// A menu that is drawn inside the window. As a control of a form it opens on a click into its rectangle; button menus
// open one over everything else. One menu with its submenus is open at a time.
class PopupMenu : public Control {
public:
    enum OpenMode : int32_t { kByCode, kRightClick, kLeftClick, kAnyClick };

    struct Look {
        uint32_t fontId = 1;
        uint32_t background = 0xffb0b0b0;
        uint32_t highlight = 0xffffffff;
        uint32_t shadow = 0xff0f0f0f;
        uint32_t frame = 0xfff0f0f0;
        bool highlightsText = false;
        uint32_t edge = 0;  // a line around the menu; 0: none
    };
    static void SetDefaultLook(const Look& look);  // of menus made from now on

    PopupMenu();
    ~PopupMenu() override;

    // Both answer the new item's index. Without a caption the text serves.
    int32_t AppendItem(const std::string& text, intptr_t id) { return AppendItem(text, text, id); }
    int32_t AppendItem(const std::string& text, const std::string& caption, intptr_t id);
    int32_t AppendSeparator();

    // False for an index out of range.
    bool SetItemText(int32_t index, const std::string& text) { return SetItemText(index, text, text); }
    bool SetItemText(int32_t index, const std::string& text, const std::string& caption);
    bool SetItemId(int32_t index, intptr_t id);
    bool SetItemState(int32_t index, int32_t state);
    bool SetSubmenu(int32_t index, PopupMenu* menu);  // takes it over
    virtual void RemoveAllItems();

    int32_t GetItemCount() const { return static_cast<int32_t>(mItems.size()); }
    const MenuItem* GetItem(int32_t index) const;  // null out of range

    bool SetFont(uint32_t id);
    void SetHighlightsText(bool on) { mLook.highlightsText = on; }
    void SetColours(uint32_t background, uint32_t highlight, uint32_t shadow, uint32_t frame);
    void SetOpenMode(int32_t mode) { mOpenMode = mode; }
    void SetMinimumWidth(int32_t width) { mMinimumWidth = width; }

    int32_t GetSelectedIndex() const { return mSelected; }  // the last choice; -1 when there is none
    void SetSelectedIndex(int32_t index) { mSelected = index >= 0 && index < GetItemCount() ? index : -1; }
    bool SelectById(intptr_t id);   // also in submenus
    PopupMenu* FindSelectedMenu();  // this or the submenu that holds the selected item

    // With a host form the menu shows over its window; else over its own form. It leaves free what it opens beside.
    virtual void Open(TRect beside, Form* hostForm, bool overlay, bool takeFocus);
    virtual void Close(bool forget);
    bool IsOpen() const { return mOpen; }
    const Form* GetOpener() const { return mOverlayShown ? mOpener : nullptr; }  // while it lies over the window

    bool HandleEvent(int event, void* data) override;
    void AttachToForm(Form* form) override;
    void DetachFromForm() override;
    void Draw(ZA::UIA::Picture& picture) override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;

    virtual ZA::UIA::Size GetContentSize() const;

private:
    static constexpr int32_t kRowExtra = 2;
    static constexpr int32_t kInset = 4;
    static constexpr int32_t kMarkWidth = 3;
    static constexpr int32_t kShadow = 1;
    static constexpr int32_t kBarWidth = 12;

    const PopupMenu* GetRoot() const { return mRoot ? mRoot : this; }
    PopupMenu* GetRoot() { return mRoot ? mRoot : this; }
    void SetRoot(PopupMenu* root);
    Font* GetMenuFont() const { return GetRoot()->mFont.Get(); }
    int32_t GetItemHeight() const;
    int32_t GetTextIndent() const;
    int32_t GetScrollRange() const;

    template <class Visit>
    void ForEachMenu(Visit visit);  // this one and all below
    PopupMenu* FindMenuAt(TPoint point);
    int32_t GetIndexAt(TPoint point) const;
    int32_t GetHighlighted() const;
    void Layout(const TRect& beside);
    TRect GetThumbRect() const;
    void InvalidateOpenArea();
    void CloseTree();
    void CloseSubmenus();
    void ScrollTo(int32_t y);

    bool LeftPress(TPoint point, void* data);
    bool OpenAt(TPoint point, int32_t mode);
    bool ReleaseAt(TPoint point, void* data);
    bool MoveTo(TPoint point);
    bool OnWheel(const void* data);
    bool Choose(PopupMenu* menu, int32_t index, void* data);
    void TellClosing(int event, void* data);

    void DrawFrame(ZA::UIA::Picture& picture) const;
    void DrawScrollBar(ZA::UIA::Picture& picture) const;
    void DrawItem(ZA::UIA::Picture& picture, int32_t index, int32_t top) const;

    PopupMenu* mRoot = nullptr;  // of a submenu: the top menu
    int32_t mMinimumWidth = -1;
    bool mOverlayShown = false;
    const Form* mOpener = nullptr;
    int32_t mScrollY = 0;
    bool mScrollBarShown = false;
    int32_t mDragStartY = 0;
    int32_t mDragStartScroll = 0;
    TRect mItemArea;
    std::vector<std::unique_ptr<MenuItem>> mItems;
    int32_t mSelected = -1;
    int32_t mHighlighted = -1;
    int32_t mOpenMode = kRightClick;
    TRect mOpenRect;
    bool mOpen = false;
    TRect mHomeRect;
    Look mLook;
    FontRef mFont;
};

}  // namespace ZA::PVX
