// The file commands of samplers, tape decks and the Cloud Delay. Each tells the user what went wrong, once.

#include "gp/FileKind.h"
#include "media/samples/TAudioFileMap.h"
#include "media/samples/TDelayBuffer.h"
#include "media/samples/TRecordBuffer.h"
#include "model/DocumentHost.h"
#include "model/RefreshFlags.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"
#include "tools/TMessageText.h"

using ZA::GP::FileName;

// Runs the open, add, replace, reload and save commands for a module's sample maps, tape buffer
// and delay buffer. Dialogs start in the last sample folder and hand the chosen file to a loader
// that takes a plain file name. The loaders turn a std::exception from the map or buffer into a
// message and return false; on success they remember the folder and refresh the views.
static FileName InLastSampleFolder(const TSModul& module) {
    FileName file;
    file.SetFolder(module.mpEnsemble->mApp->GetLastFolder(DocumentHost::kSampleFolder));
    return file;
}

// A name without the extension of a sound file's kind becomes that of a WAV file.
static bool AskWhereToSaveAudio(const TSModul& module, FileName& file) {
    DocumentHost& app = *module.mpEnsemble->mApp;
    file = InLastSampleFolder(module);
    if (!app.RunSaveFileDialog("Save Audio File", file, GetStandardFileKindGroup(ZA::GP::kAudioGroup))) return false;
    AssumeWavWithoutKind(file);
    app.RememberLastFolder(file, DocumentHost::kSampleFolder);
    return true;
}

static void ShowNewSound(TSModul& module, const FileName& file) {
    module.mpEnsemble->mApp->RememberLastFolder(file, DocumentHost::kSampleFolder);
    module.RefreshPanelViews(kRefreshAllAndLayout);
    module.RefreshProperties();
}

// The entry must belong to this module's map, which must exist. Clearing the selection first
// leaves the new zone as the only selected one.
static void ShowNewZone(TSModul& module, TAudioFileMapEntry& entry, const FileName& file) {
    TAudioFileMap& map = *module.mpSampleMap;
    map.ClearSelection();
    entry.selected = true;
    map.currentPosition = entry.listPosition;
    module.mpEnsemble->mApp->SetMapEditorModule(&module);
    ShowNewSound(module, file);
}

// ---- Samplers

bool TSModul::SamplerOpenMapFile() {
    // A sample lookup is turned away even with a map; its file comes in through
    // SamplerAddOrReplaceSample.
    if (!mpSampleMap || mType == ModuleType::kSampleLookup) return false;
    const ZA::GP::FileKind* kind = FindFileKindByExtension("map");
    FileName file = InLastSampleFolder(*this);
    // Cancelling the dialog returns false before anything is loaded. If the kind is not found, the
    // dialog gets a null group.
    return mpEnsemble->mApp->RunOpenFileDialog("Open Map File", file, kind ? kind->GetGroup() : nullptr) &&
           SamplerLoadMap(file, false);
}

bool TSModul::SamplerLoadMap(const FileName& file, bool ignoreRootKey) {
    try {
        if (!mpSampleMap || !mpSampleMap->LoadFile(file, ignoreRootKey)) return false;
    } catch (const std::exception& error) {
        ShowTextMessageOk("Couldn't load map " + file.GetShownPath() + ".\n" + error.what());
        return false;
    }
    ShowNewSound(*this, file);
    return true;
}

bool TSModul::SamplerAddOrReplaceSample(bool replace) {
    if (!mpSampleMap && !mpRecBuffer) return false;
    // Evaluated afresh at each use, so no entry pointer is kept while the dialog is open. It reads
    // mpSampleMap unchecked, which holds because mpRecBuffer is tested before each call.
    const auto replaced = [&] { return replace ? mpSampleMap->FindToReplace() : nullptr; };
    const bool isLookup = mType == ModuleType::kSampleLookup;
    const char* title = mpRecBuffer              ? "Open Audio File"
                        : isLookup || replaced() ? "Replace Sample File"
                                                 : "Add Sample File";
    FileName file = InLastSampleFolder(*this);
    if (!mpEnsemble->mApp->RunOpenFileDialog(title, file, GetStandardFileKindGroup(ZA::GP::kAudioGroup))) return false;
    if (mpRecBuffer) return TapedeckLoadAudioFile(file);
    // SamplerAddSamples does not clear the answers itself, so it has to happen before the file is
    // added.
    mpSampleMap->ForgetAnswers();
    if (isLookup) return SamplerLoadMap(file, false);
    return replaced() ? SamplerReplaceSample(file, replaced()) : SamplerAddSample(file);
}

bool TSModul::SamplerAddSample(const FileName& file) { return SamplerAddSamples({&file, 1}); }

bool TSModul::SamplerAddSamples(std::span<const FileName> files) {
    if (!mpSampleMap) return false;
    TAudioFileMapEntry* last = nullptr;
    // One edit spans the whole list. The catch sits inside the loop, so a file that throws costs
    // only itself and EndEdit is still reached.
    mpSampleMap->BeginEdit();
    for (const FileName& file : files) {
        try {
            // A null entry leaves last alone: if the first file is added, the second throws and
            // the third gives null, last is still the first file's zone.
            if (TAudioFileMapEntry* entry = mpSampleMap->AddSampleFile(file)) last = entry;
        } catch (const std::exception& error) {
            ShowTextMessageOk("Couldn't load sample file " + file.GetShownPath() + ".\n" + error.what());
        }
    }
    mpSampleMap->EndEdit("Add Samples");
    // An empty list leaves last null, so files.back() is not reached for it.
    if (last) ShowNewZone(*this, *last, files.back());
    return last;
}

bool TSModul::SamplerReplaceSample(const FileName& file, TAudioFileMapEntry* entry) {
    if (!entry) return false;
    mpSampleMap->ForgetAnswers();
    try {
        mpSampleMap->BeginEdit();
        entry->ReplaceSampleFile(file);
    } catch (const std::exception& error) {
        mpSampleMap->EndEdit("");
        ShowTextMessageOk(TStr("Couldn't replace sample!\n") + error.what());
        return false;
    }
    mpSampleMap->EndEdit("Replace Sample");
    ShowNewZone(*this, *entry, file);
    return true;
}

void TSModul::SamplerReload() {
    try {
        // Both reloads share one try: if the map throws, the tape is not reloaded.
        if (mpSampleMap && mType != ModuleType::kGrainCloud) mpSampleMap->ReloadSamples(false);
        if (mpRecBuffer) mpRecBuffer->Reload();
    } catch (const std::exception& error) {
        ShowTextMessageOk(TStr("Couldn't reload!\n") + error.what());
    }
}

// ---- Tape decks and the Cloud Delay

// The parameter's range is the tape's length in seconds.
bool TSModul::TapedeckLoadAudioFile(const FileName& name) {
    if (!mpRecBuffer) return false;
    FileName file = name;
    AssumeWavWithoutKind(file);
    try {
        if (!mpRecBuffer->LoadFile(file)) return false;
    } catch (const std::exception& error) {
        ShowTextMessageOk(error.what());
        // A load that throws drops the upper end of the range to 0, while a plain false from
        // LoadFile leaves it as it was.
        if (mpParamX) mpParamX->rangeMax = 0;
        return false;
    }
    // With 66150 frames at 44100 Hz this gives 1500 ms and a range of 1.5; parts of a millisecond
    // are dropped. In 32 bits the product would overflow beyond 2147483 frames, some 48 seconds at
    // that rate.
    const int64_t milliseconds = int64_t{mpRecBuffer->recordedLength} * 1000 / mpRecBuffer->buffer.sampleRate;
    if (mpParamX) mpParamX->rangeMax = static_cast<float>(static_cast<double>(milliseconds) * 0.001);
    mpEnsemble->MarkChanged();
    ShowNewSound(*this, file);
    return true;
}

bool TSModul::SamplerSaveAudioFile() {
    FileName file;
    // The dialog comes last, so a module without a tape, or with one that is on disk, returns
    // without asking.
    if (!mpRecBuffer || mpRecBuffer->isOnDisk || !AskWhereToSaveAudio(*this, file)) return false;
    if (!mpRecBuffer->SaveFile(file)) return false;
    mFileName = file;
    mpEnsemble->MarkChanged();
    ShowNewSound(*this, file);
    return true;
}

void TSModul::CloudDelaySaveBuffer() {
    FileName file;
    if (mType != ModuleType::kCloudDelay || !mpDelay || !AskWhereToSaveAudio(*this, file)) return;
    mpDelay->SetSelectedVoice(GetSelectedVoice() + 1);
    mpDelay->SaveToFile(file);
}
