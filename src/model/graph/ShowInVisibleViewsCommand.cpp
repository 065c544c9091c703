#include "model/graph/ShowInVisibleViewsCommand.h"

#include "model/graph/TSModul.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"

ShowInVisibleViewsCommand::ShowInVisibleViewsCommand(TSModul* module, bool withPositions, bool show)
    : BaseCommand(""), mpModule(module), mWithPositions(withPositions), mShow(show) {}

static int32_t NumPanels(const TSModul* module) {
    if (!module->mpCtrlData) return 0;
    return module->mType == ModuleType::kInstrument ? 1 : 2;
}

void ShowInVisibleViewsCommand::Prepare() {
    if (!mWithPositions) return;
    for (int32_t i = 0; i < NumPanels(mpModule); ++i) {
        const CtrlViewData* view = mpModule->mpCtrlData->GetViewData(i + 1);
        mWasVisible[i] = view->IsVisible();
        if (mWasVisible[i] == mShow) continue;
        const TPoint position = view->mRect.GetTopLeft(), origin = GetChildPanelBounds(mpModule, i + 1).GetTopLeft();
        mMoves[i].AddModule(mpModule, ModulMoveCommand::kPanelView, i + 1, mShow ? position + origin : position);
        mMoves[i].SetNewPosition(mpModule, mShow ? position : position - origin);
        mMoves[i].AddOffset(origin.x, origin.y);
    }
    if (!mpModule->mpStructView || !mpModule->mpParent || !mpModule->mpParent->mpStructView) return;
    const TPoint position = mpModule->mpStructView->mRect.GetTopLeft();
    TRect extent;
    mpModule->mpParent->mpStructView->ChildrenExtent(extent, mpModule);
    mMoves[2].AddModule(mpModule, ModulMoveCommand::kStructureBox, 0, position);
    mMoves[2].SetNewPosition(mpModule, position - extent.GetTopLeft());
}

void ShowInVisibleViewsCommand::ApplyMoves(bool useOldPositions) {
    if (!mWithPositions) return;
    for (int32_t i = 0; i < NumPanels(mpModule); ++i)
        if (mWasVisible[i] != mShow) mMoves[i].Apply(useOldPositions);
    mMoves[2].Apply(useOldPositions);
}

// Their views stand on the ensemble's panel, not inside the module's.
static std::vector<CtrlViewData*> GetInnerInstrumentViews(TSModul* module) {
    std::vector<TSModul*> instruments;
    CollectInstrumentsTree(module, instruments);
    std::vector<CtrlViewData*> records;
    for (const TSModul* instrument : instruments)
        if (instrument != module && instrument->mpCtrlData) records.push_back(instrument->mpCtrlData->GetViewData(1));
    return records;
}

void ShowInVisibleViewsCommand::Show() {
    ApplyMoves(true);
    mpModule->ShowInParentViews();
    for (CtrlViewData* record : GetInnerInstrumentViews(mpModule))
        if (!record->mpView) record->ShowInParentPanel();
}

void ShowInVisibleViewsCommand::Hide() {
    ApplyMoves(false);
    for (CtrlViewData* record : GetInnerInstrumentViews(mpModule)) record->DestroyView();
    mpModule->HideInParentViews();
}
