#pragma once
#include <cstdint>

// What the program tells its user without a window of its own. Any thread may call these.

enum MessageButtons : int32_t {
    kButtonsOk,
    kButtonsOkCancel,
    kButtonsYesNo,
    kButtonsYesNoCancel,
    kButtonsRetryCancel,
    kButtonsAbortRetryIgnore
};
enum MessageButton : int32_t {
    kButtonOk,
    kButtonCancel,
    kButtonYes,
    kButtonNo,
    kButtonAbort,
    kButtonRetry,
    kButtonIgnore,
    kButtonFirst  // as the default button only
};

// Returns the button that was pressed; 0 when the box could not be shown.
int32_t ShowMessageBox(const char* text, int32_t buttonSet = kButtonsOk, int32_t defaultButton = kButtonFirst);
bool SetMessageBoxCaption(const char* caption);  // null: the maker's name

// For a broken invariant: shows file, line and message, then ends the process.
[[noreturn]] void FatalError(const char* file, int32_t line, const char* message = nullptr);

void ReportOutOfMemory(const char* context = nullptr);

// The only log: to standard error in test builds, at most 511 characters.
void DebugTrace(const char* format, ...) __attribute__((format(printf, 1, 2)));
