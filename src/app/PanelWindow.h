#pragma once

#include "app/KalvoroWindow.h"
#include "app/panelsets/PanelsetForm.h"
#include "app/toolbars/ToolbarPanelForm.h"
#include "views/panel/PanelView.h"

// The document window with the ensemble's panel, and the column of panel sets beside it. It can be opened again after
// it was closed; meanwhile the ensemble keeps its place.
class PanelWindow : public KalvoroWindow {
public:
    explicit PanelWindow(TKalvoro* app);
    ~PanelWindow() override;

    void Open();  // or bring it to the top
    void StoreLayout();
    PanelView* GetView() { return &mView; }

    bool ArePanelsetsShown() const { return mPanelsets.IsActive(); }
    void ShowPanelsets(bool on);  // the window grows or shrinks by their column
    void RefreshPanelsets() { mPanelsets.Refresh(); }

    bool HandleEvent(int event, void* data) override;

protected:
    WindowView* GetShownView() override { return &mView; }
    Size GetPreferredSize() override;
    void OnDestroy() override;

private:
    int32_t GetColumnWidth() const { return mPanelsets.GetWidth() + mDivider.GetWidth(); }
    void FollowPanel();

    ToolbarPanelForm mToolbar;
    PanelsetForm mPanelsets;
    ZA::PVX::Form mDivider;
    PanelView mView;
    Size mPreferredSize;              // at the last tick
    Size mChosenSize, mFollowedSize;  // before the window followed the panel, and since
    TPoint mChosenCorner, mFollowedCorner;
};
