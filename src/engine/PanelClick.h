#pragma once

#include "model/Forward.h"

// Around what the mouse presses or lets go on a panel. A tap may last less than a block, and triggers would hear
// nothing of it: so this waits until a sample has been played since the last one.
class PanelClick {
public:
    explicit PanelClick(TEnsemble& ensemble);
    ~PanelClick();
    PanelClick(const PanelClick&) = delete;
    PanelClick& operator=(const PanelClick&) = delete;

private:
    TEnsemble& mEnsemble;
};
