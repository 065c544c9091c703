#include "views/properties/Setting.h"

#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"

Setting Inverted(Setting setting) {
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
            if (BaseCommand* command = make(module, panels, x)) history.Execute(command);
        });
        return nullptr;
    };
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
        return new CtrlViewDataCtrlSizeCmd(module, panels, size, side == &CtrlViewData::mCtrlWidth);
    });
    setting.setsOnly = true;
    return setting;
}

Setting WidthSetting() { return SizeSetting(&CtrlViewData::mCtrlWidth); }
Setting HeightSetting() { return SizeSetting(&CtrlViewData::mCtrlHeight); }
