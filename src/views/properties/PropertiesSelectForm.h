#pragma once

#include "pvx/forms/Form.h"

// The head of the properties window: the kind of what is shown, and a switch for every tab.
class PropertiesSelectForm : public ZA::PVX::Form {
public:
    enum ControlId : int32_t { kFunction = 1, kInfo = 2, kAppearance = 3, kCaption = 7, kConnections = 9 };
    static constexpr ControlId kTabs[] = {kFunction, kInfo, kAppearance, kConnections};

    void ShowCaption(const std::string& text);
    void ShowTab(int32_t tab);
};
