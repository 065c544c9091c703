#pragma once

#include <array>

#include "model/Forward.h"
#include "pvx/base/ControlListener.h"
#include "pvx/forms/Form.h"
#include "tools/TNotified.h"
#include "views/panel/HeaderConnections.h"

class InstrView;

namespace ZA::PVX {
class ButtonMenuControl;
class LabelControl;
class SwitchControl;
class ValueEditControl;
}  // namespace ZA::PVX

// The strip above an instrument: which panel is shown, the name, whether it is protected, MIDI activity and
// connections, snapshots and voices. A narrow one leaves out what is needed least. The ensemble's own strip has no
// panels or voices.
class InstrHeaderForm : public ZA::PVX::Form, public ZA::PVX::ControlListener, public TNotified {
public:
    enum ControlId : int32_t {
        kName = 1,
        kSnapshots = 2,
        kPanelA = 3,
        kPanelB = 4,
        kMinimize = 5,
        kProtectLine = 6,
        kMidiDivider = 8,
        kSnapshotDivider = 9,
        kExternalIn = 10,
        kInternalIn = 11,
        kEnd = 12,
        kPanelLine = 13,
        kProtectEndLine = 14,
        kVoices = 16,
        kUnisonLabel = 18,
        kUnison = 19,
        kExternalOutLabel = 20,
        kVoicesLabel = 21,
        kInternalInLabel = 22,
        kExternalInLabel = 23,
        kProtect = 24,
        kInMenu = 25,
        kOutMenu = 26,
        kInternalOutLabel = 27,
        kProtectEdge = 28,
        kExternalOut = 29,
        kInternalOut = 30,
    };

    explicit InstrHeaderForm(InstrView* view);
    ~InstrHeaderForm() override;

    void Refresh();                                      // from the instrument
    void RequestRefresh() { mRefreshRequested = true; }  // on the next tick

    bool HandleEvent(int event, void* data) override;
    void Initialize() override;
    void Uninitialize() override;
    void ArrangeControls(Size oldSize) override;
    void DrawBackgroundRect(ZA::UIA::Picture& picture, const TRect& formRect, const TRect& clipRect) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

private:
    using Control = ZA::PVX::Control;

    // Of the form as it was drawn; the controls move by it.
    struct Lamp {
        int32_t id;
        int32_t countdown = 0;
    };

    TInstr& GetInstr() const;
    template <class T>
    T* Get(int32_t id) const {
        return static_cast<T*>(GetControl(id));
    }
    const TRect& Drawn(int32_t id) const { return mDrawn[id]; }  // as the form's resource places it

    void Show(std::initializer_list<int32_t> ids, bool visible);
    void MoveTo(int32_t id, int32_t x);
    void ArrangePanelSwitches(int32_t width);
    int32_t ArrangeName(int32_t& width);
    void ArrangeProtect(int32_t x, bool hasSnapshots, int32_t width);
    int32_t ArrangeMidi(int32_t x, int32_t width);
    int32_t ArrangeConnections(int32_t x, int32_t limit);
    int32_t ArrangeSnapshots(int32_t x, int32_t width);
    void ArrangeVoices(int32_t x, int32_t width);

    void RefreshLamps();
    void RefreshSnapshots();
    void RefreshVoices();
    bool AreVoicesEditable() const;
    void FillSnapshotMenu();
    void RecallSnapshot(int32_t row);
    void SelectInstrument();
    void ShowPanel(int32_t panel);
    void SetVoices(int32_t count);
    void SetUnison(int32_t count);

    InstrView* mView;
    TSModul* const mpModule;  // also while the view is being destroyed
    bool mIsEnsemble;
    HeaderConnections mConnections;
    bool mBound = false;
    bool mRefreshRequested = false;
    std::array<TRect, 32> mDrawn{};
    Lamp mLamps[4] = {{kExternalIn}, {kInternalIn}, {kExternalOut}, {kInternalOut}};
};
