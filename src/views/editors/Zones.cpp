/*
 * Changes, selects, describes and adds the zones of a sample map. A range is edited in two stages:
 * SetZoneRange stores it in the zone under the media lock, and RemapZones afterwards rebuilds the
 * grid and tells the owner module. The selection functions keep the selected flags and the map's
 * current position in step. The file functions turn a drag into a list of usable files and a file
 * into a zone.
 */
#include "views/editors/Zones.h"

#include "gp/FileKind.h"
#include "media/samples/MediaLock.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "model/DocumentHost.h"
#include "model/instruments/TEnsemble.h"
#include "tools/TMessageText.h"
#include "uia/DragDrop.h"
#include "uia/display/Desktop.h"

using ZA::GP::FileName;
using ZA::GP::FileNameColl;

ZoneRange GetZoneRange(const TAudioFileMapEntry& zone) {
    return {zone.lowKey, zone.highKey, zone.lowVelocity, zone.highVelocity, zone.rootKey};
}

bool SetZoneRange(TAudioFileMapEntry& zone, const ZoneRange& range) {
    // An unchanged range leaves before BeginEdit, so no edit is begun for nothing.
    if (range == GetZoneRange(zone)) return false;
    zone.map->BeginEdit();
    // Held until the return, so whoever takes the same lock never meets a half-changed range or a
    // pitch factor that lags behind the root key.
    const MediaLock lock(zone.map->GetEnsemble());
    zone.lowKey = range.lowKey;
    zone.highKey = range.highKey;
    zone.lowVelocity = range.lowVelocity;
    zone.highVelocity = range.highVelocity;
    zone.rootKey = range.rootKey;
    zone.UpdatePitchFactor();
    return true;
}

void RemapZones(TAudioFileMap& map) {
    map.RebuildGrid();
    map.NotifyOwnerModule();
}

// ---- Selection

void SelectOnlyZone(TAudioFileMap& map, int32_t position) {
    map.ClearSelection();
    map.currentPosition = position;
    map.GetEntry(position)->selected = true;
}

void SelectNextZone(TAudioFileMap& map, bool backwards) {
    platform::Desktop::Get().CancelModes();  // what is dragged or typed counts for the zone that goes
    const int32_t count = map.GetCount(), current = map.currentPosition;
    // Wraps round both ways: of 5 zones, 4 is followed by 0, and backwards 0 + 4 leads to 4.
    // Adding count - 1 avoids a negative remainder. With no current zone either direction starts
    // at 0, and an empty map never reaches the division.
    if (count) SelectOnlyZone(map, current < 0 ? 0 : (current + (backwards ? count - 1 : 1)) % count);
}

int32_t FindFirstSelectedZone(const TAudioFileMap& map) {
    for (const auto& zone : map.entries)
        if (zone->selected) return zone->listPosition;
    return -1;
}

// ---- Files

std::string GetShownFolder(const FileName& file) {
    return file.GetFolder().empty() ? "" : FileName(file.GetFolder()).GetShownPath();
}

std::string DescribeZone(const TAudioFileMapEntry* zone) {
    return zone ? zone->sample->fileName.GetFileName() + " at " + GetShownFolder(zone->sample->fileName) : " - ";
}

const FileNameColl* GetDraggedFiles(const ZA::UIA::DragEventData& drag) {
    const bool areFiles = drag.type == ZA::UIA::DragDropData::kFileNames;
    // The payload has this type only for file names, so the kind is tested before the cast. The
    // result still belongs to the drag.
    return areFiles ? static_cast<const ZA::UIA::DragDropFileNameData*>(drag.payload) : nullptr;
}

std::vector<FileName> FilterFiles(const FileNameColl& files, ZA::GP::FileKindGroup* group) {
    std::vector<FileName> found;
    FileName file;
    // NextOfGroup moves the position on and fills in the file, so the loop needs no step of its
    // own.
    for (int32_t position = 0; files.NextOfGroup(group, position, file);) found.push_back(file);
    return found;
}

std::vector<FileName> FilterSoundFiles(const FileNameColl& files) {
    return FilterFiles(files, GetStandardFileKindGroup(ZA::GP::kAudioGroup));
}

TAudioFileMapEntry* AddDroppedZone(TAudioFileMap& map, const FileName& file, const ZoneRange& range) {
    TAudioFileMapEntry* zone = nullptr;
    try {
        zone = map.AddSampleFileAt(file, range.lowKey, range.highKey, range.lowVelocity, range.highVelocity,
                                   range.rootKey);
    } catch (const std::exception& error) {
        ShowTextMessageOk("Couldn't load sample file " + file.GetShownPath() + ".\n" + error.what());
    }
    // The folder is remembered even when loading failed, but only for a map with an owner.
    if (map.owner) map.GetEnsemble()->mApp->RememberLastFolder(file, DocumentHost::kSampleFolder);
    return zone;
}
