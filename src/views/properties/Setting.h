#pragma once

#include <functional>
#include <string>
#include <type_traits>

#include "model/instruments/SettingCommands.h"
#include "model/records/CtrlViewDataCommands.h"

// One value of a module as a page sees it: how it is read, and the command that changes it. It travels as a double,
// which holds every float, integer and colour exactly.
struct Setting {
    std::function<double(TSModul&, int32_t panel)> get;                        // on panel A (1) or B (2)
    std::function<BaseCommand*(TSModul&, int32_t panels, double value)> make;  // null: it has done the work itself
    bool setsOnly = false;  // the command executes no others, so it can be tried before it is recorded
    bool bothPanels = false;
};

// Getters and setters are members of the module, or take it first. `moreUpdates` are BaseCommand::UpdateFlags.
template <class Getter, class Setter>
Setting ModuleSetting(std::string name, Getter get, Setter set, uint32_t moreUpdates = 0) {
    using T = std::decay_t<std::invoke_result_t<Getter, TSModul&>>;
    return {[get](TSModul& module, int32_t) { return static_cast<double>(std::invoke(get, module)); },
            [=](TSModul& module, int32_t, double x) {
                return new Cmd<T>(name, &module, get, set, static_cast<T>(x), moreUpdates);
            },
            true};
}

// The same for a switch whose step is called "label on" or "label off".
Setting OnOffSetting(std::string label, std::function<bool(TSModul&)> get, std::function<void(TSModul&, bool)> set,
                     uint32_t moreUpdates = 0);

// A bound, the step size, the step count or the default of either parameter. They change each other, and Undo brings
// all back.
Setting RangeSetting(Setting setting);
template <class Getter, class Setter>
Setting RangeSetting(std::string name, Getter get, Setter set) {
    return RangeSetting(ModuleSetting(std::move(name), get, set));
}

// A setting of the module's instrument.
template <class Getter, class Setter>
Setting InstrSetting(std::string name, Getter get, Setter set, uint32_t moreUpdates = 0) {
    using T = std::decay_t<std::invoke_result_t<Getter, TInstr&>>;
    return ModuleSetting(
        std::move(name), [get](TSModul& module) -> T { return std::invoke(get, *module.mpInstr); },
        [set](TSModul& module, T x) { std::invoke(set, *module.mpInstr, x); }, moreUpdates);
}

// A setting with a command of its own: make(TSModul* module, T value). It may run a group instead and answer null.
template <class Getter, class Maker>
Setting CommandSetting(Getter get, Maker make) {
    using T = std::decay_t<std::invoke_result_t<Getter, TSModul&>>;
    return {[get](TSModul& module, int32_t) { return static_cast<double>(std::invoke(get, module)); },
            [make](TSModul& module, int32_t, double x) -> BaseCommand* { return make(&module, static_cast<T>(x)); }};
}

// Of a panel's record, which is a Record: make(TSModul* module, int32_t panels, T value).
template <class Record = CtrlViewData, class Getter, class Maker>
Setting PanelCommandSetting(Getter get, Maker make) {
    using T = std::decay_t<std::invoke_result_t<Getter, Record&>>;
    return {[get](TSModul& module, int32_t panel) {
                return static_cast<double>(std::invoke(get, static_cast<Record&>(GetPanelRecord(module, panel))));
            },
            [make](TSModul& module, int32_t panels, double x) -> BaseCommand* {
                return make(&module, panels, static_cast<T>(x));
            }};
}

// Getters and setters are members of the Record, or take it first.
template <class Record = CtrlViewData, class Getter, class Setter>
Setting PanelSetting(std::string name, Getter get, Setter set) {
    Setting setting = PanelCommandSetting<Record>(get, [=](TSModul* module, int32_t panels, auto x) {
        return CtrlViewDataCmd::Make<Record>(name, module, panels, get, set, x);
    });
    setting.setsOnly = true;
    return setting;
}

Setting Inverted(Setting setting);                   // on for off
Setting OnBothPanels(Setting setting);               // whichever the page edits
Setting Grouped(std::string name, Setting setting);  // one step with all that its setter executes

// What several pages have
Setting VisibleSetting(const std::string& name = "Set Control Visibility");
Setting LabelShownSetting(const std::string& name = "Set Label Visibility");
Setting ValueShownSetting();
Setting PictureShownSetting();
Setting LabelSizeSetting(const std::string& name = "Set Label/Value Size");  // a LabelSize
Setting WidthSetting();
Setting HeightSetting();
Setting OneToggleSetting();
Setting QualitySetting();
Setting StoreAudioSetting();
Setting EventsThruSetting();  // of snapshot values
Setting EventLoopsSetting();  // on: allowed, in the module and all that lies in it

enum LabelSize : int32_t { kBigLabel = 0, kMediumLabel = 2, kSmallLabel = 4 };
