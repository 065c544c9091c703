#pragma once
#include "uia/DrawContext.h"
#include "uia/WindowImpl.h"

namespace ZA::UIA {

// Windows that draw themselves: every kind but dialogs.
class NormalWindowImpl : public WindowImpl {
public:
    using WindowImpl::WindowImpl;

    // Flags and rectangle of the record are turned into a system window of this style.
    void Create(const WindowParams& params, uint32_t style);

    DrawContext* BeginDraw() override;
    void EndDraw(DrawContext* context) override;

protected:
    bool TranslateMessage(platform::Message& message) override;
    // What happens when neither the window object nor the application wanted a message.
    virtual bool DefaultProc(platform::Message& /*message*/) { return false; }
    virtual WindowHandle MakeWindow(const platform::SystemWindow::Params& params, bool sized);

private:
    bool OnPaint();
    bool OnKey(const platform::Message& message);
    bool OnMenuOpening(MenuHandle menu);
    bool OnFilesDropped(const platform::Message& message);
    bool SendCommand(int32_t command, bool bubble);

    DrawContext mContext;
    Size mFixedSize;  // of the client area of document windows that can't be sized
    TPoint mPointer;  // where it was last
};

}  // namespace ZA::UIA
