#pragma once

#include "app/osc/OscSetupForm.h"
#include "pvx/forms/Dialog.h"
#include "pvx/resources/ResourceManager.h"

// The window around OscSetupForm. That edits the port manager itself, and whatever closes it but OK takes it back.
class OscSetupDialog : public ZA::PVX::Dialog, public ZA::PVX::ControlListener {
public:
    enum ControlId : int32_t { kOk = 1, kCancel = 2 };

    explicit OscSetupDialog(TOSCPortManager& manager);
    ~OscSetupDialog() override;

    void Run(const ZA::UIA::WindowParams& params);
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

private:
    ZA::PVX::ResourceManager mResources;
    OscSetupForm mSetup;
    ZA::PVX::Form mButtons;
    bool mIsConfirmed = false;
};

void ShowOscSetup(ZA::UIA::WindowBase* owner, TOSCPortManager& manager);  // returns when it has been closed
