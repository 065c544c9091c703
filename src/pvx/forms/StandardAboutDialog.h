#pragma once
#include "pvx/base/ControlListener.h"
#include "pvx/controls/SubFormControl.h"
#include "pvx/forms/Dialog.h"
#include "pvx/forms/StackedForm.h"

namespace ZA::PVX {

// The about box: pages, a form of switches that choose between them, and an extra area. What derives from it names the
// resources.
class StandardAboutDialog : public Dialog, public ControlListener {
public:
    struct Page {
        int32_t formId = 0;
        int32_t switches[3] = {};  // 0: the page has none
    };

    StandardAboutDialog() { mContent.SetDialog(this); }
    ~StandardAboutDialog() override;

    static void RegisterAboutContentSubForm();  // before the form is loaded
    void LoadAboutForm(ResourceManager* resources);
    void ShowAboutPage(int32_t index) { mContent.ShowAboutPage(index); }

    bool OnControlEvent(int32_t /*controlId*/, int32_t /*event*/, void* /*data*/) override { return false; }

protected:
    virtual int32_t GetAboutFormId() = 0;
    virtual uint32_t GetSwitchFontId(bool selected) = 0;
    virtual int32_t GetExtraFormId() = 0;
    virtual int32_t GetAlternateExtraFormId() { return 0; }
    virtual int32_t GetPageControlId() = 0;
    virtual int32_t GetSwitchControlId() = 0;
    virtual int32_t GetExtraControlId() = 0;
    virtual bool GetPage(Form* switchForm, int32_t index, Page& page) = 0;  // false when there is no such page
    virtual void SetUpForm(Form* /*form*/) {}  // called for every form of switches or of a page once it is loaded

private:
    class ContentForm : public Form, public ControlListener {
    public:
        void SetDialog(StandardAboutDialog* dialog) { mDialog = dialog; }
        void Initialize() override;
        bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
        void ShowAboutPage(int32_t index);

    private:
        SubFormControl* FindArea(int32_t controlId, const char* typeName) const;
        StackedForm* GetPages() const { return static_cast<StackedForm*>(mPageArea->GetSubForm()); }
        StackedForm* GetExtras() const { return static_cast<StackedForm*>(mExtraArea->GetSubForm()); }
        void AddPages();
        void AddExtraForm(int32_t id, bool active);
        bool SwitchPage(int32_t index, bool on);
        bool UsesAlternateExtraForm(int32_t index) const;

        StandardAboutDialog* mDialog = nullptr;
        int32_t mCurrentPage = -1;
        int32_t mSwitchedPage = -1;  // whose switches are on
        SubFormControl* mPageArea = nullptr;
        SubFormControl* mSwitchArea = nullptr;
        SubFormControl* mExtraArea = nullptr;
    };

    ContentForm mContent;
};

}  // namespace ZA::PVX
