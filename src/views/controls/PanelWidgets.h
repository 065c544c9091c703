#pragma once

#include <memory>

#include "pvx/controls/LabelControl.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/lists/ListControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "tools/TStr.h"

class CtrlView;

// Controls of the toolkit that stand in a panel's control. They look like the panel around them, and a click also
// selects the view that they belong to.

class KalvoroPanelMenu : public ZA::PVX::ButtonMenuControl {
public:
    KalvoroPanelMenu(CtrlView* owner, int32_t id);
    bool HandleEvent(int event, void* data) override;
    void SetSkin(uint32_t colour1, uint32_t colour2);

private:
    CtrlView* mOwner;
    std::shared_ptr<ZA::UIA::Picture> mSkin;
};

class KalvoroPanelList : public ZA::PVX::ListControl {
public:
    KalvoroPanelList(CtrlView* owner, int32_t id);
    bool HandleEvent(int event, void* data) override;
    void Draw(ZA::UIA::Picture& picture) override;

    void ShowSelected(int32_t row);  // -1: none. Listeners aren't told
    void FitColumn();
    void SetShades(uint32_t floor, uint32_t dark, uint32_t light);

private:
    CtrlView* mOwner;
    uint32_t mFloor = 0, mDark = 0, mLight = 0;
};

// Shows the current entry; dragging up and down steps through all.
class KalvoroPanelSpin : public ZA::PVX::LabelControl {
public:
    KalvoroPanelSpin(CtrlView* owner, int32_t id);
    bool HandleEvent(int event, void* data) override;
    void SetSkin(uint32_t colour1, uint32_t colour2);
    void SetEntry(const TStr& name);  // as much of it as there is room for

private:
    void Drag(int32_t y);

    CtrlView* mOwner;
    std::shared_ptr<ZA::UIA::Picture> mSkin;
    int32_t mStartPosition = -1;
    int32_t mStartY = 0;
};

class KalvoroPanelButton : public ZA::PVX::SwitchControl {
public:
    KalvoroPanelButton(CtrlView* owner, int32_t id, uint32_t picture);
    bool HandleEvent(int event, void* data) override;
    void SetSkin(uint32_t colour1, uint32_t colour2);

private:
    CtrlView* mOwner;
    uint32_t mPicture;
    std::shared_ptr<ZA::UIA::Picture> mSkin;
};

class KalvoroPanelTextEdit : public ZA::PVX::TextEditControl {
public:
    KalvoroPanelTextEdit(CtrlView* owner, int32_t id);
    bool HandleEvent(int event, void* data) override;

private:
    CtrlView* mOwner;
};
