#pragma once

#include "model/records/DocumentViews.h"
#include "pvx/base/ControlListener.h"
#include "views/base/KalvoroViewControl.h"

namespace ZA::PVX {
class TextEditControl;
class ValueEditControl;
}  // namespace ZA::PVX

// The cells of an instrument's panel colours that its controls use.
enum PanelColour : int32_t {
    kPanelColour = 0,
    kLightShade = 1,
    kRailShade = 2,
    kDarkShade = 3,
    kSlotShade = 5,
    kTickShade = 6,
    kGreyFrame = 7,
    kDeepGrey = 8,
    kIndicator = 9,
    kIndicatorShade = 11,
    kPanelLine = 12,
    kSelectedTitle = 14,
    kSelectedTitleLight = 15,
    kSelectedTitleDark = 16,
    kTitle = 20,
    kTitleLight = 21,
    kTitleDark = 22,
    kDeepShade = 23,
    kGraphLine = 25,
    kGraphFill = 26,
    kGraphBackground = 27,
    kGraphGrid = 28,
    kTableLeast = 29,
    kTableMost = 30,
    kTableEmpty = 31,
};

// A module's control on a panel: a label, the control itself, and its value, laid out around each other. While the
// panel is protected the control is played; else it is selected, moved and renamed.
class CtrlView : public KalvoroViewControl, public ZA::PVX::ControlListener {
public:
    enum Area : int32_t { kLabelPart = 1, kControlPart = 0x14, kValuePart = 0x12 };

    explicit CtrlView(TSModul* module);

    virtual CtrlViewData* GetViewData() const = 0;

    // Flags of CtrlViewData; what changes the layout lays out.
    void Update(uint32_t flags) { Invalidate(flags); }
    using KalvoroViewControl::Update;
    void Invalidate(uint32_t flags = 0) override;
    bool GetDirtyRegion(ZA::GP::Region& region, uint32_t flags) override;
    void DetachFromForm() override;
    int32_t GetAutomationIndex(bool second) override;
    bool HandleEvent(int event, void* data) override;

    virtual void Layout();
    bool IsLaidOutLate() const { return mLaidOutLate; }  // once its children are there

    void OnGeometryChanged() override;
    bool IsProtected() const override;
    void OnSelected() override;
    bool HitTest(int32_t part, TPoint point, bool isLocal) const override;
    bool IntersectsRect(const TRect& rect) const override;  // lies inside
    DocumentViews::TextWidths GetTextWidths() const {
        return {mLabelArea.GetWidth(), mValueArea.GetWidth(), mUnionArea.GetWidth()};
    }
    void AddMenuCapabilities(KalvoroViewContainer::MenuCapabilities& counters) const override;

    bool OpenContextMenu(TPoint point) override;
    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;
    // For the Edit menu: what a view holds that can be cut, copied and pasted, such as a part of a table.
    virtual bool CanCopyData() const { return false; }
    virtual bool CanPasteData() const { return false; }
    virtual void CutData() {}
    virtual void CopyData() {}
    virtual void PasteData() {}
    bool OnLeftDouble(MouseButtonEventData& mouse) override;
    bool OnKeyDown(const ZA::UIA::KeyEventData& key) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
    bool OnDragOver(DragEventData& drag) override;
    bool OnDrop(DragEventData& drag) override;

    void BeginLabelEdit();
    void BeginValueEntry(bool isY);

protected:
    virtual void LayoutLabelArea();
    virtual void LayoutControlArea();
    virtual void LayoutValueArea();
    virtual void LayoutUnionArea();
    virtual void CloseEditors();
    virtual void FitSize();
    virtual void OnValueChanged() {}
    virtual void OnTick() {}  // for views that look at their module, since nobody tells them
    virtual void AppendOwnMenuItems(ZA::UIA::HMenu& /*menu*/) {}
    virtual void SetupValueEditor(ZA::PVX::ValueEditControl& editor, bool isY);
    virtual bool GetUpdateRegion(ZA::GP::Region& region, uint32_t flags);
    virtual void ShowProperties();

    void DrawLabel(ViewPainter& painter, const TRect& dirty);
    void DrawValueBox(ViewPainter& painter, const TRect& dirty, float value);
    // The edges of a rectangle around the one given: top and left, then bottom and right.
    void DrawFrame3D(ViewPainter& painter, const TRect& rect, int32_t distance, uint32_t topLeft, uint32_t bottomRight);
    void DrawFrame(ViewPainter& painter, const TRect& rect);        // black, just outside
    void DrawSunkenFrame(ViewPainter& painter, const TRect& rect);  // that one, and a bevel around it
    std::string FormatValue(float value) const;
    void InvalidateArea(const TRect& area);  // a part of the view alone

    void StepValueByKey(int32_t key);
    void StepValueByKeyAlt(uint32_t keyWithModifiers);  // of controls with two values

    uint32_t GetColour(PanelColour colour) const;
    int32_t GetFlags() const { return GetViewData()->mFlags; }
    int32_t GetSizeStyle() const { return GetFlags() & CtrlViewData::kLabelValueSize; }
    ZA::PVX::Font* GetLabelFont() const;
    ZA::PVX::Font* GetValueFont() const;
    ZA::GP::Region ToForm(const TRect& area) const;

    enum SizeStyle : int32_t { kLarge = 0, kMedium = 2, kSmall = 4, kCustom = 6 };

    static constexpr int32_t kLargestSide = 2048, kSunkenFrame = 2;

    // How a kind of control wants to be laid out.
    bool mHasValue = true;
    bool mCentresAreas = true;
    bool mEditsValue = false;  // by a double click, while it is played
    bool mDoubleClickPresses = false;
    bool mLaidOutLate = false;
    bool mLabelLeft = false;
    int32_t mCentreLine = 0;  // 0: the control's middle
    int32_t mSmallControlShift = 2;
    int32_t mSmallValueGap = 1;

    int32_t mLayoutDepth = 0;
    TRect mLabelArea, mControlArea, mValueArea, mUnionArea;  // empty: not shown

private:
    struct SizeOfValue {
        TRect small, medium, large;
    };
    void PlaceValueBelow();
    void PlaceValueBeside();
    void PlaceLabelAbove(int32_t textWidth, int32_t height);
    void PlaceLabelBeside(int32_t textWidth, int32_t height);
    void OffsetAreas(TPoint by);
    void HideEditor(ZA::PVX::Control* editor);
    bool RunCommand(int32_t command);

    ZA::PVX::TextEditControl* mLabelEditor = nullptr;  // made on first use; they live in the form inside
    ZA::PVX::ValueEditControl* mValueEditor = nullptr;
    bool mValueEditorIsY = false;
};
