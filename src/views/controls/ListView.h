#pragma once

#include "views/controls/SwitchView.h"

// Chooses one of the entries of a List module.
class ListView : public SwitchView {
public:
    explicit ListView(SwitchViewData& record) : SwitchView(record) {}

protected:
    int32_t GetEntryCount() const override;
    TStr GetEntryName(int32_t index) const override;
};

// Chooses the Send that a Receive hears: its entries are those in use that can feed it.
class ReceiveTerminalView : public ListView {
public:
    explicit ReceiveTerminalView(ReceiveTerminalViewData& record) : ListView(record) {}
};
