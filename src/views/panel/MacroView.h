/*
 * Declares the view of a macro, plain or stacked, as a container of control views that can itself
 * carry a skin. The two kinds share the class, and IsStack tells them apart by the module's type.
 * Style, lock and place are asked from the record and the module at each call, so the view keeps
 * little state of its own.
 */
#pragma once

#include "model/graph/TSModul.h"
#include "model/records/MacroData.h"
#include "model/records/PanelStyles.h"
#include "views/base/KalvoroViewContainerControl.h"
#include "views/controls/SkinableCtrlView.h"

// The frame of a macro with the controls inside. A stacked macro shows one of its macros at a time.
class MacroView : public KalvoroViewContainerControl<SkinableCtrlView> {
public:
    using enum FrameStyle::Id;

    explicit MacroView(MacroViewData& record);

    // Of the view.
    bool HandleEvent(int event, void* data) override;
    bool IsTransparent() const override;
    bool GetOpaqueRegion(ZA::GP::Region& region) override;
    CtrlViewData* GetViewData() const override { return &mRecord; }
    void SetPlace(const TRect& rect) override;
    // MacroView::Layout also takes this answer as the sign to lay out an inner macro itself, as
    // large as its stack.
    bool IsMovable() const override { return !FillsStack(*mpModule); }
    void Draw(ViewPainter& painter, const TRect& dirty) override;
    bool HitTest(int32_t part, TPoint point, bool isLocal) const override;
    bool IntersectsRect(const TRect& rect) const override;
    bool OnLeftDouble(MouseButtonEventData& mouse) override;
    void Layout() override;
    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;

    // Of the container.
    bool CanSelectByRect() const override { return true; }
    bool IsLocked() const override { return IsProtected(); }
    void Relayout() override;
    bool RecordsMoves() const override { return true; }

    // Public because PanelView calls it for stacks at each depth when it settles.
    void SelectShownMacro();
    void RemoveShownMacroView();

protected:
    void LayoutLabelArea() override;
    bool GetUpdateRegion(ZA::GP::Region& region, uint32_t flags) override;

private:
    bool IsStack() const { return mpModule->mType == ModuleType::kStackedMacro; }
    bool HasOpaqueSkin() const;
    MacroView* FindShownMacroView() const;
    void DrawLineFrame(ViewPainter& painter, int32_t width, int32_t height);
    void Draw3DFrame(ViewPainter& painter, int32_t width, int32_t height);

    // Only a reference is kept, so the record has to outlive the view.
    MacroViewData& mRecord;
    // True while SelectShownMacro exchanges the views, so that it does not run inside itself.
    bool mSelecting = false;
};
