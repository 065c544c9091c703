#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "gp/FileName.h"
#include "model/Forward.h"
#include "uia/Events.h"

// What the list and the matrix of the sample map editor both do to zones.

inline constexpr int32_t kTopMidiValue = 127;  // of keys and velocities

struct ZoneRange {
    int32_t lowKey = 0, highKey = kTopMidiValue, lowVelocity = 0, highVelocity = kTopMidiValue, rootKey = 60;
    bool operator==(const ZoneRange&) const = default;
};
ZoneRange GetZoneRange(const TAudioFileMapEntry& zone);
// Answers whether it changed. It is heard after RemapZones, which serves any number of them.
bool SetZoneRange(TAudioFileMapEntry& zone, const ZoneRange& range);
void RemapZones(TAudioFileMap& map);

void SelectOnlyZone(TAudioFileMap& map, int32_t position);  // and makes it the current one
void SelectNextZone(TAudioFileMap& map, bool backwards);
int32_t FindFirstSelectedZone(const TAudioFileMap& map);  // -1: none

std::string GetShownFolder(const ZA::GP::FileName& file);
std::string DescribeZone(const TAudioFileMapEntry* zone);  // its file and where that lies

const ZA::GP::FileNameColl* GetDraggedFiles(const ZA::UIA::DragEventData& drag);  // null for other things
std::vector<ZA::GP::FileName> FilterFiles(const ZA::GP::FileNameColl& files, ZA::GP::FileKindGroup* group);
std::vector<ZA::GP::FileName> FilterSoundFiles(const ZA::GP::FileNameColl& files);
// Null when the file can't be read: the user has been told.
TAudioFileMapEntry* AddDroppedZone(TAudioFileMap& map, const ZA::GP::FileName& file, const ZoneRange& range);
