#pragma once
#include "uia/WindowImpl.h"

namespace ZA::UIA {

class DialogImpl final : public WindowImpl {
public:
    using WindowImpl::WindowImpl;

    // Returns when the dialog has ended.
    bool RunModal(const WindowParams& params);
    void EndOk() { mDone = true; }

    // A modal dialog is shown and ended by its loop.
    void Show(bool /*show*/) override {}
    void BringToTop() override {}
    void Destroy() override { mDone = true; }
    void Maximize() override {}
    void Minimize() override {}
    void Restore() override {}

private:
    bool TranslateMessage(platform::Message& message) override;
    void EndIfAllowed(int query);

    bool mDone = false;
};

}  // namespace ZA::UIA
