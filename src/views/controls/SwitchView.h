#pragma once

#include "model/records/ControlViewData.h"
#include "model/records/PanelStyles.h"
#include "views/controls/SkinableCtrlView.h"

class KalvoroPanelButton;
class KalvoroPanelList;
class KalvoroPanelMenu;
class KalvoroPanelSpin;

// Chooses one of several entries: with a column of buttons, a menu, a list or a spin field. Entries stand in their
// order from the top; the top one has the highest position, and position 0 is none of them.
class SwitchView : public SkinableCtrlView {
public:
    explicit SwitchView(SwitchViewData& record);

    bool IsTransparent() const override;
    bool GetOpaqueRegion(ZA::GP::Region& region) override;
    CtrlViewData* GetViewData() const override { return &mRecord; }
    void Draw(ViewPainter& painter, const TRect& dirty) override;
    void Layout() override;
    bool HitTest(int32_t part, TPoint point, bool isLocal) const override;
    bool OnLeftDown(MouseButtonEventData& mouse) override;
    bool OnLeftUp(MouseButtonEventData& mouse) override;
    bool OnLeftDouble(MouseButtonEventData& mouse) override;
    bool OnCaptureLost() override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

protected:
    virtual int32_t GetEntryCount() const;
    virtual TStr GetEntryName(int32_t index) const;

    void LayoutControlArea() override;
    void LayoutUnionArea() override;
    void CloseEditors() override;
    void OnValueChanged() override;

private:
    using enum SwitchStyle::Id;
    enum WidgetId : int32_t { kMenuId = 1, kListId, kSpinId, kStepDownId, kStepUpId, kEntryEditorId };

    bool HasTexts() const { return !mRecord.GetFrameShown(); }  // beside the buttons
    bool HasOff() const;                                        // position 0 may be chosen
    ZA::PVX::Font* GetEntryFont() const;
    int32_t GetTextOffset() const;

    void LayoutButtons();
    void DrawButtons(ViewPainter& painter);
    int32_t GetPressPosition(int32_t y) const;  // -1: the press changes nothing
    void SendPosition(int32_t position);

    void MakeMenu();
    void MakeList();
    void MakeSpin();
    void RemoveWidgets(int32_t style);  // those of the other styles
    void EditEntry(int32_t row);
    void RenameEntry();

    SwitchViewData& mRecord;
    int32_t mRowCount = 1;
    bool mOneToggle = false;  // one button stands for the whole switch
    bool mPressed = false;
    int32_t mButtonWidth = 17, mButtonHeight = 15;
    KalvoroPanelMenu* mMenu = nullptr;  // the widgets live in the form inside
    KalvoroPanelList* mList = nullptr;
    KalvoroPanelSpin* mSpin = nullptr;
    KalvoroPanelButton* mStepDown = nullptr;
    KalvoroPanelButton* mStepUp = nullptr;
    ZA::PVX::TextEditControl* mEntryEditor = nullptr;
    int32_t mEditRow = -1;
};
