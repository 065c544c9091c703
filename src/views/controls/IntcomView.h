#pragma once

#include <vector>

#include "model/records/DisplayViewData.h"
#include "views/controls/CtrlView.h"

class KalvoroPanelMenu;

// The button of an IC Send. Its menu lists the controls of all instruments; a choice connects one, or disconnects it.
class IntcomView : public CtrlView {
public:
    explicit IntcomView(IntcomViewData& record);

    CtrlViewData* GetViewData() const override { return &mRecord; }
    void Draw(ViewPainter& painter, const TRect& dirty) override { DrawLabel(painter, dirty); }
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

protected:
    void CloseEditors() override;

private:
    static constexpr int32_t kMenuId = 1;

    std::vector<TSModul*> ListInstruments() const;
    bool Feeds(const TSrcVar* receiver) const;
    void BuildSendMenu();
    void ToggleConnection(intptr_t itemId);

    IntcomViewData& mRecord;
    KalvoroPanelMenu* mMenu = nullptr;  // lives in the form inside
};
