#pragma once

#include "pvx/base/ControlListener.h"
#include "pvx/forms/Form.h"

// The form around a splitter. Positions are the top of the splitter with that id.
class ResizerHelper {
public:
    virtual ~ResizerHelper() = default;
    virtual void MoveTo(int32_t id, int32_t position) = 0;
    virtual int32_t GetPosition(int32_t id) const = 0;
};

// The splitter: a bar between two areas that is dragged up and down.
class MoverSubForm : public ZA::PVX::Form, public ZA::PVX::ControlListener {
public:
    enum ControlId : int32_t { kLeftGrip = 18, kRightGrip = 19 };

    static void Register();
    static void SetClient(ZA::PVX::Form& form, int32_t id, ResizerHelper& client);  // of the form's splitter `id`

    void Initialize() override;
    void ArrangeControls(Size oldSize) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

private:
    ResizerHelper* mpClient = nullptr;
    int32_t mId = 0;
    int32_t mGrabOffset = 0;
};
