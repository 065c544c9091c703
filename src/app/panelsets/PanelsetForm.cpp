/*
 * Places two lists above and below a splitter and hands them the ensemble. A drag arrives in
 * MoveTo, which places the splitter and keeps its share of the height; a resize arrives in
 * ArrangeControls, which places it again from that share. Both go through PlaceSplitter, which
 * keeps the limits.
 */
#include "app/panelsets/PanelsetForm.h"

#include <algorithm>
#include <cmath>

#include "app/panelsets/InstrumentsList.h"
#include "app/panelsets/PanelSetsList.h"
#include "pvx/base/Init_PVX.h"

using namespace ZA::PVX;

void PanelsetForm::Register() {
    RegisterControlType("PanelSetsList", MakeControl<PanelSetsList>);
    RegisterControlType("InstrumentsList", MakeControl<InstrumentsList>);
}

void PanelsetForm::Initialize() {
    // Read before the base call, so that the setup below runs once even if Initialize is called
    // again.
    const bool wasInitialised = mInitialised;
    Form::Initialize();
    if (wasInitialised) return;
    constexpr int32_t kLowestForm = 10;
    SetMinimumSize(true, {mWidth, kLowestForm});
    for (const int32_t id : {kSets, kInstruments}) GetControlAs<FormRowList>(id)->SetEnsemble(mpEnsemble);
    MoverSubForm::SetClient(*this, kSplitter, *this);
    // Moving the splitter to where it already is sets the first share and lays out both lists.
    MoveTo(kSplitter, GetPosition(kSplitter));
}

void PanelsetForm::Refresh() {
    for (const int32_t id : {kSets, kInstruments}) GetControlAs<FormRowList>(id)->MarkForRebuild();
}

int32_t PanelsetForm::GetPosition(int32_t /*id*/) const { return GetControl(kSplitter)->GetRect().top; }

void PanelsetForm::MoveTo(int32_t id, int32_t position) {
    PlaceSplitter(position);
    // The share comes from the position after limiting, not from the one asked for.
    mSplitterShare = static_cast<float>(GetPosition(id)) / static_cast<float>(mHeight);
}

void PanelsetForm::ArrangeControls(Size /*oldSize*/) {
    // The share itself isn't changed here, so a window made small and then large again gets its
    // old division back.
    if (mInitialised) PlaceSplitter(static_cast<int32_t>(std::lround(mSplitterShare * static_cast<float>(mHeight))));
}

void PanelsetForm::PlaceSplitter(int32_t top) {
    Control& splitter = *GetControl(kSplitter);
    const int32_t height = splitter.GetRect().GetHeight();
    // With a height of 300 and a splitter of 6, top stays within 40 and 254. At a height of 60 the
    // upper list wins: top is 40 and the lower list has just 14 left. At 30 the last limit gives
    // 24, which keeps the splitter inside.
    top = std::min(std::max(std::min(top, mHeight - height - kLowestList), kLowestList), mHeight - height);
    splitter.SetRect({0, top, mWidth, top + height});
    const auto place = [this](int32_t id, int32_t from, int32_t to) {
        Control& list = *GetControl(id);
        // A list with less than kLowestList is hidden and disabled, and keeps its former
        // rectangle.
        const bool hasRoom = to - from >= kLowestList;
        list.SetVisible(hasRoom);
        list.SetEnabled(hasRoom);
        if (hasRoom) list.SetRect({0, from, mWidth, to});
    };
    place(kSets, 0, top);
    place(kInstruments, top + height, mHeight);
    InvalidateAll();
}
