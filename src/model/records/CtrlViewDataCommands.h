#pragma once

#include <memory>

#include "model/instruments/BaseCommand.h"
#include "model/records/CtrlViewData.h"

// Shows or hides a module's control on panel A (1), B (2) or both (3).
class CtrlViewDataVisibleCmd : public BaseCommand {
public:
    CtrlViewDataVisibleCmd(TSModul* module, int32_t mask, bool visible);
    void Do() override;
    void Undo() override;

private:
    TSModul* mpModule;
    int32_t mMask;
    bool mVisible;
    bool mWasVisible[2] = {};
};

// Gives a control on one panel the place and looks that it has on the other.
class CtrlDataCopyCmd : public BaseCommand {
public:
    CtrlDataCopyCmd(TSModul* module, int32_t sourcePanel, int32_t targetPanel);
    ~CtrlDataCopyCmd() override;
    void Prepare() override;
    void Do() override;
    void Undo() override;
    void Discard() override;

private:
    TSModul* mpModule;
    int32_t mSourcePanel, mTargetPanel;
    std::unique_ptr<ICtrlData> mpBefore;  // the target as it was
};

// Whether panel sets show an instrument.
class InstrViewDataVisInPanelsetCmd : public BaseCommand {
public:
    InstrViewDataVisInPanelsetCmd(TSModul* module, bool available);
    void Do() override;
    void Undo() override;

private:
    TSModul* mpModule;
    bool mAvailable, mWasAvailable = true;
};
