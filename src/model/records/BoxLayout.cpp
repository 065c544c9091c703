/*
 * Works out a box's size, label, marker and port places from its type and port counts, and finds
 * room for boxes in a structure. The constructor asks GetFlatBox first and turns to GetTallBoxSize
 * only for types unknown there. GetPortTop asks about the same families again, so a type that
 * changes family changes both its size and its ports. FindFreePlace works on plain rectangles such
 * as GetSiblingBoxRects collects. KeepBoxesInside is the one function here that moves boxes.
 */
#include "model/records/BoxLayout.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/records/ModViewData.h"

namespace {

// A box with one port at most: its label fills what the port, the icon and the marker leave.
struct FlatBox {
    int32_t width, labelLeft, labelRight;
    // -1 stands for no marker.
    int32_t markerLeft = -1;
};

std::optional<FlatBox> GetFlatBox(int32_t type) {
    // Goes by the order of the enumeration: a type inserted between these two becomes a flat box.
    // An empty result means that the box is a tall one.
    if (type >= ModuleType::kNotePitch && type <= ModuleType::kProgramChange) return FlatBox{87, 28, 78, 3};
    switch (type) {
        // The label stops 9 short of the edge where the port is: on the right here (39 - 30), on
        // the left for kOut.
        case ModuleType::kIn: return FlatBox{39, 1, 30};
        case ModuleType::kOut: return FlatBox{39, 9, 38};
        case ModuleType::kSend: return FlatBox{55, 9, 54};
        case ModuleType::kReceive: return FlatBox{55, 1, 46};
        case ModuleType::kFader:
        case ModuleType::kButton:
        case ModuleType::kList: return FlatBox{71, 12, 62};
        case ModuleType::kLamp:
        case ModuleType::kLevelLamp:
        case ModuleType::kMeter:
        case ModuleType::kLevelMeter:
        case ModuleType::kMultiText:
        case ModuleType::kPitchBendOut:
        case ModuleType::kControllerOut:
        case ModuleType::kChannelAftertouchOut:
        case ModuleType::kSelectedPolyAftertouchOut:
        case ModuleType::kProgramChangeOut:
        case ModuleType::kClockOut: return FlatBox{87, 9, 59, 75};
        case ModuleType::kPicture:
        case ModuleType::kText: return FlatBox{63, 6, 57};
        case ModuleType::kPanelIndex:
        case ModuleType::kSetRandom: return FlatBox{87, 9, 69, 75};
        case ModuleType::kClock:
        case ModuleType::kSyncPulse: return FlatBox{87, 28, 78, 3};
        case ModuleType::kConstant: return FlatBox{59, 1, 50};
        case ModuleType::kTempoInfo: return FlatBox{87, 18, 78, 3};
        case ModuleType::kSpread: return FlatBox{87, 28, 78, 12};
        case ModuleType::kICReceive: return FlatBox{63, 1, 54};
        case ModuleType::kICSend: return FlatBox{63, 9, 62};
        default: return {};
    }
}

// Several inputs that meet in one output.
bool IsOperatorBox(int32_t type) {
    // The second half is a range too and depends on the order of the types.
    return type == ModuleType::kAdd || type == ModuleType::kMultiply || type == ModuleType::kMerge ||
           (type >= ModuleType::kDivide && type <= ModuleType::kMultiplyAdd);
}

// One input, one output and no icon; 0 for other types.
int32_t GetFunctionBoxWidth(int32_t type) {
    switch (type) {
        case ModuleType::kInvert:
        case ModuleType::kReciprocal:
        case ModuleType::kRectify:
        case ModuleType::kUnitDelay:
        case ModuleType::kAudioVoiceCombiner:
        case ModuleType::kEventVoiceCombiner:
        case ModuleType::kAudioToEvent:
        case ModuleType::kAudioSmoother:
        case ModuleType::kEventSmoother:
        case ModuleType::kVoiceSpreader: return 31;
        case ModuleType::kPitchToFrequency:
        case ModuleType::kLevelToAmplitude:
        case ModuleType::kAmplitudeToLevel:
        case ModuleType::kFrequencyToPitch: return 47;
        default: return 0;
    }
}

TPoint GetTallBoxSize(int32_t type, int32_t ports) {
    if (const int32_t width = GetFunctionBoxWidth(type)) return {width, 39};
    if (IsOperatorBox(type)) return {31, BoxLayout::kPortHeight * ports + 15};
    // Room for two ports at least: one or two give 16 * 2 + 23 = 55, three give 71.
    const int32_t height = BoxLayout::kPortHeight * std::max(ports, 2) + 23;
    switch (type) {
        case ModuleType::kAnd:
        case ModuleType::kOr:
        case ModuleType::kExor:
        case ModuleType::kNot:
        case ModuleType::kValue:
        case ModuleType::kStepFilter:
        case ModuleType::kToVoice:
        case ModuleType::kFromVoice: return {47, 55};
        case ModuleType::kOrder: return {47, 71};
        case ModuleType::kSwitch:
        case ModuleType::kAudioIn:
        case ModuleType::kAudioOut: return {71, height};
        default: return {87, height};
    }
}

}  // namespace

BoxLayout::BoxLayout(int32_t type, int32_t numInputs, int32_t numOutputs)
    : mType(type), mNumInputs(numInputs), mNumOutputs(numOutputs) {
    if (const std::optional<FlatBox> flat = GetFlatBox(type)) {
        width = flat->width;
        height = kFlatHeight;
        label = {flat->labelLeft, 1, flat->labelRight, height - 1};
        if (flat->markerLeft >= 0) marker = TPoint{flat->markerLeft, height - 12};
        return;
    }
    const TPoint size = GetTallBoxSize(type, std::max(numInputs, numOutputs));
    width = size.x;
    height = size.y;
    // The label is a strip along the bottom. A box of 87 by 55 has it from 41 to 54 and its marker
    // at 75, 43.
    label = {1, height - 14, width - 1, height - 1};
    if (type != ModuleType::kSwitch) marker = TPoint{width - 12, height - 12};
}

BoxLayout::BoxLayout(const TSModul& module) : BoxLayout(module.mType, module.mNumInPorts, module.mNumOutPorts) {}

int32_t BoxLayout::GetPortTop(bool isInput, int32_t index) const {
    constexpr int32_t kHalf = kPortHeight / 2;
    if (GetFlatBox(mType)) return 0;
    // Inputs lie without gaps and the output stands at their middle: three inputs are at 0, 16 and
    // 32, the output at 8 * 2 = 16.
    if (IsOperatorBox(mType)) return isInput ? kPortHeight * index : kHalf * (mNumInputs - 1);
    if (GetFunctionBoxWidth(mType)) return 4;
    if (isInput && mType == ModuleType::kSnapValueArray) return kPortHeight * index + 20;
    // The shorter column stands in the middle of the longer one.
    const int32_t most = std::max(mNumInputs, mNumOutputs);
    // With three inputs and one output the inputs are at 4, 20 and 36 and the output at 8 * 2 + 4
    // = 20. Single ports get 12, the middle of the two rows that such a box has at least.
    return most < 2 ? 12 : kPortHeight * index + kHalf * (most - (isInput ? mNumInputs : mNumOutputs)) + 4;
}

TRect GetBoxRect(const TSModul& module) {
    const BoxLayout layout(module);
    TRect rect = {0, 0, layout.width, layout.height};
    // Without a structure view the box stays at the origin and only its size means anything.
    if (module.mpStructView) rect.Offset(module.mpStructView->mRect.GetTopLeft());
    return rect;
}

// ---- Free places

TPoint FindFreePlace(const TRect& wanted, const std::vector<TRect>& taken, int32_t rightLimit) {
    // Rounds down to a multiple of 4 after adding 11, which leaves a gap of 8 to 11: an edge at 87
    // gives 96.
    const auto behind = [](int32_t edge) { return (edge + 8 + 3) & ~3; };  // with a gap, on the grid
    TRect place = wanted;
    int32_t nextRow = INT32_MAX;
    // Each turn goes right past an obstacle or starts a new row below the highest bottom edge met
    // in this one, so the search ends. The limit is tested only after a step to the right; a free
    // start of a row is taken even if the box reaches beyond it.
    for (;;) {
        const auto obstacle = std::ranges::find_if(taken, [&](const TRect& rect) { return rect.Intersects(place); });
        if (obstacle == taken.end()) return place.GetTopLeft();
        nextRow = std::min(nextRow, behind(obstacle->bottom));
        place.OffsetHorizontal(behind(obstacle->right) - place.left);
        if (place.right <= rightLimit) continue;
        place.Offset(TPoint{wanted.left, nextRow} - place.GetTopLeft());
        nextRow = INT32_MAX;
    }
}

// The module must have a parent. Hidden siblings take no room.
std::vector<TRect> GetSiblingBoxRects(const TSModul& module) {
    std::vector<TRect> rects;
    for (int32_t i = 0; i < module.mpParent->mNumChildren; ++i) {
        const TSModul& sibling = *module.mpParent->mppChild[i];
        if (&sibling != &module && sibling.mpStructView && sibling.mpStructView->mVisible)
            rects.push_back(GetBoxRect(sibling));
    }
    return rects;
}

void KeepBoxesInside(const TSModul& tree) {
    constexpr int32_t kMargin = 8;
    TPoint corner;
    const auto forEachBox = [&](const auto& operation) {
        for (int32_t i = 0; i < tree.mNumChildren; ++i)
            if (ModViewData* box = tree.mppChild[i]->mpStructView; box && box->mVisible) operation(*box);
    };
    forEachBox([&](const ModViewData& box) {
        corner = {std::min(corner.x, box.mRect.left), std::min(corner.y, box.mRect.top)};
    });
    // Each axis is shifted on its own: a leftmost edge at -20 gives 28 and ends up at 8, while an
    // upper edge that isn't negative stays.
    const TPoint shift = {corner.x < 0 ? kMargin - corner.x : 0, corner.y < 0 ? kMargin - corner.y : 0};
    // Measuring is finished before the first box moves, and all get the same shift, so their
    // places relative to each other remain.
    if (shift != TPoint{})
        forEachBox([&](ModViewData& box) {
            TRect rect = box.mRect;
            rect.Offset(shift);
            box.SetRect(rect, true);
        });
    // Also goes into children whose own box is hidden, as they may have structures of their own.
    for (int32_t i = 0; i < tree.mNumChildren; ++i) KeepBoxesInside(*tree.mppChild[i]);
}
