/*
 * Translates menu events into the phases of DoCommand, asking whether a command is enabled before
 * executing it or updating its menu item.
 */
#include "views/KalvoroCmdHandler.h"

#include <optional>

#include "uia/Events.h"
#include "uia/HMenu.h"
#include "uia/display/Desktop.h"
#include "views/Command.h"

using namespace ZA::UIA;

bool KalvoroCmdHandler::HandleEvent(int event, void* data) {
    int32_t enabled = 1, checked = 0;
    if (event == kCommand) {
        const int32_t command = static_cast<CommandEventData*>(data)->command;
        // Lives until the function returns, and so spans the execution of kSave. Other commands
        // cancel open modes instead, before the handler is asked.
        std::optional<platform::Desktop::KeptEdit> kept;  // what is still being typed comes first
        if (command == Command::kSave)
            kept.emplace();
        else
            platform::Desktop::Get().CancelModes();
        if (!DoCommand(command, kIsEnabled, enabled) || !enabled) return false;
        int32_t unused = 0;
        return DoCommand(command, kExecute, unused);
    }
    if (event != kUpdateMenuItem) return false;
    const auto& item = *static_cast<MenuItemEventData*>(data);
    if (!DoCommand(item.command, kIsEnabled, enabled)) return false;
    SetMenuItemEnabled(item, enabled);
    // A handler without an answer leaves the check mark untouched.
    if (DoCommand(item.command, kIsChecked, checked)) SetMenuItemChecked(item, checked);
    return true;
}
