/*
 * Fills an about box with pages, a form of switches and an extra area, and keeps the three in step
 * when a page is chosen. LoadAboutForm puts mContent into the form manager;
 * ContentForm::Initialize finds the areas, asks the dialog for pages by index until GetPage
 * refuses, and shows page 0. A changed switch arrives in OnControlEvent, which looks up its page
 * and calls ShowAboutPage. RegisterAboutContentSubForm has to run before loading, because FindArea
 * checks the type name of the page and extra areas.
 */
#include "pvx/forms/StandardAboutDialog.h"

#include "gp/Messages.h"
#include "pvx/base/Init_PVX.h"
#include "pvx/controls/SwitchControl.h"

namespace ZA::PVX {

namespace {

constexpr const char* kContentType = "AboutContentSubForm";

class AboutContentControl : public SubFormControl {
public:
    // GetPages and GetExtras cast to StackedForm without a check, so this must go on returning
    // one.
    Form* CreateSubForm() override {
        mFormResourceId = 0;
        return new StackedForm;
    }
};

SwitchControl* FindSwitch(Form* form, int32_t id) {
    auto* control = form->GetControlAs<SwitchControl>(id);
    if (!control) FatalError(__FILE__, __LINE__);
    return control;
}

}  // namespace

StandardAboutDialog::~StandardAboutDialog() {
    Destroy();
    GetFormManager()->RemoveAllForms();  // the content is a member and goes first
}

void StandardAboutDialog::RegisterAboutContentSubForm() {
    RegisterControlType(kContentType, MakeControl<AboutContentControl>);
}

// mContent needs the manager as well as the dialog: it hands its own on to each page and extra
// form that it creates.
void StandardAboutDialog::LoadAboutForm(ResourceManager* resources) {
    SetResourceManager(resources);
    mContent.SetResourceManager(resources);
    GetFormManager()->LoadAndAddForm(&mContent, GetAboutFormId(), true);
}

SubFormControl* StandardAboutDialog::ContentForm::FindArea(int32_t controlId, const char* typeName) const {
    auto* area = GetControlAs<SubFormControl>(controlId);
    if (!area || area->GetTypeName() != typeName || !area->GetSubForm()) FatalError(__FILE__, __LINE__);
    return area;
}

void StandardAboutDialog::ContentForm::Initialize() {
    const bool wasInitialised = mInitialised;
    Form::Initialize();
    // A repeated call must not add the pages and listeners again, and without controls there are
    // no areas to find.
    if (wasInitialised || mControls.empty()) return;
    // -1 matches no page, so ShowAboutPage(0) below does not return early.
    mCurrentPage = mSwitchedPage = -1;
    mPageArea = FindArea(mDialog->GetPageControlId(), kContentType);
    mSwitchArea = FindArea(mDialog->GetSwitchControlId(), SubFormControl::GetKindName());
    mDialog->SetUpForm(mSwitchArea->GetSubForm());
    mExtraArea = FindArea(mDialog->GetExtraControlId(), kContentType);
    AddExtraForm(mDialog->GetExtraFormId(), true);
    if (mDialog->GetAlternateExtraFormId() != 0) AddExtraForm(mDialog->GetAlternateExtraFormId(), true);
    GetExtras()->SetOwnsForms(true);
    AddPages();
    ShowAboutPage(0);
}

void StandardAboutDialog::ContentForm::AddExtraForm(int32_t id, bool active) {
    auto* form = new Form;
    form->SetResourceManager(mResourceManager);
    GetExtras()->LoadAndAddForm(form, id, active);
}

void StandardAboutDialog::ContentForm::AddPages() {
    Form* switches = mSwitchArea->GetSubForm();
    GetPages()->SetOwnsForms(true);
    Page page;
    // Forms are added in index order, so GetForm(index) in ShowAboutPage is the form of that page.
    // Only the first starts active.
    for (int32_t index = 0; mDialog->GetPage(switches, index, page); ++index) {
        auto* form = new Form;
        form->SetResourceManager(mResourceManager);
        GetPages()->LoadAndAddForm(form, page.formId, index == 0);
        mDialog->SetUpForm(form);
        for (int32_t id : page.switches) {
            if (id != 0) FindSwitch(switches, id)->AddListener(this);
        }
        // Cleared so that a GetPage which sets only some fields does not inherit switches from the
        // page before.
        page = {};
    }
}

void StandardAboutDialog::ContentForm::ShowAboutPage(int32_t index) {
    if (index == mCurrentPage) return;
    // A page whose first switch is not in the form leaves the earlier switches on, so
    // mSwitchedPage can lag behind mCurrentPage. Going from page 0 to such a page 1 and on to page
    // 2, it stays 0 until page 2 turns the switches of page 0 off.
    if (SwitchPage(index, true)) {
        if (mSwitchedPage >= 0 && mSwitchedPage != index) SwitchPage(mSwitchedPage, false);
        mSwitchedPage = index;
    }
    mCurrentPage = index;
    StackedForm* pages = GetPages();
    if (index >= 0 && index < static_cast<int32_t>(pages->GetFormCount())) {
        pages->ShowPage(pages->GetForm(index)->GetResourceId());
    }
}

bool StandardAboutDialog::ContentForm::SwitchPage(int32_t index, bool on) {
    if (on) {
        // Comes before the switches are looked up, so a page without switches still changes the
        // extra area.
        GetExtras()->ShowPage(UsesAlternateExtraForm(index) ? mDialog->GetAlternateExtraFormId()
                                                            : mDialog->GetExtraFormId());
    }
    Form* switches = mSwitchArea->GetSubForm();
    Page page;
    if (!mDialog->GetPage(switches, index, page) || !switches->GetControl(page.switches[0])) return false;
    for (int32_t id : page.switches) FindSwitch(switches, id)->SetValue(on);
    FindSwitch(switches, page.switches[0])->SetFont(mDialog->GetSwitchFontId(on));
    return true;
}

// True for a page without a first switch and for the page just before one. With first switches 5,
// 0 and 7, pages 0 and 1 use the alternate form; page 2 does so only if a page 3 without switches
// follows.
bool StandardAboutDialog::ContentForm::UsesAlternateExtraForm(int32_t index) const {
    Form* switches = mSwitchArea->GetSubForm();
    Page page;
    if (!mDialog->GetPage(switches, index, page)) return false;
    if (page.switches[0] == 0) return true;
    Page next;
    return mDialog->GetPage(switches, index + 1, next) && next.switches[0] == 0;
}

bool StandardAboutDialog::ContentForm::OnControlEvent(int32_t controlId, int32_t event, void* /*data*/) {
    if (event != kChanged) return false;
    Page page;
    // The first page that lists the control wins.
    for (int32_t index = 0; mDialog->GetPage(mSwitchArea->GetSubForm(), index, page); ++index) {
        for (int32_t id : page.switches) {
            if (id != controlId) continue;
            ShowAboutPage(index);
            return true;
        }
        page = {};
    }
    return false;
}

}  // namespace ZA::PVX
