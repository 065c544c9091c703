#pragma once
#include <memory>
#include <vector>

#include "uia/display/Desktop.h"
#include "uia/display/MenuPointer.h"

namespace platform {

// Shows a menu with its submenus and waits until something is chosen.
class MenuTracker final : private InputGrab {
public:
    // The command chosen, 0 for none. Opens beside a place on the screen. The owner is told of every menu that opens
    // (kMenuOpening).
    static int32_t Track(SystemMenu& menu, SystemWindow& owner, const TRect& beside);
    // The menus of a window's menu bar, starting with one item.
    static void TrackBar(SystemWindow& window, int32_t item, bool byKeyboard);
    static bool IsTracking();
    static const SystemMenu* GetOpenMenu();  // the one that was opened first; null when none is shown

private:
    class Popup;

    explicit MenuTracker(SystemWindow& owner);
    MenuTracker(const MenuTracker&) = delete;
    MenuTracker& operator=(const MenuTracker&) = delete;
    ~MenuTracker();

    void Wait();
    void Open(SystemMenu& menu, const TRect& beside, bool submenu);
    void OpenBarMenu(int32_t item);
    void OpenSubmenu(bool selectFirst);
    void CloseTo(size_t count);
    void Choose(int32_t item);
    void StepBar(int32_t by);
    size_t PointAt(TPoint point, bool clicked);
    void OnPointer(const InputEvent& event) override;
    void OnKey(const InputEvent& event) override;
    void OnCancelled() override { mDone = true; }

    SystemWindow& mOwner;
    bool mIsBar = false;
    std::vector<std::unique_ptr<Popup>> mPopups;
    bool mDone = false;
    int32_t mChosen = 0;
    MenuPointer mPointer;
    bool mPressed = false;  // since the menu opened
    bool mShowMnemonics = false;
    MenuTracker* mOuter;
};

}  // namespace platform
