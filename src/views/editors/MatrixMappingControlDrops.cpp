// Sound files dropped on the grid lie side by side, the wider the higher up; on a key they are stacked by velocity.
#include <algorithm>

#include "media/samples/TAudioFileMap.h"
#include "views/editors/MatrixMappingControl.h"

std::vector<ZoneRange> MatrixMappingControl::LayOutDrop(int32_t count, TPoint point) const {
    constexpr int32_t kWholeKeyboard = 13;
    const TRect area = GetZoneArea();
    const int32_t key = std::clamp((point.x - area.left - mScroll.x) / GetKeyWidth(), 0, kTopMidiValue);
    const auto limit = [](int64_t value) { return static_cast<int32_t>(std::min<int64_t>(value, kTopMidiValue)); };
    std::vector<ZoneRange> zones;
    if (area.Contains(point)) {
        // The height is cut into 13 bands, whose number is the keys per file. In an area 130 high,
        // the top gives 13, y = 65 gives 7 and the last line gives 1. Contains has ruled out a
        // height of zero.
        const int64_t span = kWholeKeyboard - (point.y - area.top) * kWholeKeyboard / area.GetHeight();
        for (int32_t i = 0; i < count; ++i) {
            // With a span of 7 from key 60, three files get 60 to 66, 67 to 73 and 74 to 80, each
            // with its lowest key as root.
            const int32_t low = limit(key + i * span);
            zones.push_back(span == kWholeKeyboard ? ZoneRange{}
                                                   : ZoneRange{low, limit(low + span - 1), 0, kTopMidiValue, low});
        }
    } else if (GetKeyStrip().Contains(point)) {
        for (int64_t i = 1; i <= count; ++i) {
            // Each file starts just above the one before. Three files on a key get velocities 0 to
            // 42, 43 to 84 and 85 to 127.
            const int32_t low = zones.empty() ? 0 : limit(zones.back().highVelocity + 1);
            zones.push_back({key, key, low, limit(i * kTopMidiValue / count), key});
        }
    }
    return zones;
}

bool MatrixMappingControl::OnDragOver(ZA::UIA::DragEventData& drag) {
    const ZA::GP::FileNameColl* const files = GetDraggedFiles(drag);
    const auto count = files ? static_cast<int32_t>(FilterSoundFiles(*files).size()) : 0;
    if (!count) return false;
    mDropPreview = LayOutDrop(count, {drag.x, drag.y});
    // The control offers itself as target just where a drop would find a place.
    if (!mDropPreview.empty()) drag.target = this;
    Invalidate();
    return true;
}

bool MatrixMappingControl::OnDrop(const ZA::UIA::DragEventData& drag) {
    mDropPreview.clear();
    Invalidate();
    const ZA::GP::FileNameColl* const files = GetDraggedFiles(drag);
    if (!files) return false;
    TPoint origin;  // a drop comes straight from the window, in its coordinates
    PointToWindow(origin);
    const std::vector<ZA::GP::FileName> sounds = FilterSoundFiles(*files);
    const std::vector<ZoneRange> places =
        LayOutDrop(static_cast<int32_t>(sounds.size()), TPoint{drag.x, drag.y} - origin);
    mpMap->ForgetAnswers();
    // The edit is opened before the selection or the zones change.
    mpMap->BeginEdit();
    mpMap->ClearSelection();
    // places is empty when the drop misses both the grid and the keys, and then no zone is added.
    // Files that give no zone are skipped, and the last one added becomes current.
    for (size_t i = 0; i < std::min(sounds.size(), places.size()); ++i) {
        TAudioFileMapEntry* const zone = AddDroppedZone(*mpMap, sounds[i], places[i]);
        if (!zone) continue;
        zone->selected = true;
        mpMap->currentPosition = zone->listPosition;
    }
    Notify(kFilesDropped, nullptr);
    return true;
}
