/*
 * Builds the settings and control bindings that several property pages share. The wrappers take a
 * finished setting or binding, replace one part of it and hand it back, so they can be nested. The
 * bindings keep no module but ask the page for its target each time they run. The status settings
 * turn a switch into a command for the module, except that Always Active runs its own group in the
 * ensemble's history.
 */
#include "views/properties/subpages/SharedSettings.h"

#include <cmath>

#include "model/graph/MuteCommands.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "views/properties/PropertiesForm.h"

namespace {

// Wraps another command, owns it and takes over its name and update flags, so the inner command
// must not be null.
class RestoringCmd : public BaseCommand {
public:
    RestoringCmd(BaseCommand* inner, std::function<Restorer()> remember)
        : BaseCommand(inner->GetName(), inner->mUpdateFlags), mpInner(inner), mRemember(std::move(remember)) {}
    void Do() override {
        // This has to come before the inner Do, which may overwrite what is to be remembered.
        // Running Do again remembers afresh.
        mRestore = mRemember();
        mpInner->Do();
    }
    void Undo() override {
        // The inner command goes first because its undo may call the same setter and disturb the
        // other value again. The restorer then has the last word.
        mpInner->Undo();
        mRestore();
    }

private:
    std::unique_ptr<BaseCommand> mpInner;
    std::function<Restorer()> mRemember;
    Restorer mRestore;
};

}  // namespace

Setting Rounded(Setting setting) {
    // The old maker is copied into the lambda before the member is replaced, otherwise it would be
    // lost. std::round takes halves away from zero: 2.5 becomes 3 and -2.5 becomes -3.
    setting.make = [make = setting.make](TSModul& module, int32_t panels, double x) {
        return make(module, panels, std::round(x));
    };
    return setting;
}

Setting Restoring(Setting setting, std::function<Restorer(TSModul&)> remember) {
    setting.make = [remember, make = setting.make](TSModul& module, int32_t panels, double x) {
        return new RestoringCmd(make(module, panels, x), [remember, &module] { return remember(module); });
    };
    return setting;
}

ControlEventHandler MayRefuse(ControlEventHandler binding) {
    binding.alwaysEdits = false;
    return binding;
}

ControlEventHandler BindChoices(int32_t id, std::function<void(TSModul&, ZA::PVX::ButtonMenuControl&)> fill,
                                std::function<void(TSModul&, const MenuChoice&)> choose) {
    using namespace ZA::PVX;
    const auto update = [=](PropertiesForm& page) {
        ButtonMenuControl& button = page.Get<ButtonMenuControl>(id);
        // An open menu is left alone, so the indexes the user is choosing from don't shift under
        // the pointer.
        if (!button.GetMenu().IsOpen()) fill(*page.GetTarget(), button);
    };
    const auto hear = [=](PropertiesForm& page, int32_t, int32_t event, void* data) {
        if (event == kMenuOpens) update(page);
        if (event != kChanged) return;
        const int32_t index = static_cast<const SwitchEventData*>(data)->value;
        // An index without an item chooses nothing, but the page is still refreshed.
        if (const MenuItem* item = page.Get<ButtonMenuControl>(id).GetMenu().GetItem(index))
            choose(*page.GetTarget(), {index, item->id, item->text});
        page.RefreshAll();
    };
    return {{id}, update, hear};
}

ControlEventHandler ShowText(int32_t label, std::function<std::string(TSModul&)> text) {
    return {{label},
            [=](PropertiesForm& page) { page.Get<ZA::PVX::LabelControl>(label).SetText(text(*page.GetTarget())); }};
}

CommandManager& HistoryOf(const TSModul& module) { return *module.mpEnsemble->mCommandManager; }

// ---- Status

Setting MuteSetting() {
    // The return type is spelled out so that the masked bits become true or false instead of the
    // flag's number.
    return SwitchSetting<SetMuteCmd>([](TSModul& module) -> bool { return module.mStateBits & TSModul::kMuted; });
}

Setting MonoSetting() { return SwitchSetting<SetMonoCmd>(&TSModul::IsForcedMono); }

// The search for what has to run starts at the ensemble's sinks, so the module becomes one.
Setting AlwaysActiveSetting() {
    return CommandSetting(&TSModul::mAlwaysActive, [](TSModul* module, bool on) {
        const std::string name = on ? "Always Active on" : "Always Active off";
        const auto set = [](TSModul& target, bool active) { target.mAlwaysActive = active; };
        RunGroup(HistoryOf(*module), name, [&] {
            OrderedModArray& sinks = module->mpEnsemble->mSinkModules;
            // Find answers a negative index for a module that isn't in the list, so switching on
            // twice doesn't enter it twice. Switching off leaves the list as it is and changes
            // just the flag.
            if (on && sinks.Find(module) < 0) {
                module->CreateArraySlot();
                module->AddToOrderedArray(sinks, module, true);
            }
            HistoryOf(*module).Execute(
                new Cmd<bool>(name, module, &TSModul::mAlwaysActive, set, on, BaseCommand::kUpdateModules));
        });
        // The group has already been executed above, so there is no command left to hand back.
        return nullptr;
    });
}
