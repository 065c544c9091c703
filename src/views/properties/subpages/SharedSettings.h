#pragma once

#include "views/properties/ControlEventHandler.h"

// A switch with a command class that takes the module and the new state.
template <class Command, class Getter>
Setting SwitchSetting(Getter get) {
    return CommandSetting(get, [](TSModul* module, bool on) { return new Command(module, on); });
}

Setting Rounded(Setting setting);  // a whole number from a field that takes fractions

// For a setter that changes more than its getter tells. `remember` is called before it, and answers what undoes that.
using Restorer = std::function<void()>;
Setting Restoring(Setting setting, std::function<Restorer(TSModul&)> remember);

// For a control that may turn a value down, or whose value isn't part of the document.
ControlEventHandler MayRefuse(ControlEventHandler binding);

// A menu whose items and caption are made anew with every refresh, and when it opens.
namespace ZA::PVX {
class ButtonMenuControl;
}
struct MenuChoice {
    int32_t index;
    intptr_t id;
    std::string text;
};
ControlEventHandler BindChoices(int32_t id, std::function<void(TSModul&, ZA::PVX::ButtonMenuControl&)> fill,
                                std::function<void(TSModul&, const MenuChoice&)> choose);
ControlEventHandler ShowText(int32_t label, std::function<std::string(TSModul&)> text);

CommandManager& HistoryOf(const TSModul& module);

Setting MuteSetting();
Setting MonoSetting();
Setting AlwaysActiveSetting();
