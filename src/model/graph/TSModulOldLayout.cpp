// The layout that panels of old documents get: controls used to stand beside their texts, and frames had a size of
// their own.

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/records/CtrlViewData.h"
#include "model/records/DocumentViews.h"
#include "model/records/ICtrlData.h"
#include "model/records/InstrData.h"
#include "model/records/PanelStyles.h"

namespace {

enum Panel : int32_t { kPanelA = 1, kPanelB = 2 };

// The flags of a control's record, and the widths of its texts.
struct Control {
    bool Has(int32_t flag) const { return flags & flag; }
    bool IsSmall() const { return size != 0 && size != 2; }

    int32_t flags;
    int32_t size;  // 0, 2 or 4
    bool noLabel, noValue;
    DocumentViews::TextWidths width;
};

int32_t InsetOfKnob(const Control& c) {
    if (c.size == 2 && c.noLabel) return c.noValue ? 4 : 0;
    return !c.noLabel && c.width.label > (c.IsSmall() ? 32 : 48) ? -4 : 0;
}

// The longer the label, the smaller the shift, unit by unit: at size 0 a label of 30 gives 48 - 30
// = 18, and one of 60 gives -12.
int32_t InsetOfHorizontalFader(const Control& c) {
    switch (c.size) {
        case 0: return c.noLabel ? 4 : 48 - c.width.label;
        case 2: return !c.noLabel ? 44 - c.width.label : c.Has(CtrlViewData::kPictureHidden) ? 0 : 4;
        default: return c.noLabel ? 0 : 24 - c.width.label;
    }
}

// Beside upright bars: the label is centred over the bar, or over the bar and its value.
int32_t InsetOfBar(const Control& c, int32_t room, int32_t more, int32_t withoutTexts, int32_t slack) {
    if (c.noLabel) return c.noValue ? withoutTexts : 0;
    if (!c.noValue) return c.width.control + slack >= c.width.label ? 0 : -4;
    // A label that fills the room moves the control by a flat -4. Below that, integer division
    // keeps the shift on multiples of 4: with room 48 and a widest text of 20 it is 28 / 8 * 4 =
    // 12.
    if (c.width.label >= room + more) return -4;
    return -(std::max(c.width.label, c.width.value) - room) / 8 * 4;
}

int32_t InsetOfFader(const Control& c) {
    if ((c.flags & CtrlViewData::kStyle) != FaderStyle::kFader) return InsetOfKnob(c);
    if (c.Has(CtrlViewData::kHorizontal)) return InsetOfHorizontalFader(c);
    return InsetOfBar(c, c.IsSmall() ? 32 : 48, 0, c.IsSmall() ? 8 : 12, c.size == 0 ? 0 : 4);
}

int32_t InsetOfMeter(const Control& c) {
    if (c.Has(CtrlViewData::kHorizontal)) return c.noLabel ? 0 : 40 - c.width.label;
    return InsetOfBar(c, 28, 1, 12, 0);
}

int32_t InsetOfButton(const Control& c) {
    if (c.IsSmall()) return 0;
    if (c.noLabel) return c.noValue ? 8 : 4;
    if (!c.noValue) return c.size == 2 || c.width.label <= 47 ? 4 : 0;
    // Each full 8 units of label beyond 26 take 4 off the inset: 42 gives 8 - 16 / 8 * 4 = 0, and
    // 50 gives -4.
    if (c.size == 2) return c.width.label < 27 ? 0 : 8 - (c.width.label - 26) / 8 * 4;
    return c.width.label < 33 ? 8 : 8 - (c.width.label - 32) / 8 * 4;
}

int32_t InsetOfSwitch(const Control& c) {
    if (c.Has(CtrlViewData::kFrameShown)) {
        const int32_t room = c.size ? 12 : 16;
        return c.noLabel || c.width.label <= room ? 0 : -((c.width.label - room) / 8 * 4);
    }
    // Without a frame the widest text decides, and the shift can go either way: at size 0 a text
    // of 56 gives -8, one of 24 gives 8.
    const int32_t widest = c.noLabel ? c.width.value : std::max(c.width.value, c.width.label);
    return -((widest - (c.size ? 36 : 40)) / 8 * 4);
}

int32_t InsetOfLamp(const Control& c) { return c.noLabel || c.width.label < 11 ? 8 : 8 - (c.width.label - 10) / 8 * 4; }

}  // namespace

// Adds to position, so the caller passes the stored corner and gets it back shifted. mpCtrlData
// must not be null; LayoutPanel checks that first. Kinds that the switch does not list keep their
// position.
void TSModul::ControlInset(TPoint& position, int32_t panel) const {
    const CtrlViewData& record = *mpCtrlData->GetViewData(panel);
    const Control control{
        record.mFlags, record.mFlags & CtrlViewData::kLabelValueSize, (record.mFlags & CtrlViewData::kLabelHidden) != 0,
        (record.mFlags & CtrlViewData::kValueHidden) != 0, GetDocumentViews().GetTextWidths(record.mpView)};
    switch (mpDescriptor->mPanelViewKind) {
        case kFaderView: position.x += InsetOfFader(control); break;
        case kButtonView: position.x += InsetOfButton(control); break;
        case kSwitchView: position.x += InsetOfSwitch(control); break;
        case kLampView: position.x += InsetOfLamp(control); break;
        case kMeterView: position.x += InsetOfMeter(control); break;
        case kPictureView: position += {4, 4}; break;
        default: break;
    }
}

// How far a frame's contents stand inside it.
static TPoint FrameInset(const TSModul& module, const CtrlViewData& frame, int32_t panel) {
    constexpr int32_t kHeaderHeight = 23;
    if (module.mType == ModuleType::kInstrument) return {panel == kPanelB ? 8 : 0, kHeaderHeight};
    if (frame.GetStyle() == FrameStyle::kLineFrame) return {8, 16};
    return frame.GetStyle() == FrameStyle::k3DFrame ? TPoint{8, 12} : TPoint{};
}

// Works from the leaves up: children get their corners relative to origin first, then the frame is
// put around those that are shown, and their positions are made relative to that frame. A module
// that is neither shown nor a structure holder is left untouched.
static void LayoutPanel(TSModul& module, int32_t panel, TPoint origin) {
    constexpr int32_t kRootHeader = 30;
    if (!module.mpCtrlData) return;
    CtrlViewData& record = *module.mpCtrlData->GetViewData(panel);
    // wasShown has to be read before a macro is made visible below, because it decides later
    // whether the macro's label shows.
    const bool isInstrument = module.mType == ModuleType::kInstrument, wasShown = module.IsShownOnPanel(panel);
    if (!wasShown && !module.IsStructureHolder()) return;
    TPoint corner = record.mRect.GetTopLeft();
    if (module.IsMacro())
        module.SetPanelVisible(panel, true);
    else if (!isInstrument)
        module.ControlInset(corner, panel);
    corner = corner - origin;

    std::vector<CtrlViewData*> shown;
    for (int32_t i = 0; i < module.mNumChildren; ++i) {
        TSModul& child = *module.mppChild[i];
        const bool isChildInstrument = child.mType == ModuleType::kInstrument;
        if (panel == kPanelA && isChildInstrument) continue;
        // The origin is subtracted from each corner, so an origin that lies higher moves the
        // contents down: with origin y 0, a control at 10 lands at 10 + 30 = 40.
        LayoutPanel(child, panel,
                    panel == kPanelB && module.IsEnsembleRoot() ? origin - TPoint{0, kRootHeader} : origin);
        if (!isChildInstrument && child.IsShownOnPanel(panel)) shown.push_back(child.mpCtrlData->GetViewData(panel));
    }
    if (!shown.empty()) {
        corner = shown[0]->mRect.GetTopLeft();
        for (const CtrlViewData* child : shown)
            corner = {std::min(corner.x, child->mRect.left), std::min(corner.y, child->mRect.top)};
        // Children at (40, 50) and (60, 30) in a line frame give (40, 30) - (8, 16) = (32, 14);
        // the loop below then puts them at (8, 36) and (28, 16).
        corner = corner - FrameInset(module, record, panel);
    }
    if (module.IsMacro()) {
        // A macro that shows nothing is hidden again, so its parent, which asks after this call
        // returns, leaves it out of its own frame.
        if (shown.empty()) {
            module.SetPanelVisible(panel, false);
            return;
        }
        constexpr int32_t kNoLabel = CtrlViewData::kLabelHidden;
        record.SetFlags(wasShown ? record.mFlags & ~kNoLabel : record.mFlags | kNoLabel);
    }
    for (CtrlViewData* child : shown) child->SetPosition(child->mRect.GetTopLeft() - corner, true);
    // An instrument keeps its rectangle on panel B, since LayoutPanels takes the origin for both
    // panels from there. Otherwise the record gets an empty rectangle at the new corner.
    if (!isInstrument || panel == kPanelA) record.SetRect({corner.x, corner.y, corner.x, corner.y}, true);
}

void TSModul::LayoutPanels(bool onlyInstruments, bool nested) {
    const bool isInstrument = mType == ModuleType::kInstrument;
    if (mpCtrlData && (isInstrument || (IsMacro() && !nested))) {
        const TPoint origin = isInstrument ? mpCtrlData->GetViewData(kPanelB)->mRect.GetTopLeft() : TPoint{};
        // With onlyInstruments the ensemble root gets only panel B and another module only panel
        // A; without it both panels are done.
        if (!onlyInstruments || !IsEnsembleRoot()) LayoutPanel(*this, kPanelA, origin);
        if (!onlyInstruments || IsEnsembleRoot()) LayoutPanel(*this, kPanelB, origin);
        if (isInstrument && !nested) NormalizeStructurePositions();
    }
    // A macro called directly is finished here, since LayoutPanel went through its tree. A nested
    // one only passes the call on to the holders inside it.
    if (nested || !IsMacro())
        for (int32_t i = 0; i < mNumChildren; ++i)
            if (mppChild[i]->IsStructureHolder()) mppChild[i]->LayoutPanels(onlyInstruments, true);
    if (isInstrument && !IsEnsembleRoot()) MirrorOneSidedPanels();
    RefreshPanelViews(CtrlViewData::kLayout);
    if (IsEnsembleRoot()) GridOrderInstrumentPanels();
}
