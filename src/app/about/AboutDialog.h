#pragma once

#include "pvx/forms/StandardAboutDialog.h"

// The about box. Its texts and its link stand in its forms.
class AboutDialog : public ZA::PVX::StandardAboutDialog {
public:
    enum ControlId : int32_t { kPages = 1, kBanner = 2, kHeader = 9, kClose = 19000 };

    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

protected:
    int32_t GetAboutFormId() override;
    uint32_t GetSwitchFontId(bool selected) override;
    int32_t GetExtraFormId() override;
    int32_t GetPageControlId() override { return kPages; }
    int32_t GetSwitchControlId() override { return kHeader; }
    int32_t GetExtraControlId() override { return kBanner; }
    bool GetPage(ZA::PVX::Form* switchForm, int32_t index, Page& page) override;
    void SetUpForm(ZA::PVX::Form* form) override;
};

void ShowAboutDialog(const char* title, ZA::UIA::WindowBase* owner, int32_t page);  // returns when it has been closed
