// Panel sets: the layout of the whole panel, kept and shown again.
#include <algorithm>

#include "model/graph/SendTerminalCommands.h"
#include "model/graph/TSModul.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/SrcVarConnection.h"
#include "views/panel/InstrView.h"
#include "views/panel/PanelView.h"

constexpr int32_t kPanelA = 1;

static std::vector<TSModul*> GetInstruments(TSModul* root) {
    std::vector<TSModul*> instruments;
    CollectInstrumentsTree(root, instruments);
    // The callers use mpCtrlData without a test, so instruments that have none must not get into
    // the list.
    std::erase_if(instruments, [](const TSModul* module) { return !module->mpCtrlData; });
    return instruments;
}

void PanelView::CapturePanelset(Panelset& set) const {
    set.entries.clear();
    set.automaticLayout = IsAutomatic();
    for (const KalvoroViewControl* view : GetViews()) {
        const auto* instrument = static_cast<const InstrView*>(view);
        const auto* data = static_cast<const InstrData*>(view->GetModule()->mpCtrlData);
        // The two numbers of an entry mean column and row with automatic layout, and the top left
        // corner without. The set's automaticLayout flag tells which, and ApplyEntry reads them by
        // the same rule.
        const TPoint place = IsAutomatic() ? TPoint{data->mColumn, data->mRow} : view->GetRect().GetTopLeft();
        set.SetEntry(view->GetModule(), {place.x, place.y, instrument->GetRecord().mPanel});
    }
}

void PanelView::ApplyEntry(TSModul* instrument, const PanelsetEntry* entry) {
    auto* data = static_cast<InstrData*>(instrument->mpCtrlData);
    // An instrument that the set doesn't know stays hidden, as ApplyPanelset has hidden them all
    // before.
    if (!entry) return;
    // Column and row are written before SetPanelVisible, so they are already there when the
    // instrument appears.
    if (IsAutomatic()) {
        data->mColumn = entry->x;
        data->mRow = entry->y;
    }
    constexpr int32_t kPanelB = 2;
    // The minimised bit is masked off for the comparison and put back afterwards. A panel number
    // other than B, such as 0, falls back to A and still keeps its minimised state.
    const int32_t panel = (entry->panelWord & ~InstrViewData::kMinimized) == kPanelB ? kPanelB : kPanelA;
    data->mRecords[0].SetShownPanel(panel | (entry->panelWord & InstrViewData::kMinimized));
    instrument->SetPanelVisible(kPanelA, true);
    if (!IsAutomatic()) data->mRecords[0].SetPosition({entry->x, entry->y}, true);
}

void PanelView::ApplyPanelset(const Panelset& set) {
    // The layout mode has to change first, because ApplyEntry asks IsAutomatic how to read the
    // entries.
    if (set.automaticLayout != IsAutomatic()) AutomaticLayoutCommand(mpModule->mpEnsemble, !IsAutomatic()).Do();
    mNoSnap = true;  // they come back where they stood
    ++mNesting;      // places count once all instruments have theirs
    const std::vector<TSModul*> instruments = GetInstruments(mpModule);
    // All go first: one that stayed in a row would pass its minimised state on to those that join it.
    for (TSModul* instrument : instruments) instrument->SetPanelVisible(kPanelA, false);
    for (TSModul* instrument : instruments) ApplyEntry(instrument, set.FindEntry(instrument));
    --mNesting;
    mNoSnap = IsAutomatic();
    // This waits until mNesting is back down, and the scroll position is fitted last, to the final
    // layout.
    RenumberLayout();
    FitIntoSight();
}

// Where the user has scrolled to may lie beside what is shown now.
void PanelView::FitIntoSight() {
    const TPoint scroll = GetScrollPosition();
    // Content is measured at scroll 0, so the old position doesn't enter into the bounds.
    SetScrollPosition(0, 0);
    FitContent();
    const TRect &shown = GetViewBounds(), &view = GetViewRect();
    // Which limit is the larger depends on whether the content fits the window, and std::clamp
    // needs them in order. With margins of 4, a width of 600 and content from 0 to 1000, the
    // limits are 4 and -404, so a scroll of -700 becomes -404. With content up to 300 they are 4
    // and 296.
    const auto fit = [](int32_t position, int32_t from, int32_t to) {
        return std::clamp(position, std::min(from, to), std::max(from, to));
    };
    SetScrollPosition(fit(scroll.x, mMargins.left - shown.left, view.GetWidth() - shown.right - mMargins.right),
                      fit(scroll.y, mMargins.top - shown.top, view.GetHeight() - shown.bottom - mMargins.bottom));
}

void PanelView::ShowOnlyInstrument(TSModul& shown) {
    for (TSModul* instrument : GetInstruments(mpModule)) instrument->SetPanelVisible(kPanelA, instrument == &shown);
    auto* data = static_cast<InstrData*>(shown.mpCtrlData);
    data->SetMinimized(false);
    // Without rows the instrument could stand anywhere, so it is moved near the corner.
    if (!IsAutomatic()) data->mRecords[0].SetPosition({4, 4}, true);
    FitIntoSight();
}
