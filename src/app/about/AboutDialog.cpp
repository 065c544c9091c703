/*
 * Supplies the forms, fonts and single page that the standard about dialog asks for through its
 * virtual methods, and makes the text fields read-only. ShowAboutDialog loads the resources,
 * builds the dialog and runs it, in that order.
 */
#include "app/about/AboutDialog.h"

#include "pvx/controls/TextEditControl.h"
#include "resources/FontIds.h"
#include "resources/FormIds.h"
#include "views/pictures/KalvoroResourceManager.h"

using namespace ZA::PVX;

int32_t AboutDialog::GetAboutFormId() { return FormId::kAbout; }
int32_t AboutDialog::GetExtraFormId() { return FormId::kAboutBanner; }
uint32_t AboutDialog::GetSwitchFontId(bool selected) { return selected ? FontId::kAboutPageOn : FontId::kAboutPage; }

// Only index 0 exists; the result tells the caller so, though the form id is filled in for other
// indexes too.
bool AboutDialog::GetPage(Form* /*switchForm*/, int32_t index, Page& page) {
    page.formId = FormId::kAboutProgram;
    return index == 0;
}

void AboutDialog::SetUpForm(Form* form) {
    constexpr int32_t kMargin = 3;
    for (Control* control : form->GetControls()) {
        // Every control is listened to, but only the text fields get past the cast below.
        control->AddListener(this);
        auto* text = dynamic_cast<TextEditControl*>(control);
        if (!text) continue;
        text->SetReadOnly(true);
        text->SetMultiLine(true);
        text->SetTrimWrappedSpaces(true);
        text->SetMarginLeft(kMargin);
        text->SetMarginTop(kMargin);
        text->SetMarginRight(kMargin);
        text->SetMarginBottom(kMargin);
    }
}

bool AboutDialog::OnControlEvent(int32_t controlId, int32_t event, void* /*data*/) {
    if (controlId != kClose || event != kChanged) return false;  // a link opens by itself
    CloseOk();
    return true;
}

void ShowAboutDialog(const char* title, ZA::UIA::WindowBase* owner, int32_t page) {
    using ZA::UIA::WindowParams;
    constexpr uint32_t kAboutMap = 10000;
    KalvoroResourceManager resources;
    resources.Init(kAboutMap, kAboutMap);
    {
        // The inner block destroys the dialog, whose forms were loaded through these resources,
        // before Deinit is called on them.
        AboutDialog dialog;
        dialog.LoadAboutForm(&resources);
        dialog.ShowAboutPage(page);
        WindowParams params;
        params.SetTitle(title);
        params.parent = owner;
        params.flags |= WindowParams::kParent;
        params.options |= WindowParams::kNoTitleBar;  // its header is one
        dialog.Create(params);
    }
    resources.Deinit();
}
