#pragma once

#include <initializer_list>
#include <string>

#include "app/ToolWindow.h"
#include "app/controller/TKalvoro.h"
#include "views/Command.h"

struct CommandRange {
    CommandRange(int32_t only) : first(only), last(only) {}
    CommandRange(int32_t from, int32_t to) : first(from), last(to) {}

    int32_t first, last;
};

// What a command of the main menu or a tool bar does. The functions get the command's place in its range.
struct CommandEntry {
    CommandRange commands;
    void (*run)(TKalvoro&, int32_t index);
    bool (*isEnabled)(TKalvoro&, int32_t index) = nullptr;  // none: always
    bool (*isChecked)(TKalvoro&, int32_t index) = nullptr;  // none: never
    std::string (*label)(TKalvoro&) = nullptr;              // none: the menu's own text stays
};

// Each source file of the controller lists its own commands in one static object of this class.
class CommandTable {
public:
    CommandTable(std::initializer_list<CommandEntry> entries);

    static const CommandEntry* Find(int32_t command);  // in all tables; null when none has it
};

// For the columns of a table.
template <auto member>
void Calls(TKalvoro& app, int32_t) {
    (app.*member)();
}
template <ToolWindow::Kind kind>
bool HasToolWindow(TKalvoro& app, int32_t) {
    return app.GetToolWindow(kind);
}
inline std::string ShowOrHide(TKalvoro& app, ToolWindow::Kind kind, const char* name) {
    return std::string(app.IsToolWindowInSight(kind) ? "Hide " : "Show ") + name;
}
