/*
 * Commands that change a module's records on panel A, B or both and can take it back. ForPanels
 * turns a mask into records and gives A and B separate slots, so that each gets its own former
 * value back. Copying looks works with a snapshot instead: Prepare saves the target, and Do and
 * Undo are the same CopyInto from different sources. The commands keep plain pointers to their
 * module, which has to exist with its records whenever they run.
 */
#include "model/records/CtrlViewDataCommands.h"

#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/DocumentViews.h"
#include "model/records/InstrData.h"
#include "model/records/PanelLayout.h"

// The module must have records, as mpCtrlData is used without a test.
CtrlViewData& GetPanelRecord(const TSModul& module, int32_t panel) { return *module.mpCtrlData->GetViewData(panel); }

// operation(record, 0 for A or 1 for B)
template <class Operation>
static void ForPanels(const TSModul* module, int32_t mask, const Operation& operation) {
    for (int32_t panel = 1; panel <= 2; ++panel)
        if (mask & panel) operation(GetPanelRecord(*module, panel), panel - 1);
}

CtrlViewDataCmd::CtrlViewDataCmd(std::string name, TSModul* module, int32_t mask, int64_t value,
                                 std::function<int64_t(CtrlViewData&)> get,
                                 std::function<void(CtrlViewData&, int64_t)> set)
    : BaseCommand(std::move(name)),
      mpModule(module),
      mMask(mask),
      mNew(value),
      mGet(std::move(get)),
      mSet(std::move(set)) {}

void CtrlViewDataCmd::Do() {
    // The former values of both panels are saved before the first setter runs, so a setter that
    // reached into the other panel could not spoil what Undo needs.
    ForPanels(mpModule, mMask, [this](CtrlViewData& record, int32_t i) { mOld[i] = mGet(record); });
    ForPanels(mpModule, mMask, [this](CtrlViewData& record, int32_t) { mSet(record, mNew); });
}

void CtrlViewDataCmd::Undo() {
    // Undo goes through the same setter, so the getter has to return a value in the form that the
    // setter takes.
    ForPanels(mpModule, mMask, [this](CtrlViewData& record, int32_t i) { mSet(record, mOld[i]); });
}

// ---- Sizes

CtrlViewDataResizeCmd::CtrlViewDataResizeCmd(std::string name, TSModul* module, int32_t mask,
                                             std::function<void(CtrlViewData&)> resize)
    : BaseCommand(std::move(name)), mpModule(module), mMask(mask), mResize(std::move(resize)) {}

void CtrlViewDataResizeCmd::Do() {
    ForPanels(mpModule, mMask, [this](CtrlViewData& record, int32_t i) {
        // Saved just before this record is resized, with width in x and height in y. Doing the
        // command again saves afresh.
        mOldSizes[i] = {record.mCtrlWidth, record.mCtrlHeight};
        mResize(record);
    });
}

void CtrlViewDataResizeCmd::Undo() {
    ForPanels(mpModule, mMask,
              [this](CtrlViewData& record, int32_t i) { record.SetCtrlSize(mOldSizes[i].x, mOldSizes[i].y); });
}

CtrlViewDataCtrlSizeCmd::CtrlViewDataCtrlSizeCmd(TSModul* module, int32_t mask, int32_t size, bool isWidth)
    : CtrlViewDataResizeCmd("Set Size", module, mask, [=](CtrlViewData& record) {
          // The other dimension is read from the record at hand, so the panels keep their own:
          // width 80 turns 100 x 52 on A and 74 x 16 on B into 80 x 52 and 80 x 16.
          record.SetCtrlSize(isWidth ? size : record.mCtrlWidth, isWidth ? record.mCtrlHeight : size);
      }) {}

CtrlViewDataDefaultSizeCmd::CtrlViewDataDefaultSizeCmd(TSModul* module, int32_t mask, int32_t sizeStyle)
    : CtrlViewDataResizeCmd("Set Default Size", module, mask,
                            [=](CtrlViewData& record) { record.SetSizeStyle(sizeStyle); }) {}

// ---- Showing and hiding

CtrlViewDataVisibleCmd::CtrlViewDataVisibleCmd(TSModul* module, int32_t mask, bool visible, std::string name)
    : BaseCommand(std::move(name)), mpModule(module), mVisible(visible) {
    const bool isInstrument = module->mType == ModuleType::kInstrument;  // it has one view
    ForPanels(module, isInstrument ? mask & 1 : mask, [&](const CtrlViewData& record, int32_t i) {
        // Panels that already have the wanted state are left out of mMask, so Undo can simply set
        // the opposite. To show on mask 3 with A visible and B hidden gives mMask 2, and Undo
        // hides B alone. This is settled when the command is made, so visibility should not change
        // between then and Do.
        if (record.IsVisible() == visible) return;
        mMask |= i + 1;
    });
}

void CtrlViewDataVisibleCmd::Do() {
    ForPanels(mpModule, mMask, [this](CtrlViewData& record, int32_t) { record.SetVisible(mVisible); });
}

void CtrlViewDataVisibleCmd::Undo() {
    ForPanels(mpModule, mMask, [this](CtrlViewData& record, int32_t) { record.SetVisible(!mVisible); });
}

// ---- From one panel to the other

CtrlDataCopyCmd::CtrlDataCopyCmd(TSModul* module, int32_t sourcePanel, int32_t targetPanel, bool nested)
    : BaseCommand("Appearance '" + module->mName.Text() + (sourcePanel == 1 ? "' Panel A->B" : "' Panel B->A")),
      mpModule(module),
      mSourcePanel(sourcePanel),
      mTargetPanel(targetPanel),
      mNested(nested) {}

// Defined here because destroying mpBefore needs the full ICtrlData type, which the calls in this
// file need as well.
CtrlDataCopyCmd::~CtrlDataCopyCmd() = default;

void CtrlDataCopyCmd::Prepare() {
    // A whole set is made, but just the target panel's record is filled, its place included. It
    // must exist before Undo runs.
    mpBefore.reset(CreateCtrlData(mpModule));
    CopyViewData(*mpBefore->GetViewData(mTargetPanel), *mpModule->mpCtrlData->GetViewData(mTargetPanel), true);
}

void CtrlDataCopyCmd::CopyInto(CtrlViewData& source) {
    CtrlViewData& target = GetPanelRecord(*mpModule, mTargetPanel);
    // Read before the copy, which overwrites the flags and kHidden with them.
    const bool wasVisible = target.IsVisible();
    {
        // The inner block ends the margins change before views are updated, shown or destroyed
        // below.
        const MarginsChange margins(target);
        CopyViewData(target, source, mNested);
    }
    // In the copy of a whole panel the group hides and shows the views around these steps.
    if (mNested) return;
    // The view calls are made directly, since SetVisible would see that the flag already has its
    // new value and return without touching the view.
    if (wasVisible == target.IsVisible())
        target.Update(CtrlViewData::kEverything);
    else if (wasVisible)
        target.DestroyView();
    else
        target.ShowInParentPanel();
}

void CtrlDataCopyCmd::Do() { CopyInto(GetPanelRecord(*mpModule, mSourcePanel)); }
void CtrlDataCopyCmd::Undo() { CopyInto(*mpBefore->GetViewData(mTargetPanel)); }
// Frees the snapshot; after this, Undo has nothing to copy from until Prepare runs again.
void CtrlDataCopyCmd::Discard() { mpBefore.reset(); }

namespace {

// Views that came and went one by one would push each other around.
class CtrlDataPanelHideShowCmd : public BaseCommand {
public:
    CtrlDataPanelHideShowCmd(TSModul& holder, int32_t panel, bool show)
        : BaseCommand(""), mHolder(holder), mPanel(panel), mShow(show) {}
    void Do() override { SetPanelViewsShown(mShow); }
    // The opposite of Do, so a group undone from last to first again hides the views before the
    // copies are reversed and shows them afterwards.
    void Undo() override { SetPanelViewsShown(!mShow); }

private:
    void SetPanelViewsShown(bool show) {
        for (int32_t panel = 1; panel <= 2; ++panel) {
            const CtrlViewData& record = *mHolder.mpCtrlData->GetViewData(panel);
            // The record is found by the panel it shows, not by its index, since an instrument's
            // first record can stand for either panel. Without a view there is nothing to do.
            if (record.mPanel == mPanel && record.mpView) GetDocumentViews().ShowChildViews(record.mpView, show);
        }
    }

    TSModul& mHolder;
    int32_t mPanel;
    bool mShow;
};

}  // namespace

void CopyPanelLayout(TSModul& holder, int32_t sourcePanel, int32_t targetPanel) {
    // These cases return before a group is opened, so they leave nothing in the history.
    if (holder.IsEnsembleRoot() || !holder.IsStructureHolder() || sourcePanel == targetPanel) return;
    CommandManager& history = *holder.mpEnsemble->mCommandManager;
    RunGroup(history, "Copy '" + holder.mName.Text() + "' Panel " + (sourcePanel == 1 ? "'A->B" : "B->A"), [&] {
        // The order matters: the nested copies don't update views themselves and rely on the
        // hiding before and the showing after.
        history.Execute(new CtrlDataPanelHideShowCmd(holder, targetPanel, false));
        CopyChildPanelLayouts(&holder, sourcePanel, targetPanel, true);
        history.Execute(new CtrlDataPanelHideShowCmd(holder, targetPanel, true));
    });
}

// ---- Panel sets

static InstrViewData& GetInstrRecord(TSModul* module) {
    // The cast is unchecked, so the module has to be an instrument; its panel set option is kept
    // in the first record.
    return *static_cast<InstrViewData*>(module->mpCtrlData->GetViewData(1));
}

InstrViewDataVisInPanelsetCmd::InstrViewDataVisInPanelsetCmd(TSModul* module, bool available)
    : BaseCommand("Set Available In Panelset"), mpModule(module), mAvailable(available) {}

void InstrViewDataVisInPanelsetCmd::Do() {
    // Taken in Do rather than in the constructor, so it is the state right before the change.
    mWasAvailable = GetInstrRecord(mpModule).mAvailableInPanelset;
    GetInstrRecord(mpModule).SetAvailableInPanelset(mAvailable);
}

void InstrViewDataVisInPanelsetCmd::Undo() { GetInstrRecord(mpModule).SetAvailableInPanelset(mWasAvailable); }
