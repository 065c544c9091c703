/*
 * Feeds the waveform view of a sampler or Lookup from the module's sample map. GetSample picks the
 * entry that the map currently shows, and both the buffer and the name are derived from it. Double
 * clicks and menu commands lead on to the properties, the map editor or the module's own file
 * functions.
 */
#include "views/samplers/SamplerView.h"

#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "model/graph/TSModul.h"
#include "views/Command.h"
#include "views/ViewHost.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<SamplerViewData, SamplerView> gSamplerMaker;

// Null is the answer in three cases: the module has no map, the map shows no entry, or the entry's
// sample has no data. Callers must test for it.
const TAudioFileBuf* SamplerView::GetSample() const {
    const TAudioFileMap* const map = mpModule->mpSampleMap;
    const TAudioFileMapEntry* const zone = map ? map->GetShownEntry() : nullptr;
    return zone && zone->sample->location != TAudioFileBuf::kNoData ? zone->sample : nullptr;
}

const TAudioBuf* SamplerView::GetBuffer() const {
    const TAudioFileBuf* const sample = GetSample();
    return sample ? sample->buffer.get() : nullptr;
}

std::string SamplerView::GetName() const {
    if (!mpModule->mpSampleMap) return "";
    const TAudioFileBuf* const sample = GetSample();
    // With a sample the text reads like "kick.wav - Drums"; without one the map's name stands
    // alone.
    return (sample ? sample->fileName.GetFileName() + " - " : "") + mpModule->mpSampleMap->GetDisplayName();
}

bool SamplerView::OnLeftDouble(MouseButtonEventData& mouse) {
    const TPoint point = {mouse.x, mouse.y};
    // A Lookup opens its properties wherever it is clicked. For other modules that holds for the
    // label and value areas, and the rest of the view opens the map editor.
    if (mpModule->mType == ModuleType::kSampleLookup || mLabelArea.Contains(point) || mValueArea.Contains(point))
        ShowProperties();
    else
        GetViewHost().ShowMapEditor(mpModule);
    return true;
}

void SamplerView::AppendOwnMenuItems(ZA::UIA::HMenu& menu) {
    if (mpModule->mType == ModuleType::kSampleLookup) {
        // This is the same command as "Replace Sample..." below, so both names end in the same
        // branch of DoCommand.
        menu.InsertItem(-1, "Load Sample...", Command::kReplaceSample);
    } else {
        menu.InsertItem(-1, "Open Map Editor", Command::kOpenMapEditor);
        menu.InsertItem(-1, "Load Map...", Command::kLoadMap);
        menu.InsertItem(-1, "Add Sample...", Command::kAddSample);
        menu.InsertItem(-1, "Replace Sample...", Command::kReplaceSample);
        menu.InsertItem(-1, "AKAI Import", Command::kAkaiImport);
        menu.InsertSeparator(-1);
    }
    // DoCommand has no case for these two and passes them on to WaveformView.
    menu.InsertItem(-1, "Show Read Position", Command::kShowReadPosition);
    menu.InsertItem(-1, "Show Loop Markers", Command::kShowLoopMarkers);
}

// The same switch answers whether a command is enabled and carries it out, so each action is
// guarded by the phase.
bool SamplerView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    const bool runs = phase == kExecute;
    switch (command) {
        case Command::kOpenMapEditor:
            if (runs) GetViewHost().ShowMapEditor(mpModule);
            break;
        case Command::kLoadMap:
            if (runs) mpModule->SamplerOpenMapFile();
            break;
        case Command::kAddSample:
        case Command::kReplaceSample:
            if (runs) mpModule->SamplerAddOrReplaceSample(command == Command::kReplaceSample);
            break;
        case Command::kAkaiImport:
            if (runs) GetViewHost().ImportFromAkaiDisk(*mpModule->mpSampleMap);
            break;
        default: return WaveformView::DoCommand(command, phase, result);
    }
    // Commands handled here are always reported as enabled; in other phases the result is 0.
    result = phase == kIsEnabled;
    return true;
}
