#pragma once

#include "app/KalvoroHintFormManager.h"
#include "pvx/forms/Window.h"
#include "uia/MDIChildWindow.h"

class TKalvoro;
class ToolbarFormBase;
class WindowView;

// A document window: a tool bar on top, and below it forms side by side. They keep their widths, except for the view,
// which takes what is left.
class KalvoroWindow : public ZA::PVX::Window<ZA::UIA::MDIChildWindow> {
public:
    bool HandleEvent(int event, void* data) override;
    void BringUp();  // of a window that is open, wherever it is
    bool IsToolbarShown() const;

protected:
    using Size = ZA::UIA::Size;
    static constexpr Size kSmallest = {100, 50};

    explicit KalvoroWindow(TKalvoro* app);

    virtual WindowView* GetShownView() = 0;
    virtual Size GetPreferredSize() = 0;  // of the client area
    virtual void OnDestroy() = 0;         // the system window is about to go

    void AddToolbar(ToolbarFormBase& toolbar, int32_t formId);  // before any other form
    void ShowToolbar(bool on);
    int32_t GetToolbarHeight() const;
    void AddViewForm(ZA::PVX::Form& form, bool shown);
    // For the time of a change in which forms are shown; afterwards they fill the window again.
    template <class Change>
    void RearrangeForms(const Change& change) {
        GetFormManager()->SetFitWindowToForms(false);
        change();
        FillWindow();
    }
    // Without a size in the record it takes the preferred one.
    void OpenAt(const WindowStateRecord& place, const char* title, int32_t icon);

    TKalvoro* const mpApp;

private:
    class FormManager : public KalvoroHintFormManager {
    public:
        explicit FormManager(KalvoroWindow& window) : mWindow(window) {}
        void FitFormToWindow(Size size, bool created) override;
        void InvalidateForms(ZA::PVX::Form* form) override;
        void PaintOverWindow(ZA::UIA::DrawContext* context) override;

    private:
        KalvoroWindow& mWindow;
    };

    void FillWindow();

    ToolbarFormBase* mpToolbar = nullptr;
};
