#pragma once

#include "app/KalvoroHintFormManager.h"
#include "app/toolbars/ToolbarPanelForm.h"
#include "pvx/forms/Window.h"
#include "uia/MDIChildWindow.h"
#include "views/panel/PanelView.h"

class TKalvoro;
struct ToolWindowLayout;

// The document window with the ensemble's panel and a tool bar above it. It can be opened again after it was closed;
// meanwhile the ensemble keeps its place.
class PanelWindow : public ZA::PVX::Window<ZA::UIA::MDIChildWindow> {
public:
    explicit PanelWindow(TKalvoro* app);
    ~PanelWindow() override;

    void Open();  // or bring it to the top
    void StoreLayout();
    PanelView* GetView() { return &mView; }

    bool HandleEvent(int event, void* data) override;

private:
    using Size = ZA::UIA::Size;

    class FormManager : public KalvoroHintFormManager {
    public:
        explicit FormManager(PanelWindow& window) : mWindow(window) {}
        void FitFormToWindow(Size size, bool created) override;
        void PaintOverWindow(ZA::UIA::DrawContext* context) override { mWindow.mView.DrawOverlay(context); }

    private:
        PanelWindow& mWindow;
    };

    Size GetPreferredSize();
    void FollowPanel();
    int32_t GetToolbarHeight() const { return mToolbar.IsActive() ? mToolbar.GetHeight() : 0; }

    TKalvoro* mpApp;
    ToolbarPanelForm mToolbar;
    PanelView mView;
    Size mPreferredSize;  // at the last tick
};
