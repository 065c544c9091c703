#pragma once
#include "uia/WindowBase.h"

namespace ZA::UIA {

class Dialog : public WindowBase {
public:
    enum Mode : int32_t { kDefault = 0, kModal = 1, kModeless = 2 };

    ~Dialog() override;

    // Modal, the call returns when the dialog has ended. False when it is open already or could not be shown.
    bool Open(const WindowParams& params, int32_t mode);
    void CloseOk();

    // Answers the close and cancel requests; what derives from it may overwrite the answer.
    bool HandleEvent(int event, void* data) override;

protected:
    enum CloseAnswer : int32_t { kMayClose = 1, kMayCancel = 2 };
    int32_t mCloseAnswers = kMayClose | kMayCancel;
    int32_t mMode = kDefault;
};

}  // namespace ZA::UIA
