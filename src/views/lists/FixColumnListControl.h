#pragma once

#include "views/lists/KalvoroListControl.h"

// A list with one column that always fills the width left by the others.
class FixColumnListControl : public KalvoroListControl {
public:
    void SetStretchColumn(int32_t column);  // -1: none
    void Layout() override;

private:
    int32_t mStretchColumn = 0;
    bool mFitting = false;
};
