#pragma once

#include <memory>

#include "app/HelperWindowForm.h"
#include "app/ToolWindow.h"
#include "model/instruments/WindowLayouts.h"
#include "pvx/forms/Window.h"
#include "uia/PopupWindow.h"

class TKalvoro;

// What player and recorder share: a small floating window with one form, whose switches show what the deck does.
class DeckWindowForm : public HelperWindowForm, public ToolWindow {
public:
    enum TimeId : int32_t { kLength = 1, kPlayed = 2 };

    void Toggle();

    bool OpenWindow(const WindowStateRecord& placement) override;  // without showing it
    void OnWindowDestroyed() override {}
    bool IsOpen() const override { return IsWindowOpen(); }
    void StoreLayout(WindowLayoutSet& layouts) const override { GetPlacement(layouts.*mWindowKind.record); }
    void ApplyLayout(const WindowLayoutSet& layouts) override;
    void OnEnsembleOpened() override;

protected:
    struct WindowKind {
        const char* title;
        int32_t formId;
        Kind kind;
        WindowStateRecord WindowLayoutSet::*record;
    };

    DeckWindowForm(TKalvoro& app, const WindowKind& kind) : mApp(app), mWindowKind(kind) {}

    virtual void Refresh() = 0;  // all of it: the window opens, or has another ensemble
    void ShowSwitch(int32_t id, bool on);
    void ShowTime(int32_t id, float seconds);
    void DeleteWindow();  // by the destructor of the final class: the window's last events need it

    TKalvoro& mApp;

private:
    void Place(WindowStateRecord place);

    const WindowKind mWindowKind;
    std::unique_ptr<ZA::PVX::Window<ZA::UIA::PopupWindow>> mWindow;
};
