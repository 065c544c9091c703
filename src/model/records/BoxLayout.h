#pragma once

#include <optional>
#include <vector>

#include "model/Forward.h"
#include "tools/TRect.h"

// The measures of a module's box in a structure. They follow from its type and the numbers of its ports alone, so the
// document knows them whether or not a window shows the box.
struct BoxLayout {
    static constexpr int32_t kFlatHeight = 15;  // of a box that is all label
    static constexpr int32_t kPortHeight = 16;

    BoxLayout(int32_t type, int32_t numInputs, int32_t numOutputs);
    explicit BoxLayout(const TSModul& module);

    // In the box. A wire meets its port half a port's height lower.
    int32_t GetPortTop(bool isInput, int32_t index) const;

    int32_t width = 0, height = 0;
    TRect label;
    std::optional<TPoint> marker;  // of the lamp that tells muted, mono, poly and inactive apart

private:
    int32_t mType, mNumInputs, mNumOutputs;
};

TRect GetBoxRect(const TSModul& module);  // where it stands in its parent's structure

// The wanted place if it is free; else the next free one to the right, as far as the limit, then below.
TPoint FindFreePlace(const TRect& wanted, const std::vector<TRect>& taken, int32_t rightLimit);
std::vector<TRect> GetSiblingBoxRects(const TSModul& module);
// Where boxes stand beyond the upper or left edge of their structure, all of it moves inwards.
void KeepBoxesInside(const TSModul& tree);
