/*
 * Builds the settings that pages bind to their controls. Some pair a getter with a command; others
 * wrap a finished setting and replace its `make`, so a value passes through the wrappers from the
 * outside in until a command comes out. Two commands are defined here: one that brings back the
 * steps and defaults a range change may disturb, and one that switches event loops in a whole
 * tree.
 */
#include "views/properties/Setting.h"

#include <memory>
#include <tuple>

#include "model/graph/MuteCommands.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"

Setting OnOffSetting(std::string label, std::function<bool(TSModul&)> get, std::function<void(TSModul&, bool)> set,
                     uint32_t moreUpdates) {
    Setting setting = CommandSetting(get, [=](TSModul* module, bool on) {
        return new Cmd<bool>(label + (on ? " on" : " off"), module, get, set, on, moreUpdates);
    });
    // CommandSetting leaves this false, but the command here is a plain Cmd, as in ModuleSetting.
    setting.setsOnly = true;
    return setting;
}

namespace {

// Wraps and owns the command that changes a range, and takes over its name and update flags. It
// adds an Undo that also restores the step and default of both parameters.
class KeepStepsCmd : public BaseCommand {
public:
    KeepStepsCmd(TSModul& module, BaseCommand* change)
        : BaseCommand(change->GetName(), change->mUpdateFlags), mModule(module), mpChange(change) {}

    void Do() override {
        // Saved before the change, which may alter them on either axis. An axis without a
        // parameter is skipped here and in Undo.
        for (int32_t axis : {0, 1})
            if (const TSrcVar* parameter = GetParameter(axis))
                mBefore[axis] = {parameter->step, parameter->defaultValue};
        mpChange->Do();
    }
    void Undo() override {
        // This must come first: it may itself alter steps and defaults, which the saved values
        // then overwrite.
        mpChange->Undo();
        for (int32_t axis : {0, 1})
            if (TSrcVar* parameter = GetParameter(axis))
                std::tie(parameter->step, parameter->defaultValue) = mBefore[axis];
        // The values were written straight into the parameters, so outputs and panels have to be
        // told.
        mModule.SendOutputValues(kGuiContext);
        mModule.RefreshPanelViews(kRefreshAllAndLayout);
    }

private:
    TSrcVar* GetParameter(int32_t axis) const { return axis == 0 ? mModule.mpParamX : mModule.mpParamY; }

    TSModul& mModule;
    std::unique_ptr<BaseCommand> mpChange;
    std::pair<double, float> mBefore[2];
};

// On means that loops are allowed, while the module stores that they are not; hence the negation
// in both overrides.
class SetEnableEventLoopsCmd : public TreeSwitchCmd {
public:
    SetEnableEventLoopsCmd(TSModul* module, bool enable) : TreeSwitchCmd("", module, enable) {
        mName = "Enable Event Loops";
    }

protected:
    bool IsOn(const TSModul& module) const override { return !module.mNoEventLoops; }
    void SwitchTree(TSModul& module, bool on) override { module.SetBreakEventLoopsTree(!on); }
};

}  // namespace

Setting RangeSetting(Setting setting) {
    // The capture copies the old `make` before the assignment replaces it. Otherwise the lambda
    // would call itself.
    setting.make = [make = setting.make](TSModul& module, int32_t panels, double x) {
        return new KeepStepsCmd(module, make(module, panels, x));
    };
    return setting;
}

Setting Inverted(Setting setting) {
    // Any value but 0 reads as 0, and 0 reads as 1; writing 0 asks the inner setting for 1. The
    // flag bothPanels isn't carried over, so OnBothPanels has to be the outer wrapper.
    return {[get = setting.get](TSModul& module, int32_t panel) { return get(module, panel) == 0; },
            [make = setting.make](TSModul& module, int32_t panels, double x) { return make(module, panels, x == 0); },
            setting.setsOnly};
}

Setting OnBothPanels(Setting setting) {
    setting.make = [make = setting.make](TSModul& module, int32_t, double x) { return make(module, kBothPanels, x); };
    setting.bothPanels = true;
    return setting;
}

Setting Grouped(std::string name, Setting setting) {
    setting.make = [name, make = setting.make](TSModul& module, int32_t panels, double x) {
        CommandManager& history = *module.mpEnsemble->mCommandManager;
        RunGroup(history, name, [&] {
            // The inner command runs inside the open group. If it is null, its work has already
            // been done there.
            if (BaseCommand* command = make(module, panels, x)) history.Execute(command);
        });
        return nullptr;
    };
    // Calling `make` already changes the module, so it can't be used for a trial.
    setting.setsOnly = false;
    return setting;
}

Setting VisibleSetting(const std::string& name) {
    return PanelCommandSetting(&CtrlViewData::IsVisible, [name](TSModul* module, int32_t panels, bool on) {
        return new CtrlViewDataVisibleCmd(module, panels, on, name);
    });
}

Setting LabelShownSetting(const std::string& name) {
    return Inverted(PanelSetting(name, &CtrlViewData::GetLabelHidden, &CtrlViewData::SetLabelHidden));
}

Setting ValueShownSetting() {
    return Inverted(PanelSetting("Set Value Visibility", &CtrlViewData::GetValueHidden, &CtrlViewData::SetValueHidden));
}

Setting PictureShownSetting() {
    return Inverted(
        PanelSetting("Set Picture Visibility", &CtrlViewData::GetPictureHidden, &CtrlViewData::SetPictureHidden));
}

Setting LabelSizeSetting(const std::string& name) {
    return PanelSetting(name, &CtrlViewData::GetLabelValueSize, &CtrlViewData::SetLabelValueSize);
}

static Setting SizeSetting(int32_t CtrlViewData::*side) {
    Setting setting = PanelCommandSetting(side, [side](TSModul* module, int32_t panels, int32_t size) {
        // The last argument tells the command which side is meant: true for the width, false for
        // the height.
        return new CtrlViewDataCtrlSizeCmd(module, panels, size, side == &CtrlViewData::mCtrlWidth);
    });
    setting.setsOnly = true;
    return setting;
}

Setting WidthSetting() { return SizeSetting(&CtrlViewData::mCtrlWidth); }
Setting HeightSetting() { return SizeSetting(&CtrlViewData::mCtrlHeight); }

Setting OneToggleSetting() {
    constexpr int32_t kOneToggle = 0x10;
    return PanelSetting(
        "One Toggle Button", [](CtrlViewData& record) { return (record.mFlags & kOneToggle) != 0; },
        [](CtrlViewData& record, bool on) {
            // Only this bit changes: a frame style of 0x08 becomes 0x18 when switched on, and 0x08
            // again when off.
            record.SetFrameStyle((record.GetFrameStyle() & ~kOneToggle) | (on ? kOneToggle : 0));
        });
}

Setting QualitySetting() {
    return ModuleSetting(
        "Set Quality", [](TSModul& module) { return module.mOptionBits & TSModul::kModeMask; },
        &TSModul::SetInterpolation);
}

Setting StoreAudioSetting() {
    return OnOffSetting(
        "Store Sample(s) With Ensemble", [](TSModul& module) { return module.mOptionBits & TSModul::kStoreSamples; },
        [](TSModul& module, bool on) {
            module.mOptionBits = (module.mOptionBits & ~TSModul::kStoreSamples) | (on ? TSModul::kStoreSamples : 0);
        });
}

Setting EventsThruSetting() {
    // Needs a module with mpParamX, which both lambdas use directly. The option is the opposite of
    // the switch.
    return OnOffSetting(
        "Event Thru", [](TSModul& module) { return !module.mpParamX->snapValueOption; },
        [](TSModul& module, bool on) { module.mpParamX->snapValueOption = !on; }, BaseCommand::kUpdateModules);
}

Setting EventLoopsSetting() {
    return CommandSetting([](TSModul& module) { return !module.mNoEventLoops; },
                          [](TSModul* module, bool on) { return new SetEnableEventLoopsCmd(module, on); });
}
