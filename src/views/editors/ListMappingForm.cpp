/*
 * Shows the zones of a sample map as a sortable list and turns typing, selecting, dragging and
 * keys into changes of the map. FillRows writes the cells and stores each zone's map position in
 * its row; GetZone uses it to get from a row back to the zone, however the list is sorted. The
 * selected flags live in the zones: ShowEntry copies them to the rows and OnRowSelected copies
 * them back. A typed number goes through ParseWholeNumber and EditZone, which works on a copy of
 * the range, before SetZoneRange applies it. The sort order is read from the settings on loading
 * and written back by the destructor.
 */
#include "views/editors/ListMappingForm.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <optional>

#include "gp/Settings.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "model/graph/TSModul.h"
#include "uia/Keys.h"
#include "views/FileKinds.h"
#include "views/editors/MapEditorListControl.h"

namespace {

using ZoneList = MapEditorListControl;

// ---- The sort order in the settings: properties from the last key to the first, and a direction for each property

constexpr ZoneList::Column kColumnOfProperty[] = {
    ZoneList::kLowKey, ZoneList::kHighKey, ZoneList::kTranspose, ZoneList::kLowVelocity, ZoneList::kHighVelocity,
    ZoneList::kData,   ZoneList::kFile,    ZoneList::kName,      ZoneList::kLocation,    ZoneList::kRootKey};

// The two blanks belong to the setting's name, here and in DirectionSetting; with other names the
// stored order wouldn't be found.
std::string RingSetting(int32_t index) { return "SampleMap SortPropertyRing  " + std::to_string(index); }
std::string DirectionSetting(int32_t property) {
    return "SampleMap SortPropertyDirection  " + std::to_string(property);
}

// Gives the sort keys, first key first. The loop runs from the last slot down because the first
// key is stored there. The stored order counts only if it names each column once: a missing
// setting or a repeated column leaves it shorter than the standard order, which is then used
// instead.
ZoneList::SortKeys ReadZoneOrder() {
    ZoneList::SortKeys stored, standard;
    for (int32_t i = ZoneList::kNumColumns - 1; i >= 0; --i) {
        // Put in front while i falls, so the standard order ends up as columns 0, 1, 2 and so on,
        // none of them reversed.
        standard.insert(standard.begin(), {i, 0});
        int32_t property, direction;
        if (!GlobalSettings().ReadInt(RingSetting(i).c_str(), 0, property)) continue;
        // Limited before it is used as an index, since the settings may hold any number.
        property = std::clamp(property, 0, ZoneList::kNumColumns - 1);
        const int32_t column = kColumnOfProperty[property];
        if (GlobalSettings().ReadInt(DirectionSetting(property).c_str(), 0, direction) &&
            !std::ranges::count(stored, column, &ZA::PVX::DETAIL::SortKey::column))
            stored.push_back({column, direction < 0});
    }
    return stored.size() == standard.size() ? stored : standard;
}

// The counterpart of ReadZoneOrder: the first key goes to the highest slot. A column's property is
// its place in kColumnOfProperty, so each column in the keys must occur there.
void WriteZoneOrder(const ZoneList::SortKeys& keys) {
    int32_t index = ZoneList::kNumColumns;
    for (const auto& key : keys) {
        const auto property =
            static_cast<int32_t>(std::ranges::find(kColumnOfProperty, key.column) - kColumnOfProperty);
        GlobalSettings().WriteInt(RingSetting(--index).c_str(), property);
        GlobalSettings().WriteInt(DirectionSetting(property).c_str(), key.direction ? -1 : 1);
    }
}

// ---- Cells

const char* MapEntryLocationText(const TAudioFileBuf& sample) {
    // Indexed by the sample's location, so the texts must stay in the order of its values.
    constexpr const char* kTexts[] = {"-----", "K-???", "K-Ens", "K-Ins", "K-Mac", "K-Map", "File", "Temp", "Akai"};
    return kTexts[sample.location];
}

const char* MapEntryStatusText(const TAudioFileBuf& sample) {
    // Indexed by loadState in the same way, except for samples from an Akai disk, whose state
    // isn't looked at.
    constexpr const char* kTexts[] = {"exists", "missing", "too large", "corrupt", "not checked"};
    return sample.location == TAudioFileBuf::kFromAkaiDisk ? "no file" : kTexts[sample.loadState];
}

// Takes blanks around the number and a plus sign before it, which from_chars itself refuses: " +64
// " gives 64. Empty text, other characters as in "12a", and numbers beyond 32 bits give nothing.
std::optional<int32_t> ParseWholeNumber(const std::string& text) {
    const size_t first = text.find_first_not_of(" +");
    if (first == std::string::npos) return {};
    const char* const end = text.data() + text.find_last_not_of(' ') + 1;
    int32_t number = 0;
    const auto [stop, error] = std::from_chars(text.data() + first, end, number);
    return stop == end && error == std::errc() ? std::optional(number) : std::nullopt;
}

}  // namespace

ListMappingForm::~ListMappingForm() {
    // The list is null if the form was never loaded; then there is no order to save.
    if (mpList) WriteZoneOrder(mpList->GetSortKeys());
}

void ListMappingForm::OnLoaded() {
    // The texts are in the order of Option, whose values come back as the index of the switch in
    // OnControlEvent.
    AddOptions(kOptions, {"auto-move RootKey", "ignore RootKey when Loading from File", "Single Key Mode"});
    mpList = &Get<ZoneList>(kList);
    mpList->RestoreSortKeys(ReadZoneOrder());
    mpList->AddListener(this);
}

// ---- What it shows

void ListMappingForm::SetModule(TSModul* module) {
    // The map is handed over as an argument because the base class gets the new module only
    // afterwards; FillRows therefore doesn't use mpMap or GetZone.
    FillRows(module ? module->mpSampleMap : nullptr);
    SamplerClient::SetModule(module);
}

// Numbers are kept as such, so that they sort by their value.
void ListMappingForm::FillRows(const TAudioFileMap* map) {
    using namespace ZA::PVX::DETAIL;
    mpList->SetRowCount(map ? map->GetCount() : 0, true);
    std::map<std::string, std::string> shownFolders;
    for (int32_t position = 0; position < mpList->GetRowCount(); ++position) {
        const TAudioFileMapEntry& zone = *map->GetEntry(position);
        const ZA::GP::FileName& file = zone.sample->fileName;
        // Zones often share a folder, so its shown form is worked out once and kept. try_emplace
        // adds an empty text for a new folder, which the next line fills.
        const auto [folder, isNew] = shownFolders.try_emplace(file.GetFolder());
        if (isNew) folder->second = GetShownFolder(file);
        ListRow& row = *mpList->GetRow(position);
        // The position stays with the row when the list is sorted; GetZone and FindRowByData
        // depend on it.
        row.userData = position;
        row.SetCellInt(ZoneList::kLowKey, zone.lowKey, kTextEditor);
        row.SetCellInt(ZoneList::kHighKey, zone.highKey, kTextEditor);
        row.SetCellText(ZoneList::kName, file.GetPath().empty() ? "No Name" : file.GetBaseName(), kNoEditor);
        // Low key 48 with root key 60 shows -12. The subtraction is done in 64 bits so that
        // extreme keys can't overflow it.
        row.SetCellInt(ZoneList::kTranspose, static_cast<int32_t>(int64_t{zone.lowKey} - zone.rootKey), kTextEditor);
        row.SetCellInt(ZoneList::kLowVelocity, zone.lowVelocity, kTextEditor);
        row.SetCellInt(ZoneList::kHighVelocity, zone.highVelocity, kTextEditor);
        row.SetCellInt(ZoneList::kRootKey, zone.rootKey, kTextEditor);
        row.SetCellText(ZoneList::kData, MapEntryLocationText(*zone.sample), kNoEditor);
        row.SetCellText(ZoneList::kFile, MapEntryStatusText(*zone.sample), kNoEditor);
        row.SetCellText(ZoneList::kLocation, folder->second, kNoEditor);
    }
    // Sorted only now: while the cells are filled, row numbers and map positions have to agree.
    mpList->Resort();
}

// Null without a map or without such a row, so callers can pass the row of an event untested.
TAudioFileMapEntry* ListMappingForm::GetZone(int32_t row) const {
    return mpMap && mpList->GetRow(row) ? mpMap->GetEntry(static_cast<int32_t>(mpList->GetRowData(row))) : nullptr;
}

void ListMappingForm::ShowEntry(bool scroll) {
    for (int32_t row = 0; row < mpList->GetRowCount(); ++row)
        mpList->SetRowSelectedFlag(row, GetZone(row) && GetZone(row)->selected);
    // The current position counts in map order, so the row that shows it has to be searched for.
    // -1 means no scrolling.
    const int32_t row = scroll && GetEntry() ? mpList->FindRowByData(mpMap->currentPosition) : -1;
    if (row >= 0) mpList->ScrollRowIntoView(row);
    mpList->Invalidate();
    SetText(kInfo, DescribeZone(GetEntry()));
    ShowOptions(kOptions, {mAutoMovesRootKey, mEditor.mIgnoresRootKeyOnLoad, mSingleKeyMode});
}

// ---- What the user does

bool ListMappingForm::HandleEvent(int event, void* data) {
    using namespace ZA::UIA;
    // The base class comes first; a key that it handles neither deletes samples nor changes the
    // zone.
    if (Form::HandleEvent(event, data)) return true;
    if (event != kKeyDown || !mpMap) return false;
    // The low 16 bits name the key; the modifiers, such as kShift, are tested on the whole value.
    const uint32_t key = static_cast<const KeyEventData*>(data)->key;
    switch (key & 0xffff) {
        case kKeyDelete: mEditor.DeleteSelectedSamples(); return true;
        case kKeyTab:
            SelectNextZone(*mpMap, key & kShift);
            mEditor.ShowCurrentEntry(true);
            return true;
        default: return false;
    }
}

bool ListMappingForm::OnControlEvent(int32_t id, int32_t event, void* data) {
    using namespace ZA::PVX;
    if (id == kOptions) {
        if (event != kChanged) return false;
        const int32_t option = static_cast<const SwitchEventData*>(data)->value;
        // A reference, so that one line can flip whichever option was clicked. The root key option
        // for loading belongs to the editor, not to this page.
        bool& flag = option == kAutoMoveRootKey ? mAutoMovesRootKey
                     : option == kSingleKeyMode ? mSingleKeyMode
                                                : mEditor.mIgnoresRootKeyOnLoad;
        flag = !flag;
        ShowEntry(false);
        return true;
    }
    // The options above work without a map, all that follows needs one.
    if (!mpMap) return false;
    // What data points to depends on the event, so cell is used only in the cases for list events.
    // For a drag, the actual drag data hangs inside it.
    const auto* const cell = static_cast<const DETAIL::ListEventData*>(data);
    switch (event) {
        case kRowSelected:
        case kRowDeselected: OnRowSelected(cell->row, event == kRowSelected); return true;
        case kCellEdited: OnCellEdited(cell->row, cell->column); return true;
        case kListDragOver:
        case kListDrop:
            return OnDrag(*static_cast<const ZA::UIA::DragEventData*>(cell->data), event == kListDrop, cell->row);
        default: return false;
    }
}

// The list changes a whole range of rows before it tells of the first.
void ListMappingForm::OnRowSelected(int32_t row, bool selected) {
    for (int32_t other = 0; other < mpList->GetRowCount(); ++other)
        if (TAudioFileMapEntry* const zone = GetZone(other)) zone->selected = mpList->IsRowSelected(other);
    // A newly selected row becomes the current one. After a deselection the current zone stays if
    // it is still selected, otherwise the first selected zone takes over.
    if (selected && GetZone(row))
        mpMap->currentPosition = GetZone(row)->listPosition;
    else if (!GetEntry() || !GetEntry()->selected)
        mpMap->currentPosition = FindFirstSelectedZone(*mpMap);
    mEditor.ShowCurrentEntry(false);
}

void ListMappingForm::OnCellEdited(int32_t row, int32_t column) {
    const auto& cell = mpList->GetCellValue(row, column);
    if (cell.GetTag() != ZA::PVX::ControlValue::kText) return;  // nothing was typed
    TAudioFileMapEntry* const zone = GetZone(row);
    const std::optional<int32_t> typed = ParseWholeNumber(cell.GetText());
    // The map is remapped only if the text was a number and SetZoneRange answers true.
    if (zone && typed && SetZoneRange(*zone, EditZone(GetZoneRange(*zone), column, *typed))) RemapZones(*mpMap);
    EndEdit("Set Zone");
}

// Returns the range with one column changed and the others adjusted to fit: the low end never
// passes the high end because of the value typed. Columns without a case leave it unchanged.
ZoneRange ListMappingForm::EditZone(ZoneRange zone, int32_t column, int32_t typed) const {
    const auto limit = [](int64_t value) { return static_cast<int32_t>(std::clamp<int64_t>(value, 0, kTopMidiValue)); };
    const int32_t value = limit(typed);
    const auto moveLowKey = [&] {
        // The root key moves as far as the low key: from 60 to 48 takes a root key of 64 to 52.
        // This needs the old low key, so it comes before the assignment.
        if (mAutoMovesRootKey) zone.rootKey = limit(int64_t{value} + zone.rootKey - zone.lowKey);
        zone.lowKey = value;
    };
    switch (column) {
        case ZoneList::kLowKey:
            moveLowKey();
            // Typing 80 as the low key of 60 to 72 gives 80 to 80.
            if (mSingleKeyMode || zone.highKey < value) zone.highKey = value;
            break;
        case ZoneList::kHighKey:
            zone.highKey = value;
            // Typing 50 as the high key of 60 to 72 pulls the low key down to 50, and the root key
            // with it if that option is on.
            if (mSingleKeyMode || value < zone.lowKey) moveLowKey();
            break;
        // Uses the number as typed, since a transposition may be negative: low key 48 and -12 give
        // root key 60.
        case ZoneList::kTranspose: zone.rootKey = limit(int64_t{zone.lowKey} - typed); break;
        case ZoneList::kRootKey: zone.rootKey = value; break;
        case ZoneList::kLowVelocity:
            zone.lowVelocity = value;
            zone.highVelocity = std::max(zone.highVelocity, value);
            break;
        case ZoneList::kHighVelocity:
            zone.highVelocity = value;
            zone.lowVelocity = std::min(zone.lowVelocity, value);
            break;
    }
    return zone;
}

bool ListMappingForm::OnDrag(const ZA::UIA::DragEventData& drag, bool drops, int32_t row) {
    const ZA::GP::FileNameColl* const files = GetDraggedFiles(drag);
    if (!files) return false;
    const std::vector<ZA::GP::FileName> maps = FilterFiles(*files, GetProgramFileGroup(kSampleMapGroup));
    // While the files are still being dragged, this only answers whether a drop would be of use.
    if (!drops) return !maps.empty() || !FilterSoundFiles(*files).empty();
    // A map among the files takes precedence: the first one is loaded, and sounds dropped with it
    // are ignored.
    if (maps.empty())
        DropAudioFiles(*files, row);
    else
        mpModule->SamplerLoadMap(maps.front(), mEditor.mIgnoresRootKeyOnLoad);
    return true;
}

// One key each, from above the row's zone on.
void ListMappingForm::DropAudioFiles(const ZA::GP::FileNameColl& files, int32_t row) {
    const std::vector<ZA::GP::FileName> sounds = FilterSoundFiles(files);
    const auto count = static_cast<int32_t>(sounds.size());
    // The highest start that leaves a key for each sound. With a top of 127, 10 sounds dropped on
    // a zone that ends at 120 start at 117 and take the keys up to 126. If there are too many for
    // that, the start is limited only by the top key.
    const int32_t last = count < kTopMidiValue ? kTopMidiValue - count : kTopMidiValue;
    int32_t key = GetZone(row) ? std::clamp(GetZone(row)->highKey, -1, last - 1) + 1 : 0;
    mpMap->ForgetAnswers();
    mpMap->BeginEdit();
    for (const ZA::GP::FileName& file : sounds) {
        // Each added zone replaces the selection, so the last one added stays selected. A file
        // that gives no zone still uses up its key.
        if (const auto* zone = AddDroppedZone(*mpMap, file, {key, key, 0, kTopMidiValue, key}))
            SelectOnlyZone(*mpMap, zone->listPosition);
        // Past the top, the remaining sounds share the top key.
        key = std::min(key + 1, kTopMidiValue);
    }
    EndEdit("Add Samples");
}
