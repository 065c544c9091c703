#pragma once

#include <cstdint>

// What takes menu commands: the application, windows and views.
class KalvoroCmdHandler {
public:
    enum Phase : int32_t { kExecute, kIsEnabled, kIsChecked };

    virtual ~KalvoroCmdHandler() = default;

    // True when the command belongs to this handler, in every phase. The result is 1 or 0 for the two questions and
    // 0 otherwise.
    virtual bool DoCommand(int32_t command, int32_t phase, int32_t& result) = 0;

    // Brings the events of menus to DoCommand; what is grey isn't executed.
    virtual bool HandleEvent(int event, void* data);
};
