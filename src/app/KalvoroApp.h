#pragma once

#include <memory>

#include "uia/Application.h"

class KalvoroAudioBridge;
class KalvoroMainWindow;
class KalvoroResourceManager;
class TKalvoro;

// The application: starts and ends the document controller, and takes what no window wanted, above all the computer's
// keyboard as an instrument.
class KalvoroApp : public ZA::UIA::Application {
public:
    KalvoroApp();
    ~KalvoroApp() override;

    bool InitInstance() override;
    void ExitInstance(bool initResult) override;
    bool HandleEvent(int event, void* data) override;
    void OnKeyReleased(const ZA::UIA::KeyEventData& key) override;

    TKalvoro* GetController() const { return mpController; }

private:
    void CreateMainWindow();
    bool OnKeyDown(const ZA::UIA::KeyEventData& key);
    void OnSpace(bool withCtrl);

    std::unique_ptr<KalvoroResourceManager> mResources;
    std::unique_ptr<KalvoroAudioBridge> mBridge;
    TKalvoro* mpController = nullptr;  // the bridge owns it
    std::unique_ptr<KalvoroMainWindow> mMainWindow;
};
