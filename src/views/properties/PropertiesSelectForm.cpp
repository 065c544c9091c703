#include "views/properties/PropertiesSelectForm.h"

#include "pvx/controls/LabelControl.h"
#include "pvx/controls/SwitchControl.h"

void PropertiesSelectForm::ShowCaption(const std::string& text) {
    GetControlAs<ZA::PVX::LabelControl>(kCaption)->SetText(text);
}

void PropertiesSelectForm::ShowTab(int32_t tab) {
    for (const int32_t id : kTabs) GetControlAs<ZA::PVX::SwitchControl>(id)->SetValue(id == tab);
}
