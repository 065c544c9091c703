/*
 * Runs the head of the sample map editor: the names of module and map, the preview controls, and
 * the menus with commands on samples and maps. OnControlEvent receives the changes and passes them
 * to the editor, the preview deck or a command; edit menu commands are found by index in
 * kMenuEntries. The commands work on mpMap and mpModule, which SetModule renews, and those that
 * need a file get it through ChooseFile. Several of them treat an empty selection as the whole
 * map.
 */
#include "views/editors/MapEditorHeaderForm.h"

#include "media/files/TAudioFile.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "media/samples/TRecordBuffer.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/controls/SelectorControl.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "tools/Scopes.h"
#include "tools/TMessageText.h"
#include "views/FileKinds.h"
#include "views/ViewHost.h"

using namespace ZA::PVX;
using ZA::GP::FileName;

static constexpr TPreviewPlayDeck::Side kSampleSide = TPreviewPlayDeck::kSample;

struct MapEditorHeaderForm::MenuEntry {
    const char* text;  // null: a separator
    void (MapEditorHeaderForm::*run)();
};
// The menu's value is used as an index into this table, separators included, so entries can be
// moved freely as long as OnLoaded builds the menu from it in the same order.
const MapEditorHeaderForm::MenuEntry MapEditorHeaderForm::kMenuEntries[] = {
    {"Add", &MapEditorHeaderForm::AddSample},
    {"Replace", &MapEditorHeaderForm::ReplaceSample},
    {"Save", &MapEditorHeaderForm::SaveSample},
    {},
    {"Delete", &MapEditorHeaderForm::DeleteMapSamples},
    {"Edit", &MapEditorHeaderForm::EditSamples},
    {"Update", &MapEditorHeaderForm::UpdateSamples},
    {},
    {"Load Map", &MapEditorHeaderForm::LoadMap},
    {"Save Map", &MapEditorHeaderForm::SaveMap},
    {},
    {"Akai Import", &MapEditorHeaderForm::ImportFromAkaiDisk},
};

MapEditorHeaderForm::MapEditorHeaderForm(MapEditor& editor, TPreviewPlayDeck& preview)
    : SamplerClient(editor), mPreview(preview) {}

// The deck is only referred to and may live on, so it must not keep a pointer to this form.
MapEditorHeaderForm::~MapEditorHeaderForm() { mPreview.SetListener(kSampleSide, nullptr); }

void MapEditorHeaderForm::OnLoaded() {
    for (const int32_t id : {kFunctions, kEditMenu}) Get<ButtonMenuControl>(id).SetCaptionFromChoice(false);
    PopupMenu& menu = Get<ButtonMenuControl>(kEditMenu).GetMenu();
    // Each item's number has to be its index in kMenuEntries. For that the separators must count
    // as items too: "Delete", after three items and a separator, gets 4.
    for (const MenuEntry& entry : kMenuEntries)
        entry.text ? menu.AppendItem(entry.text, menu.GetItemCount()) : menu.AppendSeparator();
    Listen({kFunctions, kEditMenu, kLoopEditor, kSelectByKey, kPlay, kAutoPlay, kVolume});
}

void MapEditorHeaderForm::SetModule(TSModul* module) {
    // Comes first, since the lines below read mpMap for the new module.
    SamplerClient::SetModule(module);
    mPreview.SetListener(kSampleSide, module ? this : nullptr);
    Get<TextEditControl>(kOwnerName).SetText(module ? module->mName.Text() : " -");
    // A star after the name marks a map with unsaved changes.
    Get<TextEditControl>(kMapName).SetText(mpMap ? mpMap->GetDisplayName() + (mpMap->modified ? "*" : "") : " -");
    Get<SwitchControl>(kListPage).SetValue(mEditor.IsListShown());
    Get<SwitchControl>(kLoopEditor).SetValue(mEditor.IsLoopEditorShown());
    for (const int32_t id : {kFunctions, kEditMenu, kPlay}) Get(id).SetEnabled(module);
    UpdatePreviewDisplay();
}

bool MapEditorHeaderForm::OnControlEvent(int32_t id, int32_t event, void* data) {
    if (event != kChanged) return false;
    // The volume has its own kind of event data, so it is dealt with before data is read as that
    // of a switch.
    if (id == kVolume) {
        mPreview.SetVolume(kSampleSide, static_cast<const SelectorEventData*>(data)->value);
        UpdatePreviewDisplay();
        return true;
    }
    const int32_t value = static_cast<const SwitchEventData*>(data)->value;
    if (id == kLoopEditor) mEditor.ShowLoopEditor(value);
    if (id == kAutoPlay) mPreview.SetAutoPlay(kSampleSide, value);
    if (id == kSelectByKey) mEditor.SetSelectByKey(value);
    // The switches above belong to the editor and the deck and work without a map; the commands
    // below need one.
    if (!mpMap) return true;
    // The flag is set for as long as a command runs, since many of them open a dialog.
    const ChangeScope asking(mIsAsking, true);
    if (id == kPlay) Preview(value);
    if (id == kFunctions) RunFunction(value);
    if (id == kEditMenu) (this->*kMenuEntries[value].run)();
    return true;
}

// ---- The preview

void MapEditorHeaderForm::UpdatePreviewDisplay() {
    // The controls are set from what the deck reports, not from what was clicked, so they also
    // follow changes made elsewhere.
    const float volume = mPreview.GetVolume(kSampleSide);
    Get<SwitchControl>(kPlay).SetValue(mPreview.GetStatus(kSampleSide).isPlaying);
    Get<SwitchControl>(kAutoPlay).SetValue(mPreview.GetAutoPlay(kSampleSide));
    Get<SelectorControl>(kVolume).SetValue(volume);
    SetText(kVolumeText, TStr::ConstructFormatted("%3.1f", double{volume}).Text());
}

void MapEditorHeaderForm::Preview(bool on) {
    if (!on) return mPreview.UnloadModuleSample();
    // The deck needs the module's sample before it can play. The display is updated last, to show
    // whether playing has really begun.
    mPreview.LoadModuleSample(mpModule);
    mPreview.Play(kSampleSide);
    UpdatePreviewDisplay();
}

// ---- Commands

void MapEditorHeaderForm::RunFunction(int32_t item) {
    constexpr int32_t kRemapToSingleKeys = 0;
    if (mpMap->IsEmpty()) return;
    // Item 0 spreads the zones over single keys, from the current zone's low key or from key 0 if
    // there is none. The other item sets the root keys. Either change runs inside Edit, under its
    // own name.
    Edit(item == kRemapToSingleKeys ? "Remap Zones" : "Set Root Keys", [&] {
        if (item == kRemapToSingleKeys)
            mpMap->SpreadOverKeys(GetEntry() ? GetEntry()->lowKey : 0);
        else
            mpMap->SetRootKeysFromLowKeys(0);
    });
}

// The file's name is the one to propose.
bool MapEditorHeaderForm::ChooseFile(const std::string& title, ZA::GP::FileKindGroup* filter, FileName& file,
                                     bool toSave) {
    DocumentHost& app = *mpModule->mpEnsemble->mApp;
    // Only the folder is set here, so a name that the caller has put into file remains the
    // proposal.
    file.SetFolder(app.GetLastFolder(DocumentHost::kSampleFolder));
    if (!(toSave ? app.RunSaveFileDialog(title, file, filter) : app.RunOpenFileDialog(title, file, filter)))
        return false;
    app.RememberLastFolder(file, DocumentHost::kSampleFolder);
    // A chosen file counts only if the form has a map once the dialog is closed, as the callers go
    // on to use it.
    return mpMap;
}

void MapEditorHeaderForm::AddSample() { mpModule->SamplerAddOrReplaceSample(false); }

void MapEditorHeaderForm::ReplaceSample() {
    TAudioFileMapEntry* const zone = GetEntry();
    if (!zone) return ShowTextMessageOk("No sample selected to replace!");
    FileName file;
    const std::string title = "Replace " + zone->sample->fileName.GetFileName();
    if (ChooseFile(title, GetStandardFileKindGroup(ZA::GP::kAudioGroup), file, false))
        mpModule->SamplerReplaceSample(file, zone);
}

// With the zone's loop and root key.
void MapEditorHeaderForm::SaveSample() {
    const TAudioFileMapEntry* const zone = GetEntry();
    // A zone whose sample holds no data is treated like no zone at all, because there would be
    // nothing to write.
    if (!zone || zone->sample->location == TAudioFileBuf::kNoData)
        return ShowTextMessageOk("No sample selected to save!");
    FileName file;
    file.SetFileName(zone->sample->fileName.GetBaseName() + ".wav");
    if (!ChooseFile("Save Audio File", GetStandardFileKindGroup(ZA::GP::kAudioGroup), file, true)) return;
    AssumeWavWithoutKind(file);
    SampleLoop loop;
    loop.loopOn = zone->loopOn;
    loop.loopAlternate = zone->loopAlternate;
    loop.loopInRelease = zone->loopInRelease;
    loop.loopStart = zone->loopStart;
    loop.loopEnd = zone->loopEnd;
    loop.baseNote = zone->rootKey;
    // A failed save ends here, with a message that names the file and the reason.
    try {
        TAudioFile::Save(file, *zone->sample->buffer, loop, zone->sample->GetAnalysis());
    } catch (const std::exception& error) {
        ShowTextMessageOk("Couldn't save audio data to file " + file.GetFileName() + "!\n" + error.what());
    }
}

void MapEditorHeaderForm::DeleteMapSamples() {
    // Tests the map and sets mIsAsking itself, so it doesn't depend on OnControlEvent having done
    // either.
    if (!mpMap || mpMap->IsEmpty()) return;
    const ChangeScope asking(mIsAsking, true);
    const int32_t selected = mpMap->CountSelected();
    const std::string which = selected ? std::to_string(selected) : "all " + std::to_string(mpMap->GetCount());
    // A single selected sample is deleted without a question. With 3 of 8 selected it asks about
    // "3", with none selected about "all 8".
    if (selected != 1 && !ConfirmLoss("Delete " + which + " Sample(s)?", kButtonsOkCancel)) return;
    // The argument limits the removal to selected samples; it is false when nothing is selected,
    // and then all go.
    Edit("Delete Samples", [&] { mpMap->RemoveSamples(selected > 0); });
}

void MapEditorHeaderForm::EditSamples() {
    if (mpMap->IsEmpty()) return ShowTextMessageOk("No sample selected to edit!");
    mpMap->EditSamplesExternally(mpMap->CountSelected() > 0);
}

void MapEditorHeaderForm::UpdateSamples() {
    if (mpMap->IsEmpty()) return ShowTextMessageOk("No sample selected to update!");
    // The preview lets go of its sample before the samples are loaded again.
    mPreview.UnloadModuleSample();
    mpMap->ReloadSamples(mpMap->CountSelected() > 0);
    // Setting the same module again makes the editor show the reloaded samples.
    mEditor.SetModule(mpModule);
}

void MapEditorHeaderForm::LoadMap() {
    FileName file;
    if (ChooseFile("Open Map File", GetProgramFileGroup(kSampleMapGroup), file, false))
        mpModule->SamplerLoadMap(file, mEditor.mIgnoresRootKeyOnLoad);
}

void MapEditorHeaderForm::SaveMap() {
    if (mpMap->IsEmpty()) return ShowTextMessageOk("No sample selected to save!");
    FileName file;
    file.SetFileName(FileName(mpMap->GetDisplayName()).GetBaseName() + ".map");
    if (!ChooseFile("Save Map File", GetProgramFileGroup(kSampleMapGroup), file, true)) return;
    // A copy taken before the save, because the map's own name may be the new one afterwards.
    const FileName former = mpMap->fileName;
    try {
        mpMap->SaveFile(file);
    } catch (const std::exception& error) {
        // Returns before anything is marked as changed or shown anew, as no file was saved.
        return ShowTextMessageOk("Couldn't save map " + file.GetShownPath() + ".\n" + error.what());
    }
    if (!file.Equals(former)) mpModule->mpEnsemble->MarkChanged();  // it holds the map's name
    mpModule->RefreshProperties();
    // The same module again, so that the map's name and its star are read afresh.
    mEditor.SetModule(mpModule);
}

void MapEditorHeaderForm::ImportFromAkaiDisk() { GetViewHost().ImportFromAkaiDisk(*mpMap); }
