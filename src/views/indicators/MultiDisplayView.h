#pragma once

#include "model/records/MultiDisplayData.h"
#include "views/controls/Base2DView.h"

class MultidisplayControl;

// The background of a Multi Display or Poly Display: a colour, or a picture inside whose borders the objects lie.
class MultiDisplayView : public Base2DView {
public:
    explicit MultiDisplayView(MultiDisplayViewData& record);

    void Draw(ViewPainter& painter, const TRect& dirty) override;
    void OnUserPictureChanged(uint32_t id) override;

protected:
    bool IsFieldOpaque() const override { return !mSkin || !mSkin->alpha; }
    void LayoutControlArea() override;
    void CloseEditors() override;
    void OnTick() override;

private:
    MultiDisplayData& GetDisplay() const;

    MultiDisplayViewData& mRecord;
    MultidisplayControl* mObjects = nullptr;  // lives in the form inside
    bool mIsRunning = false;
};
