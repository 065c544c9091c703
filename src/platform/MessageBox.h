#pragma once
#include <cstdint>
#include <functional>
#include <string>

// The place where message boxes come from. ShowMessageBox of gp/Messages.h is what the program calls.
namespace platform {

struct MessageBoxRequest {
    std::string caption;
    std::string text;
    int32_t buttonSet;      // 0 OK, 1 OK Cancel, 2 Yes No, 3 Yes No Cancel, 4 Retry Cancel, 5 Abort Retry Ignore
    int32_t defaultButton;  // 0 the first, 1 the second, 2 the third
};

// Shows a box and returns the code of the pressed button (0 OK, 1 Cancel, 2 Yes, 3 No, 4 Abort, 5 Retry, 6 Ignore),
// or 0 when it could not be shown. Any thread may ask.
using MessageBoxHandler = std::function<int32_t(const MessageBoxRequest&)>;

// The window layer sets what draws the boxes, tests set what answers them. Returns the one before. Without a handler
// the text goes to standard error.
MessageBoxHandler SetMessageBoxHandler(MessageBoxHandler handler);
int32_t ShowMessageBox(const MessageBoxRequest& request);

}  // namespace platform
