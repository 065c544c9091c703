#pragma once

#include "core/types/ArrayValue.h"
#include "views/base/DialogForm.h"

// Gives a core table another size or type. New elements get a value; with "Initialize All" the old ones too.
class KXTableResizeForm : public DialogForm {
public:
    enum ControlId : int32_t { kType = 1, kSize = 2, kValue = 3, kInitializeAll = 19, kOk = 34, kCancel = 35 };

    KXTableResizeForm(ZA::SD::ArrayValue& table, bool& initializeAll);  // both change on OK
    bool WasConfirmed() const { return mConfirmed; }
    bool OnControlEvent(int32_t id, int32_t event, void* data) override;

private:
    void RetypeValue();
    void Apply();

    ZA::SD::ArrayValue& mTable;
    bool& mInitializeAll;
    bool mConfirmed = false;
};
