/*
 * Passes a message box request to the handler set last, or prints it to standard error if there is
 * none.
 */
#include "platform/MessageBox.h"

#include <cstdio>
#include <mutex>
#include <utility>

#include "platform/Text.h"

namespace platform {
namespace {

std::mutex sLock;

MessageBoxHandler& Handler() {
    static MessageBoxHandler handler;
    return handler;
}

}  // namespace

MessageBoxHandler SetMessageBoxHandler(MessageBoxHandler handler) {
    const std::lock_guard guard(sLock);
    return std::exchange(Handler(), std::move(handler));
}

int32_t ShowMessageBox(const MessageBoxRequest& request) {
    // The handler is copied and runs without the lock, so it may show another box or set a handler
    // itself.
    MessageBoxHandler handler;
    {
        const std::lock_guard guard(sLock);
        handler = Handler();
    }
    if (handler) return handler(request);
    std::fprintf(stderr, "%s: %s\n", ToUtf8(request.caption).c_str(), ToUtf8(request.text).c_str());
    return 0;
}

}  // namespace platform
