/*
 * Turns a key message into a key code with keypad and modifier bits, and into the physical key
 * found by scan code. A virtual key without a number yields kKeyNone for both.
 */
#include "uia/TranslateKey.h"

#include "uia/Application.h"
#include "uia/Events.h"
#include "uia/display/Message.h"
#include "uia/display/VirtualKey.h"

namespace ZA::UIA {

// The keypad with Num Lock off sends the cursor block's keys without their mark; its Enter has one.
static bool IsOnKeypad(int32_t virtualKey, bool extended) {
    using enum platform::VirtualKey;
    if (virtualKey == kEnter) return extended;
    const bool isCursorKey =
        (virtualKey >= kPageUp && virtualKey <= kDown) || virtualKey == kInsert || virtualKey == kDelete;
    return (isCursorKey && !extended) || (virtualKey >= kFirstKeypadKey && virtualKey <= kLastKeypadKey);
}

TranslatedKey TranslateKey(const platform::Message& message) {
    TranslatedKey key;
    const int32_t number = KeyFromVirtualKey(message.number);
    if (number == kKeyNone) return key;
    const bool onKeypad = IsOnKeypad(message.number, message.extended);
    key.code = uint32_t(number) | (onKeypad ? uint32_t(kKeypad) : 0u) | Application::GetModifierKeys();
    // Keypad keys are looked up 128 higher, so scan code 28 becomes 156 and stays apart from the
    // same code on the main block.
    key.physicalKey = uint32_t(KeyFromScanCode(message.scanCode + (onKeypad ? 128 : 0)));
    return key;
}

}  // namespace ZA::UIA
