#pragma once

#include <initializer_list>
#include <vector>

#include "pvx/base/ControlListener.h"
#include "pvx/forms/Dialog.h"

// A modal dialog of pages, with a row of switches above them that chooses one.
class PagedDialog : public ZA::PVX::Dialog, public ZA::PVX::ControlListener {
public:
    // Returns when it has been closed. Without a title bar, the header has the title and a button that closes.
    void Run(const char* title, ZA::UIA::WindowBase* owner, bool hasTitleBar);
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

protected:
    struct Page {
        int32_t switchId;
        ZA::PVX::Form* form;
        int32_t formId;
    };

    // The first page is shown. A page that is a control listener hears all its controls.
    void CreatePages(ZA::PVX::ResourceManager* resources, int32_t headerFormId, std::initializer_list<Page> pages);
    void AddForm(ZA::PVX::Form& form, int32_t formId, bool shown, ZA::PVX::ControlListener* listener);
    void ShowPage(const Page& page);
    virtual void OnPageShown() {}

private:
    ZA::PVX::Form mHeader;
    std::vector<Page> mPages;
    ZA::PVX::Form* mpCurrentPage = nullptr;
};
