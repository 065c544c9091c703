#pragma once

#include <functional>
#include <string>
#include <vector>

#include "views/properties/Setting.h"

class PropertiesForm;

// Ties controls of a page to the module that it shows. It has no state, so a table can hold it. Both functions are
// called only while the page has a module; the page refreshes after every change.
struct ControlEventHandler {
    std::vector<int32_t> controls;                                                          // which the form must have
    std::function<void(PropertiesForm&)> update = {};                                       // tells no listener
    std::function<void(PropertiesForm&, int32_t id, int32_t event, void* data)> hear = {};  // every event of them
    bool alwaysEdits = false;  // another value is always a step of the history: tests insist on it
};
using Bindings = std::vector<ControlEventHandler>;

// Where panels A and B differ, a field shows "?", a switch its third picture and a menu nothing.
ControlEventHandler BindField(int32_t id, Setting setting);
ControlEventHandler BindSlider(int32_t id, Setting setting);
ControlEventHandler BindSwitch(int32_t id, Setting setting, double on = 1, double off = 0);

struct RadioChoice {
    int32_t id;
    double value;
};
ControlEventHandler BindRadios(std::vector<RadioChoice> choices, Setting setting);

// Items stand between commas; without any the form's own stay. Without values an item's value is its index.
ControlEventHandler BindMenu(int32_t id, Setting setting, std::string items = {}, std::vector<double> values = {});

void MarkChangedOutsideHistory(TSModul& module);

ControlEventHandler WithoutUndo(ControlEventHandler binding);  // for what the history can't take back

ControlEventHandler BindButton(int32_t id, std::function<void(PropertiesForm&)> act);
ControlEventHandler ShowIf(std::vector<int32_t> ids, std::function<bool(TSModul&)> condition);  // and enabled
ControlEventHandler EnableIf(std::vector<int32_t> ids, std::function<bool(TSModul&)> condition);
