/*
 * Keeps all pages loaded in one dialog with one of them active. CreatePages has to come before
 * Run; from then on a changed header switch reaches OnControlEvent, which finds its page and calls
 * ShowPage.
 */
#include "app/PagedDialog.h"

#include "pvx/controls/SwitchControl.h"

using namespace ZA::PVX;

void PagedDialog::AddForm(Form& form, int32_t formId, bool shown, ControlListener* listener) {
    GetFormManager()->LoadAndAddForm(&form, formId, shown);
    if (!listener) return;
    for (Control* control : form.GetControls()) control->AddListener(listener);
}

void PagedDialog::CreatePages(ResourceManager* resources, int32_t headerFormId, std::initializer_list<Page> pages) {
    SetResourceManager(resources);
    AddForm(mHeader, headerFormId, true, this);
    mPages = pages;
    // Needs at least one page. Set before the loop, which loads only this page as shown.
    mpCurrentPage = mPages.front().form;
    for (const Page& page : mPages)
        AddForm(*page.form, page.formId, page.form == mpCurrentPage, dynamic_cast<ControlListener*>(page.form));
    ShowPage(mPages.front());
}

void PagedDialog::Run(const char* title, ZA::UIA::WindowBase* owner, bool hasTitleBar) {
    using ZA::UIA::WindowParams;
    WindowParams params;
    params.SetTitle(title);
    params.parent = owner;
    params.flags |= WindowParams::kParent;
    params.options |= hasTitleBar ? WindowParams::kSystemMenu : WindowParams::kNoTitleBar;
    Create(params);
}

void PagedDialog::ShowPage(const Page& page) {
    if (page.form != mpCurrentPage) GetFormManager()->SwapActiveForms(mpCurrentPage, page.form);
    mpCurrentPage = page.form;
    // Compares addresses, so the page passed in must be an element of mPages, not a copy. Setting
    // all switches keeps the current one on when it is clicked again.
    for (const Page& each : mPages) mHeader.GetControlAs<SwitchControl>(each.switchId)->SetValue(&each == &page);
    OnPageShown();
}

bool PagedDialog::OnControlEvent(int32_t controlId, int32_t event, void* /*data*/) {
    if (event != kChanged) return false;
    for (const Page& page : mPages)
        if (page.switchId == controlId) ShowPage(page);
    return true;
}
