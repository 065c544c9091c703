#pragma once

#include "model/Forward.h"
#include "tools/TPoint.h"
#include "tools/TRect.h"

// What stands in an instrument or a macro begins at its margins, and its frame is as large as that. Windows ask for
// this whenever something in them has changed. Where no window shows a panel, the history does so with each step: then
// nothing is left to be moved when somebody looks there.

inline int32_t RoundUpTo4(int32_t value) { return (value + 3) & ~3; }

TRect GetContentBounds(const TSModul& holder, int32_t panel);  // of what is shown in it; empty without that
TPoint MoveToMargins(const TSModul& holder, int32_t panel);    // answers how far the holder must go to make up for it
void FitFrame(const TSModul& macro, int32_t panel);
void LayOutHiddenPanels(const TSModul& tree);

// Around a change of the margins. What stands in a stack goes along with them: the stack itself never moves it.
class MarginsChange {
public:
    explicit MarginsChange(const CtrlViewData& frame);
    ~MarginsChange();
    MarginsChange(const MarginsChange&) = delete;
    MarginsChange& operator=(const MarginsChange&) = delete;

private:
    const CtrlViewData& mFrame;
    TPoint mBefore;
};
