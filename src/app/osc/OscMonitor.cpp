/*
 * Turns received OSC messages into lines of text and keeps the newest for display.
 * OnMonitorMessage writes into a free slot of the ring and Update drains the ring into mText; the
 * ring is all that the two sides share, so mode and text are left to the side that calls Update.
 */
#include "app/osc/OscMonitor.h"

#include <charconv>

// Works on its own copy of the message, since reading the arguments moves it along.
bool OscMonitor::AppendArguments(Line& line, OscMessage message) {
    constexpr int kDigits = 6;
    for (int32_t i = 0; i < message.ArgumentCount(); ++i, line.Append(" ")) {
        const char tag = message.NextTag();
        if (message.NextIsNumber()) {
            char digits[16];
            const auto written = tag == 'i' ? std::to_chars(digits, std::end(digits), message.ReadInteger())
                                            : std::to_chars(digits, std::end(digits), message.ReadNumber(),
                                                            std::chars_format::general, kDigits);
            line.Append({digits, written.ptr});
        } else if (message.NextIsString()) {
            line.Append(message.ReadString());
        } else if (tag == 'i' || tag == 'f' || tag == 's') {
            return false;
        } else {
            line.Append("?");  // its size is unknown, so nothing behind it can be read either
        }
    }
    return true;
}

bool OscMonitor::OnMonitorMessage(void* monitor, const OscMessage& message) {
    OscRing<Line>& lines = static_cast<OscMonitor*>(monitor)->mLines;
    Line* line = lines.FreeSlot();
    if (!line) return false;
    line->Set(message.mAddress);
    line->Append(" ");
    // The slot of a malformed message is not committed: the reader doesn't get it, and the next
    // message writes over it.
    if (AppendArguments(*line, message)) lines.Commit();
    return false;
}

const std::string& OscMonitor::Update() {
    constexpr ptrdiff_t kMaxLines = 5;
    mLines.Drain([this](const Line& line) {
        // The lines are still taken out when the monitor is off, or the ring would fill up.
        if (mMode == kOff) return;
        if (mMode == kNewLine) mText.clear();
        mText.append(line.View()).push_back('\n');
        for (auto n = std::count(mText.begin(), mText.end(), '\n'); n > kMaxLines; --n)
            mText.erase(0, mText.find('\n') + 1);
    });
    return mText;
}
