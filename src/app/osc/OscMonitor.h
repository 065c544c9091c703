#pragma once

#include <string>

#include "osc/OscMessage.h"
#include "osc/OscRing.h"
#include "osc/OscText.h"

// The last received messages as a text. The audio thread writes their lines, the GUI thread puts them together.
class OscMonitor {
public:
    enum Mode : int32_t { kNewLine, kAppendLine, kOff };

    static bool OnMonitorMessage(void* monitor, const OscMessage& message);  // a listener of the port manager

    void SetMode(Mode mode) { mMode = mode; }
    void Clear() { mText.clear(); }
    const std::string& Update();  // takes in the lines that have come

private:
    using Line = OscText<512>;
    static bool AppendArguments(Line& line, OscMessage message);  // false when one is malformed

    OscRing<Line> mLines{512};
    Mode mMode = kAppendLine;
    std::string mText;
};
