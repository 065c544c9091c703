#pragma once

#include <cstdint>
#include <string>

#include "gp/Messages.h"
#include "tools/TStr.h"

// A text of the program's string table; empty when there is none.
TStr LoadResourceString(int32_t id);

// A text with up to three arguments in place of "$1", "$2" and "$3".
class TMessageText {
public:
    explicit TMessageText(int32_t id) { LoadResource(id); }
    explicit TMessageText(TStr text) : mText(std::move(text)) {}

    void LoadResource(int32_t id) { mText = LoadResourceString(id); }
    TMessageText& SetArg(int32_t n, const TStr& text);
    TMessageText& SetArgFloat(int32_t n, float value);

    TStr Resolve() const;
    int32_t Show(int32_t buttons) const;  // as ShowMessageBox
    void ShowOk() const { Show(kButtonsOk); }

private:
    TStr mText;
    TStr mArgs[3];
};

int32_t ShowTextMessage(const TStr& text, int32_t buttons);
// Before something is lost: the button that keeps it is the default. kButtonsYesNo or kButtonsOkCancel; true: go on.
bool ConfirmLoss(const TStr& question, int32_t buttons);
void ShowTextMessageOk(const TStr& text);
void ShowResourceString(int32_t id);

// Both throw std::logic_error with a text for the user: whoever started the operation shows it.
[[noreturn]] void ThrowError(const TStr& text);
[[noreturn]] void ThrowResourceError(int32_t id, const TStr& arg1 = {});

void ReportAssertion(const char* expression, const char* message, const char* file, int32_t line);
