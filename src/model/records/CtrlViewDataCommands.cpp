#include "model/records/CtrlViewDataCommands.h"

#include "model/graph/TSModul.h"
#include "model/records/InstrData.h"

CtrlViewDataVisibleCmd::CtrlViewDataVisibleCmd(TSModul* module, int32_t mask, bool visible)
    : BaseCommand("Set Control Visibility"), mpModule(module), mMask(mask), mVisible(visible) {
    for (int32_t panel = 1; panel <= 2; ++panel) mWasVisible[panel - 1] = module->IsShownOnPanel(panel);
}

void CtrlViewDataVisibleCmd::Do() { mpModule->SetPanelVisible(mMask, mVisible); }

void CtrlViewDataVisibleCmd::Undo() {
    for (int32_t panel = 1; panel <= 2; ++panel)
        if (mMask & panel) mpModule->SetPanelVisible(panel, mWasVisible[panel - 1]);
}

CtrlDataCopyCmd::CtrlDataCopyCmd(TSModul* module, int32_t sourcePanel, int32_t targetPanel)
    : BaseCommand("Copy Panel"), mpModule(module), mSourcePanel(sourcePanel), mTargetPanel(targetPanel) {}

CtrlDataCopyCmd::~CtrlDataCopyCmd() = default;

void CtrlDataCopyCmd::Prepare() {
    mpBefore.reset(CreateCtrlData(mpModule));
    CopyViewData(*mpBefore->GetViewData(mTargetPanel), *mpModule->mpCtrlData->GetViewData(mTargetPanel), true);
}

static void Replace(TSModul* module, int32_t panel, CtrlViewData& source) {
    CtrlViewData* target = module->mpCtrlData->GetViewData(panel);
    const bool wasVisible = target->IsVisible();
    CopyViewData(*target, source, true);
    if (wasVisible && !target->IsVisible()) target->DestroyView();
    if (!wasVisible && target->IsVisible()) target->ShowInParentPanel();
    target->Update(CtrlViewData::kEverything);
}

void CtrlDataCopyCmd::Do() { Replace(mpModule, mTargetPanel, *mpModule->mpCtrlData->GetViewData(mSourcePanel)); }
void CtrlDataCopyCmd::Undo() { Replace(mpModule, mTargetPanel, *mpBefore->GetViewData(mTargetPanel)); }
void CtrlDataCopyCmd::Discard() { mpBefore.reset(); }

// ---- Panel sets

static InstrViewData& GetInstrRecord(TSModul* module) {
    return *static_cast<InstrViewData*>(module->mpCtrlData->GetViewData(1));
}

InstrViewDataVisInPanelsetCmd::InstrViewDataVisInPanelsetCmd(TSModul* module, bool available)
    : BaseCommand("Set Available In Panelset"), mpModule(module), mAvailable(available) {}

void InstrViewDataVisInPanelsetCmd::Do() {
    mWasAvailable = GetInstrRecord(mpModule).mAvailableInPanelset;
    GetInstrRecord(mpModule).SetAvailableInPanelset(mAvailable);
}

void InstrViewDataVisInPanelsetCmd::Undo() { GetInstrRecord(mpModule).SetAvailableInPanelset(mWasAvailable); }
