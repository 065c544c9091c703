/*
 * Puts arguments into texts and takes the result to a message box or into an exception. The text
 * comes from the string table or straight from the caller. Arguments are only stored at first and
 * go in when Resolve runs, so they may be set in any order and a text loaded later still gets
 * them. All boxes here open through ShowMessageBox.
 */
#include "tools/TMessageText.h"

#include <stdexcept>

#include "platform/Resources.h"
#include "resources/MessageIds.h"

TStr LoadResourceString(int32_t id) { return platform::GetText(id); }

TMessageText& TMessageText::SetArg(int32_t n, const TStr& text) {
    // Arguments count from 1; a number outside 1 to 3 is ignored.
    if (n >= 1 && n <= 3) mArgs[n - 1] = text;
    return *this;
}

TMessageText& TMessageText::SetArgFloat(int32_t n, float value) {
    // At most seven significant digits, without trailing zeros: 0.5 gives "0.5".
    return SetArg(n, TStr::ConstructFormatted("%.7G", value));
}

// One placeholder after the other: a later one inside an earlier argument is replaced in its turn, an argument that
// holds its own placeholder (a file may be called "$1") is left alone.
TStr TMessageText::Resolve() const {
    TStr text = mText;
    const char* const placeholders[] = {"$1", "$2", "$3"};
    // With "$1 $2" and the arguments "$2" and "x" the result is "x x". An argument that was never
    // set is empty, so its placeholder vanishes.
    for (int n = 0; n < 3; ++n) text.ReplaceAll(placeholders[n], mArgs[n]);
    return text;
}

int32_t TMessageText::Show(int32_t buttons) const { return ShowTextMessage(Resolve(), buttons); }

int32_t ShowTextMessage(const TStr& text, int32_t buttons) { return ShowMessageBox(text.c_str(), buttons); }
bool ConfirmLoss(const TStr& question, int32_t buttons) {
    const bool isYesNo = buttons == kButtonsYesNo;
    // Any answer other than Yes or OK counts as a refusal.
    return ShowMessageBox(question.c_str(), buttons, isYesNo ? kButtonNo : kButtonCancel) ==
           (isYesNo ? kButtonYes : kButtonOk);
}
void ShowTextMessageOk(const TStr& text) { ShowTextMessage(text, kButtonsOk); }
void ShowResourceString(int32_t id) { TMessageText(id).ShowOk(); }

void ThrowError(const TStr& text) { throw std::logic_error(text.Text()); }

void ThrowResourceError(int32_t id, const TStr& arg1) {
    const bool isOwnFile = id == MessageId::kNotAValidFile && arg1.IsEmpty();  // unless the reader names another kind
    ThrowError(TMessageText(id).SetArg(1, isOwnFile ? TStr("Kalvoro") : arg1).Resolve());
}

void ReportAssertion(const char* expression, const char* message, const char* file, int32_t line) {
    TStr text;
    if (message && *message) text = TStr(message) + "\n";
    if (expression && *expression) {
        text += TStr::ConstructFormatted("Expression '%s' in File '%s' in Line %d is FALSE!", expression, file, line);
    } else {
        text += TStr::ConstructFormatted("in File '%s' in Line %d", file, line);
    }
    ShowTextMessageOk(text);
}
