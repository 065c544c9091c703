#pragma once

#include "app/splitter/MoverSubForm.h"
#include "model/Forward.h"

// The column at the left of the panel window: the panel sets above, the instruments below.
class PanelsetForm : public ZA::PVX::Form, public ResizerHelper {
public:
    enum ControlId : int32_t { kSets = 1, kInstruments = 4, kSplitter = 20 };

    static void Register();

    explicit PanelsetForm(TEnsemble* ensemble) : mpEnsemble(ensemble) {}
    void Refresh();  // the lists follow on the next tick

    void Initialize() override;
    void ArrangeControls(Size oldSize) override;
    void MoveTo(int32_t id, int32_t position) override;
    int32_t GetPosition(int32_t id) const override;

private:
    static constexpr int32_t kLowestList = 40;

    void PlaceSplitter(int32_t top);

    TEnsemble* const mpEnsemble;
    float mSplitterShare = 0;  // of the height, where it was put last
};
