/*
 * Shows messages to the user and ends the process on fatal errors. ShowMessageBox first offers a
 * plain notice to the calling thread's PostponedMessages and opens a box only when it isn't kept;
 * questions go straight to the box. FatalError bypasses that path, and only the first thread to
 * call it reports.
 */
#include "gp/Messages.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <iterator>
#include <string>

#include "gp/PostponedMessages.h"
#include "gp/Thread.h"
#include "platform/MessageBox.h"
#include "platform/System.h"

namespace {

constexpr size_t kLongestCaption = 255;

// 0 until FatalError is first called; from then on the id of the thread that reports.
std::atomic<uint32_t> sReportingThread = 0;

std::string& Caption() {
    static std::string caption;
    return caption;
}

// Which button of the set has the code; the first when none has.
int32_t FindButton(int32_t buttonSet, int32_t code) {
    constexpr int32_t kNone = -1;
    // The rows stand in the order of MessageButtons, which indexes them, so buttonSet must be in
    // range. In the last row kButtonRetry gives 1; kButtonFirst is in no row and gives 0.
    constexpr int32_t kSets[][3] = {{kButtonOk, kNone, kNone},
                                    {kButtonOk, kButtonCancel, kNone},
                                    {kButtonYes, kButtonNo, kNone},
                                    {kButtonYes, kButtonNo, kButtonCancel},
                                    {kButtonRetry, kButtonCancel, kNone},
                                    {kButtonAbort, kButtonRetry, kButtonIgnore}};
    const auto& set = kSets[buttonSet];
    const auto* found = std::find(std::begin(set), std::end(set), code);
    return found == std::end(set) ? 0 : static_cast<int32_t>(found - set);
}

}  // namespace

int32_t ShowMessageBox(const char* text, int32_t buttonSet, int32_t defaultButton) {
    if (buttonSet < kButtonsOk || buttonSet > kButtonsAbortRetryIgnore) buttonSet = kButtonsOk;
    if (!text) text = "";
    // Only a set with the single answer OK can be kept, because the caller gets that answer now,
    // before the user has seen the text.
    if (buttonSet == kButtonsOk && PostponedMessages::Keep(text)) return kButtonOk;
    return platform::ShowMessageBox({Caption(), text, buttonSet, FindButton(buttonSet, defaultButton)});
}

bool SetMessageBoxCaption(const char* caption) {
    Caption() = std::string(caption ? caption : "Zorvane Audio").substr(0, kLongestCaption);
    return true;
}

void FatalError(const char* file, int32_t line, const char* message) {
    const uint32_t thread = platform::CurrentThreadId();
    uint32_t first = 0;
    // A failed exchange puts the winner's id into first, which tells below whether this thread is
    // calling again from within its own report.
    if (!sReportingThread.compare_exchange_strong(first, thread)) {
        // The first report ends the process; it needs this thread when it runs on it or its box is drawn by it.
        const ZA::GP::Thread* main = ZA::GP::MainThread::Current();
        if (first == thread || (main && main->mThreadId == thread)) platform::EndProcess(1);
        while (true) pause();
    }
    char text[1024];
    std::snprintf(text, sizeof text, message ? "Error %s:%d\n\n%s" : "Error %s:%d", file, line, message);
    platform::ShowMessageBox({Caption(), text, kButtonsOk, 0});  // there is no later to postpone it to
    platform::EndProcess(1);
}

void ReportOutOfMemory(const char* context) {
    char text[2048] = "Out of memory!";
    if (context) std::snprintf(text, sizeof text, "Out of memory:\n%s\n", context);
    // Passes through ShowMessageBox, so a keeper on this thread holds it back too.
    ShowMessageBox(text);
}

void DebugTrace(const char* format, ...) {
    char text[512];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    platform::WriteDebugText(text);
}
