// How a box looks: body, label, marker and icon, and the figures of the Debug menu.
#include <algorithm>
#include <utility>

#include "engine/AudioEngine.h"
#include "engine/decks/TPlayDeck.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"
#include "model/records/PanelStyles.h"
#include "pvx/fonts/Font.h"
#include "resources/FontIds.h"
#include "resources/PictureIds.h"
#include "views/pictures/SharedFonts.h"
#include "views/structure/ModView.h"

namespace {

// The lines colour is filled first and the ground over it, so it stays visible only as a thin edge
// around the label.
struct LabelColours {
    uint32_t ground, lines;
};
constexpr LabelColours kSelectedLabel = {0xFF974444, 0xFFC17878}, kMacroLabel = {0xFF85827F, 0xFFB3B0AE},
                       kInstrumentLabel = {0xFF5B708A, 0xFF8F9FB6}, kModuleLabel = {0xFF607B79, 0xFF8DAEAC};

// Selection wins over the kind of module. An in or out terminal takes the colours of the module
// that holds it, so mpParent must be set for those two types. Instruments are tested before
// structure holders in general, or they would get the macro colours if they count as holders too.
LabelColours GetNameColours(const TSModul& module) {
    if (module.mSelected) return kSelectedLabel;
    const bool isTerminal = module.mType == ModuleType::kIn || module.mType == ModuleType::kOut;
    const TSModul& kind = isTerminal ? *module.mpParent : module;
    return kind.mType == ModuleType::kInstrument ? kInstrumentLabel
           : kind.IsStructureHolder()            ? kMacroLabel
                                                 : kModuleLabel;
}

// With relative load on, a load of 2.0 in a parent at 8.0 gives "25.0 (rel)". A parent without
// load would mean a division by zero, so the plain value is shown and marked "(abs)".
std::string FormatLoad(const TSModul& module) {
    const float load = module.mCpuLoad, whole = module.mpParent->mCpuLoad;
    if (!module.mpEnsemble->mApp->ShowsRelativeLoad()) return TStr::ConstructFormatted("%.1f", load).Text();
    return (whole > 0 ? TStr::ConstructFormatted("%.1f (rel)", load * 100 / whole)
                      : TStr::ConstructFormatted("%.1f (abs)", load))
        .Text();
}

}  // namespace

// ---- What is shown

void ModView::UpdatePicture() {
    // Null for modules that hold no structure. The macro test below reads it unchecked and so
    // relies on macros being structure holders.
    const ModViewWithStructureData* structure = mpModule->IsStructureHolder() ? mpModule->GetStructViewData() : nullptr;
    uint32_t icon = mpModule->mpDescriptor->mIconPicture;
    if (mpModule->mType == ModuleType::kMacro && structure->mLocked) icon = PictureId::kBoxLockedMacro;
    if (mpModule->mType == ModuleType::kFader)
        icon = mpModule->mpCtrlData->GetViewData(1)->GetStyle() == FaderStyle::kFader ? PictureId::kBoxFaderUpright
                                                                                      : PictureId::kBoxKnob;

    // Offsets are measured from half the height: in a box 60 high the icon starts at y = 30 - 22 =
    // 8.
    const int32_t middle = mLayout.height / 2;
    mPictureOffset = {mpModule->mType == ModuleType::kAudioIn ? 12 : 28, middle - 22};
    if (mpModule->mType == ModuleType::kSwitch) mPictureOffset = {mLayout.width - 40, middle - 22};
    if (mLayout.height == BoxLayout::kFlatHeight) {
        // Beside the label, where that leaves room.
        const TRect& label = mLayout.label;
        const bool isControl = mpModule->IsPanelControl() && !mLayout.marker;
        // The icon goes left of a label that starts at 28, right of one that ends at 59, and to x
        // = 1 in a panel control without a marker. 0 stands for no room and drops the built-in
        // icon. These numbers must match the label places that BoxLayout gives.
        const int32_t left = isControl ? 1 : label.left == 28 ? 15 : label.right == 59 ? 61 : 0;
        mPictureOffset = {left, 1};
        if (!left) icon = 0;
    }
    // An icon chosen for the structure itself goes before the built-in one, even where the latter
    // was dropped for lack of room.
    if (structure && structure->mStructIcon.GetId())
        mPicture.SetUser(structure->mStructIcon.GetId(), GetPictures());
    else if (icon)
        mPicture.SetBuiltIn(icon, GetPictures());
}

// Sorting goes before event order, and both before load. A module without a position in the list
// asked for falls through to its load, so with sorting switched on some boxes may still show a
// load.
ModView::Figure ModView::FindFigure() const {
    const TEnsemble& ensemble = *mpModule->mpEnsemble;
    const AudioEngine& engine = *ensemble.mAudioEngine;
    if (ensemble.mApp->ShowsModuleSorting()) {
        // Held to the end of this block, so that the count and the positions are read from lists
        // that stay as they are.
        const auto lists = engine.LockLists(kGuiContext);
        if (mpModule->mType == ModuleType::kAudioOut)
            return {Figure::kSorting, "Cnt: " + std::to_string(engine.mModules.size())};
        const int32_t position = engine.GetModulePosition(mpModule, false);
        // A unit delay is looked up twice, and a filled right part makes DrawLabel write two
        // numbers. Positions count from 0 and are shown from 1.
        if (position >= 0 && mpModule->mType == ModuleType::kUnitDelay)
            return {Figure::kSorting, std::to_string(engine.GetModulePosition(mpModule, true) + 1),
                    std::to_string(position + 1)};
        if (position >= 0) return {Figure::kSorting, std::to_string(position + 1)};
    } else if (ensemble.mApp->ShowsEventOrder()) {
        if (const int32_t position = GetStartPosition(*mpModule); position >= 0)
            return {Figure::kStartOrder, std::to_string(position + 1)};
    }
    // Below 0.05 the absolute figure would be rounded to "0.0", so the name stays instead.
    return mpModule->mCpuLoad >= 0.05f ? Figure{Figure::kLoad, FormatLoad(*mpModule)} : Figure{};
}

// The first match wins: muted, then the special case of audio inputs, then inactive, and only then
// mono or poly.
uint32_t ModView::FindStateMarker() const {
    const TSModul& module = *mpModule;
    if (module.mStateBits & TSModul::kMuted) return PictureId::kMarkerMuted;
    if (module.mType == ModuleType::kAudioIn) {
        // A file in the play deck is source enough. Otherwise one active input channel among the
        // module's outputs will do, and the search stops there.
        bool hasSource = !module.mpEnsemble->mPlayDeck->GetFile().GetPath().empty();
        for (int32_t i = 0; i < module.mNumOutPorts && !hasSource; ++i)
            hasSource = module.mpEnsemble->mApp->IsInputChannelActive(i);
        return hasSource ? PictureId::kMarkerMono : PictureId::kMarkerInactive;
    }
    // A structure that is itself off still shows its voice marker while kHoldsReached is set.
    const bool holdsActive = module.IsStructureHolder() && (module.mFlags & TSModul::kHoldsReached);
    if ((module.mStateBits & TSModul::kOff) && !holdsActive) return PictureId::kMarkerInactive;
    return module.IsForcedMono() ? PictureId::kMarkerMono : PictureId::kMarkerPoly;
}

// The exchange stores the new figure and hands back the old one to compare, so an unchanged box
// isn't repainted.
void ModView::FollowState() {
    if (const Figure figure = FindFigure(); std::exchange(mFigure, figure) != figure) Invalidate();
    if (mLayout.marker && mMarker.SetBuiltIn(FindStateMarker(), GetPictures())) Invalidate();
}

// ---- Drawing

void ModView::Draw(ViewPainter& painter, const TRect& /*dirty*/) {
    constexpr uint32_t kBody = 0xFFCCCCCC, kFrame = 0xFFF0F0F0;
    // The whole box is filled in the frame colour and then all but one pixel on each side in the
    // body colour. The label comes later because it paints over part of that frame.
    painter.FillRect({0, 0, mLayout.width, mLayout.height}, kFrame);
    painter.FillRect({1, 1, mLayout.width - 1, mLayout.height - 1}, kBody);
    DrawGrowthMarks(painter);
    DrawLabel(painter);
    const bool showsNumber = mFigure.kind == Figure::kSorting || mFigure.kind == Figure::kStartOrder;
    // The layout's place is read without a test of its own, so a box with a marker picture must
    // also have a place for it.
    if (mMarker && !showsNumber) painter.DrawPicture(*mLayout.marker, *mMarker.Get(), 0);
    DrawIcon(painter);
}

// Dots where more ports can come, a dash where no more fit.
void ModView::DrawGrowthMarks(ViewPainter& painter) const {
    const GIOPModuleDefinition* growing = GetGrowingDefinition();
    if (!growing) return;
    ZA::PVX::Font* font = GetSharedFont(FontId::kName);
    const int32_t top = mLayout.height - 24;
    if (growing->HasGrowingInputs())
        painter.DrawTextLeft({2, top}, {}, font, {}, growing->HasRoomForBlock(mpModule, true) ? "..." : "_");
    if (growing->HasGrowingOutputs())
        painter.DrawTextRight({mLayout.width - 2, top}, {}, font, {},
                              growing->HasRoomForBlock(mpModule, false) ? "..." : "_");
}

void ModView::DrawLabel(ViewPainter& painter) const {
    const bool isSelected = mpModule->mSelected;
    LabelColours colours = GetNameColours(*mpModule);
    // A figure replaces the colours by name, including those of selection. Load and sorting have
    // their own selected ground; start order looks the same either way.
    if (mFigure.kind == Figure::kLoad) colours = {isSelected ? 0xFF808080 : 0xFF000000, 0xFF808080};
    if (mFigure.kind == Figure::kSorting) colours = {isSelected ? 0xFF0000FF : 0xFF000080, 0xFFC17878};
    if (mFigure.kind == Figure::kStartOrder) colours = {0xFF800080, 0xFFFF00FF};

    // The lines take the place of the box's frame; the sides where ports sit stay open.
    const TRect& label = mLayout.label;
    // With a box 60 wide, a label from 1 to 59 gets lines from 0 to 60 and so covers the frame.
    // One that starts at 28 gets no line on its left.
    painter.FillRect({label.left == 1 ? 0 : label.left, label.top == 1 ? 0 : label.top,
                      label.right + (label.right == mLayout.width - 1), label.bottom + 1},
                     colours.lines);
    painter.FillRect(label, colours.ground);

    if (!mFigure.right.empty()) {
        ZA::PVX::Font* font = GetSharedFont(FontId::kSmallValue);
        painter.DrawTextLeft({label.left + 1, label.top}, {}, font, {}, mFigure.left);
        painter.DrawTextRight({label.right - 1, label.top + 5}, {}, font, {}, mFigure.right);
        return;
    }
    ZA::PVX::Font* font = GetSharedFont(FontId::kValue);
    if (!font) return;
    const bool showsNumber = mFigure.kind == Figure::kSorting || mFigure.kind == Figure::kStartOrder;
    const bool endsAtMarker = mLayout.marker && label.Contains(*mLayout.marker) && !showsNumber;
    // A label from 1 to 59 has 58 - 1 = 57 pixels of room. If a marker at x = 45 lies within it,
    // 42 - 1 = 41 remain. A number hides the marker and may use the full width.
    const int32_t room = (endsAtMarker ? mLayout.marker->x - 3 : label.right - 1) - label.left;
    const int32_t longest = room + (endsAtMarker ? 1 : -1);  // three letters just fit into the narrowest boxes
    const TStr text = ShortenText(mFigure.kind == Figure::kNone ? mpModule->mName : TStr(mFigure.left), font, longest,
                                  room > 32 ? ".." : "");
    // Spare room becomes indent, within limits: with 57 pixels of room, a name 55 wide starts 2
    // in, and one 40 wide stops at 5. Numbers stop at 2.
    const int32_t indent = std::clamp(room - font->GetTextWidth(text.Text()), 1, showsNumber ? 2 : 5);
    painter.DrawTextLeft({label.left + indent, label.top + 2}, {}, font, {}, text);
}

// Built-in pictures are drawn as they are. A user's picture is cut to a cell of 31 by 31 and
// centred in it: one of 20 by 40 shows its upper 31 rows, moved right by (31 - 20) / 2 = 5.
void ModView::DrawIcon(ViewPainter& painter) const {
    if (!mPicture) return;
    if (mPicture.GetKind() != ViewPictureHandle::kUser) return painter.DrawPicture(mPictureOffset, *mPicture.Get(), 0);
    constexpr int32_t kCell = 31;
    const TRect part = {0, 0, std::min(mPicture->GetFrameWidth(), kCell), std::min(mPicture->GetFrameHeight(), kCell)};
    painter.DrawPicture(mPictureOffset + TPoint{(kCell - part.right) / 2, (kCell - part.bottom) / 2}, *mPicture.Get(),
                        mpModule->GetStructViewData()->mStructIconFrame, &part);
}
