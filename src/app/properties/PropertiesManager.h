#pragma once

#include <atomic>
#include <memory>

#include "app/ToolWindow.h"
#include "core/model/Handles.h"
#include "pvx/base/ControlListener.h"
#include "pvx/forms/Window.h"
#include "uia/PopupWindow.h"
#include "uia/WindowStateRecord.h"

class TKalvoro;
namespace ZA::UIA {
class Dialog;
}

// The properties window: its head, the label, and below them one of four tabs. Only what shows has the module.
class PropertiesManager : public ZA::PVX::FormManager,
                          public ZA::PVX::ControlListener,
                          public ToolWindow,
                          public ZA::SDI::Subscriber {
public:
    static constexpr Kind kKind = kProperties;

    explicit PropertiesManager(TKalvoro& app);
    ~PropertiesManager() override;

    void Show(bool show);
    void ShowModule(TSModul* module);  // null: nothing
    void ShowCoreElement(const ZA::SDI::PropertySet& item);
    void Refresh(TSModul* module);  // when it is the one that shows, or null. Any thread may ask.
    void SetDialog(ZA::UIA::Dialog* dialog) { mpDialog = dialog; }  // of a page: it ends when the module goes

    bool IsOpen() const override { return mWindow && mWindow->IsVisible(); }
    void StoreLayout(WindowLayoutSet& layouts) const override;
    void ApplyLayout(const WindowLayoutSet& layouts) override;
    void OnProgramTick() override;
    void OnEnsembleClearing() override { ShowModule(nullptr); }
    void OnModuleSelected(TSModul* module) override { ShowModule(module); }
    void OnModuleDeleted(TSModul* module) override;

    bool HandleEvent(int event, void* data) override;
    bool OnControlEvent(int32_t id, int32_t event, void* data) override;
    bool Notify(const ZA::SDI::AnyHandle& sender, int32_t cookie, int32_t id, const ZA::SDI::Message& data) override;

private:
    struct Pages;

    void Open(WindowStateRecord place);
    void CreatePages();
    void SetShown(TSModul* module, const ZA::SDI::PropertySet& coreItem);
    void TargetPages();

    TKalvoro& mApp;
    TSModul* mpModule = nullptr;
    ZA::SDI::PropertySet mCoreItem;  // in place of a module
    ZA::SDI::Subscription mSubscription;
    int32_t mTab;
    ZA::UIA::Dialog* mpDialog = nullptr;
    std::atomic<bool> mStale{false};
    bool mShowsSound = false;       // whether it is on, as the pages say
    std::unique_ptr<Pages> mPages;  // from the first opening on, like the window
    std::unique_ptr<ZA::PVX::Window<ZA::UIA::PopupWindow>> mWindow;
};
