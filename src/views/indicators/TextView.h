#pragma once

#include "model/records/DisplayViewData.h"
#include "views/controls/CtrlView.h"

class KalvoroPanelTextEdit;

// The info of a Text, or the text of a Multi Text that its input chooses.
class TextView : public CtrlView {
public:
    explicit TextView(TextViewData& record);

    CtrlViewData* GetViewData() const override { return &mRecord; }
    void Invalidate(uint32_t flags = 0) override;
    void Draw(ViewPainter& painter, const TRect& dirty) override;

protected:
    void LayoutControlArea() override;
    void LayoutUnionArea() override;
    void CloseEditors() override;
    void OnValueChanged() override;
    void OnTick() override;

private:
    enum FrameStyle : int32_t { kTransparent = 0, kFlat = 8, kFramed = 0x10 };

    int32_t GetFrameWidth() const;
    int32_t ReadIndex() const;  // -1 without texts

    TextViewData& mRecord;
    int32_t mShownIndex = 0;
    KalvoroPanelTextEdit* mText = nullptr;  // lives in the form inside
};
