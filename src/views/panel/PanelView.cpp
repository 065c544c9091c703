/*
 * Shows the instruments of an ensemble, as rows in the automatic layout and otherwise where each
 * stands. mRows is the working order; mRow and mColumn in each instrument's data keep it while the
 * views are gone. PlaceInLayout and RemoveFromLayout change the rows, RenumberLayout drops empty
 * ones and writes the numbers back, and ArrangeRows then turns rows into rectangles. mNesting is
 * raised while many views change at once and mLayoutBusy while rectangles are set, so that
 * ArrangeRows and ConstrainChildRect return at once if they are called in the meantime.
 */
#include "views/panel/PanelView.h"

#include <algorithm>

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "tools/Scopes.h"
#include "views/panel/InstrView.h"
#include "views/panel/MacroView.h"
#include "views/panel/PanelViews.h"

constexpr int32_t kGap = 4;

namespace {

// The view's module must have control data, and of this type.
InstrData& GetData(const InstrView* view) { return *static_cast<InstrData*>(view->GetModule()->mpCtrlData); }

}  // namespace

PanelView::PanelView() {
    constexpr uint32_t kGround = 0xFF302E2B;
    mMargins = {kGap, kGap, kGap, kGap};
    SetBackgroundColour(kGround);
    SetTrackColour(kGround);
}

// Has to happen while this is still a PanelView: in a base class's destructor virtual calls no
// longer reach its overrides, and mRows is gone.
PanelView::~PanelView() { Clear(); }

// ---- What is shown

static void ShowInstruments(TSModul* module) {
    if (module->mType == ModuleType::kInstrument && module->mpCtrlData)
        module->mpCtrlData->GetViewData(1)->ShowInParentPanel();
    for (int32_t i = 0; i < module->mNumChildren; ++i) ShowInstruments(module->mppChild[i]);
}

void PanelView::SetModule(TSModul* module) {
    if (!module || module == mpModule || !module->IsEnsembleRoot()) return;
    {
        // Holds back renumbering until all are placed. Otherwise an instrument of column 2 that
        // comes first would turn into 0, and the one of column 1 would land behind it. The scope
        // has to end before RenumberLayout and ArrangeRows below, which do nothing while it lasts.
        const CountScope changing(mNesting);
        WindowViewImpl::SetModule(module);
        mNoSnap = true;  // they stand where they stood
        ShowInstruments(module);
        mNoSnap = IsAutomatic();  // rows are as high as what stands in them
    }
    if (IsAutomatic()) {
        RenumberLayout();
        ArrangeRows();
    }
    FitContent();
}

void PanelView::Clear() {
    WindowViewImpl::Clear();
    mRows.clear();
    mRootView = nullptr;
}

void PanelView::FitContent() {
    if (!IsAutomatic()) return WindowViewImpl::FitContent();
    mFitPending = false;
    ArrangeRows();
}

void PanelView::LayOutAgain() {
    if (IsAutomatic()) RestoreRows();
    WindowViewImpl::LayOutAgain();
}

// A step may have deleted what a stack showed.
static void SettleStacks(const KalvoroViewContainer& container) {
    for (KalvoroViewControl* view : container.GetViews()) {
        // Done before the walk goes inside, so that a view just created is settled too. It changes
        // the stack's own list, not the one walked here.
        if (view->GetModule()->mType == ModuleType::kStackedMacro) static_cast<MacroView*>(view)->SelectShownMacro();
        if (const KalvoroViewContainer* inner = view->GetViewContainer()) SettleStacks(*inner);
    }
}

void PanelView::Settle() {
    SettleStacks(*this);
    for (KalvoroViewControl* view : GetViews()) static_cast<InstrView*>(view)->FollowControls();
    WindowViewImpl::Settle();
}

// A reference into the ensemble's data, so the shift outlasts this view. A module must be set.
TPoint& PanelView::GetContentShift() const { return static_cast<InstrData&>(*mpModule->mpCtrlData).mContentShift; }

void PanelView::Resize(Size size) {
    WindowViewImpl::Resize(size);
    if (IsAutomatic()) ArrangeRows();
}

bool PanelView::IsAutomatic() const { return mpModule && mpModule->mpEnsemble->IsAutomaticLayout(); }

void PanelView::AddView(KalvoroViewControl* view, bool relayout) {
    auto* instrument = dynamic_cast<InstrView*>(view);
    if (IsAutomatic() && instrument) {
        if (instrument->IsRoot())
            mRootView = instrument;
        else if (!IsLayoutHeld())
            PlaceInLayout(instrument, &mClickPoint);
    }
    WindowViewImpl::AddView(view, relayout);
    if (IsAutomatic()) ArrangeRows();
}

// The row lets go of the view before the base class does, so no entry is left that points to a
// view already removed.
void PanelView::RemoveView(KalvoroViewControl* view, bool relayout) {
    auto* instrument = static_cast<InstrView*>(view);
    if (instrument == mRootView)
        mRootView = nullptr;
    else
        RemoveFromLayout(instrument);
    WindowViewImpl::RemoveView(view, relayout);
    if (IsAutomatic()) ArrangeRows();
}

// ---- Rows of instruments

PanelView::Place PanelView::HitTestLayout(TPoint point) const {
    // A gap or the lower third of a row means a new row. With tops at 40 and 134 and a height of
    // 90, y = 90 lies in the first row (limit 40 + 60 = 100), while y = 110 passes it and gives a
    // new row at index 1.
    int32_t index = 0;
    for (const Row& row : mRows) {
        if (point.y < row.top) return {kNewRow, index};
        if (point.y < row.top + 2 * row.height / 3) {
            for (const Entry& entry : row.entries)
                if (entry.rect.left + entry.rect.GetWidth() / 2 > point.x) return {GetData(entry.view).mColumn, index};
            return {row.entries.empty() ? 0 : GetData(row.entries.back().view).mColumn + 1, index};
        }
        ++index;
    }
    return {0, index};
}

// At its own place, or where the point is when it has none.
void PanelView::PlaceInLayout(InstrView* view, const TPoint* point) {
    InstrData& data = GetData(view);
    // While an instrument is read from a file, the point wins over the numbers it brings along.
    const bool isInserted = point && mpModule->mpEnsemble->mApp->GetFileOperation() == kReadingInstrument;
    Place place = {data.mColumn, data.mRow};
    if (place.column < 0 || place.row < 0 || isInserted)
        place = HitTestLayout(point ? *point : view->GetRect().GetTopLeft());
    // The rows are filled up to this number just below, so it has to have a limit.
    place.row = std::min<int32_t>(place.row,
                                  static_cast<int32_t>(mpModule->mpEnsemble->mRoot ? kMaxChildren * kMaxChildren : 0));
    data.mColumn = place.column;
    data.mRow = place.row;

    const Entry entry = {view, {0, 0, view->GetRect().GetWidth(), view->GetRect().GetHeight()}};
    while (static_cast<int32_t>(mRows.size()) <= place.row) mRows.emplace_back();
    if (place.column == kNewRow) {
        Row row;
        row.isMinimized = view->IsMinimized();
        row.entries.push_back(entry);
        mRows.insert(mRows.begin() + place.row, row);
    } else {
        Row& row = mRows[place.row];
        // The first in a row decides whether the row is minimised; ApplyRow brings the later ones
        // into line.
        if (row.entries.empty()) row.isMinimized = view->IsMinimized();
        // With columns 0, 1, 2 a newcomer at 1 goes in front of the old 1, and renumbering then
        // gives 0 to 3.
        const auto behind = std::find_if(row.entries.begin(), row.entries.end(), [&](const Entry& other) {
            return GetData(other.view).mColumn >= place.column;
        });
        row.entries.insert(behind, entry);
    }
    RenumberLayout();
}

void PanelView::RemoveFromLayout(const InstrView* view) {
    Entry* entry = nullptr;
    Row* row = FindRow(view, entry);
    if (!row) return;
    // While a whole panel goes, instruments keep their places for the next time.
    if (mNesting == 0 && !IsLayoutHeld()) GetData(view).mColumn = GetData(view).mRow = -1;
    row->entries.erase(row->entries.begin() + (entry - row->entries.data()));
    RenumberLayout();
}

void PanelView::RenumberLayout() {
    if (mNesting > 0 || IsLayoutHeld()) return;
    // Rows 0 and 3 with nothing between them become 0 and 1.
    std::erase_if(mRows, [](const Row& row) { return row.entries.empty(); });
    for (size_t r = 0; r < mRows.size(); ++r) {
        for (size_t c = 0; c < mRows[r].entries.size(); ++c) {
            InstrData& data = GetData(mRows[r].entries[c].view);
            data.mColumn = static_cast<int32_t>(c);
            data.mRow = static_cast<int32_t>(r);
        }
    }
}

// As the instruments remember them. One that comes back is minimised or open as its row is by now.
void PanelView::RestoreRows() {
    std::vector<InstrView*> views;
    for (KalvoroViewControl* view : GetViews())
        if (auto* instrument = static_cast<InstrView*>(view); !instrument->IsRoot()) views.push_back(instrument);
    Entry* entry = nullptr;
    // Those already in a row go first, each group in its old order, so that they set the row's
    // state and not the ones that come back. This must run before the rows are cleared, as FindRow
    // reads them.
    std::stable_partition(views.begin(), views.end(), [&](auto* view) { return FindRow(view, entry) != nullptr; });
    {
        const CountScope changing(mNesting);
        mRows.clear();
        for (InstrView* view : views) PlaceInLayout(view, nullptr);
        for (Row& row : mRows) SetRowMinimized(row, row.isMinimized);
    }
    RenumberLayout();
}

// entry is set only when the view is found, and it points into the row, so it is good only until
// the rows change.
PanelView::Row* PanelView::FindRow(const InstrView* view, Entry*& entry) {
    for (Row& row : mRows)
        for (Entry& candidate : row.entries)
            if (candidate.view == view) {
                entry = &candidate;
                return &row;
            }
    return nullptr;
}

void PanelView::ArrangeRows() {
    if (mLayoutBusy > 0 || mNesting > 0 || IsLayoutHeld()) return;
    const CountScope busy(mLayoutBusy);
    int32_t y = mRootView ? InstrView::kHeaderHeight + kGap : 0;
    mLayoutWidth = InstrView::kLeastWidth;
    for (Row& row : mRows) {
        row.top = y + kGap;
        row.height = 0;
        int32_t x = 0;
        for (Entry& entry : row.entries) {
            const Size size = entry.view->GetOwnSize();
            // Widths 100 and 150 give 4 to 104 and 108 to 258, and a row width of 254 without the
            // outer gaps. The bottom stays at the top until ApplyRow knows the row's height.
            entry.rect = {x + kGap, row.top, x + kGap + size.width, row.top};
            row.height = std::max(row.height, row.isMinimized ? InstrView::kHeaderHeight : size.height);
            x += size.width + kGap;
        }
        row.width = x - kGap;
        mLayoutWidth = std::max(mLayoutWidth, row.width);
        y = row.top + row.height;
    }
    // Taken before the width grows to the window's, so the content keeps the size its instruments
    // need. Without rows, 308 is the lone header's 300 plus both gaps.
    const Size content = mRows.empty() ? Size{308, 31} : Size{mLayoutWidth + 2 * kGap, y + kGap};
    if (content != GetDesignSize()) SetSize(content);
    // A window that is wider is filled: names, snapshots and voices are readable above one knob too.
    mLayoutWidth = std::max(mLayoutWidth, GetViewRect().GetWidth() - 2 * kGap);
    for (Row& row : mRows) ApplyRow(row);
    PlaceRootView();
}

// The last instrument of a row fills it up.
void PanelView::ApplyRow(Row& row) {
    if (row.entries.empty()) return;
    // With a row 254 wide and a layout of 400, the last right edge moves from 258 to 404.
    if (row.width < mLayoutWidth) row.entries.back().rect.right = mLayoutWidth + kGap;
    for (Entry& entry : row.entries) {
        entry.rect.bottom = row.top + row.height;
        SetViewRect(entry.view, entry.rect, false);
    }
    const bool differs = std::any_of(row.entries.begin(), row.entries.end(),
                                     [&](const Entry& e) { return e.view->IsMinimized() != row.isMinimized; });
    if (differs) SetRowMinimized(row, row.isMinimized);
}

void PanelView::SetRowMinimized(Row& row, bool minimized) {
    row.isMinimized = minimized;
    // The state is set first and a copy is walked, so that a call coming back into the layout
    // finds the new state and cannot upset the loop.
    const std::vector<Entry> entries = row.entries;
    for (const Entry& entry : entries) GetData(entry.view).SetMinimized(minimized);
}

void PanelView::PlaceRootView() {
    constexpr int32_t kWidthAlone = 300;
    if (!mRootView) return;
    const int32_t width = IsAutomatic() ? std::max(mLayoutWidth, mRows.empty() ? kWidthAlone : 0) : kWidthAlone;
    SetViewRect(mRootView, {kGap, kGap, kGap + width, kGap + InstrView::kHeaderHeight}, false);
}

void PanelView::ConstrainChildRect(InstrView* view, TRect& rect) {
    if (!IsAutomatic() || mLayoutBusy > 0 || mNesting > 0 || IsLayoutHeld()) return;
    if (view == mRootView) {
        rect = {kGap, kGap, kGap + mLayoutWidth, rect.bottom};
        return;
    }
    Entry* entry = nullptr;
    Row* row = FindRow(view, entry);
    if (!row) return;
    if (view->IsMinimized() != row->isMinimized) {
        // Keeps ArrangeRows out until the whole row has taken over the view's state.
        const CountScope busy(mLayoutBusy);
        SetRowMinimized(*row, view->IsMinimized());
    }
    if (rect == entry->rect) return;
    // While a panel is edited its neighbours stay where they are.
    if (!view->IsLocked() && !view->IsMinimized()) return;
    ArrangeRows();
    if (FindRow(view, entry)) rect = entry->rect;
    WindowViewImpl::Relayout();
}

void PanelView::TakeOutOfLayout(InstrView* view) {
    RemoveFromLayout(view);
    ArrangeRows();
}

void PanelView::PutIntoLayout(InstrView* view, TPoint point) {
    // Without a column of its own the view goes where the point is. It must have been taken out
    // before, as PlaceInLayout does not look for an old entry and would add a second.
    GetData(view).mColumn = -1;
    PlaceInLayout(view, &point);
    ArrangeRows();
}

void PanelView::RebuildLayout() {
    mRows.clear();
    mRootView = nullptr;
    mNoSnap = IsAutomatic();
    for (KalvoroViewControl* view : GetViews()) {
        auto* instrument = static_cast<InstrView*>(view);
        if (instrument->IsRoot()) {
            mRootView = instrument;
        } else if (IsAutomatic()) {
            const TPoint position = instrument->GetRect().GetTopLeft();
            // Makes PlaceInLayout go by where the view stands and not by an old number.
            GetData(instrument).mColumn = -1;
            PlaceInLayout(instrument, &position);
        } else {
            GetData(instrument).mColumn = GetData(instrument).mRow = -1;
            instrument->Layout();
        }
    }
    if (IsAutomatic()) {
        ArrangeRows();
    } else {
        PlaceRootView();
        // PlaceRootView needs the pointer; afterwards it is dropped, as AddView too sets it only
        // in the automatic layout.
        mRootView = nullptr;
    }
    WindowViewImpl::Relayout();
}
